#pragma once
#include <memory>

#include "ZavFeature.h"

// Where a moved profile ends: a plain feature, which can be asked for its kind when it is a surface.
class ZavLimitingFeature : public ZavFeature_3D {
 public:
  explicit ZavLimitingFeature(const QelCADFeature_3D* feature);
  ~ZavLimitingFeature() override;
  ZavIPJexDigitizationExtrude* GetAsDigitizationExtrude() override;
  ZavIPJexDigitizationRevolve* GetAsDigitizationRevolve() override;

 private:
  std::unique_ptr<ZavIPJexFeature> _Surface;  // null unless it was recognised as an extrusion or a revolution
};
