#pragma once
#include "ZavManifold.h"
#include "ZavRiloRemoveSpecificFeature.h"

// Takes ribbons off a body and closes the gaps with what lies around them: fillets with their corner patches, or
// chamfers. Each ribbon is remembered with the sharp edges that it leaves, so that the redo finds its place again
// whatever happens to them.
class ZavRiloRemoveSpecificRibbons : public ZavRiloRemoveSpecificFeature {
 public:
  ZavRiloRemoveSpecificRibbons(const ZavTopData& data, ZavPersistentBody* body,
                               const ZavListPtrZavDeclarativeManifold& ribbons, ZavRiloInfra& infra, int numOperatorId)
      : ZavRiloRemoveSpecificFeature(data, body, infra, numOperatorId), _Ribbons(ribbons) {}
  ZavRiloRemoveSpecificRibbons* CastToZavRiloRemoveSpecificRibbons() override { return this; }
  int RunPersistentOperator() override;

  void SetPersistentLimitingBodies(const ZavListPtrZavPersistentBody& bodies) override { _LimitingBodies = bodies; }
  void GetPersistentLimitingBodies(ZavListPtrZavPersistentBody& bodies) const override { bodies = _LimitingBodies; }

  // What the run took, or would have taken.
  const ZavListPtrZavFace& GetPropagatedFacesToRemove() const { return _PropagatedFaces; }

 private:
  struct Faces {
    ZavListPtrZavFace toClose, toCutOut;  // the latter have nothing on one of their sides that could be extended
  };
  Faces PrepareRibbonsToRemove(const ZavLiveBody& live);
  ZavPersistentBody* RemoveDeclarativeManifolds();
  ZavPersistentBody* CutOutOfSkin(ZavPersistentBody* from, const ZavListPtrZavFace& faces);
  ZavPersistentBody* RemoveAndClose(ZavPersistentBody* from, const ZavListPtrZavFace& faces,
                                    ZavHoxJournalList& journal);
  bool IsInterruptedAt(int checkpoint) const;
  void CreateRibbonFollowers(ZavPersistentBody* result, const ZavHoxJournalList& journal);

  ZavListPtrZavDeclarativeManifold _Ribbons;
  ZavListPtrZavFace _PropagatedFaces;
  ZavListPtrZavPersistentBody _LimitingBodies;
};
