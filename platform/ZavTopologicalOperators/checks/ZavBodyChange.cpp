#include "ZavBodyChange.h"

#include "ZavBodyChangeKernel.h"
#include "ZavBodyKernel.h"

ZavBodyChange::ZavBodyChange(const ZavBody& before, const ZavBody& after) : _Before(before), _After(after) {}
ZavBodyChange::~ZavBodyChange() = default;

const ZavBodyChange::Kernel& ZavBodyChange::GetKernel() const {
  if (!_Kernel) _Kernel = std::make_unique<const Kernel>(ZavShapeOf(_Before), ZavShapeOf(_After));
  return *_Kernel;
}
