#pragma once
#include "ZavRiloRemoveSpecificFeature.h"
#include "ZavfynRemoveDraftContext.h"

// Stands drafted faces upright again. Drafts of one pulling direction about one neutral face go together; one that runs
// smoothly into a feature of another kind stays, for it would tear the border. What cannot go is listed. Where groups
// of thin walls were recognised on the body, both sides of a wall are hinged half way up.
//
// Drafts that the edit gives new values keep their lean: only their meaning comes off, and the redo leans the faces
// from where they are.
class ZavRiloRemoveDraft : public ZavRiloRemoveSpecificFeature {
 public:
  using Drafts = ZavListPtrZavDeclarativeManifold;
  ZavRiloRemoveDraft(const ZavTopData& data, ZavPersistentBody* body, const Drafts& drafts, ZavRiloInfra& infra,
                     int numOperatorId);
  ZavRiloRemoveDraft* CastToZavRiloRemoveDraft() override { return this; }
  int RunPersistentOperator() override;

 private:
  // Edition.
  bool ReachesAddRemoveEdit(const char* behaviour) const;
  bool IsLeanedFurther(const ZavDraftManifold& draft) const;
  ZavPersistentBody* DowngradeDM(Drafts& downgraded);

  // Groups.
  void CreateAllRemoveDraftGroups(const Drafts& downgraded);
  void CreateThinWallGroups(Drafts& open);
  void AppendGroup(const ZavDraftManifold& first, const Drafts& drafts);
  Drafts PropagateDraftGroup(const ZavDraftManifold& seed, const Drafts& open) const;
  bool RunsIntoOtherFeature(const ZavDraftManifold& draft) const;

  ZavPersistentBody* RunRemoveDraft(ZavPersistentBody* body, const Drafts& downgraded);
  void CreateDraftFollowers(ZavPersistentBody* result, const Drafts& gone);

  Drafts _Drafts;
  ZavfynRemoveDraftContext _Context;
};
