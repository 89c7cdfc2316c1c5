#pragma once
// One edit tries several ways, and most of them come back to the same gaps; so does the next edit while a user drags.
// Those that could not be closed after a long search are known, so that nobody waits for the same answer again.
//
// Whoever owns the solids owns the memory, too, and lends it to the thread that works on them:
//
//   const HopelessGaps::Loan known(factory.hopelessGaps);
//   RemoveFaces(...);

#include <TopoDS_Face.hxx>
#include <TopoDS_TShape.hxx>
#include <deque>
#include <vector>

#include "EditEffort.h"

inline namespace kernel {

class HopelessGaps {
 public:
  class Loan {
   public:
    explicit Loan(HopelessGaps& gaps) : _Before(Lent) { Lent = &gaps; }
    ~Loan() { Lent = _Before; }
    Loan(const Loan&) = delete;
    Loan& operator=(const Loan&) = delete;

   private:
    HopelessGaps* const _Before;
  };

  // Who searched. Those for now left longer free forms out, those beside all lost no face around.
  enum class By { Neighbours, NeighboursForNow, Cells, CellsBesideAll, Kernel };
  struct Gap {
    By by;
    std::vector<Handle(TopoDS_TShape)> faces;
    bool operator==(const Gap& other) const { return by == other.by && faces == other.faces; }
  };
  static Gap GapOf(By by, const std::vector<TopoDS_Face>& removed, const std::vector<TopoDS_Face>& around);

  // Runs a search that answers something empty when it fails. `reason` is what the search said then.
  template <class Search>
  static auto Run(const Gap& gap, const Search& search, bool* reason = nullptr) -> decltype(search()) {
    if (const Failure* known = Lent ? Lent->Find(gap) : nullptr) {
      CountOnce(*known);
      if (reason) *reason = known->reason;
      return {};
    }
    const double start = EditEffort::Worked();
    auto found = search();
    // What an edit had no more time for is not hopeless.
    const double work = EditEffort::Worked() - start;
    if (!found && Lent && work > Long && !EditEffort::IsSpent()) Lent->Add({gap, reason && *reason, work});
    return found;
  }

 private:
  static constexpr double Long = 0.02;  // of work
  struct Failure {
    Gap gap;
    bool reason;
    double work;
  };
  // An edit comes to the same end whether others have searched before it: the first time, it counts what that took.
  static void CountOnce(const Failure& known);
  const Failure* Find(const Gap& gap) const;
  void Add(const Failure& failure);
  std::deque<Failure> _Failures;  // the newest ones
  static thread_local HopelessGaps* Lent;
};

}  // namespace kernel
