/*
 * Describes a plane by a center and two in-plane vectors, converts it to and from JSON, and maps
 * 2D points of one plane into the coordinates of another. computeRotationOntoNewPlane builds the
 * matrix, which can be reused for many points, and rotateOntoNewPlane applies it.
 */
#include "QelCADPlane.h"

#include <Eigen/Geometry>
#include <cmath>
#include <stdexcept>

#include "QelErrorMessage.h"
#include "QelJsonReading.h"

QelCADPlane::QelCADPlane(const ZavJexJsonParser& json) {
  QelCADPlane::importFromJson(json);
}

void QelCADPlane::setPlaneParameters(const Eigen::Vector3d& center, const Eigen::Vector3d& firstVector,
                                     const Eigen::Vector3d& secondVector) {
  *this = QelCADPlane(center, firstVector, secondVector);
}

Eigen::Vector3d QelCADPlane::getNormal() const {
  return _FirstVector.cross(_SecondVector).normalized();
}

Eigen::Matrix4d QelCADPlane::computeRotationOntoNewPlane(const QelCADPlane& newPlane) const {
  const Eigen::Vector3d normal = getNormal(), newNormal = newPlane.getNormal();
  // Opposite normals describe the same plane, so the nearer one is chosen and the turn stays
  // within 90 degrees.
  const Eigen::Vector3d target = normal.dot(newNormal) > 0 ? newNormal : Eigen::Vector3d(-newNormal);
  const Eigen::Matrix3d turn = Eigen::Quaterniond::FromTwoVectors(normal, target).toRotationMatrix();

  Eigen::Matrix3d axes, newAxes;
  axes << _FirstVector, _SecondVector, normal;
  newAxes << newPlane._FirstVector, newPlane._SecondVector, newNormal;
  Eigen::Matrix4d rotation = Eigen::Matrix4d::Identity();  // about the center of the new plane
  // Takes a point into space, turns it and reads off its new coordinates. The transpose serves as
  // the inverse, which needs perpendicular unit vectors in the new plane. From a plane at the
  // origin with axes x and y to one with the same axes centered at (1, 0, 0), the point (3, 2)
  // becomes (2, 2).
  rotation.topLeftCorner<3, 3>() = newAxes.transpose() * turn * axes;
  rotation.topRightCorner<3, 1>() = newAxes.transpose() * turn * (_Center - newPlane._Center);
  return rotation;
}

Eigen::Vector2d QelCADPlane::rotateOntoNewPlane(const Eigen::Vector2d& point, const QelCADPlane& newPlane) const {
  return rotateOntoNewPlane(point, computeRotationOntoNewPlane(newPlane));
}

Eigen::Vector2d QelCADPlane::rotateOntoNewPlane(const Eigen::Vector2d& point, const Eigen::Matrix4d& rotation) {
  constexpr double InPlane = 1e-8;
  const Eigen::Vector4d rotated = rotation * Eigen::Vector4d(point.x(), point.y(), 0, 1);
  // The third coordinate is the distance from the new plane, zero when the new center lies in the
  // old plane. Parallel planes 1 apart give 1 and throw.
  if (std::abs(rotated.z()) > InPlane) QEL_THROW("Point was not correctly rotated onto new plane.");
  return rotated.head<2>();
}

ZavJexJsonObject QelCADPlane::exportToJson() const {
  ZavJexJsonObject json;
  QelAddVector(json, "center", _Center);
  QelAddVector(json, "first vector", _FirstVector);
  QelAddVector(json, "second vector", _SecondVector);
  return json;
}

void QelCADPlane::importFromJson(const ZavJexJsonParser& json) {
  // Filled apart and copied at the end, so an exception leaves this plane unchanged.
  QelCADPlane plane;
  if (!QelReadVector(json, "center", plane._Center)) QEL_UNREADABLE("QelCADPlane : center");
  if (!QelReadVector(json, "first vector", plane._FirstVector)) QEL_UNREADABLE("QelCADPlane : first vector");
  if (!QelReadVector(json, "second vector", plane._SecondVector)) QEL_UNREADABLE("QelCADPlane : second vector");
  *this = plane;
}
