/*
 * Moves the images of face borders, the curves that edges have in the parameters of a surface,
 * where they lead past a seam or round the wrong side of a pole. For seams, the line is found, the
 * ends near it are measured, and those off it are pulled onto it, one parameter after the other.
 * For poles, faces are picked by the length of their pole edges, confirmed by the normals of their
 * neighbours, and led round the other side. Faults are sought on the given shape, but changes go
 * to a copy, as faces may share edges.
 */
#include "FileBordersKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepTools_ReShape.hxx>
#include <Geom2dConvert.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <numbers>

#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

// Ends closer to the seam than Exact count as lying on it; those farther off than Rough are taken
// to belong elsewhere.
constexpr double Exact = 1e-9, Rough = 1e-2;  // surface parameters

struct Seam {
  int across;  // the parameter that is the same all along: 1 or 2
  // Corners of the pieces on this line. An edge that ends at one of them should meet the seam,
  // even if its image ends farther off than the corner's tolerance.
  TopTools_IndexedMapOfShape ends;
  double at = 0, period = 0;

  gp_Vec2d Across(double way) const { return across == 1 ? gp_Vec2d(way, 0) : gp_Vec2d(0, way); }
  // The seam line repeats with each period, and this is its copy closest to a parameter. With at 0
  // and period 6.283, a parameter of 6.27 gives round(0.998) = 1, and so 6.283.
  double Nearest(double parameter) const { return at + std::round((parameter - at) / period) * period; }
};

// Turns a step in the parameters into a length, as tolerances are lengths. On a sphere of radius
// 100, a step of 0.001 in the first parameter is 0.1 long at the equator and nothing at the poles.
double ApartOn(const BRepAdaptor_Surface& surface, const gp_Pnt2d& from, const gp_Vec2d& way) {
  const gp_Pnt2d to = from.Translated(way);
  return surface.Value(from.X(), from.Y()).Distance(surface.Value(to.X(), to.Y()));
}

// What lies twice on the face, in one piece or several, where the surface closes in one of its parameters.
std::optional<Seam> SeamOf(const TopoDS_Face& face, int across) {
  const BRepAdaptor_Surface surface(face, false);
  if (across == 1 ? !surface.IsUPeriodic() : !surface.IsVPeriodic()) return {};
  std::optional<Seam> found;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    if (BRep_Tool::Degenerated(edge) || !BRep_Tool::IsClosed(edge, face)) continue;
    const auto [image, first, last] = ImageOn(face, edge);
    Seam seam{across,
              {},
              image->Value((first + last) / 2).Coord(across),
              across == 1 ? surface.UPeriod() : surface.VPeriod()};
    // An edge with two images may also run along this parameter, as the other seam of a torus
    // does. Its value then differs between the ends, and the edge is passed over.
    if (std::abs(image->Value(first).Coord(across) - image->Value(last).Coord(across)) > Rough) continue;
    const double start = std::round(seam.at / seam.period) * seam.period;  // where the kernel divides
    const gp_Pnt2d middle = image->Value((first + last) / 2);
    if (ApartOn(surface, middle, seam.Across(start - seam.at)) < LengthTolerance) seam.at = start;
    if (!found) found = seam;
    if (std::abs(found->Nearest(seam.at) - seam.at) < Rough) TopExp::MapShapes(edge, TopAbs_VERTEX, found->ends);
  }
  return found;
}

// The image of an edge on a face, and how far both ends are from the seam, if they should lie there: corners of the
// seam, and those that touch its line farther on.
struct Border {
  TopoDS_Edge edge;
  Handle(Geom2d_Curve) image;
  double first = 0, last = 0, startOff = 0, endOff = 0;

  bool IsOff() const { return std::max(std::abs(startOff), std::abs(endOff)) > Exact; }
  Handle(Geom2d_Curve) Mended(const Seam& seam) const;
};

std::vector<Border> BordersAt(const Seam& seam, const TopoDS_Face& face) {
  constexpr double Farthest = 4;  // times the tolerance of a corner
  const BRepAdaptor_Surface surface(face, false);
  std::vector<Border> borders;
  for (TopExp_Explorer it(face.Oriented(TopAbs_FORWARD), TopAbs_EDGE); it.More(); it.Next()) {
    Border border{TopoDS::Edge(it.Current()), {}};
    border.image = BRep_Tool::CurveOnSurface(border.edge, face, border.first, border.last);
    if (border.image.IsNull()) return {};
    for (const bool isEnd : {false, true}) {
      const TopoDS_Vertex end = isEnd ? TopExp::LastVertex(border.edge) : TopExp::FirstVertex(border.edge);
      const gp_Pnt2d here = border.image->Value(isEnd ? border.last : border.first);
      const double way = seam.Nearest(here.Coord(seam.across)) - here.Coord(seam.across);
      if (std::abs(way) > Rough) continue;
      const double off = ApartOn(surface, here, seam.Across(way)), near = BRep_Tool::Tolerance(end);
      // An end at a corner that is not the seam's counts as touching the line only within that
      // corner's tolerance. Otherwise it is merely close by and keeps an offset of 0.
      if (!seam.ends.Contains(end) && off > near) continue;
      // One end too far off leaves the whole face as it is: with an empty list AreOff is false and
      // MeetSeam changes nothing. A corner tolerance of 0.001 allows 0.004, or twice
      // LengthTolerance if that is more.
      if (off > std::max(Farthest * near, 2 * LengthTolerance)) return {};
      (isEnd ? border.endOff : border.startOff) = way;
    }
    borders.push_back(border);
  }
  return borders;
}

// The same line, pulled sideways to the seam at its ends, and less and less in between.
Handle(Geom2d_Curve) Border::Mended(const Seam& seam) const {
  if (std::abs(startOff - endOff) < Exact / 100)
    return Handle(Geom2d_Curve)::DownCast(image->Translated(seam.Across((startOff + endOff) / 2)));
  const Handle(Geom2d_BSplineCurve) spline =
      Geom2dConvert::CurveToBSplineCurve(new Geom2d_TrimmedCurve(image, first, last));
  const int degree = spline->Degree();
  const TColStd_Array1OfReal& knots = spline->KnotSequence();
  for (int i = 1; i <= spline->NbPoles(); i++) {
    double place = 0;  // of the pole along the curve
    // A pole's place is the mean of the knots that follow its own, as many as the degree. With
    // degree 3 and knots 0 0 0 0 1 1 1 1 the poles lie at 0, 1/3, 2/3 and 1. A startOff of 0.003
    // and an endOff of 0 then move them by 0.003, 0.002, 0.001 and 0.
    for (int k = 1; k <= degree; k++) place += knots(i + k) / degree;
    const double share = (place - first) / (last - first);
    spline->SetPole(i, spline->Pole(i).Translated(seam.Across(startOff * (1 - share) + endOff * share)));
  }
  return Handle(Geom2d_Curve)(spline);
}

bool AreOff(const std::vector<Border>& borders) {
  return std::ranges::any_of(borders, [](const Border& border) { return border.IsOff(); });
}

bool HasSeamOff(const TopoDS_Face& face) {
  for (const int across : {1, 2})
    if (const std::optional<Seam> seam = SeamOf(face, across); seam && AreOff(BordersAt(*seam, face))) return true;
  return false;
}

void MeetSeam(const TopoDS_Face& face, const Seam& seam) {
  const BRep_Builder builder;
  const std::vector<Border> borders = BordersAt(seam, face);
  for (const Border& border : borders) {
    const TopoDS_Edge edge = TopoDS::Edge(border.edge.Oriented(TopAbs_FORWARD));
    const double tolerance = BRep_Tool::Tolerance(edge);
    if (!BRep_Tool::IsClosed(border.edge, face)) {
      if (border.IsOff()) builder.UpdateEdge(edge, border.Mended(seam), face, tolerance);
    } else if (border.edge.Orientation() == TopAbs_FORWARD) {
      for (const Border& back : borders)
        if (back.edge.IsSame(edge) && back.edge.Orientation() == TopAbs_REVERSED)
          builder.UpdateEdge(edge, border.Mended(seam), back.Mended(seam), face, tolerance);
    }
  }
  for (const Border& border : borders)
    if (border.IsOff()) AdmitDeviation(border.edge, Precision::Infinite());
}

}  // namespace

KernelResult WithSeamsMet(const TopoDS_Shape& shape) {
  std::vector<TopoDS_Face> wrong;
  for (const TopoDS_Face& face : EachFace(shape))
    if (HasSeamOff(face)) wrong.push_back(face);
  KernelResult same{shape};
  if (wrong.empty()) return same;
  BRepBuilderAPI_Copy copy(shape);  // faces may share edges and surfaces with others
  for (const TopoDS_Face& face : wrong)
    for (const int across : {1, 2}) {
      // The seam is sought anew for the second parameter, so that on a surface closed in both it
      // works with the images the first pass has already moved.
      const TopoDS_Face own = TopoDS::Face(copy.ModifiedShape(face));
      if (const std::optional<Seam> seam = SeamOf(own, across)) MeetSeam(own, *seam);
    }
  return StepOf({shape}, copy.Shape(), ImagesOf(copy));
}

namespace {

constexpr double Turn = 2 * std::numbers::pi;

struct Stretch {  // of a border, in the parameters of the surface and in the border's direction
  TopoDS_Edge edge;
  Handle(Geom2d_Curve) image;
  double first, last;  // of the edge
  gp_Pnt2d from, to;
  bool IsAtPole() const { return BRep_Tool::Degenerated(edge); }
};

std::vector<Stretch> StretchesOf(const TopoDS_Shape& wire, const TopoDS_Face& face) {
  std::vector<Stretch> stretches;
  for (const TopoDS_Edge& each : EachPart<TopoDS_Edge>(wire)) {
    Stretch next{each, {}, 0, 0, {}, {}};
    next.image = BRep_Tool::CurveOnSurface(next.edge, face, next.first, next.last);
    if (next.image.IsNull()) return {};
    next.from = next.image->Value(next.first), next.to = next.image->Value(next.last);
    if (next.edge.Orientation() == TopAbs_REVERSED) std::swap(next.from, next.to);
    stretches.push_back(next);
  }
  for (size_t i = 1; i < stretches.size(); i++) {  // a border may name its edges in any order
    const gp_Pnt2d end = stretches[i - 1].to;
    std::iter_swap(stretches.begin() + i,
                   std::min_element(stretches.begin() + i, stretches.end(), [&](const Stretch& a, const Stretch& b) {
                     return a.from.Distance(end) < b.from.Distance(end);
                   }));
  }
  return stretches;
}

bool GoesTheLongWay(const TopoDS_Face& face) {
  const GeomAbs_SurfaceType type = BRepAdaptor_Surface(face, false).GetType();
  if (type != GeomAbs_Sphere && type != GeomAbs_Torus && type != GeomAbs_SurfaceOfRevolution) return false;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    if (!BRep_Tool::Degenerated(edge)) continue;
    const auto [image, first, last] = ImageOn(face, edge);
    const double way = image.IsNull() ? 0 : std::abs(image->Value(first).X() - image->Value(last).X());
    // Half a turn has no shorter side, and a full turn closes round the pole, so both are left
    // out. A way of 4.71 lies between 3.14 and 6.28 and counts; one of 1.57 is already the short
    // way.
    if (way > Turn / 2 + 1e-6 && way < Turn - 1e-6) return true;
  }
  return false;
}

// Whether the face runs on into its neighbours with the material on the other side, and into none as it should.
bool FoldsBack(const TopoDS_Face& face, const TopTools_IndexedDataMapOfShapeListOfShape& facesOfEdge) {
  constexpr double Smooth = 0.9999;
  int folds = 0;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    const TopTools_ListOfShape& sides = facesOfEdge.FindFromKey(edge);
    if (BRep_Tool::Degenerated(edge) || sides.Extent() != 2) continue;
    const auto normalOf = [&](const TopoDS_Shape& side) {
      return OutwardNormal(TopoDS::Face(side), ParameterOn(TopoDS::Face(side), edge, ParameterAt(edge, 0.5)));
    };
    const double both = normalOf(sides.First()).Dot(normalOf(sides.Last()));
    // A single smooth passage into a neighbour shows that the face lies as it should, whatever the
    // other edges say. Normals within about 0.8 degrees of each other count as smooth.
    if (both > Smooth) return false;
    if (both < -Smooth) folds++;
  }
  return folds > 0;
}

// Follows the border anew, with each pole passed on its other side; what comes after it moves by a turn.
bool PassPoles(const TopoDS_Shape& wire, const TopoDS_Face& face) {
  const BRep_Builder builder;
  TopLoc_Location place;
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
  double shift = 0;
  const std::vector<Stretch> stretches = StretchesOf(wire, face);
  for (const Stretch& stretch : stretches) {
    const double before = shift;
    // A pole edge from 0 to 4.71 gets a shift of -6.28 and then ends at -1.57, the short way
    // round. The stretches after it move along by -6.28, until the other pole, passed from 4.71 to
    // 0, adds 6.28 again.
    if (stretch.IsAtPole()) shift += stretch.to.X() > stretch.from.X() ? -Turn : Turn;
    if (before == 0 && shift == 0) continue;
    Handle(Geom2d_Curve) image = Handle(Geom2d_Curve)::DownCast(stretch.image->Copy());
    image->Translate(gp_Vec2d(shift, 0));
    double first = stretch.first, last = stretch.last;
    if (stretch.IsAtPole()) {
      gp_Pnt2d from = stretch.from.Translated(gp_Vec2d(before, 0)), to = stretch.to.Translated(gp_Vec2d(shift, 0));
      if (stretch.edge.Orientation() == TopAbs_REVERSED) std::swap(from, to);
      // The line is measured by its length from its start, so the range becomes 0 to that length.
      // Its direction is the edge's own, hence the swap for reversed edges.
      image = new Geom2d_Line(from, gp_Dir2d(gp_Vec2d(from, to)));
      first = 0, last = from.Distance(to);
    }
    builder.UpdateEdge(stretch.edge, image, surface, place, BRep_Tool::Tolerance(stretch.edge));
    builder.Range(stretch.edge, surface, place, first, last);
    if (stretch.IsAtPole()) builder.Range(stretch.edge, first, last);
  }
  // The shifts must cancel out, or the border would end a turn away from where it began. A border
  // that passes a single pole therefore fails here.
  return !stretches.empty() && std::abs(shift) < 1e-9;
}

}  // namespace

KernelResult WithBordersRoundPoles(const TopoDS_Shape& shape) {
  KernelResult result{shape};
  std::vector<TopoDS_Face> wrong;
  for (const TopoDS_Face& face : EachFace(shape))
    if (GoesTheLongWay(face)) wrong.push_back(face);
  if (wrong.empty()) return result;
  TopTools_IndexedDataMapOfShapeListOfShape facesOfEdge;
  TopExp::MapShapesAndAncestors(shape, TopAbs_EDGE, TopAbs_FACE, facesOfEdge);
  std::erase_if(wrong, [&](const TopoDS_Face& face) { return !FoldsBack(face, facesOfEdge); });
  if (wrong.empty()) return result;

  BRepBuilderAPI_Copy copy(shape);  // the given edges keep their images
  BRepTools_ReShape exchanged;
  const BRep_Builder builder;
  for (const TopoDS_Face& old : wrong) {
    const TopoDS_Face face = TopoDS::Face(copy.ModifiedShape(old));
    const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
    TopoDS_Shape turned = forward.EmptyCopied();  // its border runs the other way round, with the same edges
    for (const TopoDS_Shape& wire : EachPart(forward)) {
      // One border that cannot be led round gives up the repair of all faces; result still holds
      // the given shape.
      if (!PassPoles(wire, forward)) return result;
      // Led round the other side, a border that ran counterclockwise in the parameters runs
      // clockwise. Reversing the wire puts the material inside it again, and reversing the face
      // below gives the edges back the directions their neighbours expect.
      builder.Add(turned, wire.Reversed());
    }
    exchanged.Replace(face, turned.Oriented(TopAbs::Reverse(face.Orientation())));
  }
  result = StepOf({shape}, copy.Shape(), ImagesOf(copy));
  result.Then(StepOf(result.shape, exchanged));
  return result;
}

}  // namespace kernel
