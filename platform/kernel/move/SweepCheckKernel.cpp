#include "SweepCheckKernel.h"

#include <Bnd_Box.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <TopTools_MapOfShape.hxx>

#include "BoxKernel.h"
#include "Cells.h"
#include "CheckLimits.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrossingKernel.h"
#include "FaceRange.h"
#include "FreeBevelsKernel.h"
#include "GainKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "PartedSolidKernel.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "ZavRefusals.h"

inline namespace kernel {

namespace {

double WidestSection(const Bnd_Box& box) {
  const gp_XYZ extent = box.CornerMax().XYZ() - box.CornerMin().XYZ();
  return std::max({extent.X() * extent.Y(), extent.Y() * extent.Z(), extent.Z() * extent.X()});
}

// How far a face goes: its corners, and what lies between them. A disc may turn about two of its corners, and one that
// changes its form may bulge between them.
double LongestWay(const TopoDS_Face& face, const std::function<gp_Pnt(const gp_Pnt&)>& carry, bool isRigid) {
  double way = 0;
  const auto add = [&](const gp_Pnt& point) { way = std::max(way, point.Distance(carry(point))); };
  for (const TopoDS_Edge& each : EachEdge(face)) {
    if (BRep_Tool::Degenerated(each)) continue;
    const BRepAdaptor_Curve edge(each);
    const double first = edge.FirstParameter(), last = edge.LastParameter();
    for (const double at : {first, (first + last) / 2, last}) add(edge.Value(at));
  }
  if (!isRigid) add(InnerPoint(face));
  return way;
}

// The room that faces can have swept over: how far each went, and how large it is. Where they run into others on their
// way, they may have been as large in between as the solid is wide.
struct Swept {
  double room = 0, longest = 0;
  void Add(double way, double area) { room += way * area, longest = std::max(longest, way); }
  bool Holds(const Gain& gain) const { return gain.Fits(CheckLimits::Generous * room); }
  bool HoldsWithin(const TopoDS_Shape& solid, const Gain& gain) const {
    return Holds(gain) || gain.Fits(CheckLimits::Generous * longest * WidestSection(BoxOf(solid)));
  }
};

template <class Edges>
bool HasAnyOf(const TopoDS_Face& face, const Edges& edges) {
  TopExp_Explorer edge(face, TopAbs_EDGE);
  while (edge.More() && !edges.Contains(edge.Current())) edge.Next();
  return edge.More();
}

// Whether a flat face slides along all its neighbours, which stay: it sweeps over a prism then.
bool SweepsPrism(const std::vector<TopoDS_Face>& gone, const std::vector<Sweep>& sweeps, const Sweep& sweep) {
  if (sweep.way.Form() != gp_Translation || !IsFlat(sweep.face)) return false;
  const gp_Dir along(sweep.way.TranslationPart());
  const auto isWall = [&](const TopoDS_Face& face) {
    return IsUpright(face, along, NearlySameDirection) &&
           std::ranges::none_of(sweeps, [&](const Sweep& other) { return other.face.IsSame(face); });
  };
  const TopTools_IndexedMapOfShape borders = CellsIn(sweep.face, TopAbs_EDGE);
  return std::ranges::all_of(gone, [&](const TopoDS_Face& face) {  // no neighbour is as before
    return face.IsSame(sweep.face) || isWall(face) || !HasAnyOf(face, borders);
  });
}

// What rounds of upright edges take off the corners of a flat face. They are lost when it passes their other end.
double RoundedOff(const TopoDS_Face& face) {
  double area = 0;
  for (const TopoDS_Edge& each : EachEdge(face)) {
    if (BRep_Tool::Degenerated(each)) continue;
    const BRepAdaptor_Curve edge(each);
    if (edge.GetType() != GeomAbs_Circle) continue;
    const double half = (edge.LastParameter() - edge.FirstParameter()) / 2, radius = edge.Circle().Radius();
    constexpr double Sharpest = 1.2;  // halves of holes and ends of slots are no corners
    if (half < Sharpest) area += radius * radius * (std::tan(half) - half);
  }
  return area;
}

// How much larger a flat face got where it has arrived, if it ends at a slope there: the top of a rib that goes on up
// to the bevel behind it.
double GrownOntoSlopes(const std::vector<TopoDS_Face>& come, const Sweep& sweep) {
  const gp_Pln there = PlaneNear(sweep.face).Transformed(sweep.way);
  const gp_Dir along(sweep.way.TranslationPart());
  TopTools_MapOfShape borders;
  double area = 0;
  for (const TopoDS_Face& face : come) {
    if (!IsFlat(face)) continue;
    const gp_Pln own = PlaneNear(face);
    if (!own.Axis().IsParallel(there.Axis(), SameDirection) || there.Distance(own.Location()) > LengthTolerance)
      continue;
    area += AreaOf(face);
    for (const TopoDS_Edge& edge : EachEdge(face)) borders.Add(edge);
  }
  const bool endsAtSlope = std::ranges::any_of(come, [&](const TopoDS_Face& face) {
    return IsFlat(face) && !IsUpright(face, along, NearlySameDirection) &&
           !PlaneNear(face).Axis().IsParallel(there.Axis(), NearlySameDirection) && HasAnyOf(face, borders);
  });
  return endsAtSlope ? std::max(0., area - AreaOf(sweep.face)) : 0;
}

// How much larger a flat face gets on its way over ground of another height, to which the pocket opens there, or on
// which the pad stands: as wide as its border on the ground that it leaves.
double BetweenGrounds(const std::vector<TopoDS_Face>& gone, const Sweep& sweep) {
  const gp_Dir along(sweep.way.TranslationPart());
  const TopTools_IndexedMapOfShape rim = CellsIn(sweep.face, TopAbs_EDGE);
  struct Ground {
    gp_Pln plane;
    gp_Dir outwards;
    double width;  // of its border with the face; none where it lies farther off
  };
  std::vector<Ground> grounds;
  for (const TopoDS_Face& face : gone) {
    if (!IsFlat(face) || face.IsSame(sweep.face) || !IsUpright(face, along, NearlySameDirection)) continue;
    Ground& ground = grounds.emplace_back(Ground{PlaneNear(face), OutwardNormal(face, InnerParameter(face)), 0});
    for (const TopoDS_Edge& edge : EachEdge(face))
      if (rim.Contains(edge)) ground.width = std::max(ground.width, MeasureLength(edge).amount);
  }
  double most = 0;
  for (const Ground& other : grounds) {
    if (other.width > 0) continue;
    std::optional<double> nearest;
    for (const Ground& own : grounds)
      if (own.width > 0 && own.outwards.IsEqual(other.outwards, NearlySameDirection))
        if (const double height = own.plane.Distance(other.plane.Location()); height > LengthTolerance)
          nearest = std::min(nearest.value_or(RealLast()), height * own.width);
    most = std::max(most, nearest.value_or(0));
  }
  return most;
}

// What bevels leave beside the walls that lead up to them, as an area that a flat face would sweep over on its whole
// way: where it gets past them, as a floor does past the mouth of its pocket, that is filled, too.
double PassedSlopes(const std::vector<TopoDS_Face>& gone, const Sweep& sweep) {
  const gp_Vec way = sweep.way.TranslationPart();
  const gp_Dir along(way);
  const double start = gp_Vec(PlaneNear(sweep.face).Location().XYZ()).Dot(along);
  double area = 0;
  for (const TopoDS_Face& face : gone) {
    const double slant = std::abs(OutwardNormal(face, InnerParameter(face)).Dot(along));
    const auto [low, high] = CornerReach(face, along);
    if (slant > 1 - NearlySameDirection || low < start - LengthTolerance ||
        high > start + way.Magnitude() + LengthTolerance)
      continue;
    area += AreaOf(face) * slant * (high - low) / 2 / way.Magnitude();
  }
  return area;
}

// Whether more is gained or lost than prisms can hold: where a face has passed others on its way, and the space between
// these came out the wrong way round.
bool ExceedsPrisms(const FacesOfTwo& exchanged, const Gain& gain, const std::vector<Sweep>& sweeps) {
  if (std::ranges::any_of(sweeps, [](const Sweep& sweep) { return sweep.way.Form() != gp_Translation; })) return false;
  double most = 0;
  const auto hold = [&](const auto& areaOf) {
    for (const Sweep& sweep : sweeps)
      most +=
          CheckLimits::GenerousToPrisms *
          std::abs(areaOf(sweep) * gp_Vec(sweep.way.TranslationPart()).Dot(PlaneNear(sweep.face).Axis().Direction()));
    return gain.Fits(most);
  };
  if (hold([](const Sweep& sweep) { return AreaOf(sweep.face); }) ||
      hold([](const Sweep& sweep) { return RoundedOff(sweep.face); }) ||
      hold([&](const Sweep& sweep) { return PassedSlopes(exchanged.gone, sweep); }) ||
      hold([&](const Sweep& sweep) { return BetweenGrounds(exchanged.gone, sweep); }))
    return false;
  return std::ranges::all_of(sweeps, [&](const Sweep& each) { return SweepsPrism(exchanged.gone, sweeps, each); }) &&
         !hold([&](const Sweep& sweep) { return GrownOntoSlopes(exchanged.come, sweep); });
}

// Whether bevels that begin a hair behind a flat face, over a ledge, went along with it: no neighbour of it tells.
bool TakesBevelsOverLedges(const SolidChange& change, const std::vector<Sweep>& sweeps) {
  const FaceGraph graph(change.before);
  const auto isMoved = [&](int face) {
    return std::ranges::any_of(sweeps, [&](const Sweep& sweep) { return sweep.face.IsSame(graph.Face(face)); });
  };
  return std::ranges::any_of(change.exchanged.gone, [&](const TopoDS_Face& gone) {
    const int bevel = graph.FindFace(gone);
    return bevel >= 0 && std::ranges::any_of(graph.LinksOf(bevel), [&](int link) {
             const std::optional<SideOverLedge> over = FindSideOverLedge(graph, bevel, link);
             return over && isMoved(over->side);
           });
  });
}

// How far a point of a flat face lies from the border, roughly.
double DistanceToBorder(const TopoDS_Face& face, const gp_Pnt& point) {
  constexpr int STEPS = 8;
  double least = std::numeric_limits<double>::max();
  for (const TopoDS_Edge& each : EachEdge(face)) {
    const BRepAdaptor_Curve edge(each);
    const int steps = edge.GetType() == GeomAbs_Line ? 1 : STEPS;
    gp_Pnt from = edge.Value(edge.FirstParameter());
    for (int i = 1; i <= steps; i++) {
      const gp_Pnt to = edge.Value(edge.FirstParameter() + i * (edge.LastParameter() - edge.FirstParameter()) / steps);
      const gp_Vec along(from, to);
      const double share = along.SquareMagnitude() > 0 ? gp_Vec(from, point).Dot(along) / along.SquareMagnitude() : 0;
      least = std::min(least, point.Distance(from.Translated(along * std::clamp(share, 0., 1.))));
      from = to;
    }
  }
  return least;
}

// Whether a flat face is where its way leads, with the material on the same side. `old` as the solid had it.
bool Arrived(const TopoDS_Face& old, const gp_Trsf& way, const TopoDS_Shape& after) {
  const gp_Pln aim = BRepAdaptor_Surface(old, false).Plane().Transformed(way);
  const gp_Pnt middle = InnerPoint(old), target = middle.Transformed(way);
  const gp_Dir outwards = OutwardNormal(old, middle).Transformed(way);
  // On a short way its middle cannot get lost, unless a leaning neighbour begins right beside it, or one that leans so
  // little that it leaves but a strip.
  const auto isPieceOfOld = [&](const TopoDS_Face& face) {
    return LocateInFace(old, InnerPoint(face).Transformed(way.Inverted())) <= 0;
  };
  constexpr double BESIDE = 10;  // times the way
  const double length = middle.Distance(target);
  const bool isShort =
      length < 0.02 * std::sqrt(std::abs(ShareOf(old, aim).area)) && length * BESIDE < DistanceToBorder(old, middle);
  bool arrived = false;
  for (const TopoDS_Face& face : EachFace(after)) {
    TopLoc_Location location;
    if (BRep_Tool::Surface(face, location)->IsKind(STANDARD_TYPE(Geom_CylindricalSurface))) continue;  // soon told
    const BRepAdaptor_Surface surface(face, false);  // sees through trimmed planes
    if (surface.GetType() != GeomAbs_Plane) continue;
    const gp_Pln there = surface.Plane();
    if (there.Distance(target) > LengthTolerance || !there.Axis().IsParallel(aim.Axis(), 1e-5)) continue;
    const bool isCovered = isShort && LocateInFace(face, target) <= 0;
    const bool sameSide = OutwardNormal(face, target) * outwards > 0;
    if (isCovered && !sameSide) return false;  // a wall without thickness
    arrived = arrived || (sameSide && (isCovered || !isShort || isPieceOfOld(face)));
  }
  return arrived;
}

// Whether a new face lies across the way of a flat one and looks as it did: that has stopped there. Behind a thin wall
// hardly anything of it is left.
bool HasStopped(const gp_Pnt& from, const gp_Dir& outwards, const gp_Vec& way, const std::vector<TopoDS_Face>& come) {
  const double length = way.Dot(outwards);
  return std::ranges::any_of(come, [&](const TopoDS_Face& face) {
    if (!IsFlat(face)) return false;
    const gp_Pln plane = PlaneNear(face);
    const double share = gp_Vec(from, plane.Location()).Dot(outwards) / length;
    const gp_Pnt there = from.Translated(way * share);
    return plane.Axis().IsParallel({from, outwards}, SameDirection) && share > 0 && share < 1 &&
           there.Distance(from) > LengthTolerance && there.Distance(from.Translated(way)) > LengthTolerance &&
           LocateInFace(face, there) <= 0 && OutwardNormal(face, there).Dot(outwards) > 0;
  });
}

// Whether a face has gone because it got out of the solid, and took away what lay on its way; or into the solid, and
// filled that. Its sides may have met before that instead. Where others moved, too, they may have filled its way again,
// as the far side of a pocket does.
bool HasGoneThrough(SolidLocator& before, const TopoDS_Face& old, const gp_Trsf& way, SolidLocator& after,
                    const std::vector<TopoDS_Face>& come, bool isAlone) {
  const auto carry = [&](const gp_Pnt& point) { return point.Transformed(way); };
  const gp_Pnt2d at = InnerParameter(old);
  const gp_Pnt from = PointAt(old, at);
  const bool isInwards = gp_Vec(from, carry(from)).Dot(OutwardNormal(old, at)) < 0;
  const gp_Pnt to = carry(from);
  if (isAlone && !isInwards && way.Form() == gp_Translation && after.Locate(to) > 0) {
    // It ends in another opening, as the bottom of a bore does in one that crosses this.
    constexpr double Near = 0.01;
    return after.Locate(from.Translated(gp_Vec(from, to) * Near)) < 0 &&
           !HasStopped(from, OutwardNormal(old, at), way.TranslationPart(), come);
  }
  const bool isTaken = isInwards ? !LeadsOutside(before, old, carry) : before.Locate(to) >= 0;
  // It may also end right at another face, or where others have come or gone by now.
  const bool meetsOthers = !isAlone || (!isInwards && before.Locate(to) == 0);
  if (isTaken && !(meetsOthers && after.Locate(to) == (isInwards ? 1 : -1))) return false;
  if (way.Form() != gp_Translation) return isInwards;
  if (!isAlone) return true;
  const int passed = isInwards ? -1 : 1;
  const gp_Vec whole = way.TranslationPart();
  if (HasStopped(from, OutwardNormal(old, at), whole, come)) return false;
  for (gp_Vec part = whole / 2; part.Magnitude() > LengthTolerance; part /= 2) {
    const gp_Pnt there = from.Translated(part);
    if (before.Locate(there) == passed && after.Locate(there) == passed) return false;
  }
  return true;
}

// How far faces reach from the nearest of some surfaces, by their borders and a point inside.
double FarthestFrom(const std::vector<TopoDS_Face>& faces, const std::vector<TopoDS_Face>& others) {
  std::vector<Sheet> sheets;
  for (const TopoDS_Face& other : others) sheets.emplace_back(WholeSurfaceOf(other));
  double farthest = 0;
  for (const TopoDS_Face& face : faces) {
    std::vector<gp_Pnt> points{InnerPoint(face)};
    for (const TopoDS_Edge& edge : EachEdge(face))
      if (!BRep_Tool::Degenerated(edge))
        for (const double share : {0., 0.25, 0.5, 0.75, 1.}) points.push_back(PointAt(edge, share));
    for (const gp_Pnt& point : points) {
      double nearest = std::numeric_limits<double>::max();
      for (const Sheet& sheet : sheets) {  // where no place is nearest, nothing is said about the distance
        const auto off = OrNone([&] { return std::optional(std::abs(sheet.FootOf(point, {}).distance)); });
        nearest = std::min(nearest, off.value_or(nearest));
      }
      farthest = std::max(farthest, nearest);
    }
  }
  return farthest;
}

// Flat faces that lie where none was before, and where none was to go.
std::vector<TopoDS_Face> FindOnNewPlanes(const FacesOfTwo& exchanged, const std::vector<Sweep>& sweeps) {
  std::vector<gp_Pln> aims;
  for (const auto& [face, way] : sweeps)
    if (IsFlat(face)) aims.push_back(PlaneNear(face).Transformed(way));
  std::vector<TopoDS_Face> found;
  for (const TopoDS_Face& face : exchanged.come) {
    if (!IsFlat(face)) continue;
    const gp_Pln there = PlaneNear(face);
    const auto isHere = [&](const gp_Pln& aim) {
      return aim.Distance(there.Location()) < LengthTolerance && aim.Axis().IsParallel(there.Axis(), SameDirection);
    };
    if (std::ranges::none_of(aims, isHere) && !HasSurfaceOf(exchanged.gone, face)) found.push_back(face);
  }
  return found;
}

}  // namespace

bool SweepIsPlausible(const TopoDS_Shape& before, const FacesOfTwo& exchanged, const BRepTools_History& history,
                      const FaceChanges& changes, bool runIntoOthers) {
  if (changes.All().empty()) return true;
  const gp_Pln from = PlaneNear(changes.graph.Face(changes.All().begin()->first));
  const Gain gain = GainBetween(exchanged.gone, exchanged.come, from);
  if (SideOf(changes) * gain.amount < -gain.uncertain) return false;
  Swept swept;
  for (const auto& [index, change] : changes.All()) {
    const TopoDS_Face& face = changes.graph.Face(index);
    double area = 0;
    for (const TopoDS_Shape& image : history.Modified(face)) area += RoughAreaOf(TopoDS::Face(image));
    swept.Add(LongestWay(face, change.carry, change.motion != nullptr), std::max(area, RoughAreaOf(face)));
  }
  return runIntoOthers ? swept.HoldsWithin(before, gain) : swept.Holds(gain);  // nothing, when nothing moves
}

// Whether a face shifts outwards (1) or inwards (-1) wherever it changes; 0 when it stays on its surface; else nothing.
static std::optional<int> SideOfFace(const TopoDS_Face& face, const FaceChange& change) {
  int side = 0;
  const auto agrees = [&](const gp_Pnt& point, const gp_Pnt2d& at) {
    const double outwards = gp_Vec(point, change.carry(point)).Dot(OutwardNormal(face, at));
    if (std::abs(outwards) < LengthTolerance) return true;
    const int own = outwards > 0 ? 1 : -1;
    return std::exchange(side, own) != -own;
  };
  const gp_Pnt2d inside = InnerParameter(face);
  if (!agrees(PointAt(face, inside), inside)) return {};
  if (change.motion && IsFlat(face)) return side;
  for (const TopoDS_Vertex& each : EachVertex(face)) {
    if (!agrees(BRep_Tool::Pnt(each), BRep_Tool::Parameters(each, face))) return {};
  }
  return side;
}

int SideOf(const FaceChanges& changes) {
  int side = 0;
  for (const auto& [index, change] : changes.All()) {
    if (change.motion && !change.IsShift()) return 0;
    const std::optional<int> own = SideOfFace(changes.graph.Face(index), change);
    if (!own || (*own == 0 && !change.motion) || side * *own < 0) return 0;
    if (*own != 0) side = *own;
  }
  return side;
}

// The middle; where a face bends, that may be as far out as it gets, and more places tell what became of it.
static std::vector<gp_Pnt> PlacesOn(const TopoDS_Face& face) {
  std::vector<gp_Pnt> places{InnerPoint(face)};
  if (IsFlat(face)) return places;
  constexpr int Across = 3;
  for (const gp_Pnt2d& at : FaceRange(face).Spread(Across))
    if (LocateInFace(face, at) < 0) places.push_back(PointAt(face, at));
  return places;
}

bool KeepsToSide(int side, const SolidChange& change) {
  const auto& [gone, come] = change.exchanged;
  SolidLocator larger(side > 0 ? change.after : change.before), smaller(side > 0 ? change.before : change.after);
  TopTools_MapOfShape seen;
  for (const TopoDS_Face& face : side > 0 ? gone : come)
    for (const TopoDS_Vertex& corner : EachVertex(face))
      if (seen.Add(corner) && larger.Locate(BRep_Tool::Pnt(corner)) > 0) return false;
  // A bore that was filled leaves no corner to tell of it.
  const auto isInside = [&](const gp_Pnt& place) { return smaller.Locate(place) < 0; };
  return std::ranges::none_of(side > 0 ? come : gone,
                              [&](const TopoDS_Face& face) { return std::ranges::any_of(PlacesOn(face), isInside); });
}

static bool SlidesInItself(const TopoDS_Face& flat, const gp_Trsf& way) {
  const gp_Pln from = PlaneNear(flat), to = from.Transformed(way);
  return to.Axis().IsParallel(from.Axis(), SameDirection) && to.Distance(from.Location()) < Precision::Confusion();
}

// As the walls of a slot do that is pushed out at a side: nothing of them is left.
static bool SlidesOut(SolidLocator& solid, const TopoDS_Face& flat, const gp_Trsf& way) {
  const auto leaves = [&](const gp_Pnt& point) { return solid.Locate(point.Transformed(way)) > 0; };
  if (!SlidesInItself(flat, way) || !leaves(InnerPoint(flat))) return false;
  TopExp_Explorer corner(flat, TopAbs_VERTEX);
  while (corner.More() && leaves(BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())))) corner.Next();
  return !corner.More();
}

// Whether a face is the wall of a hole. That of a pin gets lost where there is material, and so does the round at its
// foot.
static bool IsOfHole(const TopoDS_Shape& solid, const TopoDS_Face& face) {
  const FaceGraph graph(solid);
  const int own = graph.FindFace(face);
  const TopoDS_Face& wall = own < 0 ? face : graph.Face(own);  // only there it looks out of the material for sure
  const SurfacePoint at = EvaluateFace(wall, InnerParameter(wall));
  if (std::max(at.curvature[0], at.curvature[1]) <= 0) return false;
  return own < 0 || std::ranges::none_of(graph.LinksOf(own), [&](int link) {
           const int beside = graph.Across(link, own);
           return beside >= 0 && !OnSameSurface(graph.Face(beside), face) &&
                  KindOfEdge(graph, link) == EdgeKind::Smooth;
         });
}

// Whether a round lies between a face that moves and one that stays: it rolls along both, and may get hardly anywhere.
static bool RollsBetween(const TopoDS_Shape& solid, const std::vector<Sweep>& sweeps, const TopoDS_Face& round) {
  const FaceGraph graph(solid);
  const int own = graph.FindFace(round);
  bool moves = false, stays = false;
  for (const int link : own < 0 ? std::vector<int>() : graph.LinksOf(own)) {
    const int beside = graph.Across(link, own);
    if (beside < 0 || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
    const auto isBeside = [&](const Sweep& sweep) { return sweep.face.IsSame(graph.Face(beside)); };
    (std::ranges::any_of(sweeps, isBeside) ? moves : stays) = true;
  }
  return moves && stays;
}

// Whether a round face is still where it was, though its way leads elsewhere, and no other one has come there.
static bool HasStayed(const FacesOfTwo& exchanged, const std::vector<Sweep>& sweeps, const Sweep& sweep) {
  const gp_Pnt2d at = InnerParameter(sweep.face);
  const gp_Pnt from = PointAt(sweep.face, at);
  const auto isHere = [&](const TopoDS_Face& face) {
    return OnSameSurface(face, sweep.face) && LocateInFace(face, from) <= 0;
  };
  const auto comesHere = [&](const Sweep& other) {
    return LocateInFace(other.face, from.Transformed(other.way.Inverted())) <= 0;
  };
  const bool isGone = HasCell(exchanged.gone, sweep.face);
  if ((isGone && std::ranges::none_of(exchanged.come, isHere)) || std::ranges::any_of(sweeps, comesHere)) return false;
  const auto away = OrNone([&] {
    return std::optional(Sheet(WholeSurfaceOf(sweep.face)).FootOf(from.Transformed(sweep.way), at).distance);
  });
  return !away || std::abs(*away) > LengthTolerance;
}

// As the solid had it; null when it still has it.
static const TopoDS_Face* FindGone(const SolidChange& change, const TopoDS_Face& face) {
  const std::vector<TopoDS_Face>& gone = change.exchanged.gone;
  const auto found = std::ranges::find_if(gone, [&](const TopoDS_Face& each) { return each.IsSame(face); });
  return found == gone.end() ? nullptr : &*found;
}

const Sweep* FindAstray(const SolidChange& change, const std::vector<Sweep>& sweeps) {
  const FacesOfTwo& exchanged = change.exchanged;
  SolidLocator inBefore(change.before), inAfter(change.after);
  std::vector<TopoDS_Face> onNewPlanes;
  if (sweeps.size() > 1) onNewPlanes = FindOnNewPlanes(exchanged, sweeps);
  // A face may have gone elsewhere while others on its plane got there.
  const auto hasStoppedAlone = [&](const TopoDS_Face& old, const gp_Trsf& way) {
    if (onNewPlanes.empty() || way.Form() != gp_Translation) return false;
    const gp_Pnt2d at = InnerParameter(old);
    return HasStopped(PointAt(old, at), OutwardNormal(old, at), way.TranslationPart(), onNewPlanes);
  };
  for (const Sweep& sweep : sweeps) {
    const auto& [face, way] = sweep;
    if (!IsFlat(face)) {
      const gp_Pnt there = InnerPoint(face).Transformed(way);
      const auto holdsIt = [&](const TopoDS_Face& next) { return LocateInFace(next, there) <= 0; };
      // Of a point on a face the locator sometimes says that it lies beside that.
      const bool isLost =
          ((inBefore.Locate(there) < 0 || inAfter.Locate(there) < 0) && IsOfHole(change.before, face)) ||
          HasStayed(exchanged, sweeps, sweep);
      if (isLost && std::ranges::none_of(exchanged.come, holdsIt) && inAfter.Locate(there) != 0 &&
          !RollsBetween(change.before, sweeps, face))
        return &sweep;
      continue;
    }
    const TopoDS_Face* const old = FindGone(change, face);
    const bool isThere = old ? Arrived(*old, way, change.after) : SlidesInItself(face, way);
    if (isThere && old && hasStoppedAlone(*old, way)) return &sweep;
    if (!isThere && !(old && !Arrived(*old, {}, change.after) &&
                      (SlidesOut(inBefore, *old, way) ||
                       HasGoneThrough(inBefore, *old, way, inAfter, exchanged.come, sweeps.size() == 1))))
      return &sweep;
  }
  return nullptr;
}

// The borders of some faces that none of the others has.
static TopoDS_Compound BordersWithout(const std::vector<TopoDS_Face>& others, const std::vector<TopoDS_Face>& faces) {
  TopTools_MapOfShape known;
  std::vector<TopoDS_Shape> borders;
  for (const TopoDS_Face& face : others)
    for (const TopoDS_Shape& wire : EachPart(face)) known.Add(wire);
  for (const TopoDS_Face& face : faces)
    for (const TopoDS_Shape& wire : EachPart(face))
      if (!known.Contains(wire)) borders.push_back(wire);
  return CompoundOf(borders);
}

// How much farther a solid reaches now, across the way of a face. It can be no more than what new borders reach beyond
// those in their place before: they are asked first, as it seldom is as much as `least`.
static double GrownAside(const SolidChange& change, const gp_Ax2& across, double least) {
  const auto grown = [&](const TopoDS_Shape& before, const TopoDS_Shape& after) {
    double most = 0;
    for (const gp_Dir& aside : {across.XDirection(), across.YDirection()}) {
      const auto [low, high] = CornerReach(before, aside);
      const auto [newLow, newHigh] = CornerReach(after, aside);
      most = std::max({most, low - newLow, newHigh - high});
    }
    return most;
  };
  const auto& [gone, come] = change.exchanged;
  const double exchanged = grown(BordersWithout(come, gone), BordersWithout(gone, come));
  return exchanged <= least ? exchanged : grown(change.before, change.after);
}

// The face of a sweep as it was, if it is flat, is shifted and has not stayed.
static const TopoDS_Face* ShiftedFlat(const SolidChange& change, const Sweep& sweep) {
  if (sweep.way.Form() != gp_Translation || !IsFlat(sweep.face)) return nullptr;
  return FindGone(change, sweep.face);
}

// Whether a face has got so wide beside leaning neighbours on its way out that it stands out of the solid there: nobody
// could draw such an outline. It may have gone through the solid and out of it again on the other side, or have grown
// into a wing, many times as large as it was.
static bool OutgrowsSolid(const SolidChange& change, const Sweep& sweep, const Gain& gain) {
  constexpr int STEPS = 16;
  constexpr double WING = 5, FLAT = 2;  // times what lies ahead of the face; times its way
  const TopoDS_Face* old = ShiftedFlat(change, sweep);
  if (!old) return false;
  const gp_Pnt2d at = InnerParameter(*old);
  const gp_Pnt from = PointAt(*old, at);
  const gp_Vec way = sweep.way.TranslationPart();
  const double height = way.Dot(OutwardNormal(*old, at));
  if (height <= 0) return false;
  const double least = way.Magnitude() / 2, grown = GrownAside(change, {from, way}, least);
  if (grown <= least) return false;
  const bool isWing = gain.amount > 0 && !gain.Fits(WING * height * AreaOf(*old));
  if (isWing && grown > FLAT * way.Magnitude()) return true;
  SolidLocator before(change.before);
  if (before.Locate(from.Translated(way)) <= 0) return false;
  bool passes = false;
  for (int i = 1; i < STEPS && !passes; i++) passes = before.Locate(from.Translated(way * i / STEPS)) < 0;
  return passes;
}

// How much of a face lies below the rim of a flat one that it has followed; nothing of a flat one that stayed.
static double SweptBeside(const TopoDS_Face& beside, const gp_Dir& up, const gp_Trsf& way, const SolidChange& change) {
  if (!IsFlat(beside)) return AreaOf(beside);
  const gp_Pln next = PlaneNear(beside).Transformed(way);
  const bool hasCome = std::ranges::any_of(change.exchanged.come, [&](const TopoDS_Face& face) {
    if (!IsFlat(face)) return false;
    const gp_Pln plane = PlaneNear(face);
    return plane.Axis().IsParallel(next.Axis(), SameDirection) &&
           next.Distance(plane.Location()) < LengthTolerance / 10;
  });
  return hasCome ? AreaOf(beside) * std::abs(next.Axis().Direction().Dot(up)) : 0;
}

// Whether more is lost than lies ahead of a side that moves inwards, all across the solid: then something has vanished
// that it never reached.
static bool LosesWhatIsNotAhead(const SolidChange& change, const Sweep& sweep, const Gain& gain) {
  constexpr double SUSPICIOUS = 2, MOST = 1.5;  // bevels that go along take a little from below
  const TopoDS_Face* old = ShiftedFlat(change, sweep);
  if (!old) return false;
  const gp_Pnt2d at = InnerParameter(*old);
  const gp_Dir out = OutwardNormal(*old, at);
  const double depth = -gp_Vec(sweep.way.TranslationPart()).Dot(out), prism = AreaOf(*old) * depth;
  if (depth <= 0 || gain.amount >= 0 || gain.Fits(SUSPICIOUS * prism)) return false;
  double swept = prism;  // also by the rounds and bevels that follow it, which may be far wider
  const TopTools_IndexedMapOfShape rim = CellsIn(*old, TopAbs_EDGE);
  for (const TopoDS_Face& gone : change.exchanged.gone)
    if (HasAnyOf(gone, rim)) swept += SweptBeside(gone, out, sweep.way, change) * depth;
  const TopoDS_Shape ahead = SpaceAbove({PointAt(*old, at).Transformed(sweep.way), out}, change.before);
  return OrNone([&] {
    const double most = MeasureVolume(Boolean(BooleanKind::Intersection, change.before, ahead).shape).amount;
    return !gain.Fits(MOST * most + swept);
  });
}

ZavReason FaultOfMove(const SolidChange& change, const std::vector<Sweep>& sweeps) {
  if (!sweeps.empty()) {
    Swept swept;
    for (const Sweep& sweep : sweeps) {
      const auto carry = [&](const gp_Pnt& point) { return point.Transformed(sweep.way); };
      swept.Add(LongestWay(sweep.face, carry, true), RoughAreaOf(sweep.face));
    }
    const Gain& gain = change.GainNear(sweeps.front().face);
    if (!swept.HoldsWithin(change.before, gain) ||
        (ExceedsPrisms(change.exchanged, gain, sweeps) && !TakesBevelsOverLedges(change, sweeps)))
      return ZavRefusal::OnTheWrongSide;
    if (sweeps.size() == 1 && OutgrowsSolid(change, sweeps.front(), gain))
      return "The face would get wider than the solid.";
    if (sweeps.size() == 1 && LosesWhatIsNotAhead(change, sweeps.front(), gain))
      return "Something would vanish that the edit does not reach.";
  }
  return HaveArrived(change, sweeps) ? ZavRefusal::None : ZavRefusal::DoesNotArrive;
}

ZavReason FaultOfReplacement(const SolidChange& change, const std::vector<Replacement>& replacements) {
  double room = 0;
  for (const auto& [faces, skin] : replacements) {
    const std::vector<TopoDS_Face> parts = FacesIn(skin);
    std::vector<TopoDS_Face> inPlace;
    for (const TopoDS_Face& face : change.exchanged.come)
      if (HasSurfaceOf(parts, face)) inPlace.push_back(face);
    const auto areaOf = [](const std::vector<TopoDS_Face>& those) {
      double area = 0;
      for (const TopoDS_Face& face : those) area += RoughAreaOf(face);
      return area;
    };
    room +=
        std::max(FarthestFrom(faces, parts), FarthestFrom(inPlace, faces)) * std::max(areaOf(faces), areaOf(inPlace));
  }
  const bool fits = change.GainNear(replacements.front().faces.front()).Fits(CheckLimits::Generous * room);
  return fits ? "" : "The solid would change elsewhere, too.";
}

}  // namespace kernel
