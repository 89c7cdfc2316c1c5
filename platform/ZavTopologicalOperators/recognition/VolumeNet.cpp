/*
 * Measures the faces, edges and angles of a set of cells and numbers them so that neighbouring
 * cells share what they touch. Faces are collected from all cells first, then each is measured
 * once along its borders, which also numbers the edges. Only then are the cells visited, to note
 * on which side of a face they are and how wide they open at each edge. That order is needed,
 * since the last step looks up faces and edges by number. Shape maps count from 1, the numbers
 * used here from 0.
 */
#include "VolumeNet.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <map>
#include <memory>
#include <numbers>

#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

using std::numbers::pi;

// Along the borders of a face. They point out of the solid that it was taken from.
class BorderNormals {
 public:
  // A reversed face has its outside against the normal of its surface, hence the sign. On a plane
  // the normal is the same everywhere, so it is computed once.
  explicit BorderNormals(const TopoDS_Face& face)
      : _Face(face), _Surface(face, false), _Sign(face.Orientation() == TopAbs_REVERSED ? -1 : 1) {
    if (_Surface.GetType() == GeomAbs_Plane) _OfPlane = At(gp_Pnt2d(0, 0));
  }
  gp_Vec At(const TopoDS_Edge& edge, double parameter) const {
    return _Surface.GetType() == GeomAbs_Plane ? _OfPlane : At(ParameterOn(_Face, edge, parameter));
  }
  // How much the face bends outwards where it leaves its border.
  double BendAt(const TopoDS_Edge& edge, double parameter) const {
    const SurfacePoint at = EvaluateFace(_Face, ParameterOn(_Face, edge, parameter));
    // Normal and tangent span a direction across the border, within the face. Which of the two
    // ways it points does not matter for a curvature.
    return at.CurvatureAlong(gp_Vec(at.normal).Crossed(gp_Vec(TangentAt(edge, parameter))));
  }

 private:
  gp_Vec At(const gp_Pnt2d& place) const {
    gp_Pnt point;
    gp_Vec u, v;
    _Surface.D1(place.X(), place.Y(), point, u, v);
    // The length is that of the product, not 1. AngleBetween does not mind, as both arguments of
    // its arc tangent grow alike.
    return u.Crossed(v) * _Sign;
  }

  TopoDS_Face _Face;
  BRepAdaptor_Surface _Surface;
  double _Sign;
  gp_Vec _OfPlane;
};

gp_Vec Along(const TopoDS_Edge& edge, double parameter) {
  gp_Pnt point;
  gp_Vec tangent;
  BRepAdaptor_Curve(edge).D1(parameter, point, tangent);
  // A reversed edge is run against its curve, so the tangent is turned to follow the border.
  return edge.Orientation() == TopAbs_REVERSED ? -tangent : tangent;
}

constexpr double Slit = 1e-3;

// What is left of half a turn between directions that turn around an axis. Where it closes up to nothing, it may seem
// to be open all around.
double AngleBetween(const gp_Vec& from, const gp_Vec& to, const gp_Vec& axis) {
  // Going straight on gives a turn of 0 and an angle of pi; a turn of pi/2 leaves pi/2, and one of
  // -pi/2 opens to 3/2 pi. Near -pi the result would be almost a full turn, which is taken as
  // closed and returned as 0. The lower bound on the axis keeps a vanishing tangent from dividing
  // by zero.
  const double turn = std::atan2(from.Crossed(to).Dot(axis) / std::max(axis.Magnitude(), 1e-12), from.Dot(to));
  return turn < Slit - pi ? 0 : pi - turn;
}

bool IsFree(const BRepAdaptor_Curve& curve) {
  return curve.GetType() == GeomAbs_BSplineCurve || curve.GetType() == GeomAbs_BezierCurve;
}

// Where a border tells how it leads to its end: free curves from files may end in hooks that nobody sees.
double EndOf(const TopoDS_Edge& edge, bool isLast) {
  constexpr double Hook = 0.3;  // at most, of the curve
  const BRepAdaptor_Curve curve(edge);
  // On a reversed edge the last end is at the low parameter.
  const bool isHigh = isLast == (edge.Orientation() != TopAbs_REVERSED);
  const double low = curve.FirstParameter(), high = curve.LastParameter(), end = isHigh ? high : low;
  if (!IsFree(curve)) return end;
  gp_Pnt tip;
  gp_Vec tangent;
  curve.D1(end, tip, tangent);
  // Steps inwards over 0.001, 0.002 and so on up to 0.256 of the parameter range, until the point
  // is far enough from the tip to give a direction. If the tangent at the tip disagrees with it by
  // more than a right angle, that place is used instead of the tip.
  for (double part = 1e-3; part < Hook; part *= 2) {
    const double place = end + part * (isHigh ? low - high : high - low);
    const gp_Vec way(tip, curve.Value(place));
    if (way.Magnitude() >= LengthTolerance) return way.Dot(isHigh ? -tangent : tangent) < 0 ? place : end;
  }
  return end;
}

// Both edges are the same one as seen from two faces, so one parameter serves both. They run in
// opposite directions there, and therefore it makes no difference which face comes first.
VolumeNet::Angles MeasureAngles(const TopoDS_Edge& onFirst, const BorderNormals& first, const TopoDS_Edge& onSecond,
                                const BorderNormals& second) {
  constexpr VolumeNet::Angles Parts{0.01, 0.25, 0.5, 0.75, 0.99};
  VolumeNet::Angles angles;
  // The start of a reversed edge has the higher parameter, so the two are put in order. Samples
  // are kept between them, out of any hooks.
  const auto [low, high] = std::minmax({EndOf(onFirst, false), EndOf(onFirst, true)});
  for (size_t i = 0; i < Parts.size(); ++i) {
    const double at = std::clamp(ParameterAt(onFirst, Parts[i]), low, high);
    angles[i] = AngleBetween(first.At(onFirst, at), second.At(onSecond, at), Along(onFirst, at));
    // Faces that touch enclose either a wedge of material or a slit beside it, whichever they bend away from.
    if (angles[i] < Slit && first.BendAt(onFirst, at) + second.BendAt(onSecond, at) < -Precision::Confusion())
      angles[i] = 2 * pi;
  }
  return angles;
}

// Lengths along them are right to a percent or so, which is enough to compare sides.
std::vector<gp_Pnt> PointsAlong(const TopoDS_Edge& edge) {
  const BRepAdaptor_Curve curve(edge);
  // A straight edge needs just its ends; others are replaced by eight chords.
  const int steps = curve.GetType() == GeomAbs_Line ? 1 : 8;
  std::vector<gp_Pnt> points;
  for (int i = 0; i <= steps; ++i) points.push_back(curve.Value(ParameterAt(edge, double(i) / steps)));
  return points;
}

}  // namespace

VolumeNet::VolumeNet(const std::vector<TopoDS_Shape>& cells,
                     const std::function<Origin(const TopoDS_Face&)>& originOf) {
  TopTools_IndexedMapOfShape vertices;
  for (const TopoDS_Shape& cell : cells) {
    // The maps take a face shared by two cells once, with the orientation it has in the first of
    // them. Its normals therefore point out of that cell.
    TopExp::MapShapes(cell, TopAbs_FACE, faceShapes);
    TopExp::MapShapes(cell, TopAbs_VERTEX, vertices);
  }
  for (int i = 1; i <= faceShapes.Extent(); ++i) {
    const TopoDS_Face& face = TopoDS::Face(faceShapes(i));
    const int whole = (faces.emplace_back().origin = originOf(face)).whole;
    // Counts how many faces come from the same whole: 0, 2, 2 gives counts 1, 0, 2. The maximum
    // keeps the list from shrinking when a lower number follows.
    nbPieces.resize(std::max(nbPieces.size(), size_t(whole) + 1));
    ++nbPieces[whole];
    MeasureFace(face, vertices);
  }
  for (const TopoDS_Shape& cell : cells) MeasureCell(cell);
}

void VolumeNet::MeasureFace(const TopoDS_Face& face, const TopTools_IndexedMapOfShape& vertices) {
  Face& measured = faces.back();
  const BorderNormals normals(face);
  // Around a closed border the area does not depend on this point, but one near the shape keeps
  // the products small.
  const gp_XYZ origin = BRep_Tool::Pnt(TopoDS::Vertex(vertices(1))).XYZ();
  for (TopExp_Explorer wire(face, TopAbs_WIRE); wire.More(); wire.Next()) {
    std::vector<TopoDS_Edge> loop;
    for (BRepTools_WireExplorer each(TopoDS::Wire(wire.Current()), face); each.More(); each.Next())
      if (BRep_Tool::Degenerated(each.Current()))
        measured.hasPole = true;
      else
        loop.push_back(each.Current());
    for (size_t i = 0; i < loop.size(); ++i) {
      const TopoDS_Edge &edge = loop[i], &next = loop[(i + 1) % loop.size()];
      const int number = edgeShapes.Add(edge) - 1;
      measured.edges.push_back(number);
      measured.normals.push_back(gp_Dir(normals.At(edge, ParameterAt(edge, 0.5))).XYZ());
      const std::vector<gp_Pnt> points = PointsAlong(edge);
      double length = 0;
      gp_XYZ area;
      for (size_t k = 1; k < points.size(); ++k) {
        length += points[k - 1].Distance(points[k]);
        // Sums triangles from the common point. For a unit square with its corner there, two sides
        // give nothing and the other two a half each, together 1 along the normal.
        area += (points[k - 1].XYZ() - origin).Crossed(points[k].XYZ() - origin) / 2;
      }
      measured.area += area * (edge.Orientation() == TopAbs_REVERSED ? -1 : 1);
      // Equal only when the edge has just been added, which keeps this list in step with the edge
      // shapes. For an edge met again, what was stored first stays.
      if (number == static_cast<int>(edges.size()))
        edges.push_back({vertices.FindIndex(TopExp::FirstVertex(edge)) - 1,
                         vertices.FindIndex(TopExp::LastVertex(edge)) - 1,
                         length,
                         {}});
      const double at = EndOf(edge, true), from = EndOf(next, false);
      // The corner with number i lies between edge i and the one after it, and the last leads back
      // to the first. A square corner gives pi/2, a smooth passage pi, and a notch more than pi.
      measured.corners.push_back(
          {vertices.FindIndex(TopExp::LastVertex(edge, true)) - 1,
           AngleBetween(Along(edge, at), Along(next, from),
                        IsFree(BRepAdaptor_Curve(next)) ? normals.At(next, from) : normals.At(edge, at))});
    }
  }
}

void VolumeNet::MeasureCell(const TopoDS_Shape& cell) {
  const int own = static_cast<int>(facesOf.size());
  facesOf.emplace_back();
  // Held by pointer because waiting edges refer to these objects, which must not move when the
  // list grows.
  std::vector<std::unique_ptr<BorderNormals>> normals;
  std::map<int, std::pair<TopoDS_Edge, const BorderNormals*>> waiting;  // edges for their second face
  for (TopExp_Explorer face(cell, TopAbs_FACE); face.More(); face.Next()) {
    const int number = faceShapes.FindIndex(face.Current()) - 1;
    facesOf.back().push_back(number);
    std::array<int, 2>& sides = faces[number].cells;
    // The first cell to come takes the first side, the next one the second. A face with one cell
    // keeps a negative second side.
    sides[sides[0] < 0 ? 0 : 1] = own;
    normals.push_back(std::make_unique<BorderNormals>(TopoDS::Face(face.Current())));
    for (TopExp_Explorer each(face.Current(), TopAbs_EDGE); each.More(); each.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(each.Current());
      const int place = edgeShapes.FindIndex(edge) - 1;
      if (place < 0) continue;  // a pole
      const auto [first, isNew] = waiting.emplace(place, std::pair(edge, normals.back().get()));
      // An edge waits until the cell shows it a second time, then both faces are measured
      // together. A seam, which one face has twice, is paired with that same face.
      if (isNew) continue;
      edges[place].around.emplace_back(
          own, MeasureAngles(first->second.first, *first->second.second, edge, *normals.back()));
      // Taken out again so that an edge where four faces of a cell meet gets two entries, one for
      // each pair in the order they come.
      waiting.erase(first);
    }
  }
}

}  // namespace kernel
