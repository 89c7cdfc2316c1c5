#include "ZavRfoBoss.h"

#include <algorithm>
#include <cmath>

#include "ZavHashTable.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavRfoBFil.h"
#include "ZavRfoBone.h"
#include "ZavRfoJoin.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopRfoEdg.h"
#include "ZavTopRfoFac.h"

void ZavRfoBoss::Grow(ZavTopRfoFac* cone) {
  if (!cone || !_Faces.IsEmpty() || !cone->IsCone()) ThrowInvalidInput();
  _Axis = cone->GetAxisDirection();
  _ConeAngle = cone->GetConeAngle();
  ZavHashTable<ZavTopRfoFac> accepted({cone}), rejected;
  int nbCaps = 0;
  for (int i = 1; i <= accepted.Size(); ++i) {
    ZavTopRfoFac* face = accepted[i];
    if (!face->AreEdgesBuilt()) face->BuildEdges();
    ZavListPtrZavTopRfoFac neighbours;
    ZavListPtrZavTopRfoEdg over;
    face->GetNeighbourFaces(neighbours, 1, &over);
    for (int k = 1; k <= neighbours.Size(); ++k) {
      ZavTopRfoFac* neighbour = neighbours[k];
      if (accepted.Contains(neighbour) || rejected.Contains(neighbour)) continue;
      if (!neighbour->AreEdgesBuilt()) neighbour->BuildEdges();
      if (neighbour->GetLoopOfEdge(over[k]) > 1) continue;  // it stands on that face
      const bool isCap = neighbour->IsPlane() && neighbour->GetPlaneNormal().IsParallel(_Axis, GetAngleTolerance());
      if (isCap && ++nbCaps == 1) _Cap = neighbour;
      (isCap ? neighbour == _Cap : AcceptNeighbour(neighbour)) ? accepted.Insert(neighbour)
                                                               : rejected.Insert(neighbour);
    }
  }
  _Faces = accepted.GetList();
  _Recognised = nbCaps == 1 && std::all_of(rejected.begin(), rejected.end(),
                                           [](const ZavTopRfoFac* face) { return face->GetRibbon(); });
  for (ZavTopRfoFac* face : _Faces) face->SetBoss(this);
}

bool ZavRfoBoss::AcceptNeighbour(ZavTopRfoFac* face) {
  const double same = GetAngleTolerance();
  if (face->IsPlane()) {
    const double angle = face->GetPlaneNormal().GetAngleTo(_Axis);
    return std::abs(angle - _ConeAngle) < same || std::abs(ZavMathPI - angle - _ConeAngle) < same;
  }
  if (face->IsCone())
    return face->GetAxisDirection().IsParallel(_Axis, same) && std::abs(face->GetConeAngle() - _ConeAngle) < same;
  bool convex = false;
  if (ZavRfoRibbon* ribbon = face->GetRibbon())
    convex = ribbon->CastToBone() && ribbon->CastToBone()->IsConvexBone();
  else if (const ZavBoneFillet* fillet = face->GetBoneFillet())
    convex = ZavRiloFilletUtilities::GetFilletBoneConvexity(fillet, GetInputBody()) == 1;
  if (!convex || !IsRound(face)) return false;
  _FilletFaces.Append(face);
  return true;
}

bool ZavRfoBoss::IsRound(ZavTopRfoFac* face) const {
  if (face->IsCylinder()) return face->GetAxisDirection().IsOrthogonal(_Axis, GetAngleTolerance());
  return face->IsTorus() && face->GetAxisDirection().IsParallel(_Axis, GetAngleTolerance());
}

void ZavRfoBoss::AddBundle(ZavRfoBFil* bundle) {
  if (!bundle) return ZavHoxnull();
  if (!_BFils.AppendIfAbsent(bundle)) ThrowInvalidInput();
}

void ZavRfoBoss::Propagate() {
  if (_BFils.IsEmpty()) ThrowInvalidInput();
  for (ZavRfoBFil* bundle : _BFils)
    if (!_Recognised)
      bundle->Invalidate();
    else if (!bundle->IsEmpty() && bundle->IsValid())
      bundle->PropagateBoss();
}

bool ZavRfoBoss::HasFilletFaceOn(const ZavRfoRibbon* ribbon) const {
  return std::any_of(_FilletFaces.begin(), _FilletFaces.end(),
                     [&](const ZavTopRfoFac* face) { return ribbon->ContainsFace(face); });
}

const ZavMathLine& ZavRfoBoss::GetAxisLine() {
  if (!_Recognised) ThrowInvalidInput();
  if (!_AxisLine) {
    _AxisLine = ZavMathLine(GetFirstFace()->GetAxisPoint(), _Cap->GetOrientedPlaneNormal());
    _AxisLine->SetOrigin(_AxisLine->Project(_Cap->GetInnerPoint()));
  }
  return *_AxisLine;
}

// --- Stiffeners that cross the ring -----------------------------------------------------------------------------

int ZavRfoBoss::CountAlignedDrafts(const ZavListPtrZavFace& faces) {
  constexpr double SteepestDraft = 1.0 / 18;
  ZavListPtrZavDeclarativeManifold features;
  ZavRiloShapeUtilities::GetDeclManifolds(faces, GetLiveBody(), features);
  return static_cast<int>(std::count_if(features.begin(), features.end(), [&](ZavDeclarativeManifold* feature) {
    const ZavDraftManifold* draft = feature->GetAsDraftManifold();
    return draft && draft->GetPullingDirection().GetAngleTo(GetAxisLine().GetDirection()) <= GetAngleTolerance() &&
           std::abs(draft->GetDraftAngle()) <= SteepestDraft;
  }));
}

const ZavListPtrZavRfoJoin& ZavRfoBoss::GetCrossJoints() {
  if (_CrossJoints) return *_CrossJoints;
  if (!_Recognised || _BFils.IsEmpty()) ThrowInvalidInput();
  _CrossJoints.emplace();
  ZavListPtrZavRfoBFil closed;
  for (ZavRfoBFil* bundle : _BFils)
    if (!bundle->IsEmpty() && bundle->IsValid() && bundle->IsClosed() &&
        !(bundle->GetNbBones() == 1 && bundle->GetNbJoins() == 0 && HasFilletFaceOn(bundle->GetBone(1))))
      closed.Append(bundle);
  if (closed.Size() != 1) return AddAnomaly(), *_CrossJoints;
  ZavListPtrZavRfoBone met;
  for (int i = 1; ZavRfoJoin* join = closed[1]->GetJoin(i); ++i)
    for (ZavRfoBone* bone : join->GetBones()) {
      if (!bone->IsTritangent() || !met.AppendIfAbsent(bone)) continue;
      ZavListPtrZavFace side1, side2;
      bone->GetSupportFaces1(side1), bone->GetSupportFaces2(side2);
      const int aligned = CountAlignedDrafts(side1);
      if (aligned > 0 && aligned == CountAlignedDrafts(side2)) _CrossJoints->Append(join);
    }
  return *_CrossJoints;
}
