#pragma once
#include "Reintersection.h"
#include "WorkTask.h"

inline namespace kernel {

// Faces that change in the same way stand together.
using FaceGroups = std::vector<std::vector<TopoDS_Face>>;

struct FacesToChange {
  FaceGroups groups;
  std::vector<BevelToKeep> bevels;  // around them
  FollowRules rules = {};
};

WorkTask& operator<<(WorkTask& task, const BevelToKeep& bevel);

// Sets up the part of a change between two of its stages, from 0 to 1.
using Stage = std::function<void(Reintersection&, const FaceGroups&, double, double)>;

inline constexpr double SHORTEST_STAGE = 0.25;  // stage of a change that is not divided any further

// Tries one way after the other, in stages where that helps. `length`: of the first stage.
KernelResult ChangeInStages(const TopoDS_Shape& solid, const FacesToChange& faces, const Stage& stage,
                            double length = 1, bool onlyOrderly = false);

}  // namespace kernel
