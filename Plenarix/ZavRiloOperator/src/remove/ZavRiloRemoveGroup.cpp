#include "ZavRiloRemoveGroup.h"

#include "ZavLiveBody.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopOpIntError.h"

int ZavRiloRemoveGroup::RunPersistentOperator() {
  if (GetFollowersCreation() && !GetSimulationMode())
    throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
  SetPersistentResultBody(nullptr);
  ComputeFacesToRemove();
  if (GetSimulationMode()) return 0;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  ZavListPtrZavFace left;
  SetPersistentResultBody(RemoveFaces(GetInputPersistentBodyWithCheck(), GetAllFacesToRemove(), journal, left));
  if (!left.IsEmpty()) SetListOfManifoldsFailedToRemove(_Groups);
  return 0;
}

// With what touches nothing but one of the groups: the floor of a pocket, the top of a boss.
void ZavRiloRemoveGroup::ComputeFacesToRemove() {
  const ZavLiveBody* live = GetInputLiveBodyWithCheck();
  ZavListPtrZavCellManifold manifolds, enclosed;
  ZavListPtrZavFace faces;
  for (const ZavCellManifoldGroup* group : _Groups) group->GetAllCellManifolds(manifolds);
  ZavListPtrZavCellManifold beside;
  live->GetCellManifoldsNeighbourhood(manifolds, beside);
  for (ZavCellManifold* manifold : beside) {
    ZavListPtrZavCellManifold around;
    live->GetCellManifoldsNeighbourhood({manifold}, around);
    if (around.Difference(manifolds).IsEmpty()) enclosed.Append(manifold);
  }
  manifolds.AppendIfAbsent(enclosed);
  ZavRiloShapeUtilities::GetFaces(manifolds, faces);
  SetAllFacesToRemove(faces);
}
