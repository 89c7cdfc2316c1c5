#pragma once
#include "ZavRiloContextualFeatureFollower.h"
#include "ZavRiloRemoveRedoOperator.h"

using ZavRiloFeatureFollowers = std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>>;

// Implementation base of the removers, one class for each kind of feature. A remover lives for one pass of a removal:
// it is created on the current body, configured, run, and read through its front. Derived classes honour the options,
// keep what they took off, publish the body without it, and write what became of the cell manifolds into the journal of
// their top data.
class ZavRiloRemoveSpecificFeature : public ZavRiloRemoveRedoOperator {
 public:
  virtual class ZavRiloRemoveFillet* CastToZavRiloRemoveFillet() { return nullptr; }
  virtual class ZavRiloRemoveChamfer* CastToZavRiloRemoveChamfer() { return nullptr; }
  virtual class ZavRiloRemoveGroup* CastToZavRiloRemoveGroup() { return nullptr; }
  virtual class ZavRiloRemovePattern* CastToZavRiloRemovePattern() { return nullptr; }
  virtual class ZavRiloRemoveDraft* CastToZavRiloRemoveDraft() { return nullptr; }
  virtual class ZavRiloRemoveSpecificRibbons* CastToZavRiloRemoveSpecificRibbons() { return nullptr; }

  // --- Options --------------------------------------------------------------------------------------------------
  bool GetSimulationMode() const { return _SimulationMode; }  // only find out which faces would go; default: no
  virtual void SetSimulationMode(bool simulate) { _SimulationMode = simulate; }
  bool GetPartialRemoveAllowed() const { return _PartialRemoveAllowed; }  // what can go, goes; default: no
  virtual void SetPartialRemoveAllowed(bool allow) { _PartialRemoveAllowed = allow; }
  bool GetFollowersCreation() const { return _FollowersCreation; }  // default: yes
  void SetFollowersCreation(bool create) { _FollowersCreation = create; }
  // Further bodies that what closes the gaps may come from: its cells keep the identity that they have there. Kinds
  // that have no use for them ignore them.
  virtual void SetPersistentLimitingBodies(const ZavListPtrZavPersistentBody&) {}
  virtual void GetPersistentLimitingBodies(ZavListPtrZavPersistentBody&) const {}
  // On whose behalf the features go; every follower gets it.
  int GetNumOperatorIdForFollowers() const { return _NumOperatorIdForFollowers; }

  // --- After the run --------------------------------------------------------------------------------------------
  // Of the body before; also after a simulation.
  const ZavListPtrZavFace& GetAllFacesToRemove() const { return _AllFacesToRemove; }
  const ZavListPtrZavManifold& GetListOfManifoldsFailedToRemove() const { return _FailedManifolds; }
  ZavRiloFeatureFollowers TakeFeatureFollowers() { return std::move(_FeatureFollowers); }

 protected:
  ZavRiloRemoveSpecificFeature(const ZavTopData& data, ZavPersistentBody* body, ZavRiloInfra& infra, int numOperatorId)
      : ZavRiloRemoveRedoOperator(data, body, infra), _NumOperatorIdForFollowers(numOperatorId) {}

  // Takes faces off and closes the gaps. Null when that cannot be done; why, stands in the infrastructure. The journal
  // tells what became of the cells; `left` receives the faces that stayed, or some of them where not all are asked for.
  ZavPersistentBody* RemoveFaces(ZavPersistentBody* from, const ZavListPtrZavFace& faces, ZavHoxJournalList& journal,
                                 ZavListPtrZavFace& left, const ZavListPtrZavPersistentBody& limitingBodies = {},
                                 bool namesAll = true);
  // Results carry their features along; the journal of the last result tells what became of the cell manifolds.
  void Describe(ZavPersistentBody*& body, ZavPersistentBody* from);

  void SetAllFacesToRemove(const ZavListPtrZavFace& faces) { _AllFacesToRemove = faces; }
  void SetListOfManifoldsFailedToRemove(const ZavListPtrZavManifold& manifolds) { _FailedManifolds = manifolds; }
  void AddFeatureFollower(std::unique_ptr<ZavRiloContextualFeatureFollower> follower) {
    if (!follower) return;
    follower->SetNumOperatorIdForFollowers(_NumOperatorIdForFollowers);
    _FeatureFollowers.push_back(std::move(follower));
  }
  const ZavRiloFeatureFollowers& GetFeatureFollowers() const { return _FeatureFollowers; }
  void DeleteFeatureFollowers() { _FeatureFollowers.clear(); }  // a run that changed nothing has nothing to put back

 private:
  bool _SimulationMode = false, _PartialRemoveAllowed = false, _FollowersCreation = true;
  int _NumOperatorIdForFollowers;
  ZavRiloFeatureFollowers _FeatureFollowers;
  ZavListPtrZavFace _AllFacesToRemove;
  ZavListPtrZavManifold _FailedManifolds;
};
