/*
 * Runs one way of a search and turns what comes of it into a solid, nothing or an exception.
 * Nothing lets the loop over the ways go on to the next one, while an exception ends it. What the
 * environment says about ways is read once, at first use, so that later changes to it have no
 * effect.
 */
#include "EditSearch.h"

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <iostream>

#include "EditEffort.h"
#include "GuardedKernel.h"
#include "KernelBasics.h"
#include "StopRequest.h"
#include "WaysTaken.h"

inline namespace kernel {

static std::set<std::string> NamesIn(const char* list) {
  // Names are split at commas alone and keep their blanks: "a, b" gives "a" and " b". Without a
  // list there are none.
  std::set<std::string> names;
  std::istringstream rest(list ? list : "");
  for (std::string name; std::getline(rest, name, ',');) names.insert(name);
  return names;
}

static bool IsLeftOut(const char* name) {
  static const std::set<std::string> names = NamesIn(std::getenv("ZavWaysLeftOut"));
  return !names.empty() && names.contains(name);
}

static void Keep(const char* name, const TopoDS_Shape& solid) {
  static const char* const folder = std::getenv("ZavWaysFolder");
  static std::atomic<int> count = 0;  // edits may run in several threads
  if (!folder) return;
  // The number keeps solids of the same way apart: the third one, from "in order", becomes
  // "3-in-order.brep".
  std::string file = std::to_string(++count) + " " + name + ".brep";
  std::ranges::replace(file, ' ', '-');
  BRepTools::Write(solid, (std::filesystem::path(folder) / file).c_str());
}

// Says nothing of ways that did not apply.
static void Tell(const char* name, const char* means, double before, const char* outcome) {
  if (AreWaysWanted() && (*outcome || EditEffort::Worked() > before))
    std::cerr << "  " << name << " (" << means << "; work " << EditEffort::Worked() - before
              << "): " << (*outcome ? outcome : "nothing") << "\n";
}

std::optional<KernelResult> TryWay(const char* name, const char* means, AfterRefusal after,
                                   const std::function<std::optional<KernelResult>()>& run) {
  if (IsLeftOut(name)) return {};
  // Stands before the try, so that whatever it throws reaches the caller and does not count as a
  // way that led nowhere.
  StopRequest::Ask();
  const double before = EditEffort::Worked();
  try {
    OCC_CATCH_SIGNALS
    const std::optional<KernelResult> result = run();
    Tell(name, means, before, result ? "a solid" : "");
    if (!result) return {};
    Keep(name, result->shape);
    return By(name, *result);
  } catch (const Standard_Failure& failure) {
    Tell(name, means, before, "the geometry kernel failed");
    if (after == AfterRefusal::Stop) throw;
    Heed(failure);
  } catch (const KernelFailure& refusal) {
    Tell(name, means, before, refusal.what());
    // Otherwise the refusal ends here, and the search learns only that there is no solid.
    if (after == AfterRefusal::Stop) throw;
  }
  return {};
}

}  // namespace kernel
