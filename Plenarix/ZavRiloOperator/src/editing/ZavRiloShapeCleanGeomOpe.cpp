/*
 * Lets callers run the cleaning of canonical faces, either through an operator object whose
 * setters pass straight to the implementation, or through ZavRiloShapeCleanGeom, which does it all
 * in one call. Options take effect only if set before Run, and the detected cells are there only
 * after it. A recorded run is rebuilt through the same create function, so its null checks hold
 * there too.
 */
#include "ZavRiloShapeCleanGeomOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavRiloShapeCleanGeomImpl.h"
#include "ZavRiloShapeInputs.h"

using Front = ZavRiloShapeCleanGeomOpe;
using Impl = ZavRiloShapeCleanGeomImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeCleanGeomOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeCleanGeom;
}

// The cast is unchecked; it holds because ZavCreateRiloCleanGeomOpe pairs each Front it makes with
// an Impl. The Impl can be changed even through a const Front.
static Impl& ImplementationOf(const Front& front) {
  return static_cast<Impl&>(*front.RequireExtensible());
}

void Front::SetCleanGeomType(ZavCleanGeomType type) {
  ImplementationOf(*this).type = type;
}
void Front::SetDetectionOnly(bool only) {
  ImplementationOf(*this).detectionOnly = only;
}
void Front::GetDetectedCellList(ZavListPtrZavCell& cells) const {
  ImplementationOf(*this).GetDetectedCellList(cells);
}
void Front::DumpDetection() {
  ImplementationOf(*this).DumpDetection(ZavHoxOutput::GetOut());
}

std::unique_ptr<Front> ZavCreateRiloCleanGeomOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  // The comma makes null the value returned, whatever ZavHoxnull yields.
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data, std::make_unique<Impl>(factory, ZavListPtrZavBody{body}, data->GetSoftwareConfiguration()));
}

HRESULT ZavRiloShapeCleanGeom(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body,
                              ZavBody*& result, ZavListPtrZavCell& detected, bool detectionOnly) {
  if (!factory || !configuration || !body) return E_FAIL;
  try {
    const ZavTopData data(configuration);
    const auto op = ZavCreateRiloCleanGeomOpe(factory, &data, body);
    op->SetDetectionOnly(detectionOnly);
    if (op->Run() != 0) return E_FAIL;
    // In a detection-only run the caller's result is left as it was.
    if (!detectionOnly) result = op->GetResult();
    op->GetDetectedCellList(detected);
    return S_OK;
  } catch (const ZavError&) {
    return E_FAIL;
  }
}

std::unique_ptr<Front> ZavLoadRiloShapeCleanGeom(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloCleanGeomOpe(recorded.factory, &recorded.data, recorded.GetBody());
    // The options are set only if the create function accepted its arguments; otherwise the null
    // goes back to the loader.
    if (front) front->SetDetectionOnly(inputs.detectionOnly), front->SetCleanGeomType(inputs.type);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeCleanGeom)
