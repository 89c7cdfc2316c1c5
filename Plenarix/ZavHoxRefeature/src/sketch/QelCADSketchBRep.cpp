#include "QelCADSketchBRep.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

#include "QelCADSketchLine.h"
#include "QelErrorMessage.h"
#include "QelSketchGeometry.h"
#include "ZavBody.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"

#define NOT_IMPLEMENTED() QEL_THROW(std::string("QelCADSketchBRep::") + __func__ + " not implemented.")

QelCADSketchBRep::QelCADSketchBRep(ZavBody* profileBody, std::shared_ptr<QelCADPlane> plane,
                                   const std::vector<Eigen::Vector2d>& points, double length)
    : _ProfileBody(profileBody), _Plane(std::move(plane)), _Points(points), _Length(length) {}

QelCADSketchBRep::QelCADSketchBRep(const ZavJexJsonParser&) {}

QelCADSketchBRep::QelCADSketchBRep(ZavGeoFactory* factory, ZavTopData* topData, ZavPJexTessBody* tessellation,
                                   ZavFace* face, ZavBody* profileBody, std::shared_ptr<QelCADPlane> plane,
                                   bool orientation) {
  QEL_THROW("QelCADSketchBRep : profiles of faces are not available.");
}

Eigen::Vector2d QelCADSketchBRep::computePointOnSegment() const {
  NOT_IMPLEMENTED();
}
bool QelCADSketchBRep::isEqualTo(const QelCADSketchSegment&, double) const {
  NOT_IMPLEMENTED();
}
void QelCADSketchBRep::inflate(double) {
  NOT_IMPLEMENTED();
}
void QelCADSketchBRep::projectOnNewPlane(std::shared_ptr<QelCADPlane>, std::shared_ptr<QelCADPlane>) {
  NOT_IMPLEMENTED();
}
void QelCADSketchBRep::rotateOntoNewPlane(const Eigen::Matrix4d&) {
  NOT_IMPLEMENTED();
}
QelCADSketchSegment::Junction QelCADSketchBRep::intersectWithSegment(const QelCADSketchSegment&) const {
  NOT_IMPLEMENTED();
}
QelCADSketchSegment::Junction QelCADSketchBRep::intersectWithLine(const QelCADSketchLine&, bool) const {
  NOT_IMPLEMENTED();
}
QelCADSketchSegment::Junction QelCADSketchBRep::intersectWithArc(const QelCADSketchArc&, bool) const {
  NOT_IMPLEMENTED();
}
QelCADSketchSegment::Junction QelCADSketchBRep::intersectWithSpline(const QelCADSketchSpline&, bool) const {
  NOT_IMPLEMENTED();
}

template <class Visit>
void QelCADSketchBRep::ForEachSide(Visit visit) const {
  for (std::size_t i = 0; i + 1 < _Points.size(); ++i) visit(QelCADSketchLine(_Points[i], _Points[i + 1]));
  if (IsClosed() && !_Points.empty()) visit(QelCADSketchLine(_Points.back(), _Points.front()));
}

double QelCADSketchBRep::computeAngleFromPoint(const Eigen::Vector2d& point) const {
  double angle = 0;
  ForEachSide([&](const QelCADSketchLine& side) { angle += side.computeAngleFromPoint(point); });
  return angle;
}

QelCADSketchSegment::PointAndNormal QelCADSketchBRep::computeClosestPointAndNormalFromPoint(
    const Eigen::Vector2d& point) const {
  double distance = std::numeric_limits<double>::max();
  PointAndNormal closest{{0, 0}, {0, 0}};
  ForEachSide([&](const QelCADSketchLine& side) {
    const PointAndNormal at = side.computeClosestPointAndNormalFromPoint(point);
    if ((at.first - point).norm() >= distance) return;
    distance = (at.first - point).norm();
    closest = at;
  });
  return closest;
}

void QelCADSketchBRep::reverseSegment() {
  std::reverse(_Points.begin(), _Points.end());
}

ZavJexJsonObject QelCADSketchBRep::exportToJson() const {
  ZavJexJsonObject json;
  json.Add("type", "BRep");
  json.Add("tag", _ProfileBody ? static_cast<int>(_ProfileBody->GetTag()) : 0);
  return json;
}
