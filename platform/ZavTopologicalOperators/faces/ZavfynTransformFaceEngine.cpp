/*
 * Carries out the edit that a context describes and returns a new persistent body, or a refusal. A
 * run takes one of four ways: a paste, a move of the whole body, copies of faces, or moves,
 * sweeps, walls and skins in that order. Since a step works on the body that the one before left,
 * the input cells are looked up again in it through their persistent identities. Intermediate
 * bodies are removed on the way, while the input body stays. The result is then closed and
 * checked, and after a refusal the features among the blamed faces are collected for another try.
 */
#include "ZavfynTransformFaceEngine.h"

#include <algorithm>

#include "TopologicalBasic.h"
#include "ZavCloseOperator.h"
#include "ZavCompatibleForHox.h"
#include "ZavDynTrimSew.h"
#include "ZavError.h"
#include "ZavFuzzyExtrapolOpe.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopMoveFaces.h"
#include "ZavTopPaste.h"
#include "ZavTopRepeatFaces.h"
#include "ZavTopSweepFaces.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynTransformFaceResultDomain.h"

using FaceList = ZavfynTransformFaceInputFaceList;
using CellList = ZavfynTransformFaceInputCellList;

// --- Cells of the input in later bodies -------------------------------------------------------------------------

// The inputs belong to the body as it was given; features may have gone since.
ZavListPtrZavPersistentFace ZavfynTransformFaceEngine::Identify(const ZavListPtrZavFace& faces) const {
  ZavListPtrZavPersistentFace identities;
  _Context.GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(
      faces, _Context.GetInputPersistentBodyWithRibbons(), identities);
  return identities;
}

// The answer may differ in number from the faces given and is empty when none of them is left in
// the body, which callers have to check.
ZavListPtrZavFace ZavfynTransformFaceEngine::FacesIn(ZavPersistentBody* body, const ZavListPtrZavFace& faces) const {
  ZavListPtrZavFace found;
  _Context.GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(Identify(faces), body, found);
  return found;
}

ZavListPtrZavCell ZavfynTransformFaceEngine::CellsIn(ZavPersistentBody* body, const ZavListPtrZavCell& cells) const {
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavListPtrZavPersistentCell identities;
  infra.GetListOfPersistentCellsInContainer(cells, _Context.GetInputPersistentBodyWithRibbons(), identities);
  ZavListPtrZavCell found;
  infra.GetListOfPersistentCellsRepresentation(identities, body, found);
  return found;
}

// If one plain move takes in the whole body, the body can be moved as it is and no neighbour has
// to be worked out again. The transformation is written only when the answer is true.
bool ZavfynTransformFaceEngine::IsFullDomainMove(ZavMathTransformation& transformation) const {
  const ZavBody* work =
      _Context.GetPersistentCellInfra()->GetBodyFromPersistentBody(_Context.GetInputWorkPersistentBody());
  const FaceList* list = _Context.GetFaceLists().At(1);
  if (_Context.options.duplicateMode || _Context.options.pasteMode) return false;
  if (!work || !list || list->kind != FaceList::Transformation || _Context.GetFaceLists().Size() > 1) return false;
  // Compares numbers of faces: for a box the list has to find six, and with five of them the sides
  // must follow, which is a task for RunMoves.
  if (list->revolPrism.IsOn() ||
      FacesIn(_Context.GetInputWorkPersistentBody(), list->faces).Size() != work->GetNbCells(2))
    return false;
  transformation = list->transformation;
  return true;
}

// Adds to the list without emptying it, and a domain that several images bound is added once.
// Without a result the list stays as it was.
void ZavfynTransformFaceEngine::ComputeTransformedDomainList(ZavPersistentBody* result,
                                                             ZavListPtrZavDomain& domains) const {
  if (!result || !result->GetBody()) return;
  ZavListPtrZavFace faces, images;
  _Context.GetAllInputFacesList(faces);
  _Context.GetPersistentCellInfra()->GetListOfPersistentFacesRepresentationByModificationAndCreation(Identify(faces),
                                                                                                     result, images);
  for (const ZavFace* image : images) {
    ZavListPtrZavDomain around;
    image->GetBoundedDomains(result->GetBody(), around);
    domains.AppendIfAbsent(around);
  }
}

// --- Steps: each works on the body that the one before left -----------------------------------------------------

bool ZavfynTransformFaceEngine::Run(ZavTopOperator* step, ZavPersistentBody*& body) const {
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavPersistentBody* next = infra.RunTopOperator(step, {body}, &_Context);
  // The body before was an intermediate one and is used up, even when the step failed. Two are
  // spared: the input, which later checks and further tries need, and a body that the step handed
  // back unchanged.
  if (body != _Context.GetInputWorkPersistentBody() && body != next) infra.RemoveBody(body);
  // After a failure the caller's body is null, so no further step may run on it; the callers
  // return at once.
  body = next;
  return body != nullptr;
}

// What the steps of an edit report to.
struct ZavfynStepData {
  explicit ZavfynStepData(ZavSoftwareConfiguration* configuration)
      : journal(configuration), top(configuration, &journal) {}
  // Declared before the top data, which points to it: members are made in this order and destroyed
  // in the reverse one, so the journal outlives its user.
  ZavHoxJournalList journal;
  ZavTopData top;
};

// Start, middle and end of the piece of curve, in the direction of the edge. With limits 2 and 6
// the parameters are 2, 4, 6, or 6, 4, 2 when the orientation is negative.
static std::vector<ZavMathPoint> PlacesOf(const CellList& list) {
  const double from = list.orientation < 0 ? list.limits.GetHigh() : list.limits.GetLow();
  const double to = list.orientation < 0 ? list.limits.GetLow() : list.limits.GetHigh();
  std::vector<ZavMathPoint> places(3);
  list.curve->Eval(from, places[0]);
  list.curve->Eval(list.limits.GetMiddle(), places[1]);
  list.curve->Eval(to, places[2]);
  return places;
}

// A skin that reaches through the body on all sides.
ZavPersistentBody* ZavfynTransformFaceEngine::Extrapolate(ZavBody* skin, const ZavPersistentBody* over) const {
  ZavfynStepData data(_Context.GetSoftwareConfiguration());
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavListPtrZavEdge border;
  ZavRiloShapeUtilities::GetBorderEdgeList(skin, border);
  const auto op = ZavCreateFuzzyExtrapolOpe(infra.GetFactory(), &data.top, skin);
  op->Append(border, over->GetBody());
  ZavBody* longer = infra.RunTopOperatorWithoutCreatePersistentBody(op.get(), &_Context);
  // Null tells the caller to go on with the skin as it is.
  if (!longer) return nullptr;
  // The longer skin is kept in the context's list until the next run empties it, so callers do not
  // remove it. Lists count from 1, hence the size as index of the newest.
  _Context.extrapolatedBodies.Append(infra.CreatePersistentBodyWithNoInfo(longer));
  return _Context.extrapolatedBodies[_Context.extrapolatedBodies.Size()];
}

// Where a moved face runs on smoothly in one that stays, that one would follow.
bool ZavfynTransformFaceEngine::NeedsWall(const FaceList& list) const {
  if (!_Context.options.alwaysWallForSmoothContact || list.kind != FaceList::Transformation ||
      !list.transformation.IsTranslation())
    return false;
  // Looks at the input body and not at the current one, so that RunMoves and RunSweeps get the
  // same answer although the body changes between them.
  const ZavBody* body = _Context.GetInputWorkPersistentBody()->GetBody();
  ZavListPtrZavFace moved;
  // Faces of all lists count as moved: a smooth neighbour that is an input itself is not one that
  // stays, and calls for no wall.
  _Context.GetAllInputFacesList(moved);
  moved = FacesIn(_Context.GetInputWorkPersistentBody(), moved);
  for (const ZavFace* face : FacesIn(_Context.GetInputWorkPersistentBody(), list.faces)) {
    ZavListPtrZavCell edges;
    face->GetCells(1, edges);
    for (ZavCell* edge : edges) {
      const ZavFace* next = body->GetAdjacentFace(face, edge->GetAsEdge());
      if (next && !moved.Contains(next) && TopologicalBasic::GetGlobalSharpness(edge->GetAsEdge(), body).IsSmooth())
        return true;
    }
  }
  return false;
}

// Everything whose neighbours follow, in one go.
bool ZavfynTransformFaceEngine::RunMoves(ZavPersistentBody*& body) const {
  ZavfynStepData data(_Context.GetSoftwareConfiguration());
  const std::unique_ptr<ZavTopMoveFaces> op =
      ZavCreateTopMoveFaces(_Context.GetPersistentCellInfra()->GetFactory(), &data.top, body->GetBody());
  op->SetOnlyOrderly(_Context.options.onlyOrderly);
  op->SetBevelsFollow(_Context.options.bevelsFollow);
  bool any = false;
  for (const FaceList& list : _Context.GetFaceLists()) {
    // These lists are left to later steps: skins to RunSkins, the others to RunSweeps, which asks
    // NeedsWall in the same way, so that no list is moved twice.
    if (list.kind == FaceList::Skin || list.revolPrism.IsOn() || NeedsWall(list)) continue;
    const ZavListPtrZavFace faces = FacesIn(body, list.faces);
    const bool moves = list.kind != FaceList::Surface && !list.transformation.IsIdentity();
    // A list of kind 4 goes through both branches: its faces are given the move here and the
    // surface below.
    if (moves && !faces.IsEmpty()) op->Append(faces, list.transformation), any = true;
    if (list.kind != FaceList::Transformation)
      for (ZavFace* face : faces) op->Append(face, list.surface), any = true;
  }
  for (const auto& lists : {_Context.GetEdgeLists(), _Context.GetVertexLists()})
    for (const CellList& list : lists) {
      // RunWalls takes these, by the same test turned round.
      if (list.LeavesWall()) continue;
      const ZavListPtrZavCell cells = CellsIn(body, list.cells);
      for (ZavCell* cell : cells) {
        if (list.curve) op->Append(cell->GetAsEdge(), PlacesOf(list));
        // The operator wants a move, not a target. A vertex at (1, 0, 0) that shall get to (4, 0,
        // 0) is moved by (3, 0, 0).
        if (list.point) op->Append({cell}, ZavMathTransformation(*list.point - cell->GetAsVertex()->GetPoint()));
      }
      if (list.kind == CellList::Transformation) op->Append(cells, list.transformation);
      any |= !cells.IsEmpty();
    }
  // With nothing to do the step succeeds and leaves the body alone, instead of running an operator
  // without inputs.
  return !any || Run(op.get(), body);
}

// The solid that faces of a skin pass over gets its leaning sides from a live operator, so that the result knows them
// as drafts. False, and the body as it was, where that is no task for one.
bool ZavfynTransformFaceEngine::RunLeaningSweep(const FaceList& list, const ZavListPtrZavFace& faces,
                                                ZavPersistentBody*& body) const {
  // A copy, because the angle is set to zero below for the straight sweep. The list keeps its own,
  // which RunSweeps needs if this way fails.
  ZavfynRevolPrismData filling = list.revolPrism;
  // Only the plain case is taken: an open body, a volume wanted from it, one side, no body as a
  // limit and no faces left dangling.
  if (!filling.draftAngle || !filling.requireVolumicResult || filling.keepDanglingFaces || filling.bothSides ||
      list.upToBody || body->GetBody()->IsVolumic())
    return false;
  // The draft counts inwards as positive, so 5 degrees outwards are passed on as -5 degrees.
  const double angle = filling.draftOutwards ? -filling.draftAngle : filling.draftAngle;
  const ZavMathVector pulling = filling.draftDirection ? *filling.draftDirection : list.transformation.GetTranslation();
  filling.draftAngle = 0;
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavfynStepData data(_Context.GetSoftwareConfiguration());
  const auto op =
      ZavCreateTopSweepFaces(infra.GetFactory(), &data.top, body->GetBody(), faces, list.transformation, filling);
  // Does not go through Run, which would remove the body before. That body has to survive until
  // the draft has worked, as RunSweeps falls back on it.
  ZavPersistentBody* straight = infra.RunTopOperator(op.get(), {body}, &_Context);
  if (!straight) return false;

  // The faces are there twice: where they were, and at the end of the way.
  const auto isAtStart = [&](const ZavFace* face) {
    // Start and end faces share their identity after the sweep, so only the surface tells them
    // apart.
    const auto liesThere = [&](const ZavFace* start) { return start->GetSurface()->IsSameAs(face->GetSurface()); };
    return std::any_of(faces.begin(), faces.end(), liesThere);
  };
  ZavListPtrZavFace neutral;
  // The faces where the section keeps its size: those at the start, or those at the end if the
  // draft is measured from there.
  for (ZavFace* face : FacesIn(straight, list.faces))
    if (isAtStart(face) != filling.draftFromEnd) neutral.Append(face);
  // This domain is made for the draft alone and leaves the chain right after it, whether the draft
  // worked or not, so that it does not stay among the results.
  ZavfynTransformFaceResultDomain& domain =
      _Context.CreateOneTranformFaceResultDomain(const_cast<FaceList*>(&list), list.GetNumber());
  ZavPersistentBody* leaning = domain.DraftAdjacentFaces(straight, neutral, angle, pulling);
  domain.RemoveEltFromChain();
  infra.RemoveBody(straight);
  if (!leaning) return false;
  // Only now is the old body given up; on the ways out above it is still the caller's.
  if (body != _Context.GetInputWorkPersistentBody()) infra.RemoveBody(body);
  body = leaning;
  return true;
}

bool ZavfynTransformFaceEngine::RunSweeps(ZavPersistentBody*& body) const {
  for (const FaceList& list : _Context.GetFaceLists()) {
    ZavfynRevolPrismData filling = list.revolPrism;
    // A list that RunMoves left out because of a smooth contact has no filling of its own and gets
    // a plain prism, which makes the wall.
    if (!filling.IsOn() && NeedsWall(list)) filling.mode = ZavRiloShapeRevolPrismMode_Prism;
    if (list.kind != FaceList::Transformation || !filling.IsOn()) continue;
    const ZavListPtrZavFace faces = FacesIn(body, list.faces);
    // A list without a move may still have work to do, when it has an angle or a body to go up to.
    if (faces.IsEmpty() || (list.transformation.IsIdentity() && !filling.angle && !list.upToBody)) continue;
    // If the leaning sweep declines, the sweep below takes the same faces with the draft still in
    // the filling.
    if (RunLeaningSweep(list, faces, body)) continue;
    ZavfynStepData data(_Context.GetSoftwareConfiguration());
    const auto op = ZavCreateTopSweepFaces(_Context.GetPersistentCellInfra()->GetFactory(), &data.top, body->GetBody(),
                                           faces, list.transformation, filling);
    if (list.upToBody) op->SetLimit(list.upToBody->GetBody());
    if (!Run(op.get(), body)) return false;
  }
  return true;
}

// Edges on the border of a skin; nothing else can leave a wall behind.
bool ZavfynTransformFaceEngine::RunWalls(ZavPersistentBody*& body) const {
  for (const auto& lists : {_Context.GetEdgeLists(), _Context.GetVertexLists()})
    for (const CellList& list : lists) {
      const ZavListPtrZavCell cells = CellsIn(body, list.cells);
      if (!list.LeavesWall() || cells.IsEmpty()) continue;
      ZavListPtrZavEdge edges;
      for (ZavCell* cell : cells) {
        if (!cell->GetAsEdge())
          return _Context.GetPersistentCellInfra()->SetLastError("TopOpIntInvalidInput", cells), false;
        edges.Append(cell->GetAsEdge());
      }
      // Without a wall to make, the skin itself goes on up to the target.
      const ZavMathTransformation way = list.revolPrism.IsOn() ? list.transformation : ZavMathTransformation();
      ZavfynStepData data(_Context.GetSoftwareConfiguration());
      const auto op = ZavCreateTopSweepFaces(_Context.GetPersistentCellInfra()->GetFactory(), &data.top,
                                             body->GetBody(), {}, way, list.revolPrism);
      op->SetEdges(edges);
      if (list.upToBody) op->SetLimit(list.upToBody->GetBody());
      if (!Run(op.get(), body)) return false;
    }
  return true;
}

// The surfaces that faces get when a journal gives each of them one face of the skin, or where their features follow to
// the only one that it has; none otherwise.
static std::vector<ZavSurface*> SurfacesFromSkin(const FaceList& list, bool featuresFollow) {
  // One surface for each face of the list, at the index of the face less one. An empty result
  // means that the skin has to be sewn in instead.
  std::vector<ZavSurface*> surfaces;
  if (featuresFollow && !list.journal) {
    ZavListPtrZavFace skinFaces = list.skinFaces;
    if (skinFaces.IsEmpty()) list.skin->GetAllFaces(skinFaces);
    // Three faces get three entries with the same surface, that of the first face of the skin that
    // counts.
    return std::vector(list.faces.Size(), skinFaces[1]->GetSurface());
  }
  for (ZavFace* face : list.faces) {
    ZavListPtrZavGeometry images;
    if (list.journal) list.journal->FindLasts(face, images);
    ZavFace* image = images.Size() == 1 ? ZavCast<ZavFace>(images[1]) : nullptr;
    // One face without a single image in this skin spoils the whole list: with some faces on new
    // surfaces and others not, the skin would be applied in part.
    if (!image || !list.skin->Contains(image)) return {};
    surfaces.push_back(image->GetSurface());
  }
  return surfaces;
}

// Whether the skin lies beyond the faces, seen from the material.
static bool LiesOutside(const FaceList& list, const ZavBody& body) {
  ZavListPtrZavFace skinFaces;
  list.skin->GetAllFaces(skinFaces);
  for (const ZavFace* face : list.faces) {
    const ZavMathPoint point = face->GetInnerPoint();
    ZavMathVector outwards;
    // A face without an outward side cannot tell, so the next one is asked. If none can, the skin
    // counts as not outside.
    if (!body.GetOutwardNormal(face, face->GetInnerParam(), outwards)) continue;
    for (const ZavFace* each : skinFaces)
      if (ZavSurParam at; each->GetSurface()->GetParamOfPoint(point, at))
        return (each->GetSurface()->EvalPoint(at) - point) * outwards > 0;
  }
  return false;
}

// What gains material goes first: the sides of a wall must not pass each other.
std::vector<const FaceList*> ZavfynTransformFaceEngine::GetSkinsInOrder() const {
  // Take a wall from 0 to 2 whose sides both go 3 farther up. The upper side goes first, to 5, and
  // then the lower one to 3; in the reverse order the lower side would pass the upper one at 2.
  std::vector<const FaceList*> lists;
  for (const FaceList& list : _Context.GetFaceLists()) {
    if (list.kind != FaceList::Skin) continue;
    if (!list.skin) ZAV_THROW(InvalidInternalData);
    lists.push_back(&list);
  }
  // The body as it was given, since the faces in the lists belong to it and their normals are
  // asked there.
  const ZavBody& body = *_Context.GetInputPersistentBodyWithRibbons()->GetBody();
  // The partition is stable, so within both groups the skins keep the order in which they were
  // recorded.
  if (lists.size() > 1) std::ranges::stable_partition(lists, [&](auto* list) { return LiesOutside(*list, body); });
  return lists;
}

bool ZavfynTransformFaceEngine::RunSkins(ZavPersistentBody*& body) const {
  for (const FaceList* each : GetSkinsInOrder()) {
    const FaceList& list = *each;
    const ZavListPtrZavFace faces = FacesIn(body, list.faces);
    if (faces.IsEmpty()) continue;
    ZavfynStepData data(_Context.GetSoftwareConfiguration());
    const bool featuresFollow = _Context.options.bevelsFollow && !_Context.options.trustMatterSideMode;
    // With a surface for each face the faces can keep their arrangement and the neighbours follow,
    // as in a move. Otherwise the skin is trimmed against the body and sewn in below.
    if (const std::vector<ZavSurface*> surfaces = SurfacesFromSkin(list, featuresFollow); !surfaces.empty()) {
      const auto op =
          ZavCreateTopMoveFaces(_Context.GetPersistentCellInfra()->GetFactory(), &data.top, body->GetBody());
      op->SetOnlyOrderly(_Context.options.onlyOrderly);
      op->SetBevelsFollow(featuresFollow);
      // Looked up one by one, so that whatever a given face has become in this body gets the
      // surface meant for that face.
      for (int i = 1; i <= list.faces.Size(); ++i)
        for (ZavFace* face : FacesIn(body, {list.faces[i]})) op->Append(face, surfaces[i - 1]);
      if (!Run(op.get(), body)) return false;
      continue;
    }
    ZavBody* part = list.skinFaces.IsEmpty()
                        ? nullptr
                        : ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(list.skinFaces), list.skin);
    ZavBody* skin = part ? part : list.skin;
    if (_Context.options.needLaydownInitMode) try {
        if (const ZavPersistentBody* longer = Extrapolate(skin, body)) skin = longer->GetBody();
      } catch (const ZavError& error) {
        if (error.IsInterruption()) throw;  // else it may be long enough, or only its surface count
      }
    const auto op = ZavCreateDynTrimSew(_Context.GetPersistentCellInfra()->GetFactory(), &data.top, body->GetBody());
    op->SetReplacement(faces, skin);
    op->SetTrustMatterSide(_Context.options.trustMatterSideMode);
    const bool done = Run(op.get(), body);
    // The extract was made for this step only. It goes before the result is examined, so that a
    // failure does not leave it behind.
    if (part) _Context.Remove(part);
    if (!done) return false;
  }
  return true;
}

// Each list of faces once for every instance, always one step farther on.
bool ZavfynTransformFaceEngine::RunCopies(ZavPersistentBody*& body) const {
  // Cloning without the duplicate mode makes a single copy, whatever the number of instances says.
  const int count = _Context.options.duplicateMode ? _Context.options.nbInstances : 1;
  for (const FaceList& list : _Context.GetFaceLists()) {
    // Copies that do not move would coincide with their originals.
    if (list.kind != FaceList::Transformation || list.transformation.IsIdentity()) continue;
    const ZavListPtrZavFace faces = FacesIn(body, list.faces);
    if (faces.IsEmpty() || count <= 0) continue;
    // A step of 10 with three instances gives places at 10, 20 and 30; the original itself is not
    // among them.
    std::vector<ZavMathTransformation> places{list.transformation};
    while (static_cast<int>(places.size()) < count) places.push_back(list.transformation * places.back());
    ZavfynStepData data(_Context.GetSoftwareConfiguration());
    const auto op = ZavCreateTopRepeatFaces(_Context.GetPersistentCellInfra()->GetFactory(), &data.top, body->GetBody(),
                                            faces, places);
    if (!Run(op.get(), body)) return false;
  }
  return true;
}

// The body moves to its place, or to those of all instances, and joins the fixed one there.
bool ZavfynTransformFaceEngine::RunPaste(ZavPersistentBody*& body) const {
  const auto& options = _Context.options;
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  std::vector<ZavMathTransformation> places{options.faceTransformation};
  // With instances, the plain place is dropped and stands in the list only through their products,
  // where the face transformation acts first and the instance after it.
  if (!options.instanceTransformations.empty()) places.clear();
  for (const ZavMathTransformation& instance : options.instanceTransformations)
    places.push_back(instance * options.faceTransformation);

  ZavListPtrZavPersistentBody moved;
  for (const ZavMathTransformation& place : places) {
    ZavPersistentBody* there = infra.CreatePersistentBodyFromTransfo(body, place);
    if (!there) return false;
    moved.Append(there);
  }
  // A full domain is set beside the fixed body and not joined to it, and without a fixed body
  // there is nothing to join.
  const bool joins = options.fixedBody && options.pasteType != ZavfynTransformFaceContext::FullDomain;
  const bool staysOpen = !options.tryToCloseForPasteMode && !body->GetBody()->IsVolumic();
  if (!joins || staysOpen) {
    ZavListPtrZavPersistentBody all;
    if (options.fixedBody) all.Append(options.fixedBody);
    all.Append(moved);
    return SetBeside(body, all);
  }
  // The instances are pasted one after the other, so the second one meets a body that has the
  // first one in it.
  ZavPersistentBody* result = options.fixedBody;
  const bool known = options.pasteType == ZavfynTransformFaceContext::Depression ||
                     options.pasteType == ZavfynTransformFaceContext::Protrusion;
  // Values other than depression and protrusion, such as 7, are passed on as 0, which is
  // automatic.
  const auto type = static_cast<ZavTopPasteType>(known ? options.pasteType : 0);
  for (ZavPersistentBody* there : moved) {
    ZavfynStepData data(_Context.GetSoftwareConfiguration());
    const auto op = ZavCreateTopPaste(_Context.GetPersistentCellInfra()->GetFactory(), &data.top, result->GetBody(),
                                      there->GetBody(), type);
    ZavPersistentBody* next = infra.RunTopOperator(op.get(), {result, there}, &_Context);
    // Earlier results and the moved copies are used up here, also when this paste failed. The
    // fixed body belongs to the caller and stays.
    if (result != options.fixedBody) infra.RemoveBody(result);
    infra.RemoveBody(there);
    result = next;
    if (!result) return false;
  }
  body = result;
  return true;
}

// One body of all, as they are; or cut by each other where they meet.
bool ZavfynTransformFaceEngine::SetBeside(ZavPersistentBody*& body, const ZavListPtrZavPersistentBody& all) const {
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  // There is a first body in any case, because RunPaste has at least one place. If it is the only
  // one, it is the result as it stands.
  body = all[1];
  if (all.Size() > 1 && !_Context.options.intersectionSolving)
    body = infra.CreateNewPersistentBodyByMergingPersistentBodyList(all);
  for (int i = 2; i <= all.Size() && body && _Context.options.intersectionSolving; ++i) {
    ZavfynStepData data(_Context.GetSoftwareConfiguration());
    const auto op = ZavCreateCompatibleForHox(infra.GetFactory(), &data.top, body->GetBody(), all[i]->GetBody());
    // The next body is cut against what the earlier ones have become, and a failure ends the loop
    // with null.
    body = infra.RunTopOperator(op.get(), {body, all[i]}, &_Context);
  }
  return body != nullptr;
}

bool ZavfynTransformFaceEngine::Close(ZavPersistentBody*& body) const {
  const auto& options = _Context.options;
  // Copies have a switch of their own; the general one does not count for them.
  if (!(options.CopyFaces() ? options.patternPowerClosedMode : options.powerClosedMode)) return true;
  // Only a pure skin can be closed into a volume. A body that has a volume already passes
  // unchanged, which is no failure.
  if (body->GetBody()->GetHighestDimension() != 2) return true;
  ZavfynStepData data(_Context.GetSoftwareConfiguration());
  return Run(ZavCreateCloseOperator(_Context.GetPersistentCellInfra()->GetFactory(), &data.top, body->GetBody()).get(),
             body);
}

// A cell counts as kept if it has at least one representation in the result, so one that was split
// still passes.
bool ZavfynTransformFaceEngine::KeepsCells(ZavPersistentBody* body) const {
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  for (ZavPersistentCell* cell : _Context.options.cellsToKeep) {
    ZavListPtrZavCell here;
    infra.GetListOfPersistentCellsRepresentation({cell}, body, here);
    if (!here.IsEmpty()) continue;
    infra.SetLastError("TopOpIntBadTopology");
    return false;
  }
  return true;
}

// Whether a face runs on smoothly into two others, as a round between two walls does.
static bool IsRoundBetweenSides(const ZavBody& body, ZavFace& face) {
  // A neighbour that touches along several smooth edges counts once, so two different ones are
  // needed. A horn beyond a corner does not have them.
  ZavListPtrZavCell edges;
  face.GetCells(1, edges);
  ZavListPtrZavFace sides;
  for (ZavCell* edge : edges)
    if (ZavFace* side = body.GetAdjacentFace(&face, edge->GetAsEdge());
        side && TopologicalBasic::IsSmoothEdge(nullptr, edge->GetAsEdge(), &face, &body))
      sides.AppendIfAbsent(side);
  return sides.Size() > 1;
}

// A face that passes the far end of a ribbon leaves the ribbon's surface behind, bent the wrong way: a thin horn beyond
// the body's corner. Such ribbons have to come off first. The rounds of a boss whose top it passes are no horns: they
// become those of a pocket.
bool ZavfynTransformFaceEngine::HasPassedRibbons(ZavPersistentBody* result) const {
  ZavPersistentBody* work = _Context.GetInputWorkPersistentBody();
  const ZavLiveBody* live = work->GetBody()->GetLiveBody();
  // Without live data no face is known as a ribbon. Pastes, copies and sweeps are left out, as
  // this check is meant for faces whose neighbours follow them.
  if (!live || _Context.options.pasteMode || _Context.options.CopyFaces() || _Context.HasRevolPrism()) return false;
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavListPtrZavFace changed, around, after;
  _Context.GetAllInputFacesList(changed);
  changed = FacesIn(work, changed);
  ZavRiloShapeUtilities::GetAdjacentFaces(changed, work->GetBody(), around);
  ZavListPtrZavCell passed;
  // The changed faces themselves are taken out, since only ribbons beside them can be passed.
  for (ZavFace* face : around.Difference(changed)) {
    if (!ZavRiloBoneUtilities::IsRibbon(live->GetDeclarativeManifold(face))) continue;
    ZavListPtrZavCell images;
    infra.GetCellImages(face, work, result, images);
    // A ribbon that still has an image was changed but not passed.
    if (!images.IsEmpty()) continue;
    if (after.IsEmpty()) result->GetBody()->GetAllFaces(after);
    // The ribbon has come back if the result has a face on its surface that is not in the old body
    // and has no origin there.
    const bool isBack = std::any_of(after.begin(), after.end(), [&](ZavFace* each) {
      ZavListPtrZavCell origins;
      if (work->GetBody()->Contains(each) || !each->GetSurface()->IsSameAs(face->GetSurface()) ||
          IsRoundBetweenSides(*result->GetBody(), *each))
        return false;
      infra.GetCellImages(each, result, work, origins);
      return origins.IsEmpty();
    });
    if (isBack) passed.Append(face);
  }
  if (passed.IsEmpty()) return false;
  // The error names the ribbons, so that the run can report them as features to take off before
  // another try.
  infra.SetLastError("TopOpInRemoveFeatureErrorLiveOpe_ERR_8418", passed);
  return true;
}

// --- Runs -------------------------------------------------------------------------------------------------------

int ZavfynTransformFaceEngine::RunAllPassZavRiloShapeOperator(ZavPersistentBody*& result) {
  // What an earlier run left must go first, or its features and longer skins would pass for those
  // of this one.
  _InTheWay.RemoveAll();
  _Context.extrapolatedBodies.RemoveAll();
  result = _Context.GetInputWorkPersistentBody();
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  if (!infra.GetBodyFromPersistentBody(result)) ZAV_THROW(InvalidInternalData);
  bool done = false;
  ZavMathTransformation whole;
  // The order of the cases matters: a paste goes before the rest, and a move of the whole body is
  // tried before the step by step way, which would have no fixed neighbour to work with.
  if (_Context.options.pasteMode) {
    done = RunPaste(result);
  } else if (IsFullDomainMove(whole)) {
    result = infra.CreatePersistentBodyFromTransfo(result, whole);
    done = result != nullptr;
  } else if (_Context.options.CopyFaces()) {
    done = RunCopies(result);
  } else {
    // A step that fails ends the chain, so the later ones do not meet a null body. Skins come last
    // and replace faces of the body as moves and sweeps have left it.
    done = RunMoves(result) && RunSweeps(result) && RunWalls(result) && RunSkins(result);
  }
  // The longer reference is found in the context's list afterwards; whether it could be made has
  // no influence on the outcome.
  if (done && _Context.options.bodyToExtrapolateForReference)
    Extrapolate(_Context.options.bodyToExtrapolateForReference->GetBody(), _Context.GetInputWorkPersistentBody());
  // Closing comes first because it may put another body in the place of the result, and the two
  // checks have to judge the final one.
  if (done && Close(result) && KeepsCells(result) && !HasPassedRibbons(result)) return 0;
  result = nullptr;
  // Has to follow the failure directly, as it reads the cells of the last error. The return value
  // is 0 for success and 1 for a refusal.
  FindFeaturesInTheWay();
  return 1;
}

// The refusal names faces; those that belong to fillets or other features could be taken off before another try.
void ZavfynTransformFaceEngine::FindFeaturesInTheWay() {
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavPersistentBody* work = _Context.GetInputWorkPersistentBody();
  const ZavLiveBody* live = work->GetBody()->GetLiveBody();
  if (!live) return;
  ZavListPtrZavFace features;
  for (ZavCell* cell : infra.GetLastErrorCells()) {
    const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(cell);
    // Edges and vertices in the error are passed over, and so are faces whose feature is not
    // contextual.
    if (feature && feature->IsContextual() && cell->GetAsFace()) features.Append(cell->GetAsFace());
  }
  infra.GetListOfPersistentFacesInContainer(features, work, _InTheWay);
}

// Moves the input faces alone, cut out of the body, with no neighbour following and nothing sewn.
// The kinds of the lists are not looked at; only their transformations count.
ZavPersistentBody* ZavfynTransformFaceEngine::RunOnlyMovingFacesForBestResult(ZavHoxJournalList* journal) {
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavListPtrZavPersistentBody moved;
  for (const FaceList& list : _Context.GetFaceLists()) {
    ZavListPtrZavCell cells;
    cells.Append(FacesIn(_Context.GetInputWorkPersistentBody(), list.faces));
    ZavPersistentBody* skin = infra.CreateExtractPersistentBody(_Context.GetInputWorkPersistentBody(), cells);
    if (!skin) continue;
    if (ZavPersistentBody* there = infra.CreatePersistentBodyFromTransfo(skin, list.transformation, journal))
      moved.Append(there);
    // The extract was needed only as a source for the moved skin. It is removed even if the move
    // gave nothing.
    infra.RemoveBody(skin);
  }
  // Null if no list gave a skin. A single skin is returned as it is, and several are merged into
  // one body.
  return moved.Size() == 1 ? moved[1]
         : moved.IsEmpty() ? nullptr
                           : infra.CreateNewPersistentBodyByMergingPersistentBodyList(moved);
}
