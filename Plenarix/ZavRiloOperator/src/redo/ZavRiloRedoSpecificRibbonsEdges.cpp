// Where the ribbons that were taken off belong on the edited body.

#include <algorithm>
#include <functional>

#include "JudgedEdit.h"
#include "TopologicalBasic.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRedoSpecificRibbons.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynProjectPilot.h"

namespace {

using Edges = ZavListPtrZavEdge;
using Faces = ZavListPtrZavFace;
using Utilities = ZavRiloShapeUtilities;

// With the other pieces of the same surface.
Faces WholeSurfaces(const Faces& faces, const ZavPersistentBody& body) {
  // Without a live body, or for a face that has no cell manifold, there is nothing to widen to,
  // and the face stands for itself.
  const ZavLiveBody* live = body.GetBody()->GetLiveBody();
  Faces whole;
  for (ZavFace* face : faces)
    if (const ZavCellManifold* manifold = live ? live->GetCellManifold(face) : nullptr)
      manifold->GetFaces(whole);
    else
      whole.Append(face);
  // Each face brings in its whole manifold. Two faces from one surface of three pieces append six
  // entries, and three are left after this.
  whole.RemoveDuplicates();
  return whole;
}

// What became of faces. Ribbons that came off and are back have their names from the body that still had them all, if
// there is one.
Faces FollowFaces(const Faces& faces, ZavPersistentBody& from, ZavPersistentBody& to, ZavPersistentBody* initial) {
  // The direct way wins: the detour over the initial body is tried only when no face of the list
  // has an image. An empty result means that neither way led anywhere, or that there was no
  // initial body to go through.
  Faces now, before;
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, &from, &to, now);
  if (!now.IsEmpty() || !initial) return now;
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, &from, initial, before);
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(before, initial, &to, now);
  return now;
}

// One face at a time, because FollowFaces decides on the detour for its whole list. A face with a
// direct image would otherwise keep the others from being looked up through the initial body.
Faces FollowEach(const Faces& faces, ZavPersistentBody& from, ZavPersistentBody& to, ZavPersistentBody& initial) {
  Faces now;
  for (ZavFace* face : faces) now.AppendIfAbsent(FollowFaces({face}, from, to, &initial));
  return now;
}

// The edges that stand where an edge of another body stood: the sharp ones between what became of its two sides.
void MapEdgeToBody(ZavEdge* edge, ZavPersistentBody& from, ZavPersistentBody& to, Edges& images,
                   ZavPersistentBody* initial = nullptr) {
  Faces sides, all;
  from.GetBody()->GetBnddFaces(edge, sides);
  Edges between, within;
  for (ZavFace* side : sides) {
    const Faces now = WholeSurfaces(FollowFaces(WholeSurfaces({side}, from), from, to, initial), to);
    Utilities::GetInternalEdges(now, within);
    all.AppendIfAbsent(now);
  }
  // If one side has become a1 and a2 and the other b, the sharp edges among all three may include
  // the one between a1 and a2. That one lies within a side, so it is subtracted, and a1-b and a2-b
  // remain. When a side has no image, only edges within the other side are left, and they all drop
  // out.
  Utilities::GetInternalSharpEdges(all, to.GetBody(), between);
  images.AppendIfAbsent(between.Difference(within));
}

Edges MapEdgesToBody(const Edges& edges, ZavPersistentBody& from, ZavPersistentBody& to,
                     ZavPersistentBody* initial = nullptr) {
  // Two edges between the same pair of surfaces lead to the same images, and MapEdgeToBody appends
  // only what is absent, so the result has no duplicates from that.
  Edges images;
  for (ZavEdge* edge : edges) MapEdgeToBody(edge, from, to, images, initial);
  return images;
}

// --- From both supports -----------------------------------------------------------------------------------------

// A ribbon that ran along the whole border between its sides does so again; others stay with the edges that they had.
Edges GetEdgesToFilletFromBothSupports(const ZavRiloBoneFollower& follower, ZavPersistentBody& bared,
                                       ZavPersistentBody& body, ZavPersistentBody& initial) {
  ZavPersistentCellInfra& infra = *follower.GetPersistentInfra();
  Edges before, now;
  infra.GetListOfPersistentEdgesRepresentation(follower.GetEdgesToFillet(), &bared, before);
  if (before.IsEmpty()) return {};
  // Mapping from the bared body to itself does not give the edges back unchanged: it yields all
  // sharp edges between the whole surfaces at their sides. With three such edges and a ribbon on
  // all three, the sets agree and the border is followed by its sides. With a ribbon on two of
  // them, the tracked edges decide.
  const Edges border = MapEdgesToBody(before, bared, bared);
  if (border.IsSameSet(before)) return MapEdgesToBody(before, bared, body, &initial);
  infra.GetListOfPersistentEdgesRepresentation(follower.GetEdgesToFillet(), &body, now);
  // The border as a whole replaces the tracked edges only as a last resort: when none of them is
  // left, the ribbon lay within the border, and the fillet is constant. In every other case the
  // tracked edges are returned, even if there are none.
  const bool isPartOfBorder = before.Difference(border).IsEmpty();
  const ZavBoneFillet* bone = follower.GetBoneManifold()->GetAsBoneFillet();
  return now.IsEmpty() && isPartOfBorder && ZavRiloFilletUtilities::IsFilletBoneConstant(bone)
             ? MapEdgesToBody(before, bared, body)
             : now;
}

// A closed run has no free ends. A single edge does not count as a loop here even if it closes on
// itself, and neither does an empty list.
bool IsLoop(const Edges& edges) {
  ZavListPtrZavVertex ends;
  Utilities::GetExtremities(edges, ends);
  return edges.Size() > 1 && ends.IsEmpty();
}

std::vector<Edges> GroupsOf(const Edges& edges) {
  std::vector<Edges> groups;
  Utilities::GetGroupsOfConnexEdges(edges, groups);
  return groups;
}

// The first group that holds one of the edges; null when none does.
const Edges* FindGroup(const std::vector<Edges>& groups, const Edges& edges) {
  // The order of the edges decides before the order of the groups. The result points into
  // `groups`, so the vector must outlive it and stay unchanged while it is used.
  for (ZavEdge* edge : edges)
    for (const Edges& group : groups)
      if (group.Contains(edge)) return &group;
  return nullptr;
}

// --- On other ground ----------------------------------------------------------------------------------------------

// A step that has passed a hole or a stud, or gone back from it, has taken its mouth or foot to other ground: the walls
// have a single new border there, for the one that has gone as a whole. `mayBeOpen`: also for a ribbon along a part.
Edges GetEdgesOnOtherGround(const Edges& before, ZavPersistentBody& bared, ZavPersistentBody& body,
                            ZavPersistentBody& initial, bool mayBeOpen) {
  const bool isLoop = IsLoop(before);
  if (before.IsEmpty() || (!isLoop && !mayBeOpen)) return {};
  const auto isGone = [&](ZavEdge* edge) { return MapEdgesToBody({edge}, bared, body, &initial).IsEmpty(); };
  Faces sides, all;
  // Lists count from one, so this is the first edge. Its sides are the only candidates for the
  // ground, while `all` gathers the faces beside every edge of the ribbon, from which the walls
  // are taken.
  bared.GetBody()->GetBnddFaces(before[1], sides);
  for (ZavEdge* edge : before) bared.GetBody()->GetBnddFaces(edge, all);
  for (ZavFace* ground : sides) {
    const auto up = JudgedEdit::DirectionOf(ground, *bared.GetBody());
    Edges around, borders, lost, fresh;
    Utilities::GetSharpBorders({ground}, bared.GetBody(), around);
    const std::vector<Edges> loops = GroupsOf(around);
    const Edges* loop = FindGroup(loops, before);
    // A candidate is passed over if it has no direction, if the ribbon is not on its sharp border,
    // or if a single edge of that border loop still has an image. The loop must be gone as a
    // whole.
    if (!up || !loop || !std::all_of(loop->begin(), loop->end(), isGone)) continue;
    const Faces walls = WholeSurfaces(all.Difference({ground}), bared), now = FollowEach(walls, bared, body, initial);
    Utilities::GetSharpBorders(walls, bared.GetBody(), borders);
    for (ZavEdge* edge : borders)
      if (isGone(edge)) lost.Append(edge);
    // The list is used again for the edited body. Borders left from the bared body would be looked
    // up in the wrong body below and could pass for new ones.
    borders.RemoveAll();
    Utilities::GetSharpBorders(now, body.GetBody(), borders);
    for (ZavEdge* edge : borders)
      if (MapEdgesToBody({edge}, body, bared, &initial).IsEmpty()) fresh.Append(edge);
    // Apart from the walls, exactly one face must lie beside the edge, and it must point the way
    // the old ground did. For unit vectors a product above 0.999 allows a deviation of about 2.6
    // degrees.
    const auto isOnLikeGround = [&](ZavEdge* edge) {
      constexpr double SameWay = 0.999;
      Faces beside;
      body.GetBody()->GetBnddFaces(edge, beside);
      beside.Remove(now);
      const auto there = beside.Size() == 1 ? JudgedEdit::DirectionOf(beside[1], *body.GetBody()) : std::nullopt;
      return there && there->Dot(*up) > SameWay;
    };
    // The walls must have lost just the edges of the ribbon; if another border went too, the new
    // one could belong to that. Requiring a single group also rules out an empty `fresh`, for
    // which the test of the ground would hold trivially.
    if (lost.IsSameSet(before) && GroupsOf(fresh).size() == 1 && IsLoop(fresh) == isLoop &&
        std::all_of(fresh.begin(), fresh.end(), isOnLikeGround))
      return fresh;
  }
  return {};
}

// --- From the picked faces --------------------------------------------------------------------------------------

int CountEdgeChains(const ZavBody* body, Edges edges) {
  int count = 0;
  while (!edges.IsEmpty()) {
    // The chain starts with its seed, so each round removes at least one edge and the loop ends
    // even if nothing is propagated. If four of six edges join up and two stay by themselves, the
    // count is 3. The list is taken by value because it is used up.
    Edges chain{edges[1]};
    Utilities::PropagateEdge({edges[1]}, body, chain);
    edges.Remove(chain);
    ++count;
  }
  return count;
}

// An edit may give a picked face borders that it did not have. They get the ribbon that ran around the face before.
class BordersOfPickedFaces {
 public:
  // `isLikeThis` tells whether an edge of the bared body belongs to a ribbon that the edit wants to be like this one;
  // empty when new borders need not continue such ribbons.
  BordersOfPickedFaces(ZavRiloBoneFollower& follower, ZavPersistentBody& bared, ZavPersistentBody& body,
                       bool foundFromBothSupports, std::function<bool(ZavEdge*)> isLikeThis)
      : _IsLikeThis(std::move(isLikeThis)),
        _Follower(follower),
        _Infra(*follower.GetPersistentInfra()),
        _Bared(bared),
        _Body(body),
        _Found(foundFromBothSupports) {
    follower.GetSelectedPersistentFaces(_Picked);
    ZavRiloBoneUtilities::GetSupports(follower.GetBoneManifold(), _Supports[0], _Supports[1]);
  }

  // The fields gather what is found and are not cleared, so every search needs its own object.
  // CollectBorders must come first, since the later steps read the borders it sorts into old and
  // new. CompareWithEachFace must come before Accept, which reads its two flags.
  Edges Find() {
    Edges around;
    Utilities::GetBorders(FacesIn(_Body, _Picked), around);
    // Nothing to do if each border has an origin in the bared body. This also holds when the
    // picked faces have no borders left at all.
    if (std::all_of(around.begin(), around.end(), [&](ZavEdge* edge) { return WasThere(edge); })) return {};
    CollectBorders();
    Edges accepted, before, aroundPicked;
    Utilities::GetSharpBorders(FacesIn(_Bared, _PickedSupports), _Bared.GetBody(), before);
    Utilities::GetSharpBorders(FacesIn(_Bared, _Picked), _Bared.GetBody(), aroundPicked);
    std::vector<Edges> groupsBefore = GroupsOf(before.Intersection(aroundPicked));
    const std::vector<Edges> borders = GroupsOf(_Borders);
    // `lost` points into `groupsBefore`, so the loop is copied before the vector is replaced. With
    // that one group left, Accept takes it as the predecessor of a new border that touches no old
    // one.
    if (const Edges* lost = FindLostLoop(groupsBefore))
      groupsBefore = {Edges(*lost)};
    else if (AreBothLoops())
      _New.RemoveAll();
    if (_New.IsEmpty()) return {};
    if (_Found) CompareWithEachFace();
    for (const Edges& group : GroupsOf(_New)) accepted.AppendIfAbsent(Accept(group, groupsBefore, borders));
    return accepted;
  }

 private:
  Faces FacesIn(ZavPersistentBody& body, const ZavListPtrZavPersistentFace& faces) const {
    Faces found;
    _Infra.GetListOfPersistentFacesRepresentationByModificationAndCreation(faces, &body, found);
    return found;
  }
  Edges SharpBordersIn(ZavPersistentBody& body, const ZavListPtrZavPersistentFace& faces) const {
    Edges borders;
    Utilities::GetSharpBorders(FacesIn(body, faces), body.GetBody(), borders);
    return borders;
  }
  // The supports are live manifolds and the picks persistent faces, so the faces of a support are
  // turned into their persistent identities before the two are intersected. Empty when nothing was
  // picked on that side.
  ZavListPtrZavPersistentFace PickedFacesOf(const ZavListPtrZavCellManifold& support) const {
    Faces faces;
    ZavListPtrZavPersistentFace identities;
    for (const ZavCellManifold* manifold : support) manifold->GetFaces(faces);
    _Infra.GetListOfPersistentFacesInContainer(faces, _Follower.GetInitialPersistentBodyWithContextualFeature(),
                                               identities);
    return identities.Intersection(_Picked);
  }

  bool WasThere(ZavEdge* edge) const {
    ZavListPtrZavCell origins;
    _Infra.GetCellImages(edge, &_Body, &_Bared, origins);
    return !origins.IsEmpty();
  }

  void CollectBorders() {
    const ZavListPtrZavPersistentFace picked[] = {PickedFacesOf(_Supports[0]), PickedFacesOf(_Supports[1])};
    const bool both = !picked[0].IsEmpty() && !picked[1].IsEmpty();
    const Edges around = SharpBordersIn(_Body, _Picked);
    for (const ZavListPtrZavPersistentFace& support : picked) {
      if (support.IsEmpty()) continue;
      _PickedSupports.AppendIfAbsent(support);
      const Edges borders = SharpBordersIn(_Body, support);
      if (_Found && FacesIn(_Body, support).Size() > 1) _Pieces = support;
      // Chains are compared here only for a ribbon that was not found from both supports and has
      // picked faces on one side. Two chains before and two now set the flag; three now do not.
      // Without any chain now, the flag stays as it is.
      if (!_Found && !both)
        if (const int now = CountEdgeChains(_Body.GetBody(), borders))
          _AsManyChains |= now == CountEdgeChains(_Bared.GetBody(), SharpBordersIn(_Bared, support));
      // An edge between two picked faces borders each support taken alone but not the picked faces
      // together, so it is left out.
      _Borders.AppendIfAbsent(borders.Intersection(around));
    }
    for (ZavEdge* edge : _Borders) {
      Edges origin;
      // An edge without an origin of its own is still old if a sharp edge ran between the same
      // surfaces in the bared body. It is new only when both ways fail.
      if (!WasThere(edge)) MapEdgeToBody(edge, _Body, _Bared, origin);
      (WasThere(edge) || !origin.IsEmpty() ? _Old : _New).Append(edge);
    }
  }

  // Of the ribbon, where a single new one has taken its place, as around the end of a sleeve that has got past a
  // groove.
  const Edges* FindLostLoop(const std::vector<Edges>& before) const {
    const std::vector<Edges> fresh = GroupsOf(_New);
    if (fresh.size() != 1 || !IsLoop(fresh[0])) return nullptr;
    // These are the old places of the borders that survived. A loop that shares an edge with them
    // is still there, so only one without any, and with an edge of this ribbon, can be the lost
    // one.
    Edges there;
    for (ZavEdge* edge : _Old) MapEdgeToBody(edge, _Body, _Bared, there);
    const auto isLost = [&](const Edges& loop) {
      return IsLoop(loop) && loop.Intersection(there).IsEmpty() &&
             std::any_of(loop.begin(), loop.end(), [&](ZavEdge* edge) { return IsEdgeOfFollower(edge); });
    };
    const auto lost = std::find_if(before.begin(), before.end(), isLost);
    return lost == before.end() ? nullptr : &*lost;
  }

  // A new loop beside an old one is the rim of something else.
  bool AreBothLoops() const {
    const std::vector<Edges> fresh = GroupsOf(_New), old = GroupsOf(_Old);
    // This applies only beside exactly one old group that is a loop. When the result is true, Find
    // drops all new borders. A lost loop is looked for first and takes precedence.
    if (fresh.empty() || old.size() != 1 || fresh[0].Size() < 2 || !IsLoop(old[0])) return false;
    bool loop = IsLoop(fresh[0]);
    if (loop && fresh.size() > 1) {
      ZavHoxOutput::GetOut() << "PIV_LiveFillet_MoreThanOneConnectedGroupsDetected\n";
      for (size_t i = 1; i < fresh.size(); ++i)
        if (fresh[i].Size() > 1) loop = IsLoop(fresh[i]);
    }
    return loop;
  }

  // Where a support was there in pieces before, each of them must look like the whole.
  void CompareWithEachFace() {
    const Faces now = FacesIn(_Body, _Pieces), before = FacesIn(_Bared, _Pieces);
    // Every face that stood for the support in the bared body must still be there, next to at
    // least one more. If `_Pieces` is empty, there are no faces and nothing changes.
    if (_AsManyChains || now.Size() < 2 || !before.Difference(now).IsEmpty()) return;
    _Precise = true;
    std::vector<int> counts;
    for (ZavFace* face : now) {
      Edges borders;
      Utilities::GetSharpBorders({face}, _Body.GetBody(), borders);
      counts.push_back(CountEdgeChains(_Body.GetBody(), borders));
    }
    // Two faces with one chain each match a support that had one chain before. Counts of one and
    // two do not match, nor does a support that had no chain.
    const bool equal = std::all_of(counts.begin(), counts.end(), [&](int count) { return count == counts[0]; });
    const int chainsBefore = CountEdgeChains(_Bared.GetBody(), SharpBordersIn(_Bared, _Pieces));
    _AsManyChains = equal && chainsBefore != 0 && counts.back() == chainsBefore;
  }

  Edges Accept(const Edges& group, const std::vector<Edges>& groupsBefore, const std::vector<Edges>& borders) const {
    const Edges* border = FindGroup(borders, group);
    if (!border) return {};
    // It may lead from one old border to another: from a rim with the ribbon to one without.
    const Edges* before = nullptr;
    bool own = true;
    const auto isOwn = [&](const Edges& edges) {
      return std::any_of(edges.begin(), edges.end(), [&](ZavEdge* edge) { return IsEdgeOfFollower(edge); });
    };
    // The old edges connected with the group lead back to the borders it continues. If it joins a
    // rim with this ribbon to a rim without it, `own` becomes false for good and the group is
    // refused.
    for (ZavEdge* edge : border->Difference(_New)) {
      Edges origin;
      MapEdgeToBody(edge, _Body, _Bared, origin);
      const Edges* found = FindGroup(groupsBefore, origin);
      if (found && found != before) before = found, own &= isOwn(*found);
    }
    if (!before && groupsBefore.size() == 1) before = &groupsBefore[0], own = isOwn(*before);
    if (before) {
      // With a comparison at hand and nothing found from both supports, the neighbouring ribbons
      // decide. Otherwise the ribbon needs its full scar or an equal number of chains, and the
      // sides of the new edges are checked unless the faces were already compared one by one.
      if (_IsLikeThis && !_Found) return own && ContinuesLikeRibbons(group, *border, *before) ? group : Edges();
      if (!own || (!_Follower.HasFullScar() && !_AsManyChains)) return {};
      return _Precise || AreNewEdgesToBeFilleted(group) ? group : Edges();
    }
    // No earlier border is known from here on. A ribbon with both supports gets nothing; one with
    // a support missing gets the tracked edges of the group, or the whole group if none is
    // tracked.
    if (!_Supports[0].IsEmpty() && !_Supports[1].IsEmpty()) return {};
    Edges tracked;
    _Infra.GetListOfPersistentEdgesRepresentation(_Follower.GetEdgesToFillet(), &_Body, tracked);
    return tracked.IsEmpty() ? group : group.Intersection(tracked);
  }

  bool ContinuesLikeRibbons(const Edges& group, const Edges& border, const Edges& before) const {
    Edges next, origins;
    Utilities::GetAdjacentEdges(ZavListPtrZavCell(group), _Body.GetBody(), next);
    for (ZavEdge* edge : next.Intersection(border)) MapEdgeToBody(edge, _Body, _Bared, origins);
    // If no neighbour of the group leads back to the bared body, the whole earlier border is
    // judged in its place.
    if (origins.IsEmpty()) origins = before;
    return std::all_of(origins.begin(), origins.end(), _IsLikeThis);
  }

  // The edge must be one of the bared body, since its identity is looked up there.
  bool IsEdgeOfFollower(ZavEdge* edge) const {
    ZavListPtrZavPersistentEdge identity;
    _Infra.GetListOfPersistentEdgesInContainer({edge}, &_Bared, identity);
    return Utilities::HaveCommonElements(identity, _Follower.GetEdgesToFillet());
  }

  // Edges with a face that the edit brought in were never meant.
  bool AreNewEdgesToBeFilleted(const Edges& edges) const {
    // One side without an image in the bared body refuses the whole list. Edges that do not have
    // exactly two sides are not judged.
    for (const ZavEdge* edge : edges) {
      Faces sides;
      _Body.GetBody()->GetBnddFaces(edge, sides);
      if (sides.Size() != 2) continue;
      for (ZavFace* side : sides) {
        Faces before;
        ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({side}, &_Body, &_Bared, before);
        if (!before.IsEmpty()) continue;
        ZavHoxOutput::GetOut() << "PIV_CellFollower_NewEdgesNotToBeFilleted\n";
        return false;
      }
    }
    return true;
  }

  const std::function<bool(ZavEdge*)> _IsLikeThis;
  ZavRiloBoneFollower& _Follower;
  ZavPersistentCellInfra& _Infra;
  ZavPersistentBody &_Bared, &_Body;
  const bool _Found;  // from both supports already
  ZavListPtrZavPersistentFace _Picked, _PickedSupports, _Pieces;
  ZavListPtrZavCellManifold _Supports[2];
  Edges _Borders, _New, _Old;  // of the picked faces that the ribbon stood on
  // Both are read by Accept: the first can stand in for a full scar, the second makes the check of
  // the new edges' sides unnecessary.
  bool _AsManyChains = false, _Precise = false;
};

// A stud that has got past the side of its plate hangs over there: its foot is an outer edge then, which had no ribbon.
void RemoveTurnedOver(Edges& edges, ZavRiloBoneFollower& follower, ZavPersistentBody& bared,
                      const ZavPersistentBody& body) {
  Edges before;
  bared.GetInfra()->GetListOfPersistentEdgesRepresentation(follower.GetEdgesToFillet(), &bared, before);
  if (edges.Size() < 2 || before.IsEmpty()) return;
  const auto convexityOf = [](const ZavEdge* edge, const ZavPersistentBody& in) {
    return TopologicalBasic::GetGlobalSharpness(edge, in.GetBody()).GetConvexity();
  };
  // The first old edge speaks for the whole ribbon. If its convexity is zero, there is no opposite
  // and nothing is removed.
  const short own = convexityOf(before[1], bared);
  Edges turned;
  for (ZavEdge* edge : edges)
    if (own != 0 && convexityOf(edge, body) == -own) turned.Append(edge);
  // If one of four edges has turned, three remain. If all four have, the list stays as it is, so
  // this step never empties it.
  if (turned.Size() < edges.Size()) edges.Remove(turned);
}

// The centre of the common bounding box, not of mass. The list must not be empty, because its
// first cell starts the box.
ZavMathPoint MiddleOf(const ZavListPtrZavCell& cells) {
  ZavMathBox box = cells[1]->GetBoundingBox();
  for (const ZavCell* cell : cells) box.AddInside(cell->GetBoundingBox());
  return box.GetBoxCenter();
}

}  // namespace

// Several ribbons may claim the same borders, as around a floor that has got beyond the walls of all of them. Then each
// has what lies nearest to its old place, if there is something for everybody.
void ZavRiloRedoSpecificRibbons::ShareBorders(RibbonPlaces& places) {
  for (size_t first = 0; first < places.size(); ++first) {
    // A copy, because the edges of the claimants are overwritten below while the comparison and
    // the pieces still refer to the old claim.
    const Edges claimed = places[first].edges;
    std::vector<RibbonPlace*> claimants;
    for (RibbonPlace& place : places)
      if (place.edges.Size() > 1 && place.edges.IsSameSet(claimed)) claimants.push_back(&place);
    const std::vector<Edges> pieces = GroupsOf(claimed);
    if (claimants.size() < 2 || pieces.size() < claimants.size()) continue;
    std::vector<Edges> shares(claimants.size());
    for (const Edges& piece : pieces) {
      const ZavMathPoint middle = MiddleOf(ZavListPtrZavCell(piece));
      const auto distanceTo = [&](const RibbonPlace* claimant) {
        Faces ribbon;
        claimant->follower->GetBoneManifold()->GetFaces(ribbon);
        return MiddleOf(ZavListPtrZavCell(ribbon)).SquareDistanceTo(middle);
      };
      // Each connected piece goes to one claimant, measured from the faces of its old ribbon; at
      // equal distance the earlier claimant gets it.
      const auto nearest =
          std::min_element(claimants.begin(), claimants.end(),
                           [&](const auto* one, const auto* other) { return distanceTo(one) < distanceTo(other); });
      shares[nearest - claimants.begin()].Append(piece);
    }
    // Of three pieces, two may go to one ribbon and one to another. If all three are nearest to
    // the same ribbon, the other would get nothing, so both keep the full claim.
    if (std::any_of(shares.begin(), shares.end(), [](const Edges& share) { return share.IsEmpty(); })) continue;
    for (size_t i = 0; i < shares.size(); ++i) claimants[i]->edges = shares[i];
  }
}

// Edges of ribbons that other stages will build.
Edges ZavRiloRedoSpecificRibbons::GetEdgesOfOthers(ZavPersistentBody& body) const {
  Followers all;
  GetLiveInfra().GetAllFollowerList(GetNumOperatorId(), all);
  Edges edges;
  for (ZavRiloContextualFeatureFollower* each : all.Difference(GetContextualFollowers()))
    if (const ZavRiloBoneFollower* other = each->GetAsBoneFollower())
      GetLiveInfra().GetListOfPersistentEdgesRepresentation(other->GetEdgesToFillet(), &body, edges);
  return edges;
}

bool ZavRiloRedoSpecificRibbons::IsEdgeOfCompatibleFollower(ZavEdge* edge, ZavPersistentBody& container,
                                                            const ZavDeclarativeManifold* ribbon) const {
  ZavListPtrZavPersistentEdge identity;
  GetLiveInfra().GetListOfPersistentEdgesInContainer({edge}, &container, identity);
  // The first follower that has the edge decides, by its target values. An edge that belongs to
  // none of them is not compatible.
  for (ZavRiloContextualFeatureFollower* each : GetContextualFollowers())
    if (Utilities::HaveCommonElements(identity, each->GetAsBoneFollower()->GetEdgesToFillet()))
      return HaveSameTargetValues(ribbon, each->GetAsBoneFollower()->GetBoneManifold());
  return false;
}

Edges ZavRiloRedoSpecificRibbons::GetEdgesToFilletFromSingleSupport(ZavRiloBoneFollower& follower,
                                                                    ZavPersistentBody& bared, ZavPersistentBody& body,
                                                                    bool foundFromBothSupports) const {
  // From the given level on this stays empty, and Accept then goes by scar and chains instead of
  // by neighbouring ribbons. The lambda holds references to the arguments and is used only during
  // this call.
  std::function<bool(ZavEdge*)> isLikeThis;
  if (GetHoxLevel(GetSoftwareConfiguration(), "PreciseSharpEdgesToFillet") < ZavHoxVersionLevel_RiloShapeLevelM)
    isLikeThis = [&](ZavEdge* edge) { return IsEdgeOfCompatibleFollower(edge, bared, follower.GetBoneManifold()); };
  return BordersOfPickedFaces(follower, bared, body, foundFromBothSupports, isLikeThis).Find();
}

ZavListPtrZavEdge ZavRiloRedoSpecificRibbons::GetEdgesToFillet(ZavRiloBoneFollower& follower, ZavPersistentBody& body,
                                                               const Edges& ofOthers) const {
  ZavPersistentBody* bared = follower.GetInitialPersistentBodyWithoutContextualFeature();
  if (!bared || !bared->GetBody()) ZAV_THROW(InvalidInternalData);
  if (GetFYNProjectLevel(77) != 0) {  // the edges are taken for what became of them, where anything did
    Edges tracked;
    GetLiveInfra().GetListOfPersistentEdgesRepresentationByModificationAndCreation(follower.GetEdgesToFillet(), &body,
                                                                                   tracked);
    if (!tracked.IsEmpty()) return tracked;
  }
  ZavPersistentBody& initial = GetInitialBodyWithAllFeatures();
  Edges edges = GetEdgesToFilletFromBothSupports(follower, *bared, body, initial), free;
  Utilities::GetFreeBorderEdges(edges, body.GetBody(), free);
  // This comes before the search from the picked faces, which is told whether any edges were
  // found; free borders alone must not count as found.
  edges.Remove(free);
  edges.AppendIfAbsent(
      GetEdgesToFilletFromSingleSupport(follower, *bared, body, !edges.IsEmpty()).Difference(ofOthers));
  if (!edges.IsEmpty()) return edges;
  Edges before;
  Faces beside, picked;
  ZavListPtrZavPersistentFace selected;
  follower.GetSelectedPersistentFaces(selected);
  GetLiveInfra().GetListOfPersistentEdgesRepresentation(follower.GetEdgesToFillet(), bared, before);
  GetLiveInfra().GetListOfPersistentFacesRepresentation(selected, bared, picked);
  for (ZavEdge* edge : before) bared->GetBody()->GetBnddFaces(edge, beside);
  // A ribbon along only a part may move to other ground only if none of the faces beside its old
  // edges was picked.
  return GetEdgesOnOtherGround(before, *bared, body, initial, beside.Intersection(picked).IsEmpty())
      .Difference(ofOthers);
}

ZavRiloRedoSpecificRibbons::RibbonPlaces ZavRiloRedoSpecificRibbons::GetEdgesToFillet(
    ZavPersistentBody& body, const BoneFollowers& followers) const {
  RibbonPlaces places;
  const Edges ofOthers = GetEdgesOfOthers(body);
  for (ZavRiloBoneFollower* follower : followers)
    places.push_back({follower, GetEdgesToFillet(*follower, body, ofOthers)});

  Faces kept;
  GetLiveInfra().GetListOfPersistentFacesRepresentation(GetPersistentFacesToKeep(), &body, kept);
  Edges around;
  Utilities::GetEdgesFromFaces(kept, around);
  for (RibbonPlace& place : places) {
    place.edges.Remove(around);
    // The loop runs over a copy because it removes edges from the list itself.
    for (ZavEdge* edge : Edges(place.edges))
      if (WasSharp(edge, body)) place.edges.Remove(edge);
    RemoveTurnedOver(place.edges, *place.follower, *place.follower->GetInitialPersistentBodyWithoutContextualFeature(),
                     body);
  }

  // An edge that one ribbon has alone is not taken by a longer one.
  Edges alone;
  // Collected after all removals, since only then is it clear which ribbon has a single edge. If
  // one has e1 and another e1, e2 and e3, the second keeps e2 and e3. Sharing comes last because
  // it looks for claims that are still identical.
  for (const RibbonPlace& place : places)
    if (place.edges.Size() == 1) alone.Append(place.edges);
  for (RibbonPlace& place : places)
    if (place.edges.Size() > 1) place.edges.Remove(alone);
  ShareBorders(places);
  return places;
}
