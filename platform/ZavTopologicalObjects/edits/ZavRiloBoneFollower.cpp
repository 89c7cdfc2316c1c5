/*
 * Keeps the memory of a ribbon up to date and moves it through a stream. Merging and removal let
 * the base class do its part first and then treat the edges and faces kept here. Persistent
 * identities are not streamed themselves: writing turns them into plain edges and faces of the two
 * initial bodies, and reading looks the identities up again in the same bodies.
 */
#include "ZavRiloBoneFollower.h"

#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavMathStream.h"
#include "ZavPersistentCellInfra.h"

// A follower of another kind adds only what the base class takes over. From a ribbon come its
// edges, its own bone and those merged into it before: if B had taken in C, merging B here adds
// both. The flags, the rounds across and the rebuilt faces stay those of this follower.
void ZavRiloBoneFollower::Merge(ZavRiloContextualFeatureFollower& other) {
  ZavRiloContextualFeatureFollower::Merge(other);
  ZavRiloBoneFollower* bone = other.GetAsBoneFollower();
  if (!bone) return;
  _Edges.AppendIfAbsent(bone->_Edges);
  bone->GetDeclarativeManifoldsInInputBody(_MergedBones);
}

void ZavRiloBoneFollower::RemovePersistentCell(const ZavPersistentCell* cell) {
  ZavRiloContextualFeatureFollower::RemovePersistentCell(cell);
  // The dimension decides which list can hold the cell, and so which cast applies.
  if (cell->GetDimension() == 2) _FilletedFaces.Remove(static_cast<const ZavPersistentFace*>(cell));
  if (cell->GetDimension() == 1) _Edges.Remove(static_cast<const ZavPersistentEdge*>(cell));
}

void ZavRiloBoneFollower::GetDeclarativeManifoldsInInputBody(ZavListPtrZavDeclarativeManifold& bones) const {
  if (_Bone) bones.AppendIfAbsent(_Bone);
  bones.AppendIfAbsent(_MergedBones);
}

void ZavRiloBoneFollower::Stream(ZavMathStream& stream) const {
  // Both initial bodies must be set, since they are used without a check.
  const ZavPersistentCellInfra& infra = *GetPersistentInfra();
  ZavPersistentBody *with = GetInitialPersistentBodyWithContextualFeature(),
                    *without = GetInitialPersistentBodyWithoutContextualFeature();
  ZavListPtrZavEdge edges;
  // Edges are written as they are in the body without the feature and selected faces as in the one
  // with it; CreateFromStream must look them up in the same bodies.
  infra.GetListOfPersistentEdgesRepresentation(_Edges, without, edges);
  ZavListPtrZavPersistentFace selected;
  ZavListPtrZavFace faces;
  GetSelectedPersistentFaces(selected);
  infra.GetListOfPersistentFacesRepresentation(selected, with, faces);
  stream.WriteObject(with->GetBody(), "With");
  stream.WriteObject(without->GetBody(), "Without");
  stream.WriteObject(_Bone, "Bone");
  stream.WriteObjects(edges, "Edges");
  stream.WriteObjects(faces, "SelectedFaces");
  stream.WriteBoolean(_ManualPropagation, "ManualPropagation");
  stream.WriteBoolean(_FullScar, "FullScar");
}

std::unique_ptr<ZavRiloBoneFollower> ZavRiloBoneFollower::CreateFromStream(ZavMathStream& stream,
                                                                           const ZavGeoFactory& factory,
                                                                           ZavPersistentCellInfra& infra) {
  ZavPersistentBody* with = infra.GetPersistentBodyFromBody(stream.ReadObject<ZavBody>(factory, "With"));
  ZavPersistentBody* without = infra.GetPersistentBodyFromBody(stream.ReadObject<ZavBody>(factory, "Without"));
  auto* bone = stream.ReadObject<ZavDeclarativeManifold>(factory, "Bone");
  // Checked before anything else is read, as the lookups below need both bodies.
  if (!with || !without || !bone) ZAV_THROW(InvalidInputData);
  ZavListPtrZavEdge edges;
  ZavListPtrZavPersistentEdge identities;
  stream.ReadObjects(factory, edges, "Edges");
  edges.RemoveNulls();
  infra.GetListOfPersistentEdgesInContainer(edges, without, identities);
  auto follower = std::make_unique<ZavRiloBoneFollower>(bone, with, &infra, identities, without);
  ZavListPtrZavFace faces;
  ZavListPtrZavPersistentFace selected;
  stream.ReadObjects(factory, faces, "SelectedFaces");
  faces.RemoveNulls();
  infra.GetListOfPersistentFacesInContainer(faces, with, selected);
  follower->SetSelectedPersistentFaces(selected);
  stream.ReadBoolean(follower->_ManualPropagation, "ManualPropagation");
  stream.ReadBoolean(follower->_FullScar, "FullScar");
  return follower;
}
