#pragma once
#include "QelCADSketchSegment.h"

// A profile that is round all the way, without ends for other segments. As an outer border it turns left and bounds
// what is inside; as a hole it turns right, and its normals look inwards.
class QelCADSketchCircle : public QelCADSketchSegment {
 public:
  QelCADSketchCircle(const Eigen::Vector2d& origin, double radius, bool outerOrientation)
      : _Origin(origin), _Radius(radius), _OuterOrientation(outerOrientation) {}
  explicit QelCADSketchCircle(const ZavJexJsonParser& json);
  std::shared_ptr<QelCADSketchSegment> clone() const override { return std::make_shared<QelCADSketchCircle>(*this); }

  const Eigen::Vector2d& getOrigin() const { return _Origin; }
  void setOrigin(const Eigen::Vector2d& origin) { _Origin = origin; }
  double getRadius() const { return _Radius; }
  void setRadius(double radius) { _Radius = radius; }
  bool getOuterOtientation() const { return _OuterOrientation; }

  double getLength() const override;
  Eigen::Vector2d computePointOnSegment() const override { return _Origin + Eigen::Vector2d(_Radius, 0); }
  PointAndNormal pickStartingPointAndNormal() const override;
  std::vector<Eigen::Vector2d> getBoundingBoxPoints() const override;  // corners of the square around it
  std::pair<bool, std::shared_ptr<QelCADSketchCircle>> isCircle() const override;
  bool isEqualTo(const QelCADSketchSegment& other, double tolerance) const override;  // whatever the orientation

  double computeAngleFromPoint(const Eigen::Vector2d& point) const override;
  PointAndNormal computeClosestPointAndNormalFromPoint(const Eigen::Vector2d& point) const override;

  // Arcs; a copy of the circle for fewer than two different places. A point at the center throws std::runtime_error.
  SegmentList splitSegment(const std::vector<Eigen::Vector2d>& points) const override;
  void reverseSegment() override { _OuterOrientation = !_OuterOrientation; }
  void inflate(double distance) override { _Radius += _OuterOrientation ? distance : -distance; }
  void projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane, std::shared_ptr<QelCADPlane> newPlane) override;
  void rotateOntoNewPlane(const Eigen::Matrix4d& rotation) override;

  Junction intersectWithSegment(const QelCADSketchSegment&) const override { return {false, {0, 0}}; }
  Junction intersectWithLine(const QelCADSketchLine&, bool) const override { return {false, {0, 0}}; }
  Junction intersectWithArc(const QelCADSketchArc&, bool) const override { return {false, {0, 0}}; }
  Junction intersectWithSpline(const QelCADSketchSpline&, bool) const override { return {false, {0, 0}}; }

  ZavJexJsonObject exportToJson() const override;
  virtual void importFromJson(
      const ZavJexJsonParser& json);  // throws std::runtime_error and changes nothing on bad input

 private:
  Eigen::Vector2d _Origin{0, 0};
  double _Radius = 0;
  bool _OuterOrientation = true;
};
