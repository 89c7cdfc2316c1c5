/*
 * Decides from the kinds of the two faces at an edge whether the edge can be rebuilt.
 */
#include "ZavBldRmbEdg.h"

#include <utility>

#include "ZavRmbContainer.h"
#include "ZavSpcRmbEdg.h"
#include "ZavSpcRmbFac.h"

ZavBldRmbEdg::ZavBldRmbEdg(ZavRmbContainer* container, const ZavSpcRmbEdg* target)
    : ZavRmbObj(container, ZavRmbContainer::EdgeRebuild), _Target(target) {}

bool ZavBldRmbEdg::IsSupported() const {
  if (_Target->IsOneSided()) return false;
  const ZavSpcRmbFac *a = _Target->GetFaceSpec(1), *b = _Target->GetFaceSpec(2);
  if (a->IsPlane() && b->IsPlane()) return !_Target->IsSmooth();
  // After the swap a plane stands first, else a cylinder, so each pair is tested in one order
  // only.
  if (b->IsPlane() || (b->IsCylinder() && !a->IsPlane())) std::swap(a, b);
  return (a->IsPlane() && (b->IsCylinder() || b->IsTorus())) || (a->IsCylinder() && (b->IsSphere() || b->IsTorus()));
}
