/*
 * Finds two kinds of extrusion in a face graph: round pieces of constant radius with a smooth rim,
 * and flat ribs between two matching faces. StraightLegs grows a Leg from a cylindrical face; its
 * constructor gathers the walls and sorts the edges around them into two rims, which Straight then
 * judges. Ribs turns flat faces into Side records, sorts them by border length and tries pairs of
 * nearly equal length: ThicknessBetween compares the outlines, then RibBetween checks the faces
 * around them.
 */
#include "AttachedPadsKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "GroupsKernel.h"

namespace {

bool IsAcross(const SurfaceForm& form, const gp_Dir& direction) {
  return form.kind == SurfaceKind::Plane && form.frame.Direction().IsParallel(direction, SmoothAngle);
}

// A round piece of constant radius, in the making: where its faces meet others.
class Leg {
 public:
  Leg(const FaceGraph& graph, int seed) : _Graph(graph), _Form(FormOf(graph.Face(seed))), _Walls{seed} {
    // The list grows while it is walked, so the loop goes by index and asks for the size anew;
    // iterators would not survive AddOnce enlarging it.
    for (std::size_t i = 0; i < _Walls.size(); ++i)
      for (int link : graph.LinksOf(_Walls[i])) {
        const int other = graph.Across(link, _Walls[i]);
        if (other >= 0 && SameSurface(_Form, FormOf(graph.Face(other))))
          AddOnce(_Walls, other);
        else
          AddRim(link, other);
      }
  }

  const std::vector<int>& Walls() const { return _Walls; }

  // Nothing unless both ends are whole circles and one of them is smooth.
  std::optional<Extrusion> Straight() const {
    if (!_IsFlat || !_IsSmooth || _Low.empty() || _High.empty()) return {};
    // Two whole circles measure 4 pi r together, about 62.8 for a radius of 5. A wall that goes
    // only part of the way round falls short of that.
    if (std::abs(_Length - 4 * std::numbers::pi * _Form.radius) > LengthTolerance) return {};
    Extrusion leg;
    // _Low is just the rim met first and may be the upper one. The sign makes the direction lead
    // from _Low, the contour, to _High: heights 8 and 3 give -5, so the axis is reversed and the
    // depth is 5.
    const double height = HeightOf(_High[0], 0.5) - HeightOf(_Low[0], 0.5);
    leg.direction = height > 0 ? _Form.frame.Direction() : _Form.frame.Direction().Reversed();
    leg.depth = std::abs(height);
    leg.contour = _Low;
    for (int wall : _Walls) leg.walls.push_back(_Graph.Face(wall));
    leg.ends = EnclosedFaces(_Graph, _Beside, leg.walls);
    const gp_Pnt place = PointAt(leg.walls[0], InnerParameter(leg.walls[0]));
    // The normal points away from the axis on a solid piece and towards it in a hollow. Where the
    // location lies along the axis doesn't matter, as the normal is square to it.
    leg.adds = gp_Vec(OutwardNormal(leg.walls[0], place)).Dot(gp_Vec(_Form.frame.Location(), place)) > 0;
    return leg;
  }

 private:
  double HeightOf(const TopoDS_Edge& edge, double fraction) const {
    return gp_Vec(_Form.frame.Location(), BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction)))
        .Dot(gp_Vec(_Form.frame.Direction()));
  }
  void AddRim(int link, int other) {
    const TopoDS_Edge& edge = _Graph.Links()[link].edge;
    const auto isLevelWith = [&](const TopoDS_Edge& first) {
      return std::abs(HeightOf(edge, 0.5) - HeightOf(first, 0.5)) <= LengthTolerance;
    };
    // The ends and the middle alone don't suffice: a slanted closed rim can have them all at one
    // height, as a sine has at 0, pi and 2 pi. The odd fraction 0.2 tells it apart.
    for (double fraction : {0.0, 0.2, 1.0})
      _IsFlat = _IsFlat && std::abs(HeightOf(edge, fraction) - HeightOf(edge, 0.5)) <= LengthTolerance;
    std::vector<TopoDS_Edge>& end = _Low.empty() || isLevelWith(_Low[0]) ? _Low : _High;
    // A third level spoils the piece: after rims at 0 and 10, an edge at 4 goes to _High and is
    // not level with its first.
    _IsFlat = _IsFlat && (end.empty() || isLevelWith(end[0]));
    end.push_back(edge);
    _Length += MeasureLength(edge).amount;
    // An open edge counts for the length, but can't make the piece smooth.
    if (other < 0) return;
    _IsSmooth = _IsSmooth || std::abs(BendAt(_Graph, link)) <= SmoothAngle;
    if (IsAcross(FormOf(_Graph.Face(other)), _Form.frame.Direction())) AddOnce(_Beside, _Graph.Face(other));
  }

  const FaceGraph& _Graph;
  const SurfaceForm _Form;
  std::vector<int> _Walls;
  std::vector<TopoDS_Face> _Beside;      // flat ones across it
  std::vector<TopoDS_Edge> _Low, _High;  // the rims at its two ends
  double _Length = 0;                    // of both
  bool _IsFlat = true, _IsSmooth = false;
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
  // A plane has one normal all over, so any parameter will do.
  Side side{face, OutwardNormal(graph.Face(face), gp_Pnt2d(0, 0)), around.amount, around.centre, {}};
  TopTools_IndexedMapOfShape corners;
  TopExp::MapShapes(border, TopAbs_VERTEX, corners);
  for (int i = 1; i <= corners.Extent(); ++i) side.corners.push_back(BRep_Tool::Pnt(TopoDS::Vertex(corners(i))));
  return side;
}

// How far behind the first the other one lies; nothing unless it is its mirror image there.
double ThicknessBetween(const Side& side, const Side& other) {
  const gp_Vec across(side.centre, other.centre);
  // Positive only where the other side lies behind: with the normal along +z and centres at z 10
  // and 7 it is 3. The cross product below measures how far the centres are offset sideways.
  const double thickness = -across.Dot(gp_Vec(side.normal));
  if (thickness <= LengthTolerance || !side.normal.IsOpposite(other.normal, SmoothAngle) ||
      side.corners.size() != other.corners.size() ||
      across.Crossed(gp_Vec(side.normal)).Magnitude() > 2 * LengthTolerance)
    return 0;
  const auto hasImage = [&](const gp_Pnt& corner) {
    const gp_Pnt image = corner.Translated(across);
    return std::any_of(other.corners.begin(), other.corners.end(),
                       [&](const gp_Pnt& one) { return one.Distance(image) <= 2 * LengthTolerance; });
  };
  return std::all_of(side.corners.begin(), side.corners.end(), hasImage) ? thickness : 0;
}

std::optional<Extrusion> RibBetween(const FaceGraph& graph, const Side& side, const Side& other) {
  const double thickness = ThicknessBetween(side, other);
  if (thickness == 0) return {};
  Extrusion rib;
  rib.adds = true;
  rib.direction = side.normal.Reversed();
  rib.depth = thickness;
  rib.profile = BRepTools::OuterWire(graph.Face(side.face));
  bool isAttached = false;
  for (TopExp_Explorer it(BRepTools::OuterWire(graph.Face(side.face)), TopAbs_EDGE); it.More(); it.Next()) {
    const int link = graph.FindLink(it.Current()), wall = link < 0 ? -1 : graph.Across(link, side.face);
    // One border edge without a neighbour rules out the pair.
    if (wall < 0) return {};
    rib.contour.push_back(graph.Links()[link].edge);
    // Here the rib joins the body, so the face beyond is no wall of it and needn't reach the other
    // side. The edge still belongs to the contour.
    if (BendAt(graph, link) < -SmoothAngle) {
      isAttached = true;
      continue;
    }
    const auto leadsOver = [&](int end) { return graph.Across(end, wall) == other.face; };
    const std::vector<int>& around = graph.LinksOf(wall);
    if (!RunsAlong(graph.Face(wall), rib.direction) || std::none_of(around.begin(), around.end(), leadsOver)) return {};
    AddOnce(rib.walls, graph.Face(wall));
  }
  // A plate that joins nothing is no rib, nor is a face with such joints all around.
  if (!isAttached || rib.walls.empty()) return {};
  rib.ends = {graph.Face(side.face), graph.Face(other.face)};
  return rib;
}

}  // namespace

std::vector<Extrusion> StraightLegs(const FaceGraph& graph) {
  std::vector<Extrusion> legs;
  std::vector<bool> isKnown(graph.NbFaces());
  for (int seed = 0; seed < graph.NbFaces(); ++seed) {
    if (isKnown[seed] || FormOf(graph.Face(seed)).kind != SurfaceKind::Cylinder) continue;
    const Leg leg(graph, seed);
    // Marked even if the piece is then refused, so that a cylinder split into several faces is
    // tried once.
    for (int wall : leg.Walls()) isKnown[wall] = true;
    if (std::optional<Extrusion> straight = leg.Straight()) legs.push_back(std::move(*straight));
  }
  return legs;
}

std::vector<Extrusion> Ribs(const FaceGraph& graph) {
  std::vector<Side> sides;
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (FormOf(graph.Face(face)).kind == SurfaceKind::Plane) sides.push_back(SideOf(graph, face));
  std::stable_sort(sides.begin(), sides.end(), [](const Side& a, const Side& b) { return a.around < b.around; });
  std::vector<Extrusion> ribs;
  for (std::size_t i = 0; i < sides.size(); ++i) {
    // Between several that look alike the nearest one is the other side.
    std::optional<Extrusion> thinnest;
    // Sorting by border length lets the search stop at the first side that is too long. As k
    // starts after i, a pair is tried once, from the side with the shorter border or, if equal,
    // the lower face number.
    for (std::size_t k = i + 1; k < sides.size() && sides[k].around - sides[i].around <= 4 * LengthTolerance; ++k)
      if (std::optional<Extrusion> rib = RibBetween(graph, sides[i], sides[k]);
          rib && (!thinnest || rib->depth < thinnest->depth))
        thinnest = std::move(rib);
    if (thinnest) ribs.push_back(std::move(*thinnest));
  }
  return ribs;
}
