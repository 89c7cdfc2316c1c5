/*
 * Draws the edges of a solid as they look along a direction, in one plane across it, and finds
 * where curved faces turn over in that view. FlatBorder takes edges one by one through Add, which
 * drops both ends into the plane, ties them to shared corners and draws the line between.
 * FlatFaceWithin runs one such border for each wire and puts the faces together, while IsSeenPlain
 * draws a single edge. The rest works on the rise, a normal times the direction: RiseOf samples
 * its sign, SheetThrough widens a surface until it changes, and TurnsOf closes in on the lines
 * where it does.
 */
#include "SeenAlongKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <ElCLib.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom2d_Line.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <GeomProjLib.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <ShapeAnalysis_FreeBounds.hxx>
#include <ShapeAnalysis_Surface.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TopExp.hxx>
#include <TopTools_HSequenceOfShape.hxx>
#include <gp_Lin.hxx>

#include "FaceRange.h"
#include "ProfilesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

// Moves a place along the direction only, by what it lacks to the height: looking along Z with a
// height of 5, (1, 2, 3) goes to (1, 2, 5).
gp_Pnt FlatBorder::Flat(const gp_Pnt& place) const {
  return place.Translated(gp_Vec(_Direction) * (_Height - Along(place, _Direction)));
}

// Gives the same vertex to places that lie within SameCorner of it, so that neighbouring lines
// share it and IsSame can tell that two ends meet. The first place to come sets where the corner
// is; later lines have to fit to it.
TopoDS_Vertex FlatBorder::CornerAt(const gp_Pnt& place) {
  for (const TopoDS_Vertex& known : _Corners)
    if (BRep_Tool::Pnt(known).Distance(place) <= SameCorner) return known;
  return _Corners.emplace_back(BRepBuilderAPI_MakeVertex(place));
}

bool FlatBorder::Add(const TopoDS_Edge& edge) {
  // These are the vertices at the first and at the last parameter of the curve, whichever way the
  // edge is turned in its face, so that `start` goes with fraction 0 in the methods below.
  const TopoDS_Vertex start = CornerAt(Flat(BRep_Tool::Pnt(TopExp::FirstVertex(edge)))),
                      end = CornerAt(Flat(BRep_Tool::Pnt(TopExp::LastVertex(edge))));
  // With both ends in one corner there is no chord to draw. An upright straight edge has its
  // middle there too and counts as a point. A full circle seen from above has its middle a
  // diameter away and gives false.
  if (start.IsSame(end))
    return BRep_Tool::Degenerated(edge) || Flat(PointAt(edge, 0.5)).Distance(BRep_Tool::Pnt(start)) <= SameCorner;
  // A line that could not be drawn stays in the list as a null edge, so a border is of no more use
  // after a false. Both callers here stop at that.
  _Lines.push_back(Flattened(edge, start, end));
  return !_Lines.back().IsNull();
}

// The corners grow where the line misses them.
static TopoDS_Edge BetweenCorners(const Handle(Geom_Curve) & line, const TopoDS_Vertex& start,
                                  const TopoDS_Vertex& end) {
  BRep_Builder builder;
  TopoDS_Edge made;
  // The edge gets the curve beneath the trimmed one; where it begins and ends goes into the range
  // that is set last.
  const auto part = Handle(Geom_TrimmedCurve)::DownCast(line);
  builder.MakeEdge(made, part.IsNull() ? line : part->BasisCurve(), LengthTolerance / 10);
  for (const auto& [corner, at, way] : {std::tuple(start, line->FirstParameter(), TopAbs_FORWARD),
                                        std::tuple(end, line->LastParameter(), TopAbs_REVERSED)}) {
    // The corner may already belong to a neighbouring line. UpdateVertex only ever raises a
    // tolerance, so the vertex ends up wide enough for the line that misses it by most.
    builder.UpdateVertex(corner, BRep_Tool::Pnt(corner).Distance(line->Value(at)) + Precision::Confusion());
    builder.Add(made, corner.Oriented(way));
  }
  builder.Range(made, line->FirstParameter(), line->LastParameter());
  return made;
}

TopoDS_Face FlatBorder::Face() const {
  const TopoDS_Wire border = ClosedWireOf(_Lines);
  return border.IsNull() ? TopoDS_Face() : FlatFaceIn(border);
}

// Goes from the simplest line to the most general one: straight, on a given arc, on an arc of its
// own, projected, and last drawn anew. The corners must differ, as the direction between them is
// needed at once; Add sees to that.
TopoDS_Edge FlatBorder::Flattened(const TopoDS_Edge& edge, const TopoDS_Vertex& start, const TopoDS_Vertex& end) const {
  const gp_Pnt from = BRep_Tool::Pnt(start), to = BRep_Tool::Pnt(end);
  const gp_Lin line(from, gp_Dir(gp_Vec(from, to)));
  // The ends are left out, since they are tied to corners anyway. The middle alone would not do: a
  // line bent like an S crosses its chord there, but is off it at 0.2.
  const auto isOn = [&](const auto& curve) {
    return std::ranges::all_of(std::array{0.2, 0.4, 0.5, 0.7, 0.9}, [&](double fraction) {
      return curve.Distance(Flat(PointAt(edge, fraction))) <= SameCorner;
    });
  };
  if (isOn(line)) return BRepBuilderAPI_MakeEdge(start, end);
  // Comes before the arc of its own, as an edge that is a little off a given arc would otherwise
  // get a circle that differs slightly from its neighbour's.
  if (const TopoDS_Edge known = OnArc(edge, start, end); !known.IsNull()) return known;
  // This arc goes through both corners and the middle by the way it is made, so the other
  // fractions decide. A tilted circle is seen as an ellipse, fails there and goes on to the
  // projection.
  const GC_MakeArcOfCircle arc(from, Flat(PointAt(edge, 0.5)), to);
  if (arc.IsDone() && isOn(Handle(Geom_Circle)::DownCast(arc.Value()->BasisCurve())->Circ()))
    return BRepBuilderAPI_MakeEdge(arc.Value(), start, end);
  double first = 0, last = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
  // The last argument keeps the parameters of the edge, so that the first and last parameter of
  // the flat curve still belong to `from` and `to`.
  const Handle(Geom_Curve) flat = GeomProjLib::ProjectOnPlane(new Geom_TrimmedCurve(curve, first, last),
                                                              new Geom_Plane(from, _Direction), _Direction, true);
  // Both ends are only as near to the corners as surfaces meet in them. Where that is too far, the line is drawn anew.
  const auto isNear = [&](const gp_Pnt& corner, double at) {
    return corner.Distance(flat->Value(at)) <= 2 * LengthTolerance;
  };
  if (!isNear(from, flat->FirstParameter()) || !isNear(to, flat->LastParameter())) return Redrawn(edge, start, end);
  return BetweenCorners(flat, start, end);
}

// Takes the first arc that passes by seven places of the edge, both ends among them, within
// LengthTolerance. A null edge says that none does, and Flattened goes on.
TopoDS_Edge FlatBorder::OnArc(const TopoDS_Edge& edge, const TopoDS_Vertex& start, const TopoDS_Vertex& end) const {
  std::array<gp_Pnt, 7> places;
  for (std::size_t i = 0; i < places.size(); ++i)
    places[i] = Flat(PointAt(edge, double(i) / double(places.size() - 1)));
  for (const gp_Circ& arc : _Arcs) {
    // The arc is moved along the direction into the plane of the border but not tilted, so only
    // arcs that lie across the direction can fit.
    const gp_Circ own = arc.Translated(gp_Vec(arc.Location(), Flat(arc.Location())));
    if (std::ranges::any_of(places, [&](const gp_Pnt& place) { return own.Distance(place) > LengthTolerance; }))
      continue;
    const double from = ElCLib::Parameter(own, BRep_Tool::Pnt(start)), to = ElCLib::Parameter(own, BRep_Tool::Pnt(end)),
                 middle = ElCLib::Parameter(own, places[places.size() / 2]);
    // Two corners leave two ways round a circle, and the middle tells which one is meant. From 0
    // to 90 degrees with the middle at 45, 45 comes before 90: it runs along. From 90 to 0 with
    // the same middle, 45 becomes 405 and 0 becomes 360: it runs against.
    const bool runsAlong =
        ElCLib::InPeriod(middle, from, from + 2 * ZavMathPI) < ElCLib::InPeriod(to, from, from + 2 * ZavMathPI);
    // In the second case the arc is cut from `to` to `from` and then turned round, so that either
    // way the piece begins at `start`, as BetweenCorners expects.
    const Handle(Geom_TrimmedCurve) piece =
        runsAlong ? GC_MakeArcOfCircle(own, from, to, true).Value() : GC_MakeArcOfCircle(own, to, from, false).Value();
    return BetweenCorners(piece, start, end);
  }
  return {};
}

// Through places on it, from corner to corner.
TopoDS_Edge FlatBorder::Redrawn(const TopoDS_Edge& edge, const TopoDS_Vertex& start, const TopoDS_Vertex& end) const {
  constexpr int Steps = 16;
  constexpr double Most = 0.02;  // mm: what files miss a corner by
  TColgp_Array1OfPnt places(0, Steps);
  for (int i = 0; i <= Steps; ++i) places(i) = Flat(PointAt(edge, double(i) / Steps));
  const gp_Pnt from = BRep_Tool::Pnt(start), to = BRep_Tool::Pnt(end);
  // An end that is further off than this is not pulled to its corner. The null edge then makes Add
  // return false.
  if (std::max(places(0).Distance(from), places(Steps).Distance(to)) > Most) return {};
  // The outer two of the 17 places are put right into the corners, so that the new line ends there
  // and the edge can take both vertices.
  places(0) = from, places(Steps) = to;
  const GeomAPI_PointsToBSpline line(places, 3, 8, GeomAbs_C2, LengthTolerance / 10);
  return line.IsDone() ? BRepBuilderAPI_MakeEdge(line.Curve(), start, end).Edge() : TopoDS_Edge();
}

// Each wire is drawn and measured on its own; one that cannot be drawn or does not close makes the
// whole result null. The smaller borders are taken to lie within the widest one.
TopoDS_Face FlatFaceWithin(const std::vector<TopoDS_Edge>& edges, const gp_Dir& direction, double height) {
  Handle(TopTools_HSequenceOfShape) all = new TopTools_HSequenceOfShape, wires;
  for (const TopoDS_Edge& edge : edges) all->Append(edge);
  // With `false`, ends are matched by their distance and need not share a vertex, so edges from
  // separate faces can be joined.
  ShapeAnalysis_FreeBounds::ConnectEdgesToWires(all, LengthTolerance, false, wires);
  std::vector<std::pair<double, TopoDS_Face>> faces;
  for (const TopoDS_Shape& wire : *wires) {
    FlatBorder border(direction, height);
    for (const TopoDS_Edge& edge : EachEdge(wire))
      if (!border.Add(edge)) return {};
    const TopoDS_Face face = border.Face();
    if (face.IsNull()) return {};
    faces.emplace_back(MeasureArea(face).amount, face);
  }
  if (faces.empty()) return {};
  // Widest first, compared by area alone, as faces themselves have no order.
  std::ranges::sort(faces, std::greater(), [](const auto& face) { return face.first; });
  BRepBuilderAPI_MakeFace whole(faces[0].second);
  for (std::size_t i = 1; i < faces.size(); ++i) {
    // A window has to run against the outer border. Each face was made on its own, so either may
    // look up or down: where both look the same way their borders run alike, and the window is
    // reversed. One place is enough, as a flat face has the same normal everywhere.
    const bool runsAlike =
        OutwardNormal(faces[0].second, gp_Pnt2d()).Dot(OutwardNormal(faces[i].second, gp_Pnt2d())) > 0;
    const TopoDS_Wire window = BRepTools::OuterWire(faces[i].second);
    whole.Add(runsAlike ? TopoDS::Wire(window.Reversed()) : window);
  }
  return whole;
}

// Any height would do, as only the form of the line counts. An edge seen as a point leaves no
// lines, and then the test of them holds.
bool IsSeenPlain(const TopoDS_Edge& edge, const gp_Dir& direction) {
  FlatBorder drawn(direction, 0);
  return drawn.Add(edge) && std::ranges::all_of(drawn.Lines(), [](const TopoDS_Edge& line) {
           const CurveKind kind = FormOf(line).kind;
           return kind == CurveKind::Line || kind == CurveKind::Circle;
         });
}

// Samples the range of the surface, also where the borders of the face leave it out, so it may
// find more than the face itself shows. The outermost samples stay just off the ends of the range,
// where a pole or a tip may have no normal.
Rise RiseOf(const TopoDS_Face& face, const gp_Dir& direction, double least) {
  Rise found;
  for (const gp_Pnt2d& at : FaceRange(face).Grid({0.001, 0.25, 0.5, 0.75, 0.999})) {
    const double rise = OutwardNormal(face, at).Dot(direction);
    found.isUp = found.isUp || rise > least, found.isDown = found.isDown || rise < -least;
  }
  return found;
}

// A straight line on the low side, swept across the face. For a face of 10 by 4 from the origin of
// the frame and 1 beyond, the line goes from (-1, -1) to (11, -1) and is swept by 6.
static SweptSheet FlatSheetThrough(const TopoDS_Face& face, const gp_Ax3& frame, double beyond) {
  const auto [left, right] = ExtentOf({face}, frame.Location(), frame.XDirection());
  const auto [low, high] = ExtentOf({face}, frame.Location(), frame.YDirection());
  const auto at = [&](double x, double y) {
    return frame.Location().Translated(gp_Vec(frame.XDirection()) * x + gp_Vec(frame.YDirection()) * y);
  };
  const gp_Pnt start = at(left - beyond, low - beyond);
  const TopoDS_Edge line = BRepBuilderAPI_MakeEdge(start, at(right + beyond, low - beyond));
  return {BRepBuilderAPI_MakeWire(line), gp_Ax1(start, frame.YDirection()), high - low + 2 * beyond};
}

namespace {

// What a round face lies on, also where it is stored as a free form, and where it lies there.
struct RoundSurface {
  explicit RoundSurface(const TopoDS_Face& face) : range(face) {
    Handle(Geom_Surface) own = BRep_Tool::Surface(face);
    if (const auto part = Handle(Geom_RectangularTrimmedSurface)::DownCast(own); !part.IsNull())
      own = part->BasisSurface();
    surface = Handle(Geom_ElementarySurface)::DownCast(own);
    if (surface.IsNull()) MakeFrom(FormOf(face), face);
  }
  // The normal is that of the surface, not turned with the face, so only a comparison of signs
  // means something. Where it vanishes, as at a pole, the result is 0, which risesAt takes as
  // turned over: widening stops there.
  double RiseAt(double u, double v, const gp_Dir& along) const {
    gp_Pnt place;
    gp_Vec onU, onV;
    surface->D1(u, v, place, onU, onV);
    const gp_Vec normal = onU.Crossed(onV);
    return normal.Magnitude() > 0 ? normal.Normalized().Dot(gp_Vec(along)) : 0;
  }

  Handle(Geom_ElementarySurface) surface;
  FaceRange range;

 private:
  void MakeFrom(const SurfaceForm& form, const TopoDS_Face& face) {
    if (form.kind == SurfaceKind::Cylinder) surface = new Geom_CylindricalSurface(form.frame, form.radius);
    if (form.kind == SurfaceKind::Cone) surface = new Geom_ConicalSurface(form.frame, form.halfAngle, form.radius);
    if (form.kind == SurfaceKind::Sphere) surface = new Geom_SphericalSurface(form.frame, form.radius);
    if (form.kind == SurfaceKind::Torus) surface = new Geom_ToroidalSurface(form.frame, form.radius, form.minorRadius);
    if (surface.IsNull()) throw KernelFailure("nothing can be swept to this surface", {face});
    ShapeAnalysis_Surface places(surface);
    // The parameters of the stored free form mean nothing on the new surface. The range is
    // therefore built anew, from one inner place outwards over places on the edges.
    const gp_Pnt2d middle = places.ValueOfUV(InnerPoint(face), LengthTolerance);
    range.u1 = range.u2 = middle.X(), range.v1 = range.v2 = middle.Y();
    // Angles are taken within half a turn of the middle, so that a face across the seam stays in
    // one piece: with the middle at 350 degrees, a place at 10 becomes 370.
    const auto near = [](double at, double other, bool isPeriodic) {
      return isPeriodic ? other + std::remainder(at - other, 2 * ZavMathPI) : at;
    };
    for (const TopoDS_Edge& edge : EachEdge(face))
      for (const double fraction : {0., 0.25, 0.5, 0.75, 1.}) {
        const gp_Pnt2d at = places.ValueOfUV(PointAt(edge, fraction), LengthTolerance);
        const double u = near(at.X(), middle.X(), true), v = near(at.Y(), middle.Y(), surface->IsVPeriodic());
        range.u1 = std::min(range.u1, u), range.u2 = std::max(range.u2, u);
        range.v1 = std::min(range.v1, v), range.v2 = std::max(range.v2, v);
      }
  }
};

}  // namespace

SweptSheet SheetThrough(const TopoDS_Face& face, const gp_Dir& along, double beyond) {
  const SurfaceForm form = FormOf(face);
  if (form.kind == SurfaceKind::Plane) return FlatSheetThrough(face, form.frame, beyond);
  RoundSurface round(face);
  const Handle(Geom_ElementarySurface)& surface = round.surface;
  FaceRange& range = round.range;
  const gp_Pnt2d middle = range.At(0.5, 0.5);
  const double rise = round.RiseAt(middle.X(), middle.Y(), along);
  const auto risesAt = [&](double u, double v) { return rise * round.RiseAt(u, v, along) > 0; };
  // Takes the whole step if it can, else halves it 30 times and keeps what still rises the same
  // way. With a step of 0.05 and a turn 0.03 away, 0.025 is taken, 0.0125 and 0.00625 are not, and
  // 0.003125 is.
  const auto widen = [&](double& end, double step, const auto& risesThere) {  // up to where it turns over
    if (risesThere(end + step)) return void(end += step);
    for (int i = 0; i < 30; ++i)
      if (step /= 2; risesThere(end + step)) end += step;
  };
  constexpr double Turn = 0.05;
  // On cylinders and cones v is a length, so `beyond` can be used as it is. On spheres and tori it
  // is an angle, as u is on all of them.
  const bool isStraight = form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone;
  for (const double way : {-1., 1.}) {
    widen(way < 0 ? range.v1 : range.v2, way * (isStraight ? beyond : Turn), [&](double v) {
      return risesAt(range.u1, v) && risesAt((range.u1 + range.u2) / 2, v) && risesAt(range.u2, v);
    });
    widen(way < 0 ? range.u1 : range.u2, way * Turn, [&](double u) {
      // At its ends in the other direction the surface may already run along.
      return std::ranges::all_of(std::array{0.1, 0.5, 0.9},
                                 [&](double part) { return risesAt(u, range.v1 + part * (range.v2 - range.v1)); });
    });
  }
  const auto goesRound = [&] {  // all the way: no slit then runs close beside the face
    return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double part) {
      return risesAt(range.u2 + part * (2 * ZavMathPI - range.Turn()), (range.v1 + range.v2) / 2);
    });
  };
  // For a face of 300 degrees the gap of 60 is looked at 15, 30 and 45 degrees past its end. If it
  // rises alike there, the sheet is closed to a full turn.
  if (range.Turn() > ZavMathPI && goesRound()) range.u2 = range.u1 + 2 * ZavMathPI;
  const gp_Ax3& frame = surface->Position();
  // In a left-handed frame u grows the other way round its axis. The axis is reversed there, so
  // that the sweep from u1 goes over the face and not away from it.
  const gp_Ax1 axis = frame.Direct() ? frame.Axis() : frame.Axis().Reversed();
  const TopoDS_Edge line = BRepBuilderAPI_MakeEdge(surface->UIso(range.u1), range.v1, range.v2);
  return {BRepBuilderAPI_MakeWire(line), axis, range.Turn(), true};
}

// Walks across the range in 16 steps, first in u and then in v, and halves the step in which the
// rise changes its sign. Two changes within one step cancel out and are not seen.
std::vector<TopoDS_Edge> TurnsOf(const TopoDS_Face& face, const gp_Dir& direction) {
  constexpr int Steps = 16;
  const FaceRange range(face);
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  std::vector<TopoDS_Edge> turns;
  for (const bool isAlongV : {true, false}) {
    const double from = isAlongV ? range.u1 : range.v1, to = isAlongV ? range.u2 : range.v2;
    const double first = isAlongV ? range.v1 : range.u1, last = isAlongV ? range.v2 : range.u2;
    const auto rise = [&](double at, double other) {
      return OutwardNormal(face, isAlongV ? gp_Pnt2d(at, other) : gp_Pnt2d(other, at)).Dot(direction);
    };
    const double middle = first + 0.37 * (last - first);
    for (int i = 0; i < Steps; ++i) {
      double low = from + double(i) / Steps * (to - from), high = from + double(i + 1) / Steps * (to - from);
      const bool isUp = rise(low, middle) > 0;
      if (isUp == (rise(high, middle) > 0)) continue;
      for (int k = 0; k < 50; ++k) {
        const double half = (low + high) / 2;
        ((rise(half, middle) > 0) == isUp ? low : high) = half;
      }
      if (std::min(low - from, to - low) < SmoothAngle) continue;  // an edge of the face is there
      // The change was found on one line across the face only. If the rise is not nearly 0 at
      // other places too, the turn does not follow a line of constant u or v and cannot be drawn
      // as one.
      const bool isLine = std::ranges::all_of(std::array{0.05, 0.6, 0.95}, [&](double part) {
        return std::abs(rise(low, first + part * (last - first))) <= SmoothAngle / 10;
      });
      if (!isLine) continue;
      // Such a curve has the other parameter of the surface as its own, so `first` and `last`
      // bound it, and the straight 2D line used for free forms keeps step with it.
      BRepBuilderAPI_MakeEdge turn(isAlongV ? surface->UIso(low) : surface->VIso(low), first, last);
      if (!turn.IsDone()) continue;  // it is a point
      // On a free form the kernel would look for its place for seconds.
      if (BRepAdaptor_Surface(face, false).GetType() > GeomAbs_Torus)
        BRep_Builder().UpdateEdge(turn.Edge(),
                                  isAlongV ? new Geom2d_Line({low, 0}, {0, 1}) : new Geom2d_Line({0, low}, {1, 0}),
                                  face, Precision::Confusion());
      turns.push_back(turn);
    }
  }
  return turns;
}

}  // namespace kernel
