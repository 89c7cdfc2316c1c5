/*
 * Gives callers the operator that closes skins and passes their skins on to its implementation.
 * The two creation functions build the front first and then append the skins. The loader starts
 * with no skins and adds the recorded ones one by one, because each carries its own body.
 */
#include "ZavRiloShapeCloseOperator.h"

#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeCloseImpl.h"
#include "ZavRiloShapeMultiFrame.h"

using Front = ZavRiloShapeCloseOperator;
using Impl = ZavRiloShapeCloseImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeClose;
}

HRESULT Front::Append(ZavBody* body, ZavDomain* skin) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  // Without an implementation of the expected type there is nothing to append to, and the answer
  // is E_FAIL.
  return implementation ? implementation->Append(body, skin) : E_FAIL;
}

HRESULT Front::Append(ZavBody* body, const ZavListPtrZavDomain& skins) {
  if (!body) return E_FAIL;
  // The result is that of the last skin tried, and an empty list gives S_FALSE. A new skin
  // followed by a duplicate also gives S_FALSE, although one was added. The first E_FAIL ends the
  // loop, and skins added before it stay in the list.
  HRESULT status = S_FALSE;
  for (ZavDomain* skin : skins)
    if ((status = Append(body, skin)) == E_FAIL) break;
  return status;
}

std::unique_ptr<Front> ZavCreateRiloShapeCloseOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                       const ZavListPtrZavDomain& skins) {
  auto front = ZavCreateRiloShape<Front, Impl>(0, factory, data, body);
  if (front) front->Append(body, skins);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeCloseOperator(ZavGeoFactory* factory, const ZavTopData* data,
                                                       ZavPersistentBody* body, const ZavListPtrZavDomain& skins,
                                                       ZavRiloInfra* infra) {
  auto front = ZavCreateRiloShape<Front, Impl>(0, factory, data, body, infra);
  if (front) front->Append(body->GetBody(), skins);
  return front;
}

std::unique_ptr<Front> ZavLoadRiloShapeClose(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& in) -> std::unique_ptr<Front> {
    auto front = ZavCreateRiloShapeCloseOperator(recorded.factory, &recorded.data, recorded.GetBody(), {});
    // A duplicate in the record is accepted, as S_FALSE is not an error here. A pair that Append
    // refuses makes the whole load fail.
    for (const Impl::SkinToClose& each : in.skins)
      if (front && front->Append(each.body, each.skin) == E_FAIL) ZAV_THROW(InvalidInputData);
    if (front) in.others.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeClose)
