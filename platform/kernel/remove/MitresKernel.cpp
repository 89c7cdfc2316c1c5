/*
 * Restores sharp corners between three cylindrical rounds where a rebuilt solid has a smooth patch
 * instead. MitresOf collects such corners of the earlier solid whose vertex is gone from the
 * present one, and BringMitresBack looks for new patches near them and removes these together. The
 * present result stays as it is when there is no such corner or patch, or when the removal fails.
 */
#include "MitresKernel.h"

#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <vector>

#include "FaceGraph.h"
#include "GainKernel.h"
#include "OrNoneKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

struct Mitre {
  gp_Pnt tip;
  double radius;  // the largest one
};

}  // namespace

static std::optional<double> RoundOf(const TopoDS_Face& face) {
  if (IsFlat(face)) return {};
  const SurfaceForm form = FormOf(face);
  return form.kind == SurfaceKind::Cylinder ? std::optional(form.radius) : std::nullopt;
}

static std::vector<Mitre> MitresOf(const FaceGraph& graph, const FaceGraph& now) {
  std::vector<Mitre> mitres;
  for (int vertex = 1; vertex <= graph.Vertices().Extent(); ++vertex) {
    // A mitre has exactly three edges and three faces, all cylinders, with a sharp bend at each
    // edge. A corner whose vertex still exists needs no repair.
    const std::vector<int> links = graph.LinksAt(TopoDS::Vertex(graph.Vertices()(vertex)));
    if (links.size() != 3 || now.Vertices().Contains(graph.Vertices()(vertex))) continue;
    std::set<int> faces;
    for (const int link : links) faces.insert({graph.Links()[link].first, graph.Links()[link].second});
    if (faces.size() != 3 || faces.contains(-1)) continue;
    // Vertices count from 1 in the map, but from 0 for PointOf. The radius starts at 0 and grows
    // while isRound goes through the faces.
    Mitre mitre{graph.PointOf(vertex - 1), 0};
    const auto isRound = [&](int face) {
      const std::optional<double> radius = RoundOf(graph.Face(face));
      mitre.radius = std::max(mitre.radius, radius.value_or(0));
      return radius.has_value();
    };
    const auto isSharp = [&](int link) { return std::abs(BendAt(graph, link)) > SmoothAngle; };
    if (std::ranges::all_of(faces, isRound) && std::ranges::all_of(links, isSharp)) mitres.push_back(mitre);
  }
  return mitres;
}

// What lies smoothly between three rounds or more.
static bool IsPatch(const FaceGraph& graph, int face) {
  if (IsFlat(graph.Face(face)) || RoundOf(graph.Face(face))) return false;
  std::set<int> rounds;
  for (const int link : graph.LinksOf(face)) {
    const int next = graph.Across(link, face);
    if (next < 0 || std::abs(BendAt(graph, link)) > SmoothAngle) return false;
    if (RoundOf(graph.Face(next))) rounds.insert(next);
  }
  // Rounds are counted as faces, so one that touches the patch along two edges counts once.
  return rounds.size() > 2;
}

void BringMitresBack(const TopoDS_Shape& before, KernelResult& now) {
  const FaceGraph first(before), last(now.shape);
  const std::vector<Mitre> mitres = MitresOf(first, last);
  if (mitres.empty()) return;
  std::vector<TopoDS_Face> patches, left;
  for (int i = 0; i < last.NbFaces(); ++i) {
    const TopoDS_Face& face = last.Face(i);
    // Faces that were already there before are left alone, even if they look like such a patch.
    if (first.FindFace(face) >= 0 || !IsPatch(last, i)) continue;
    const gp_Pnt middle = PointAt(face, InnerParameter(face));
    // The largest radius sets the reach: where rounds of 2, 2 and 3 met, a patch counts if its
    // inner point is less than 3 from the old tip.
    if (std::ranges::any_of(mitres, [&](const Mitre& mitre) { return middle.Distance(mitre.tip) < mitre.radius; }))
      patches.push_back(face);
  }
  if (patches.empty()) return;
  if (const auto mitred = OrNone([&] { return std::optional(RemoveFaces(now.shape, patches, &left)); }))
    now.Then(*mitred);
}

}  // namespace kernel
