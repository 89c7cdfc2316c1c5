/*
 * Finds straight round legs and bosses, and flat ribs, and gives them as extrusions. A leg grows
 * from one cylinder face over neighbours in the same surface and is judged by the edges where that
 * surface ends: whether they close to whole circles, and how they bend. A rib is a pair of flat
 * faces that look away from each other, where some edges of the first are attached and the others
 * have walls across to the second. Both searches only read the graph, and a candidate that fails a
 * test is left out.
 */
#include "AttachedPadsKernel.h"

#include <TopoDS_Wire.hxx>
#include <numbers>

#include "Cells.h"
#include "GroupsKernel.h"
#include "HollowsKernel.h"
#include "ProfilesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A round piece of constant radius, in the making: where its faces meet others.
class Leg {
 public:
  // _Walls grows while the loop runs over it, so the loop goes by index: an iterator would not
  // survive the growth. It ends when no new face of the same surface turns up.
  Leg(const FaceGraph& graph, int seed) : _Graph(graph), _Form(FormOf(graph.Face(seed))), _Walls{seed} {
    for (std::size_t i = 0; i < _Walls.size(); ++i)
      for (const auto [link, other] : graph.Around(_Walls[i])) {
        if (other >= 0 && SameSurface(_Form, FormOf(graph.Face(other))))
          AddOnce(_Walls, other);
        else
          AddRim(link, other);
      }
  }

  const std::vector<int>& Walls() const { return _Walls; }

  // A leg between two whole circles, one of them smooth, or a boss with one at its free end; else nothing.
  std::optional<Extrusion> Straight() const {
    const gp_Dir& along = _Form.frame.Direction();
    // Without rims these stay crossed, no circle is found, and the result is nothing.
    double low = 1e100, high = -1e100;
    for (const Rim& rim : _Rims) low = std::min(low, rim.low), high = std::max(high, rim.high);
    const bool endsLow = IsCircle(low), endsHigh = IsCircle(high);
    Extrusion leg;
    leg.adds = !IsHollow(_Graph.Face(_Walls[0]));
    if (!endsLow && !endsHigh) return {};
    const double end = endsHigh ? high : low;
    bool isSmooth = false, isBent = false;
    for (const Rim& rim : _Rims) {
      isSmooth = isSmooth || std::abs(rim.bend) <= SmoothAngle;
      // What is not at the chosen end makes up the contour. A rim that is not level at the
      // opposite end either makes the leg bent.
      if (rim.IsAt(end)) continue;
      leg.contour.push_back(rim.edge);
      isBent = isBent || !rim.IsAt(endsHigh ? low : high);
      if (isBent && rim.bend > SmoothAngle) return {};
    }
    // With circles at both ends, the leg must be unbent and have a smooth rim. With one circle, it
    // must add material, so a hollow with one open circle is refused.
    if (endsLow && endsHigh ? isBent || !isSmooth : !leg.adds) return {};
    leg.walls = FacesOf(_Graph, _Walls);
    leg.ends = EnclosedFaces(_Graph, _Beside, leg.walls);
    if (isBent && leg.ends.empty()) return {};
    leg.direction = endsHigh ? along : along.Reversed();
    // Heights change sign when the direction is reversed. With the circle at 2 and a level contour
    // at 10, the direction points down, and the depth is -2 - (-10) = 8.
    leg.depth = (endsHigh ? end : -end) - HeightsAround(leg.contour, leg.direction).first;
    return leg;
  }

 private:
  struct Rim {
    TopoDS_Edge edge;
    double low, high, length, bend;
    bool IsAt(double height) const {
      return std::abs(low - height) <= LengthTolerance && std::abs(high - height) <= LengthTolerance;
    }
  };

  // A circle may be split into several edges, so their lengths are added up: for radius 5, two
  // arcs of 15.708 make the full 31.416.
  bool IsCircle(double height) const {
    double length = 0;
    for (const Rim& rim : _Rims)
      if (rim.IsAt(height)) length += rim.length;
    return std::abs(length - 2 * std::numbers::pi * _Form.radius) <= LengthTolerance;
  }
  void AddRim(int link, int other) {
    const TopoDS_Edge& edge = _Graph.Edge(link);
    const auto [low, high] = HeightsAround({edge}, _Form.frame.Direction(), 0);
    // An edge with no face beyond it gets bend 0 and so counts as smooth.
    _Rims.push_back({edge, low, high, MeasureLength(edge).amount, other < 0 ? 0 : BendAt(_Graph, link)});
    if (other >= 0 && IsAcross(FormOf(_Graph.Face(other)), _Form.frame.Direction()))
      AddOnce(_Beside, _Graph.Face(other));
  }

  const FaceGraph& _Graph;
  const SurfaceForm _Form;
  std::vector<int> _Walls;
  std::vector<TopoDS_Face> _Beside;  // flat ones across it
  std::vector<Rim> _Rims;            // where it meets others
};

// A flat face as one side of a rib.
struct Side {
  int face;
  gp_Dir normal;
  double around;  // the length of its outer border
  gp_Pnt centre;  // of that border
  std::vector<gp_Pnt> corners;
};

Side SideOf(const FaceGraph& graph, int face) {
  const TopoDS_Wire border = BRepTools::OuterWire(graph.Face(face));
  const Measure around = MeasureLength(border);
  // A plane has the same normal everywhere, so any parameter will do, even one outside the face.
  Side side{face, OutwardNormal(graph.Face(face), gp_Pnt2d(0, 0)), around.amount, around.centre, {}};
  const TopTools_IndexedMapOfShape corners = CellsIn(border, TopAbs_VERTEX);
  for (int i = 1; i <= corners.Extent(); ++i) side.corners.push_back(BRep_Tool::Pnt(TopoDS::Vertex(corners(i))));
  return side;
}

// How far behind the first the other one lies; nothing unless its mirror image, or with `isWider` more, is there.
double ThicknessBetween(const FaceGraph& graph, const Side& side, const Side& other, bool isWider) {
  const gp_Vec apart(side.centre, other.centre);
  // Positive when the other face lies behind this one: with the normal up and the other centre 3
  // below, it is 3. The caller takes 0 for no match.
  const double thickness = -apart.Dot(gp_Vec(side.normal));
  if (thickness <= LengthTolerance || !side.normal.IsOpposite(other.normal, SmoothAngle)) return 0;
  const gp_Vec across = gp_Vec(side.normal) * -thickness;
  if (isWider) {
    const auto lies = [&](const gp_Pnt& point) {
      return LocateInFace(graph.Face(other.face), point.Translated(across)) <= 0;
    };
    return lies(side.centre) && std::all_of(side.corners.begin(), side.corners.end(), lies) ? thickness : 0;
  }
  // The centres must lie straight across from each other, and each corner needs a partner there;
  // the order of the corners does not matter.
  if (side.corners.size() != other.corners.size() || (apart - across).Magnitude() > 2 * LengthTolerance) return 0;
  const auto hasImage = [&](const gp_Pnt& corner) {
    const gp_Pnt image = corner.Translated(across);
    return std::any_of(other.corners.begin(), other.corners.end(),
                       [&](const gp_Pnt& one) { return one.Distance(image) <= 2 * LengthTolerance; });
  };
  return std::all_of(side.corners.begin(), side.corners.end(), hasImage) ? thickness : 0;
}

// The wall, and what goes on in its surface beside the other one of both sides: a round neck may part a narrow wall
// where it touches it. Nothing unless they reach from one side to the other.
std::vector<int> WallsAcross(const FaceGraph& graph, int wall, int other) {
  // The wall alone is enough if it touches the other side itself. Otherwise a face of the same
  // surface must touch it, and the last such neighbour is taken.
  std::vector<int> parts;
  for (const int beyond : graph.NeighboursOf(other)) {
    if (beyond == wall) return {wall};
    if (beyond >= 0 && SameSurface(FormOf(graph.Face(wall)), FormOf(graph.Face(beyond)))) parts = {wall, beyond};
  }
  return parts;
}

std::optional<Extrusion> RibBetween(const FaceGraph& graph, const Side& side, const Side& other, RibKind kind) {
  const double thickness = ThicknessBetween(graph, side, other, kind == RibKind::Wider);
  if (thickness == 0) return {};
  Extrusion rib;
  rib.adds = true;
  rib.direction = side.normal.Reversed();
  rib.depth = thickness;
  rib.profile = BRepTools::OuterWire(graph.Face(side.face));
  bool isAttached = false;
  for (const TopoDS_Edge& each : EachEdge(BRepTools::OuterWire(graph.Face(side.face)))) {
    const int link = graph.FindLink(each), wall = link < 0 ? -1 : graph.Across(link, side.face);
    if (wall < 0) return {};
    rib.contour.push_back(graph.Edge(link));
    // Edges up to this bend are where the rib is attached, and they need no wall. For
    // RibKind::Sharp a smooth edge is not enough, so it must have a wall like the rest.
    if (BendAt(graph, link) <= (kind == RibKind::Sharp ? -SmoothAngle : SmoothAngle)) {
      isAttached = true;
      continue;
    }
    if (!RunsAlong(graph.Face(wall), rib.direction)) return {};
    const std::vector<int> parts = WallsAcross(graph, wall, other.face);
    if (parts.empty()) return {};
    for (int part : parts) AddOnce(rib.walls, graph.Face(part));
  }
  // A rib needs both: an edge where it is attached, and a wall that stands free.
  if (!isAttached || rib.walls.empty()) return {};
  rib.ends = {graph.Face(side.face), graph.Face(other.face)};
  return rib;
}

}  // namespace

std::vector<Extrusion> StraightLegs(const FaceGraph& graph) {
  std::vector<Extrusion> legs;
  // Marks all faces of a leg, even if it comes to nothing, so that none of them starts the same
  // search again.
  std::vector<bool> isKnown(graph.NbFaces());
  for (int seed = 0; seed < graph.NbFaces(); ++seed) {
    if (isKnown[seed] || FormOf(graph.Face(seed)).kind != SurfaceKind::Cylinder) continue;
    const Leg leg(graph, seed);
    for (int wall : leg.Walls()) isKnown[wall] = true;
    if (std::optional<Extrusion> straight = leg.Straight()) legs.push_back(std::move(*straight));
  }
  return legs;
}

std::vector<Extrusion> Ribs(const FaceGraph& graph, RibKind kind) {
  std::vector<Side> sides;
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (FormOf(graph.Face(face)).kind == SurfaceKind::Plane) sides.push_back(SideOf(graph, face));
  // Shortest border first, so the first side of a pair is the one that has to fit onto the other.
  // It also lets the inner loop stop at the first border that is too long, except for
  // RibKind::Wider, where the other side may be of any greater length.
  std::ranges::stable_sort(sides, [](const Side& a, const Side& b) { return a.around < b.around; });
  std::vector<Extrusion> ribs;
  for (std::size_t i = 0; i < sides.size(); ++i) {
    // Between several that will do the nearest one is the other side.
    std::optional<Extrusion> thinnest;
    for (std::size_t k = i + 1; k < sides.size(); ++k) {
      if (kind != RibKind::Wider && sides[k].around - sides[i].around > 4 * LengthTolerance) break;
      if (std::optional<Extrusion> rib = RibBetween(graph, sides[i], sides[k], kind);
          rib && (!thinnest || rib->depth < thinnest->depth))
        thinnest = std::move(rib);
    }
    if (thinnest) ribs.push_back(std::move(*thinnest));
  }
  return ribs;
}

}  // namespace kernel
