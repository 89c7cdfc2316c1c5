#pragma once
#include <functional>

#include "QelCADSketchSegment.h"

class ZavBody;
class ZavEdge;
class ZavGeoFactory;
class ZavMathPoint;
class ZavPJexTessBody;
class ZavTopData;

// The profile that the segments describe, as a wire in the factory; the only body that stays there. It runs the way the
// segments do. Null when the segments do not close; throws std::runtime_error when they make no profile.
std::shared_ptr<QelCADSketchSegment> QelBuildWireProfile(const QelCADSketchSegment::SegmentList& segments,
                                                         std::shared_ptr<QelCADPlane> plane, ZavGeoFactory& factory,
                                                         ZavTopData& topData, ZavPJexTessBody* tessellation);

// A wire as a polyline in a plane: the points of its edges one after the other, each without its first one, where the
// edge before it ends. An open wire keeps the very first. `pointsOf` gives the points of an edge from start to end.
std::vector<Eigen::Vector2d> QelPointsOfWire(
    const ZavBody& wire, const QelCADPlane& plane,
    const std::function<const std::vector<ZavMathPoint>*(const ZavEdge*)>& pointsOf);
// Twice the area within a closed polyline; negative when it runs clockwise.
double QelTurnOf(const std::vector<Eigen::Vector2d>& points);
// A closed polyline whose sides have all moved inwards by a distance. Points may be there twice, one after the other.
std::vector<Eigen::Vector2d> QelMovedInwards(std::vector<Eigen::Vector2d> points, double distance);
Eigen::Vector2d QelPointWithin(const std::vector<Eigen::Vector2d>& points);  // a closed polyline, far from its border
bool QelCrossesItself(const std::vector<Eigen::Vector2d>& points);  // a closed polyline, or runs back over itself
