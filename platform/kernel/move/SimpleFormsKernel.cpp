#include "SimpleFormsKernel.h"

#include "Cells.h"
#include "EditEffort.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "ReintersectKernel.h"
#include "ShapeBasics.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double EXACT = 1e-5;
constexpr double WorkOfEach = 5e-3;  // surface that is exchanged, beside what the searches on the way count

// How far a face may lie beside what it is in truth: as far as its borders do.
double RoughnessOf(const TopoDS_Face& face) {
  double rough = EXACT;
  for (const TopoDS_Edge& edge : EachEdge(face)) rough = std::max(rough, BRep_Tool::Tolerance(edge));
  return std::min(rough, LengthTolerance);
}

// The faces, their neighbours, and what these run into.
std::set<int> Around(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces, int rings) {
  std::set<int> all = NumbersOf(graph, faces);
  for (int ring = 0; ring < rings; ring++)
    for (const int face : std::set<int>(all))
      for (const int other : graph.NeighboursOf(face))
        if (other >= 0) all.insert(other);
  return all;
}

KernelResult Simplified(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, int rings) {
  KernelResult same{solid};
  if (std::ranges::none_of(FacesIn(solid), IsFree)) return same;

  const FaceGraph graph(solid);
  const std::set<int> near = Around(graph, faces, rings);
  const std::vector<TopoDS_Face> around = FacesOf(graph, {near.begin(), near.end()});
  std::vector<SurfaceChange> changes = SimpleSurfacesOf(around, RoughnessOf);
  // New borders would not run through the poles of balls: there, all of them stay where they are.
  const auto hasPole = [](const SurfaceChange& change) { return HasPole(change.face); };
  if (std::ranges::any_of(changes, hasPole))
    if (const KernelResult below = WithSurfacesBelowEdges(solid, changes, EXACT); !below.shape.IsSame(solid))
      return below;
  std::erase_if(changes, hasPole);
  // Many features lie among the same few free forms.
  std::vector<TopoDS_Face> changed;
  for (const SurfaceChange& change : changes) changed.push_back(change.face);
  return (WorkTask("WithSurfaces") << solid << changed).Answer([&] { return WithSurfaces(solid, changes); });
}

}  // namespace

KernelResult WithSurfaces(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes) {
  KernelResult same{solid};
  if (changes.empty()) return same;
  const FaceGraph graph(solid);
  std::map<int, Handle(Geom_Surface)> surfaces;
  for (const SurfaceChange& change : changes) surfaces[graph.FindFace(change.face)] = change.surface;
  for (const auto& [index, surface] : std::map<int, Handle(Geom_Surface)>(surfaces))
    for (const auto [link, other] : graph.Around(index)) {
      if (other < 0 || surfaces.contains(other) || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
      surfaces[other] = BRep_Tool::Surface(graph.Face(other));  // or it would follow
    }
  std::vector<SurfaceChange> all;
  for (const auto& [index, surface] : surfaces) all.push_back({graph.Face(index), surface});
  try {
    const EditEffort effort(EditEffort::Left(EditEffort::Enough) / 4);  // the rest is for what needs the simple forms
    const double work = WorkOfEach * static_cast<double>(all.size());
    if (EditEffort::Left(work) < work) throw KernelFailure("there is no time for simple forms");
    EditEffort::Spend(work);
    const KernelResult simple = ReplaceSurfaces(solid, all, false, true);
    MakeFormsPlain(simple.shape, solid);  // the lines between halves of round faces
    if (ChangeIsSound(solid, simple.shape)) return simple;
  } catch (const KernelFailure&) {
  }
  return WithSurfacesBelowEdges(solid, changes, EXACT);
}

KernelResult WithSimpleForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, int rings) {
  return (WorkTask("WithSimpleForms") << solid << faces << rings).Answer([&] {
    return Simplified(solid, faces, rings);
  });
}

bool IsFlatSpline(const TopoDS_Face& face) {
  return IsFree(face) && FormOf(face).kind == SurfaceKind::Plane;
}

KernelResult WithoutFlatSplines(const TopoDS_Shape& solid) {
  const std::vector<TopoDS_Face> faces = FacesIn(solid);
  KernelResult result{solid};
  const bool isSolid = !solid.IsNull() && solid.ShapeType() == TopAbs_SOLID;
  if (!isSolid || std::ranges::none_of(faces, IsFlatSpline)) return result;
  result = WithSimpleForms(solid, faces, 0);
  // Where surfaces nearly touch, new borders between them would run elsewhere.
  return result.shape.IsSame(solid)
             ? WithSurfacesBelowEdges(solid, SimpleSurfacesOf(faces, RoughnessOf), LengthTolerance)
             : result;
}

}  // namespace kernel
