/*
 * Decides where points lie by counting how often a ray to the right crosses polylines along the
 * face's edges; an odd count means inside. The constructors build the lines once, join their ends
 * exactly and box each one, so that a point beside a box needs only one test against a chord. On
 * flat faces, a point near a bent edge goes on to a finer line, then to the edge itself and at
 * last to the whole face. On bent faces, closeness to the border simply gives 0.
 */
#include "FlatRegionKernel.h"

#include <BRepAdaptor_Curve2d.hxx>
#include <ElSLib.hxx>

#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// The clamp keeps the foot between both ends, so this is the distance to the segment and not to
// the endless line. A segment of no length gives the distance to its single point instead of a
// division by zero.
double DistanceTo(const gp_Pnt2d& from, const gp_Pnt2d& to, const gp_Pnt2d& point) {
  const gp_Vec2d way(from, to);
  const double length = way.SquareMagnitude();
  const double part = length > 0 ? std::clamp(gp_Vec2d(from, point) * way / length, 0., 1.) : 0;
  return from.Translated(way * part).Distance(point);
}

constexpr int Steps = 32;  // of a bent edge, and of a piece of it

// Whether a way from the point to the right runs through the line.
bool PassesLeftOf(const gp_Pnt2d& at, const gp_Pnt2d& from, const gp_Pnt2d& to) {
  // An end level with the point counts as below it, so that two lines through a corner at that
  // height count once: from (0, 1), the line (2, 0)-(2, 1) does not count, but (2, 1)-(2, 3) does.
  // Level lines never count, which also keeps the division from zero.
  return (from.Y() <= at.Y()) != (to.Y() <= at.Y()) &&
         at.X() < from.X() + (at.Y() - from.Y()) / (to.Y() - from.Y()) * (to.X() - from.X());
}
// For many lines, one after the other, all of them in a box that the point lies beside: their ends tell.
bool PassesLeftOf(const gp_Pnt2d& at, const BorderLine& line) {
  return PassesLeftOf(at, line.points.front(), line.points.back());
}

}  // namespace

FlatRegion::FlatRegion(const TopoDS_Face& face) : _Face(face), _Plane(FormOf(face).frame) {
  for (const TopoDS_Edge& each : EachEdge(face)) {
    Border& border = _Borders.emplace_back();
    border.edge = each;
    border.line = LineOf(border.edge, BRepAdaptor_Curve(border.edge).GetType() == GeomAbs_Line ? 1 : Steps);
    // Lines end in the very same point: through any gap between them the outside would leak in.
    const auto endAt = [&](gp_Pnt2d& end, const TopoDS_Vertex& corner) {
      if (corner.IsNull()) return;
      const gp_Pnt2d place = Flat(BRep_Tool::Pnt(corner));
      // Small offsets stay out of the sag, so that a straight edge keeps 0 and Locate can answer
      // without finer lines. Larger ones widen it, as the line now leaves the edge to reach the
      // corner.
      if (const double off = place.Distance(end); off > LengthTolerance)
        border.line.sag = std::max(border.line.sag, off);
      end = place;
    };
    endAt(border.line.points.front(), TopExp::FirstVertex(border.edge));
    endAt(border.line.points.back(), TopExp::LastVertex(border.edge));
    for (const gp_Pnt2d& point : border.line.points) border.box.Add(point);
    border.box.Enlarge(border.line.sag + LengthTolerance);
  }
}

// The sag is twice the largest distance found between the middle of a step and its chord, as the
// curve may bulge more elsewhere: 0.1 gives 0.2. A single step is taken as straight and keeps 0.
template <class At>
static BorderLine LineThrough(const At& at, int steps) {
  BorderLine line{{at(0)}};
  for (int i = 1; i <= steps; ++i) {
    line.points.push_back(at(i));
    if (steps > 1) line.sag = std::max(line.sag, 2 * DistanceTo(line.points[i - 1], line.points[i], at(i - 0.5)));
  }
  return line;
}

BorderLine FlatRegion::LineOf(const TopoDS_Edge& edge, int steps, double from, double to) const {
  const BRepAdaptor_Curve curve(edge);
  const auto at = [&](double step) { return Flat(curve.Value(ParameterAt(edge, from + step / steps * (to - from)))); };
  return LineThrough(at, steps);
}

const BorderLine& FlatRegion::FineLineOf(const Border& border, std::size_t piece) const {
  const std::vector<gp_Pnt2d>& rough = border.line.points;
  // Only the first call makes the slots; later ones leave the size alone, so references handed out
  // before stay valid.
  border.fine.resize(rough.size() - 1);
  std::optional<BorderLine>& fine = border.fine[piece];
  if (fine) return *fine;
  const auto pieces = static_cast<double>(border.fine.size());
  fine = LineOf(border.edge, Steps, static_cast<double>(piece) / pieces, static_cast<double>(piece + 1) / pieces);
  // The finer line stands in for one rough piece in the count, so it must begin and end in exactly
  // the same points. The shift goes into its sag.
  for (auto [end, place] : {std::pair(&fine->points.front(), rough[piece]), {&fine->points.back(), rough[piece + 1]}}) {
    fine->sag = std::max(fine->sag, end->Distance(place));
    *end = place;
  }
  return *fine;
}

gp_Pnt2d FlatRegion::Flat(const gp_Pnt& point) const {
  double u, v;
  ElSLib::Parameters(_Plane, point, u, v);
  return {u, v};
}

int FlatRegion::Locate(const gp_Pnt& point) const {
  const gp_Pnt2d at = Flat(point);
  const gp_Pnt foot = ElSLib::Value(at.X(), at.Y(), _Plane);
  bool isInside = false, isClose = false;
  const auto pass = [&](const gp_Pnt2d& from, const gp_Pnt2d& to) { isInside ^= PassesLeftOf(at, from, to); };
  for (const Border& border : _Borders) {
    if (border.box.IsOut(at)) {
      isInside ^= PassesLeftOf(at, border.line);
      continue;
    }
    const std::vector<gp_Pnt2d>& rough = border.line.points;
    bool isAtEdge = false;
    for (std::size_t i = 0; i + 1 < rough.size(); ++i) {
      // Farther off than the edge strays from this piece, both cross the ray equally often, as far
      // as odd and even go.
      if (DistanceTo(rough[i], rough[i + 1], at) > border.line.sag + LengthTolerance) {
        pass(rough[i], rough[i + 1]);
        continue;
      }
      if (border.line.sag == 0) return 0;
      const BorderLine& fine = FineLineOf(border, i);
      for (std::size_t k = 0; k + 1 < fine.points.size(); ++k) {
        pass(fine.points[k], fine.points[k + 1]);
        isAtEdge = isAtEdge || DistanceTo(fine.points[k], fine.points[k + 1], at) <= fine.sag + LengthTolerance;
      }
    }
    if (!isAtEdge) continue;
    if (ProjectOnEdge(border.edge, foot).distance <= LengthTolerance) return 0;
    isClose = true;
  }
  // Near an edge but not on it, the count may be off by one, so the slower search of the whole
  // face decides.
  return isClose ? LocateInFace(_Face, foot) : isInside ? -1 : 1;
}

// A period of 0 marks a direction that does not repeat. Locate moves points to within half a
// period of the middle, so the borders have to lie there, too.
BentRegion::BentRegion(const TopoDS_Face& face, const BRepAdaptor_Surface& surface)
    : _Period(surface.IsUPeriodic() ? surface.UPeriod() : 0, surface.IsVPeriodic() ? surface.VPeriod() : 0),
      _Middle((surface.FirstUParameter() + surface.LastUParameter()) / 2,
              (surface.FirstVParameter() + surface.LastVParameter()) / 2) {
  double tolerance = BRep_Tool::Tolerance(face);
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    tolerance = std::max(tolerance, BRep_Tool::Tolerance(edge));
    const BRepAdaptor_Curve2d curve(edge, face);
    const int steps = curve.GetType() == GeomAbs_Line ? 1 : Steps;
    const auto at = [&](double step) {
      const double part = step / steps;
      return curve.Value((1 - part) * curve.FirstParameter() + part * curve.LastParameter());
    };
    _Borders.emplace_back().line = LineThrough(at, steps);
  }
  _Tolerance = 2 * std::max({surface.UResolution(tolerance), surface.VResolution(tolerance), Precision::PConfusion()});
  _IsClosed = Close();
}

// Lines end in the very same point: through any gap between them the outside would leak in.
bool BentRegion::Close() {
  // Ends still waiting for a partner. An end that comes within tolerance of one moves onto it, and
  // both are done; a line that closes on itself pairs its own ends. Any left over mean a gap, and
  // Locate then gives 0 for every point.
  std::vector<gp_Pnt2d*> open;
  for (Border& border : _Borders)
    for (gp_Pnt2d* end : {&border.line.points.front(), &border.line.points.back()}) {
      const auto other =
          std::ranges::find_if(open, [&](const gp_Pnt2d* one) { return one->Distance(*end) <= _Tolerance; });
      if (other == open.end()) {
        open.push_back(end);
        continue;
      }
      border.line.sag = std::max(border.line.sag, (*other)->Distance(*end));
      *end = **other;
      open.erase(other);
    }
  // The boxes have to wait until here, since joining moves ends and widens sags.
  for (Border& border : _Borders) {
    for (const gp_Pnt2d& point : border.line.points) border.box.Add(point);
    border.box.Enlarge(border.line.sag + _Tolerance);
  }
  return open.empty();
}

int BentRegion::Locate(gp_Pnt2d at) const {
  if (!_IsClosed) return 0;
  // Whole periods are taken off until the point lies nearest the middle: with a period of 6.28 and
  // the middle at 3.14, 7 becomes 0.72.
  for (const int i : {1, 2})
    if (const double period = _Period.Coord(i); period > 0)
      at.SetCoord(i, at.Coord(i) - period * std::round((at.Coord(i) - _Middle.Coord(i)) / period));
  bool isInside = false;
  for (const Border& border : _Borders) {
    if (border.box.IsOut(at)) {
      isInside ^= PassesLeftOf(at, border.line);
      continue;
    }
    const std::vector<gp_Pnt2d>& points = border.line.points;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
      if (DistanceTo(points[i], points[i + 1], at) <= border.line.sag + _Tolerance) return 0;
      isInside ^= PassesLeftOf(at, points[i], points[i + 1]);
    }
  }
  return isInside ? -1 : 1;
}

}  // namespace kernel
