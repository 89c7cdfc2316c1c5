#pragma once
#include <memory>

#include "HRESULT.h"
#include "ZavBody.h"
#include "ZavRiloShapeModifyFaceOperator.h"

class ZavRiloInfra;

// Makes solids of open skins: their free borders are filled, flat where they are. What then lies in another solid
// becomes one with it, as in every edit; other domains stay as they are.
//
// A skin that is closed already is refused, and so is one whose border nothing can fill: Run answers non-zero then, and
// there is no result.
//
//   auto op = ZavCreateRiloShapeCloseOperator(&factory, &topData, body, {body->GetDomain(1)});
//   if (op->Run() == 0) solid = op->GetResult();
class ZavRiloShapeCloseOperator : public ZavRiloShapeModifyFaceFront<ZavRiloShapeCloseOperator> {
 public:
  static constexpr const char* Name = "ZavRiloShapeCloseOperator";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();

  // Further skins, also of other bodies. S_FALSE for a skin that is to be closed anyway, E_FAIL for what is no skin; a
  // list is taken up to there.
  HRESULT Append(ZavBody* body, ZavDomain* skin);
  HRESULT Append(ZavBody* body, const ZavListPtrZavDomain& skins);
};

std::unique_ptr<ZavRiloShapeCloseOperator> ZavCreateRiloShapeCloseOperator(ZavGeoFactory* factory,
                                                                           const ZavTopData* data, ZavBody* body,
                                                                           const ZavListPtrZavDomain& skins);
// Within a larger edit.
std::unique_ptr<ZavRiloShapeCloseOperator> ZavCreateRiloShapeCloseOperator(ZavGeoFactory* factory,
                                                                           const ZavTopData* data,
                                                                           ZavPersistentBody* body,
                                                                           const ZavListPtrZavDomain& skins,
                                                                           ZavRiloInfra* infra);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeCloseOperator> ZavLoadRiloShapeClose(ZavMathStream& stream, double scale = 1);
