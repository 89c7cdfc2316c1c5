/*
 * Keeps one default tolerance for the process and turns an unusable tolerance into an exception
 * that carries its resolution.
 */
#include "ZavTolerance.h"

#include "ZavError.h"

const ZavTolerance& ZavGetDefaultTolerance() {
  static const ZavTolerance tolerance;
  return tolerance;
}

void ZavToleranceError(const ZavTolerance& tolerance) {
  if (tolerance.GetStatus() == 0) return;
  ZavInternalError error("InvalidTolerance");
  error.AddParameter(std::to_string(tolerance.GetResolution()));
  throw error;
}
