/*
 * Rebuilds ribbons on the edges that followers point to, and pairs the new faces and edges with
 * those of the initial body so that they get their names back. All ribbons are tried together
 * first; if that fails, touching groups and then single ribbons are tried, each on the body that
 * the last success left. The journal carries what was created from the build to the pairing.
 * Followers must be told their new faces in between, because the pairing reads them from there.
 * Edges that could not be rounded gather in _LostCells for a warning.
 */
#include "ZavRiloRedoSpecificRibbons.h"

#include <algorithm>
#include <unordered_map>

#include "TraceNumbers.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeOperator.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynFaceUtil.h"
#include "ZavfynJournalUtil.h"
#include "ZavfynLiveContext.h"
#include "ZavfynTrace.h"

static constexpr int TraceNumber = TraceNumbers::RedoFeature;

// Null while ribbons come back as they were, so RemoveCorners then asks for the radius without
// wanted values.
const ZavJexSpecInfra* ZavRiloRedoSpecificRibbons::GetWantedValues() const {
  return _AsTheyWere ? nullptr : GetLiveInfra().GetSpecInfra();
}

bool ZavRiloRedoSpecificRibbons::IsInterruptedAt(int checkpoint) const {
  return GetPersistentContext()->IsInterrupted(false, checkpoint, "ZavRiloRedoSpecificRibbons");
}

// Returns 1 for a missing body or a follower that is no bone follower. A build that fails still
// returns 0 with a null result body, so the return code alone does not tell whether there are
// ribbons. Without followers the input body itself is the result.
int ZavRiloRedoSpecificRibbons::RunPersistentOperator() {
  ZavPersistentBody* body = GetInputPersistentBody();
  if (!body) return 1;
  FYNTraceLevelN(TraceNumber, 1, TagsOf("Input", *body));
  BoneFollowers followers;
  for (ZavRiloContextualFeatureFollower* each : GetContextualFollowers()) {
    ZavRiloBoneFollower* follower = each->GetAsBoneFollower();
    if (!follower) return 1;
    followers.push_back(follower);
  }
  ZavPersistentBody* result = followers.empty() ? body : ComputeRibbons(*body, followers);
  if (result)
    FYNTraceLevelN(TraceNumber, 1, TagsOf("Result", *result));
  else
    FYNTraceLevelN(TraceNumber, 1, "Result KO");
  SetPersistentResultBody(result);
  return 0;
}

ZavPersistentBody* ZavRiloRedoSpecificRibbons::ComputeRibbons(ZavPersistentBody& body, const BoneFollowers& followers) {
  RibbonPlaces places = GetEdgesToFillet(body, followers), ordered;
  if (IsInterruptedAt(7001001)) return nullptr;
  // A follower without edges on this body has nothing to build, and GetGroupsThatTouch later reads
  // the first edge of each place. If no place is left, the body goes back unchanged, which is not
  // a failure.
  std::erase_if(places, [](const RibbonPlace& place) { return place.edges.IsEmpty(); });
  if (places.empty()) return &body;
  OrderEdgesToFillet(body, places, ordered);
  if (IsInterruptedAt(7001002)) return nullptr;

  ZavHoxJournalList journal(GetSoftwareConfiguration());
  ZavPersistentBody* result = BuildRibbons(ordered, body, journal);
  ZavRiloInfra& infra = GetLiveInfra();
  // Comes before the null check, so that the warning is given both when some ribbons are lost and
  // when all are.
  if (!_LostCells.IsEmpty()) infra.SetLastWarning("TopOpInWarningRedoFeatureLost_WNG_8807", _LostCells);
  if (!result) return nullptr;
  SetRedoResult(result);
  try {
    if (ZavPersistentBody* rematched = RematchPersistentResult(result, journal)) return rematched;
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    // Ribbons without their old names are better than none.
  }
  return result;
}

// Ribbons that touch are built together.
static std::vector<std::vector<size_t>> GetGroupsThatTouch(const std::vector<ZavListPtrZavEdge>& ribbons) {
  ZavListPtrZavEdge all;
  for (const ZavListPtrZavEdge& ribbon : ribbons) all.AppendIfAbsent(ribbon);
  std::vector<ZavListPtrZavEdge> connected;
  ZavRiloShapeUtilities::GetGroupsOfConnexEdges(all, connected);
  std::vector<std::vector<size_t>> groups;
  for (const ZavListPtrZavEdge& edges : connected) {
    groups.emplace_back();
    // The first edge alone decides the group, which relies on the edges of one ribbon hanging
    // together.
    for (size_t i = 0; i < ribbons.size(); ++i)
      if (edges.Contains(ribbons[i][1])) groups.back().push_back(i);
  }
  return groups;
}

// All in one go where that works; else group by group, and one by one where a group refuses. So a ribbon that cannot be
// built does not take the others with it.
ZavPersistentBody* ZavRiloRedoSpecificRibbons::BuildRibbons(const RibbonPlaces& places, ZavPersistentBody& body,
                                                            ZavHoxJournalList& journal) {
  if (ZavPersistentBody* result = TryRibbons(places, body, journal)) return result;
  const auto loseAll = [&]() -> ZavPersistentBody* {
    for (const RibbonPlace& place : places) _LostCells.AppendIfAbsent(place.edges);
    return nullptr;
  };
  if (_AsTheyWere) return loseAll();  // the right order needs no such help
  // Has to run before any smaller try, because each call of TryRibbons empties _RefusedCells. Only
  // followers whose own edges were refused are asked here, with false; further down, true is
  // passed once a ribbon has failed by itself.
  for (const RibbonPlace& place : places)
    if (_EndsAll && !ZavListPtrZavCell(place.edges).Intersection(_RefusedCells).IsEmpty() &&
        _EndsAll(*place.follower, false))
      return loseAll();
  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentBody* current = &body;
  // The places hold edges of the starting body, while current moves on with each success. Their
  // persistent edges lead to what stands for them on current, and an empty list means that nothing
  // of the ribbon's edges is left there.
  const auto follow = [&](size_t i) {
    RibbonPlace place{places[i].follower, {}};
    ZavListPtrZavPersistentEdge identities;
    infra.GetListOfPersistentEdgesInContainer(places[i].edges, &body, identities);
    infra.GetListOfPersistentEdgesRepresentation(identities, current, place.edges);
    return place;
  };
  const auto build = [&](const std::vector<size_t>& some) {
    RibbonPlaces now;
    for (const size_t i : some)
      if (const RibbonPlace place = follow(i); !place.edges.IsEmpty()) now.push_back(place);
    if (now.empty()) return true;  // others have run over them
    // Each step gets a journal of its own that is dropped afterwards. The caller's journal is
    // filled at the end, in one go from the starting body to the last one, so it does not mention
    // bodies in between.
    ZavHoxJournalList step(GetSoftwareConfiguration());
    ZavPersistentBody* next = TryRibbons(now, *current, step);
    if (next) current = next;
    return next != nullptr;
  };
  std::vector<ZavListPtrZavEdge> edges;
  for (const RibbonPlace& place : places) edges.push_back(place.edges);
  std::vector<size_t> refused;
  for (const std::vector<size_t>& group : GetGroupsThatTouch(edges)) {
    // A group that holds all the places has already failed at the top, so it goes straight to
    // single ribbons. Of 3 places in one group, 3 < 3 is false and each is tried alone. A group of
    // 1 among 3 is tried here once, and the size check below keeps it from being tried again.
    if (group.size() < places.size() && build(group)) continue;
    for (const size_t i : group) {
      if (group.size() > 1 && build({i})) continue;
      if (_EndsAll && _EndsAll(*places[i].follower, true)) return loseAll();
      refused.push_back(i);
    }
  }
  // A refused ribbon is reported only if it has at least as many edges now as at the start. If it
  // had 4 and 2 are left, a later ribbon has taken part of its place and no warning is given for
  // it.
  for (const size_t i : refused)  // later ones may have run over them
    if (follow(i).edges.Size() >= places[i].edges.Size()) _LostCells.AppendIfAbsent(places[i].edges);
  if (current == &body) return nullptr;
  infra.FillHoxJournal(current, &journal, {&body});
  return current;
}

static double AreaOf(const ZavListPtrZavFace& faces) {
  double area = 0;
  for (const ZavFace* face : faces) area += face->GetArea();
  return area;
}

// Whether a ribbon has used up the wall that parted it from another round, and a part of that: there is room for one.
static bool TakesFromOthersOverAWall(const ZavListPtrZavEdge& edges, ZavPersistentBody& body,
                                     ZavPersistentBody& result) {
  constexpr double Least = 1e-4;  // of its area
  ZavListPtrZavFace walls, beside;
  for (const ZavEdge* edge : edges) body.GetBody()->GetBnddFaces(edge, walls);
  const auto imagesOf = [&](ZavFace* face) {
    ZavListPtrZavFace images;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, &body, &result, images);
    return images;
  };
  // Walks a copy, because faces are taken out of walls on the way.
  for (ZavFace* wall : ZavListPtrZavFace(walls))
    if (!imagesOf(wall).IsEmpty()) walls.Remove(wall);
  if (walls.IsEmpty()) return false;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(walls, body.GetBody(), beside);
  ZavListPtrZavVertex ends;
  for (const ZavEdge* edge : edges) ends.Append(edge->GetStartVertex()), ends.Append(edge->GetEndVertex());
  return std::any_of(beside.begin(), beside.end(), [&](ZavFace* round) {
    ZavListPtrZavVertex corners;
    ZavRiloShapeUtilities::GetVerticesFromFace(round, corners);
    return !round->GetSurface()->IsPlane() && corners.Intersection(ends).IsEmpty() &&
           AreaOf(imagesOf(round)) < (1 - Least) * round->GetArea();
  });
}

// Null when they are refused, or leave a body that nobody can describe.
ZavPersistentBody* ZavRiloRedoSpecificRibbons::TryRibbons(const RibbonPlaces& places, ZavPersistentBody& body,
                                                          ZavHoxJournalList& journal) {
  ZavRiloInfra& infra = GetLiveInfra();
  // Emptied first, so that whatever is found here after a refusal comes from this try and not from
  // an earlier one.
  _RefusedCells.RemoveAll();
  try {
    if (WouldRunOverSharpEdges(places, body)) return nullptr;
    if (ZavPersistentBody* result = CreateSpecificRibbon(places, body, journal)) {
      // The pairing of names later starts from the faces that are given to the followers here, so
      // this has to happen for each successful step and not just for the last body.
      ComputeFilletedPFacesForFollower(journal, *result, body, places);
      if (!_AsTheyWere && std::ranges::any_of(places, [&](const RibbonPlace& place) {
            return TakesFromOthersOverAWall(place.edges, body, *result);
          }))
        return journal.RemoveAll(), nullptr;
      // Manifolds are made only where the body before is live and the new one is not yet. In
      // BuildRibbons this result can be the body on which the next step builds.
      if (infra.IsPersistentBodyAlreadyLive(&body) && !infra.IsPersistentBodyAlreadyLive(result))
        infra.CreateManifolds(result, nullptr, GetPersistentContext(), ZavRiloInfra::Bodies{&body});
      return result;
    }
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
  }
  // An emptied journal lets the caller go on with it after a refusal, without entries for a body
  // that was thrown away.
  journal.RemoveAll();
  return nullptr;
}

ZavPersistentBody* ZavRiloRedoSpecificRibbons::RunLiveOperator(ZavRiloShapeOperator& op, ZavPersistentBody& body,
                                                               ZavHoxJournalList& journal) {
  ZavRiloInfra& infra = GetLiveInfra();
  // The earlier error is copied before the run, since a failing run can replace it. On failure the
  // cells of the new error move to _RefusedCells and the earlier error is put back, so a refusal
  // that is made good later leaves no error behind.
  std::unique_ptr<ZavError> error = infra.GetLastError() ? infra.GetLastError()->Clone() : nullptr;
  const ZavListPtrZavCell cells = infra.GetLastErrorCells();
  ZavPersistentBody* result = nullptr;
  if (infra.RunSameInfraOperator(&op, result, GetPersistentContext()) != 0 || !result) {
    _RefusedCells = infra.GetLastErrorCells();
    infra.SetLastError(std::move(error), cells);  // they may yet be built one by one
    return nullptr;
  }
  infra.FillHoxJournal(result, &journal, {&body});
  return result;
}

// --- Which faces stand for the ribbons --------------------------------------------------------------------------

template <class Kind>
static ZavListPtr<Kind> GetCreated(Kind* (ZavCell::*as)(), const ZavHoxJournalList& journal,
                                   const ZavPersistentBody& result) {
  // The conversion comes in as a member pointer, so the same code gathers faces or edges. Cells of
  // another kind convert to null and are skipped, as are those that the result does not contain.
  ZavListPtrZavCell cells;
  ZavListPtr<Kind> created;
  ZavfynJournalUtil::ResultCellListFromCreation(&journal, -1, cells);
  for (ZavCell* cell : cells)
    if (Kind* each = (cell->*as)(); each && result.Contains(each)) created.AppendIfAbsent(each);
  return created;
}

// Ribbons that find less room than they had run on into edges that others have made smooth. Those that were sharp while
// the ribbons were there shall be so again.
bool ZavRiloRedoSpecificRibbons::WouldRunOverSharpEdges(const RibbonPlaces& places, ZavPersistentBody& body) const {
  // Edges of all places are taken away together, so a chain that runs from one place into another
  // is no obstacle. With places {e1} and {e2} and a chain e1, e2, e3, only e3 is tested. One such
  // edge that was erased, was sharp, or is new and sharp refuses the whole attempt.
  ZavListPtrZavEdge own, beyond;
  for (const RibbonPlace& place : places) {
    own.AppendIfAbsent(place.edges);
    ZavRiloShapeUtilities::PropagateEdge(place.edges, body.GetBody(), beyond);
  }
  const ZavListPtrZavEdge others = beyond.Difference(own);
  return !others.Intersection(GetErasedEdges(body)).IsEmpty() ||
         std::any_of(others.begin(), others.end(),
                     [&](ZavEdge* edge) { return WasSharp(edge, body) || IsNewAndSharp(edge, body); });
}

// Where the ribbons were that shall not return.
ZavListPtrZavEdge ZavRiloRedoSpecificRibbons::GetErasedEdges(ZavPersistentBody& body) const {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavListPtrZavEdge edges;
  ZavRiloInfra::Followers erased;
  // When ribbons come back as they were, the list stays empty and erased ribbons do not stop the
  // build.
  if (!_AsTheyWere) infra.GetErasedRibbons(GetNumOperatorId(), erased);
  for (ZavRiloContextualFeatureFollower* each : erased)
    infra.GetListOfPersistentEdgesRepresentation(each->GetAsBoneFollower()->GetEdgesToFillet(), &body, edges);
  return edges;
}

// Beside the ribbons, before they came off.
bool ZavRiloRedoSpecificRibbons::WasSharp(ZavEdge* edge, ZavPersistentBody& body) const {
  constexpr int Sharp = 1;
  ZavPersistentBody& initial = GetInitialBodyWithAllFeatures();
  ZavListPtrZavCell before;
  GetLiveInfra().GetCellImages(edge, &body, &initial, before);
  // One sharp edge among the images is enough. An edge that comes from a face, or that has no
  // image in the initial body, gives false and is left to IsNewAndSharp.
  return std::any_of(before.begin(), before.end(), [&](ZavCell* each) {
    return each->GetAsEdge() && ZavRiloShapeUtilities::GetEdgeContinuity(each->GetAsEdge(), initial.GetBody()) == Sharp;
  });
}

// Also the cone by which chamfers turn in a round corner.
static bool IsAlongRibbon(ZavFace* face, const ZavLiveBody& live) {
  const auto isRibbon = [&](const ZavFace* each) {
    return ZavRiloBoneUtilities::IsRibbon(live.GetDeclarativeManifold(each));
  };
  // A cone that is no ribbon itself still counts if a ribbon joins it smoothly; any other face is
  // judged by its own manifold alone.
  if (isRibbon(face) || face->GetSurface()->GetCanonicalType() != ZavTypeId_Cone) return isRibbon(face);
  ZavListPtrZavFace smooth;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, live.GetBody(), smooth);
  return std::any_of(smooth.begin(), smooth.end(), isRibbon);
}

// Whether these faces belong to the two sides of one ribbon: it may lie between them now although they were apart.
static bool AreOnBothSidesOf(const ZavDeclarativeManifold& ribbon, const ZavListPtrZavFace& one,
                             const ZavListPtrZavFace& other) {
  ZavListPtrZavCellManifold sides[2];
  ZavRiloBoneUtilities::GetSupports(&ribbon, sides[0], sides[1]);
  const ZavListPtrZavFace first = ZavfynFaceUtil::FacesOf(sides[0]), second = ZavfynFaceUtil::FacesOf(sides[1]);
  const auto lieOn = [](const ZavListPtrZavFace& side, const ZavListPtrZavFace& faces) {
    return !side.Intersection(faces).IsEmpty();
  };
  // Tried both ways round, because the order of the ribbon's two supports need not be that of the
  // two face lists.
  return (lieOn(first, one) && lieOn(second, other)) || (lieOn(first, other) && lieOn(second, one));
}

// Between faces that were apart before, with no ribbons from one to the other: it is nobody's to round.
bool ZavRiloRedoSpecificRibbons::IsNewAndSharp(const ZavEdge* edge, ZavPersistentBody& body) const {
  constexpr int Sharp = 1;
  ZavPersistentBody& initial = GetInitialBodyWithAllFeatures();
  const ZavLiveBody* live = initial.GetBody()->GetLiveBody();
  ZavListPtrZavFace sides;
  body.GetBody()->GetBnddFaces(edge, sides);
  // The test compares exactly two sides, so an edge with one face or with more than two is never
  // called new. The same goes for an initial body that is not live, as its ribbons could not be
  // told.
  if (!live || sides.Size() != 2 || ZavRiloShapeUtilities::GetEdgeContinuity(edge, body.GetBody()) != Sharp)
    return false;
  ZavListPtrZavFace were[2], ribbons[2];  // the two sides, and what lies beside them
  // The lists count from 1 and the arrays from 0. Turn 0 takes sides[1] with sides[2] as the
  // other, and turn 1 takes sides[2] with sides[1] as the other.
  for (int side : {0, 1}) {
    ZavListPtrZavFace beside, &before = were[side];
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({sides[side + 1]}, &body, &initial, before);
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(before), initial.GetBody(), beside);
    ZavListPtrZavFace others;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({sides[2 - side]}, &body, &initial, others);
    // A side without an image in the initial body gives nothing to compare, and sides that were
    // neighbours there already had an edge between them.
    if (before.IsEmpty() || !beside.Intersection(others).IsEmpty()) return false;
    for (ZavFace* face : beside)
      if (IsAlongRibbon(face, *live)) ribbons[side].Append(face);
  }
  // The supports decide here: a single ribbon that rests on both sides parted them before, so the
  // edge between them now is that ribbon's place.
  for (ZavFace* face : ribbons[0])
    if (const ZavDeclarativeManifold* ribbon = live->GetDeclarativeManifold(face);
        ZavRiloBoneUtilities::IsRibbon(ribbon) && AreOnBothSidesOf(*ribbon, were[0], were[1]))
      return false;
  // Several ribbons may also have led from one side to the other. The first side's ribbons are
  // added to what connects to them, so that a ribbon face beside both sides is found as well. If
  // either side had no ribbon beside it, nothing can be in common and the edge counts as new.
  ZavListPtrZavFace further;
  ZavRiloShapeUtilities::GetConnectedFaces(ribbons[0], initial.GetBody(), further);
  further.AppendIfAbsent(ribbons[0]);
  return further.Intersection(ribbons[1]).IsEmpty();
}

void ZavRiloRedoSpecificRibbons::ComputeFilletedPFacesForFollower(const ZavHoxJournalList& journal,
                                                                  ZavPersistentBody& result, ZavPersistentBody& body,
                                                                  const RibbonPlaces& ordered) const {
  ZavRiloInfra& infra = GetLiveInfra();
  // Each new face grew out of edges of the body before.
  std::vector<std::pair<ZavFace*, ZavListPtrZavCell>> grown;
  // Goes from each created face through its persistent parents back to cells of the body before
  // the build. These origins are what the chains of edges are compared with below.
  for (ZavFace* face : GetCreated(&ZavCell::GetAsFace, journal, result)) {
    ZavListPtrZavPersistentCell identity, parents;
    ZavListPtrZavCell origins;
    std::vector<int> infos;
    infra.GetListOfPersistentCellsInContainer({face}, &result, identity);
    for (const ZavPersistentCell* each : identity)
      infra.GetParentPersistentCellsInContainers(each, {&body}, parents, infos);
    infra.GetListOfPersistentCellsRepresentation(parents, &body, origins);
    grown.emplace_back(face, origins);
  }
  // At first, only those on a ribbon's own edges were its own, not those further along the chain.
  const bool ownsChain =
      GetHoxLevel(GetSoftwareConfiguration(), "MatchFollowersAndBones") >= ZavHoxVersionLevel_RiloShapeLevelC;
  std::unordered_map<ZavRiloBoneFollower*, ZavListPtrZavFace> facesOf;
  for (const RibbonPlace& place : ordered) {
    ZavListPtrZavEdge chain = place.edges;
    // With automatic propagation a ribbon runs on along smooth edges that its follower does not
    // name, and faces grown there belong to it too.
    if (ownsChain && !place.follower->IsPropagationManual())
      ZavRiloShapeUtilities::PropagateEdge(place.edges, body.GetBody(), chain);
    // A face that grew out of two chains is given to both followers; Rematch sorts out later which
    // old face it stands for.
    for (const auto& [face, origins] : grown)
      if (ZavRiloShapeUtilities::HaveCommonElements<ZavCell>(origins, chain))
        facesOf[place.follower].AppendIfAbsent(face);
  }
  for (const RibbonPlace& place : ordered) {  // each follower once, in their order
    // Taking the entry out of the map means that a follower with several places is written at its
    // first one, with the faces of all of them. A follower without new faces keeps the list it
    // had.
    const auto own = facesOf.extract(place.follower);
    if (!own) continue;
    ZavListPtrZavPersistentFace identities = place.follower->GetFilletedPFaces();
    infra.GetListOfPersistentFacesInContainer(own.mapped(), &result, identities);
    place.follower->SetFilletedPFaces(identities);
  }
}

// --- Names ------------------------------------------------------------------------------------------------------

namespace {

// Pairs rebuilt cells with those that they replace in the initial body.
class Rematch {
 public:
  // Keeps references only, so the bodies must outlive it. Expect comes first, then MatchFaces, and
  // MatchEdges last, as it finds edges through the faces paired by then. The journal may be
  // emptied between rounds, because the pairs themselves are kept in _OldOf and _Taken.
  Rematch(ZavRiloInfra& infra, ZavPersistentBody& initial, ZavPersistentBody& result)
      : _Infra(infra), _Initial(initial), _Result(result) {}

  // The new faces stand for old ones; where an old one may be in pieces now, for the same one as others.
  void Expect(const ZavListPtrZavFace& olds, const ZavListPtrZavFace& news, bool pieces) {
    // A face that is already paired is not queued again, so an earlier round has the last word.
    // One that is queued twice before matching keeps its first pair, and MatchFaces drops the
    // other entry.
    for (ZavFace* face : news)
      if (!_OldOf.contains(face)) _Open.push_back({face, olds, pieces, nullptr, -1});
  }

  // Each new face is the old one that has most neighbours in common with it. Those that are told apart best come first,
  // because they tell more about their neighbours.
  void MatchFaces() {
    // Scores are worked out anew in each round, because every pair tells more about the faces
    // around it. With scores 4, 3 and 4, the two with 4 are paired if they want different old
    // faces, and the 3 waits. The loop ends because each round takes out at least one entry: those
    // without a candidate, and the first one with the highest score.
    while (!_Open.empty()) {
      int most = -1;
      for (Rebuilt& each : _Open) FindOld(each), most = std::max(most, each.common);
      std::erase_if(_Open, [&](const Rebuilt& each) {
        if (!each.old || _OldOf.contains(each.face)) return true;
        // If another face took the same old one earlier in this round, this one waits and is
        // scored again. Once the highest score is 0, the remaining candidates are pieces of old
        // faces that are taken already, and sharing is allowed.
        if (each.common < most || (most > 0 && _Taken.Contains(each.old))) return false;
        _OldOf[each.face] = each.old;
        _Taken.AppendIfAbsent(each.old);
        journal.ReportModification(each.old, each.face);
        return true;
      });
    }
  }

  // Edges between the same two faces as before; of several, as between the halves of a round rim, the nearest one.
  void MatchEdges(const ZavListPtrZavEdge& edges) {
    for (ZavEdge* edge : edges) {
      ZavListPtrZavFace sides, oldSides;
      _Result.GetBody()->GetBnddFaces(edge, sides);
      for (ZavFace* side : sides) oldSides.AppendIfAbsent(GetOld(side));
      // Both sides may be pieces of one old face, which gives 1, or a side may have several old
      // images, which gives more than 2. In neither case is there one pair of old faces to look
      // between.
      if (oldSides.Size() != 2) continue;
      ZavListPtrZavEdge between;
      ZavRiloShapeUtilities::GetCommonBoundingEdges({oldSides[1]}, {oldSides[2]}, between);
      const ZavMathPoint middle = edge->GetMiddlePoint();
      ZavEdge* nearest = nullptr;
      for (ZavEdge* old : between)
        if (!_Taken.Contains(old) && (!nearest || old->GetMiddlePoint().SquareDistanceTo(middle) <
                                                      nearest->GetMiddlePoint().SquareDistanceTo(middle)))
          nearest = old;
      // An old edge is used once. Of two halves of a rim, the first takes the nearer old edge and
      // the second gets the one that is left.
      if (nearest && _Taken.AppendIfAbsent(nearest)) journal.ReportModification(nearest, edge);
    }
  }

  ZavHoxJournalList journal;

 private:
  struct Rebuilt {
    ZavFace* face;
    ZavListPtrZavFace olds;
    bool pieces;
    ZavFace* old;
    int common;  // 0 where the old one stands for another face already
  };
  void FindOld(Rebuilt& rebuilt) {
    rebuilt.old = nullptr, rebuilt.common = -1;
    // Depends on the pairs found so far, so it is fetched anew in each call. The neighbours of old
    // faces do not change during matching and are kept in _OldNeighbours.
    const ZavListPtrZavFace around = OldNeighboursOf(rebuilt.face);
    for (ZavFace* old : rebuilt.olds) {
      const bool taken = _Taken.Contains(old);
      if (taken && !rebuilt.pieces) continue;
      const auto [known, isNew] = _OldNeighbours.try_emplace(old);
      if (isNew) known->second = NeighboursOf(old, _Initial);
      // The 1 lets a free old face without common neighbours still win over a taken one, which
      // scores 0. Where 3 of the old neighbours agree, the score is 4.
      const int common = taken ? 0 : 1 + known->second.Intersection(around).Size();
      // Without pieces a score of 1 means no common neighbour at all, and such a face is better
      // left without a pair.
      if (!rebuilt.pieces && common < 2) continue;  // it lies elsewhere
      // Ties go to the nearer face. The score starts at -1, below any real one, so the first
      // candidate is set before a tie can read rebuilt.old.
      if (common < rebuilt.common || (common == rebuilt.common && !IsNearer(*rebuilt.face, *old, *rebuilt.old)))
        continue;
      rebuilt.old = old, rebuilt.common = common;
    }
  }
  bool IsNearer(const ZavFace& face, const ZavFace& a, const ZavFace& b) {
    return MiddleOf(face).SquareDistanceTo(MiddleOf(a)) < MiddleOf(face).SquareDistanceTo(MiddleOf(b));
  }
  const ZavMathPoint& MiddleOf(const ZavFace& face) {
    const auto found = _Middles.find(&face);
    // Elements of an unordered_map stay where they are when others are added, so IsNearer can hold
    // two of these references in one expression.
    return found != _Middles.end() ? found->second : _Middles.emplace(&face, face.GetInnerPoint()).first->second;
  }

  ZavListPtrZavFace GetOld(ZavFace* face) const {
    // Pairs made here come first, because the result body does not carry them until the journal
    // has been applied. Other faces are looked up through their persistent identity.
    if (const auto found = _OldOf.find(face); found != _OldOf.end()) return {found->second};
    ZavListPtrZavFace old;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, &_Result, &_Initial, old);
    return old;
  }
  static ZavListPtrZavFace NeighboursOf(ZavFace* face, const ZavPersistentBody& body) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(face, body.GetBody(), around);
    return around;
  }
  ZavListPtrZavFace OldNeighboursOf(ZavFace* face) const {
    ZavListPtrZavFace olds;
    for (ZavFace* next : NeighboursOf(face, _Result)) olds.AppendIfAbsent(GetOld(next));
    return olds;
  }

  ZavRiloInfra& _Infra;
  ZavPersistentBody &_Initial, &_Result;
  std::vector<Rebuilt> _Open;
  std::unordered_map<const ZavFace*, ZavFace*> _OldOf;
  std::unordered_map<const ZavFace*, ZavListPtrZavFace> _OldNeighbours;
  std::unordered_map<const ZavFace*, ZavMathPoint> _Middles;
  ZavListPtrZavCell _Taken;
};

}  // namespace

// Patches that grew out of a fillet's edge where others met it: the ball did not roll along them.
void ZavRiloRedoSpecificRibbons::RemoveCorners(const ZavRiloBoneFollower& follower, ZavListPtrZavFace& faces) const {
  const ZavBoneFillet* fillet = follower.GetBoneManifold()->GetAsBoneFillet();
  // Only a constant fillet has one radius to test against; for chamfers and other fillets the list
  // stays as it is.
  if (!fillet || !fillet->IsConstant()) return;
  const double radius = ZavRiloFilletUtilities::GetTargetRadius(fillet, GetNumOperatorId(), GetWantedValues());
  ZavListPtrZavFace rolled;
  for (ZavFace* face : faces)
    if (face->GetSurface()->GetCanonicalType() != 0 || ZavRiloFilletUtilities::IsRolled(*face, radius))
      rolled.Append(face);
  // If no face passes the test, the list is left alone, so that the follower does not end up
  // without faces.
  if (!rolled.IsEmpty()) faces = rolled;
}

// What lay beside ribbons and has no image yet. The corners of walls are paired anew.
ZavListPtrZavFace ZavRiloRedoSpecificRibbons::GetLostCorners(const ZavListPtrZavFace& ribbons) const {
  ZavPersistentBody& initial = GetInitialBodyWithAllFeatures();
  const auto walls = ZavDRepNavigator(initial.GetBody()->GetLiveBody()).GetCellManifoldOffsetNavigators();
  ZavListPtrZavFace beside, lost;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbons), initial.GetBody(), beside);
  for (ZavFace* face : beside) {
    // Faces in the offset group of a wall are skipped here, even when they have no image in the
    // result.
    if (std::ranges::any_of(walls, [&](const auto& wall) { return wall->BelongsToOffsetGroup(face); })) continue;
    ZavListPtrZavFace now;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, &initial, GetRedoResult(), now);
    if (now.IsEmpty()) lost.Append(face);
  }
  return lost;
}

void ZavRiloRedoSpecificRibbons::RematchFollowedManifolds(const ZavHoxJournalList& journal) {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentBody &initial = GetInitialBodyWithAllFeatures(), &result = *GetRedoResult();
  Rematch rematch(infra, initial, result);
  // At first every created face counts as a corner, and each follower takes its own ones out.
  // Pairing then goes from sure to unsure: ribbons with the old faces of their follower, patches
  // with the joints they come from, and last whatever is left on both sides.
  ZavListPtrZavFace created = GetCreated(&ZavCell::GetAsFace, journal, result), corners = created, rest;
  for (ZavRiloContextualFeatureFollower* each : GetContextualFollowers()) {
    ZavListPtrZavDeclarativeManifold features;
    ZavListPtrZavFace olds, own, news;
    each->GetAsBoneFollower()->GetDeclarativeManifoldsInInputBody(features);
    for (const ZavDeclarativeManifold* feature : features) feature->GetFaces(own);
    // A follower's old faces lie in the body it started from, which may be later than the initial
    // one, so they are carried over before they are compared.
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(
        own, each->GetInitialPersistentBodyWithContextualFeature(), &initial, olds);
    infra.GetListOfPersistentFacesRepresentation(each->GetAsBoneFollower()->GetFilletedPFaces(), &result, news);
    // Patches that are taken out here stay in corners, as only what is left in news is removed
    // from there. They get their turn with the joints.
    RemoveCorners(*each->GetAsBoneFollower(), news);
    rematch.Expect(olds, news, true);
    rest.AppendIfAbsent(olds);
    corners.Remove(news);
  }
  const auto apply = [&] {
    // The journal is emptied after each use, so that the second call reports only pairs made since
    // the first.
    RematchInInitialBody(&result, rematch.journal);
    rematch.journal.RemoveAll();
  };
  rematch.MatchFaces();
  apply();
  // What no ribbon can call its own fills the corners between them.
  ZavListPtrZavDeclarativeManifold patches;
  ZavRiloShapeUtilities::GetDeclManifolds(corners, result.GetBody()->GetLiveBody(), patches);
  for (const ZavDeclarativeManifold* patch : patches) {
    ZavListPtrZavJointFillet joints;
    ZavListPtrZavFace olds, news;
    GetJointsOfResultJoint(*patch, joints);
    for (const ZavJointFillet* joint : joints) joint->GetFaces(olds);
    patch->GetFaces(news);
    // A patch may also hold faces that a follower has claimed, so only those still in corners are
    // offered.
    rematch.Expect(olds, news.Intersection(corners), true);
  }
  rematch.MatchFaces();
  // Some are patches of another kind now, as where one of three equal rounds has got another radius.
  rest.AppendIfAbsent(GetLostCorners(rest));
  // The joints' pairs have not been applied yet, so their old faces can turn up among the lost
  // ones. They do no harm to the pairs, because without pieces FindOld skips an old face that is
  // taken.
  rematch.Expect(rest, corners, false);
  rematch.MatchFaces();
  // Beside the ends of ribbons there are new ones between others, too.
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetEdgesFromFaces(created, edges);
  // Edges can also be created between two faces that are not new themselves, and those are not
  // found through the created faces.
  edges.AppendIfAbsent(GetCreated(&ZavCell::GetAsEdge, journal, result));
  rematch.MatchEdges(edges);
  apply();
}
