/*
 * Models a fillet join, where several fillet ribbons come together, and answers what kind of
 * corner it is. SetJointFillet has to come before Init, which reads the adjacent ribbons with a
 * type for each and links neighbouring joins. The highest type then singles out the main ribbons,
 * and the shape queries build on the same lists. _BoneFillets and _Types run in parallel and must
 * change together. The complex and spherical answers are computed once and kept, so they are to be
 * asked after Init.
 */
#include "ZavRibJoin.h"

#include <algorithm>

#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavRibBone.h"
#include "ZavRibContainer.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"
#include "ZavfynProjectPilot.h"

void ZavRibJoin::SetJointFillet(ZavJointFillet* fillet) {
  if (!fillet) return ZavHoxnull();
  // A join takes its fillet once; a second call throws, even with the same fillet.
  if (_JointFillet) ThrowInvalidInput();
  _JointFillet = fillet;
  SetManifold(fillet);
}
void ZavRibJoin::Init() {
  ZavRibRibbon::Init();
  if (!_JointFillet) return ZavHoxnull();
  ZavListPtrZavCellManifold adjacent, others;
  std::vector<int> types;
  _JointFillet->GetAdjacentBones(adjacent, types);
  if (Reaches(ZavHoxVersionLevel_RibFilOrder_SimplifCplxJnts)) _JointFillet->GetAdjacentOthers(others);
  if (adjacent.Size() != static_cast<int>(types.size())) {
    ZavHoxOutput::GetOut() << "\nPour RJoin_" << GetTag() << "  : NbCmfs = " << adjacent.Size()
                           << " et NbTyps = " << static_cast<int>(types.size());
    ThrowInvalidInput();
  }

  // With this setting, ribbons and joins that are not inputs stay out of the lists and links built
  // below.
  const bool inputsOnly = ZavMathDebug::IsEnv("RFO_JointInputsOnly", "Yes");
  for (int i = 1; i <= adjacent.Size(); ++i) {
    ZavDeclarativeManifold* feature = adjacent[i]->GetDeclarativeManifold();
    ZavBoneFillet* fillet = feature ? feature->GetAsBoneFillet() : nullptr;
    if (!fillet) continue;
    const ZavRibBone* bone = GetContainer()->GetBoneOfManifold(fillet);
    if (inputsOnly && !(bone && bone->IsInput())) continue;
    // A fillet met twice keeps its first type. Pushing the type only on a real append keeps
    // _Types[i - 1] in step with the 1-based _BoneFillets[i].
    if (_BoneFillets.AppendIfAbsent(fillet)) _Types.push_back(types[i - 1]);
  }
  GetContainer()->GetBonesOfManifolds(_BoneFillets, _Bones);
  ComputeMaxType();
  for (const ZavCellManifold* other : others) AddAdjacent(other, inputsOnly);
  SetInitialised();
}

// A corner next to this one, or a ribbon that it rests on.
void ZavRibJoin::AddAdjacent(const ZavCellManifold* manifold, bool inputsOnly) {
  ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
  if (!feature) return;
  const auto counts = [&](const ZavRibRibbon* ribbon) { return ribbon && (!inputsOnly || ribbon->IsInput()); };
  if (ZavJointFillet* fillet = feature->GetAsJointFillet()) {
    ZavRibJoin* join = GetContainer()->GetJoinOfManifold(fillet);
    // The link is kept on both sides: this join lists the neighbour, and the neighbour lists this
    // one as referring.
    if (!counts(join) || !_NeighbourJoins.AppendIfAbsent(join)) return;
    join->_ReferringJoins.AppendIfAbsent(this);
  } else if (Reaches(ZavHoxVersionLevel_RibFilOrder_JSup) && feature->GetAsBoneFillet()) {
    ZavRibBone* bone = GetContainer()->GetBoneOfManifold(feature);
    if (counts(bone)) bone->AddJoin(this);
  }
}

void ZavRibJoin::Dump() {
  if (_JointFillet) ZavHoxOutput::GetOut() << "\n_Joint: " << _JointFillet->GetTag();
}

// --- Ribbons around it ------------------------------------------------------------------------------------------

void ZavRibJoin::ComputeMaxType() {
  // Types 1, 2 and 2 give a maximum of 2 and a count of 2. Without types the maximum stays -1 and
  // the count 0, which the getters for the highest type reject by throwing.
  _MaxType = -1;
  for (const int type : _Types) _MaxType = std::max(_MaxType, type);
  _NbMaxType = static_cast<int>(std::count(_Types.begin(), _Types.end(), _MaxType));
}

int ZavRibJoin::GetNbMaxTypeBones() const {
  if (_MaxType < 1 || _NbMaxType < 1) ThrowInvalidInput();
  return _NbMaxType;
}

int ZavRibJoin::GetTypeOf(const ZavRibBone* bone) const {
  // Locate counts from 1 and gives 0 for an absent fillet, which throws.
  const int place = _BoneFillets.Locate(bone->GetBoneFillet());
  if (place == 0) ThrowInvalidInput();
  return _Types[place - 1];
}

ZavListPtrZavRibBone ZavRibJoin::GetMaxTypeBones() const {
  if (_MaxType < 1) ThrowInvalidInput();
  ZavListPtrZavRibBone bones;
  for (ZavRibBone* bone : _Bones)
    if (GetTypeOf(bone) == _MaxType) bones.Append(bone);
  return bones;
}

ZavListPtrZavRibBone ZavRibJoin::GetMainBones() const {
  const ZavListPtrZavRibBone highest = GetMaxTypeBones();
  if (!Reaches(ZavHoxVersionLevel_RibFilOrder_TriTgt)) return highest;
  ZavListPtrZavRibBone main;
  for (ZavRibBone* bone : highest)
    if (!bone->IsTritangent()) main.Append(bone);
  // If all ribbons of the highest type are tritangent, the first stands in, so that the result is
  // not empty.
  if (main.IsEmpty() && !highest.IsEmpty()) main.Append(highest[1]);
  return main;
}

bool ZavRibJoin::IsMaxTypeBone(const ZavRibBone* bone) const {
  if (!bone) return ZavHoxnull(), false;
  if (_MaxType < 1 || !_Bones.Contains(bone)) ThrowInvalidInput();
  return GetTypeOf(bone) == _MaxType;
}

bool ZavRibJoin::IsMainBone(const ZavRibBone* bone) const {
  if (!IsMaxTypeBone(bone)) return false;
  if (!Reaches(ZavHoxVersionLevel_RibFilOrder_TriTgt) || !bone->IsTritangent()) return true;
  // A tritangent ribbon is main only when no fillet of the highest type has kind 1.
  for (int i = 1; i <= _BoneFillets.Size(); ++i)
    if (_Types[i - 1] == _MaxType && _BoneFillets[i]->GetKind() == 1) return false;
  return true;
}

// --- Links ------------------------------------------------------------------------------------------------------

void ZavRibJoin::AddSupportedBone(ZavRibBone* bone) {
  if (!bone) return ZavHoxnull();
  _SupportedBones.AppendIfAbsent(bone);
}

void ZavRibJoin::SetPairedJoin(ZavRibJoin* joint) {
  if (!joint || _PairedJoin) ThrowInvalidInput();
  _PairedJoin = joint;
}

// --- Shape ------------------------------------------------------------------------------------------------------

bool ZavRibJoin::IsComplex() {
  // Kept after the first call, so later changes to _Bones or the types have no effect on it.
  if (!_IsComplex) _IsComplex = _Bones.Size() > 2 && GetNbFaces() >= 2 && _NbMaxType >= 3;
  return *_IsComplex;
}

bool ZavRibJoin::IsSphericalCorner() {
  if (_IsSphericalCorner) return *_IsSphericalCorner;
  _IsSphericalCorner = false;
  if (_Bones.Size() < 3 || GetNbFaces() != 1) return false;
  if (GetRfoFacs().Size() != 1) ThrowInvalidInput();
  ZavTopRibFac* face = GetRfoFacs()[1];
  if (!face->IsSphere()) return false;
  for (int i = 1; i <= _BoneFillets.Size(); ++i)
    if (_Types[i - 1] != 1 || _BoneFillets[i]->GetKind() != 1) return false;
  // Has to be true before the next call, since FindShortEdgeBone throws otherwise; the last line
  // may still turn it back to false.
  _IsSphericalCorner = true;
  FindShortEdgeBone(face);
  if (!_ShortEdgeBone || _ShortEdgeBone->GetNbFaces() != 1) return true;
  // A tiny ribbon that ends nowhere else only closes a gap.
  return *(_IsSphericalCorner = _ShortEdgeBone->GetJoins().Size() != 1);
}

void ZavRibJoin::FindShortEdgeBone(ZavTopRibFac* face) {
  if (!face) return ZavHoxnull();
  if (!_IsSphericalCorner.value_or(false)) ThrowInvalidInput();
  if (!face->AreEdgesBuilt()) return;
  ZavListPtrZavTopRibEdg edges, shortOnes;
  face->GetEdges(edges, 0);
  if (edges.Size() != 3) return;
  constexpr double Share = 1.0 / 8;
  const double all = edges[1]->GetLength() + edges[2]->GetLength() + edges[3]->GetLength();
  // An edge is short when it is below an eighth of the other two together: with lengths 1, 5 and 5
  // the first is short, as 1 < 1.25, but with 1, 4 and 4 it is not, as 1 equals the limit.
  for (ZavTopRibEdg* edge : edges)
    if (edge->GetLength() < Share * (all - edge->GetLength())) shortOnes.Append(edge);
  if (shortOnes.Size() != 1) return;
  const ZavTopRibFac* across = shortOnes[1]->GetOtherFace(face);
  if (!across) return ZavHoxnull();
  for (ZavRibBone* bone : _Bones) {
    if (!bone->ContainsFace(across)) continue;
    // Two ribbons holding the face across would leave the choice open, so that throws.
    if (_ShortEdgeBone) ThrowInvalidInput();
    _ShortEdgeBone = bone;
  }
}

bool ZavRibJoin::HasConvexEdge() const {
  if (GetNbFaces() != 1) return false;
  ZavListPtrZavTopRibEdg edges;
  GetRfoFacs()[1]->GetEdges(edges, 1);
  return std::any_of(edges.begin(), edges.end(), [](const ZavTopRibEdg* edge) { return edge->IsConvex(); });
}
