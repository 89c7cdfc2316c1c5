/*
 * Builds the keys by which failed searches are recognised, holds the newest failures, and charges
 * their work when one is met again. Run calls Find first, then CountOnce on a hit or Add after a
 * long failure. Both keep the same task, so a failure is not charged again while that is kept.
 */
#include "HopelessGaps.h"

#include "KernelBasics.h"
#include "WorkTask.h"

inline namespace kernel {

thread_local HopelessGaps* HopelessGaps::Lent = nullptr;

HopelessGaps::Gap HopelessGaps::GapOf(By by, const std::vector<TopoDS_Face>& removed,
                                      const std::vector<TopoDS_Face>& around) {
  Gap gap{by, {}};
  for (const std::vector<TopoDS_Face>* faces : {&removed, &around}) {
    const auto first = gap.faces.insert(gap.faces.end(), faces->size(), {});
    std::transform(faces->begin(), faces->end(), first, [](const TopoDS_Face& face) { return face.TShape(); });
    // Each list is sorted by itself: the order in which a caller names the faces does not matter,
    // but the removed ones stay ahead of those around.
    std::sort(first, gap.faces.end(), [](const auto& a, const auto& b) { return a.get() < b.get(); });
  }
  return gap;
}

const HopelessGaps::Failure* HopelessGaps::Find(const Gap& gap) const {
  const auto found = std::find_if(_Failures.begin(), _Failures.end(), [&](const Failure& f) { return f.gap == gap; });
  return found == _Failures.end() ? nullptr : &*found;
}

// Their faces stay in memory.
static constexpr size_t Most = 50;

static WorkTask TaskOf(const HopelessGaps::Gap& gap) {
  WorkTask task("HopelessGap");
  task << static_cast<int>(gap.by);
  for (const Handle(TopoDS_TShape) & face : gap.faces) task << Handle(Standard_Transient)(face);
  return task;
}

void HopelessGaps::CountOnce(const Failure& known) {
  const WorkTask task = TaskOf(known.gap);
  if (task.Kept()) return;
  EditEffort::Spend(known.work);
  task.Keep(std::make_shared<bool>(true), Most);
}

void HopelessGaps::Add(const Failure& failure) {
  TaskOf(failure.gap).Keep(std::make_shared<bool>(true), Most);
  _Failures.push_back(failure);
  if (_Failures.size() > Most) _Failures.pop_front();
}

}  // namespace kernel
