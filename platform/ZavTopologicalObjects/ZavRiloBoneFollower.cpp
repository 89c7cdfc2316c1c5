/*
 * Adds edges, faces and merged bones to what the contextual follower keeps. Merging and removing
 * run the base version first, then bring the lists held here in line.
 */
#include "ZavRiloBoneFollower.h"

void ZavRiloBoneFollower::Merge(ZavRiloContextualFeatureFollower& other) {
  ZavRiloContextualFeatureFollower::Merge(other);
  ZavRiloBoneFollower* bone = other.GetAsBoneFollower();
  if (!bone) return;
  _Edges.AppendIfAbsent(bone->_Edges);
  _SuperEdges.AppendIfAbsent(bone->_SuperEdges);
  // Takes the other's own bone and those it had merged before, so a chain of merges loses none.
  bone->GetDeclarativeManifoldsInInputBody(_MergedBones);
}

void ZavRiloBoneFollower::RemovePersistentCell(const ZavPersistentCell* cell) {
  ZavRiloContextualFeatureFollower::RemovePersistentCell(cell);
  // The dimension is what makes the casts valid: 2 is a face, 1 an edge.
  if (cell->GetDimension() == 2) _FilletedFaces.Remove(static_cast<const ZavPersistentFace*>(cell));
  if (cell->GetDimension() != 1) return;
  const auto* edge = static_cast<const ZavPersistentEdge*>(cell);
  _Edges.Remove(edge);
  _SuperEdges.Remove(edge);
}

void ZavRiloBoneFollower::GetDeclarativeManifoldsInInputBody(ZavListPtrZavDeclarativeManifold& bones) const {
  if (_Bone) bones.AppendIfAbsent(_Bone);
  bones.AppendIfAbsent(_MergedBones);
}
