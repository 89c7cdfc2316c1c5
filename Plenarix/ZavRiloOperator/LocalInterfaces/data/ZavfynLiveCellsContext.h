#pragma once
#include "ZavfynInputs.h"
#include "ZavfynLiveContext.h"

// Vertices or edges at which an operator builds something of one size, or edges from which it builds up to a body.
class ZavfynLiveCellsInputData : public ZavfynStreamableAlgoElt {
 public:
  enum Type : int { Vertices = 1, Edges = 2, EdgesUpToTarget = 3 };
  struct Data {
    ZavListPtrZavCell cells;
    double value = 0;
    int type = 0;
    ZavBody* target = nullptr;
    short Exchange(ZavOperatorRecord& record, const char* valueKey, bool withTarget = true);  // the version
  };
  // The name stands in dumps and, with "Value", in records.
  ZavfynLiveCellsInputData(const char* name, ZavfynPersistentContext* context, ZavfynChainMaster* chain,
                           const Data& given);
  const ZavListPtrZavPersistentCell& GetPersistentCells() const { return _PersistentCells; }

  Data data;

  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;
  void WriteInputData(ZavMathStream& stream) const override;
  void ReadRecord(ZavMathStream& stream, const ZavGeoFactory& factory, double scale) override;

 private:
  std::string GetValueKey() const { return std::string(_Name) + "Value"; }
  const char* _Name;
  ZavListPtrZavPersistentCell _PersistentCells;  // what the cells are in the operator's input
};

// The inputs of such an operator: edges in the first chain, vertices in the second. Cells that come again only get the
// new value. Indexes count all inputs from 1, in the order in which they came.
class ZavfynLiveCellsContext : public ZavfynLiveContext {
 public:
  using Input = ZavfynLiveCellsInputData;

  // What such an operator works on: a volume is refused.
  static ZavBody& RequireSkinOrWire(ZavBody* body);

  // 2 for new cells, 1 for a new value, 0 when nothing changed. Types other than vertices and edges are broken internal
  // data.
  int AppendInputData(const ZavListPtrZavCell& cells, double value, int type, int* index = nullptr,
                      bool streamed = true);
  Input* GetInputData(int index) const;                                     // null outside
  int GetNbInputData(int* edges = nullptr, int* vertices = nullptr) const;  // all of them

  // Those of the caller, for operators that record them themselves.
  template <class Recorded>
  std::vector<Recorded> GetInputsToRecord() const {
    std::vector<Recorded> recorded;
    for (const Input* input : _Order)
      if (input->IsStreamed()) recorded.push_back({input->data});
    return recorded;
  }

  std::unique_ptr<ZavfynStreamableAlgoElt> GetInputDataObject(int) override;

 protected:
  ZavfynLiveCellsContext(ZavBody& body, ZavPersistentExtTopOperator* op, ZavSoftwareConfiguration* configuration);
  virtual std::unique_ptr<Input> CreateInput(const Input::Data& data, ZavfynChainMaster* chain) = 0;
  int Update(const Input::Data& given, int* index, bool streamed);
  ZavfynInputs<Input> GetInputs(int chain) const { return ZavfynInputs<Input>(GetAdmin(chain)); }

 private:
  ZavListPtr<Input> _Order;
};
