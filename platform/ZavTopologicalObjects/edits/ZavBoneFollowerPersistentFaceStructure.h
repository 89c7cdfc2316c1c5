#pragma once
#include <memory>

#include "ZavRiloContextualFeatureFollower.h"

class ZavGeoFactory;
class ZavMathStream;
class ZavRibbonsReorderTracker;
class ZavSoftwareConfiguration;

using ZavListPtrZavRiloContextualFeatureFollower = ZavListPtr<ZavRiloContextualFeatureFollower>;

// The followers of one family of features (fillets, chamfers, drafts, patterns...) that wait in the infrastructure of
// an edit, by the number of the operator that took them off; and what a removal hands on to the redo and to whoever
// declares the rebuilt features. Owns its followers.
class ZavBoneFollowerPersistentFaceStructure {
 public:
  ZavBoneFollowerPersistentFaceStructure();
  ~ZavBoneFollowerPersistentFaceStructure();
  ZavBoneFollowerPersistentFaceStructure(const ZavBoneFollowerPersistentFaceStructure&) = delete;
  ZavBoneFollowerPersistentFaceStructure& operator=(const ZavBoneFollowerPersistentFaceStructure&) = delete;

  // --- Followers, in the order of their registration ------------------------------------------------------------
  void AddContextualFeatureFollower(std::unique_ptr<ZavRiloContextualFeatureFollower> follower);
  void GetListOfContextualFollower(ZavListPtrZavRiloContextualFeatureFollower& followers) const;  // all
  void GetListOfContextualFollower(int numOperatorId, ZavListPtrZavRiloContextualFeatureFollower& followers) const;
  void CleanFollowersForOperator(int numOperatorId);
  void CleanFollowerList(const ZavListPtrZavRiloContextualFeatureFollower& followers);
  // They leave this structure, whose owner the caller becomes.
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> TakeFollowers(
      const ZavListPtrZavRiloContextualFeatureFollower& followers);
  // The body that an operator's first removal started from; null without followers of it.
  ZavPersistentBody* GetInitialBodyWithAllFeaturesForOperator(int numOperatorId) const;

  // The ribbons that an operator left. Features of other kinds follow an edit in place and are not recorded.
  void Stream(ZavMathStream& stream, int numOperatorId) const;
  static std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> ReadFollowers(ZavMathStream& stream,
                                                                                      const ZavGeoFactory& factory,
                                                                                      ZavPersistentCellInfra& infra);

  // Forgets what must not reach the next run: the state of the last removal. Followers stay.
  void CleanNoMultiRunDatas();
  void RemovePersistentCell(const ZavPersistentCell* cell);  // it is about to be deleted

  // --- Left by a removal ----------------------------------------------------------------------------------------
  // Features that it may have disturbed without touching them, as they are in `body`.
  void SetSensitiveDeclarativeManifolds(const ZavListPtrZavDeclarativeManifold& features, ZavPersistentBody* body);
  void GetSensitiveDeclarativeManifolds(ZavListPtrZavDeclarativeManifold& features) const;  // for all bodies
  void SetRemoveFeaturePersistentLimitingBodies(const ZavListPtrZavPersistentBody& bodies) { _LimitingBodies = bodies; }
  const ZavListPtrZavPersistentBody& GetRemoveFeaturePersistentLimitingBodies() const { return _LimitingBodies; }
  bool GetRemoveFilletStoppedOnJoint() const { return _StoppedOnJoint; }
  void SetRemoveFilletStoppedOnJoint(bool stopped) { _StoppedOnJoint = stopped; }
  // Corner vertices of removed joints and, parallel to them, an edge that ends there: joints get their old shape back.
  void SetConstraintsForJointsShapeRecovery(const ZavListPtrZavCell& vertices, const ZavListPtrZavCell& edges);
  void GetConstraintsForJointsShapeRecovery(ZavListPtrZavCell& vertices, ZavListPtrZavCell& edges) const;

  // --- Used while features are rebuilt and declared -------------------------------------------------------------
  void AppendFollowedPersistentCells(const ZavListPtrZavPersistentCell& cells) { _FollowedCells.AppendIfAbsent(cells); }
  const ZavListPtrZavPersistentCell& GetFollowedPersistentCells() const { return _FollowedCells; }
  ZavRibbonsReorderTracker* GetRedoFeatureRibbonsReorderTracker() const { return _Tracker.get(); }
  void CreateRibbonsReorderTracker(ZavSoftwareConfiguration* configuration);
  void DeleteRibbonsReorderTracker();

 private:
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> _Followers;
  struct Sensitive {
    ZavDeclarativeManifold* feature;
    ZavPersistentBody* body;
  };
  std::vector<Sensitive> _Sensitive;
  ZavListPtrZavPersistentBody _LimitingBodies;
  ZavListPtrZavCell _JointVertices, _JointEdges;
  ZavListPtrZavPersistentCell _FollowedCells;
  std::unique_ptr<ZavRibbonsReorderTracker> _Tracker;
  bool _StoppedOnJoint = false;
};
