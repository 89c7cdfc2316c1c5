/*
 * Finds cones that bevel a flat end as a whole and tells whether a change let one run on past that
 * end. EndOf judges a single cone face by its neighbours, and RecogniseEndCones gathers the faces
 * that share an end and a surface into one entry. RunsBeyondEnds recognises the cones before the
 * change and looks for the same surfaces, facing the other way, afterwards.
 */
#include "EndConesKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <algorithm>
#include <gp_Lin.hxx>

#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double LEAST_END = 0.5;  // of the cone's widest place: the tip of a pencil is no bevel

bool IsCone(const TopoDS_Face& face) {
  return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Cone;
}

// The flat face across the axis that a cone leads over to, when its other borders lie on walls along the axis, at least
// one of them flat. Otherwise -1.
int EndOf(const FaceGraph& graph, int cone) {
  const SurfaceForm form = FormOf(graph.Face(cone));
  const gp_Dir& axis = form.frame.Direction();
  int end = -1;
  double atEnd = 0, widest = 0;
  bool hasFlat = false;
  for (const int link : graph.LinksOf(cone)) {
    const int beside = graph.Across(link, cone);
    if (beside < 0) return -1;
    const SurfaceForm next = FormOf(graph.Face(beside));
    if (SameSurface(form, next)) continue;  // its other half
    // Borders that are smooth or bend inwards rule the cone out; its two halves were skipped
    // before, as they meet smoothly.
    if (BendAt(graph, link) < SmoothAngle) return -1;
    const TopoDS_Edge& edge = graph.Links()[link].edge;
    double reach = 0;
    // A flat side cuts the cone in a bow that is nearest to the axis in between and farther away
    // at its ends, so the middle alone would be too little.
    for (const double fraction : {0., 0.5, 1.})
      reach = std::max(reach,
                       gp_Lin(form.frame.Axis()).Distance(BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction))));
    widest = std::max(widest, reach);
    const bool isFlat = next.kind == SurfaceKind::Plane;
    if (isFlat && next.frame.Direction().IsParallel(axis, SmoothAngle)) {
      if (end >= 0 && end != beside) return -1;
      end = beside, atEnd = std::max(atEnd, reach);
    } else if (isFlat && next.frame.Direction().IsNormal(axis, SmoothAngle)) {
      hasFlat = true;
    } else if (next.kind != SurfaceKind::Cylinder || !next.frame.Direction().IsParallel(axis, SmoothAngle)) {
      return -1;
    }
  }
  // An end of radius 8 on a cone that reaches 9 passes, as 8 > 4.5; a tip of radius 1 on one that
  // reaches 4 does not. Without flat sides it is an ordinary bevel.
  return hasFlat && atEnd > LEAST_END * widest ? end : -1;
}

}  // namespace

std::vector<EndCone> RecogniseEndCones(const FaceGraph& graph) {
  std::vector<EndCone> found;
  for (int face = 0; face < graph.NbFaces(); face++) {
    const int end = IsCone(graph.Face(face)) ? EndOf(graph, face) : -1;
    if (end < 0) continue;
    // The end must match as well as the surface, so cones at the two ends of a nut stay apart.
    const auto known = std::ranges::find_if(found, [&](const EndCone& cone) {
      return cone.end.IsSame(graph.Face(end)) && OnSameSurface(cone.faces.front(), graph.Face(face));
    });
    EndCone& cone = known == found.end() ? found.emplace_back(EndCone{graph.Face(end), {}}) : *known;
    cone.faces.push_back(graph.Face(face));
  }
  return found;
}

std::vector<EndCone> RecogniseEndCones(const TopoDS_Shape& solid) {
  // Looks at the surface types first, so that no graph is built for a solid without cones.
  if (std::ranges::none_of(FacesIn(solid), IsCone)) return {};
  return RecogniseEndCones(FaceGraph(solid));
}

bool RunsBeyondEnds(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const std::vector<EndCone> cones = RecogniseEndCones(before);
  if (cones.empty()) return false;
  return std::ranges::any_of(FacesIn(after), [&](const TopoDS_Face& face) {
    return IsCone(face) && std::ranges::any_of(cones, [&](const EndCone& cone) {
             const TopoDS_Face& old = cone.faces.front();
             const gp_Dir axis = FormOf(old).frame.Direction();
             // Both normals are measured against the old axis, so its own direction does not
             // matter: a negative product means that the material now lies on the other side of
             // the cone.
             const auto rise = [&](const TopoDS_Face& of) { return OutwardNormal(of, InnerParameter(of)).Dot(axis); };
             return OnSameSurface(old, face) && rise(old) * rise(face) < 0;
           });
  });
}

}  // namespace kernel
