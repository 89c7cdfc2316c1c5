#include "QelCADSketchBRep.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

#include "QelCADSketchLine.h"
#include "QelErrorMessage.h"
#include "QelSketchGeometry.h"
#include "QelSwitches.h"
#include "QelWireProfile.h"
#include "ZavBody.h"
#include "ZavHoxTessBody.h"
#include "ZavHoxnull.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"
#include "ZavTopData.h"

#define NOT_IMPLEMENTED() QEL_THROW(std::string("QelCADSketchBRep::") + __func__ + " not implemented.")

QelCADSketchBRep::QelCADSketchBRep(ZavBody* profileBody, std::shared_ptr<QelCADPlane> plane,
                                   const std::vector<Eigen::Vector2d>& points, double length)
    : _ProfileBody(profileBody), _Plane(std::move(plane)), _Points(points), _Length(length) {}

QelCADSketchBRep::QelCADSketchBRep(const ZavJexJsonParser&) {}

QelCADSketchBRep::QelCADSketchBRep(ZavGeoFactory* factory, ZavTopData* topData, ZavPJexTessBody* tessellation,
                                   ZavFace* face, ZavBody* profileBody, std::shared_ptr<QelCADPlane> plane,
                                   bool orientation)
    : _ProfileBody(profileBody), _Plane(std::move(plane)) {
  if (!factory || !topData || !topData->GetSoftwareConfiguration() || !face || !profileBody || !_Plane) {
    ZavHoxnull();
    return;
  }
  if (!QelIsProfileOriginDisabled()) {
    const auto [center, first, second] = _Plane->getPlaneParameters();
    const ZavMathPoint inside = face->GetInnerPoint();
    _Plane->setPlaneParameters({inside.GetX(), inside.GetY(), inside.GetZ()}, first, second);
  }
  ZavListPtrZavEdge edges;
  profileBody->GetAllEdges(edges);
  for (const ZavEdge* edge : edges) _Length += edge->GetLength();
  TakeBoundary(topData->GetSoftwareConfiguration(), tessellation);
  if (_Points.empty()) ZavHoxnull();

  double area = 0;
  ForEachSide([&](const QelCADSketchLine& side) { area += QelCross(side.getStartPoint(), side.getEndPoint()); });
  if ((area > 0) != orientation) reverseSegment();
}

void QelCADSketchBRep::TakeBoundary(ZavSoftwareConfiguration* configuration, const ZavPJexTessBody* tessellation) {
  const double step = std::clamp(_Length / 100, 0.5, 5.);
  ZavHoxTessellateParam parameters(step / 2);
  parameters.SetStep(step);
  SharedPtr<ZavHoxTessBody> own;  // for edges that the given tessellation lacks
  _Points = QelPointsOfWire(*_ProfileBody, *_Plane, [&](const ZavEdge* edge) {
    const std::vector<ZavMathPoint>* points = tessellation ? tessellation->GetEdgePoints(edge) : nullptr;
    if (!points && !own) own = own.Take(ZavHoxCreateTessBody(_ProfileBody, configuration, parameters));
    return points ? points : own->GetEdgePoints(edge);
  });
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

// Asked for every point of a mesh: nothing is made for the single sides.
QelCADSketchSegment::PointAndNormal QelCADSketchBRep::computeClosestPointAndNormalFromPoint(
    const Eigen::Vector2d& point) const {
  double least = std::numeric_limits<double>::max();
  Eigen::Vector2d closest(0, 0), direction(0, 0);
  const std::size_t sides = _Points.empty() ? 0 : _Points.size() - (IsClosed() ? 0 : 1);
  for (std::size_t i = 0; i < sides; ++i) {
    const Eigen::Vector2d& from = _Points[i];
    const Eigen::Vector2d along = _Points[i + 1 < _Points.size() ? i + 1 : 0] - from;
    const double length = along.squaredNorm();
    const double place = length > 0 ? std::clamp((point - from).dot(along) / length, 0., 1.) : 0;
    const Eigen::Vector2d at = from + place * along;
    const double distance = (at - point).squaredNorm();
    if (distance >= least) continue;
    least = distance;
    closest = at;
    direction = along;
  }
  return {closest, QelRightNormal(direction)};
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
