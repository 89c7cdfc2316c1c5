/*
 * Keeps an axis as an origin and a direction in sketch coordinates, carries both over to another
 * plane, and reads and writes them as JSON.
 */
#include "QelCADSketchAxis.h"

#include "QelJsonReading.h"
#include "QelSketchGeometry.h"

QelCADSketchAxis::QelCADSketchAxis(const ZavJexJsonParser& json) {
  importFromJson(json);
}

void QelCADSketchAxis::projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane, std::shared_ptr<QelCADPlane> newPlane) {
  _Origin = QelProjectOnNewPlane(_Origin, *oldPlane, *newPlane);
  // The direction goes through the vector calls, free of plane origins. Projection can shorten it,
  // so it is normalized again.
  _Direction = newPlane->projectVector(oldPlane->unprojectVector(_Direction)).normalized();
}

void QelCADSketchAxis::rotateOntoNewPlane(const Eigen::Matrix4d& rotation) {
  // The tip must be computed before _Origin is overwritten; the direction is then the difference
  // of two rotated points.
  const Eigen::Vector2d end = QelCADPlane::rotateOntoNewPlane(_Origin + _Direction, rotation);
  _Origin = QelCADPlane::rotateOntoNewPlane(_Origin, rotation);
  _Direction = (end - _Origin).normalized();
}

ZavJexJsonObject QelCADSketchAxis::exportToJson() const {
  ZavJexJsonObject json;
  QelAddVector(json, "origin", _Origin);
  QelAddVector(json, "direction", _Direction);
  return json;
}

void QelCADSketchAxis::importFromJson(const ZavJexJsonParser& json) {
  // Locals keep the axis unchanged until both vectors have been read.
  Eigen::Vector2d origin, direction;
  if (!QelReadVector(json, "origin", origin)) QEL_UNREADABLE("QelCADSketchAxis : origin");
  if (!QelReadVector(json, "direction", direction)) QEL_UNREADABLE("QelCADSketchAxis : direction");
  _Origin = origin, _Direction = direction;
}
