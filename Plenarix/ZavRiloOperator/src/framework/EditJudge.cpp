/*
 * Compares a body before and after an edit, sorts the differences into faults and ranks the faults
 * of two tries. FindFaults looks for a plain refusal first; then, for a live body and on request,
 * CompareFaces fills the lists of faults. SortFaces makes the first sorting there, and the later
 * steps take out of those lists what the edit explains, so their order counts. The judging methods
 * share _Edit, which the constructor fills. Three queries for ribbons that hang over, have lost
 * their ground or stand in the way can be asked apart from that, before the features return.
 */
#include "EditJudge.h"

#include <algorithm>
#include <optional>

#include "AstrayFace.h"
#include "CarriedFaces.h"
#include "RibbonJudge.h"
#include "RoundedEdges.h"
#include "TopologicalBasic.h"
#include "VanishedForms.h"
#include "ZavCellLists.h"
#include "ZavHashTable.h"
#include "ZavLiveBody.h"
#include "ZavRefusals.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"

EditJudge::EditJudge(ZavRiloShapeSingleModifyFaceImpl& op, ZavPersistentBody& result)
    : _Op(op), _Result(result), _Edit(*op.GetInputPersistentBody(), result, op.GetExpectation()) {
  // The meant faces come from three sources: the persistent faces meant, as found in the input
  // body, then the faces to modify and those to take away, both without duplicates.
  _Op.GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(_Op.GetPersistentFacesMeant(),
                                                                       _Op.GetInputPersistentBody(), _Edit.meant);
  _Edit.meant.AppendIfAbsent(_Op.GetFacesToModify());
  _Edit.meant.AppendIfAbsent(_Op.GetFacesTakenAway());
  // This has to follow the appending, or a face that the erasure leaves would come back in with
  // one of the sources.
  _Edit.meant.Remove(_Op.GetErasure().left);
  if (_Op.EditsZone()) _Edit.expected.mayEmpty = true;  // previews may show the zone alone
}

// Without comparison on a live body, the lists stay empty: the answer then holds the refusal, if
// there is one, whether the redo was incomplete, and what JudgeFurther adds.
EditFaults EditJudge::FindFaults(bool compares) const {
  EditFaults faults;
  faults.wrong = FindWhatIsWrong();
  if (faults.wrong.GetKind() == ZavRefusal::DoesNotArrive)
    if (const ZavFace* astray = FindAstrayFace(_Edit.expected, _Edit.change))
      faults.culprits.Append(const_cast<ZavFace*>(astray));
  if (faults.IsWrong() || _Op.EditsZone()) return faults;  // a zone lacks the rest
  if (_Edit.live && compares) {
    CompareFaces(faults);
    faults.roundedEdges = RoundedEdges(_Edit).FindRibbons();
  } else if (!_Edit.live) {
    faults.vanished = VanishedForms(_Edit).GetFeaturesWithoutRoom(_Edit.change.GetGone());
  }
  // Rounded edges and changed sizes become a refusal here. Where the operator follows in place
  // without removing, or a meant face is a ribbon itself, they stay in their lists and just weigh
  // in AreLessThan.
  if (!faults.IsWrong() && (!_Op.FollowsInPlace() || _Edit.expected.removes) && !IsRibbonMeant()) {
    if (!_Edit.expected.rounds && !faults.roundedEdges.IsEmpty())
      faults.wrong = "A sharp edge would be rounded or bevelled.";
    if (_Edit.expected.MovesFaces() && !faults.resized.IsEmpty())
      faults.wrong = "A round or bevel would get another size.";
  }
  // New rounds and bevels change the faces that they meet, but no round or bevel that was there before.
  if (_Edit.expected.rounds) {
    // Just the refusal and the resized faces are carried over. The swept faces go with the rest,
    // so IsIncomplete below gets an empty list, and no named loss is excused as swept over.
    EditFaults kept;
    kept.wrong = faults.wrong, kept.resized = faults.resized;
    faults = std::move(kept);
  }
  // This needs the final swept list, so it comes after the reset above, and before JudgeFurther,
  // which gets the faults with the flag set.
  faults.isIncomplete = IsIncomplete(faults.swept);
  _Op.JudgeFurther(_Result, _Edit.change, faults);
  return faults;
}

// Whether what could not return, or the corner that it had to return to, belongs to something that a moved face has
// swept over: that is gone whatever way is taken. Below a face that only passes it, a bevel may stay.
bool EditJudge::WasSwept(ZavCell* lost, const Faces& swept) const {
  // A lost face is excused when it was swept itself and had a meant face beside it before the
  // edit. A cell that is neither face nor edge ends with no sides and is not excused.
  Faces sides, beside[2];
  if (lost->GetAsFace()) {
    ZavRiloShapeUtilities::GetAdjacentFaces({lost}, &_Edit.before, sides);
    return swept.Contains(lost->GetAsFace()) && !sides.Intersection(_Edit.meant).IsEmpty();
  }
  // A lost edge is one of the new body, so the faces beside it have to be traced back. If it lies
  // between A' and B', which come from A and B, a swept face that touched both A and B in the old
  // body explains the loss. One that touched just A does not.
  const ZavEdge* corner = lost->GetAsEdge();
  if (corner) _Edit.after.GetBnddFaces(corner, sides);
  if (sides.Size() != 2) return false;
  for (const int side : {0, 1})
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(_Edit.change.OriginsOf({sides[side + 1]})), &_Edit.before,
                                            beside[side]);
  return !swept.Intersection(beside[0]).Intersection(beside[1]).IsEmpty();
}

// Whether a warning names features that could have returned.
bool EditJudge::IsIncomplete(const Faces& swept) const {
  const ZavRiloInfra& infra = _Op.GetLiveInfra();
  const std::string warning = infra.GetLastWarning() ? infra.GetLastWarning()->GetKey() : "";
  if (_Edit.expected.rounds && warning == "TopOpInWarningLiveFilletMergedRibbons_WNG_8815") return true;
  if (warning != "TopOpInWarningRedoFeatureLost_WNG_8807") return false;
  const ZavListPtrZavCell& lost = infra.GetLastWarningCells();
  // A warning that names no cells has nothing to excuse it and counts. The empty list needs its
  // own test, as all_of is true for it and would turn the answer round.
  return lost.IsEmpty() || !std::all_of(lost.begin(), lost.end(), [&](ZavCell* cell) { return WasSwept(cell, swept); });
}

bool EditJudge::IsRibbonMeant() const {
  return !ZavRiloBoneUtilities::GetRibbons(_Edit.live, _Edit.meant).IsEmpty();
}

// The first finding is the answer and the checks after it are not run, unlike in JudgeGone, where
// a later finding replaces an earlier one.
ZavReason EditJudge::FindWhatIsWrong() const {
  if (ZavReason fault = _Edit.expected.FindFault(_Edit.change); !fault.IsNone()) return fault;
  if (LooksBack()) return "A part of a face would look the other way.";
  if (IsCutOffInTheOpen()) return "A part of what moves would be cut off.";
  const bool isSpoilt = _Edit.after.GetNbDomains() > 0 && _Op.MayHaveCrossingRibbons() && _Edit.change.IsSpoilt();
  return isSpoilt ? "The fillets and chamfers that return would cross other faces." : "";
}

// Whether some of a flat face that went elsewhere has the material on its other side now: a bevel that follows the wall
// above a bore may end as the lid of that. A wall that stays may turn, as between steps when the higher gets the lower.
bool EditJudge::LooksBack() const {
  // For unit vectors this is the cosine of about 177.4 degrees, so a direction within some 2.6
  // degrees of the exact opposite counts as looking back.
  constexpr double Opposite = -0.999;
  const auto turns = [](const Expectation::Move& move) { return !move.way.IsTranslation(); };
  // At least one move is needed, and each has to be a plain shift: a move that turns its faces may
  // leave them looking elsewhere by right.
  const bool onlyMoves = _Edit.expected.knowsAll && _Edit.expected.replacements.empty() &&
                         !_Edit.expected.moves.empty() && std::ranges::none_of(_Edit.expected.moves, turns);
  const bool onlyOffsets = _Edit.expected.resizes && _Op.MayLeaveFeaturesInPlace();
  if (!onlyMoves && !onlyOffsets)
    return false;  // copies may be taken away as well as added, and a hollow has two sides
  const Faces& changed = _Edit.change.GetChanged();
  return std::any_of(changed.begin(), changed.end(), [&](ZavFace* face) {
    const std::optional<ZavMathVector> before = JudgedEdit::DirectionOf(face, _Edit.before);
    const Faces& now = _Edit.change.ImagesOf(face);
    return before && std::any_of(now.begin(), now.end(), [&](const ZavFace* image) {
             // A face that looked along (0, 0, 1) and has an image along (0, 0, -1) gives -1 and
             // is a fault, unless the image lies on the same surface as before. Faces without a
             // direction in either body are passed over.
             const std::optional<ZavMathVector> after = JudgedEdit::DirectionOf(image, _Edit.after);
             return after && before->Dot(*after) < Opposite && !image->GetSurface()->IsSameAs(face->GetSurface());
           });
  });
}

// Whether an outer edge between moved faces is not all there in its new place, as where a stud gets beyond the side of
// its plate and ends at that. What runs into others is inside of them there.
bool EditJudge::IsCutOffInTheOpen() const {
  ZavListPtrZavEdge edges;
  if (!_Op.IsOn(&EditWays::StayInPlace) || _Edit.expected.mayCut || _Edit.after.GetNbDomains() == 0) return false;
  for (const Expectation::Move& move : _Edit.expected.moves) ZavRiloShapeUtilities::GetInternalEdges(move.faces, edges);
  return std::ranges::any_of(edges, [&](const ZavEdge* edge) {
    Faces sides;
    _Edit.before.GetBnddFaces(edge, sides);
    // The shift is that of the first of the two faces, as the lists count from 1. An edge with
    // another number of faces, or whose first face has no shift, cannot be judged and counts as
    // whole.
    const std::optional<ZavMathVector> shift = sides.Size() == 2 ? _Edit.expected.ShiftOf(sides[1]) : std::nullopt;
    // Just the middle of an outer edge is looked up. One with its middle at (10, 0, 5) and a shift
    // of (0, 0, 3) is expected at (10, 0, 8), and is cut off when that point lies outside the new
    // body. Inner edges are not judged.
    return shift && TopologicalBasic::GetGlobalSharpness(edge, &_Edit.before).GetConvexity() == 1 &&
           _Edit.after.Locate(edge->GetMiddlePoint() + *shift) > 0;
  });
}

bool EditJudge::HaveFacesArrived() const {
  // A copy, because the ribbons are taken out of its moves. They may be off when this is asked and
  // would then seem not to have arrived, while _Edit.expected has to keep them for the other
  // checks.
  Expectation now = _Edit.expected;
  for (Expectation::Move& move : now.moves) move.faces.Remove(ZavRiloBoneUtilities::GetRibbons(_Edit.live, move.faces));
  return now.HaveArrived(_Edit.change);
}

// Whether an edited face that leans now, or is round, has passed the floor of something that opens into it: a
// counterbore would stand out then. What stands on it may sink in. A flat face that only shifts leaves the floors that
// it passes where they are.
bool EditJudge::HasTurnedHollowsOver() const {
  return std::any_of(_Edit.meant.begin(), _Edit.meant.end(), [&](ZavFace* edited) {
    if (edited->GetSurface()->IsPlane() && !_Edit.HasTurned(edited)) return false;
    ZavListPtrZavEdge borders, outline;
    ZavRiloShapeUtilities::GetEdgesFromFaces({edited}, borders);
    ZavCellLists::GetEdgeFromOuterLoop(edited, outline);
    Faces walls;
    // What is left without the outer loop are the borders of openings and of what stands on the
    // face. Convex ones lead to the walls of something sunk into it, and the concave foot of a
    // stud is left out.
    for (const ZavEdge* edge : borders.Difference(outline))
      if (TopologicalBasic::GetGlobalSharpness(edge, &_Edit.before).GetConvexity() == 1)
        _Edit.before.GetBnddFaces(edge, walls);
    // The faces of an edge include the edited face itself, which would otherwise be judged as a
    // wall of its own opening.
    walls.Remove(_Edit.meant);
    return std::any_of(walls.begin(), walls.end(), [&](ZavFace* wall) {
      const Faces& now = _Edit.change.ImagesOf(wall);
      // A wall that is in the new body unchanged cannot have turned over, so just the images of
      // changed walls are compared.
      return !_Edit.after.Contains(wall) && std::any_of(now.begin(), now.end(), [&](const ZavFace* image) {
        return RibbonJudge::IsTurnedOver(*wall, _Edit.before, *image, _Edit.after);
      });
    });
  });
}

// Tells what became of all faces that are no longer there.
EditJudge::Ribbons EditJudge::SortFaces(EditFaults& faults) const {
  // A face that was merely trimmed, is not of free form and has not left its place falls through
  // the branches and is listed nowhere. The live body is used unasked, so this may run only where
  // _Edit.live is set, as FindFaults sees to.
  Faces before, after;
  _Edit.before.GetAllFaces(before);
  _Edit.after.GetAllFaces(after);
  const ZavFaceHashTable here(after);
  const CarriedFaces carried(_Edit);
  Ribbons ribbons;
  for (ZavFace* face : before) {
    ZavDeclarativeManifold* feature = _Edit.live->GetDeclarativeManifold(face);
    const bool isRibbon = ZavRiloBoneUtilities::IsRibbon(feature);
    // Meant faces are sorted out before the test for presence. A meant ribbon is therefore listed
    // even when its faces are unchanged, so that CompareFaces can check its size.
    if (_Edit.meant.Contains(face)) {
      if (isRibbon) ribbons.meant.AppendIfAbsent(feature);
      continue;
    }
    if (here.Contains(face)) continue;
    if (isRibbon) {
      // Ribbons are noted twice: by face among the changed, and for the comparison either by face,
      // for joint fillets, or once by feature, however many faces of it have changed.
      ribbons.changed.Append(face);
      if (feature->GetAsJointFillet())
        ribbons.corners.Append(face);
      else
        ribbons.kept.AppendIfAbsent(feature);
      continue;
    }
    const Faces images = _Edit.change.ImagesOf(face);
    if (carried.TurnsBack(face, images))
      faults.wrong = "A wall that a bevel has swallowed would have to come back beside a round.";
    if (images.IsEmpty()) {
      faults.gone.Append(face);
    } else if (_Edit.HasLeft(face)) {
      // A reshaped face stays among the displaced too. It counts as reshaped when it had a regular
      // form and all its images are of free form.
      faults.displaced.Append(face);
      if (!RibbonJudge::IsFreeForm(face) && std::all_of(images.begin(), images.end(), RibbonJudge::IsFreeForm))
        faults.reshaped.Append(face);
    } else if (RibbonJudge::IsFreeForm(face)) {
      ribbons.patches.Append(face);
    }
  }
  return ribbons;
}

bool EditJudge::Leans(ZavFace* face) const {
  constexpr double Level = 0.9998;  // the cosine of a degree
  const std::optional<ZavMathVector> before = JudgedEdit::DirectionOf(face, _Edit.before);
  const Faces now = _Edit.change.ImagesOf(face);
  // One leaning image is enough, and a face with no image does not lean. A tilt of 2 degrees gives
  // about 0.9994 and counts. The sign is kept, so a face that looks the other way counts as well.
  return before && std::any_of(now.begin(), now.end(), [&](const ZavFace* image) {
           const std::optional<ZavMathVector> after = JudgedEdit::DirectionOf(image, _Edit.after);
           return after && before->Dot(*after) < Level;
         });
}

void EditJudge::JudgeDisplaced(const Faces& following, EditFaults& faults) const {
  if (_Edit.expected.replacements.empty() && !_Edit.expected.moves.empty() &&
      std::any_of(faults.displaced.begin(), faults.displaced.end(), [&](ZavFace* face) { return Leans(face); }))
    faults.wrong = "A face that nobody touched would lean.";
  // This finding replaces the one above, and its faces replace the culprits noted so far instead
  // of joining them.
  if (const Faces astray = CarriedFaces(_Edit).GetAstray(faults.displaced, following); !astray.IsEmpty()) {
    faults.wrong = "Something that nobody touched would move along.";
    faults.culprits = ZavListPtrZavCell(astray);
  }
}

// Answers with what rounds and bevels had to take away.
EditJudge::Faces EditJudge::JudgeGone(const Faces& ribbons, EditFaults& faults) const {
  // Where several findings apply, the last one names the refusal, so the order of these checks
  // decides what the user is told.
  const VanishedForms forms(_Edit);
  const Expectation& expected = _Edit.expected;
  if (expected.MovesFaces() && (forms.HaveWallsVanished(faults.gone) || forms.HaveRoundsOutlivedAWall()))
    faults.wrong = ZavRefusal::NoWallIsLeft;
  // What rounds have used up is found first, as it has to be left out of the test for rounds that
  // meet over a wall, and is added to the answer below.
  const Faces usedUp = forms.GetUsedUpByRounds(faults.gone);
  if ((expected.MovesFaces() || expected.resizes) && forms.HaveRoundsMetOverAWall(faults.gone.Difference(usedUp)))
    faults.wrong = "Two rounds would cut each other where the wall between them is too low for both.";
  if (HasTurnedHollowsOver()) faults.wrong = "What opens into the face would be turned inside out.";
  Faces passed = forms.GetPassedByRounds(faults.gone.Difference(forms.GetSwept(faults.gone)));
  Faces goneWithRounds = faults.gone;
  // Ribbons are not among the gone faces, as SortFaces keeps them apart. Those without an image
  // are added here so that the test for bevels sees everything that went.
  for (ZavFace* face : ribbons)
    if (_Edit.change.ImagesOf(face).IsEmpty()) goneWithRounds.Append(face);
  passed.AppendIfAbsent(forms.GetUsedUpByBevels(goneWithRounds));
  passed.AppendIfAbsent(usedUp);
  // Gone faces that no round or bevel accounts for must lie near the edit and within its reach.
  const Faces others = faults.gone.Difference(passed);
  if (forms.AreFarOff(others) || forms.IsBeyondReach(others))
    faults.wrong = "Something would vanish that the edit does not reach.";
  if (expected.MovesFaces() && forms.HaveBevelsTakenOthers(faults.gone))
    faults.wrong = "What stands on a bevel, or is cut into it, would vanish.";
  return passed;
}

// At the foot of a stud, when the side of its plate has got below it, or it beyond that.
ZavListPtrZavDeclarativeManifold EditJudge::GetHangingRibbons() const {
  ZavListPtrZavDeclarativeManifold hanging;
  if (!_Edit.live || _Edit.after.GetNbDomains() == 0) return hanging;
  Faces after, beside, ribbons;
  _Edit.after.GetAllFaces(after);
  // The search starts at the faces that are new and takes their neighbours, so ribbons away from
  // the change are not tried.
  for (ZavFace* face : after)
    if (!_Edit.before.Contains(face)) ZavRiloShapeUtilities::GetAdjacentFaces({face}, &_Edit.after, beside);
  // The live body knows the faces of the old body. A neighbour that was there before stands for
  // itself, and a changed one is traced back to its origins.
  for (ZavFace* face : beside)
    ribbons.AppendIfAbsent(_Edit.before.Contains(face) ? Faces{face} : _Edit.change.OriginsOf({face}));
  const RibbonJudge judge(_Op, _Edit.expected, _Edit.meant, _Edit.change);
  for (ZavFace* face : ZavRiloBoneUtilities::GetRibbons(_Edit.live, ribbons)) {
    ZavDeclarativeManifold* ribbon = _Edit.live->GetDeclarativeManifold(face);
    if (ribbon->GetAsJointFillet() || hanging.Contains(ribbon)) continue;
    const RibbonChange now(*ribbon, _Edit.change);
    if (judge.FillsACorner(now) && judge.HangsOver(now)) hanging.Append(ribbon);
  }
  return hanging;
}

ZavListPtrZavDeclarativeManifold EditJudge::GetRibbonsWithoutGround() const {
  ZavListPtrZavDeclarativeManifold gone;
  if (!_Edit.live || _Edit.after.GetNbDomains() == 0) return gone;
  // A ribbon of several gone faces comes up once for each of them, so those already listed are
  // skipped. Joint fillets are left out, as in the two other queries.
  for (ZavFace* face : ZavRiloBoneUtilities::GetRibbons(_Edit.live, _Edit.change.GetGone())) {
    ZavDeclarativeManifold* ribbon = _Edit.live->GetDeclarativeManifold(face);
    if (ribbon->GetAsJointFillet() || gone.Contains(ribbon)) continue;
    if (RibbonChange(*ribbon, _Edit.change).HasLostItsGround(_Edit.change)) gone.Append(ribbon);
  }
  return gone;
}

ZavListPtrZavDeclarativeManifold EditJudge::GetRibbonsInTheWay() const {
  ZavListPtrZavDeclarativeManifold off, inTheWay;
  if (!_Edit.live || _Edit.after.GetNbDomains() == 0) return inTheWay;
  // The followers hold the ribbons that are off and wait to return. Of the walls along them, those
  // that the edit has changed are looked at, as an unchanged one still has its old borders.
  ZavRiloInfra::Followers followers;
  _Op.GetLiveInfra().GetAllFollowerList(_Op.GetNumOperatorId(), followers);
  for (ZavRiloContextualFeatureFollower* each : followers)
    if (ZavRiloBoneFollower* follower = each->GetAsBoneFollower()) follower->GetDeclarativeManifoldsInInputBody(off);
  Faces walls, taken, besideTaken;  // the last meet the walls anyway, as soon as the ribbons between them are off
  for (const ZavDeclarativeManifold* ribbon : off) ribbon->GetFaces(taken);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(taken), &_Edit.before, besideTaken);
  for (ZavDeclarativeManifold* ribbon : off)
    for (ZavFace* side : RibbonChange(*ribbon, _Edit.change).along)
      if (_Edit.before.Contains(side) && !_Edit.after.Contains(side)) walls.AppendIfAbsent(side);
  for (ZavFace* wall : walls) {
    Faces before = besideTaken, now;
    ZavRiloShapeUtilities::GetAdjacentFaces({wall}, &_Edit.before, before);
    // If a wall had A and B beside it and its image now meets a ribbon R as well, R stands where
    // the returning ribbon has to run. The new neighbours are traced back first, as the known ones
    // are faces of the old body.
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(_Edit.change.ImagesOf(wall)), &_Edit.after, now);
    const ZavFaceHashTable known(before);
    for (ZavFace* face : ZavRiloBoneUtilities::GetRibbons(_Edit.live, _Edit.change.OriginsOf(now)))
      if (ZavDeclarativeManifold* ribbon = _Edit.live->GetDeclarativeManifold(face);
          !known.Contains(face) && !ribbon->GetAsJointFillet() && !off.Contains(ribbon))
        inTheWay.AppendIfAbsent(ribbon);
  }
  return inTheWay;
}

void EditJudge::CompareFaces(EditFaults& faults) const {
  const CarriedFaces carried(_Edit);
  const VanishedForms forms(_Edit);
  const Ribbons ribbons = SortFaces(faults);
  // Kept before the list is thinned out: FindAltered below has to know all faces that moved, also
  // those whose move is explained.
  const Faces moved = faults.displaced;
  if (!faults.displaced.IsEmpty() || !faults.gone.IsEmpty()) {
    const Faces along = carried.GetFacesWithRibbons();
    faults.displaced.Remove(along), faults.gone.Remove(along);
    Faces between;
    // Gathered in a list of their own, as taking them out at once would change the list that the
    // loop runs over.
    for (ZavFace* face : faults.displaced)
      if (ZavRiloBoneUtilities::LeadsRibbonsOn(*_Edit.live, face)) between.Append(face);
    faults.displaced.Remove(between);
  }
  const Faces following = carried.GetFollowing(faults.displaced);
  faults.displaced.Remove(following);
  JudgeDisplaced(following, faults);
  faults.lost.Append(carried.GetLostFacets(faults.gone));
  const Faces passed = JudgeGone(ribbons.changed, faults);

  const RibbonJudge judge(_Op, _Edit.expected, _Edit.meant, _Edit.change);
  for (ZavDeclarativeManifold* ribbon : ribbons.kept) judge.Compare({*ribbon, _Edit.change}, faults);
  // A ribbon that hangs over may keep its radius, yet it counts as resized, so that it weighs in
  // AreLessThan and can lead to a refusal in FindFaults.
  for (const ZavDeclarativeManifold* ribbon : GetHangingRibbons()) {
    Faces own;
    ribbon->GetFaces(own);
    faults.resized.AppendIfAbsent(own);
  }
  for (ZavFace* corner : ribbons.corners)
    if (judge.IsCreaseWithout(corner)) faults.lost.Append(corner);
  // A meant face that was to shift and has left no image has vanished. Meant faces are skipped in
  // SortFaces, so nobody else would note it.
  for (ZavFace* face : _Edit.meant)
    if (_Edit.expected.ShiftOf(face) && _Edit.change.ImagesOf(face).IsEmpty()) faults.vanished.Append(face);
  // The swept faces have to be complete before they join the edited ones below, and IsIncomplete
  // later reads the same list to excuse losses.
  faults.swept = forms.GetSwept(faults.gone);  // ribbons, too
  faults.swept.Append(passed);
  forms.AppendRibbonsWithoutSide(faults);
  faults.vanished.Append(forms.GetFeaturesWithoutRoom(faults.gone));
  if (_Edit.expected.MovesFaces() && !faults.gone.IsEmpty())
    for (ZavDeclarativeManifold* ribbon : ribbons.kept)
      faults.vanished.AppendIfAbsent(judge.GetSidesUsedUp({*ribbon, _Edit.change}));
  faults.leftBehind.AppendIfAbsent(carried.GetLeftBehind());
  Faces edited = _Edit.meant;
  edited.AppendIfAbsent(moved), edited.AppendIfAbsent(faults.swept);
  if (_Edit.expected.removes)  // a rim goes as a whole: all that ended there gets longer
    for (ZavFace* ribbon : ribbons.changed)
      if (_Edit.change.ImagesOf(ribbon).IsEmpty()) edited.AppendIfAbsent({ribbon});
  faults.altered = carried.FindAltered(ribbons.changed, edited);
  if (_Edit.expected.MovesFaces()) faults.altered.AppendIfAbsent(forms.GetSliversBesideRounds());
  Faces patches = ribbons.corners;
  patches.Append(ribbons.patches);
  for (ZavFace* patch : patches)
    if (judge.HasLostTouch(patch)) faults.altered.AppendIfAbsent(patch);
  faults.displaced.Remove(carried.GetEnclosed(faults.displaced));
  if (_Edit.expected.MovesFaces() && forms.AreOutOfReach(faults.lost))
    faults.wrong = "Rounds or bevels that the edit does not reach would be lost.";
  // The meant ribbons come last: a removal does not compare them, a change of size compares them
  // without asking for the old size, and other edits ask for both.
  if (_Edit.expected.removes) return;
  for (ZavDeclarativeManifold* feature : ribbons.meant) judge.CompareResized({*feature, _Edit.change}, faults);
  if (_Edit.expected.resizes) return;
  for (ZavDeclarativeManifold* feature : ribbons.meant)
    if (const RibbonChange ribbon(*feature, _Edit.change); !judge.HasItsSize(ribbon)) faults.resized.Append(ribbon.own);
}

// The measures are asked in order and the first that differs decides. With all equal neither is
// less than the other, as a strict order needs.
bool EditFaults::AreLessThan(const EditFaults& other) const {
  if (IsWrong() != other.IsWrong()) return !IsWrong();
  if (leftOver != other.leftOver) return leftOver < other.leftOver;
  // One size that has changed is no worse than a round that is lost.
  const auto changed = [](const EditFaults& faults) { return faults.roundedEdges.Size() + faults.resized.Size(); };
  // One resized face against two lost ones is 1 to 2, so the first try is better. Against a single
  // lost one it is 1 to 1, and the next line decides for the try that has changed no size.
  const auto spoilt = [&](const EditFaults& faults) { return changed(faults) + faults.lost.Size(); };
  if (spoilt(*this) != spoilt(other)) return spoilt(*this) < spoilt(other);
  if (changed(*this) != changed(other)) return changed(*this) < changed(other);
  const auto lacksSome = [](const EditFaults& faults) { return faults.isIncomplete || !faults.lost.IsEmpty(); };
  if (lacksSome(*this) != lacksSome(other)) return !lacksSome(*this);
  if (lost.Size() != other.lost.Size()) return lost.Size() < other.lost.Size();
  if (isIncomplete != other.isIncomplete) return !isIncomplete;
  const auto missing = [](const EditFaults& faults) {
    return faults.lost.Size() + faults.gone.Size() + faults.displaced.Size() + faults.altered.Size();
  };
  if (missing(*this) != missing(other)) return missing(*this) < missing(other);
  return reshaped.Size() < other.reshaped.Size();
}
