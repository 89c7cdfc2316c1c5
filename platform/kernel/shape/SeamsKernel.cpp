/*
 * Mends faces on surfaces closed in U where border curves end slightly beside the seam in
 * parameter space. WithSeamsMet picks the faces for which IsOff holds, copies the shape and lets
 * MeetSeam rewrite the images on the copy. Both rest on SeamOf, which finds the seam line and its
 * vertices, and on BordersAt, which measures how far the ends of each border are from it.
 * Border::Mended then shifts the curve by these distances.
 */
#include "SeamsKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2dConvert.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <cmath>
#include <optional>
#include <vector>

#include "NormalFormKernel.h"
#include "OutcomeKernel.h"

inline namespace kernel {

namespace {

// An end closer than Rough is taken as meant for the seam, and one farther off than Exact is
// mended.
constexpr double Exact = 1e-7, Rough = 1e-2;  // surface parameters

struct Seam {
  TopTools_IndexedMapOfShape ends;
  double at = 0, period = 0;

  // The seam repeats with the period: at 0 with a period of 6.2832, a parameter of 6.28 gives
  // 6.2832.
  double Nearest(double parameter) const { return at + std::round((parameter - at) / period) * period; }
};

// What lies twice on the face, in one piece or several, where it runs along the axis of a surface that closes around
// that.
std::optional<Seam> SeamOf(const TopoDS_Face& face) {
  const BRepAdaptor_Surface surface(face, false);
  if (!surface.IsUPeriodic()) return {};
  std::optional<Seam> found;
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    // Only an edge with two images on the face can be a seam.
    if (BRep_Tool::Degenerated(edge) || !BRep_Tool::IsClosed(edge, face)) continue;
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
    Seam seam{{}, image->Value((first + last) / 2).X(), surface.UPeriod()};
    if (std::abs(image->Value(first).X() - image->Value(last).X()) > Rough) continue;
    // Snaps to a multiple of the period: 6.279 becomes 6.2832, since the seam edge may itself be
    // drawn a little aside.
    if (const double start = std::round(seam.at / seam.period) * seam.period; std::abs(start - seam.at) < Rough)
      seam.at = start;  // where the kernel divides
    if (!found) found = seam;
    // Further pieces of the same line add their vertices, also when their image lies a whole
    // period away.
    if (std::abs(found->Nearest(seam.at) - seam.at) < Rough) TopExp::MapShapes(edge, TopAbs_VERTEX, found->ends);
  }
  return found;
}

// The image of an edge on a face, and how far both ends are from the seam, if they should lie there.
struct Border {
  TopoDS_Edge edge;
  Handle(Geom2d_Curve) image;
  double first = 0, last = 0, startOff = 0, endOff = 0;

  bool IsOff() const { return std::max(std::abs(startOff), std::abs(endOff)) > Exact; }
  Handle(Geom2d_Curve) Mended() const;
};

std::vector<Border> BordersAt(const Seam& seam, const TopoDS_Face& face) {
  std::vector<Border> borders;
  for (TopExp_Explorer it(face.Oriented(TopAbs_FORWARD), TopAbs_EDGE); it.More(); it.Next()) {
    Border border{TopoDS::Edge(it.Current()), {}};
    border.image = BRep_Tool::CurveOnSurface(border.edge, face, border.first, border.last);
    // With one image missing the list comes back empty, so IsOff leaves the face alone.
    if (border.image.IsNull()) return {};
    const auto off = [&](const TopoDS_Vertex& end, double at) {
      // The way is signed: adding it to U brings the end onto the seam.
      const double there = border.image->Value(at).X(), way = seam.Nearest(there) - there;
      return seam.ends.Contains(end) && std::abs(way) < Rough ? way : 0;
    };
    border.startOff = off(TopExp::FirstVertex(border.edge), border.first);
    border.endOff = off(TopExp::LastVertex(border.edge), border.last);
    borders.push_back(border);
  }
  return borders;
}

// The same line, pulled sideways to the seam at its ends, and less and less in between.
Handle(Geom2d_Curve) Border::Mended() const {
  // Equal shifts at both ends need no conversion; the curve keeps its kind and its range.
  if (std::abs(startOff - endOff) < Exact / 100)
    return Handle(Geom2d_Curve)::DownCast(image->Translated(gp_Vec2d((startOff + endOff) / 2, 0)));
  const Handle(Geom2d_BSplineCurve) spline =
      Geom2dConvert::CurveToBSplineCurve(new Geom2d_TrimmedCurve(image, first, last));
  const int degree = spline->Degree();
  const TColStd_Array1OfReal& knots = spline->KnotSequence();
  for (int i = 1; i <= spline->NbPoles(); i++) {
    double place = 0;  // of the pole along the curve
    // The mean of `degree` knots tells where a pole acts: with degree 3 and knots 0, 0, 0, 0, 1,
    // 1, 1, 1 the poles sit at 0, 1/3, 2/3 and 1. If only the start is off by 0.003, they move by
    // 0.003, 0.002, 0.001 and 0.
    for (int k = 1; k <= degree; k++) place += knots(i + k) / degree;
    const double share = (place - first) / (last - first);
    spline->SetPole(i, spline->Pole(i).Translated(gp_Vec2d(startOff * (1 - share) + endOff * share, 0)));
  }
  return Handle(Geom2d_Curve)(spline);
}

bool IsOff(const TopoDS_Face& face) {
  const std::optional<Seam> seam = SeamOf(face);
  if (!seam) return false;
  const std::vector<Border> borders = BordersAt(*seam, face);
  return std::any_of(borders.begin(), borders.end(), [](const Border& border) { return border.IsOff(); });
}

void MeetSeam(const TopoDS_Face& face) {
  const BRep_Builder builder;
  // Call this only for a face that has a seam, as IsOff makes sure. All distances are measured
  // before the first image changes.
  const std::vector<Border> borders = BordersAt(*SeamOf(face), face);
  for (const Border& border : borders) {
    const TopoDS_Edge edge = TopoDS::Edge(border.edge.Oriented(TopAbs_FORWARD));
    const double tolerance = BRep_Tool::Tolerance(edge);
    if (!BRep_Tool::IsClosed(border.edge, face)) {
      // A seam edge occurs twice among the borders. Both its images are written in one call, the
      // forward one first, so the reversed occurrence is passed over.
      if (border.IsOff()) builder.UpdateEdge(edge, border.Mended(), face, tolerance);
    } else if (border.edge.Orientation() == TopAbs_FORWARD) {
      for (const Border& back : borders)
        if (back.edge.IsSame(edge) && back.edge.Orientation() == TopAbs_REVERSED)
          builder.UpdateEdge(edge, border.Mended(), back.Mended(), face, tolerance);
    }
  }
  for (const Border& border : borders) AdmitDeviation(border.edge, Rough);
}

}  // namespace

KernelResult WithSeamsMet(const TopoDS_Shape& shape) {
  std::vector<TopoDS_Face> wrong;
  for (TopExp_Explorer it(shape, TopAbs_FACE); it.More(); it.Next())
    if (IsOff(TopoDS::Face(it.Current()))) wrong.push_back(TopoDS::Face(it.Current()));
  KernelResult same;
  same.shape = shape;
  if (wrong.empty()) return same;
  // Mending writes into the edges themselves, so the copy also keeps the caller's shape unchanged.
  BRepBuilderAPI_Copy copy(shape);  // faces may share edges and surfaces with others
  for (const TopoDS_Face& face : wrong) MeetSeam(TopoDS::Face(copy.ModifiedShape(face)));
  return StepOf({shape}, copy.Shape(), ImagesOf(copy));
}

}  // namespace kernel
