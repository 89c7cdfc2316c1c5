/*
 * Sweeps a factory: what the registry still names is kept, except surfaces and curves that no
 * remaining cell lies on, and the other owned objects are destroyed. The tables of shapes are
 * cleaned last, by whether a shape still has a cell.
 */
#include "ZavForgetRemoved.h"

#include <algorithm>
#include <unordered_set>

#include "ZavCellKernel.h"
#include "ZavCurve.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavSurface.h"

size_t ZavForgetRemoved(ZavGeoFactory& factory) {
  ZavGeoFactory::Kernel& kernel = factory.GetKernel();
  std::unordered_set<const ZavGeometry*> kept, laidOn;
  for (const auto& [tag, object] : kernel.registry) {
    if (!object) continue;
    kept.insert(object);
    if (ZavCell* cell = ZavCast<ZavCell>(object)) laidOn.insert(cell->GetKernel().geometry);
  }
  // Taking an idle surface or curve out of the kept set as well is what lets the loop over the
  // owned objects free it.
  const auto isIdle = [&](const auto& known) { return !laidOn.contains(known.second) && kept.erase(known.second) > 0; };
  std::erase_if(kernel.surfaces, isIdle);
  std::erase_if(kernel.curves, isIdle);
  const size_t before = kernel.owned.size();
  // Bodies came after their cells, and their representations name them.
  for (auto object = kernel.owned.rbegin(); object != kernel.owned.rend(); ++object)
    if (!kept.contains(object->get())) object->reset();
  // The loop above only empties the slots, so the remaining objects keep their order.
  std::erase(kernel.owned, nullptr);
  std::erase_if(kernel.registry, [](const auto& entry) { return !entry.object; });
  // What became of callers' shapes.
  const auto isInUse = [&](const TopoDS_Shape& shape) { return kernel.cells.contains(shape.TShape().get()); };
  kernel.forms.Forget(isInUse);
  // An entry here goes only when none of its images has a cell any more.
  ForgetIdle(kernel.settled, [&](const auto& each) { return std::ranges::none_of(each.Value(), isInUse); });
  ForgetIdle(kernel.given, [&](const auto& each) { return !isInUse(each.Key()); });
  return before - kernel.owned.size();
}
