#pragma once
// One edit tries several ways, and most of them come back to the same gaps. Those that could not be closed after a long
// search are known, so that nobody waits for the same answer again.

#include <TopoDS_Face.hxx>
#include <TopoDS_TShape.hxx>
#include <ctime>
#include <deque>
#include <vector>

class HopelessGaps {
 public:
  using Gap = std::vector<Handle(TopoDS_TShape)>;
  static Gap GapOf(const std::vector<TopoDS_Face>& removed, const std::vector<TopoDS_Face>& around);

  bool Contains(const Gap& gap) const;
  // Runs a search that answers something empty when it fails.
  template <class Search>
  auto Run(const Gap& gap, const Search& search) -> decltype(search()) {
    if (Contains(gap)) return {};
    const std::clock_t start = std::clock();
    auto found = search();
    if (!found && std::clock() - start > LONG * CLOCKS_PER_SEC) Add(gap);
    return found;
  }

 private:
  static constexpr double LONG = 0.1;  // seconds
  void Add(const Gap& gap);
  std::deque<Gap> _Gaps;  // the newest ones
};
