#include "KnifeEdgeKernel.h"

#include <Precision.hxx>
#include <algorithm>

inline namespace kernel {

namespace {

// How a face bends along a direction at the middle of one of its edges: towards its outward normal where that is
// positive.
double BendAlong(const FaceChanges& changes, int face, int link, const gp_Dir& direction) {
  const TopoDS_Edge edge = changes.graph.EdgeOn(link, face);
  const TopoDS_Face& own = changes.graph.Face(face);
  return EvaluateFace(own, ParameterOn(own, edge, ParameterAt(edge, 0.5))).CurvatureAlong(direction);
}

// Whether the face passes the middle of an edge on its way.
bool Passes(const TopoDS_Face& flat, const gp_Vec& way, const gp_Pnt& middle) {
  const gp_Dir normal = OutwardNormal(flat, gp_Pnt2d(0, 0));
  const double share = gp_Vec(PointAt(flat, {0, 0}), middle).Dot(normal) / way.Dot(normal);
  return share > 0 && share < 1 && LocateInFace(flat, middle.Translated(-share * way)) == 0;
}

bool SweepsToKnifeEdge(FaceChanges& changes, int face, const gp_Trsf& motion) {
  constexpr double STRAIGHT = 1e-6;
  const TopoDS_Face& flat = changes.graph.Face(face);
  const gp_Vec way = motion.TranslationPart();
  const int outwards = way.Dot(OutwardNormal(flat, gp_Pnt2d(0, 0))) > 0 ? 1 : -1;
  for (const int border : changes.graph.LinksOf(face)) {
    const int wall = changes.graph.Across(border, face);
    if (wall < 0 || changes.Of(wall) || !RunsAlong(changes.OldSheetOf(wall), motion)) continue;
    for (const int link : changes.graph.LinksOf(wall)) {
      const int next = changes.graph.Across(link, wall);
      if (next >= 0 && next != face && !changes.Of(next) && changes.IsSmooth(link) &&
          outwards * BendAlong(changes, next, link, way) < -STRAIGHT && Passes(flat, way, changes.OldPoint(link, 0.5)))
        return true;
    }
  }
  return false;
}

}  // namespace

bool SweepsToKnifeEdge(FaceChanges& changes) {
  const auto& all = changes.All();
  if (all.empty() || !all.begin()->second.motion) return false;
  const gp_Trsf& motion = *all.begin()->second.motion;
  const auto goesAlong = [&](const auto& each) {  // else one face may fill what another one leaves open
    const std::shared_ptr<const gp_Trsf>& own = each.second.motion;
    return own && changes.OldSheetOf(each.first).Type() == GeomAbs_Plane &&
           own->TranslationPart().IsEqual(motion.TranslationPart(), Precision::Confusion());
  };
  return std::ranges::all_of(all, goesAlong) &&
         std::ranges::any_of(all, [&](const auto& each) { return SweepsToKnifeEdge(changes, each.first, motion); });
}

}  // namespace kernel
