// What lies between the old and the new places of the faces: added, taken away, or sorted out with all others.

#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Iterator.hxx>
#include <numbers>
#include <ranges>

#include "Cells.h"
#include "CompoundKernel.h"
#include "EditEffort.h"
#include "FarSpaceKernel.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "Reintersection.h"
#include "SelfIntersectionKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"
#include "SurfaceReachKernel.h"
#include "SweepCheckKernel.h"
#include "SweptPrismsKernel.h"
#include "VainWork.h"
#include "ZavRefusals.h"

inline namespace kernel {

static int SolidsIn(const TopoDS_Shape& shape) {
  return CellsIn(shape, TopAbs_SOLID).Extent();
}

// Whether the region is still there, as a solid beside the rest: where a solid touches itself, the kernel may divide it
// without taking anything away.
static bool IsOnlyCutOff(const TopoDS_Shape& before, const TopoDS_Shape& after, const TopoDS_Shape& region) {
  if (SolidsIn(after) <= SolidsIn(before)) return false;
  const double change = MeasureVolume(after).amount - MeasureVolume(before).amount;
  return std::abs(change) < 0.01 * MeasureVolume(region).amount;
}

bool Reintersection::FallsApart(const KernelResult& result) const {
  return !rules.mayFallApart && SolidsIn(result.shape) > SolidsIn(_Solid);
}

// Faces and edges that changed went on with the space that was added or taken away: `next` tells where they are in
// that.
void Reintersection::NoteWhereTheyWent(KernelResult& result, const TopTools_DataMapOfShapeShape& next) const {
  const TopTools_IndexedMapOfShape cells = CellsIn(result.shape);
  const BRepTools_History combined = *result.history;
  for (TopTools_DataMapOfShapeShape::Iterator it(next); it.More(); it.Next()) {
    const bool changed = it.Key().ShapeType() == TopAbs_EDGE || changes.Of(changes.graph.FindFace(it.Key()));
    if (!changed || cells.Contains(it.Key()) || it.Value().IsNull()) continue;
    for (const TopoDS_Shape& image : ImagesOf(std::vector{it.Value()}, combined))
      if (cells.Contains(image)) result.history->AddModified(it.Key(), image);
  }
}

// The solid with the space that faces have swept over.
std::optional<KernelResult> Reintersection::WithSpace(const TopoDS_Shape& solid, const SweptSpace& space) const {
  // The walls that the space goes on with may end where the solid does, and booleans lose what lies beyond.
  KernelResult result = WithSurfacesThatReach(CompoundOf({solid, space.region}), solid);
  TopoDS_Iterator part(result.shape);
  const TopoDS_Shape body = part.Value();
  part.Next();
  result.shape = part.Value();
  const bool isLarger = space.kind == BooleanKind::Union && SideOf(changes) > 0;  // a boss that moves covers holes
  if (isLarger) result.Then(WithMouthsOpen(result.shape, solid, &changes));
  result.Then(Boolean(space.kind, body, result.shape));
  if (!TopExp_Explorer(result.shape, TopAbs_SOLID).More()) {
    // The kernel may also lose solids; they can only have gone when the space holds as much.
    if (MeasureVolume(space.region).amount < 0.999 * MeasureVolume(solid).amount) return {};
    throw Hopeless(ZavRefusal::NothingIsLeft);
  }
  if (IsOnlyCutOff(solid, result.shape, space.region)) return {};
  return result;
}

// What the change took away beyond a gap comes back. Nothing when no sound solid is left then.
std::optional<KernelResult> Reintersection::WithoutFarSpace(const KernelResult& result,
                                                            const TopoDS_Shape& swept) const {
  const std::optional<SweptPrism> nearby = SpaceNearby(changes, _Solid, result, swept);
  if (!nearby) return result;
  std::optional<KernelResult> rest = WithSpace(_Solid, nearby->space);
  if (rest) NoteWhereTheyWent(*rest, nearby->next);
  const bool isGood = rest && !FallsApart(*rest) && IsPlausible(*rest) && !IntersectsItself(rest->shape, _Solid);
  return isGood ? rest : std::nullopt;
}

// Whether a flat face is still where it was: the space that it was to sweep over had no end, unlike that of others.
bool Reintersection::LeavesFacesBehind(const KernelResult& result) const {
  const TopTools_IndexedMapOfShape cells = CellsIn(result.shape, TopAbs_FACE);
  return std::ranges::any_of(changes.All(), [&](const auto& each) {
    const TopoDS_Face& face = changes.graph.Face(each.first);
    if (!each.second.motion || !IsFlat(face) || !cells.Contains(face)) return false;
    const gp_Pln plane = PlaneNear(face);
    return plane.Distance(plane.Location().Transformed(*each.second.motion)) > LengthTolerance;
  });
}

// The solid with what faces have swept over, when it can be meant.
std::optional<KernelResult> Reintersection::Judged(const KernelResult& result, const TopoDS_Shape& swept) const {
  if (!ChangeIsSound(_Solid, result.shape) || LeavesFacesBehind(result)) return {};
  if (IsPlausible(result))
    if (auto nearby = WithoutFarSpace(result, swept); nearby && !FallsApart(*nearby)) return nearby;
  if (FallsApart(result)) throw Hopeless(ZavRefusal::FallsIntoPieces);
  return {};
}

// Where material is only taken away, what opens into a flat face on its way need not be cut: engraved letters have
// walls that take longer than all else. Leaves them out, where they stay, and tells which faces came in the place of
// others.
static Handle(BRepTools_History) LeaveHollowsOut(FaceChanges& changes, const Reshaping& work, FacesOfTwo& exchanged) {
  const Handle(BRepTools_History) history = new BRepTools_History;
  const auto isIn = [](const std::set<int>& faces, const FaceGraph::Link& link) {
    return faces.contains(link.first) && faces.contains(link.second);
  };
  const auto wallsOf = [&](int face, const TopoDS_Shape& mouth) {
    std::set<int> walls;
    for (const TopoDS_Shape& edge : EachPart(mouth)) {
      const int link = changes.graph.FindLink(edge), wall = changes.graph.Across(link, face);
      if (wall < 0 || changes.Of(wall) || work.crossed.contains(wall)) return std::set<int>();
      if (KindOfEdge(changes.graph, link) == EdgeKind::Concave) return std::set<int>();  // a boss stands there
      walls.insert(wall);
    }
    const auto stays = [&](int wall, int link) {
      const FaceGraph::Link& border = changes.Link(link);
      return border.first == face || border.second == face || isIn(walls, border) || !work.Next().IsBound(border.edge);
    };
    for (const int wall : walls)
      for (const int link : changes.graph.LinksOf(wall))
        if (!stays(wall, link)) return std::set<int>();
    return walls;
  };
  TopTools_MapOfShape left;
  const auto exchange = [&](std::vector<TopoDS_Face>& faces, const TopoDS_Shape& face, const TopoDS_Face& filled) {
    for (TopoDS_Face& each : faces)
      if (each.IsSame(face)) each = TopoDS::Face(filled.Oriented(each.Orientation()));
  };
  for (const auto& [face, change] : changes.All()) {
    const TopoDS_Face& old = changes.graph.Face(face);
    const TopoDS_Shape* const next = work.Next().Seek(old);
    if (!change.motion || !IsFlat(old) || !next || next->IsNull() || old.NbChildren() < 2) continue;
    const TopoDS_Wire outline = BRepTools::OuterWire(old);
    TopoDS_Face filled[] = {TopoDS::Face(old.EmptyCopied()), TopoDS::Face(next->EmptyCopied())};
    TopoDS_Iterator after(*next);
    bool hasHollow = false;
    for (TopoDS_Iterator mouth(old); mouth.More() && after.More(); mouth.Next(), after.Next()) {
      const std::set<int> walls = mouth.Value().IsSame(outline) ? std::set<int>() : wallsOf(face, mouth.Value());
      for (const int wall : walls) {
        left.Add(changes.graph.Face(wall));
        if (const TopoDS_Shape* shorter = work.Next().Seek(changes.graph.Face(wall))) left.Add(*shorter);
      }
      hasHollow = hasHollow || !walls.empty();
      if (!walls.empty()) continue;
      BRep_Builder().Add(filled[0], mouth.Value()), BRep_Builder().Add(filled[1], after.Value());
    }
    if (!hasHollow) continue;
    exchange(exchanged.gone, old, filled[0]), exchange(exchanged.come, *next, filled[1]);
    history->AddModified(*next, filled[1]);
  }
  for (std::vector<TopoDS_Face>* faces : {&exchanged.gone, &exchanged.come})
    std::erase_if(*faces, [&](const TopoDS_Face& face) { return left.Contains(face); });
  return history;
}

// Adds and takes away what lies between the old and the new places of the faces: far quicker than sorting out all of
// them, but only good for faces that hang together as before.
std::optional<KernelResult> Reintersection::WithCells() {
  std::vector<TopoDS_Face> crossed;
  for (int face : _Work.crossed) crossed.push_back(TopoDS::Face(_Work.Next().Find(changes.graph.Face(face))));
  const int side = SideOf(changes);  // what stands out where a face has passed a floor is none
  FacesOfTwo exchanged = _Work.Exchanged();
  KernelResult result{_Solid};
  if (side < 0) result.history = LeaveHollowsOut(changes, _Work, exchanged);
  const SpaceBetween space = CellsBetween(exchanged, crossed);
  result.history->Merge(space.history);
  TopoDS_Shape swept;
  for (const SweptSpace& part : {SweptSpace{space.gained, BooleanKind::Union}, {space.lost, BooleanKind::Difference}}) {
    if (part.region.IsNull() || side == (part.kind == BooleanKind::Union ? -1 : 1)) continue;
    const auto step = WithSpace(result.shape, part);
    if (!step) return {};
    result.Then(*step);
    swept = swept.IsNull() ? part.region : CompoundOf({swept, part.region});
  }
  if (swept.IsNull()) return {};
  NoteWhereTheyWent(result, _Work.Next());
  if (!space.gained.IsNull() && !space.lost.IsNull())
    RefuseWhenGone(result);  // else it has closed a gap, or opened one
  return Judged(result, swept);
}

std::optional<KernelResult> Reintersection::Swept() {
  const auto isLost = [&](int link) { return _Work.Next().Find(changes.Link(link).edge).IsNull(); };
  if (!_Work.openings.empty() || !_Work.crossed.empty() || !_Work.LostCorners().empty() ||
      std::ranges::any_of(_Gone, isLost))
    return {};
  try {
    const std::optional<KernelResult> result = WithCells();
    return result && LeavesBehind(*result) ? std::nullopt : result;
  } catch (const Hopeless&) {
    throw;
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  return {};
}

std::optional<KernelResult> Reintersection::SweptInPrisms() {
  std::vector<SweptPrism> prisms;
  try {
    prisms = SweptPrisms(changes, _Solid);
    if (prisms.empty()) return {};
    KernelResult result{_Solid};
    SparePassed(prisms, _Solid);
    for (const SweptPrism& prism : prisms) {
      auto step = WithSpace(result.shape, prism.space);
      if (!step) return {};
      NoteWhereTheyWent(*step, prism.next);
      constexpr double NEARLY_ROUND = 1.99 * std::numbers::pi;  // as the wall was before
      if (!prism.seams.empty())
        step->Then(WithoutSeams(step->shape, ImagesOf(prism.seams, *step->history), NEARLY_ROUND));
      step->Then(WithoutFoldsBesideRounds(result.shape, step->shape, prism.space.kind));
      result.Then(*step);
    }
    return Judged(result, prisms.size() == 1 ? prisms[0].space.region : TopoDS_Shape());
  } catch (const Hopeless&) {
    if (prisms.size() == 1) throw;  // else the next one may mend it
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  return {};
}

// Where a hole touches a face that goes on towards it, in a corner of both, each gets a corner of its own.
bool Reintersection::TearCorners(const std::vector<TopoDS_Vertex>& lost) {
  for (const TopoDS_Vertex& vertex : lost) {
    std::optional<Opening> opening = Reopen(changes, {vertex}, {}, Parting::WhereverTheyGo);
    if (!opening) return false;
    _Work.openings.push_back(std::move(*opening));
  }
  _Work.Reshape();
  return _Work.LostCorners().empty();
}

KernelResult Reintersection::Rearranged() {
  while (true) {
    EditEffort::RefuseWhenSpent();
    try {
      if (const std::vector<TopoDS_Vertex> lost = _Work.LostCorners(); !lost.empty())
        throw KernelFailure("The faces no longer meet in one point.", {lost.begin(), lost.end()});
      RunsThroughItself();
      KernelResult result = _Work.Result();
      Rearrange(result);
      if (SideOf(changes) > 0) result.Then(WithMouthsOpen(result.shape, _Solid, &changes));
      if (auto nearby = WithoutFarSpace(result, {})) return *nearby;
      throw KernelFailure("The faces would run into others.");
    } catch (const TurnedFaces&) {
      throw;
    } catch (const EndlessCrossing&) {
      throw;
    } catch (const KernelFailure& failure) {
      if (_Work.openings.empty()) throw;
    }
    _Work.openings.clear();
    _Gone = _Work.Reshape();
  }
}

// Whether a flat face moves over the whole of one that stays in its place: nothing is left of that.
static bool SweepsOverOthers(FaceChanges& changes) {
  constexpr double Beside = 1e-3;  // of the way
  const auto isPassedBy = [&](int face, const gp_Vec& way, const gp_Pnt& point) {
    const TopoDS_Face& moved = changes.graph.Face(face);
    const gp_Pln plane = PlaneNear(moved);
    const gp_Vec normal(plane.Axis().Direction());
    const double share = gp_Vec(plane.Location(), point).Dot(normal) / way.Dot(normal);
    return share > Beside && share < 1 - Beside && LocateInFace(moved, point.Translated(way * -share)) <= 0;
  };
  for (const auto& [face, change] : changes.All()) {
    if (!change.IsShift() || !IsFlat(changes.graph.Face(face))) continue;
    const gp_Vec way(change.motion->TranslationPart());
    if (std::abs(way.Dot(PlaneNear(changes.graph.Face(face)).Axis().Direction())) < LengthTolerance) continue;
    for (int other = 0; other < changes.graph.NbFaces(); other++) {
      if (changes.Of(other)) continue;
      const TopoDS_Face& whole = changes.graph.Face(other);
      bool isPassed = isPassedBy(face, way, InnerPoint(whole));
      for (TopExp_Explorer corner(whole, TopAbs_VERTEX); isPassed && corner.More(); corner.Next())
        isPassed = isPassedBy(face, way, BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())));
      if (isPassed) return true;
    }
  }
  return false;
}

// Whether a hole leaves the face that it opens in: what is there instead would close it.
bool Reintersection::LeavesMouths() const {
  const auto isMoved = [&](int face, const TopoDS_Shape& wire) {
    for (const TopoDS_Shape& edge : EachPart(wire))
      if (!changes.Of(changes.graph.Across(changes.graph.FindLink(edge), face))) return false;
    return true;
  };
  return std::ranges::any_of(_Work.crossed, [&](int face) {
    const TopoDS_Wire outline = BRepTools::OuterWire(changes.graph.Face(face));
    for (const TopoDS_Shape& wire : EachPart(changes.graph.Face(face)))
      if (!wire.IsSame(outline) && isMoved(face, wire)) return true;
    return false;
  });
}

// A narrow face may touch a larger piece of its surface in a corner, as where a bevel ends beside a step. The least
// move makes one of both. The image of that, or nothing.
std::vector<TopoDS_Face> Reintersection::FacesThatTakeIn(int splinter, const BRepTools_History& steps) const {
  constexpr double SMALL = 0.01;
  const TopoDS_Face& own = changes.graph.Face(splinter);
  const auto takesIn = [&](int face) {
    const TopoDS_Face& whole = changes.graph.Face(face);
    return face != splinter && OnSameSurface(whole, own) && AreaOf(own) < SMALL * AreaOf(whole);
  };
  for (int link : changes.graph.LinksOf(splinter))
    for (const TopoDS_Vertex& corner : changes.EndsOf(link))
      for (int face : changes.graph.FacesAt(corner))
        if (takesIn(face)) return ImagesOf(std::vector{changes.graph.Face(face)}, steps);
  return {};
}

// As where a wall and a round lie less apart than anybody can see. A step may be as low as that is far.
static bool LeavesSlivers(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const auto isSliver = [](const TopoDS_Face& face) {
    double border = 0;
    for (const TopoDS_Edge& edge : EachEdge(face)) border += MeasureLength(edge).amount;
    return 2 * RoughAreaOf(face) < LengthTolerance / 2 * border;
  };
  const FacesOfTwo exchanged = FacesExchanged(before, after);
  return std::ranges::any_of(exchanged.come, isSliver) && std::ranges::none_of(exchanged.gone, isSliver);
}

// Whether the other side of a face that stays has come to bound the solid, too: a wall went on behind a rib there, and
// left a notch between the planes of its top and of its underside.
bool Reintersection::TurnsOver(const KernelResult& result) const {
  const FaceGraph now(result.shape);  // histories don't tell how a face lies in the solid
  const auto isTurned = [&](int face) {
    const TopoDS_Face& old = changes.graph.Face(face);
    if (changes.Of(face) || !IsFlat(old)) return false;
    const gp_Dir normal = OutwardNormal(old, gp_Pnt2d(0, 0));
    return std::ranges::any_of(ImagesOf(std::vector{old}, *result.history), [&](const TopoDS_Face& image) {
      const int at = now.FindFace(image);
      return at >= 0 && IsFlat(image) && OutwardNormal(now.Face(at), gp_Pnt2d(0, 0)).Dot(normal) < -0.5;
    });
  };
  return std::ranges::any_of(std::views::iota(0, changes.graph.NbFaces()), isTurned);
}

// Whether a face is left where it was, or a piece of a flat one, as the space between there and its new place was not
// found.
bool Reintersection::LeavesBehind(const KernelResult& result) const {
  return std::ranges::any_of(changes.All(), [&](const auto& changed) {
    const TopoDS_Face& old = changes.graph.Face(changed.first);
    const auto staysAt = [&](const gp_Pnt& point) {
      return ProjectOnSurface(old, changed.second.carry(point)).distance <= LengthTolerance;
    };
    const std::vector<TopoDS_Face> now = ImagesOf(std::vector{old}, *result.history);
    const auto isOld = [&](const TopoDS_Face& image) { return OnSameSurface(image, old); };
    if (now.empty() || std::ranges::none_of(now, isOld)) return false;
    if (std::ranges::all_of(now, isOld)) return !staysAt(InnerPoint(old));
    return IsFlat(old) && std::ranges::any_of(now, [&](const TopoDS_Face& image) {
             return isOld(image) && LocateInFace(old, InnerPoint(image)) < 0 && !staysAt(InnerPoint(image));
           });
  });
}

std::optional<KernelResult> Reintersection::RearrangedOrderly() {
  if (!rules.mayCross || SweepsOverOthers(changes)) return {};
  constexpr double Soon = 2.5;  // seconds as they are counted: most take some hundredths of one
  const EditEffort effort(Soon);
  return OrNone([&]() -> std::optional<KernelResult> {
    if (const std::vector<TopoDS_Vertex> lost = _Work.LostCorners(); !lost.empty()) {
      if (!TearCorners(lost)) return {};
      RunsThroughItself();
    }
    std::optional<KernelResult> result = WithCells();
    if (!result || TurnsOver(*result) || LeavesBehind(*result)) return {};
    int count = changes.graph.NbFaces();
    for (int face = 0; face < changes.graph.NbFaces(); face++) {
      if (!ImagesOf(std::vector{changes.graph.Face(face)}, *result->history).empty()) continue;
      const std::vector<TopoDS_Face> joined = FacesThatTakeIn(face, *result->history);
      if (joined.empty()) return {};
      for (const TopoDS_Face& image : joined) result->history->AddModified(changes.graph.Face(face), image);
      count--;
    }
    const TopTools_IndexedMapOfShape faces = CellsIn(result->shape, TopAbs_FACE);
    if (faces.Extent() < count) return {};
    if (faces.Extent() > count && (LeavesMouths() || LeavesSlivers(_Solid, result->shape))) return {};
    return result;
  });
}

void Reintersection::RefuseWhenGone(const KernelResult& result) const {
  const TopTools_IndexedMapOfShape cells = CellsIn(result.shape, TopAbs_FACE);
  std::vector<TopoDS_Shape> gone;
  for (const auto& [face, change] : changes.All()) {
    const TopoDS_Face& old = changes.graph.Face(face);
    if (cells.Contains(old) || !result.history->Modified(old).IsEmpty()) return;
    gone.push_back(old);
  }
  const bool opens = MeasureVolume(result.shape).amount < MeasureVolume(_Solid).amount;  // else a hole is just lost
  SolidLocator solid(_Solid);
  const auto leadsOutside = [&](const auto& each) {
    return LeadsOutside(solid, changes.graph.Face(each.first), each.second.carry);
  };
  if (opens && std::ranges::any_of(changes.All(), leadsOutside)) return;
  throw KernelFailure("The change leaves nothing of the face.", gone);
}

// Whether a changed face has gone over the whole of this one and beyond what ends it there: the top of a boss, the
// floor of a pocket, or more of the same surface. Walls that lead on in another way end at the changed face instead.
bool Reintersection::IsPassed(int face) {
  constexpr double Alike = 0.7;  // cosine
  if (changes.Of(face)) return false;
  const auto normalBeside = [&](int link) {
    const int other = changes.graph.Across(link, face);
    return OutwardNormal(changes.graph.Face(other), changes.OldParameter(link, other, 0.5));
  };
  const auto changesBeside = [&](int link) {
    return changes.Of(changes.Link(link).first) || changes.Of(changes.Link(link).second);
  };
  const auto leadsToChange = [&](int link) {
    return std::ranges::any_of(changes.EndsOf(link), [&](const TopoDS_Vertex& corner) {
      return std::ranges::any_of(changes.graph.LinksAt(corner), changesBeside);
    });
  };
  std::vector<gp_Dir> changed;
  std::vector<int> ends;
  bool isTurned = false;
  for (int link : changes.graph.LinksOf(face)) {
    if (changesBeside(link)) {
      if (changes.IsSmooth(link)) return false;
      changed.push_back(normalBeside(link));
    } else if (leadsToChange(link)) {
      isTurned = isTurned || std::ranges::find(_Gone, link) != _Gone.end();
    } else {
      ends.push_back(link);
    }
  }
  return isTurned && !changed.empty() && std::ranges::all_of(ends, [&](int link) {
           return OnSameSurface(changes.graph.Face(changes.graph.Across(link, face)), changes.graph.Face(face)) ||
                  normalBeside(link).Dot(changed.front()) > Alike;
         });
}

// Sorts out faces that run through each other: edges and faces vanish, new neighbours meet.
void Reintersection::Rearrange(KernelResult& result) {
  constexpr int FEW = 20;  // a second attempt on a solid of so many faces takes some hundredths of a second
  std::vector<CrossedFace> crossed;
  for (int face : _Work.crossed)
    crossed.push_back({TopoDS::Face(_Work.Next().Find(changes.graph.Face(face))), IsPassed(face)});
  try {
    KernelResult sorted;
    sorted.Then(result);
    SortOut(sorted, crossed, false);
    result = sorted;
  } catch (const EndlessCrossing&) {
    throw;
  } catch (const KernelFailure&) {
    if (changes.graph.NbFaces() > FEW) throw;
    SortOut(result, crossed, true);
  }
}

// Faces that shift inwards add nothing, and outwards take nothing away. Those that they meet on their way may do so
// when they are sorted out: the leaning side of a foot sticks out of its block, and a pin is cut. That is undone,
// unless it is as small as a changed face, which would go with it. Tells whether it did something.
bool Reintersection::KeepToItsSide(KernelResult& result) const {
  const int side = SideOf(changes);
  if (side == 0 || KeepsToSide(side, SolidChange(_Solid, result.shape))) return false;
  const bool grows = side > 0;
  const TopoDS_Shape stray = grows ? LostSpace(_Solid, result.shape) : LostSpace(result.shape, _Solid);
  const KernelResult kept = Boolean(grows ? BooleanKind::Union : BooleanKind::Difference, result.shape, stray);
  for (const auto& each : changes.All()) {
    const auto now = ImagesOf(std::vector{changes.graph.Face(each.first)}, *result.history);
    if (!now.empty() && ImagesOf(now, *kept.history).empty()) return false;
  }
  result.Then(kept);
  return true;
}

void Reintersection::SortOut(KernelResult& result, const std::vector<CrossedFace>& crossed, bool allGiveWay) const {
  std::vector<TopoDS_Face> all;
  for (const TopoDS_Face& face : EachFace(result.shape)) all.push_back(face);
  VainWork time("SortingTime", 1.5);
  try {
    result.Then(Untangle(all, crossed, _Solid, allGiveWay));
    result.Then(ToNormalForm(result.shape));
    RefuseWhenWrong(result);
    if (KeepToItsSide(result)) RefuseWhenWrong(result);  // last, as it takes whole solids
  } catch (const KernelFailure&) {
    if (EditEffort::IsSpent()) throw EndlessCrossing(ZavRefusal::CrossingHasNoEnd);
    throw;
  }
  time.Succeeds();
}

void Reintersection::RefuseWhenWrong(const KernelResult& result) const {
  if (!ChangeIsSound(_Solid, result.shape)) throw KernelFailure(ZavRefusal::NotSound);
  RefuseWhenGone(result);
  // What the faces swept over was tried before. Here a new piece is one whose link to the rest got lost.
  if (FallsApart(result)) throw KernelFailure(ZavRefusal::FallsIntoPieces);
  if (!IsPlausible(result) || ReachesAside(result) || TurnsOverAside(result))
    throw KernelFailure(ZavRefusal::OnTheWrongSide);
}

// Whether a face that stays has got into the material, though none that changes its size has passed it: the band above
// a waist gets thicker, no longer meets that, and would fill it all.
bool Reintersection::ReachesAside(const KernelResult& result) const {
  for (const auto& each : changes.All())
    if (each.second.motion || changes.OldSheetOf(each.first).Type() >= GeomAbs_BezierSurface) return false;
  const auto hasPassed = [&](const gp_Pnt& point) {
    return [&](const auto& each) {
      const Sheet::Foot foot = changes.OldSheetOf(each.first).FootOf(point, {});
      const double way = gp_Vec(foot.point, each.second.carry(foot.point)).Dot(foot.normal);
      return foot.distance > std::min(way, 0.) - LengthTolerance && foot.distance < std::max(way, 0.) + LengthTolerance;
    };
  };
  SolidLocator after(result.shape);
  for (int face = 0; face < changes.graph.NbFaces(); face++) {
    const TopoDS_Face& old = changes.graph.Face(face);
    if (changes.Of(face)) continue;
    const gp_Pnt inside = InnerPoint(old);
    if (std::ranges::none_of(changes.All(), hasPassed(inside)) && after.Locate(inside) < 0) return true;
  }
  return false;
}

// Whether the material is on the other side of a piece of a face, unless a moved one has come by there: a hole that is
// open at a leaning side would leave its negative below its floor.
bool Reintersection::TurnsOverAside(const KernelResult& result) const {
  std::vector<Bnd_Box> ways;
  for (const auto& [face, change] : changes.All()) {
    if (!change.motion) return false;
    const Bnd_Box box = WideBoxOf(changes.graph.Face(face));
    ways.push_back(box);
    ways.back().Add(box.Transformed(*change.motion));
  }
  const TopTools_IndexedMapOfShape faces = CellsIn(result.shape, TopAbs_FACE);  // histories turn some over
  const auto isTurned = [&](int face, const TopoDS_Face& now) {
    const TopoDS_Face& old = changes.graph.Face(face);
    const gp_Pnt inside = InnerPoint(now);
    if (const FaceChange* change = changes.Of(face)) {
      const gp_Pnt before = inside.Transformed(change->motion->Inverted());
      return OutwardNormal(now, inside).Dot(OutwardNormal(old, before).Transformed(*change->motion)) < 0;
    }
    return OutwardNormal(now, inside).Dot(OutwardNormal(old, inside)) < 0 &&
           std::ranges::all_of(ways, [&](const Bnd_Box& way) { return way.IsOut(inside); });
  };
  for (int face = 0; face < changes.graph.NbFaces(); face++)
    for (const TopoDS_Shape& now : ImagesOf(std::vector{changes.graph.Face(face)}, *result.history))
      if (const int index = faces.FindIndex(now); index && isTurned(face, TopoDS::Face(faces(index)))) return true;
  return false;
}

}  // namespace kernel
