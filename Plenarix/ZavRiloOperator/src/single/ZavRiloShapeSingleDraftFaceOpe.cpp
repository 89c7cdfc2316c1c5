#include "ZavRiloShapeSingleDraftFaceOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxReplay.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavMathStream.h"

using Front = ZavRiloShapeSingleDraftFaceOpe;
using Impl = ZavRiloShapeSingleDraftFaceImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSingleDraftFace;
}

void Front::AppendInputDomain(const ZavfynDraftInputData::Data& domain) {
  if (Impl* implementation = GetImpl()) implementation->AppendInputDomain(domain);
}

static constexpr int TraceNumber = 8;

std::unique_ptr<Front> ZavCreateRiloShapeSingleDraftFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavPersistentBody* body, ZavRiloInfra* infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, infra);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleDraftFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleDraftFace(ZavMathStream& stream, double scale) {
  ZavRecordedOperator record;
  if (!record.Open(stream, Impl::CurrentRecord, scale)) return nullptr;
  auto front =
      ZavCreateRiloShapeSingleDraftFaceOpe(record.inputs.factory, &record.inputs.data, record.inputs.GetBody());
  if (!front) return nullptr;
  front->SetHoxXJWScaleManager(new ZavHoxXJWScaleManager(scale));
  front->GetImpl()->ReadInput(*front, stream, record.version, scale);
  stream.CloseReadStreamHeader();
  return front;
}
ZAV_REPLAY_LOADER(RiloShapeSingleDraftFace)
