#pragma once
#include "ZavTopologicalFillType.h"
#include "ZavfynInputs.h"

// One hole to fill: the edges around it, with how smoothly the new face leaves each, and edges that it passes through.
class ZavfynFillInputData : public ZavfynStreamableAlgoElt {
 public:
  enum Continuity : int { G0 = 0, G1 = 1, G2 = 2 };
  struct Data {
    ZavListPtrZavBody bodies;  // that hold the edges
    ZavListPtrZavEdge edges;
    ZavRawCollint modes = {};  // parallel to the edges
    ZavListPtrZavEdge innerEdges = {};
    ZavRawCollint innerModes = {};
    short Exchange(ZavOperatorRecord& record);  // the version
  };
  ZavfynFillInputData(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& given)
      : ZavfynStreamableAlgoElt(context, chain, true), _Data(given) {}
  ZavfynFillInputData(ZavfynPersistentContext* context, ZavfynChainMaster* chain)  // to be read
      : ZavfynStreamableAlgoElt(context, chain, false) {}
  ~ZavfynFillInputData() override;
  static ZavfynFillInputData* Next(const ZavfynChainMaster* chain, const ZavfynFillInputData* input) {
    return ZavfynAlgoElt::Next(chain, input);
  }

  const Data& GetData() const { return _Data; }
  void AppendInputPersistentBody(ZavPersistentBody* body) { _InputBodies.Append(body); }
  void SetInputPersistentBodies(const ZavListPtrZavPersistentBody& bodies) { _InputBodies = bodies; }
  void SetInnerEdges(const ZavListPtrZavEdge& edges) { _Data.innerEdges = edges; }
  void SetInnerEdgeTangencyModes(const ZavRawCollint& modes) { _Data.innerModes = modes; }
  // 1 when the edge took the mode. An unknown inner edge is taken in.
  int SetTangencyMode(const ZavEdge* edge, int mode);
  int SetInnerEdgeTangencyMode(ZavEdge* edge, int mode);
  // For the same edges in any order; others are broken internal data.
  void UpdateTangencyModes(const ZavListPtrZavEdge& edges, const ZavRawCollint& modes,
                           const ZavListPtrZavEdge* innerEdges = nullptr, const ZavRawCollint* innerModes = nullptr);

  // Puts the input bodies together, once for all inputs of the chain. 0 on success.
  int ComputeMergedInputBody();
  ZavPersistentBody* GetMergedInputBody() const { return _MergedBody; }
  // The new face; null when there is none, and the infrastructure's last error tells why. It leaves an edge smoothly
  // only where that bounds exactly one face.
  ZavPersistentBody* ComputeFill(int flatFaceMode = 0,
                                 ZavTopologicalFillType type = ZavTopologicalFillType_autofill_level1);

  struct Receiver {
    virtual ~Receiver() = default;
    virtual void AppendEdgeSet(const Data& hole) = 0;
  };
  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;
  void WriteInputData(ZavMathStream& stream) const override;
  void ReadRecord(ZavMathStream& stream, const ZavGeoFactory& factory, double scale) override;
  void AppendTo(ZavPersistentOperator& op) const override;

 private:
  Data _Data;
  ZavListPtrZavPersistentBody _InputBodies;
  ZavPersistentBody* _MergedBody = nullptr;
  bool _MadeMergedBody = false;  // else another input did, and takes it away
};
