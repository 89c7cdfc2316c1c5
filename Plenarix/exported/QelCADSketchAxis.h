#pragma once
#include <Eigen/Core>
#include <memory>

class QelCADPlane;
class ZavJexJsonObject;
class ZavJexJsonParser;

// An axis in the coordinates of a sketch's plane.
class QelCADSketchAxis {
 public:
  QelCADSketchAxis(const Eigen::Vector2d& origin, const Eigen::Vector2d& direction)
      : _Origin(origin), _Direction(direction) {}
  explicit QelCADSketchAxis(const ZavJexJsonParser& json);
  QelCADSketchAxis(const QelCADSketchAxis&) = default;
  QelCADSketchAxis& operator=(const QelCADSketchAxis&) = default;
  virtual ~QelCADSketchAxis() = default;

  const Eigen::Vector2d& getOrigin() const { return _Origin; }
  const Eigen::Vector2d& getDirection() const { return _Direction; }  // as given, of any length

  // Both leave a direction of unit length, or zero when it stands square to the new plane.
  void projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane, std::shared_ptr<QelCADPlane> newPlane);
  void rotateOntoNewPlane(const Eigen::Matrix4d& rotation);

  ZavJexJsonObject exportToJson() const;
  void importFromJson(const ZavJexJsonParser& json);  // throws std::runtime_error and changes nothing on bad input

 private:
  Eigen::Vector2d _Origin{0, 0}, _Direction{0, 0};
};
