#pragma once
#include "QelCADSketchSegment.h"

// A polyline, in spite of its name: nothing is smoothed between the points. Closed when the last point equals the
// first.
class QelCADSketchSpline : public QelCADSketchSegment {
 public:
  explicit QelCADSketchSpline(std::vector<Eigen::Vector2d> points) : _Points(std::move(points)) {}
  explicit QelCADSketchSpline(const ZavJexJsonParser& json);
  std::shared_ptr<QelCADSketchSegment> clone() const override { return std::make_shared<QelCADSketchSpline>(*this); }

  std::vector<Eigen::Vector2d> getPoints() const override { return _Points; }
  void setPoints(const std::vector<Eigen::Vector2d>& points) override { _Points = points; }
  double getLength() const override;
  // A spline without points has no ends; asking for them, or for the normals of fewer than two points, throws
  // std::runtime_error.
  Eigen::Vector2d getStartPoint() const override;
  Eigen::Vector2d getEndPoint() const override;
  void setStartPoint(const Eigen::Vector2d& point) override;
  void setEndPoint(const Eigen::Vector2d& point) override;
  Eigen::Vector2d computePointOnSegment() const override;
  Eigen::Vector2d computeStartNormal() const override;
  Eigen::Vector2d computeEndNormal() const override;
  bool isEqualTo(const QelCADSketchSegment& other, double tolerance) const override;

  double computeAngleFromPoint(const Eigen::Vector2d& point) const override;
  PointAndNormal computeClosestPointAndNormalFromPoint(const Eigen::Vector2d& point) const override;

  // A closed spline is first opened at the first point.
  SegmentList splitSegment(const std::vector<Eigen::Vector2d>& points) const override;
  void reverseSegment() override;
  void inflate(double distance) override;  // every point by the distance, square to the mean of its two pieces
  void projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane, std::shared_ptr<QelCADPlane> newPlane) override;
  void rotateOntoNewPlane(const Eigen::Matrix4d& rotation) override;

  Junction intersectWithSegment(const QelCADSketchSegment& next) const override;
  Junction intersectWithLine(const QelCADSketchLine& line, bool follows) const override;
  Junction intersectWithArc(const QelCADSketchArc& arc, bool follows) const override;
  Junction intersectWithSpline(const QelCADSketchSpline& spline, bool follows) const override;

  ZavJexJsonObject exportToJson() const override;
  virtual void importFromJson(const ZavJexJsonParser& json);  // appends; throws std::runtime_error on bad input

 private:
  void checkNotEmpty() const;
  Eigen::Vector2d computeSegmentNormal(std::size_t piece) const;

  std::vector<Eigen::Vector2d> _Points;
};
