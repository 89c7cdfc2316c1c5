#pragma once
// Cuts a solid into as few volumes as can be swept.

#include <TopoDS_Face.hxx>

#include "SkinColumnsKernel.h"
#include "SweepCells.h"

inline namespace kernel {

struct SweepPlan {
  TopoDS_Shape skin;     // all walls between the volumes; null when none is known
  bool isWhole = false;  // all of them can be swept; else as much as was found, or nothing yet
  bool isPoor = false;   // all can be swept, but the mesh will have very sharp corners or narrow places
  double worth = 0;  // the share of the material that can be swept, less a little for each volume; of a whole far more
  double work = 0;   // about how many thousandths of a second it took; the same everywhere
};

// Two ways take turns, first with their cheap steps. One cuts the solid by all surfaces that might do, into far too
// many cells; then, with numbers alone, the best way to put these together is searched for: volumes are cut one by one
// where that takes away most of what keeps them from being swept. The other cuts it feature by feature, and then only
// what cannot be swept like that. At last, or where all would take more than `enough` work, the solid is cut in halves
// for plans of their own, or by some of the surfaces. `neighbours` tells which solids touch it.
SweepPlan PlanSweeps(const TopoDS_Shape& solid, const SweepNeighbours& neighbours, double enough,
                     ColumnWalls which = ColumnWalls::All);
// Only feature by feature, but with more time to choose their directions.
SweepPlan PlanInLayers(const TopoDS_Shape& solid, const SweepNeighbours& neighbours, double enough);
// Whether a long plan would part the solid into boxes first, which a short one does not: where it has many free forms,
// unless the kernel cannot even halve it.
bool IsPlannedInParts(const TopoDS_Shape& solid);
// Just one surface, by its number from 0: its parts are for plans of their own. First come those that would help in
// most places, or those that leave the fewest faces together. No skin where it leaves hardly anything on one side,
// where there are no more, or where boxes do better.
enum class FirstCut { Helpful, Halving };
SweepPlan PlanBeginning(const TopoDS_Shape& solid, const SweepNeighbours& neighbours, int number,
                        FirstCut cut = FirstCut::Helpful);

}  // namespace kernel
