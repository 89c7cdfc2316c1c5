#pragma once
#include <memory>

#include "ZavListPtrTypes.h"

// What an edit made of a body: compared by the first who asks, once for all who judge it.
class ZavBodyChange {
 public:
  ZavBodyChange(const ZavBody& before, const ZavBody& after);
  ~ZavBodyChange();
  const ZavBody& GetBefore() const { return _Before; }
  const ZavBody& GetAfter() const { return _After; }

  // How much more the body holds, and how much larger its skin is: sooner than by measuring both as a whole.
  double GetVolumeGained() const;
  double GetAreaGained() const;

  struct Kernel;
  const Kernel& GetKernel() const;

 private:
  const ZavBody &_Before, &_After;
  mutable std::unique_ptr<const Kernel> _Kernel;
};
