/*
 * Judges bevels by geometry and changes nothing. HasTip needs just the graph and the ribbon, so it
 * can be asked before building; the other three take a finished result and look at the faces that
 * are new against the solid before. They look for planes across an edge, for borders away from the
 * asked width, and for more volume changed than the new faces explain.
 */
#include "BevelCheckKernel.h"

#include <TopTools_MapOfShape.hxx>

#include "BevelSectionsKernel.h"
#include "GainKernel.h"
#include "KernelBasics.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

bool IsSymmetric(const ChamferRibbon& ribbon) {
  // Zero or less means that no angle or other length is given. With length 2, another length of 0
  // or 2 is symmetric, 3 is not.
  return ribbon.angle <= 0 && (ribbon.otherLength <= 0 || ribbon.otherLength == ribbon.length);
}

bool HasTip(const FaceGraph& graph, const ChamferRibbon& ribbon) {
  if (!IsSymmetric(ribbon)) return false;
  bool hasTip = false;
  for (const TopoDS_Edge& edge : ribbon.edges) {
    const int link = graph.FindLink(edge);
    // An edge whose sides become smooth at either end is passed over, and so is a straight one,
    // which has no bend to be too tight.
    const bool fadesOut = std::min(std::abs(BendAt(graph, link, 0)), std::abs(BendAt(graph, link, 1))) < SmoothAngle;
    if (fadesOut || FormOf(edge).kind == CurveKind::Line) continue;
    const Stretch stretch(edge, SidesOf(graph, edge), ribbon.length);
    if (!stretch.IsPinched()) continue;
    if (!stretch.AxisWithin() && !SlopeUnder(graph, ribbon.edges, ribbon.length))
      throw KernelFailure("the edge is bent tighter than the bevel is wide", {edge});
    // The loop goes on after a tip is found, as a later edge may still have to throw.
    hasTip = true;
  }
  return hasTip;
}

bool LeavesLedge(const TopoDS_Shape& before, const KernelResult& result, const std::vector<ChamferRibbon>& ribbons) {
  for (const TopoDS_Face& face : NewFacesOf(before, result)) {
    const SurfaceForm form = FormOf(face);
    for (const ChamferRibbon& ribbon : ribbons)
      for (const TopoDS_Edge& edge : ribbon.edges)
        if (form.kind == SurfaceKind::Plane && FormOf(edge).kind == CurveKind::Line &&
            form.frame.Direction().IsParallel(TangentAt(edge, ParameterAt(edge, 0.5)), SmoothAngle))
          return true;
  }
  return false;
}

bool KeepsWidths(const TopoDS_Shape& before, const FaceGraph& graph, const std::vector<ChamferRibbon>& ribbons,
                 const KernelResult& result, double within) {
  std::vector<std::pair<TopoDS_Face, Bnd_Box>> fresh;
  for (const TopoDS_Face& face : NewFacesOf(before, result)) fresh.emplace_back(face, WideBoxOf(face));
  TopTools_MapOfShape seen;
  for (const ChamferRibbon& ribbon : ribbons) {
    // A share of 0.01 on a width of 5 allows 0.05; the lower bound keeps tiny widths from asking
    // for more than the tolerance can tell.
    const double tolerance = std::max(within * ribbon.length, LengthTolerance / 2);
    const auto isOnBorder = [&](const gp_Pnt& point) {
      Bnd_Box near;
      near.Add(point);
      near.Enlarge(tolerance);
      return std::ranges::any_of(fresh, [&](const auto& each) {
        const auto& [face, box] = each;
        // The boxes sort out distant faces before the costlier projection.
        return !box.IsOut(near) && ProjectOnSurface(face, point).distance < tolerance &&
               LocateInFace(face, point, tolerance) == 0;
      });
    };
    const auto isAsWide = [&](const TopoDS_Edge& edge) {
      const Stretch stretch(edge, SidesOf(graph, edge), ribbon.length);
      for (const int side : {0, 1}) {
        const gp_Pnt rail = stretch.RailAt(side, 0.5);
        if (LocateInFace(stretch.Beside()[side], rail) < 0 && !isOnBorder(rail)) return false;
      }
      return true;
    };
    for (const TopoDS_Edge& edge : ribbon.edges)
      for (const TopoDS_Edge& next : SmoothChain(graph, edge))
        if (IsSymmetric(ribbon) && seen.Add(next) && !isAsWide(next)) return false;
  }
  return true;
}

bool TakesTooMuch(const TopoDS_Shape& before, const KernelResult& result, double reach) {
  const std::vector<TopoDS_Face> fresh = NewFacesOf(before, result);
  if (fresh.empty()) return false;
  // With a reach of 2 and one new face of area 10, the room is 32 for the ends plus 20, so 52.
  double room = 4 * reach * reach * reach;  // at both ends it may run on
  for (const TopoDS_Face& face : fresh) room += MeasureArea(face).amount * reach;
  return !SolidChange(before, result.shape).GainNear(fresh[0]).Fits(room);
}

}  // namespace kernel
