#pragma once
#include "QelCADProfileSurface.h"

// A profile turned about an axis, whose direction shall have unit length: from the second angle against the right-hand
// sense to the first angle with it, both in degrees from the plane of the profile.
//
//   QelCADRevolve shaft(profile, true, 360, 0);
//   shaft.setAxis({0, 0, 0}, {0, 0, 1});
class QelCADRevolve : public QelCADProfileSurface {
 public:
  QelCADRevolve(std::shared_ptr<QelCADSketch> profile, bool solid);  // by 1 degree about z
  QelCADRevolve(std::shared_ptr<QelCADSketch> profile, bool solid, double firstAngle, double secondAngle);
  explicit QelCADRevolve(const ZavJexJsonParser& json);

  std::pair<const Eigen::Vector3d&, const Eigen::Vector3d&> getAxis() const { return {_Center, _Axis}; }
  void setAxis(const Eigen::Vector3d& center, const Eigen::Vector3d& axis) { _Center = center, _Axis = axis; }
  std::pair<double, double> getRevolveAngles() const { return _Angles; }
  void setRevolveAngles(double first, double second) { _Angles = {first, second}; }

  // Puts the profile's plane through the axis. Every holder of that plane sees the change.
  void buildPlaneContainingAxis();

  std::pair<Eigen::Vector3d, Eigen::Vector3d> pickCornerPointAndNormal() const override;
  ZavJexJsonObject exportToJson() const override;
  void importFromJson(const ZavJexJsonParser& json) override;

 private:
  Eigen::Vector3d _Center{0, 0, 0}, _Axis{0, 0, 1};
  std::pair<double, double> _Angles{1, 0};
};
