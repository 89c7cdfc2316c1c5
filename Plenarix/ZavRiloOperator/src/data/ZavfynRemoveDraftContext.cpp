/*
 * Turns drafted faces of a body back into upright walls, one group at a time, and tells afterwards
 * which faces lost their draft. A group first hands all its faces to one run of the draft operator
 * and, if that gives no result, tries each connected piece on the body the piece before it left. A
 * result in which other faces got lost counts as failed. The run status and the list of removed
 * faces are what later questions rely on, so these make sense only after a run.
 */
#include "ZavfynRemoveDraftContext.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "ZavDistanceBodyBody.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavIPJexDynAdvancedDraft.h"
#include "ZavMathBox.h"
#include "ZavMathConstants.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"

using Group = ZavfynRemoveDraftGroup;
using Context = ZavfynRemoveDraftContext;

// --- One group --------------------------------------------------------------------------------------------------

// Where only a part of a side leans, small walls lead to the rest of it. Nothing is left of them once it stands
// upright.
static bool IsStep(const ZavFace& face, const ZavListPtrZavFace& leaning, const ZavListPtrZavCell& upright) {
  ZavListPtrZavCell corners, ofLeaning;
  face.GetCells(0, corners);
  for (const ZavFace* each : leaning) each->GetCells(0, ofLeaning);
  // Each corner must either belong to a leaning face or lie on an upright wall within the
  // resolution. The search by distance runs only for corners that no leaning face shares.
  return std::all_of(corners.begin(), corners.end(), [&](ZavCell* corner) {
    constexpr double Same = ZavResolution;
    double distance = 0;
    return ofLeaning.Contains(corner) ||
           (ZavFindNearestCell(corner->GetAsVertex()->GetPoint(), upright, distance, Same) && distance <= Same);
  });
}

// Faces that an upright wall swallows would not return with the draft.
static bool HasLostFaces(const ZavPersistentCellInfra& infra, ZavPersistentBody* before, ZavPersistentBody* after,
                         const ZavListPtrZavFace& straightened, bool isToReturn) {
  const auto imagesOf = [&](ZavFace* face) {
    ZavListPtrZavCell images;
    infra.GetCellImages(face, before, after, images);
    return images;
  };
  ZavListPtrZavFace others;
  ZavListPtrZavCell upright;
  for (ZavFace* face : straightened) upright.AppendIfAbsent(imagesOf(face));
  before->GetBody()->GetAllFaces(others);
  // The straightened faces have to go from the list, as their own images would otherwise count as
  // swallowed.
  others.Remove(straightened);
  // A face without an image is lost unless it is a step. If the draft is to return, a face whose
  // image is also the image of an upright wall is lost too: the two have become one, and drafting
  // it again would lean both.
  return std::any_of(others.begin(), others.end(), [&](ZavFace* face) {
    const ZavListPtrZavCell images = imagesOf(face);
    return images.IsEmpty() ? !IsStep(*face, straightened, upright)
                            : isToReturn && !images.Intersection(upright).IsEmpty();
  });
}

// Whether a neutral face reaches well beyond a drafted one on all sides, as seen along the direction of pull.
static bool Covers(const ZavFace& neutral, const ZavFace& drafted, const ZavMathDirection& pulling) {
  // Largest distance of a box corner from the axis through the centre along the pull. The sign of
  // x stays fixed because opposite corners are equally far away, so four of the eight are enough.
  const auto radiusOf = [&](const ZavMathBox& box) {
    const ZavMathVector half = box.GetExtents() / 2;
    double radius = 0;
    for (const int y : {-1, 1})
      for (const int z : {-1, 1})
        radius = std::max(radius, ZavMathVector(half.GetX(), y * half.GetY(), z * half.GetZ()).Cross(pulling).Norm());
    return radius;
  };
  const ZavMathBox under = neutral.GetBoundingBox(), over = drafted.GetBoundingBox();
  const double apart = (under.GetBoxCenter() - over.GetBoxCenter()).Cross(pulling).Norm();
  const double needed = 1.2 * radiusOf(over);
  // The neutral face must reach past the far side of the drafted one with 20% to spare. With a
  // drafted radius of 10, needed is 12: for equal centres the neutral radius must exceed 24, for
  // centres 20 apart it must exceed 32.
  return std::max(apart, needed) + needed < radiusOf(under) - ZavResolution;
}

// All of them stay neutral, also where one alone covers the drafted face: a wall may have been hinged on a small pad
// within the ground, and would move if it stood up on the ground.
static void TellOfSeveralNeutralFaces(const Group::Data& draft) {
  const auto covers = [&](const ZavFace* face) { return Covers(*face, *draft.faces[1], draft.pullingDirection); };
  // The size is tested first because the lambda looks at the first face only. This writes a
  // message and changes nothing in the run.
  if (draft.faces.Size() == 1 && std::count_if(draft.neutralFaces.begin(), draft.neutralFaces.end(), covers) > 1)
    ZavHoxOutput::GetOut()
        << "Error : More than one neutral in DraftManifold that completely covers face to de-draft\n";
}

// Expects faces that belong to the given body, so callers pass them through Represent first. The
// given body itself stays, and null means that no result came of it.
ZavPersistentBody* Group::Straighten(ZavPersistentBody* body, const ZavListPtrZavFace& faces) {
  ZavfynPersistentContext& context = GetPersistentContext();
  ZavPersistentCellInfra& infra = *context.GetPersistentCellInfra();
  ZavDynDraftDomain domain;
  domain.pullingDirection = GetData().pullingDirection;
  domain.ribbon.angle = {faces, GetData().angle};
  domain.neutralPlane = _Middle.plane, domain.neutralBody = _Middle.skin;
  ZavPersistentBody* neutral = nullptr;
  // Without a middle, the neutral faces are copied into a body of their own, which lives just for
  // this run and is removed below.
  if (!_Middle) {
    neutral = infra.CreateExtractPersistentBody(body, Represent(GetData().neutralFaces, body));
    if (!neutral) return nullptr;
    domain.neutralBody = neutral->GetBody();
  }
  ZavHoxJournalList journal(context.GetSoftwareConfiguration());
  const ZavTopData data(context.GetSoftwareConfiguration(), &journal);
  const auto op = ZavPJexCreateDynAdvancedDraft(infra.GetFactory(), &data, body->GetBody());
  op->Append(domain);
  ZavPersistentBody* result = nullptr;
  try {
    result = infra.RunTopOperatorRethrowingError(op.get(), {body}, &context);
  } catch (const ZavError& error) {
    // An interruption has to reach the caller. Swallowed here, it would look like a failed draft
    // and start the attempt by pieces. Other errors leave the result null, and are recorded only
    // if the group must succeed as a whole.
    if (error.IsInterruption()) throw;
    if (!_Partial) infra.SetLastError(error.Clone(), faces);
  }
  infra.RemoveBody(neutral);
  if (result && HasLostFaces(infra, body, result, faces, _IsToReturn)) infra.RemoveBody(result);
  return result;
}

ZavPersistentBody* Group::StraightenPieces(ZavPersistentBody* body, const ZavListPtrZavFace& faces) {
  std::vector<ZavListPtrZavFace> pieces;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(faces, pieces);
  // A single piece is the very set that has just failed, so there is nothing new to try.
  if (pieces.size() < 2) return nullptr;
  ZavPersistentBody* current = body;
  _Removed.RemoveAll();
  for (const ZavListPtrZavFace& piece : pieces) {
    ZavListPtrZavFace own;
    // Pieces consist of faces of the first body, but each step yields a new one. The piece is
    // therefore traced back to the recorded faces, which Represent can follow into the current
    // body.
    for (ZavFace* face : GetData().faces)
      if (!Represent({face}, body).Intersection(piece).IsEmpty()) own.Append(face);
    ZavPersistentBody* next = Straighten(current, Represent(own, current));
    // Without partial removal one failed piece ends it all. With it, if the second of three pieces
    // fails, the third continues on the result of the first, and the removed faces are those of
    // pieces one and three.
    if (!next && !_Partial) return nullptr;
    if (next) _Removed.Append(own), current = next;
  }
  return current == body ? nullptr : current;
}

// The flag must be set before anything is straightened, since the check for lost faces reads it. A
// null body throws, while a group whose drafted or neutral faces are gone from the body finishes
// without a result.
ZavPersistentBody* Group::Run(ZavPersistentBody* body, bool isToReturn) {
  _IsToReturn = isToReturn;
  _Removed.RemoveAll();
  if (!body) ZAV_THROW(InvalidInternalData);
  const ZavListPtrZavFace faces = Represent(GetData().faces, body);
  if (faces.IsEmpty() || (!_Middle && Represent(GetData().neutralFaces, body).IsEmpty())) return Finish(nullptr);
  TellOfSeveralNeutralFaces(GetData());
  if (ZavPersistentBody* result = Straighten(body, faces)) {
    _Removed = GetData().faces;
    return Finish(result);
  }
  ZavPersistentBody* result = StraightenPieces(body, faces);
  // The failed run on all faces left its error behind, which must not outlive a success by pieces.
  if (result && !_Partial) GetPersistentContext().GetPersistentCellInfra()->CleanLastError();
  return Finish(result);
}

void Group::GetRemovedFaces(ZavPersistentBody* body, ZavListPtrZavFace& faces) const {
  // The status is asked first, as the list may still hold pieces done before a later one failed.
  if (GetRunStatus() == RunStatus::Ok) faces.AppendIfAbsent(Represent(_Removed, body));
}

// --- All of them ------------------------------------------------------------------------------------------------

Context::ZavfynRemoveDraftContext(ZavBody& body, ZavPersistentExtTopOperator* op,
                                  ZavSoftwareConfiguration* configuration)
    : ZavfynLiveContext(body, op, configuration) {
  AttachChainMaster("DraftGroup");
}

Group& Context::AppendRemoveDraftGroup(const Group::Data& data, bool partialRemovalAllowed,
                                       const ZavMiddleOfWall& middle) {
  return *new Group(this, GetAdmin(0), data, partialRemovalAllowed, middle);  // its chain owns it
}

void Context::GetRemovedFaces(ZavPersistentBody* body, ZavListPtrZavFace& faces) const {
  for (const Group& group : GetGroups()) group.GetRemovedFaces(body, faces);
}

void Context::DumpStatistics(ZavHoxOutput& output) const {
  int groups = 0, removedGroups = 0, faces = 0, removedFaces = 0;
  for (const Group& group : GetGroups()) {
    group.DumpShortLine(output);
    ++groups, faces += group.GetData().faces.Size();
    if (group.GetRunStatus() == Group::RunStatus::Ok) ++removedGroups, removedFaces += group.GetData().faces.Size();
  }
  const auto share = [](int part, int whole) {  // cut to two decimals
    std::ostringstream text;
    // Floor keeps the share from being rounded up: 2 of 3 gives 6666.67, cut to 6666, shown as
    // 66.66. A whole of zero gives 0 instead of a division by zero.
    text << (whole ? std::floor(part * 10000.0 / whole) / 100 : 0);
    return text.str();
  };
  output << "RemoveDraft : " << share(removedGroups, groups) << "% , " << groups << " Groups , " << removedGroups
         << " Removed Groups\n"
         << "RemoveDraft : " << share(removedFaces, faces) << "% , " << faces << " Drafted Faces , " << removedFaces
         << " Removed Faces\n";
}
