/*
 * Makes a map of space move chosen zones stiffly and blends back to the map around them. The
 * constructor samples the edges of each group of faces, joins groups whose boxes touch, fits one
 * stiff move to each zone and then sets how far its blend reaches. Mapping a point afterwards
 * relies on these reaches to keep zones out of each other's way. The sampling and the fit also
 * serve on their own, to tell whether a map acts as a plain move on some points.
 */
#include "RigidZonesKernel.h"

#include <Eigen/Geometry>

#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

std::vector<gp_Pnt> PointsOn(const TopoDS_Edge& edge) {
  constexpr int Steps = 16;
  if (BRep_Tool::Degenerated(edge)) return {};
  const BRepAdaptor_Curve curve(edge);
  const double from = curve.FirstParameter(), step = (curve.LastParameter() - from) / Steps;
  std::vector<gp_Pnt> points;
  for (int i = 0; i <= Steps; i++) points.push_back(curve.Value(from + i * step));
  return points;
}

std::vector<gp_Pnt> PointsOn(const TopoDS_Face& face) {
  constexpr int Steps = 12;
  double box[4];
  BRepTools::UVBounds(face, box[0], box[1], box[2], box[3]);
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  std::vector<gp_Pnt> points;
  // The grid spans the bounds of the face's parameters, so some points may lie in holes or beyond
  // the border, though still on the surface.
  for (int i = 0; i <= Steps; i++)
    for (int j = 0; j <= Steps; j++)
      points.push_back(surface->Value(box[0] + (box[1] - box[0]) * i / Steps, box[2] + (box[3] - box[2]) * j / Steps));
  for (const TopoDS_Edge& edge : EachEdge(face)) std::ranges::copy(PointsOn(edge), std::back_inserter(points));
  return points;
}

static Eigen::Vector3d VectorOf(const gp_Pnt& point) {
  return {point.X(), point.Y(), point.Z()};
}

// The nearest move, by least squares.
static gp_Trsf FitMove(const std::vector<gp_Pnt>& points, const SpaceMap& map) {
  // Needs at least one point: an empty matrix has no largest coefficient.
  Eigen::Matrix3Xd from(3, points.size()), to(3, points.size());
  for (std::size_t i = 0; i < points.size(); i++)
    from.col(i) = VectorOf(points[i]), to.col(i) = VectorOf(map(points[i]));
  if ((from - to).cwiseAbs().maxCoeff() < 1e-9) return gp_Trsf();
  // Without scaling: where the map stretches, the fit still only turns and shifts.
  const Eigen::Matrix4d m = Eigen::umeyama(from, to, false);
  gp_Trsf move;
  move.SetValues(m(0, 0), m(0, 1), m(0, 2), m(0, 3), m(1, 0), m(1, 1), m(1, 2), m(1, 3), m(2, 0), m(2, 1), m(2, 2),
                 m(2, 3));
  return move;
}

std::optional<gp_Trsf> MoveOf(const std::vector<gp_Pnt>& points, const SpaceMap& map) {
  constexpr double Close = 1e-7;
  if (points.empty()) return std::nullopt;
  const gp_Trsf move = FitMove(points, map);
  // A fit comes out even where the map bends, so it counts only if it brings each point to less
  // than 1e-7 from where the map does.
  const auto follows = [&](const gp_Pnt& point) { return point.Transformed(move).Distance(map(point)) < Close; };
  return std::ranges::all_of(points, follows) ? std::optional(move) : std::nullopt;
}

// --- Zones ------------------------------------------------------------------------------------------------------

// How far apart along the axis on which they are farthest; boxes that overlap give a negative number.
static double GapBetween(const Bnd_Box& a, const Bnd_Box& b) {
  // Spans of 0 to 1 and 3 to 4 along x give 2 if the other axes have smaller gaps.
  const gp_Pnt low[] = {a.CornerMin(), b.CornerMin()}, high[] = {a.CornerMax(), b.CornerMax()};
  double gap = -Precision::Infinite();
  for (int axis = 1; axis <= 3; axis++)
    gap = std::max({gap, low[0].Coord(axis) - high[1].Coord(axis), low[1].Coord(axis) - high[0].Coord(axis)});
  return gap;
}

RigidZones::RigidZones(const SpaceMap& map, const std::vector<std::vector<TopoDS_Face>>& zones, bool together)
    : _Map(map) {
  std::vector<gp_Pnt> all;
  for (const std::vector<TopoDS_Face>& faces : zones) {
    Zone zone;
    for (const TopoDS_Face& face : faces) {
      zone.box.Add(BoxOf(face));
      for (const TopoDS_Edge& edge : EachEdge(face)) std::ranges::copy(PointsOn(edge), std::back_inserter(zone.points));
    }
    if (zone.points.empty()) continue;
    all.insert(all.end(), zone.points.begin(), zone.points.end());
    // What grows over a neighbour may reach the next one.
    for (auto other = _Zones.begin(); other != _Zones.end();) {
      if (GapBetween(zone.box, other->box) > LengthTolerance) {
        ++other;
        continue;
      }
      zone.box.Add(other->box);
      zone.points.insert(zone.points.end(), other->points.begin(), other->points.end());
      _Zones.erase(other);
      // The grown box may now touch zones that were passed before, so the search starts over;
      // erasing has made the old iterator invalid, too.
      other = _Zones.begin();
    }
    _Zones.push_back(zone);
  }
  // Reaches need the final boxes, so this waits until the zones are joined. Half a gap for each
  // side keeps blends apart: gaps of 10 and 4 give a reach of 2, unless the box's own diagonal is
  // shorter.
  for (Zone& zone : _Zones) {
    zone.move = FitMove(together ? all : zone.points, map);
    zone.reach = std::sqrt(zone.box.SquareExtent());
    for (const Zone& other : _Zones)
      if (&other != &zone) zone.reach = std::min(zone.reach, GapBetween(zone.box, other.box) / 2);
  }
}

// 1 in the box, 0 out of reach, smooth up to the third derivative in between: splines follow that closely.
double RigidZones::Zone::ShareAt(const gp_Pnt& point) const {
  const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
  double share = 1;
  for (int axis = 1; axis <= 3; axis++) {
    const double away = std::max({0., low.Coord(axis) - point.Coord(axis), point.Coord(axis) - high.Coord(axis)});
    const double t = away / reach;
    if (t >= 1) return 0;
    // Halfway out, at t = 0.5, the factor is 0.5; a point halfway out along two axes gets a share
    // of 0.25.
    share *= 1 - t * t * t * t * (35 - t * (84 - t * (70 - t * 20)));
  }
  return share;
}

gp_Pnt RigidZones::operator()(const gp_Pnt& point) const {
  for (const Zone& zone : _Zones) {
    const double share = zone.ShareAt(point);
    if (share == 0) continue;  // zones do not reach into one another
    const gp_XYZ stiff = point.Transformed(zone.move).XYZ();
    return share == 1 ? gp_Pnt(stiff) : gp_Pnt(stiff * share + _Map(point).XYZ() * (1 - share));
  }
  return _Map(point);
}

// The smallest reach among the zones whose blend gets to the box, as 2 out of 2 and 5; 0 if there
// is none.
double RigidZones::GetFinestDetail(const Bnd_Box& box) const {
  double finest = 0;
  for (const Zone& zone : _Zones)
    if (GapBetween(zone.box, box) < zone.reach) finest = finest == 0 ? zone.reach : std::min(finest, zone.reach);
  return finest;
}

}  // namespace kernel
