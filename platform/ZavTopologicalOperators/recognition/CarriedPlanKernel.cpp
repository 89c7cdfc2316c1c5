/*
 * Cuts a solid along the walls that given volumes share. The walls divide it into cells, which are
 * then merged again within a limit, and the parts that remain make up the plan. Without walls, or
 * with a single cell, the plan stays empty.
 */
#include "CarriedPlanKernel.h"

#include <TopTools_MapOfShape.hxx>

#include "EditEffort.h"
#include "FaceGraph.h"
#include "VolumeMerge.h"

inline namespace kernel {

// They may reach further than this solid does, and need not end on it.
static std::vector<CutSurface> FindWallsBetween(const std::vector<TopoDS_Shape>& volumes) {
  std::vector<CutSurface> walls;
  // The map takes no account of orientation, so a face that two volumes share is refused the
  // second time, which marks it as a wall. Outer faces come up once and stay out.
  TopTools_MapOfShape known;
  for (const TopoDS_Shape& volume : volumes)
    for (const TopoDS_Face& face : FacesIn(volume))
      if (!known.Add(face)) walls.push_back({FormOf(face), {}, 0, face});
  return walls;
}

SweepPlan CarryPlan(const std::vector<TopoDS_Shape>& volumes, const TopoDS_Shape& solid,
                    const SweepNeighbours& neighbours) {
  constexpr double MostToCut = 2, MostToMerge = 20000;
  SweepPlan plan;
  const std::vector<CutSurface> walls = FindWallsBetween(volumes);
  if (walls.empty()) return plan;
  const double before = EditEffort::Worked();
  const EditEffort limit(MostToCut);
  const SweepCells cells(solid, walls, neighbours);
  if (cells.Count() == 1) return plan;
  VolumeMerge merged(cells);
  merged.Merge(MostToMerge);
  plan.isWhole = !merged.GetWhole().volumes.empty();
  const auto& [parts, worth] = plan.isWhole ? merged.GetWhole() : merged.GetPart();
  plan.worth = worth;
  if (parts.size() > 1) plan.skin = cells.SkinBetween(parts);
  plan.work = 1000 * (EditEffort::Worked() - before) / 2 + merged.TimeTaken();
  return plan;
}

}  // namespace kernel
