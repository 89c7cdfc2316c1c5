/*
 * Measures what an edit gained from just the faces that came and went. The kernel comparison is
 * made at the first question and kept, so the bodies must outlive this object, and later edits to
 * them go unseen.
 */
#include "ZavBodyChange.h"

#include "ShapeQueriesKernel.h"
#include "VolumeKernel.h"
#include "ZavBodyChangeKernel.h"
#include "ZavBodyKernel.h"

ZavBodyChange::ZavBodyChange(const ZavBody& before, const ZavBody& after) : _Before(before), _After(after) {}
// Stands here because deleting the kernel needs its complete type.
ZavBodyChange::~ZavBodyChange() = default;

const ZavBodyChange::Kernel& ZavBodyChange::GetKernel() const {
  if (!_Kernel) _Kernel = std::make_unique<const Kernel>(ZavShapeOf(_Before), ZavShapeOf(_After));
  return *_Kernel;
}

double ZavBodyChange::GetVolumeGained() const {
  return VolumeGained(GetKernel().exchanged);
}

double ZavBodyChange::GetAreaGained() const {
  double gained = 0;
  for (const TopoDS_Face& face : GetKernel().exchanged.come) gained += MeasureArea(face).amount;
  for (const TopoDS_Face& face : GetKernel().exchanged.gone) gained -= MeasureArea(face).amount;
  return gained;
}
