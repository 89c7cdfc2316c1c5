/*
 * Recognises a boss: a cone, the faces round it that match its axis and angle, one flat cap and
 * convex round fillets. Start takes axis and angle from the first face and AcceptNeighbour
 * measures neighbours against both, so Start has to run first. Close marks the faces as taken,
 * which SetFirstFace checks for the next boss. Propagate works on the bundles handed in through
 * AddBundle and throws if there are none. GetAxisLine and GetCrossJoints compute their results on
 * first use and keep them.
 */
#include "ZavRfoBoss.h"

#include <algorithm>
#include <cmath>

#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavRfoBFil.h"
#include "ZavRfoLists.h"
#include "ZavRibBone.h"
#include "ZavRibCtxt.h"
#include "ZavRibJoin.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"

void ZavRfoBoss::SetFirstFace(ZavTopRfoFac* cone) {
  if (cone && cone->GetBoss()) ThrowInvalidInput();
  ZavRfoFeature::SetFirstFace(cone);
}

void ZavRfoBoss::Start() {
  ZavRfoFeature::Start();
  ZavTopRfoFac* cone = GetFirstFace();
  if (!cone->IsCone()) ThrowInvalidInput();
  _Axis = cone->GetAxisDirection();
  _ConeAngle = cone->GetConeAngle();
}

void ZavRfoBoss::Close() {
  ZavRfoFeature::Close();
  for (ZavTopRfoFac* face : _Faces) face->SetBoss(this);
}

bool ZavRfoBoss::ComputeStatus() const {
  // Rejected faces do no harm as long as each belongs to a ribbon; without a cap the answer is
  // false in any case.
  return _Cap && std::all_of(_RejectedFaces.begin(), _RejectedFaces.end(),
                             [](const ZavTopRfoFac* face) { return face->GetRibbon(); });
}

bool ZavRfoBoss::AcceptNeighbour(ZavTopRfoFac*, ZavTopRfoFac* face) {
  const double same = GetAngleTolerance();
  if (face->IsPlane()) {
    const double angle = face->GetPlaneNormal().GetAngleTo(_Axis);
    if (angle < same || ZavMathPI - angle < same) {
      if (_Cap) _Recognised = false;  // a boss has one cap only
      if (!_Cap) _Cap = face;
      return _Cap == face;
    }
    // The normal may point either way: with a cone angle of 80 degrees, normals at 80 and at 100
    // degrees to the axis both pass.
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
  const bool pointMode = GetContext().GetBariPointMode();
  for (ZavRfoBFil* bundle : _BFils) {
    if (!IsRecognised())
      bundle->Invalidate();
    else if (!bundle->IsEmpty() && bundle->IsValid())
      bundle->PropagateBoss();
    // Tested after PropagateBoss, which works on the same bundle. In point mode a bundle that is
    // still open gets one attempt to close its ring and is invalidated if that fails.
    if (pointMode && !bundle->IsEmpty() && bundle->IsValid() && !bundle->IsClosed() && !bundle->CloseBossRing())
      bundle->Invalidate();
  }
}

bool ZavRfoBoss::HasFilletFaceOn(const ZavRfoRibbon* ribbon) const {
  return std::any_of(_FilletFaces.begin(), _FilletFaces.end(),
                     [&](const ZavTopRfoFac* face) { return ribbon->ContainsFace(face); });
}

const ZavMathLine& ZavRfoBoss::GetAxisLine() {
  if (!IsRecognised()) ThrowInvalidInput();
  if (!_AxisLine) {
    _AxisLine = ZavMathLine(GetFirstFace()->GetAxisPoint(), _Cap->GetOrientedPlaneNormal());
    // Moves the origin along the axis to the height of the cap, as the foot of a point inside it.
    _AxisLine->SetOrigin(_AxisLine->Project(_Cap->GetInnerPoint()));
  }
  return *_AxisLine;
}

// --- Stiffeners that cross the ring -----------------------------------------------------------------------------

int ZavRfoBoss::CountAlignedManifolds(const ZavListPtrZavFace& faces) {
  constexpr double SteepestDraft = 1.0 / 18;
  ZavListPtrZavDeclarativeManifold features;
  ZavRiloShapeUtilities::GetDeclManifolds(faces, GetLiveBody(), features);
  return static_cast<int>(std::count_if(features.begin(), features.end(), [&](ZavDeclarativeManifold* feature) {
    // The sign of the draft does not matter but the direction of pull does: one opposite to the
    // axis line has an angle of pi and is not counted.
    const ZavDraftManifold* draft = feature->GetAsDraftManifold();
    return draft && draft->GetPullingDirection().GetAngleTo(GetAxisLine().GetDirection()) <= GetAngleTolerance() &&
           std::abs(draft->GetDraftAngle()) <= SteepestDraft;
  }));
}

const ZavListPtrZavRfoJoin& ZavRfoBoss::GetCrossJoints() {
  if (_CrossJoints) return *_CrossJoints;
  if (!IsRecognised() || _BFils.IsEmpty()) ThrowInvalidInput();
  // Filled with an empty list before the search, so that an outcome without joints, or with an
  // anomaly, is remembered too.
  _CrossJoints.emplace();
  ZavListPtrZavRfoBFil closed;
  const auto isRim = [&](const ZavRfoBFil* bundle) {  // around the cap
    bundle->ResetBoneIterator();
    return bundle->GetNbBones() == 1 && bundle->GetNbJoins() == 0 && HasFilletFaceOn(bundle->NextBone());
  };
  for (ZavRfoBFil* bundle : _BFils) {
    ZavRfoJoin* paired;
    if (bundle->IsEmpty() || !bundle->IsValid() || bundle->FindPairedJoin(paired) || isRim(bundle)) continue;
    if (bundle->IsClosed()) closed.Append(bundle);
  }
  if (closed.Size() != 1) return AddAnomaly(), *_CrossJoints;
  ZavListPtrZavRfoBone met;
  for (closed[1]->ResetJoinIterator(); ZavRfoJoin* join = closed[1]->NextJoin();)
    for (ZavRfoBone* bone : join->GetBones()) {
      // A tritangent bone can belong to several joins; met lets it count at the first one alone.
      if (!bone->IsTritangent() || !met.AppendIfAbsent(bone)) continue;
      ZavListPtrZavFace side1, side2;
      bone->GetSupportFaces1(side1), bone->GetSupportFaces2(side2);
      const int aligned = CountAlignedManifolds(side1);
      // Both sides need the same number, and at least one: 2 and 2 pass, 2 and 1 or 0 and 0 do
      // not.
      if (aligned > 0 && aligned == CountAlignedManifolds(side2)) _CrossJoints->Append(join);
    }
  return *_CrossJoints;
}
