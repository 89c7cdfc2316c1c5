#pragma once
#include <utility>
#include <vector>

#include "ZavDeclarativeContext.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavfynRibbonContext.h"

class ZavBoneFollowerPersistentFaceStructure;
class ZavRibbonsReorderTracker;
class ZavTopOperator;

// Builds ribbons on edges of one domain: fillets or chamfers, as the derived class knows how. This one follows the
// edges to the bared body, gives the new faces their meaning, and remembers which feature came of which ribbon.
class ZavRiloShapeSingleRibbonsImpl : public ZavRiloShapeSingleModifyFaceImpl {
 public:
  ZavRiloShapeSingleRibbonsImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                ZavSoftwareConfiguration* configuration, const ZavListPtrZavEdge& edges);
  ZavRiloShapeSingleRibbonsImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                                const ZavListPtrZavEdge& edges);

  // The ribbons replace features that an edit took off: nothing else is taken off for them, and their edges are taken
  // as they are. Default: off.
  void SetRedoFeatureMode(bool redo) { _RedoFeatureMode = redo; }
  bool GetRedoFeatureMode() const { return _RedoFeatureMode; }
  const ZavfynRibbonContext* GetRibbonContext() const { return _RibbonContext.get(); }  // null before the first ribbon

  // Appends the features of the last run and, parallel to them, the ribbons that they came of.
  template <class Bone, class Ribbon>
  void GetBoneToRibbonMatching(ZavListPtr<Bone>& bones, ZavListPtr<Ribbon>& ribbons) const {
    for (const auto& [bone, ribbon] : _Matches) {
      bones.Append(ZavCast<Bone>(bone));
      ribbons.Append(static_cast<Ribbon*>(ribbon));
    }
  }

  void ComputeTheNewReference(ZavPersistentBody* reference, ZavHoxJournalList* oldToNewReference,
                              ZavCellManifoldPatternNavigator& pattern, int touchedInstance, bool referenceBuilt,
                              std::unique_ptr<ZavRiloShapeOperator>& op, const ZavTopData& data, int selectionMode,
                              const ZavListPtrZavCellManifold& manifolds, short modelInstance) override;

 protected:
  Expectation GetExpectation() const override { return {.rounds = true}; }
  std::vector<EditWay> GetWays() const override;
  // A ribbon on its way: its edges on the body where it is built, and the feature that it shall become.
  struct Job {
    ZavDynFilletRibbon* given;                   // null for one that came off
    std::shared_ptr<ZavDynFilletRibbon> ribbon;  // what is built: the given one, or a piece of it
    ZavListPtrZavEdge edges;
    ZavListPtrZavFace supports;                    // of a chamfer, on the input
    std::shared_ptr<ZavDeclarativeManifold> bone;  // null on a body without representation
  };
  using Jobs = std::vector<Job>;
  using Sides = std::pair<ZavListPtrZavCellManifold, ZavListPtrZavCellManifold>;

  virtual ZavListPtrZavDynFilletRibbon GetRibbons() const = 0;
  // False, and told by the last error, for a ribbon that must not be built.
  virtual bool CheckRibbon(const ZavDynFilletRibbon& ribbon) = 0;
  // What is built of a ribbon by itself. Default: all of it.
  virtual std::vector<std::shared_ptr<ZavDynFilletRibbon>> GetPieces(ZavDynFilletRibbon* ribbon) const {
    return {{std::shared_ptr<void>(), ribbon}};
  }
  // An operator that builds all of them on the body; null when there is nothing to build.
  virtual std::unique_ptr<ZavTopOperator> CreateRibbonOperator(const ZavTopData& data, ZavPersistentBody& body,
                                                               Jobs& jobs, ZavRibbonsReorderTracker& tracker) = 0;
  // The ribbon that a feature came of, on other edges; null where it cannot be built together with new ones.
  virtual std::unique_ptr<ZavDynFilletRibbon> CreateRibbonOf(ZavDeclarativeManifold& bone,
                                                             const ZavListPtrZavEdge& edges) const {
    return nullptr;
  }
  virtual std::shared_ptr<ZavDeclarativeManifold> CreateBone(const ZavDynFilletRibbon& ribbon, const Sides& sides) = 0;
  virtual std::unique_ptr<ZavDeclarativeManifoldAgent> CreateAgent(
      const ZavListPtr<ZavRiloContextualFeatureFollower>& followers) const = 0;
  virtual ZavBoneFollowerPersistentFaceStructure& GetFollowerStructure() const = 0;

  // Asks an operator on the reference of a pattern for the same ribbon on its edges. It makes the operator when there
  // is none.
  struct Reference {
    ZavPersistentBody& body;
    const ZavTopData& data;
    std::unique_ptr<ZavRiloShapeOperator>& op;
  };
  virtual void Repeat(const ZavDynFilletRibbon& ribbon, const ZavListPtrZavEdge& edges,
                      const ZavListPtrZavFace& supports, const Reference& reference) = 0;

  // The edges join those to modify. False for a second ribbon on the same edges, which stays the caller's.
  bool Append(ZavDynFilletRibbon* ribbon, const ZavListPtrZavEdge& edges, ZavRiloShapeExtTopOperator* owner);
  // With the error that names the industry's limits.
  bool RefuseOutside(const ZavDeclarativeContext::Range& range, double value, double resolution);

  void TreatmentBeforeRemoveFeature() override;
  void ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern, ZavListPtrZavCell& cells,
                              std::vector<short>& instances) override;
  int RunFirstPassSpecificPart() override { return 0; }
  int RunAllPassZavRiloShapeOperator() override;

 private:
  Job CreateJob(ZavDynFilletRibbon* given, const std::shared_ptr<ZavDynFilletRibbon>& ribbon, ZavPersistentBody& body);
  Jobs CreateJobs(ZavPersistentBody& body);
  Jobs TakeReturningJobs(ZavPersistentBody& body);
  ZavListPtrZavEdge GetEdgesWithoutJob(const Jobs& jobs) const;
  ZavPersistentBody* RunRibbons(ZavTopOperator& op, ZavPersistentBody& body);
  void AskForRibbonsAtEnds(const Jobs& jobs, ZavPersistentBody& body);
  void DescribeRibbons(ZavPersistentBody& body, ZavPersistentBody*& result, const Jobs& jobs,
                       const std::vector<ZavListPtrZavFace>& faces);
  void FollowCreatedCells(const ZavHoxJournalList& journal, ZavPersistentBody& result);

  std::unique_ptr<ZavfynRibbonContext> _RibbonContext;
  std::vector<std::pair<ZavDeclarativeManifold*, ZavDynFilletRibbon*>> _Matches;
  bool _RedoFeatureMode = false;
};
