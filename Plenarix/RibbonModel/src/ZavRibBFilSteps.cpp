// How bundles grow, and the checks that take out those that cannot come next.
#include <algorithm>

#include "HoxTkCompatCtx.h"
#include "ZavHoxnull.h"
#include "ZavRibBFil.h"
#include "ZavRibBone.h"
#include "ZavRibJoin.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibSki.h"

// --- Steps ------------------------------------------------------------------------------------------------------

bool ZavRibBFil::Grow(const std::function<bool()>& body) {
  // Runs a step as a transaction: what body adds counts only if it runs through, returns true and
  // Commit accepts the result. Body must not call BeginTrans itself, as transactions do not nest.
  BeginTrans();
  bool found = false;
  const bool grown = HoxTkCompatCtx().Run([&] { found = body(); }) && found && Commit();
  if (!grown) {
    // Has to come before Rollback, which looks at the number of anomalies to decide whether the
    // bundle stays valid.
    AddAnomaly();
    Rollback();
  }
  EndTrans();
  return grown;
}

// False when there is nothing to do. Steps keep their order, but any may be left out.
bool ZavRibBFil::Enter(Step step) {
  if (IsEmpty()) return false;
  // A step already reached, or one before it, cannot be entered again. A bundle that is invalid
  // before its first step is an error, whereas one that became invalid later is just passed over.
  if (_Step >= step || (!_Valid && _Step == None)) ThrowInvalidInput();
  // An invalid bundle keeps the last step it entered while valid.
  if (_Valid) _Step = step;
  return _Valid;
}

bool ZavRibBFil::IsPropagationPending(int step) const {
  if (step != Propagation && step != BifurcationPropagation) ThrowInvalidInput();
  return _LastPropagation != step;
}

// --- Over corners -----------------------------------------------------------------------------------------------

void ZavRibBFil::Propagate() {
  Spread(Propagation);
}
void ZavRibBFil::PropagateAtBifurcation() {
  Spread(BifurcationPropagation);
}

void ZavRibBFil::Spread(Step step) {
  // Must be read before Enter, which overwrites _Step.
  const bool tolerant = _Step == BifurcationPropagation && Reaches(ZavRfoLevel_SkipTritangents);
  if (!Enter(step)) return;
  Grow([&] {
    for (ResetBoneIterator(); ZavRibBone* bone = NextBone();) {
      if (!bone->IsBundleValid()) {
        // An invalid bundle is not a failed step: returning true still commits what has been found
        // so far.
        _Valid = false;
        if (!tolerant) return true;
      }
      if (!bone->IsPropagationPending(step)) continue;
      for (ZavRibJoin* join : bone->GetJoins()) {
        // Spreading ends at a join that has links of its own or does not count this bone among its
        // main ones.
        if (join->HasJoinLinks() || !join->IsMainBone(bone)) {
          _Valid = false;
          return true;
        }
        if (!join->IsPropagationPending(step)) continue;
        // At a bifurcation a spherical corner is not crossed. It is kept aside for
        // MergeAtBifurcation.
        if (step == BifurcationPropagation && join->IsSphericalCorner()) {
          _RJBifs.AppendIfAbsent(join);
          continue;
        }
        // A bone may be met at more than one corner, and AddRibbon throws for a ribbon that is
        // already pending, hence AddOnce.
        for (ZavRibBone* other : join->GetMainBones()) AddOnce(other);
        AddOnce(join);
      }
    }
    return true;
  });
  // Noted even if Grow failed.
  _LastPropagation = step;
}

void ZavRibBFil::MergeAtBifurcation() {
  if (!_BifFace) return ZavHoxnull();
  // A bundle that has merged once does not merge again in a later call.
  if (IsEmpty() || !_Valid || _Merged) return;
  Grow([&] {
    for (int i = 1; i <= _RJBifs.Size(); ++i) {  // merging adds some
      ZavRibJoin* join = _RJBifs[i];
      if (!join->IsNeighbourFace(_BifFace)) continue;
      int nbMembers = 0;
      for (ZavRibBone* bone : join->GetMainBones()) {
        if (Contains(bone)) {
          // Two main bones in the bundle are enough to bring in the join between them. Testing for
          // exactly 2 means a third does not add it again.
          if (++nbMembers == 2) AddOnce(join);
          continue;
        }
        ZavRibBFil* other = bone->GetBundle();
        // The other bundle must be valid and have the bifurcation face as a common support, and
        // the bone must have it as the only support wrapper on one side.
        if (!bone->IsSoleSupport(_BifFace) || !other || !other->_Valid ||
            !other->GetCommonSupportFaces().Contains(_BifFace))
          continue;
        Merge(other);
        // Marking both keeps the other bundle from starting a merge of its own later.
        _Merged = other->_Merged = true;
        AddOnce(join);
      }
    }
    return true;
  });
  // The face serves one attempt only, so SetBifurcationFace is needed again before another.
  _BifFace = nullptr;
}

void ZavRibBFil::FlushBifurcationJoins() {
  if (!_Merged) ThrowInvalidInput();
  for (ZavRibJoin* join : _RJBifs)
    if (!join->GetBundle()) _RJoins.AppendIfAbsent(join);  // others came in with another bundle
  _RJBifs.RemoveAll();
}

void ZavRibBFil::CheckJoinsOnly() {
  if (_RBones.IsEmpty() && !_RJoins.IsEmpty() && Reaches(ZavRfoLevel_JoinsOnlyCheck)) _Valid = false;
}

// --- Along a support face ---------------------------------------------------------------------------------------

void ZavRibBFil::PropagateCascade() {
  if (_CascNext.IsEmpty()) ThrowInvalidInput();
  RequireMembers();
  const ZavListPtrZavTopRibFac common = GetCommonSupportFaces();
  // Going on needs exactly one common support. With none, the higher level stops quietly; in the
  // other cases only a closed bundle may stop, from ZavRfoLevel_SupportWrappers on, and the rest
  // throw.
  if (common.Size() != 1) {
    if (common.IsEmpty() && Reaches(ZavHoxVersionLevel_RibFilOrder_GlbTyp)) return;
    if (!Reaches(ZavRfoLevel_SupportWrappers) || !IsClosed()) ThrowBadTopology();
    return;
  }
  constexpr int MostRounds = 100;
  // Two moves take turns: over the corners on the support, then end to end onto the next bones.
  // The loop stops when the first fails or the second adds nothing, and at the latest after 100
  // rounds.
  for (int round = 0; round < MostRounds; ++round)
    if (!PropagateOnSupportFace(common[1]) || AddNeighbourBonesOnSupport(common[1]) == 0) return;
}

bool ZavRibBFil::PropagateOnSupportFace(ZavTopRibFac* support) {
  if (!support) return ZavHoxnull(), true;
  RequireMembers();
  // This step starts from None or NeighbourBones, its partner from FeaturePropagation. Enter would
  // not do here, because taking turns means going back to an earlier step.
  if (_Step != None && _Step != NeighbourBones) return false;
  _Step = FeaturePropagation;
  const double sameRadius = 10 * GetResolution();
  const auto restsOnIt = [&](const ZavRibBone* bone) {
    return (bone->GetNbSupportFaces1() == 1 && bone->GetNbSupportRfoFacs1() == 1 &&
            bone->GetSupportRfoFac1(1) == support) ||
           (bone->GetNbSupportFaces2() == 1 && bone->GetNbSupportRfoFacs2() == 1 &&
            bone->GetSupportRfoFac2(1) == support);
  };
  return Grow([&] {
    for (ResetBoneIterator(); ZavRibBone* bone = NextBone();) {
      if (!restsOnIt(bone)) continue;
      for (ZavRibJoin* join : bone->GetJoins()) {
        if (!join->IsNeighbourFace(support)) continue;
        if (!join->IsMaxTypeBone(bone)) ThrowBadTopology();
        for (ZavRibBone* other : join->GetMaxTypeBones()) {
          // With a resolution of 0.001 the margin is 0.01: radii 5 and 5.005 go together, 5 and
          // 5.02 do not.
          if (std::abs(other->GetRadius() - bone->GetRadius()) > sameRadius) continue;
          // A bone from outside must have the support alone on one side. Members are let through
          // so that the join between them still comes in.
          if (!Contains(other) && !other->IsSoleSupport(support)) continue;
          AddOnce(other);
          AddOnce(join);
        }
      }
    }
    return true;
  });
}

int ZavRibBFil::AddNeighbourBonesOnSupport(ZavTopRibFac* support) {
  if (!support) return ZavHoxnull(), 0;
  RequireMembers();
  if (_Step != FeaturePropagation) return 0;
  _Step = NeighbourBones;
  // Also brings the skin up to date, which the search for end faces below relies on. A closed
  // bundle has no ends to go on from.
  if (IsClosed()) return 0;
  ZavTopRibFac* ends[2];
  _Skin->GetEndFaces(ends[0], ends[1]);
  if (!ends[0] || !ends[1]) return ZavHoxnull(), 0;
  ZavListPtrZavRibBone found;
  for (ZavTopRibFac* end : ends)
    if (ZavRibBone* bone = end->GetRibbon() ? end->GetRibbon()->CastToBone() : nullptr)
      FindNeighbourBoneOnSupport(support, end, bone, found);
  // Finding nothing is no failure, so Grow, which would record an anomaly, is not called then.
  const bool added = !found.IsEmpty() && Grow([&] {
    for (ZavRibBone* bone : found) AddRibbon(bone);
    return true;
  });
  return added ? found.Size() : 0;
}

// The ribbon that goes on beyond an end of the bundle: of the same radius, on the same support, end against end.
void ZavRibBFil::FindNeighbourBoneOnSupport(ZavTopRibFac* support, ZavTopRibFac* end, ZavRibBone* bone,
                                            ZavListPtrZavRibBone& found) const {
  const double small = 10 * GetResolution();
  // The face labels asked for below depend on this call.
  bone->ClassifyFaceEdges(end);
  ZavListPtrZavTopRibEdg edges, candidates;
  end->GetEdges(edges, 1);
  for (ZavTopRibEdg* edge : edges)
    if (const ZavTopRibFac* across = edge->GetOtherFace(end); across && edge->GetFaceLabel(end) == ZavRibBone::End &&
                                                              !_Skin->ContainsFace(across) &&
                                                              edge->GetLength() >= small)
      candidates.Append(edge);
  // Without a candidate there is nothing beyond this end, and with several it is not clear which
  // way to go on.
  if (candidates.Size() != 1) return;
  const ZavTopRibEdg* edge = candidates[1];
  ZavTopRibFac* across = edge->GetOtherFace(end);
  ZavRibBone* next = across->GetRibbon() ? across->GetRibbon()->CastToBone() : nullptr;
  if (!next) return;
  next->ClassifyFaceEdges(across);
  // From this level on, two convex bones must meet at a concave edge and two concave ones at a
  // convex edge. A mixed pair is refused.
  const bool sameSense = !Reaches(ZavRfoLevel_ConvexityAgreement) ||
                         (bone->IsConvexBone() && next->IsConvexBone() && edge->IsConcave()) ||
                         (bone->IsConcaveBone() && next->IsConcaveBone() && edge->IsConvex());
  if (sameSense && edge->GetFaceLabel(across) == ZavRibBone::End && next->IsSoleSupport(support) &&
      std::abs(next->GetRadius() - bone->GetRadius()) <= small && !Contains(next))
    found.AppendIfAbsent(next);
}

// --- Checks -----------------------------------------------------------------------------------------------------

void ZavRibBFil::CheckLoneBone() {
  if (_RBones.Size() != 1 || !_RJoins.IsEmpty() || !_Valid || _Step != None) ThrowInvalidInput();
  _Step = LoneBoneCheck;
  // The bone knows of joins that the bundle does not have, so it is not really alone.
  if (_RBones[1]->HasJoins()) _Valid = false;
}

// One bone for which hasHi answers true makes the whole bundle invalid, and so does a bone whose
// own bundle state is invalid.
void ZavRibBFil::CheckHi(Step step, bool (ZavRibBone::*hasHi)() const) {
  if (!Enter(step)) return;
  for (const ZavRibBone* bone : _RBones)
    if (!bone->IsBundleValid() || (bone->*hasHi)()) _Valid = false;
}
void ZavRibBFil::CheckStep() {
  CheckHi(StepCheck, &ZavRibBone::HasStepHi);
}
void ZavRibBFil::CheckPpln() {
  CheckHi(PplnCheck, &ZavRibBone::HasPplnHi);
}
void ZavRibBFil::CheckTrtg() {
  CheckHi(TrtgCheck, &ZavRibBone::HasTrtgHi);
}
void ZavRibBFil::CheckSRad() {
  CheckHi(SRadCheck, &ZavRibBone::HasSRadHi);
}
void ZavRibBFil::CheckNtch() {
  CheckHi(NtchCheck, &ZavRibBone::HasNtchHi);
}

void ZavRibBFil::CheckRSCO() {
  if (!Enter(RSCOCheck)) return;
  for (ResetBoneIterator(); const ZavRibBone* bone = NextBone();) {
    ZavListPtrZavRibBone same;
    bone->GetRSCOBones(&same);
    for (ZavRibBone* other : same) {
      if (!other->IsBundleValid()) _Valid = false;  // what was built in one go waits together
      // Ends the check before the partner that failed is added.
      if (!_Valid) return;
      AddOnce(other);
    }
  }
}
