/*
 * Gives recognition objects their tag, type and data level, and forwards questions about bodies,
 * tolerances and configuration to the container. Trouble is either counted as an anomaly, after
 * which the caller goes on, or thrown as an error that carries its place in the source.
 */
#include "ZavRfoObj.h"

#include <atomic>

#include "ZavHoxnull.h"
#include "ZavMathConstants.h"
#include "ZavRfoContainer.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopOpIntError.h"
#include "ZavfynTrace.h"

namespace {
// Shared by all objects and atomic, so objects built in parallel still get distinct tags; the
// first one is 1.
std::atomic<int> lastTag = 0;
}

ZavRfoObj::ZavRfoObj(ZavRfoContainer* container, unsigned type)
    : _ObjectTag(++lastTag),
      _Container(container),
      _Context(container ? container->GetContext() : nullptr),
      _Type(type) {
  if (type > Linker || type == 5 || type == 8) ThrowInvalidInput();
  // Must precede the next line, which dereferences the container. The initialiser of _Context
  // tolerates a null container so that the case is reported here.
  if (!_Container || !_Context) ZavHoxnull(), ThrowInvalidInput();
  _DataLevel = GetHoxLevel(container->GetSoftwareConfiguration());
}

int ZavRfoObj::GetDumpLevel() const {
  return _Container->GetDumpLevel();
}

void ZavRfoObj::AddAnomaly(const std::source_location& place) const {
  // Unlike the two throwing methods, this one returns normally.
  ++_NbAnomalies;
  FYNTraceMessage1Run("Unexpected ribbons: " + std::string(place.function_name()));
}

void ZavRfoObj::ThrowInvalidInput(const std::source_location& place) const {
  throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, place.file_name(), static_cast<int>(place.line()));
}

void ZavRfoObj::ThrowBadTopology(const std::source_location& place) const {
  throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, place.file_name(), static_cast<int>(place.line()));
}

double ZavRfoObj::GetResolution() const {
  return _Container->GetResolution();
}
double ZavRfoObj::GetAngleTolerance() const {
  return _Container->GetAngleTolerance();
}
double ZavRfoObj::GetAngleToleranceInDegrees() const {
  return GetAngleTolerance() * ZavRadianToDegree;
}
ZavBody* ZavRfoObj::GetInputBody() const {
  return _Container->GetInputBody();
}
ZavLiveBody* ZavRfoObj::GetLiveBody() const {
  return _Container->GetLiveBody();
}
ZavDomain* ZavRfoObj::GetShell() const {
  return _Container->GetShell();
}
ZavGeoFactory* ZavRfoObj::GetFactory() const {
  return _Container->GetFactory();
}
ZavSoftwareConfiguration* ZavRfoObj::GetSoftwareConfiguration() const {
  return _Container->GetSoftwareConfiguration();
}
