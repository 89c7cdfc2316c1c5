/*
 * Cuts a set of faces with a plane in two passes. The first finds where the edges of each wall run
 * through the plane and makes one vertex for each such edge; the second joins these corners, wall
 * by wall, with lines or arcs that lie in the wall. The second pass waits for the first because
 * the ring must be known to close before anything is drawn. Doubtful cases, such as an edge that
 * ends on the plane, give up the whole section instead of leaving a gap.
 */
#include "WallSectionKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <ElCLib.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <gp_Circ.hxx>
#include <gp_Lin.hxx>

#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

struct Corner {  // where an edge runs through the plane
  TopoDS_Vertex vertex;
  int walls = 0;  // that end there
};

class Section {
 public:
  explicit Section(const gp_Pln& plane) : _Plane(plane) {}

  // Both are false when this cannot tell.
  bool Meet(const TopoDS_Face& wall) {
    // Adds one entry for each call, so the list stays in step with the walls as they are passed
    // in.
    std::vector<int>& corners = _CornersOf.emplace_back();
    for (const TopoDS_Edge& edge : EachEdge(wall))
      if (!BRep_Tool::Degenerated(edge) && !Cross(edge, corners)) return false;
    for (const int corner : corners) ++_Corners[static_cast<std::size_t>(corner)].walls;
    return true;
  }
  bool Cut(const TopoDS_Face& wall, const std::vector<int>& corners) {
    if (corners.empty()) return true;
    const SurfaceForm form = FormOf(wall);
    const gp_Dir& up = _Plane.Axis().Direction();
    if (form.kind == SurfaceKind::Plane && !form.frame.Direction().IsParallel(up, SmoothAngle)) {
      // Both planes hold this direction, so it runs along their common line, and one corner is
      // enough to place it.
      const gp_Lin line(PlaceOf(corners[0]), form.frame.Direction().Crossed(up));
      return Join(
          wall, corners, [&](const gp_Pnt& place) { return ElCLib::Parameter(line, place); }, nullptr);
    }
    if (form.kind != SurfaceKind::Cylinder || !form.frame.Direction().IsParallel(up, SmoothAngle)) return false;
    const gp_Pnt& start = form.frame.Location();
    // Moves the origin of the cylinder along its axis into the plane: from height 0 to a plane at
    // height 7, it is shifted by 7.
    const gp_Pnt centre = start.Translated(gp_Vec(up) * gp_Vec(start, _Plane.Location()).Dot(gp_Vec(up)));
    const gp_Circ circle(gp_Ax2(centre, up), form.radius);
    return Join(
        wall, corners, [&](const gp_Pnt& place) { return ElCLib::Parameter(circle, place); }, &circle);
  }

  // One wall at a corner is an open rim, and three or more are a branch; a ring has exactly two.
  bool IsClosed() const {
    return std::ranges::all_of(_Corners, [](const Corner& corner) { return corner.walls == 2; });
  }
  const std::vector<std::vector<int>>& CornersOfWalls() const { return _CornersOf; }
  const std::vector<TopoDS_Edge>& Edges() const { return _Edges; }

 private:
  gp_Pnt PlaceOf(int corner) const { return BRep_Tool::Pnt(_Corners[static_cast<std::size_t>(corner)].vertex); }

  // The places of an edge, each made once.
  bool Cross(const TopoDS_Edge& edge, std::vector<int>& corners) {
    constexpr int Steps = 16;
    const BRepAdaptor_Curve curve(edge);
    const auto heightAt = [&](double at) {
      return gp_Vec(_Plane.Location(), curve.Value(at)).Dot(gp_Vec(_Plane.Axis().Direction()));
    };
    // The height of a straight edge changes evenly, so its two ends tell everything.
    const int steps = curve.GetType() == GeomAbs_Line ? 1 : Steps;
    double from = curve.FirstParameter(), height = heightAt(from);
    if (std::abs(height) <= LengthTolerance) return false;
    int crossings = 0;
    for (int i = 1; i <= steps; ++i) {
      const double to = ParameterAt(edge, double(i) / steps), next = heightAt(to);
      // Too near the plane to say on which side it is. Past this check the sign of each height can
      // be relied on.
      if (std::abs(next) <= LengthTolerance) return false;
      if (height * next < 0) {
        if (++crossings > 1) return false;
        // The map takes no notice of orientation, so two walls that share an edge find the same
        // corner, and their section edges share its vertex.
        if (!_CornerOf.IsBound(edge)) {
          _CornerOf.Bind(edge, static_cast<int>(_Corners.size()));
          _Corners.push_back({BRepBuilderAPI_MakeVertex(curve.Value(Root(heightAt, from, to, height)))});
        }
        corners.push_back(_CornerOf.Find(edge));
      }
      from = to, height = next;
    }
    return true;
  }
  template <class Height>
  static double Root(const Height& heightAt, double from, double to, double first) {
    const double last = heightAt(to);
    // The first guess is where a straight line between both heights would cross: heights -1 at 0
    // and 3 at 1 give 0.25. For a line that is already the answer; for curves the interval is then
    // halved. The heights must have opposite signs.
    double at = from + (to - from) * first / (first - last);
    for (int i = 0; i < 60 && std::abs(to - from) > 1e-12; ++i) {
      const double height = heightAt(at);
      if (std::abs(height) < 1e-12) break;
      (height * first > 0 ? from : to) = at;
      at = (from + to) / 2;
    }
    return at;
  }

  // What of the line or circle lies in the face.
  template <class Order>
  bool Join(const TopoDS_Face& wall, std::vector<int> corners, const Order& along, const gp_Circ* circle) {
    const auto at = [&](int corner) { return along(PlaceOf(corner)); };
    std::ranges::sort(corners, {}, at);
    int found = 0;
    // A line with four corners has three spans between them, a circle has four, as its last corner
    // leads back to the first.
    for (std::size_t i = 0; i < corners.size() - !circle; ++i) {
      const int from = corners[i], to = corners[(i + 1) % corners.size()];
      // A single corner on a circle would be joined to itself.
      if (from == to) return false;
      const TopoDS_Vertex &first = _Corners[static_cast<std::size_t>(from)].vertex,
                          &last = _Corners[static_cast<std::size_t>(to)].vertex;
      const TopoDS_Edge edge =
          circle ? BRepBuilderAPI_MakeEdge(*circle, first, last).Edge() : BRepBuilderAPI_MakeEdge(first, last).Edge();
      if (edge.IsNull()) return false;
      // Spans whose middle is outside the face are gaps, such as the one across a notch.
      if (LocateInFace(wall, MiddlePoint(edge)) > 0) continue;
      _Edges.push_back(edge), ++found;
    }
    // Each corner should end one edge of this wall: four corners need two edges. Anything else
    // means that a span was misjudged.
    return 2 * found == static_cast<int>(corners.size());
  }

  const gp_Pln _Plane;
  std::vector<Corner> _Corners;
  std::vector<std::vector<int>> _CornersOf;  // walls
  TopTools_DataMapOfShapeInteger _CornerOf;
  std::vector<TopoDS_Edge> _Edges;
};

}  // namespace

std::optional<std::vector<TopoDS_Edge>> WallSection(const std::vector<TopoDS_Face>& walls, const gp_Pln& plane) {
  Section section(plane);
  for (const TopoDS_Face& wall : walls)
    if (!section.Meet(wall)) return {};
  // An empty list, unlike no value, is a definite answer: there is no closed ring.
  if (!section.IsClosed()) return std::vector<TopoDS_Edge>();
  for (std::size_t i = 0; i < walls.size(); ++i)
    if (!section.Cut(walls[i], section.CornersOfWalls()[i])) return {};
  return section.Edges();
}

}  // namespace kernel
