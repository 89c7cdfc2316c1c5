#pragma once

// What holes are filled with. Analytic: only planes, cylinders and other simple surfaces; powerplane: only planes. All
// others take a plane where one fits and a free form elsewhere.
enum ZavTopologicalFillType : int {
  ZavTopologicalFillType_analytic = 0,
  ZavTopologicalFillType_power = 1,
  ZavTopologicalFillType_automatic = 2,
  ZavTopologicalFillType_powerfill = 3,
  ZavTopologicalFillType_powerplane = 4,
  ZavTopologicalFillType_autofillnosingular = 5,
  ZavTopologicalFillType_autofill_level1 = 6,
  ZavTopologicalFillType_autofill_level2 = 7,
};

inline const char* ZavGetNameOf(ZavTopologicalFillType type) {  // empty for others
  constexpr const char* Names[] = {
      "ZavTopologicalFillType_analytic",        "ZavTopologicalFillType_power",
      "ZavTopologicalFillType_automatic",       "ZavTopologicalFillType_powerfill",
      "ZavTopologicalFillType_powerplane",      "ZavTopologicalFillType_autofillnosingular",
      "ZavTopologicalFillType_autofill_level1", "ZavTopologicalFillType_autofill_level2"};
  return type < 0 || type > ZavTopologicalFillType_autofill_level2 ? "" : Names[type];
}
