#pragma once
#include "QelCADSketchSegment.h"

class ZavGeoFactory;
class ZavPJexTessBody;
class ZavTopData;

// The profile that the segments describe, as a wire in the factory; the only body that stays there. It runs the way the
// segments do. Null when the segments do not close; throws std::runtime_error when they make no profile.
std::shared_ptr<QelCADSketchSegment> QelBuildWireProfile(const QelCADSketchSegment::SegmentList& segments,
                                                         std::shared_ptr<QelCADPlane> plane, ZavGeoFactory& factory,
                                                         ZavTopData& topData, ZavPJexTessBody* tessellation);
