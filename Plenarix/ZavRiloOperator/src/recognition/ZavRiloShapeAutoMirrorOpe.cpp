#include "ZavRiloShapeAutoMirrorOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeAutoMirrorImpl.h"
#include "ZavRiloShapeMathUtilities.h"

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

// --- Records ----------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavLoadRiloShapeAutoMirror(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    inputs.faces.RemoveNulls();
    return ZavCreateRiloShapeAutoMirrorOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.faces);
  });
}
ZAV_REPLAY_LOADER(RiloShapeAutoMirror)

void Front::WriteOutput(ZavMathStream& stream) const {
  ZavWriteInputs(stream, Impl::Outputs{GetPlaneOfSymmetryList()});
}

bool Front::ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output) const {
  Impl::Outputs expected;
  ZavOperatorRecord record(recorded, *GetFactory());
  recorded.OpenReadStreamHeader(1, "");
  const short version = record.Version(Impl::Outputs::Newest);
  if (version < 1 || version > Impl::Outputs::Newest) return ZavHoxnull(), false;
  expected.Exchange(record);
  recorded.CloseReadStreamHeader();
  const std::vector<ZavMathPlane> found = GetPlaneOfSymmetryList();
  const bool isSame = std::is_permutation(
      found.begin(), found.end(), expected.planes.begin(), expected.planes.end(),
      [&](const auto& a, const auto& b) { return ZavRiloShapeMathUtilities::AreSamePlane(a, b, GetFactory()); });
  if (!isSame)
    output << "Planes of symmetry: " << static_cast<int>(found.size()) << " instead of "
           << static_cast<int>(expected.planes.size()) << ", or others\n";
  return isSame;
}
