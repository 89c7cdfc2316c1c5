/*
 * Adds to a 3D feature a wrapper for its extruded or revolved form, chosen once in the constructor
 * from the dynamic type. Both getters only ask that wrapper.
 */
#include "ZavLimitingFeature.h"

#include "QelDigitizationExtrude.h"
#include "ZavDigitizationExtrude.h"
#include "ZavDigitizationRevolve.h"

ZavLimitingFeature::ZavLimitingFeature(const QelCADFeature_3D* feature) : ZavFeature_3D(feature) {
  if (const auto* extrude = dynamic_cast<const QelDigitizationExtrude*>(feature))
    _Surface = std::make_unique<ZavDigitizationExtrude>(*extrude);
  else if (const auto* revolve = dynamic_cast<const QelDigitizationRevolve*>(feature))
    _Surface = std::make_unique<ZavDigitizationRevolve>(*revolve);
}

ZavLimitingFeature::~ZavLimitingFeature() = default;

ZavIPJexDigitizationExtrude* ZavLimitingFeature::GetAsDigitizationExtrude() {
  // There is no wrapper when the feature was null or of neither type, so callers must expect null.
  return _Surface ? _Surface->GetAsDigitizationExtrude() : nullptr;
}
ZavIPJexDigitizationRevolve* ZavLimitingFeature::GetAsDigitizationRevolve() {
  return _Surface ? _Surface->GetAsDigitizationRevolve() : nullptr;
}
