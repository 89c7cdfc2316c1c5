#pragma once
#include "QelCADRevolve.h"
#include "QelDigitizationProfileShape.h"

class ZavCellManifoldHoleNavigatorInterface;

// A candidate that turns its profile about an axis. Only cuts until it is told to add or remove. In the profile the
// first coordinate is the distance from the axis, the second one the height along it.
//
//   auto shaft = std::make_shared<QelDigitizationRevolve>(outline);
//   shaft->setAxisAndPlane({0, 0, 0}, {0, 0, 1});
//   shaft->setRevolveAngles(360, 0);
//   bool full = shaft->isRevolve360();
class QelDigitizationRevolve : public QelCADRevolve, public QelDigitizationProfileShape {
 public:
  explicit QelDigitizationRevolve(std::shared_ptr<QelDigitizationProfile> profile)
      : QelCADRevolve(std::move(profile), false) {}
  explicit QelDigitizationRevolve(const ZavJexJsonParser& json);

  using QelDigitizationProfileShape::getCADProfileSurface;
  QelCADProfileSurface& getCADProfileSurface() override { return *this; }
  const QelCADProfileSurface& getCADProfileSurface() const override { return *this; }

  void setAxisAndPlane(const Eigen::Vector3d& center, const Eigen::Vector3d& axis);
  std::pair<double, double> getLimitValues() const override;  // radians from the plane of the profile
  void setLimitValues(double lower, double upper) override;
  bool isRevolve360() const;
  Eigen::Vector3d getAngleOriginAxis() const;  // where angles count from

  using QelDigitizationProfileShape::computeBoundingBox;
  QelOctree::OrientedBoundingBox computeBoundingBox(double margin) const override;

  // The platform's view of the candidate when it was recognised as a hole, else null. Not owned.
  ZavCellManifoldHoleNavigatorInterface* GetHoleNavigatorItf() const { return _HoleNavigator; }
  void SetHoleNavigatorItf(ZavCellManifoldHoleNavigatorInterface* navigator) { _HoleNavigator = navigator; }

  ZavJexJsonObject exportToJson() const override;
  void importFromJson(const ZavJexJsonParser& json) override;

 protected:
  bool admitsPointBetweenLimits(const Eigen::Vector3d& point, double tolerance) const override;
  double distanceToLimits(const Eigen::Vector3d& point, const Eigen::Vector3d& normal) const override;
  Eigen::Vector2d projectPointToProfilePlane(const Eigen::Vector3d& point) const override;

 private:
  double getAngleFromPoint(const Eigen::Vector3d& point) const;
  double getDistanceToAxis(const Eigen::Vector3d& point) const;

  ZavCellManifoldHoleNavigatorInterface* _HoleNavigator = nullptr;
};
