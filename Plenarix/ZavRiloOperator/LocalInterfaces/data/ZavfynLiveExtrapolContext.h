#pragma once
#include "ZavfynLiveCellsContext.h"

class ZavfynLiveExtrapolInputData : public ZavfynLiveCellsInputData {
 public:
  ZavfynLiveExtrapolInputData(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& given)
      : ZavfynLiveCellsInputData("Extrapol", context, chain, given) {}
  void AppendTo(ZavPersistentOperator& op) const override;
};

// Where an operator extends a body, and how far: by a distance or up to another body.
class ZavfynLiveExtrapolContext : public ZavfynLiveCellsContext {
 public:
  ZavfynLiveExtrapolContext(ZavBody& body, ZavPersistentExtTopOperator* op,
                            ZavSoftwareConfiguration* configuration = nullptr)
      : ZavfynLiveCellsContext(body, op, configuration) {}

  struct Options {
    int propagationMode = 1;
    int normalExtrapolation = 0;
    bool manageAutoIntersections = true;
    int targetBodiesTrimmingMode = 0;
    int continuityMode = 2;  // 1 or 2; others leave it as it is when options are copied or read
    void Exchange(ZavOperatorRecord& record);
    // As operators recorded them themselves, the last one since this version.
    void ExchangeOld(ZavOperatorRecord& record, short trimmingSince);
  } options;

  // Answers as AppendInputData does. A missing target is broken internal data.
  int AppendUpToTargetInputData(const ZavListPtrZavCell& edges, ZavBody* target, bool streamed = true);
  void GetAllInputEdgeCells(ZavListPtrZavCell& cells) const { GetAllCells(0, cells); }
  void GetAllInputVertexCells(ZavListPtrZavCell& cells) const { GetAllCells(1, cells); }
  void GetAllInputPersistentCells(ZavListPtrZavPersistentCell& cells) const;

  void CopyOptions(const ZavfynLiveExtrapolContext& other) { Take(other.options); }
  void Take(Options other);
  void WriteOptions(ZavMathStream& stream) const;
  void ReadOptions(ZavMathStream& stream);

  struct Receiver {
    virtual ~Receiver() = default;
    virtual void AppendCells(const ZavListPtrZavCell& cells, double value, int type) = 0;
    virtual void AppendEdgesUpToTarget(const ZavListPtrZavEdge& edges, ZavBody* target) = 0;
  };
  struct Recorded : Input::Data {
    void Exchange(ZavOperatorRecord& record) { Data::Exchange(record, "ExtrapolValue"); }
    void AppendTo(Receiver& op) const;
  };
  // Inputs in a record; before this version, the list that older records have.
  static void ExchangeInputs(ZavOperatorRecord& record, std::vector<Recorded>& inputs, short since);
  // Lists of inputs as older records have them.
  static void ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op, double scale);
  static void ReadSingleInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op);

  void Dump(ZavHoxOutput& output) const override;

 protected:
  std::unique_ptr<Input> CreateInput(const Input::Data& data, ZavfynChainMaster* chain) override {
    return std::make_unique<ZavfynLiveExtrapolInputData>(this, chain, data);
  }

 private:
  void GetAllCells(int chain, ZavListPtrZavCell& cells) const;
};
