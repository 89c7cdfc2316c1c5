#pragma once
#include <Eigen/Core>
#include <memory>
#include <tuple>

class ZavJexJsonObject;
class ZavJexJsonParser;

// The frame of a sketch: a center and two vectors that carry plane coordinates (u, v) into space and back. The vectors
// are used as they are stored; going there and back gives the same point only when they are orthonormal.
//
//   QelCADPlane top({0, 0, 40}, {1, 0, 0}, {0, 1, 0});
//   Eigen::Vector3d corner = top.unprojectPoint({100, 60});  // (100, 60, 40)
//   Eigen::Vector2d back = top.projectPoint(corner);
class QelCADPlane {
 public:
  QelCADPlane() = default;  // the plane of x and y through the origin
  QelCADPlane(const Eigen::Vector3d& center, const Eigen::Vector3d& firstVector, const Eigen::Vector3d& secondVector)
      : _Center(center), _FirstVector(firstVector), _SecondVector(secondVector) {}
  explicit QelCADPlane(const ZavJexJsonParser& json);  // throws as importFromJson
  QelCADPlane(const QelCADPlane&) = default;
  QelCADPlane& operator=(const QelCADPlane&) = default;
  virtual ~QelCADPlane() = default;
  std::shared_ptr<QelCADPlane> clone() const { return std::make_shared<QelCADPlane>(*this); }

  std::tuple<const Eigen::Vector3d&, const Eigen::Vector3d&, const Eigen::Vector3d&> getPlaneParameters() const {
    return {_Center, _FirstVector, _SecondVector};
  }
  void setPlaneParameters(const Eigen::Vector3d& center, const Eigen::Vector3d& firstVector,
                          const Eigen::Vector3d& secondVector);
  Eigen::Vector3d getNormal() const;  // of unit length; zero when the vectors are parallel

  Eigen::Vector2d projectPoint(const Eigen::Vector3d& point) const { return projectVector(point - _Center); }
  Eigen::Vector2d projectVector(const Eigen::Vector3d& vector) const {
    return {vector.dot(_FirstVector), vector.dot(_SecondVector)};
  }
  Eigen::Vector3d unprojectPoint(const Eigen::Vector2d& point) const { return _Center + unprojectVector(point); }
  Eigen::Vector3d unprojectVector(const Eigen::Vector2d& vector) const {
    return vector.x() * _FirstVector + vector.y() * _SecondVector;
  }

  // The map from coordinates of this plane to those of another one, after the smallest turn that makes them parallel.
  // Rotating a point throws std::runtime_error when the point does not come to lie in the new plane.
  Eigen::Matrix4d computeRotationOntoNewPlane(const QelCADPlane& newPlane) const;
  Eigen::Vector2d rotateOntoNewPlane(const Eigen::Vector2d& point, const QelCADPlane& newPlane) const;
  static Eigen::Vector2d rotateOntoNewPlane(const Eigen::Vector2d& point, const Eigen::Matrix4d& rotation);

  ZavJexJsonObject exportToJson() const;
  virtual void importFromJson(
      const ZavJexJsonParser& json);  // throws std::runtime_error and changes nothing on bad input

 private:
  Eigen::Vector3d _Center{0, 0, 0}, _FirstVector{1, 0, 0}, _SecondVector{0, 1, 0};
};
