#pragma once
// The loop of all searches for the solid that a change leads to. Their ways stand in tables, in the order in which they
// are tried; the first one that leads to a solid ends the search.
//
//   constexpr Way<Change> IN_PLACE[] = {
//       {"round ends grow", "round ends beside flat sides take the new width", GrowEnds},
//       {"in order", "faces keep their neighbours, or swap them at most", InOrder},
//   };
//   if (const auto result = FirstOf(IN_PLACE, change)) return *result;
//
// For developers: with `ZavShowWays=1` in the environment each way tells on standard error what came of it, with
// `ZavWaysLeftOut="round ends grow,in order"` those do not take part, which shows what they are worth, and
// `ZavWaysFolder=DIR` keeps the solids on the way to a result there.

#include <functional>
#include <optional>

#include "ResultKernel.h"

inline namespace kernel {

enum class AfterRefusal { GoOn, Stop };  // stop: others would learn the same

template <class Attempt>
struct Way {
  const char* name;                              // as runs tell it
  const char* means;                             // what it does
  std::optional<KernelResult> (*run)(Attempt&);  // nothing where it does not apply, or leads nowhere
  AfterRefusal after = AfterRefusal::GoOn;
};

std::optional<KernelResult> TryWay(const char* name, const char* means, AfterRefusal after,
                                   const std::function<std::optional<KernelResult>()>& run);

template <class Attempt, size_t Count>
std::optional<KernelResult> FirstOf(const Way<Attempt> (&ways)[Count], Attempt& attempt) {
  for (const Way<Attempt>& way : ways)
    if (auto result = TryWay(way.name, way.means, way.after, [&] { return way.run(attempt); })) return result;
  return {};
}

}  // namespace kernel
