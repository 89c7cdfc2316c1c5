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

  // Runs a search that answers something empty when it fails. `reason` is what the search said then.
  template <class Search>
  auto Run(const Gap& gap, const Search& search, bool* reason = nullptr) -> decltype(search()) {
    if (const Failure* known = Find(gap)) {
      if (reason) *reason = known->reason;
      return {};
    }
    const std::clock_t start = std::clock();
    auto found = search();
    if (!found && std::clock() - start > LONG * CLOCKS_PER_SEC) Add({gap, reason && *reason});
    return found;
  }

 private:
  static constexpr double LONG = 0.1;  // seconds
  struct Failure {
    Gap gap;
    bool reason;
  };
  const Failure* Find(const Gap& gap) const;
  void Add(const Failure& failure);
  std::deque<Failure> _Failures;  // the newest ones
};
