#pragma once
#include <Eigen/Core>
#include <memory>
#include <utility>
#include <vector>

class QelCADPlane;
class QelCADSketchArc;
class QelCADSketchCircle;
class QelCADSketchLine;
class QelCADSketchSpline;
class ZavJexJsonObject;
class ZavJexJsonParser;

// A curve in the coordinates of a sketch's plane. Normals have unit length and point to the right of the direction of
// travel; tangents point along it. Angles are radians, counter-clockwise.
//
// What a kind of segment cannot do throws std::logic_error; a circle, for one, has no start.
class QelCADSketchSegment {
 public:
  using PointAndNormal = std::pair<Eigen::Vector2d, Eigen::Vector2d>;
  using Junction = std::pair<bool, Eigen::Vector2d>;  // found, and where
  using SegmentList = std::vector<std::shared_ptr<QelCADSketchSegment>>;

  QelCADSketchSegment() = default;
  QelCADSketchSegment(const QelCADSketchSegment&) = default;
  QelCADSketchSegment& operator=(const QelCADSketchSegment&) = default;
  virtual ~QelCADSketchSegment() = default;
  virtual std::shared_ptr<QelCADSketchSegment> clone() const = 0;
  void setIsClosed(bool closed) { _Closed = closed; }  // default: true

  virtual std::vector<Eigen::Vector2d> getPoints() const { return {}; }
  virtual void setPoints(const std::vector<Eigen::Vector2d>& points) {}
  virtual double getLength() const = 0;
  virtual Eigen::Vector2d getStartPoint() const;
  virtual Eigen::Vector2d getEndPoint() const;
  virtual void setStartPoint(const Eigen::Vector2d& point);
  virtual void setEndPoint(const Eigen::Vector2d& point);
  virtual Eigen::Vector2d computePointOnSegment() const = 0;
  virtual PointAndNormal pickStartingPointAndNormal() const;
  virtual Eigen::Vector2d computeStartNormal() const;
  virtual Eigen::Vector2d computeEndNormal() const;
  virtual Eigen::Vector2d computeStartTangent() const;
  virtual Eigen::Vector2d computeEndTangent() const;
  virtual std::vector<Eigen::Vector2d> getBoundingBoxPoints() const { return getPoints(); }
  virtual std::pair<bool, std::shared_ptr<QelCADSketchCircle>> isCircle() const { return {false, nullptr}; }
  virtual bool isEqualTo(const QelCADSketchSegment& other,
                         double tolerance) const = 0;  // of the same kind and direction

  // The angle that the segment sweeps as seen from the point: over a closed profile they add up to a full turn for a
  // point inside and to nothing for one outside.
  virtual double computeAngleFromPoint(const Eigen::Vector2d& point) const;
  virtual PointAndNormal computeClosestPointAndNormalFromPoint(const Eigen::Vector2d& point) const = 0;
  PointAndNormal computeClosestExtremePointAndNormalFromPoint(const Eigen::Vector2d& point) const;  // start or end
  double computeDistanceFromPoint(const Eigen::Vector2d& point) const;
  bool isPointInSegment(const Eigen::Vector2d& point, double tolerance = -1) const;  // -1 stands for 0.001

  // New segments that follow one another from the start to the end, cut next to the points. Without points, a copy.
  virtual SegmentList splitSegment(const std::vector<Eigen::Vector2d>& points) const;
  virtual void reverseSegment();
  virtual void inflate(double distance) = 0;  // moves the segment to its right
  virtual void projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane, std::shared_ptr<QelCADPlane> newPlane) = 0;
  virtual void rotateOntoNewPlane(const Eigen::Matrix4d& rotation) = 0;

  // Where the end of this segment and the start of the next one meet when both are trimmed or extended. Of the other
  // three, `follows` tells whether this segment comes after the given one or before it.
  virtual Junction intersectWithSegment(const QelCADSketchSegment& next) const = 0;
  virtual Junction intersectWithLine(const QelCADSketchLine& line, bool follows) const = 0;
  virtual Junction intersectWithArc(const QelCADSketchArc& arc, bool follows) const = 0;
  virtual Junction intersectWithSpline(const QelCADSketchSpline& spline, bool follows) const = 0;

  virtual ZavJexJsonObject exportToJson() const;
  // The segment that a document describes; null, and noted as an error, for an unknown "type".
  static std::shared_ptr<QelCADSketchSegment> getCADSketchSegmentFromJson(const ZavJexJsonParser& json);

 protected:
  static constexpr double _segmentBelongingTol = 0.001;
  bool IsClosed() const { return _Closed; }

 private:
  bool _Closed = true;
};
