#pragma once
#include "QelCADSketchSegment.h"

// An arc of a circle through three points. Three points in a line have no circle: such an arc behaves like the straight
// piece from its start to its end.
class QelCADSketchArc : public QelCADSketchSegment {
 public:
  QelCADSketchArc(const Eigen::Vector2d& start, const Eigen::Vector2d& mid, const Eigen::Vector2d& end);
  explicit QelCADSketchArc(const ZavJexJsonParser& json);
  std::shared_ptr<QelCADSketchSegment> clone() const override { return std::make_shared<QelCADSketchArc>(*this); }

  std::vector<Eigen::Vector2d> getPoints() const override { return {_Start, _Mid, _End}; }
  void setPoints(const std::vector<Eigen::Vector2d>& points) override;  // the first three; fewer change nothing
  double getLength() const override;
  Eigen::Vector2d getStartPoint() const override { return _Start; }
  virtual Eigen::Vector2d getMidPoint() const { return _Mid; }  // any point between start and end
  Eigen::Vector2d getEndPoint() const override { return _End; }
  void setStartPoint(const Eigen::Vector2d& point) override;
  virtual void setMidPoint(const Eigen::Vector2d& point);
  void setEndPoint(const Eigen::Vector2d& point) override;
  Eigen::Vector2d computePointOnSegment() const override { return _Mid; }
  PointAndNormal pickStartingPointAndNormal() const override { return {_Start, _StartNormal}; }
  Eigen::Vector2d computeStartNormal() const override { return _StartNormal; }
  Eigen::Vector2d computeEndNormal() const override { return _EndNormal; }
  std::vector<Eigen::Vector2d> getBoundingBoxPoints() const override;  // corners of the square around the whole circle
  bool isEqualTo(const QelCADSketchSegment& other, double tolerance) const override;

  std::pair<Eigen::Vector2d, double> getCenterAndRadius() const { return {_Center, _Radius}; }
  double getAbsoluteAngleRange() const;
  bool isClockWise() const { return _ClockWise; }

  double computeAngleFromPoint(const Eigen::Vector2d& point) const override;
  PointAndNormal computeClosestPointAndNormalFromPoint(const Eigen::Vector2d& point) const override;

  SegmentList splitSegment(const std::vector<Eigen::Vector2d>& points) const override;
  void reverseSegment() override;
  void inflate(double distance) override;
  void projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane, std::shared_ptr<QelCADPlane> newPlane) override;
  void rotateOntoNewPlane(const Eigen::Matrix4d& rotation) override;

  Junction intersectWithSegment(const QelCADSketchSegment& next) const override;
  Junction intersectWithLine(const QelCADSketchLine& line, bool follows) const override;
  Junction intersectWithArc(const QelCADSketchArc& arc, bool follows) const override;
  Junction intersectWithSpline(const QelCADSketchSpline& spline, bool follows) const override;

  ZavJexJsonObject exportToJson() const override;
  virtual void importFromJson(
      const ZavJexJsonParser& json);  // throws std::runtime_error and changes nothing on bad input

 private:
  void computeArcAttributes();

  Eigen::Vector2d _Start{0, 0}, _Mid{0, 0}, _End{0, 0};
  // What follows belongs to the three points.
  Eigen::Vector2d _Center{0, 0}, _StartNormal{0, 0}, _EndNormal{0, 0};
  double _Radius = 0, _AngleRange = 0;  // counter-clockwise positive
  bool _ClockWise = false;
};
