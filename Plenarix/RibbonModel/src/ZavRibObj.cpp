/*
 * Holds what the topological and ribbon objects have in common: a tag, a type, a context and the
 * ways to report trouble. The constructor draws the tag from a counter in the container's model,
 * so tags rise in order of construction, and then checks the type against that model. The getters
 * below keep nothing here and go to the container at each call, so the container has to outlive
 * the object.
 */
#include "ZavRibObj.h"

#include "ZavHoxnull.h"
#include "ZavMathConstants.h"
#include "ZavRibContainer.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopOpIntError.h"
#include "ZavfynTrace.h"

ZavRibObj::ZavRibObj(ZavRibContainer* container, unsigned type)
    : _ObjectTag(container ? ++container->GetModel().lastTag : 0),
      _Container(container),
      _Context(container ? container->GetContext() : nullptr),
      _Type(type) {
  // The initialisers put up with a null container, giving tag 0 and a null context, so that it is
  // refused here and not dereferenced.
  if (!_Container || !_Context) ZavHoxnull(), ThrowInvalidInput();
  if (!container->GetModel().HasType(type)) AddAnomaly(), ThrowInvalidInput();
  _DataLevel = GetHoxLevel(container->GetSoftwareConfiguration());
}

int ZavRibObj::GetDumpLevel() const {
  return _Container->GetDumpLevel();
}

// Counts and traces, then returns, so the caller goes on with its work; the Throw methods below
// end it instead.
void ZavRibObj::AddAnomaly(const std::source_location& place) const {
  ++_NbAnomalies;
  FYNTraceMessage1Run("Unexpected ribbons: " + std::string(place.function_name()));
}

void ZavRibObj::ThrowInvalidInput(const std::source_location& place) const {
  throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, place.file_name(), static_cast<int>(place.line()));
}

void ZavRibObj::ThrowBadTopology(const std::source_location& place) const {
  throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, place.file_name(), static_cast<int>(place.line()));
}

void ZavRibObj::ThrowNotImplemented(const std::source_location& place) const {
  throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, place.file_name(), static_cast<int>(place.line()));
}

ZavRibModel& ZavRibObj::GetModel() const {
  return _Container->GetModel();
}

double ZavRibObj::GetResolution() const {
  return _Container->GetResolution();
}
double ZavRibObj::GetAngleTolerance() const {
  return _Container->GetAngleTolerance();
}
double ZavRibObj::GetAngleToleranceInDegrees() const {
  return GetAngleTolerance() * ZavRadianToDegree;
}
ZavBody* ZavRibObj::GetInputBody() const {
  return _Container->GetInputBody();
}
ZavLiveBody* ZavRibObj::GetLiveBody() const {
  return _Container->GetLiveBody();
}
ZavDomain* ZavRibObj::GetShell() const {
  return _Container->GetShell();
}
ZavGeoFactory* ZavRibObj::GetFactory() const {
  return _Container->GetFactory();
}
ZavSoftwareConfiguration* ZavRibObj::GetSoftwareConfiguration() const {
  return _Container->GetSoftwareConfiguration();
}
