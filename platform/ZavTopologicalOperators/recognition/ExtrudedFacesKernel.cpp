/*
 * Finds the direction that a set of faces runs along, and the line that such faces draw on a plane
 * when seen along its normal. For the direction, cylinder axes, crossed plane normals and straight
 * edges are gathered as candidates and tested against the whole set. For the line, each face is
 * reduced to one edge on the plane, and these edges are then joined into a wire and merged. That
 * reduction relies on faces that stand upright on the plane.
 */
#include "ExtrudedFacesKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRep_Tool.hxx>
#include <GeomProjLib.hxx>
#include <Geom_Plane.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Circ.hxx>

#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "SurfaceMerger.h"
#include "SweptFeaturesKernel.h"
#include "WiresKernel.h"

inline namespace kernel {

namespace {

using Points = std::vector<gp_Pnt>;

// Points of the borders of a face, dropped onto the plane; one list for each edge.
std::vector<Points> DroppedBorders(const TopoDS_Face& face, const gp_Pln& plane) {
  // Gives 33 points an edge, both ends included.
  constexpr int Steps = 32;
  const gp_Vec across(plane.Axis().Direction());
  std::vector<Points> borders;
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    const BRepAdaptor_Curve curve(TopoDS::Edge(it.Current()));
    Points& border = borders.emplace_back();
    for (int i = 0; i <= Steps; ++i) {
      const gp_Pnt point = curve.Value(ParameterAt(curve.Edge(), double(i) / Steps));
      // Takes away the signed height over the plane: a point 5 above it moves by -5 along the
      // normal.
      border.push_back(point.Translated(across * -gp_Vec(plane.Location(), point).Dot(across)));
    }
  }
  return borders;
}

double LengthOf(const Points& points) {
  double length = 0;
  for (std::size_t i = 1; i < points.size(); ++i) length += points[i - 1].Distance(points[i]);
  return length;
}

// The line or arc that makes a flat or round face, as far as its borders reach. Of a free-form one the border that is
// longest as seen from above tells it.
TopoDS_Shape LineOf(const TopoDS_Face& face, const gp_Pln& plane) {
  const SurfaceForm form = FormOf(face);
  const std::vector<Points> borders = DroppedBorders(face, plane);
  const gp_Dir across = plane.Axis().Direction();
  // Starts inside out, so that the first point sets both ends.
  double low = 1e100, high = -1e100;
  const auto reach = [&](const auto& placeOf) {
    for (const Points& border : borders)
      for (const gp_Pnt& point : border) low = std::min(low, placeOf(point)), high = std::max(high, placeOf(point));
  };
  if (form.kind == SurfaceKind::Plane) {
    const gp_Pnt& foot = borders.at(0).at(0);
    // Lies in both the face and the plane. A face parallel to the plane has no such direction, and
    // the cross product would throw. Places count from the foot, itself a border point, so reaches
    // of -2 and 3 give an edge 5 long.
    const gp_Vec along(form.frame.Direction().Crossed(across));
    reach([&](const gp_Pnt& point) { return gp_Vec(foot, point) * along; });
    return BRepBuilderAPI_MakeEdge(foot.Translated(along * low), foot.Translated(along * high)).Edge();
  }
  if (form.kind == SurfaceKind::Cylinder) {
    const gp_Pnt foot = form.frame.Location();
    const gp_Pnt centre = foot.Translated(gp_Vec(across) * -gp_Vec(plane.Location(), foot).Dot(gp_Vec(across)));
    const gp_Pnt inner = PointAt(face, InnerParameter(face));
    const gp_Vec arm(centre, inner);
    // The X axis points at the face itself, so angles count from there and the jump of atan2
    // between -pi and pi falls on the opposite side. A quarter round seen from its middle spans
    // -pi/4 to pi/4, wherever it lies on the cylinder.
    const gp_Ax2 frame(centre, across, arm - gp_Vec(across) * (arm * gp_Vec(across)));
    reach([&](const gp_Pnt& point) {
      return std::atan2(gp_Vec(centre, point) * gp_Vec(frame.YDirection()),
                        gp_Vec(centre, point) * gp_Vec(frame.XDirection()));
    });
    return BRepBuilderAPI_MakeEdge(gp_Circ(frame, form.radius), low, high).Edge();
  }
  const auto longest = std::max_element(borders.begin(), borders.end(),
                                        [](const Points& a, const Points& b) { return LengthOf(a) < LengthOf(b); });
  // Walks the edges in the same order as DroppedBorders, so the index of the longest border finds
  // its edge. Upright edges drop to a point and have almost no length.
  TopExp_Explorer edge(face, TopAbs_EDGE);
  for (auto i = longest - borders.begin(); i > 0; --i) edge.Next();
  double from, to;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(TopoDS::Edge(edge.Current()), from, to);
  return BRepBuilderAPI_MakeEdge(
             GeomProjLib::ProjectOnPlane(new Geom_TrimmedCurve(curve, from, to), new Geom_Plane(plane), across, false))
      .Edge();
}

}  // namespace

std::optional<gp_Dir> ExtrusionOfFaces(const std::vector<TopoDS_Face>& faces) {
  std::vector<gp_Dir> normals, candidates;
  const auto addTo = [](std::vector<gp_Dir>& directions, const gp_Dir& direction) {
    // Opposite directions count as the same, so the sign of the first one found stays.
    const auto isSame = [&](const gp_Dir& other) { return other.IsParallel(direction, SmoothAngle); };
    if (std::none_of(directions.begin(), directions.end(), isSame)) directions.push_back(direction);
  };
  for (const TopoDS_Face& face : faces) {
    const SurfaceForm form = FormOf(face);
    if (form.kind == SurfaceKind::Cylinder) addTo(candidates, form.frame.Direction());
    if (form.kind == SurfaceKind::Plane) addTo(normals, form.frame.Direction());
  }
  // Whatever runs along two planes that are not parallel must follow their crossing, so two
  // normals suffice: X and Y give Z. Further planes are left to the test below.
  if (normals.size() > 1) addTo(candidates, normals[0].Crossed(normals[1]));
  for (const TopoDS_Face& face : faces)
    for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
      if (const CurveForm form = FormOf(TopoDS::Edge(edge.Current())); form.kind == CurveKind::Line)
        addTo(candidates, form.frame.Direction());
  // The first candidate that fits all faces wins, so axes and crossings go before edges. Without
  // faces there is no candidate, and the result is empty.
  for (const gp_Dir& candidate : candidates)
    if (std::all_of(faces.begin(), faces.end(), [&](const TopoDS_Face& face) { return RunsAlong(face, candidate); }))
      return candidate;
  return {};
}

KernelResult LineOfFaces(const std::vector<TopoDS_Face>& faces, const gp_Pln& plane) {
  std::vector<TopoDS_Shape> lines;
  for (const TopoDS_Face& face : faces) lines.push_back(LineOf(face, plane));
  // The ends of neighbouring edges are computed apart, each from its own face, so they may not
  // meet exactly.
  const KernelResult wire = JoinWires(lines, 2 * LengthTolerance);
  SurfaceMerger merger(wire.shape, false);
  merger.Build();
  return {merger.Shape()};
}

}  // namespace kernel
