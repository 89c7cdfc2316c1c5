#pragma once
#include <vector>

#include "ZavManifoldParameter.h"

class ZavOperatorRecord;

// The values of features that users can edit.
class ZavfynManifoldEditorUtilities {
 public:
  using Parameters = std::vector<SharedPtr<ZavManifoldParameter>>;

  // Of a feature: the radii of a fillet, the lengths of a chamfer, the angle and direction of a draft, the radius of a
  // cylinder or sphere, how far a plane moves. None for anything else.
  static Parameters CreateParameters(ZavDeclarativeManifold* feature);
  // Of a pattern: how many, how far apart, which of them. Of an offset: how thick.
  static Parameters CreateParameters(const ZavLiveBody* liveBody, ZavCellManifoldGroup* group);

  // From a record; null when the owner is not in the factory any more.
  static SharedPtr<ZavManifoldParameter> ReadParameter(ZavMathStream& stream, const ZavGeoFactory& factory) {
    return ZavManifoldParameter::ReadParameter(stream, factory);
  }
  // Written or read. Those whose feature is not in the factory any more are left out.
  static void RecordParameters(ZavOperatorRecord& record, Parameters& parameters);
};
