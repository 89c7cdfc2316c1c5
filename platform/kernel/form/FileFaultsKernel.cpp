/*
 * Mends or removes parts of a shape that would make later work on it fail: absent curves, faces as
 * thin as a needle, edges that bound nothing, invalid borders, corners with needlessly large
 * tolerances, and images that miss a seam or go the wrong way round a pole. The repairs first look
 * for their fault and return the given shape if there is none. Otherwise they change a copy or
 * exchange single parts, and return the new shape as a step from the old one. The faces found
 * faulty by the check are handed to the mending of borders, which accepts a result only if it
 * passes that check again.
 */
#include "FileFaultsKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <BRepTools_ReShape.hxx>
#include <Geom2dConvert.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <Geom_Plane.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Face.hxx>
#include <ShapeFix_Wire.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TopTools_MapOfShape.hxx>
#include <numbers>

#include "Cells.h"
#include "CheckLimits.h"
#include "EditEffort.h"
#include "FaceBorderKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "TolerancesKernel.h"
#include "WorkCosts.h"

inline namespace kernel {

namespace {

// Edges at a pole are a single point in space and have no curve there by nature, so they are not
// counted.
bool LacksCurve(const TopoDS_Edge& edge) {
  double first = 0, last = 0;
  return !BRep_Tool::Degenerated(edge) && BRep_Tool::Curve(edge, first, last).IsNull();
}
// Looks for an image on whatever surface the edge has one, as a single image is enough to work out
// the curve in space.
bool LacksAll(const TopoDS_Edge& edge) {
  TopLoc_Location place;
  double first = 0, last = 0;
  Handle(Geom2d_Curve) image;
  Handle(Geom_Surface) surface;
  BRep_Tool::CurveOnSurface(edge, image, surface, place, first, last);
  return image.IsNull() && LacksCurve(edge);
}

// Planes need none.
bool LacksImages(const TopoDS_Face& face) {
  TopLoc_Location place;
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
  // For a plane the kernel works out the image from the curve in space whenever it is asked for.
  if (surface.IsNull() || surface->IsKind(STANDARD_TYPE(Geom_Plane))) return false;
  return std::ranges::any_of(EachEdge(face), [&](auto& edge) { return ImageOn(face, edge).curve.IsNull(); });
}

void AddImages(const TopoDS_Face& face) {
  for (const TopoDS_Shape& wire : EachPart(face.Oriented(TopAbs_FORWARD))) {
    // A face may also hold single vertices, which have no edges to repair.
    if (wire.ShapeType() != TopAbs_WIRE) continue;
    ShapeFix_Wire repair(TopoDS::Wire(wire), TopoDS::Face(face.Oriented(TopAbs_FORWARD)), LengthTolerance);
    repair.FixEdgeCurves();
  }
}

}  // namespace

KernelResult WithMissingCurves(const TopoDS_Shape& shape) {
  if (std::ranges::none_of(EachEdge(shape), LacksCurve) && std::ranges::none_of(EachFace(shape), LacksImages))
    return {shape};
  // Curves and images are worked out from each other. An edge with neither has nothing to start
  // from, so the shape is left alone altogether.
  if (std::ranges::any_of(EachEdge(shape), LacksAll)) return {shape};
  const KernelResult mended = OrNone([&] {
    BRepBuilderAPI_Copy copy(shape, false);  // the given edges stay as they are
    // Curves in space come first, built from the images that exist. The missing images are then
    // made from the curves, so the two loops must keep this order.
    for (const TopoDS_Edge& edge : EachEdge(copy.Shape()))
      if (LacksCurve(edge)) BRepLib::BuildCurve3d(edge);
    for (const TopoDS_Face& face : EachFace(copy.Shape()))
      if (LacksImages(face)) AddImages(face);
    return StepOf({shape}, copy.Shape(), ImagesOf(copy));
  });
  return mended.shape.IsNull() ? KernelResult{shape} : mended;
}

namespace {

// How far one edge lies beside the other, at most.
double Apart(const TopoDS_Edge& one, const TopoDS_Edge& other) {
  const CurvePiece piece = PieceOf(one), beside = PieceOf(other);
  double most = 0;
  for (const double share : {0., 0.25, 0.5, 0.75, 1.}) {
    const gp_Pnt point = piece.curve->Value(std::lerp(piece.first, piece.last, share));
    // The nearest place may lie beyond the end of the piece, so it is held within its range.
    // Measured from one edge alone, a short edge beside a longer one would seem to be 0 apart,
    // which is why SidesOfNeedle asks both ways.
    const double at = std::clamp(NearestParameter(beside, point), beside.first, beside.last);
    most = std::max(most, point.Distance(beside.curve->Value(at)));
  }
  return most;
}

// The two edges of a needle; none for other faces.
std::vector<TopoDS_Edge> SidesOfNeedle(const TopoDS_Face& face) {
  constexpr double Long = 10;  // times as long as wide
  std::vector<TopoDS_Edge> sides;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    if (sides.size() == 2) return {};
    sides.push_back(edge);
  }
  if (sides.size() != 2 || sides[0].IsSame(sides[1])) return {};
  for (const TopoDS_Edge& side : sides)
    if (BRep_Tool::Degenerated(side) || PieceOf(side).curve.IsNull()) return {};
  const TopoDS_Vertex start = TopExp::FirstVertex(sides[0], true), end = TopExp::LastVertex(sides[0], true);
  // With their orientation counted in, the sides must form a ring: the first runs from start to
  // end, the second comes back to start. A side closed in itself has start and end in one corner
  // and is no side of a needle.
  if (start.IsSame(end) || !start.IsSame(TopExp::LastVertex(sides[1], true))) return {};
  const double apart = std::max(Apart(sides[0], sides[1]), Apart(sides[1], sides[0]));
  // With corners 0.02 apart, a width of 0.001 makes a needle if it is below LengthTolerance, as
  // 0.02 is more than 0.01. A width of 0.003 does not, as ten times that is 0.03.
  const bool isNeedle = apart < LengthTolerance && BRep_Tool::Pnt(start).Distance(BRep_Tool::Pnt(end)) > Long * apart;
  return isNeedle ? sides : std::vector<TopoDS_Edge>();
}

}  // namespace

KernelResult WithoutNeedleFaces(const TopoDS_Shape& shape) {
  KernelResult result{shape};
  std::vector<TopoDS_Face> needles;
  for (const TopoDS_Face& face : EachFace(shape))
    if (!SidesOfNeedle(face).empty()) needles.push_back(face);
  if (needles.empty()) return result;

  const BRep_Builder builder;
  const FaceGraph graph(shape);
  BRepTools_ReShape exchanged;
  TopTools_MapOfShape taken;  // one needle beside another stays
  for (const TopoDS_Face& needle : needles) {
    const std::vector<TopoDS_Edge> sides = SidesOfNeedle(needle);
    if (taken.Contains(sides[0]) || taken.Contains(sides[1])) continue;
    const int index = graph.FindFace(needle);
    const std::vector<int>& links = graph.LinksOf(index);
    // Each side must lead to one other face. With a free side, or one where more faces meet, the
    // needle stays.
    if (links.size() != 2) continue;
    const auto isDropped = [&](int link) { return graph.Edge(link).IsSame(sides[1]); };
    const int behind = graph.Across(isDropped(links[0]) ? links[0] : links[1], index);
    if (behind < 0 || behind == index) continue;

    // It runs around the face behind the needle as the one it takes the place of does.
    const TopoDS_Face& face = graph.Face(behind);
    // The copy keeps the curve and images of the first side, so the face beyond that side needs
    // nothing new. The corners are not copied along and have to be added again.
    TopoDS_Edge next = TopoDS::Edge(sides[0].EmptyCopied().Oriented(TopAbs_FORWARD));
    for (const TopoDS_Shape& end : EachPart(sides[0].Oriented(TopAbs_FORWARD))) builder.Add(next, end);
    // Two sides with the same orientation have curves that run against each other: one goes from A
    // to B, the other from B to A. The new edge runs like the first, so it has to be reversed
    // where it stands in for the second.
    const bool isTurned = sides[0].Orientation() == sides[1].Orientation();  // around the needle they run in a ring
    if (!IsFlat(face)) {
      TopLoc_Location place;
      const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
      const ImagePiece old = ImageOn(TopoDS::Face(face.Oriented(TopAbs_FORWARD)), sides[1]);
      if (old.curve.IsNull() || !place.IsIdentity()) continue;
      // The face behind has an image of the dropped side alone. The new one is made from the curve
      // of the kept side, with the middle of the old image handed in, as on a closed surface one
      // curve has images whole periods apart.
      AddImage(next, ImageOn(Sheet(surface), PieceOf(sides[0]), old.Middle()), surface, place);
    }
    // The tolerance now reaches the side that is gone, with a hundredth to spare: sides 0.004
    // apart give 0.00404. A larger tolerance is kept, as the builder does not lower it.
    builder.UpdateEdge(next, 1.01 * Apart(sides[0], sides[1]));
    for (const TopoDS_Edge& side : sides) taken.Add(side);
    exchanged.Replace(sides[0].Oriented(TopAbs_FORWARD), next);
    exchanged.Replace(sides[1].Oriented(TopAbs_FORWARD), isTurned ? next.Reversed() : next);
    exchanged.Remove(needle);
  }
  return StepOf(shape, exchanged);
}

namespace {

// Parts with these orientations lie inside or outside a face without being a limit of its
// material.
bool IsLoose(const TopoDS_Shape& part) {
  return part.Orientation() == TopAbs_INTERNAL || part.Orientation() == TopAbs_EXTERNAL;
}

bool HasLooseEdges(const TopoDS_Shape& face) {
  // The orientations are read as stored, not combined with those of the face and the wire around
  // them.
  for (TopoDS_Iterator wire(face, false); wire.More(); wire.Next()) {
    if (IsLoose(wire.Value())) return true;
    for (TopoDS_Iterator edge(wire.Value(), false); edge.More(); edge.Next())
      if (IsLoose(edge.Value())) return true;
  }
  return false;
}

TopoDS_Shape BorderedOnly(const TopoDS_Face& face) {
  std::vector<TopoDS_Shape> borders;
  for (const TopoDS_Shape& wire : EachPart(face.Oriented(TopAbs_FORWARD))) {
    if (IsLoose(wire)) continue;
    TopoDS_Shape border = wire.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (const TopoDS_Shape& edge : EachPart(wire.Oriented(TopAbs_FORWARD)))
      if (!IsLoose(edge)) BRep_Builder().Add(border, edge);
    // A wire made of loose edges alone is empty by now and is dropped.
    if (border.NbChildren() == 0) continue;
    border.Closed(true);
    // The edges were gathered from the wire turned forward, so its orientation is put back once,
    // here. Taking them from the wire as it stands would count it twice.
    borders.push_back(border.Oriented(wire.Orientation()));
  }
  return WithWires(face, borders);
}

}  // namespace

KernelResult WithoutLooseEdges(const TopoDS_Shape& shape) {
  if (std::ranges::none_of(EachFace(shape), HasLooseEdges)) return {shape};
  BRepTools_ReShape exchanged;
  for (const TopoDS_Face& face : EachFace(shape))
    if (HasLooseEdges(face)) exchanged.Replace(face, BorderedOnly(face));
  return StepOf(shape, exchanged);
}

static bool IsValidFace(const TopoDS_Shape& face) {
  EditEffort::Spend(CostOfCheck(face));
  // The effort is counted before the check runs. A face with more borders than ManyBorders passes
  // as valid without being checked.
  return face.NbChildren() > CheckLimits::ManyBorders || BRepCheck_Analyzer(face).IsValid();
}

// Rough edges may cross just beyond the corner where they meet: then its tolerance is only a little too small. Arcs
// that nearly touch there cross farther on.
static void WidenCorners(const TopoDS_Shape& face, int times) {
  const TopTools_IndexedMapOfShape corners = CellsIn(face, TopAbs_VERTEX);
  for (int i = 0; i < times && !IsValidFace(face); i++)
    std::for_each(corners.cbegin(), corners.cend(), [](const TopoDS_Shape& corner) {
      const TopoDS_Vertex& vertex = TopoDS::Vertex(corner);
      // Each round doubles the tolerances up to LengthTolerance, and the rounds end as soon as the
      // face is valid. Four rounds take 0.0001 to 0.0016 at most. A tolerance already above the
      // limit stays, as the builder does not lower it.
      BRep_Builder().UpdateVertex(vertex, std::min(2 * BRep_Tool::Tolerance(vertex), LengthTolerance));
    });
}

static std::optional<KernelResult> Mended(const TopoDS_Shape& shape, const std::vector<TopoDS_Shape>& wrong,
                                          int widenings) {
  BRepBuilderAPI_Copy copy(shape);  // the given edges keep their tolerances
  const Handle(ShapeBuild_ReShape) exchanged = new ShapeBuild_ReShape;
  for (const TopoDS_Shape& face : wrong) {
    const TopoDS_Face own = TopoDS::Face(copy.ModifiedShape(face));
    WidenCorners(own, widenings);
    if (IsValidFace(own)) continue;
    const Handle(ShapeFix_Face) repair = new ShapeFix_Face(own);
    // All repairs note their exchanges in one place, so an edge changed for one face is changed
    // for its neighbour too.
    repair->SetContext(exchanged);
    repair->SetPrecision(LengthTolerance / 100);
    repair->SetMaxTolerance(LengthTolerance);
    repair->Perform();
  }
  KernelResult result = StepOf({shape}, copy.Shape(), ImagesOf(copy));
  result.Then(StepOf(result.shape, *exchanged));
  // A repair that splits, adds or drops faces or edges is refused, even if the outcome would be
  // valid.
  for (const TopAbs_ShapeEnum kind : {TopAbs_FACE, TopAbs_EDGE})
    if (CellsIn(result.shape, kind).Extent() != CellsIn(shape, kind).Extent()) return {};
  const TopTools_IndexedMapOfShape mended = CellsIn(result.shape, TopAbs_FACE);
  // Every face is checked, not just the mended ones, since wider corners and changed edges also
  // belong to their neighbours.
  return std::all_of(mended.cbegin(), mended.cend(), IsValidFace) ? std::optional(result) : std::nullopt;
}

// How far the edges and their images on the faces end beside a corner.
static double NeededReach(const TopoDS_Vertex& corner, const TopTools_IndexedDataMapOfShapeListOfShape& edgesOf,
                          const TopTools_IndexedDataMapOfShapeListOfShape& facesOf) {
  const gp_Pnt place = BRep_Tool::Pnt(corner);
  double reach = Precision::Confusion();
  for (const TopoDS_Shape& each : edgesOf.FindFromKey(corner)) {
    const TopoDS_Edge& edge = TopoDS::Edge(each);
    // The kernel expects the tolerance of a corner to be no smaller than that of the edges that
    // end there.
    reach = std::max(reach, BRep_Tool::Tolerance(edge));
    const double at = BRep_Tool::Parameter(corner, edge);
    double first = 0, last = 0;
    if (const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last); !curve.IsNull())
      reach = std::max(reach, curve->Value(at).Distance(place));
    // The image on each face may end somewhere else than the curve in space, so its end is put on
    // the surface and measured as well.
    for (const TopoDS_Shape& face : facesOf.FindFromKey(edge))
      reach = std::max(reach, PointAt(TopoDS::Face(face), ParameterOn(TopoDS::Face(face), edge, at)).Distance(place));
  }
  return reach;
}

KernelResult WithCornersInReach(const TopoDS_Shape& shape) {
  constexpr double Needless = 10;  // times what is needed
  KernelResult result{shape};
  std::vector<TopoDS_Vertex> far;
  const TopTools_IndexedMapOfShape corners = CellsIn(shape, TopAbs_VERTEX);
  for (int i = 1; i <= corners.Extent(); i++)
    if (const TopoDS_Vertex& corner = TopoDS::Vertex(corners(i)); BRep_Tool::Tolerance(corner) > CheckLimits::Gap)
      far.push_back(corner);
  if (far.empty()) return result;
  TopTools_IndexedDataMapOfShapeListOfShape edgesOf, facesOf;
  TopExp::MapShapesAndAncestors(shape, TopAbs_VERTEX, TopAbs_EDGE, edgesOf);
  TopExp::MapShapesAndAncestors(shape, TopAbs_EDGE, TopAbs_FACE, facesOf);
  BRepTools_ReShape exchanged;
  for (const TopoDS_Vertex& corner : far) {
    const double needed = NeededReach(corner, edgesOf, facesOf);
    // With 0.002 needed, a tolerance of 0.015 stays, as it is below 0.02. One of 0.05 is replaced
    // by 0.00202.
    if (BRep_Tool::Tolerance(corner) < Needless * needed) continue;
    TopoDS_Vertex next;
    // A new vertex is needed because the builder can raise the tolerance of an existing one but
    // not lower it.
    BRep_Builder().MakeVertex(next, BRep_Tool::Pnt(corner), 1.01 * needed);
    exchanged.Replace(corner.Oriented(TopAbs_FORWARD), next);
  }
  return StepOf(shape, exchanged);
}

std::vector<TopoDS_Shape> FaultyFaces(const TopoDS_Shape& shape) {
  constexpr int MostFaces = 1000;  // a fifth of a millisecond each
  const TopTools_IndexedMapOfShape faces = CellsIn(shape, TopAbs_FACE);
  std::vector<TopoDS_Shape> faulty;
  // Larger shapes are not checked at all and give an empty list, so an empty list does not prove
  // that the faces are valid.
  if (faces.Extent() <= MostFaces)
    std::copy_if(faces.cbegin(), faces.cend(), std::back_inserter(faulty), std::not_fn(IsValidFace));
  return faulty;
}

KernelResult WithBordersMended(const TopoDS_Shape& shape, const std::vector<TopoDS_Shape>& faulty) {
  constexpr int Little = 1, Much = 4;
  // Each try starts from a fresh copy. The first doubles the corner tolerances once; the second,
  // up to sixteen times the old value, runs if the first has no acceptable outcome.
  for (const int widenings : {Little, Much})
    if (const auto mended = faulty.empty() ? std::nullopt : Mended(shape, faulty, widenings)) return *mended;
  return {shape};
}

namespace {

constexpr double Exact = 1e-9, Rough = 1e-2;  // surface parameters

struct Seam {
  int across;  // the parameter that is the same all along: 1 or 2
  TopTools_IndexedMapOfShape ends;
  double at = 0, period = 0;

  gp_Vec2d Across(double way) const { return across == 1 ? gp_Vec2d(way, 0) : gp_Vec2d(0, way); }
  double Nearest(double parameter) const { return at + std::round((parameter - at) / period) * period; }
};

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
    if (std::abs(image->Value(first).Coord(across) - image->Value(last).Coord(across)) > Rough) continue;
    // Moves the line to the nearest whole number of periods if that is less than LengthTolerance
    // away in space. With a period of 6.283185, a seam read as 6.2831 is moved to 6.283185.
    const double start = std::round(seam.at / seam.period) * seam.period;  // where the kernel divides
    const gp_Pnt2d middle = image->Value((first + last) / 2);
    if (ApartOn(surface, middle, seam.Across(start - seam.at)) < LengthTolerance) seam.at = start;
    if (!found) found = seam;
    // The first piece sets the line. Later ones add their corners if they lie on it or whole
    // periods away from it.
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
  // An edge is visited once for each place it has in the border, so one on the seam comes twice,
  // forward and reversed.
  for (TopExp_Explorer it(face.Oriented(TopAbs_FORWARD), TopAbs_EDGE); it.More(); it.Next()) {
    Border border{TopoDS::Edge(it.Current()), {}};
    border.image = BRep_Tool::CurveOnSurface(border.edge, face, border.first, border.last);
    if (border.image.IsNull()) return {};
    for (const bool isEnd : {false, true}) {
      // These are the corners in the edge's own direction, so they fit first and last whatever its
      // orientation is.
      const TopoDS_Vertex end = isEnd ? TopExp::LastVertex(border.edge) : TopExp::FirstVertex(border.edge);
      const gp_Pnt2d here = border.image->Value(isEnd ? border.last : border.first);
      const double way = seam.Nearest(here.Coord(seam.across)) - here.Coord(seam.across);
      if (std::abs(way) > Rough) continue;
      const double off = ApartOn(surface, here, seam.Across(way)), near = BRep_Tool::Tolerance(end);
      if (!seam.ends.Contains(end) && off > near) continue;
      if (off > std::max(Farthest * near, 2 * LengthTolerance)) return {};
      (isEnd ? border.endOff : border.startOff) = way;
    }
    borders.push_back(border);
  }
  return borders;
}

// The same line, pulled sideways to the seam at its ends, and less and less in between.
Handle(Geom2d_Curve) Border::Mended(const Seam& seam) const {
  // Ends that are equally far off need a mere shift, which keeps a line a line instead of making
  // it a spline.
  if (std::abs(startOff - endOff) < Exact / 100)
    return Handle(Geom2d_Curve)::DownCast(image->Translated(seam.Across((startOff + endOff) / 2)));
  const Handle(Geom2d_BSplineCurve) spline =
      Geom2dConvert::CurveToBSplineCurve(new Geom2d_TrimmedCurve(image, first, last));
  const int degree = spline->Degree();
  const TColStd_Array1OfReal& knots = spline->KnotSequence();
  for (int i = 1; i <= spline->NbPoles(); i++) {
    double place = 0;  // of the pole along the curve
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
  // Everything is measured before the first edge is changed, so that no offset is taken from an
  // image already moved.
  const std::vector<Border> borders = BordersAt(seam, face);
  for (const Border& border : borders) {
    const TopoDS_Edge edge = TopoDS::Edge(border.edge.Oriented(TopAbs_FORWARD));
    const double tolerance = BRep_Tool::Tolerance(edge);
    if (!BRep_Tool::IsClosed(border.edge, face)) {
      if (border.IsOff()) builder.UpdateEdge(edge, border.Mended(seam), face, tolerance);
    } else if (border.edge.Orientation() == TopAbs_FORWARD) {
      // An edge on the seam takes both its images in one call. The forward visit therefore looks
      // up the reversed one, and the reversed visit does nothing.
      for (const Border& back : borders)
        if (back.edge.IsSame(edge) && back.edge.Orientation() == TopAbs_REVERSED)
          builder.UpdateEdge(edge, border.Mended(seam), back.Mended(seam), face, tolerance);
    }
  }
  // Runs after all images are in place, so that each edge is looked at in its final state.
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
    // One edge without an image empties the whole list, which PassPoles reports as failure.
    if (next.image.IsNull()) return {};
    next.from = next.image->Value(next.first), next.to = next.image->Value(next.last);
    if (next.edge.Orientation() == TopAbs_REVERSED) std::swap(next.from, next.to);
    stretches.push_back(next);
  }
  // The stretch that starts nearest to the end of the last one comes next. After an end at (1, 0),
  // one that starts at (1, 0) is taken before one at (1, 1). PassPoles relies on this order, as
  // its shift carries over from stretch to stretch.
  for (size_t i = 1; i < stretches.size(); i++) {  // a border may name its edges in any order
    const gp_Pnt2d end = stretches[i - 1].to;
    std::iter_swap(stretches.begin() + i,
                   std::min_element(stretches.begin() + i, stretches.end(), [&](const Stretch& a, const Stretch& b) {
                     return a.from.Distance(end) < b.from.Distance(end);
                   }));
  }
  return stretches;
}

// Finds candidates alone: a face that rightly covers three quarters of a sphere looks the same
// here, and FoldsBack tells them apart.
bool GoesTheLongWay(const TopoDS_Face& face) {
  const GeomAbs_SurfaceType type = BRepAdaptor_Surface(face, false).GetType();
  if (type != GeomAbs_Sphere && type != GeomAbs_Torus && type != GeomAbs_SurfaceOfRevolution) return false;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    if (!BRep_Tool::Degenerated(edge)) continue;
    const auto [image, first, last] = ImageOn(face, edge);
    const double way = image.IsNull() ? 0 : std::abs(image->Value(first).X() - image->Value(last).X());
    if (way > Turn / 2 + 1e-6 && way < Turn - 1e-6) return true;
  }
  return false;
}

// Whether the face runs on into its neighbours with the material on the other side, and into none as it should.
bool FoldsBack(const TopoDS_Face& face, const TopTools_IndexedDataMapOfShapeListOfShape& facesOfEdge) {
  constexpr double Smooth = 0.9999;
  int folds = 0;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    // The map has to come from the whole shape, as the neighbours are missing otherwise and an
    // unknown edge raises an error.
    const TopTools_ListOfShape& sides = facesOfEdge.FindFromKey(edge);
    if (BRep_Tool::Degenerated(edge) || sides.Extent() != 2) continue;
    const auto normalOf = [&](const TopoDS_Shape& side) {
      return OutwardNormal(TopoDS::Face(side), ParameterOn(TopoDS::Face(side), edge, ParameterAt(edge, 0.5)));
    };
    const double both = normalOf(sides.First()).Dot(normalOf(sides.Last()));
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
    if (stretch.IsAtPole()) shift += stretch.to.X() > stretch.from.X() ? -Turn : Turn;
    // Stretches before the first pole stay where they are and need no new image.
    if (before == 0 && shift == 0) continue;
    Handle(Geom2d_Curve) image = Handle(Geom2d_Curve)::DownCast(stretch.image->Copy());
    image->Translate(gp_Vec2d(shift, 0));
    double first = stretch.first, last = stretch.last;
    if (stretch.IsAtPole()) {
      gp_Pnt2d from = stretch.from.Translated(gp_Vec2d(before, 0)), to = stretch.to.Translated(gp_Vec2d(shift, 0));
      if (stretch.edge.Orientation() == TopAbs_REVERSED) std::swap(from, to);
      image = new Geom2d_Line(from, gp_Dir2d(gp_Vec2d(from, to)));
      first = 0, last = from.Distance(to);
    }
    builder.UpdateEdge(stretch.edge, image, surface, place, BRep_Tool::Tolerance(stretch.edge));
    builder.Range(stretch.edge, surface, place, first, last);
    // An edge at a pole has no curve in space that its range must fit, so the general range can
    // follow the new line.
    if (stretch.IsAtPole()) builder.Range(stretch.edge, first, last);
  }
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
  // The map of neighbours is built after the simpler test has found candidates, as most of the
  // work lies in comparing normals along their edges.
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
      if (!PassPoles(wire, forward)) return result;
      builder.Add(turned, wire.Reversed());
    }
    // Both the wires and the face are turned, so within the shell each edge keeps its direction
    // while the normal of the face changes sides.
    exchanged.Replace(face, turned.Oriented(TopAbs::Reverse(face.Orientation())));
  }
  result = StepOf({shape}, copy.Shape(), ImagesOf(copy));
  // The exchange was noted for faces of the copy, so it has to follow the step that leads from the
  // given shape to that copy.
  result.Then(StepOf(result.shape, exchanged));
  return result;
}

}  // namespace kernel
