#include "ZavRiloShapeAutoMirrorOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxnull.h"
#include "ZavRiloShapeAutoMirrorImpl.h"

using Front = ZavRiloShapeAutoMirrorOpe;
using Impl = ZavRiloShapeAutoMirrorImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeAutoMirrorOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeAutoMirror;
}

std::vector<ZavMathPlane> Front::GetPlaneOfSymmetryList() const {
  return static_cast<const Impl&>(*RequireExtensible()).GetPlaneOfSymmetryList();
}

bool Front::GetPlaneOfSymmetry(ZavMathPlane& plane) const {
  const auto& candidates = static_cast<const Impl&>(*RequireExtensible()).GetCandidates();
  if (candidates.size() != 1) return false;
  plane = candidates[0];
  return true;
}

std::unique_ptr<Front> ZavCreateRiloShapeAutoMirrorOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                       const ZavListPtrZavFace& faces) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data,
      std::make_unique<Impl>(factory, ZavListPtrZavBody{body}, data->GetSoftwareConfiguration(), faces));
}

std::unique_ptr<Front> ZavCreateRiloShapeAutoMirrorOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                       ZavPersistentBody* body, ZavRiloInfra& infra,
                                                       const ZavListPtrZavFace& faces) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(factory, *data,
                                 std::make_unique<Impl>(factory, ZavListPtrZavPersistentBody{body},
                                                        data->GetSoftwareConfiguration(), infra, faces));
}
