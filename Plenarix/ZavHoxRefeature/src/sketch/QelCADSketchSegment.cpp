/*
 * Holds what the kinds of sketch segment share: defaults built on a few virtual methods, and the
 * factory that picks the class for a JSON object. Tangents come from normals, and distance and
 * belonging come from the closest point, so a derived class that supplies the basic methods gets
 * the rest. Basic methods without a sensible default throw when they are called.
 */
#include "QelCADSketchSegment.h"

#include <stdexcept>

#include "QelCADSketchArc.h"
#include "QelCADSketchBRep.h"
#include "QelCADSketchCircle.h"
#include "QelCADSketchLine.h"
#include "QelCADSketchSpline.h"
#include "QelErrorMessage.h"
#include "QelSketchGeometry.h"
#include "ZavHoxnull.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"

// A macro rather than a function, so that __func__ and __LINE__ name the method that was called.
#define NOT_AVAILABLE() \
  throw std::logic_error(formatErrorMessage("Not available in this implementation.", __func__, __FILE__, __LINE__))

Eigen::Vector2d QelCADSketchSegment::getStartPoint() const {
  NOT_AVAILABLE();
}
Eigen::Vector2d QelCADSketchSegment::getEndPoint() const {
  NOT_AVAILABLE();
}
void QelCADSketchSegment::setStartPoint(const Eigen::Vector2d&) {
  NOT_AVAILABLE();
}
void QelCADSketchSegment::setEndPoint(const Eigen::Vector2d&) {
  NOT_AVAILABLE();
}
Eigen::Vector2d QelCADSketchSegment::computeStartNormal() const {
  NOT_AVAILABLE();
}
Eigen::Vector2d QelCADSketchSegment::computeEndNormal() const {
  NOT_AVAILABLE();
}
QelCADSketchSegment::SegmentList QelCADSketchSegment::splitSegment(const std::vector<Eigen::Vector2d>&) const {
  NOT_AVAILABLE();
}
void QelCADSketchSegment::reverseSegment() {
  NOT_AVAILABLE();
}

QelCADSketchSegment::PointAndNormal QelCADSketchSegment::pickStartingPointAndNormal() const {
  const std::vector<Eigen::Vector2d> points = getPoints();
  // With fewer than two points there is no direction to take a normal from.
  if (points.size() < 2) QEL_THROW("Cannot find a starting point.");
  return {points.front(), computeStartNormal()};
}

Eigen::Vector2d QelCADSketchSegment::computeStartTangent() const {
  const Eigen::Vector2d normal = computeStartNormal();
  // The normal lies to the right of the direction, so a quarter turn counter-clockwise gives the
  // tangent: (0, -1) becomes (1, 0).
  return {-normal.y(), normal.x()};
}

Eigen::Vector2d QelCADSketchSegment::computeEndTangent() const {
  const Eigen::Vector2d normal = computeEndNormal();
  return {-normal.y(), normal.x()};
}

double QelCADSketchSegment::computeAngleFromPoint(const Eigen::Vector2d& point) const {
  // Only the two ends count here, not the way the segment takes between them.
  return QelAngleBetween(getStartPoint() - point, getEndPoint() - point);
}

QelCADSketchSegment::PointAndNormal QelCADSketchSegment::computeClosestExtremePointAndNormalFromPoint(
    const Eigen::Vector2d& point) const {
  const Eigen::Vector2d start = getStartPoint(), end = getEndPoint();
  // At equal distances the end wins.
  if ((end - point).norm() > (start - point).norm()) return {start, computeStartNormal()};
  return {end, computeEndNormal()};
}

double QelCADSketchSegment::computeDistanceFromPoint(const Eigen::Vector2d& point) const {
  return (computeClosestPointAndNormalFromPoint(point).first - point).norm();
}

bool QelCADSketchSegment::isPointInSegment(const Eigen::Vector2d& point, double tolerance) const {
  // A tolerance of -1 stands for the default of the class. The comparison is strict, so a
  // tolerance of 0 accepts no point.
  return computeDistanceFromPoint(point) < (tolerance == -1 ? _segmentBelongingTol : tolerance);
}

ZavJexJsonObject QelCADSketchSegment::exportToJson() const {
  return {};
}

std::shared_ptr<QelCADSketchSegment> QelCADSketchSegment::getCADSketchSegmentFromJson(const ZavJexJsonParser& json) {
  std::string type;
  json.ReadString("type", type);
  if (type == "arc") return std::make_shared<QelCADSketchArc>(json);
  if (type == "circle") return std::make_shared<QelCADSketchCircle>(json);
  if (type == "line") return std::make_shared<QelCADSketchLine>(json);
  if (type == "spline") return std::make_shared<QelCADSketchSpline>(json);
  if (type == "BRep") return std::make_shared<QelCADSketchBRep>(json);
  ZavHoxnull();
  // An unknown type ends here, so callers have to check for null; the result of reading the type
  // is not looked at.
  return nullptr;
}
