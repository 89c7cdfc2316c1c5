/*
 * Takes off the rounds that an offset would shrink to nothing, before the offset itself is made.
 * IsLost compares the radius with the distance, and WithoutLostRounds then demands that the smooth
 * neighbours move along equally. Either all lost rounds go in one removal and `offsets` is carried
 * over to the new solid, or the answer is empty and `offsets` stays untouched.
 */
#include "LostRoundsKernel.h"

#include <algorithm>
#include <map>

#include "Cells.h"
#include "DriftKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

bool IsLost(const TopoDS_Face& face, double distance) {
  const SurfaceForm form = FormOf(face);
  if (form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Sphere && form.kind != SurfaceKind::Torus)
    return false;
  const double radius = form.kind == SurfaceKind::Torus ? form.minorRadius : form.radius;
  // A bulging round of radius 3 keeps 1 at a distance of -2 and is lost at -3; a hollow one is
  // lost at +3.
  return radius + (BulgesOut(face) ? distance : -distance) < LengthTolerance;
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
      // One smooth neighbour that stays, or moves by another distance, gives up the whole attempt,
      // not just this round.
      if (own == distances.end() || own->second != distance) return {};
      // Pieces of the same round must move along too, but are no sides of it.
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
    // The rounds are compared as faces of the old solid, so they must go before the rest is
    // replaced by its images.
    std::erase_if(offset.faces, [&](const TopoDS_Face& face) { return HasCell(lost, face); });
    offset.faces = ImagesOf(offset.faces, *bare.history);
  }
  std::erase_if(offsets, [](const FacesToOffset& offset) { return offset.faces.empty(); });
  return bare;
}

}  // namespace kernel
