#include "HopelessGaps.h"

#include <algorithm>

inline namespace kernel {

thread_local HopelessGaps* HopelessGaps::Lent = nullptr;

HopelessGaps::Gap HopelessGaps::GapOf(By by, const std::vector<TopoDS_Face>& removed,
                                      const std::vector<TopoDS_Face>& around) {
  Gap gap{by, {}};
  for (const std::vector<TopoDS_Face>* faces : {&removed, &around}) {
    const auto first = gap.faces.insert(gap.faces.end(), faces->size(), {});
    std::transform(faces->begin(), faces->end(), first, [](const TopoDS_Face& face) { return face.TShape(); });
    std::sort(first, gap.faces.end(), [](const auto& a, const auto& b) { return a.get() < b.get(); });
  }
  return gap;
}

const HopelessGaps::Failure* HopelessGaps::Find(const Gap& gap) const {
  const auto found = std::find_if(_Failures.begin(), _Failures.end(), [&](const Failure& f) { return f.gap == gap; });
  return found == _Failures.end() ? nullptr : &*found;
}

void HopelessGaps::Add(const Failure& failure) {
  constexpr size_t MOST = 50;  // their faces stay in memory
  _Failures.push_back(failure);
  if (_Failures.size() > MOST) _Failures.pop_front();
}

}  // namespace kernel
