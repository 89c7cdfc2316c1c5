#pragma once
#include "HRESULT.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavRiloShapeSingleFillImpl.h"

// Fills holes in skins, also between several bodies. It gets the bodies with its holes.
class ZavRiloShapeFillImpl : public ZavRiloShapeInputsImpl {
 public:
  using Hole = ZavfynFillInputData;
  ZavRiloShapeFillImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration);

  ZavRiloShapeFillOptions options;
  // True for a new hole; the same edges again only get new modes.
  bool AppendEdgeSet(const Hole::Data& hole, bool streamed = true);
  // New modes for edges of holes: all of them, or none and E_FAIL when one is in no hole.
  HRESULT Update(const ZavListPtrZavEdge& edges, const ZavRawCollint& modes, bool inner);

  int GetNbInput() const override { return _Holes.Size(); }
  bool NeedPatternReplicator() const override { return true; }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;

  struct Inputs {
    static constexpr short Newest = 3;
    ZavRiloShapeFillOptions options;
    std::vector<Hole::Data> holes;
    ZavRiloShapeModifyFaceInputs others;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  const char* GetReasonWithoutInputs() const override { return "There is no hole to fill."; }
  // New faces are all there is in the result.
  Expectation GetExpectation() const override { return {.mayEmpty = true, .mayPart = true}; }
  ZavPersistentBody* GetInputPersistentBodyForFirstBodyFollower() override { return nullptr; }
  bool OnlyReads(const ZavBody*) const override { return true; }
  void AddInputBodyFromVariationalImpactList(ZavListPtrZavBody& bodies) const override;
  void GetFurtherSourcesOfResult(Bodies& sources) const override { sources.AppendIfAbsent(GetInputPersistentBodies()); }
  void GetInputCells(int i, ZavListPtrZavCell& cells) const override;
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOverOptions(ZavRiloShapeOperator& son) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;

 private:
  ZavfynInputs<Hole> _Holes;
};
