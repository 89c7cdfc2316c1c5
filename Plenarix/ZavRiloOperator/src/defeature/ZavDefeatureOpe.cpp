#include "ZavDefeatureOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavDefeatureImpl.h"
#include "ZavHoxnull.h"
#include "ZavfynDefeatureContext.h"
#include "ZavfynDftrStatistics.h"

using Front = ZavDefeatureOpe;

Front::ZavDefeatureOpe(ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<ZavDefeatureImpl> implementation)
    : ZavPersistentOperator(factory, data, std::move(implementation)) {}

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavDefeatureOpe", &ZavPersistentOperator::StaticMetaClass());
  return metaClass;
}

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::ZavDefeatureOpe;
}

ZavDefeatureImpl* Front::GetImpl() const {
  auto* implementation = static_cast<ZavDefeatureImpl*>(RequireExtensible());
  if (!implementation) ZavHoxnull();
  return implementation;
}

int Front::RunOperator() {
  return ZavPersistentOperator::RunOperator();
}

void Front::AppendSelectionFilter(ZavPJexDefeatureSelectionFilter* filter) {
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->AppendFilter(filter);
}
void Front::SetInputFaceList(const ZavListPtrZavFace& faces) {
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->inputFaces = faces;
}
void Front::SetStoppingFaceList(const ZavListPtrZavFace& faces) {
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->stoppingFaces = faces;
}
void Front::SetWorkArea(const ZavListPtrZavFace& faces, bool frozen) {
  if (ZavDefeatureImpl* implementation = GetImpl())
    implementation->workArea = faces, implementation->workAreaFrozen = frozen;
}
void Front::SetRecognizeOnly(bool only) {
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->SetRecognizeOnly(only);
}

void Front::GetPropagatedFaceList(ZavListPtrZavFace& faces) const {
  faces.RemoveAll();
  if (const ZavDefeatureImpl* implementation = GetImpl()) faces = implementation->GetPropagatedFaces();
}
void Front::GetUnremovableFaceList(ZavListPtrZavFace& faces) const {
  faces.RemoveAll();
  if (const ZavDefeatureImpl* implementation = GetImpl()) faces = implementation->GetUnremovableFaces();
}
int Front::GetChosenIndustry() const {
  const ZavDefeatureImpl* implementation = GetImpl();
  return implementation ? implementation->GetDefeatureContext().GetBehaviourManager().GetChosenIndustry() : 0;
}
void Front::GetDefeatureRunCounts(ZavDefeatureRunCounts& counts) const {
  counts.Reset();
  if (const ZavDefeatureImpl* implementation = GetImpl())
    counts = ZavfynDftrStatistics::Compute(implementation->GetDefeatureContext());
}

void Front::SetExpectedRunCounts(const ZavDefeatureRunCounts& counts) {
  if (ZavDefeatureImpl* implementation = GetImpl()) implementation->expectedCounts = counts;
}
HRESULT Front::ColorizeInputBody() const {
  const ZavDefeatureImpl* implementation = GetImpl();
  return implementation ? implementation->ColorizeInputBody() : E_POINTER;
}
HRESULT Front::ColorizeResultBody() const {
  const ZavDefeatureImpl* implementation = GetImpl();
  return implementation ? implementation->ColorizeResultBody() : E_POINTER;
}

std::unique_ptr<Front> ZavCreateDefeatureOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                             ZavPJexDefeatureRunOptions* options) {
  auto* own = dynamic_cast<ZavDefeatureRunOptions*>(options);
  if (!factory || !data || !body || !own) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data, std::make_unique<ZavDefeatureImpl>(factory, body, data->GetSoftwareConfiguration(), *own));
}
