#include "LostRoundsKernel.h"

#include <algorithm>
#include <map>

#include "EditEffort.h"
#include "FaceGraph.h"
#include "RemoveFacesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Whether a face bends out of the solid, seen from its axis, its centre or the middle of its tube.
bool Bulges(const TopoDS_Face& face, const SurfaceForm& form) {
  const gp_Pnt2d at = InnerParameter(face);
  const gp_Pnt point = PointAt(face, at);
  gp_Vec out(form.frame.Location(), point);
  if (form.kind != SurfaceKind::Sphere) out -= gp_Vec(form.frame.Direction()) * out.Dot(form.frame.Direction());
  if (form.kind == SurfaceKind::Torus)
    out = gp_Vec(form.frame.Location().Translated(out.Normalized() * form.radius), point);
  return out.Dot(OutwardNormal(face, at)) > 0;
}

bool IsLost(const TopoDS_Face& face, double distance) {
  const SurfaceForm form = FormOf(face);
  if (form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Sphere && form.kind != SurfaceKind::Torus)
    return false;
  const double radius = form.kind == SurfaceKind::Torus ? form.minorRadius : form.radius;
  return radius + (Bulges(face, form) ? distance : -distance) < LengthTolerance;
}

}  // namespace

std::optional<KernelResult> WithoutLostRounds(const TopoDS_Shape& solid, std::vector<FacesToOffset>& offsets) {
  const FaceGraph graph(solid);
  std::map<int, double> distances;
  for (const FacesToOffset& offset : offsets)
    for (const TopoDS_Face& face : offset.faces) distances[graph.FindFace(face)] = offset.distance;
  std::vector<TopoDS_Face> lost;
  for (const auto& [face, distance] : distances) {
    if (face < 0 || !IsLost(graph.Face(face), distance)) continue;
    int nbSides = 0;
    for (const int link : graph.LinksOf(face)) {
      const int side = graph.Across(link, face);
      if (side < 0 || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
      const auto own = distances.find(side);
      if (own == distances.end() || own->second != distance) return {};
      nbSides += !OnSameSurface(graph.Face(face), graph.Face(side));
    }
    if (nbSides < 2) return {};
    lost.push_back(graph.Face(face));
  }
  if (lost.empty()) return {};
  KernelResult bare;
  try {
    bare = RemoveFaces(solid, lost);
  } catch (const KernelFailure&) {  // as the ends of a slot, between sides that never meet
    EditEffort::RefuseWhenSpent();
    return {};
  }
  for (FacesToOffset& offset : offsets) {
    std::erase_if(offset.faces, [&](const TopoDS_Face& face) {
      return std::ranges::any_of(lost, [&](const TopoDS_Face& round) { return round.IsSame(face); });
    });
    offset.faces = ImagesOf(offset.faces, *bare.history);
  }
  std::erase_if(offsets, [](const FacesToOffset& offset) { return offset.faces.empty(); });
  return bare;
}

}  // namespace kernel
