/*
 * Decides from the number of edges, how many are smooth and the kinds of the faces whether a
 * corner can be rebuilt.
 */
#include "ZavBldRmbVtx.h"

#include <algorithm>

#include "ZavRmbContainer.h"
#include "ZavSpcRmbEdg.h"
#include "ZavSpcRmbFac.h"
#include "ZavSpcRmbVtx.h"

ZavBldRmbVtx::ZavBldRmbVtx(ZavRmbContainer* container, const ZavSpcRmbVtx* target)
    : ZavRmbObj(container, ZavRmbContainer::VertexRebuild), _Target(target) {}

bool ZavBldRmbVtx::IsSupported() const {
  const ZavListPtrZavSpcRmbEdg& edges = _Target->GetEdgeSpecs();
  const ZavListPtrZavSpcRmbFac& faces = _Target->GetFaceSpecs();
  if (_Target->IsOnBorder()) return false;
  const auto nbSmooth = std::count_if(edges.begin(), edges.end(), [](const auto* edge) { return edge->IsSmooth(); });
  // With three edges, none, one or three may be smooth; two are refused.
  if (edges.Size() == 3) return nbSmooth != 2;
  const auto count = [&](bool (ZavSpcRmbFac::*isOfKind)() const) {
    return std::count_if(faces.begin(), faces.end(), [&](const auto* face) { return (face->*isOfKind)(); });
  };
  // Four edges pass only if all are smooth and a plane, two cylinders and one ball or torus meet.
  return edges.Size() == 4 && nbSmooth == 4 && count(&ZavSpcRmbFac::IsPlane) == 1 &&
         count(&ZavSpcRmbFac::IsCylinder) == 2 && count(&ZavSpcRmbFac::IsSphere) + count(&ZavSpcRmbFac::IsTorus) == 1;
}
