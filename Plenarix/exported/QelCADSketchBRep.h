#pragma once
#include "QelCADSketchSegment.h"

class ZavBody;
class ZavFace;
class ZavGeoFactory;
class ZavPJexTessBody;
class ZavSoftwareConfiguration;
class ZavTopData;

// A profile taken from a solid: the boundary as a closed polyline, and the body it came from, which it does not own and
// has no more once it was offset. A closed one ends where it begins. Without points, as documents leave it, there is
// nothing to tell, and what asks for a point throws std::runtime_error.
class QelCADSketchBRep : public QelCADSketchSegment {
 public:
  QelCADSketchBRep(ZavBody* profileBody, std::shared_ptr<QelCADPlane> plane, const std::vector<Eigen::Vector2d>& points,
                   double length);
  // From a planar face and the wire around it. `orientation` asks for a boundary that runs counter-clockwise about the
  // normal of the plane, whose center moves into the face. Without a tessellation the wire is tessellated here.
  QelCADSketchBRep(ZavGeoFactory* factory, ZavTopData* topData, ZavPJexTessBody* tessellation, ZavFace* face,
                   ZavBody* profileBody, std::shared_ptr<QelCADPlane> plane, bool orientation);
  explicit QelCADSketchBRep(const ZavJexJsonParser& json);  // without body and points: documents do not hold them
  std::shared_ptr<QelCADSketchSegment> clone() const override { return std::make_shared<QelCADSketchBRep>(*this); }

  virtual ZavBody* getProfileBody() const { return _ProfileBody; }
  std::vector<Eigen::Vector2d> getPoints() const override { return _Points; }
  double getLength() const override { return _Length; }
  Eigen::Vector2d getStartPoint() const override;
  Eigen::Vector2d getEndPoint() const override;
  Eigen::Vector2d computePointOnSegment() const override;
  Eigen::Vector2d computeStartNormal() const override;
  Eigen::Vector2d computeEndNormal() const override;
  bool isEqualTo(const QelCADSketchSegment& other, double tolerance) const override;

  double computeAngleFromPoint(const Eigen::Vector2d& point) const override;
  PointAndNormal computeClosestPointAndNormalFromPoint(const Eigen::Vector2d& point) const override;

  void reverseSegment() override;
  void inflate(double distance) override;
  void projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane, std::shared_ptr<QelCADPlane> newPlane) override;
  void rotateOntoNewPlane(const Eigen::Matrix4d& rotation) override;

  Junction intersectWithSegment(const QelCADSketchSegment& next) const override;
  Junction intersectWithLine(const QelCADSketchLine& line, bool follows) const override;
  Junction intersectWithArc(const QelCADSketchArc& arc, bool follows) const override;
  Junction intersectWithSpline(const QelCADSketchSpline& spline, bool follows) const override;

  ZavJexJsonObject exportToJson() const override;
  virtual void importFromJson(const ZavJexJsonParser& json) {}

 private:
  QelCADSketchSpline AsSpline() const;
  void TakePoints(const QelCADSketchSpline& moved);
  template <class Visit>
  void ForEachSide(Visit visit) const;
  void TakeBoundary(ZavSoftwareConfiguration* configuration, const ZavPJexTessBody* tessellation);

  ZavBody* _ProfileBody = nullptr;
  std::shared_ptr<QelCADPlane> _Plane;
  std::vector<Eigen::Vector2d> _Points;
  double _Length = 0;
};
