#pragma once
#include <mutex>
#include <optional>

#include "PartKernel.h"
#include "RibbonGroups.h"

class BRepBuilderAPI_MakeShape;

inline namespace kernel {

// The kernel's builders of fillets and chamfers share state among all threads: one of them lives at a time. Held from
// before a builder is made until it is gone.
std::recursive_mutex& BlendBuilders();

// Runs a builder of fillets or chamfers that has all its edges, and mends what it is known to get wrong. Nothing when
// the outcome is unsound or runs through other faces; the solid is as it was then. A KernelFailure when the builder
// does not come to an end. `runsThroughOthers` is set where the ribbons as such would do that, however they are built;
// `isWrong` where the builder has made something, but nothing sound.
std::optional<KernelResult> Built(BRepBuilderAPI_MakeShape& maker, const TopoDS_Shape& solid,
                                  bool* runsThroughOthers = nullptr, bool* isWrong = nullptr);

// Edges that an earlier edge of the same call reached by smooth continuation are on its contour already.
template <class Maker, class Add>
void AddContours(Maker& maker, const std::vector<TopoDS_Edge>& edges, const Add& add) {
  for (const TopoDS_Edge& edge : edges)
    if (maker.Contour(edge) == 0) add(edge);
}

// Leaves out what lies far from the edges where that is enough, and else works on the whole solid. Radii and lengths
// reach `reach` at the most.
template <class Ribbon>
std::optional<KernelResult> NearOrWhole(const TopoDS_Shape& solid, const FaceGraph& graph,
                                        const std::vector<Ribbon>& ribbons, double reach,
                                        const std::function<std::optional<KernelResult>(const SolidPart&)>& work) {
  if (auto result = ChangeWithin(solid, graph, BoxAround(graph, ribbons, 4 * reach), work)) return result;
  return work({solid, [](const TopoDS_Face& face) { return face; }});
}

// Where borders of ribbons would coincide, the builder accepts one that is the least bit smaller.
constexpr double ALittleLess = 1 - 2e-6;

inline double LengthOf(const TopoDS_Edge& edge) {
  return MeasureLength(edge).amount;
}

}  // namespace kernel
