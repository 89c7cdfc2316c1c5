/*
 * Tells whether a free-form face that stayed behind now meets a changed neighbour at a clear angle
 * where the two were almost smooth before. Each changed face is tested along its links: the new
 * edge and both new faces are looked up in `next`, and the bend is measured at three places. One
 * steep link is enough.
 */
#include "SlopesKernel.h"

#include <BRep_Tool.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Quaternion.hxx>
#include <numbers>

inline namespace kernel {

namespace {

// By how much a motion turns the face itself.
double TurnOf(const FaceChange* change) {
  if (!change || !change->motion) return 0;
  // W is the cosine of half the angle, so 0.985 gives about 20 degrees. Both signs of it mean the
  // same turn, and rounding above 1 would leave acos without a value.
  return 2 * std::acos(std::min(1., std::abs(change->motion->GetRotation().W())));
}

// The largest angle at which two new faces meet along their edge.
double SteepestOf(const TopoDS_Edge& edge, const TopoDS_Face& one, const TopoDS_Face& other) {
  double first = 0, last = 0, steepest = 0;
  BRep_Tool::Range(edge, first, last);
  for (const double fraction : {0.1, 0.5, 0.9})
    steepest = std::max(steepest, std::abs(BendAt(edge, one, other, first + fraction * (last - first))));
  return steepest;
}

}  // namespace

bool LeavesSlopes(FaceChanges& changes, const TopTools_DataMapOfShapeShape& next) {
  constexpr double STEEP = std::numbers::pi / 18;
  const auto isSteep = [&](int face, int link) {
    const int other = changes.graph.Across(link, face);
    if (other < 0 || changes.Of(other) || changes.OldSheetOf(other).Type() < GeomAbs_BezierSurface) return false;
    if (changes.IsSmooth(link) || !changes.IsNearlySmooth(link)) return false;
    const TopoDS_Shape* const edge = next.Seek(changes.Link(link).edge);
    const TopoDS_Shape* const one = next.Seek(changes.graph.Face(face));
    const TopoDS_Shape* const two = next.Seek(changes.graph.Face(other));
    if (!edge || edge->IsNull() || !one || one->IsNull() || !two || two->IsNull()) return false;
    // A face turned by 5 degrees may bend by 15 here, as its own turn adds to the 10 allowed.
    return SteepestOf(TopoDS::Edge(*edge), TopoDS::Face(*one), TopoDS::Face(*two)) > STEEP + TurnOf(changes.Of(face));
  };
  return std::ranges::any_of(changes.All(), [&](const auto& change) {
    return std::ranges::any_of(changes.graph.LinksOf(change.first),
                               [&, face = change.first](int link) { return isSteep(face, link); });
  });
}

}  // namespace kernel
