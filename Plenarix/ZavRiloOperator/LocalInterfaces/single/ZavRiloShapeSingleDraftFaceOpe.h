#pragma once
#include "ZavRiloShapeSingleDraftFaceImpl.h"
#include "ZavRiloShapeSingleFrame.h"

// Leans faces of one domain.
//
//   auto op = ZavCreateRiloShapeSingleDraftFaceOpe(&factory, &topData, body);
//   op->AppendInputDomain({sides, {0, 0, 1}, 3 * ZavDegreeToRadian, {ground}});
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeSingleDraftFaceOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleDraftFaceOpe, ZavRiloShapeSingleDraftFaceImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleDraftFaceOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
  static const ZavString& GetDefaultOperatorId();
  ZavRiloShapeSingleDraftFaceOpe* CastToSingleDraftFaceOpe() override { return this; }

  // A positive angle takes material away on the side of the neutral element that the direction points to. For faces
  // that were given before, direction and angle are replaced.
  void AppendInputDomain(const ZavfynDraftInputData::Data& domain);
  void SetOptions(const ZavRiloShapeDraftOptions& options);
};

std::unique_ptr<ZavRiloShapeSingleDraftFaceOpe> ZavCreateRiloShapeSingleDraftFaceOpe(ZavGeoFactory* factory,
                                                                                     const ZavTopData* data,
                                                                                     ZavPersistentBody* body,
                                                                                     ZavRiloInfra* infra);
std::unique_ptr<ZavRiloShapeSingleDraftFaceOpe> ZavCreateRiloShapeSingleDraftFaceOpe(ZavGeoFactory* factory,
                                                                                     const ZavTopData* data,
                                                                                     ZavBody* body);
// From a record; null when it cannot be read.
std::unique_ptr<ZavRiloShapeSingleDraftFaceOpe> ZavLoadRiloShapeSingleDraftFace(ZavMathStream& stream,
                                                                                double scale = 1);
