/*
 * Builds edges and faces from borders, which are lists of edges in running order, and gives the
 * edges their images, the curves in a surface's parameters that a curved face needs.
 * RunningEdgesOf reads a border from a wire, and FaceWithBorders makes a face of such borders. On
 * the way AddImages hands the end of each image to the next, so that they join on round surfaces,
 * where the same point has many parameters.
 */
#include "FaceBorderKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepLib.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom2d_Line.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <GeomProjLib.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Plane.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt.hxx>

#include "CrossingKernel.h"
#include "PointSearchKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

using Hint = std::function<gp_Pnt2d(const gp_Pnt&)>;

constexpr double PRECISION = 1e-7;

// Sooner known than the kernel says so, which samples the whole of a spline surface first.
bool LeavesSpline(const Handle(Geom_Curve) & curve, double first, double last, const Handle(Geom_Surface) & surface) {
  const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface);
  if (spline.IsNull()) return false;
  const PointSearch search(spline);
  // One place off the surface is enough; finding all three does not prove that the rest of the
  // curve lies on it.
  return std::ranges::any_of(std::array{(first + last) / 2, first, last},
                             [&](double at) { return !search.Find(curve->Value(at), LengthTolerance); });
}

// `start` is where the image before this one ended. Without it, `hint` at the middle of the edge
// decides on which turn of a round surface the image lies.
bool AddImage(const TopoDS_Face& face, const TopoDS_Edge& edge, const std::optional<gp_Pnt2d>& start,
              const Hint& hint) {
  const Handle(Geom_Surface) surface = WholeSurfaceOf(face);
  double first = 0, last = 0, tolerance = PRECISION;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
  if (curve.IsNull()) return false;  // a pole, which lies on its old surface alone
  const double middle = (first + last) / 2;
  // Free-form curves that touch the line at which a surface begins are followed from their middle. So are all on spline
  // surfaces, which the kernel samples anew for each point of a curve.
  const bool isRound = surface->IsUPeriodic() || surface->IsVPeriodic(), goesRound = isRound && IsFree(curve);
  const bool isFollowed = goesRound || (!isRound && surface->IsKind(STANDARD_TYPE(Geom_BSplineSurface)));
  if (!goesRound && LeavesSpline(curve, first, last, surface)) return false;
  Handle(Geom2d_Curve) image;
  if (!isFollowed) image = GeomProjLib::Curve2d(curve, first, last, surface, tolerance);
  // The kernel ends circles on a torus at the line where that begins.
  if (image.IsNull() || image->FirstParameter() > first + PRECISION || image->LastParameter() < last - PRECISION)
    image = ImageOn(Sheet(surface), {curve, first, last}, hint(curve->Value(middle)));
  if (image.IsNull()) return false;
  // A reversed edge runs from `last` to `first`, so it is its `last` that must meet the end before
  // it.
  const gp_Pnt2d at = image->Value(start ? (edge.Orientation() == TopAbs_REVERSED ? last : first) : middle);
  const gp_Pnt2d wanted = start ? *start : hint(curve->Value(middle));
  const auto turns = [](double from, double to, double period) { return std::round((to - from) / period) * period; };
  // Whole turns keep the image on the same points. With a period of 6.28, from 0.1 to a wanted
  // 6.2, 6.1 / 6.28 rounds to 1 and it moves by 6.28.
  image->Translate(gp_Vec2d(surface->IsUPeriodic() ? turns(at.X(), wanted.X(), surface->UPeriod()) : 0,
                            surface->IsVPeriodic() ? turns(at.Y(), wanted.Y(), surface->VPeriod()) : 0));
  TopLoc_Location place;
  const Handle(Geom_Surface) own = BRep_Tool::Surface(face, place);
  const BRep_Builder builder;
  // Computed on the whole surface, but stored under the face's own surface and location, by which
  // CurveOnSurface finds it again.
  builder.UpdateEdge(edge, image, own, place, std::max(tolerance, PRECISION));
  builder.Range(edge, own, place, first, last);
  // A small arc on a ball or cone has a free form as its image. So has a straight edge that leans a little on a round
  // face, but that one follows it.
  const bool isExact = !IsFree(curve) && (image->IsKind(STANDARD_TYPE(Geom2d_Line)) ||
                                          GeomAdaptor_Curve(curve).GetType() == GeomAbs_Line);
  if (!isExact) {
    // BRepLib passes over edges that are already marked as having the same parameter, so the mark
    // must go first.
    builder.SameParameter(edge, Standard_False);
    BRepLib::SameParameter(edge, 1e-6);
  }
  return true;
}

bool AddImages(const TopoDS_Face& face, RunningEdges border, const Hint& hint) {
  if (!Handle(Geom_Plane)::DownCast(WholeSurfaceOf(face)).IsNull()) return true;
  double first = 0, last = 0;
  const auto known = [&](const TopoDS_Edge& edge) {
    return !BRep_Tool::CurveOnSurface(edge, face, first, last).IsNull();
  };
  // An edge with a known image settles the turn for those after it. The border is a copy, so the
  // caller's order stays, but the images go into the edges they share.
  if (auto start = std::ranges::find_if(border, known); start != border.end())
    std::rotate(border.begin(), start, border.end());
  std::optional<gp_Pnt2d> end;
  for (const TopoDS_Edge& edge : border) {
    if (!known(edge) && !AddImage(face, edge, end, hint)) return false;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
    end = image->Value(edge.Orientation() == TopAbs_REVERSED ? first : last);
  }
  return true;
}

// The middle of the image of the edge whose own middle is nearest. Poles are left out, as their
// distance is never less than `least`; without any image the result is (0, 0).
gp_Pnt2d ParameterNear(const TopoDS_Face& face, const gp_Pnt& point) {
  gp_Pnt2d nearest;
  double least = RealLast();
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    const ImagePiece image = ImageOn(face, edge);
    const double distance = BRep_Tool::Degenerated(edge) ? least : MiddlePoint(edge).SquareDistance(point);
    if (!image.curve.IsNull() && distance < least) least = distance, nearest = image.Middle();
  }
  return nearest;
}

}  // namespace

// One parameter more than points closes the curve: with 4 points and 5 parameters, it is back at
// the first point at the fifth. Null when the interpolation fails.
Handle(Geom_BSplineCurve) SplineThrough(const std::vector<gp_Pnt>& points, const std::vector<double>& parameters) {
  const Handle(TColgp_HArray1OfPnt) places = new TColgp_HArray1OfPnt(1, int(points.size()));
  const Handle(TColStd_HArray1OfReal) stations = new TColStd_HArray1OfReal(1, int(parameters.size()));
  std::ranges::copy(points, places->begin());
  std::ranges::copy(parameters, stations->begin());
  GeomAPI_Interpolate spline(places, stations, parameters.size() > points.size(), 1e-9);
  spline.Perform();
  return spline.IsDone() ? spline.Curve() : nullptr;
}

// Nothing is checked here: `from` must lie at `piece.first` and `to` at `piece.last`.
TopoDS_Edge EdgeAlong(const CurvePiece& piece, const TopoDS_Vertex& from, const TopoDS_Vertex& to, double tolerance) {
  const BRep_Builder builder;
  TopoDS_Edge edge;
  builder.MakeEdge(edge, piece.curve, tolerance);
  builder.Add(edge, from.Oriented(TopAbs_FORWARD));
  builder.Add(edge, to.Oriented(TopAbs_REVERSED));
  builder.Range(edge, piece.first, piece.last);
  return edge;
}

// The arc runs through `over`; with the three points in one line there is no circle, and Value()
// throws.
TopoDS_Face FaceBeyondArc(const gp_Pnt& corner, const gp_Pnt& from, const gp_Pnt& over, const gp_Pnt& to) {
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(corner, from),
                                  BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, over, to).Value()),
                                  BRepBuilderAPI_MakeEdge(to, corner));
  return BRepBuilderAPI_MakeFace(outline.Wire(), true).Face();
}

RunningEdges RunningEdgesOf(const TopoDS_Face& face, const TopoDS_Wire& wire) {
  RunningEdges edges;
  const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
  for (BRepTools_WireExplorer it(wire, forward); it.More(); it.Next()) edges.push_back(it.Current());
  // The explorer follows connected edges and may stop early; an incomplete border is given back as
  // none.
  if (int(edges.size()) != wire.NbChildren()) return {};
  // Walked forward, then turned as a whole: a, b, c become c, b, a, each reversed, so that they
  // still run end to end.
  if (face.Orientation() == TopAbs_REVERSED) {
    std::reverse(edges.begin(), edges.end());
    for (TopoDS_Edge& edge : edges) edge.Reverse();
  }
  return edges;
}

// The wires are added while the copy is forward, so they must be oriented as for a forward face;
// its orientation comes last.
TopoDS_Face WithWires(const TopoDS_Face& face, const std::vector<TopoDS_Shape>& wires) {
  TopoDS_Shape other = face.EmptyCopied().Oriented(TopAbs_FORWARD);
  for (const TopoDS_Shape& wire : wires) BRep_Builder().Add(other, wire);
  return TopoDS::Face(other.Oriented(face.Orientation()));
}

// `kept` and `borders` are oriented as seen in `like`. For a reversed face both are turned back
// here, since the face is put together forward and reversed at the end. Null when an edge gets no
// image.
TopoDS_Face FaceWithBorders(const TopoDS_Face& like, const std::vector<TopoDS_Shape>& kept,
                            const std::vector<RunningEdges>& borders, const Hint& given) {
  const Hint hint = given ? given : [&](const gp_Pnt& point) { return ParameterNear(like, point); };
  const bool reversed = like.Orientation() == TopAbs_REVERSED;
  TopoDS_Face face = TopoDS::Face(like.EmptyCopied().Oriented(TopAbs_FORWARD));
  const BRep_Builder builder;
  for (const TopoDS_Shape& wire : kept) builder.Add(face, reversed ? wire.Reversed() : wire);
  for (const RunningEdges& border : borders) {
    if (!AddImages(face, border, hint)) return {};
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    for (const TopoDS_Edge& edge : border) builder.Add(wire, reversed ? edge.Reversed() : TopoDS_Shape(edge));
    wire.Closed(Standard_True);
    builder.Add(face, wire);
  }
  face.Orientation(like.Orientation());
  return face;
}

}  // namespace kernel
