/*
 * Holds a straight piece of a sketch as its two end points and works out length, midpoint and
 * normals from them on request. Since nothing derived is stored, the setters can move an end
 * without refreshing anything else. The order of the points carries meaning: it sets the direction
 * of travel, and with it the side on which the normal lies.
 */
#pragma once
#include "QelCADSketchSegment.h"

// A straight segment.
class QelCADSketchLine : public QelCADSketchSegment {
 public:
  QelCADSketchLine(const Eigen::Vector2d& start, const Eigen::Vector2d& end) : _Start(start), _End(end) {}
  explicit QelCADSketchLine(const ZavJexJsonParser& json);
  std::shared_ptr<QelCADSketchSegment> clone() const override { return std::make_shared<QelCADSketchLine>(*this); }

  // Also serves the inherited getBoundingBoxPoints, for which two ends suffice because a straight
  // piece never leaves the box around them.
  std::vector<Eigen::Vector2d> getPoints() const override { return {_Start, _End}; }
  void setPoints(const std::vector<Eigen::Vector2d>& points) override;  // the first two; fewer change nothing
  double getLength() const override { return (_End - _Start).norm(); }
  Eigen::Vector2d getStartPoint() const override { return _Start; }
  Eigen::Vector2d getEndPoint() const override { return _End; }
  void setStartPoint(const Eigen::Vector2d& point) override { _Start = point; }
  void setEndPoint(const Eigen::Vector2d& point) override { _End = point; }
  // From (0, 0) to (4, 2) this gives (2, 1).
  Eigen::Vector2d computePointOnSegment() const override { return (_Start + _End) / 2; }
  Eigen::Vector2d computeStartNormal() const override;
  // The direction is the same all along a line, so one normal holds for both ends.
  Eigen::Vector2d computeEndNormal() const override { return computeStartNormal(); }
  bool isEqualTo(const QelCADSketchSegment& other, double tolerance) const override;

  PointAndNormal computeClosestPointAndNormalFromPoint(const Eigen::Vector2d& point) const override;

  SegmentList splitSegment(const std::vector<Eigen::Vector2d>& points) const override;
  // Swapping the ends turns the normal to the other side: from (0, 0) to (4, 0) it is (0, -1),
  // afterwards (0, 1). A later inflate therefore moves the line the opposite way.
  void reverseSegment() override { std::swap(_Start, _End); }
  void inflate(double distance) override;
  void projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane, std::shared_ptr<QelCADPlane> newPlane) override;
  void rotateOntoNewPlane(const Eigen::Matrix4d& rotation) override;

  Junction intersectWithSegment(const QelCADSketchSegment& next) const override;
  Junction intersectWithLine(const QelCADSketchLine& line, bool follows) const override;
  Junction intersectWithArc(const QelCADSketchArc& arc, bool follows) const override;
  Junction intersectWithSpline(const QelCADSketchSpline& spline, bool follows) const override;
  // Would the line turn round if its start (`movesStart`) or its end moved to the point?
  bool doesIntersectionRevertSegment(const Eigen::Vector2d& point, bool movesStart) const;
  // Which of the two places where the line crosses the arc's circle joins them.
  Eigen::Vector2d chooseBetweenIntersectionPoints(const QelCADSketchArc& arc, const Eigen::Vector2d& point1,
                                                  const Eigen::Vector2d& point2, bool follows) const;

  ZavJexJsonObject exportToJson() const override;
  virtual void importFromJson(
      const ZavJexJsonParser& json);  // throws std::runtime_error and changes nothing on bad input

 private:
  // May coincide, as the constructor and the end setters do not check; the length is then 0.
  Eigen::Vector2d _Start{0, 0}, _End{0, 0};
};
