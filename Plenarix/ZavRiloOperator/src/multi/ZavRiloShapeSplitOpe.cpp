#include "ZavRiloShapeSplitOpe.h"

#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeSplitImpl.h"

using Front = ZavRiloShapeSplitOpe;
using Impl = ZavRiloShapeSplitImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSplit;
}

HRESULT Front::AppendSplitInputData(ZavPersistentBody* blade, ZavDynSplitType type, ZavDynSelectionMode selection,
                                    ZavDynExtrapolationMode extrapolation) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation && implementation->AppendSplitInputData(blade, {type, selection, extrapolation}) ? S_OK
                                                                                                         : E_FAIL;
}
HRESULT Front::AppendSplitInputData(ZavBody* blade, ZavDynSplitType type, ZavDynSelectionMode selection,
                                    ZavDynExtrapolationMode extrapolation) {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation || !blade) return E_FAIL;
  return AppendSplitInputData(implementation->GetPersistentCellInfra()->AppendInputBody(blade), type, selection,
                              extrapolation);
}
void Front::SetSplitInputData(ZavDynSplitType type, ZavDynSelectionMode selection,
                              ZavDynExtrapolationMode extrapolation) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->SetModes({type, selection, extrapolation});
}

static void GetSide(const Front& front, bool first, ZavListPtrZavDomain& domains) {
  domains.RemoveAll();
  if (const Impl* implementation = ZavImplementationOf<Impl>(front)) implementation->GetSideDomains(first, domains);
}
void Front::GetPositiveDomainList(ZavListPtrZavDomain& domains) const {
  GetSide(*this, true, domains);
}
void Front::GetNegativeDomainList(ZavListPtrZavDomain& domains) const {
  GetSide(*this, false, domains);
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = 51;

std::unique_ptr<Front> ZavCreateRiloShapeSplitOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavCreateRiloShapeSplitOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                  ZavBody* blade, ZavDynSplitType type, ZavDynSelectionMode selection,
                                                  ZavDynExtrapolationMode extrapolation) {
  auto front = blade ? ZavCreateRiloShapeSplitOpe(factory, data, body) : nullptr;
  if (!front || front->AppendSplitInputData(blade, type, selection, extrapolation) != S_OK)
    return ZavHoxnull(), nullptr;
  return front;
}

static void Set(Front& front, Impl::Inputs& inputs) {
  Impl* implementation = ZavImplementationOf<Impl>(front);
  for (const auto& each : inputs.blades)
    if (implementation) implementation->AppendSplitInputData(each.faces, each.blade, each.modes);
  inputs.others.GiveTo(front);
}

std::unique_ptr<Front> ZavLoadRiloShapeSplit(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeSplitOpe(recorded.factory, &recorded.data, recorded.GetBody());
    if (front) Set(*front, inputs);
    return front;
  });
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](auto& inputs) { return Set(*this, inputs), true; });
}
ZAV_REPLAY_LOADER(RiloShapeSplit)
