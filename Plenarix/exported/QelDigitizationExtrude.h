#pragma once
#include "QelCADExtrude.h"
#include "QelDigitizationProfileShape.h"

// A candidate that moves its profile along a direction. Only cuts until it is told to add or remove.
//
//   auto pad = std::make_shared<QelDigitizationExtrude>(outline, false);
//   pad->setActionType(QelDigitizationProfileShape::Add);
//   pad->setLimitValues(0, 40);  // heights along the direction, from the plane of the profile
//   bool inside = pad->containsPoint({50, 30, 20}, 0.01);
class QelDigitizationExtrude : public QelCADExtrude, public QelDigitizationProfileShape {
 public:
  QelDigitizationExtrude(std::shared_ptr<QelDigitizationProfile> profile, bool drafted)
      : QelCADExtrude(std::move(profile), false, drafted) {}
  explicit QelDigitizationExtrude(const ZavJexJsonParser& json);

  using QelDigitizationProfileShape::getCADProfileSurface;
  QelCADProfileSurface& getCADProfileSurface() override { return *this; }
  const QelCADProfileSurface& getCADProfileSurface() const override { return *this; }

  std::pair<double, double> getLimitValues() const override;
  void setLimitValues(double lower, double upper) override { setExtrudeLengths(upper, -lower); }
  void extendExtrudeLimitsToBoundingSphere(double radius, const Eigen::Vector3d& center);  // a little beyond it
  Eigen::Matrix<double, 2, 3> getProjectionMatrix() const;  // the vectors of the profile's plane as rows

  using QelDigitizationProfileShape::computeBoundingBox;
  QelOctree::OrientedBoundingBox computeBoundingBox(double margin) const override;

  ZavJexJsonObject exportToJson() const override;
  void importFromJson(const ZavJexJsonParser& json) override;

 protected:
  bool admitsPointBetweenLimits(const Eigen::Vector3d& point, double tolerance) const override;
  double distanceToLimits(const Eigen::Vector3d& point, const Eigen::Vector3d& normal) const override;
  Eigen::Vector2d projectPointToProfilePlane(const Eigen::Vector3d& point) const override;
  std::shared_ptr<QelDigitizationProfile> projectProfileToPointGuideParameter(
      std::shared_ptr<QelDigitizationProfile> profile, const Eigen::Vector3d& point) const override {
    return getIsDrafted() ? sectionAt(heightOf(point)) : profile;
  }

 private:
  Eigen::Vector3d origin() const;
  double heightOf(const Eigen::Vector3d& point) const { return getExtrudeDirection().dot(point - origin()); }
  std::shared_ptr<QelDigitizationProfile> sectionAt(double height) const;
};
