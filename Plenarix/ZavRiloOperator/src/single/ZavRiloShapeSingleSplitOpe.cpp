/*
 * Passes split inputs and queries for the resulting domains on to the implementation object, and
 * creates the operator for a persistent or a plain body. Where there is no implementation,
 * appending returns false and the domain lists come back empty. Blades are appended after
 * creation, and the two sides can be read once there is a result body. The loader replays a
 * recorded operator through the same creation and append calls.
 */
#include "ZavRiloShapeSingleSplitOpe.h"

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavHoxReplay.h"
#include "ZavRiloShapeInputs.h"

using Front = ZavRiloShapeSingleSplitOpe;
using Impl = ZavRiloShapeSingleSplitImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSingleSplit;
}

bool Front::AppendSplitInputData(ZavPersistentBody* blade, const ZavfynSplitInputData::Modes& modes) {
  Impl* implementation = GetImpl();
  return implementation && implementation->AppendSplitInputData(blade, modes);
}
bool Front::AppendSplitInputData(ZavBody* blade, const ZavfynSplitInputData::Modes& modes) {
  const Impl* implementation = GetImpl();
  // The null checks come first, because the blade is entered in the operator's own cell
  // infrastructure before the persistent overload takes it.
  return implementation && blade &&
         AppendSplitInputData(implementation->GetPersistentCellInfra()->AppendInputBody(blade), modes);
}

static void GetSide(const Front& front, bool first, ZavListPtrZavDomain& domains) {
  // Emptied before anything is checked, so that without a result the caller does not go on with
  // domains from an earlier call.
  domains.RemoveAll();
  const Impl* implementation = front.GetImpl();
  if (ZavPersistentBody* result = implementation ? implementation->GetResultPersistentBody() : nullptr)
    implementation->GetSideDomains(first, result, domains);
}
void Front::GetPositiveDomainList(ZavListPtrZavDomain& domains) const {
  GetSide(*this, true, domains);
}
void Front::GetNegativeDomainList(ZavListPtrZavDomain& domains) const {
  GetSide(*this, false, domains);
}

static constexpr int TraceNumber = TraceNumbers::SingleSplit;

std::unique_ptr<Front> ZavCreateRiloShapeSingleSplitOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                        ZavPersistentBody* body, ZavRiloInfra* infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, infra);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleSplitOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleSplit(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeSingleSplitOpe(recorded.factory, &recorded.data, recorded.GetBody());
    // If the creation gave nothing, the blades are passed over and the null pointer is returned.
    for (const auto& each : inputs.blades)
      if (front) front->AppendSplitInputData(each.blade, each.modes);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSingleSplit)
