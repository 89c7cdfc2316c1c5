#pragma once
#include "ZavJexAdvancedStampOpe.h"
#include "ZavRiloShapeOperator.h"

// Builds a stamp from its top, and declares what it is made of: its drafts, its fillets, and the stamp itself as a
// group. Paste the result onto a body with ZavTopPaste.
//
//   auto op = ZavCreateRiloShapeAdvancedStampOpe(&factory, &data, skin, {{0, 0, 1}, 10 * ZavDegreeToRadian, 8, 1});
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeAdvancedStampOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  ZAV_META_CLASS(ZavRiloShapeAdvancedStampOpe, ZavRiloShapeOperator)
  static const ZavString* GetDefaultOperatorId();
  ZavRiloShapeAdvancedStampOpe* CastToLiveShapeAdvancedStampOpe() override { return this; }

  void SetNoDRepCreation();  // no group; drafts and fillets all the same
};

// Null, and noted, when something is missing.
std::unique_ptr<ZavRiloShapeAdvancedStampOpe> ZavCreateRiloShapeAdvancedStampOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* top,
    const ZavfynAdvancedStampInputSpecificData& parameters);
// The same from single values. The radius counts only with `hasFillet`; angles are radians.
std::unique_ptr<ZavRiloShapeAdvancedStampOpe> ZavCreateRiloShapeAdvancedStampOpe(ZavGeoFactory* factory,
                                                                                 const ZavTopData* data, ZavBody* top,
                                                                                 double filletRadius, bool hasFillet,
                                                                                 const ZavMathDirection& direction,
                                                                                 double draftAngle, double height);
std::unique_ptr<ZavRiloShapeAdvancedStampOpe> ZavLoadRiloShapeAdvancedStamp(ZavMathStream& stream, double scale = 1);
