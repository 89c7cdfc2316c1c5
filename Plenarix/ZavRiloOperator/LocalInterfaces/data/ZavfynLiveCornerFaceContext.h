/*
 * Specializes the live cells context for corner faces: the base class holds the chains and the
 * order of the inputs, while this code supplies the concrete input type, its record key and the
 * interface that takes inputs back.
 */
#pragma once
#include "ZavfynLiveCellsContext.h"

class ZavfynLiveCornerFaceInputData : public ZavfynLiveCellsInputData {
 public:
  // The base keeps this name as a bare pointer, so it has to outlive the input, as a literal does.
  ZavfynLiveCornerFaceInputData(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& given)
      : ZavfynLiveCellsInputData("CornerFace", context, chain, given) {}
  void AppendTo(ZavPersistentOperator& op) const override;
};

// Where an operator puts faces across corners, and how large.
class ZavfynLiveCornerFaceContext : public ZavfynLiveCellsContext {
 public:
  ZavfynLiveCornerFaceContext(ZavBody& body, ZavPersistentExtTopOperator* op,
                              ZavSoftwareConfiguration* configuration = nullptr)
      : ZavfynLiveCellsContext(body, op, configuration) {}

  // Only inputs on vertices are read back.
  struct Receiver {
    virtual ~Receiver() = default;
    virtual void AppendVertex(ZavVertex* vertex, double value) = 0;
    virtual void AppendVertices(const ZavListPtrZavCell& vertices, double value);  // one by one
  };
  // Stays an aggregate without fields of its own, because GetInputsToRecord builds it as
  // {input->data}.
  struct Recorded : Input::Data {
    // Same key as GetValueKey builds: "CornerFace" + "Value". Renaming one alone would make the
    // keys differ.
    void Exchange(ZavOperatorRecord& record) { Data::Exchange(record, "CornerFaceValue"); }
  };
  void Dump(ZavHoxOutput& output) const override;  // without inputs on edges

 protected:
  std::unique_ptr<Input> CreateInput(const Input::Data& data, ZavfynChainMaster* chain) override {
    return std::make_unique<ZavfynLiveCornerFaceInputData>(this, chain, data);
  }
};
