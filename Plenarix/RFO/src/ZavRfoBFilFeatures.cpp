// How the fillets around a boss and along a stiffener hang together.
#include <algorithm>
#include <cmath>
#include <limits>

#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavRfoBFil.h"
#include "ZavRfoBoss.h"
#include "ZavRfoLists.h"
#include "ZavRfoStif.h"
#include "ZavRibBone.h"
#include "ZavRibCtxt.h"
#include "ZavRibJoin.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibSki.h"

namespace {

// GetRadius throws for a variable radius, so this test has to come before each comparison of radii
// below.
bool IsPlain(const ZavRfoBone* bone) {
  return !bone->IsTritangent() && !bone->IsVariableRadius();
}

// Callers must expect null, since a face need not belong to a ribbon.
ZavRfoBone* BoneOf(const ZavTopRfoFac* face) {
  return face->GetRibbon() ? face->GetRibbon()->CastToBone() : nullptr;
}
ZavRfoJoin* JoinOf(const ZavTopRfoFac* face) {
  return face->GetRibbon() ? face->GetRibbon()->CastToJoin() : nullptr;
}

}  // namespace

// A boss is given once: even the same boss a second time throws, whereas SetStiffener accepts a
// repeat of the same stiffener.
void ZavRfoBFil::SetBoss(ZavRfoBoss* boss) {
  if (!boss) return ZavHoxnull();
  if (_Boss) ThrowInvalidInput();
  _Boss = boss;
}
void ZavRfoBFil::SetStiffener(ZavRfoStif* stiffener) {
  if (!stiffener) return ZavHoxnull();
  if (_Stif && _Stif != stiffener) ThrowInvalidInput();
  _Stif = stiffener;
}

// Spreads the bundle from its bones across their joints to further bones on the same boss. _Step
// is moved on before the work starts, so a second call returns at once and changes nothing.
void ZavRfoBFil::PropagateBoss() {
  if (!_Boss) return ZavHoxnull();
  RequireMembers();
  if (_Step != None) return;
  _Step = FeaturePropagation;
  const bool pointMode = GetContext().GetBariPointMode();
  // In point mode one bone on which the boss already has a fillet face is enough to give up the
  // whole bundle.
  if (pointMode &&
      std::any_of(_RBones.begin(), _RBones.end(), [&](const ZavRfoBone* bone) { return _Boss->HasFilletFaceOn(bone); }))
    return Invalidate();
  // No difference exceeds infinity, so in point mode bones of radius 3 and 5 still go together;
  // otherwise the radii may differ by ten resolutions at most.
  const double sameRadius = pointMode ? std::numeric_limits<double>::infinity() : 10 * GetResolution();
  Grow([&] {
    for (ResetBoneIterator(); ZavRfoBone* bone = NextBone();) {
      if (!IsPlain(bone) || !_Boss->TouchesBoneSupports(bone)) continue;
      for (ZavRfoJoin* join : bone->GetJoins()) {
        if (!_Boss->TouchesRibbon(join)) continue;
        // The ring does not go on through a joint where this bone is not of the greatest type; the
        // joint's tag is only written out.
        if (!join->IsMaxTypeBone(bone)) {
          ZavHoxOutput::GetOut() << "\nRJoin_" << join->GetTag();
          continue;
        }
        // A bone that is already a member passes without the support test, so that the joint
        // between two members is still taken in.
        for (ZavRfoBone* other : join->GetBones()) {
          if (other == bone || !IsPlain(other) || std::abs(other->GetRadius() - bone->GetRadius()) > sameRadius ||
              _Boss->HasFilletFaceOn(other) || (!Contains(other) && !_Boss->TouchesBoneSupports(other)))
            continue;
          // Bone and joint go in together, so a joint enters here only when a matching bone lies
          // on its other side.
          AddOnce(other);
          AddOnce(join);
        }
      }
    }
    return true;
  });
  // Outside point mode a ring that stays open is no use for a boss. In point mode it may stay
  // open, and CloseBossRing can close it.
  if (!IsClosed() && !pointMode) _Valid = false;
}

// Looks for two members that are paired with each other. For a pair A and B, A is kept and B is
// skipped because its partner is already held. A second pair makes the bundle invalid and gives
// false while joint still holds the first, so read joint only when the result is true.
bool ZavRfoBFil::FindPairedJoin(ZavRfoJoin*& joint) {
  joint = nullptr;
  for (ResetJoinIterator(); ZavRfoJoin* member = NextJoin();) {
    ZavRfoJoin* pair = member->GetPairedJoin();
    if (!pair || !Contains(pair) || joint == pair) continue;
    if (joint) {
      AddAnomaly();
      _Valid = false;
      return false;
    }
    joint = member;
  }
  return joint != nullptr;
}

// Closes an open ring whose two ends meet in a point: the one missing joint at each end is added
// and the two are paired. True means that both were added; the tests come first, so a false result
// leaves the ring as it was.
bool ZavRfoBFil::CloseBossRing() {
  if (!_Valid) ThrowInvalidInput();
  RequireMembers();
  if (!_Boss) return ZavHoxnull(), false;
  if (IsClosed()) return false;
  ZavTopRfoFac* ends[2];
  _Skin->GetEndFaces(ends[0], ends[1]);
  if (!ends[0] || !ends[1]) return AddAnomaly(), false;
  ZavRfoJoin* joints[2] = {nullptr, nullptr};  // that the ring does not have yet
  for (const int i : {0, 1}) {
    if (!BoneOf(ends[i])) return false;
    for (ZavRfoJoin* join : BoneOf(ends[i])->GetJoins()) {
      // Each end must lack exactly one joint. A second missing one leaves the way on ambiguous and
      // counts as an anomaly.
      if (Contains(join)) continue;
      if (joints[i]) return AddAnomaly(), false;
      joints[i] = join;
    }
    if (!joints[i]) return false;
  }
  // One joint at both ends would be an ordinary closing, not a point. At least one of the two must
  // have a single face, which MarchRing asks for as well.
  if (joints[0] == joints[1] || (joints[0]->GetNbFaces() != 1 && joints[1]->GetNbFaces() != 1)) return false;
  const ZavTopRfoFac *face1 = joints[0]->GetRfoFacs()[1], *face2 = joints[1]->GetRfoFacs()[1];
  // Filled by the first check and kept for the second, which is how both corners are held to the
  // same ribbon.
  const ZavRfoBone* common = nullptr;
  if (!joints[0]->IsNeighbourFace(face2) || !joints[1]->IsNeighbourFace(face1) ||
      !CheckJoinFaceNeighbours(face1, BoneOf(ends[0]), common) ||
      !CheckJoinFaceNeighbours(face2, BoneOf(ends[1]), common))
    return false;
  // The pairing is set in both directions because FindPairedJoin may meet either joint first.
  for (const int i : {0, 1}) {
    AddRibbon(joints[i]);
    joints[i]->SetPairedJoin(joints[1 - i]);
  }
  return true;
}

// Beside the ribbon and the boss, both corners have the same ribbon only.
bool ZavRfoBFil::CheckJoinFaceNeighbours(const ZavTopRfoFac* face, const ZavRfoBone* bone,
                                         const ZavRfoBone*& common) const {
  ZavListPtrZavTopRfoFac neighbours;
  face->GetNeighbourFaces(neighbours, 0);
  return std::all_of(neighbours.begin(), neighbours.end(), [&](const ZavTopRfoFac* neighbour) {
    if (bone->ContainsFace(neighbour) || _Boss->Contains(neighbour)) return true;
    const ZavRfoBone* other = BoneOf(neighbour);
    // The first foreign neighbour sets the ribbon for all later ones. A neighbour that lies on no
    // bone fails the test.
    if (!common) common = other;
    return other && other == common;
  });
}

// --- Stiffeners -------------------------------------------------------------------------------------------------

// The corner at which the ring along a stiffener starts: the largest single face beside its top.
static ZavRfoJoin* FindLeadingJoin(const ZavListPtrZavRfoRibbon& around) {
  ZavListPtrZavRfoJoin joins, single;
  for (ZavRfoRibbon* ribbon : around)
    if (ZavRfoJoin* join = ribbon->CastToJoin()) {
      joins.Append(join);
      if (join->GetNbFaces() == 1) single.Append(join);
    }
  // Without a single-face joint the choice is clear only if there is just one joint; with two or
  // more the result is null and PropagateStiffener fails.
  if (single.IsEmpty()) return joins.Size() == 1 ? joins[1] : nullptr;
  return *std::max_element(single.begin(), single.end(), [](const ZavRfoJoin* a, const ZavRfoJoin* b) {
    return a->GetRfoFacs()[1]->GetArea() < b->GetRfoFacs()[1]->GetArea();
  });
}

// Builds the ring around a stiffener, starting at the leading corner beside its top. The bundle
// must come in holding just the tritangent top. The result is 0 when the ring can be used and 1
// when it cannot, or when propagation has already run.
int ZavRfoBFil::PropagateStiffener() {
  RequireMembers();
  if (!_Stif) return ZavHoxnull(), 0;
  if (_Step != None) return 1;
  _Step = FeaturePropagation;
  if (_RBones.Size() != 1 || !_RJoins.IsEmpty() || !_RBones[1]->IsTritangent()) ThrowInvalidInput();
  const ZavTopRfoFac* top = _Stif->GetTop();
  if (!top) return ZavHoxnull(), 0;
  ZavListPtrZavRfoRibbon around;
  top->GetNeighbourRibbons(around, 0);
  ZavRfoJoin* leading = FindLeadingJoin(around);
  const auto fail = [&] {
    AddAnomaly();
    _Valid = false;
    return 1;
  };
  if (!leading) return fail();

  _RBones.RemoveAll();  // the top itself stays: it goes with the stiffener
  const double sameRadius = 10 * GetResolution();
  const bool grown = Grow([&] {
    AddRibbon(leading);
    // Leaving out tritangent bones keeps the top, removed above, from coming back in through the
    // corner.
    for (ZavRfoBone* bone : leading->GetMainBones())
      if (!bone->IsTritangent() && _Stif->TouchesBoneSupports(bone)) AddRibbon(bone);
    for (ResetBoneIterator(); ZavRfoBone* bone = NextBone();) {
      if (!IsPlain(bone) || !_Stif->TouchesBoneSupports(bone)) continue;
      for (ZavRfoJoin* join : bone->GetJoins()) {
        if (!_Stif->TouchesRibbon(join)) continue;
        // A joint at the stiffener in which this bone is only secondary ends the growth as a
        // failure; PropagateBoss merely passes over such a joint.
        if (!join->IsMainBone(bone)) return false;
        for (ZavRfoBone* other : join->GetMainBones()) {
          if (other == bone || !IsPlain(other) || std::abs(other->GetRadius() - bone->GetRadius()) > sameRadius ||
              (!Contains(other) && !_Stif->TouchesBoneSupports(other)))
            continue;
          AddOnce(other);
          AddOnce(join);
        }
      }
    }
    return true;
  });
  if (!grown) return 1;
  // With several ribbons around the top, one left outside means that the ring does not surround
  // it.
  if (around.Size() > 1 &&
      !std::all_of(around.begin(), around.end(), [&](ZavRfoRibbon* ribbon) { return Contains(ribbon); }))
    return fail();
  // A closed ring is good as it is and may be carried on across a second stiffener. An open one
  // passes only in the mode for it, and only with convex corners at both ends.
  if (IsClosed()) return GetContext().GetCrossMode() ? PropagateStiffenerCross() : 0;
  return GetContext().GetIncStifMode() && EndsInConvexCorners() ? 0 : fail();
}

// An open ring must end in corners that run out over a convex edge.
bool ZavRfoBFil::EndsInConvexCorners() {
  if (_RBones.IsEmpty()) return false;
  ZavListPtrZavTopRfoFac ends;
  _Skin->GetEndFacesList(ends);
  if (ends.Size() != 2) return false;
  // An end that still lies on a bone may lack its last corner, so the dead ends are added and the
  // ends read again from the renewed skin.
  if ((BoneOf(ends[1]) || BoneOf(ends[2])) && AddEndJoins() > 0) {
    UpdateSkin();
    _Skin->GetEndFacesList(ends);
  }
  return ends.Size() == 2 && std::all_of(ends.begin(), ends.end(), [](const ZavTopRfoFac* end) {
           return JoinOf(end) && JoinOf(end)->HasConvexEdge();
         });
}

// Adds the joint at which an end bone stops, meaning one that holds no other bone, and returns how
// many were added.
int ZavRfoBFil::AddEndJoins() {
  if (IsEmpty()) return 0;
  UpdateSkin();
  ZavTopRfoFac* ends[2];
  _Skin->GetEndFaces(ends[0], ends[1]);
  if (!ends[0] || !ends[1]) return 0;
  ZavListPtrZavRfoJoin found;
  for (const ZavTopRfoFac* end : ends) {
    const ZavRfoBone* bone = BoneOf(end);
    if (!bone) continue;
    ZavRfoJoin* deadEnd = nullptr;
    for (ZavRfoJoin* join : bone->GetJoins()) {
      if (Contains(join)) continue;
      if (join->GetBones().Size() > 1 || !join->GetBones().Contains(bone)) break;
      deadEnd = join;
    }
    // Both ends may stop at the same joint, which then counts once.
    if (deadEnd) found.AppendIfAbsent(deadEnd);
  }
  for (ZavRfoJoin* join : found) AddRibbon(join);
  return found.Size();
}

// Where two stiffeners cross, the ring goes on through the two corners on the common side.
int ZavRfoBFil::PropagateStiffenerCross() {
  RequireMembers();
  if (!_Stif) return ZavHoxnull(), 0;
  // This runs only on a ring that PropagateStiffener has grown. Where the corners do not show a
  // crossing, the result is 0 and the ring stays as it is.
  if (_Step != FeaturePropagation) return 1;
  const ZavTopRfoFac* common = nullptr;
  int nbBesideSide = 0, nbBesideTop = 0;
  ZavListPtrZavRfoJoin through;
  for (ZavRfoJoin* join : _RJoins) {
    const ZavTopRfoFac *side = _Stif->FindPlanarEdgeNeighbour(join), *top = _Stif->FindTritangentEdgeNeighbour(join);
    const ZavTopRfoFac* touched = _Stif->FindPlanarNeighbour(join);
    if ((side && top) || (!side && top && touched)) return 0;
    // Corners beside the top give no side face; the others must all name the same one, or this is
    // no crossing.
    const ZavTopRfoFac* face = side ? side : top ? nullptr : touched;
    if (face && common && face != common) return 0;
    if (face) common = face;
    if (side)
      ++nbBesideSide;
    else if (top)
      ++nbBesideTop;
    else if (touched)
      through.Append(join);
  }
  // A crossing shows two corners beside the top, one with an edge on the common side, and two that
  // merely touch that side. The ring goes on through the last two.
  if (!common || nbBesideTop != 2 || nbBesideSide != 1 || through.Size() != 2 ||
      !std::all_of(through.begin(), through.end(),
                   [](ZavRfoJoin* join) { return join->IsSphericalCorner() || join->IsComplex(); }))
    return 0;

  const bool crossed = Grow([&] {
    for (ZavRfoJoin* join : through) {
      ZavListPtrZavRfoBone beyond;
      for (ZavRfoBone* bone : join->GetMainBones())
        if (!Contains(bone)) beyond.Append(bone);
      // Exactly one main bone may lead out of the ring here; with none or two the way on is not
      // clear.
      if (beyond.Size() != 1) return false;
      AddRibbon(beyond[1]);
      for (ZavRfoJoin* next : beyond[1]->GetJoins()) {
        if (next == join) continue;
        if (next->GetNbFaces() != 2 || Contains(next)) return false;
        AddRibbon(next);
        // Past the new bone the ring must run out: its far joint has two faces and two more bones,
        // each without supports on one side and beside a single plane.
        ZavListPtrZavRfoBone sides = next->GetBones();
        sides.Remove(beyond[1]);
        const bool runOut = sides.Size() == 2 && std::all_of(sides.begin(), sides.end(), [&](ZavRfoBone* bone) {
                              return (bone->GetNbSupportRfoFacs1() == 0 || bone->GetNbSupportRfoFacs2() == 0) &&
                                     bone->HasSinglePlanarNeighbour() && !Contains(bone);
                            });
        if (!runOut) return false;
        for (ZavRfoBone* bone : sides) AddRibbon(bone);
      }
    }
    return true;
  });
  return crossed ? 0 : 1;
}
