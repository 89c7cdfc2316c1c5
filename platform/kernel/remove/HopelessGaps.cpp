#include "HopelessGaps.h"

#include <algorithm>

HopelessGaps::Gap HopelessGaps::GapOf(const std::vector<TopoDS_Face>& removed, const std::vector<TopoDS_Face>& around) {
  Gap gap;
  for (const std::vector<TopoDS_Face>* faces : {&removed, &around}) {
    const auto first = gap.insert(gap.end(), faces->size(), {});
    std::transform(faces->begin(), faces->end(), first, [](const TopoDS_Face& face) { return face.TShape(); });
    std::sort(first, gap.end(), [](const auto& a, const auto& b) { return a.get() < b.get(); });
  }
  return gap;
}

bool HopelessGaps::Contains(const Gap& gap) const {
  return std::find(_Gaps.begin(), _Gaps.end(), gap) != _Gaps.end();
}

void HopelessGaps::Add(const Gap& gap) {
  constexpr size_t MOST = 50;  // their faces stay in memory
  _Gaps.push_back(gap);
  if (_Gaps.size() > MOST) _Gaps.pop_front();
}
