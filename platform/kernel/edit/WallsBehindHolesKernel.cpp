/*
 * Takes round holes off a solid while flat faces beside them move, then drills them again at the
 * same place, so that a wall which ends in a hole can go on beyond it. The holes are looked for
 * beside each face that moves outward, and all pieces of a hole come off together. The drills are
 * made from the original pieces and tried on the unmoved solid before `change` runs. Where there
 * is no such hole, or no drills that restore the solid, nothing is returned.
 */
#include "WallsBehindHolesKernel.h"

#include <BRepPrimAPI_MakeCylinder.hxx>

#include "BoxKernel.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "DriftKernel.h"
#include "FaceGraph.h"
#include "FormBody.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OneSurface.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

using Faces = std::vector<TopoDS_Face>;

// Where a line leaves a round hole that it enters at a place.
gp_Pnt ExitFrom(const SurfaceForm& hole, const gp_Pnt& place, const gp_Dir& way) {
  // `out` leads from the axis to the place, `across` is the part of the way square to the axis.
  // The line meets the round again where |out + t * across| is |out|, so t = -2 (out * across) /
  // |across|². With out (-3, 4) and way (1, 0), t is 6 and the exit (3, 4). A way along the axis
  // would divide by zero; FindHoles rules that out first.
  const gp_Vec axis(hole.frame.Direction()), from(hole.frame.Location(), place);
  const gp_Vec out = from - axis * (from * axis), across = gp_Vec(way) - axis * (gp_Vec(way) * axis);
  return place.Translated(gp_Vec(way) * (-2 * (out * across) / across.SquareMagnitude()));
}

// One wall of each round hole beside a flat face that grows past the place where another wall comes out of the hole.
void FindHoles(const FaceGraph& graph, int face, const Faces& moving, const gp_Vec& shift, Faces& holes) {
  const gp_Dir way(shift);
  const gp_Pln side = PlaneNear(graph.Face(face));
  const gp_Vec normal(side.Axis().Direction());
  const double rise = normal * shift;
  if (rise < LengthTolerance) return;
  // Strictly between the old and the new height of the face: with a rise of 10 an exit at 6
  // counts, one at 0 or 12 does not.
  const auto isPassed = [&](const gp_Pnt& place) {
    const double height = gp_Vec(side.Location(), place) * normal;
    return height > LengthTolerance && height < rise - LengthTolerance;
  };
  for (const int wall : graph.NeighboursOf(face)) {
    if (wall < 0 || HasSurfaceOf(holes, graph.Face(wall))) continue;
    const SurfaceForm hole = FormOf(graph.Face(wall));
    if (hole.kind != SurfaceKind::Cylinder || hole.frame.Direction().IsParallel(way, SmoothAngle) ||
        BulgesOut(graph.Face(wall)))
      continue;
    const auto staysBeside = [&](int other) {  // as a strip on the hole's other side does
      return other >= 0 && OnSameSurface(graph.Face(other), graph.Face(face)) && !HasCell(moving, graph.Face(other));
    };
    // The hole stays on if part of the same plane remains beside it unmoved.
    if (std::ranges::any_of(graph.NeighboursOf(wall), staysBeside)) continue;
    const auto comesBack = [&](const auto& each) {
      const auto [link, other] = each;
      if (other < 0 || !IsFlat(graph.Face(other)) || HasSurfaceOf(moving, graph.Face(other))) return false;
      const gp_Dir across = PlaneNear(graph.Face(other)).Axis().Direction();
      // The wall has to run along both the way and the hole's axis. The middle of its edge with
      // the hole then stands for the whole edge as the place of entry.
      return across.IsNormal(way, SmoothAngle) && across.IsNormal(hole.frame.Direction(), SmoothAngle) &&
             isPassed(ExitFrom(hole, PointAt(graph.Edge(link), 0.5), way));
    };
    if (std::ranges::any_of(graph.Around(wall), comesBack)) holes.push_back(graph.Face(wall));
  }
}

// What drills a hole with all its pieces, and so much beyond both ends.
FormBody DrillOf(const Faces& pieces, double beyond) {
  const SurfaceForm hole = FormOf(pieces.front());
  const auto [low, high] = CornerReach(CompoundOf(pieces), hole.frame.Direction());
  gp_Ax2 foot(hole.frame.Location(), hole.frame.Direction());
  // The foot slides along the axis to `beyond` below the lowest corner. With corners from 2 to 10
  // and 6 beyond, it stands at -4 and the drill is 20 long.
  foot.Translate(gp_Vec(foot.Direction()) * (low - beyond - Along(foot.Location(), foot.Direction())));
  const TopoDS_Shape body = BRepPrimAPI_MakeCylinder(foot, hole.radius, high - low + 2 * beyond).Solid();
  FormBody drill{ToNormalForm(body).shape, BooleanKind::Difference, {}};
  Faces walls = FacesIn(drill.shape);
  std::erase_if(walls, IsFlat);
  for (const TopoDS_Face& piece : pieces) drill.traces.push_back({piece, walls});
  return drill;
}

// Those that make the same solid of one without the holes: some end in sides that lean or are round.
std::optional<std::vector<FormBody>> DrillsOf(const std::vector<Faces>& holes, const TopoDS_Shape& solid,
                                              const KernelResult& without) {
  const double volume = MeasureVolume(solid).amount;
  // First the drills end at the outermost corners, then they reach a diameter further at both
  // ends. The longer ones could cut into material behind a hole, so either set counts only if it
  // brings back the old volume.
  for (const bool goesOn : {false, true}) {
    std::vector<FormBody> drills;
    for (const Faces& pieces : holes) drills.push_back(DrillOf(pieces, goesOn ? 2 * FormOf(pieces.front()).radius : 0));
    if (std::abs(MeasureVolume(Drilled(without, drills).shape).amount - volume) < 1e-9 * volume) return drills;
  }
  return {};
}

}  // namespace

std::optional<KernelResult> ChangeWithWallsBehindHoles(const TopoDS_Shape& solid, const Faces& faces,
                                                       const gp_Vec& shift,
                                                       const std::function<KernelResult(const KernelResult&)>& change) {
  if (!std::ranges::all_of(faces, IsFlat)) return {};
  const FaceGraph graph(solid);
  Faces holes, all;
  for (const TopoDS_Face& face : faces)
    if (const int own = graph.FindFace(face); own >= 0) FindHoles(graph, own, faces, shift, holes);
  if (holes.empty()) return {};
  std::vector<Faces> pieces;
  for (const TopoDS_Face& hole : holes) {
    // `own` refers into `pieces` and is valid only until the next hole is added.
    Faces& own = pieces.emplace_back(FacesIn(solid));
    std::erase_if(own, [&](const TopoDS_Face& face) { return !OnSameSurface(face, hole); });
    all.insert(all.end(), own.begin(), own.end());
  }
  KernelResult result = RemoveFaces(solid, all);
  const std::optional<std::vector<FormBody>> drills = DrillsOf(pieces, solid, result);
  if (!drills) return {};
  result.Then(change(result));
  return Drilled(result, *drills);
}

}  // namespace kernel
