/*
 * Finds the outline that a solid casts along a direction, and from it prisms that enclose the
 * solid or fill the room beside it. ShadowOf has the visible lines drawn into a plane, closes them
 * into cells, keeps those behind which a ray meets the solid and merges them. HullAlong makes one
 * prism of the outer border, while GapsAlong subtracts the shadow of the solid from that of its
 * stock. Both turn down solids of many faces and outlines of free curves, and then give nothing.
 */
#include "SilhouetteKernel.h"

#include <BOPAlgo_Tools.hxx>
#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepLib.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <HLRAlgo_Projector.hxx>
#include <HLRBRep_Algo.hxx>
#include <HLRBRep_HLRToShape.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Lin.hxx>

#include "CombineKernel.h"
#include "OrNoneKernel.h"
#include "ProfilesKernel.h"
#include "RaysKernel.h"
#include "SurfaceFormKernel.h"
#include "SurfaceMerger.h"

inline namespace kernel {

namespace {

// Lines and arcs come as free curves, which take far longer to work with.
TopoDS_Shape Plain(const TopoDS_Edge& edge) {
  const BRepAdaptor_Curve curve(edge);
  const gp_Pnt start = curve.Value(curve.FirstParameter()), end = curve.Value(curve.LastParameter());
  const CurveKind kind = FormOf(edge, 1e-5).kind;
  // Closed curves are kept as they are: with start and end at one point, neither a line nor an arc
  // can be built from them.
  if (start.Distance(end) > LengthTolerance && kind == CurveKind::Line) return BRepBuilderAPI_MakeEdge(start, end);
  if (start.Distance(end) > LengthTolerance && kind == CurveKind::Circle)
    if (const GC_MakeArcOfCircle arc(start, curve.Value(ParameterAt(edge, 0.5)), end); arc.IsDone())
      return BRepBuilderAPI_MakeEdge(arc.Value());
  return edge;
}

// All that is seen of the solid, drawn in the plane.
TopoDS_Shape DrawingOf(const TopoDS_Shape& solid, const gp_Ax3& frame) {
  const Handle(HLRBRep_Algo) view = new HLRBRep_Algo;
  view->Add(solid);
  // The order matters: the projector must be set before the update, and only after hiding can the
  // lines that are seen be taken out.
  view->Projector(HLRAlgo_Projector(frame.Ax2()));
  view->Update();
  view->Hide();
  HLRBRep_HLRToShape seen(view);
  TopoDS_Compound drawing;
  BRep_Builder().MakeCompound(drawing);
  for (const TopoDS_Shape& lines :
       {seen.VCompound(), seen.Rg1LineVCompound(), seen.RgNLineVCompound(), seen.OutLineVCompound()}) {
    if (lines.IsNull()) continue;
    // Lines from the projection have only curves on a surface; without this they would have none
    // in space to measure or transform.
    BRepLib::BuildCurves3d(lines);
    BRep_Builder().Add(drawing, lines);
  }
  gp_Trsf intoPlace;
  // This leads from space into the frame. The drawing comes in coordinates of the frame, so the
  // inverse brings it back to where the solid is.
  intoPlace.SetTransformation(frame);
  TopoDS_Compound plain;
  BRep_Builder().MakeCompound(plain);
  for (TopExp_Explorer it(BRepBuilderAPI_Transform(drawing, intoPlace.Inverted(), true).Shape(), TopAbs_EDGE);
       it.More(); it.Next())
    BRep_Builder().Add(plain, Plain(TopoDS::Edge(it.Current())));
  return plain;
}

// Its plane lies where the solid begins.
gp_Ax3 FrameAt(const TopoDS_Shape& solid, const gp_Dir& direction, double& height) {
  gp_Trsf into;
  into.SetTransformation(gp_Ax3(gp::Origin(), direction));
  // In the turned frame Z runs along the direction, so the box tells where the solid begins and
  // ends. From 5 to 12 along it, the plane lies at 5 and the height is 7.
  const Bnd_Box box = BoxOf(solid.Moved(into));
  const double start = box.CornerMin().Z();
  height = box.CornerMax().Z() - start;
  return {gp_Pnt(direction.XYZ() * start), direction};
}

}  // namespace

static std::vector<TopoDS_Face> ShadowOf(const TopoDS_Shape& solid, const gp_Ax3& frame) {
  TopoDS_Shape wires, cells;
  if (BOPAlgo_Tools::EdgesToWires(DrawingOf(solid, frame), wires) != 0 || !BOPAlgo_Tools::WiresToFaces(wires, cells))
    return {};
  Rays rays(solid);
  const Bnd_Box box = BoxOf(solid);
  const double largest = box.SquareExtent();
  // No place of the solid is farther from the plane than its box corner is from the frame plus the
  // diagonal of the box, so the sight line runs past all of it both ways.
  const double farAway = std::sqrt(largest) + frame.Location().Distance(box.CornerMin());
  std::vector<TopoDS_Shape> covered;
  for (TopExp_Explorer it(cells, TopAbs_FACE); it.More(); it.Next()) {
    const TopoDS_Face& cell = TopoDS::Face(it.Current());
    if (MeasureArea(cell).amount > largest) continue;  // everything outside
    const gp_Lin sight(PointAt(cell, InnerParameter(cell)), frame.Direction());
    // A cell that the ray passes without a crossing is a hole through the solid and stays out.
    if (!rays.Cross(sight, -farAway, farAway).empty()) covered.push_back(cell);
  }
  if (covered.empty()) return {};
  // Lines drawn within the outline part the shadow into many cells. Fusing makes them share edges,
  // so that the merger can join them; callers that ask for a single face depend on this.
  SurfaceMerger merger(covered.size() > 1 ? GeneralFuse(covered).shape : covered[0]);
  merger.Build();
  std::vector<TopoDS_Face> shadow;
  for (TopExp_Explorer it(merger.Shape(), TopAbs_FACE); it.More(); it.Next())
    shadow.push_back(TopoDS::Face(it.Current()));
  return shadow;
}

std::vector<TopoDS_Face> SilhouetteOf(const TopoDS_Shape& solid, const gp_Ax3& frame) {
  return OrNone([&] { return ShadowOf(solid, frame); });
}

// Of lines and arcs alone. Prisms with free-form walls take the kernel very long to cut with.
static bool IsPlain(const TopoDS_Face& face) {
  // Curve types are ordered line, circle, ellipse, then hyperbola, parabola and the free ones, so
  // ellipses still pass.
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    if (BRepAdaptor_Curve(TopoDS::Edge(edge.Current())).GetType() > GeomAbs_Ellipse) return false;
  return true;
}

// Drawing a solid takes the kernel long, with the square of its faces.
static bool IsSimpleEnough(const TopoDS_Shape& solid) {
  constexpr int MostFaces = 200;
  int faces = 0;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next()) ++faces;
  return faces <= MostFaces;
}

std::optional<Prism> HullAlong(const TopoDS_Shape& solid, const gp_Dir& direction) {
  if (!IsSimpleEnough(solid)) return {};
  double height = 0;
  // The frame is made first and sets the height, which the prism needs below.
  const std::vector<TopoDS_Face> shadow = SilhouetteOf(solid, FrameAt(solid, direction, height));
  if (shadow.size() != 1 || !IsPlain(shadow[0])) return {};
  // Only the outer wire is used, so holes through the solid are filled in the hull.
  const TopoDS_Face outline = FlatFaceIn(BRepTools::OuterWire(shadow[0]));
  return outline.IsNull() ? std::nullopt : std::optional(Prism{outline, direction, height});
}

std::vector<Prism> GapsAlong(const TopoDS_Shape& solid, const TopoDS_Shape& stock, const gp_Dir& direction) {
  if (!IsSimpleEnough(solid)) return {};
  double height = 0;
  // Both shadows are drawn in the frame of the stock: they must share a plane to be subtracted,
  // and gaps get the height of the stock. With a stock of 100 by 60 and a shadow that lacks a
  // corner of 40 by 30, that corner is the one gap.
  const gp_Ax3 frame = FrameAt(stock, direction, height);
  const std::vector<TopoDS_Face> all = SilhouetteOf(stock, frame), own = SilhouetteOf(solid, frame);
  // Free-form outlines leave no plain gaps beside them, and take very long to cut with.
  if (all.size() != 1 || own.empty() || !std::all_of(own.begin(), own.end(), IsPlain)) return {};
  return OrNone([&] {
    TopoDS_Shape rest = all[0];
    for (const TopoDS_Face& shadow : own) rest = Minus(rest, shadow);
    std::vector<Prism> gaps;
    // A face with a single wire has no hole. Rest that runs all around a shadow has two and is
    // passed over.
    for (TopExp_Explorer it(rest, TopAbs_FACE); it.More(); it.Next())
      if (it.Current().NbChildren() == 1 && IsPlain(TopoDS::Face(it.Current())))
        gaps.push_back({TopoDS::Face(it.Current()), direction, height});
    return gaps;
  });
}

}  // namespace kernel
