#include "ZavRiloShapeThicknessFaceOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeThicknessFaceImpl.h"

using Front = ZavRiloShapeThicknessFaceOpe;
using Impl = ZavRiloShapeThicknessFaceImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeThicknessFaceOpe",
                                          &ZavRiloShapeModifyFaceOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeThicknessFace;
}

void Front::SetThicknessValue(const double& value) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetThicknessValue(value);
}
double Front::GetThicknessValue() const {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->GetThicknessValue() : 0;
}
void Front::AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->AppendThicknessFaceInputData(faces, value);
}

template <class Action>
static void Change(const Front& front, const Action& action) {
  if (Impl* implementation = ZavImplementationOf<Impl>(front)) action(implementation->options);
}

void Front::SetShellValues(const double& value1, const double& value2) {
  Change(*this, [&](auto& options) {
    options.shell = true;
    std::tie(options.offset1, options.offset2) = std::minmax(value1, value2);
  });
}
void Front::SetThickSurfaceValues(const double& value1, const double& value2, unsigned char smoothRibbon) {
  Change(*this, [&](auto& options) {
    options.thickSurface = true;
    options.offset1 = value1, options.offset2 = value2;
    options.smoothRibbon = smoothRibbon != 0;
  });
}

void Front::SetUpToSurface(ZavBody* skin) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetUpToSurface(skin);
}
bool Front::GetUpToSurfaceSuccess() const {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation && implementation->GetUpToSurfaceSuccess();
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = 7;

std::unique_ptr<Front> ZavCreateRiloShapeThicknessFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                          const ZavListPtrZavFace& faces) {
  return ZavCreateRiloShapeMulti<Front, Impl>(TraceNumber, factory, data, body, faces);
}

std::unique_ptr<Front> ZavCreateRiloShapeThicknessFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                          const ZavListPtrZavFace& faces, const double& value) {
  auto front = ZavCreateRiloShapeThicknessFaceOpe(factory, data, body, faces);
  if (front) front->SetThicknessValue(value);
  return front;
}
