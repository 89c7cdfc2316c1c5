#pragma once
#include <string>

#include "ZavRiloShapeExtTopOperator.h"

// Implementation base of the operators that take features off a body or put them back. They work on one body, their
// input persistent body, and publish it unchanged when there is nothing to do.
class ZavRiloRemoveRedoOperator : public ZavRiloShapeExtTopOperator {
 protected:
  // On a plain body, in an infrastructure of its own; or as a part of a larger edit, on a body of its infrastructure.
  ZavRiloRemoveRedoOperator(ZavGeoFactory* factory, ZavBody* body, ZavSoftwareConfiguration* configuration);
  ZavRiloRemoveRedoOperator(const ZavTopData& data, ZavPersistentBody* body, ZavRiloInfra& infra);

  ZavPersistentBody* GetInputPersistentBodyWithCheck() const;  // throws without one
  ZavLiveBody* GetInputLiveBodyWithCheck() const;              // throws when it has no declarative representation
  static std::string TagsOf(const std::string& role, const ZavPersistentBody& body);  // for traces
};
