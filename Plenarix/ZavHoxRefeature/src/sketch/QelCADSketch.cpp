/*
 * Holds a profile as an ordered list of segments in the 2D coordinates of a plane, with an
 * optional axis and a flag for closed profiles. Questions about the whole go to the segments: the
 * ends come from the first and the last one, the length is a sum, and centre and radius start from
 * getAllSegmentPoints. Import turns JSON into segments and can swap them for one wire profile
 * built with the factory. That factory is kept per thread and shared by the sketches of the
 * thread.
 */
#include "QelCADSketch.h"

#include <algorithm>
#include <stdexcept>

#include "QelCADSketchAxis.h"
#include "QelCADSketchSegment.h"
#include "QelJsonReading.h"
#include "QelSwitches.h"
#include "QelWireProfile.h"
#include "ZavGeoFactory.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopData.h"

thread_local ZavGeoFactory* QelCADSketch::_Factory = nullptr;
// True when CreateOrGetFactory made the factory. One that WireProfileOf took from GetFactory stays
// borrowed, and CloseFactory then just forgets it.
thread_local bool QelCADSketch::_OwnsFactory = false;

QelCADSketch::QelCADSketch(const ZavJexJsonParser& json) {
  QelCADSketch::importFromJson(json);
}

std::shared_ptr<QelCADSketch> QelCADSketch::clone() const {
  auto copy = std::make_shared<QelCADSketch>(_Closed, getPlane() ? getPlane()->clone() : nullptr);
  copy->_SupportFeature = _SupportFeature;
  if (_Axis) copy->setAxis(_Axis->getOrigin(), _Axis->getDirection());
  // Segments are cloned one by one, so moving or reversing those of the copy leaves this sketch as
  // it is.
  for (const auto& segment : _Segments) copy->addSegment(segment->clone());
  return copy;
}

// Both steps are needed to keep the chain connected: A-B, B-C first becomes B-A, C-B and then,
// with the order turned too, C-B, B-A.
void QelCADSketch::reverseProfile() {
  for (const auto& segment : _Segments) segment->reverseSegment();
  std::reverse(_Segments.begin(), _Segments.end());
}

// Guards the methods that call front() or back() on the segments, which is undefined for an empty
// list.
void QelCADSketch::checkEmptyProfile() const {
  if (_Segments.empty()) QEL_THROW("The profille is empty.");
}

double QelCADSketch::getLength() const {
  double length = 0;
  for (const auto& segment : _Segments) length += segment->getLength();
  return length;
}

Eigen::Vector2d QelCADSketch::getStartPoint() const {
  checkEmptyProfile();
  return _Segments.front()->getStartPoint();
}
Eigen::Vector2d QelCADSketch::getEndPoint() const {
  checkEmptyProfile();
  return _Segments.back()->getEndPoint();
}
Eigen::Vector2d QelCADSketch::computeStartTangent() const {
  checkEmptyProfile();
  return _Segments.front()->computeStartTangent();
}
Eigen::Vector2d QelCADSketch::computeEndTangent() const {
  checkEmptyProfile();
  return _Segments.back()->computeEndTangent();
}

std::pair<Eigen::Vector3d, Eigen::Vector3d> QelCADSketch::pickStartingPointAndNormal() const {
  checkEmptyProfile();
  const auto [point, normal] = _Segments.front()->pickStartingPointAndNormal();
  // The point and the normal need different calls: a position depends on the origin of the plane,
  // a direction does not. The sketch must have a plane here.
  return {getPlane()->unprojectPoint(point), getPlane()->unprojectVector(normal)};
}

unsigned QelCADSketch::getNumberOfSegmentPoints(bool mergeShared) const {
  // Averaging moves shared points but does not change how many there are, so either value of the
  // second flag gives the same count.
  return static_cast<unsigned>(getAllSegmentPoints(mergeShared, false).size());
}

// Collects the points in profile order. With mergeShared, the end of one segment and the start of
// the next become one point: their middle when averageShared is set, otherwise the later one. An
// end at (1, 0) meeting a start at (1, 0.2) gives (1, 0.1) or (1, 0.2).
std::vector<Eigen::Vector2d> QelCADSketch::getAllSegmentPoints(bool mergeShared, bool averageShared) const {
  std::vector<Eigen::Vector2d> all;
  const auto merge = [&](Eigen::Vector2d& shared, const Eigen::Vector2d& point) {
    shared = averageShared ? Eigen::Vector2d((shared + point) / 2) : point;
  };
  for (const auto& segment : _Segments) {
    std::vector<Eigen::Vector2d> points = segment->getPoints();
    if (points.empty()) continue;
    const bool joins = mergeShared && !all.empty();
    if (joins) merge(all.back(), points.front());
    // joins adds 1 when the first point has already been merged into the last one collected, so it
    // is not inserted twice.
    all.insert(all.end(), points.begin() + joins, points.end());
  }
  // A closed profile also shares its last point with its first. Four segments of two points each
  // give 8 points unmerged, 5 after the joins and 4 after this step.
  if (mergeShared && _Closed && all.size() > 1) {
    merge(all.front(), all.back());
    all.pop_back();
  }
  return all;
}

// The plain mean of the points, not weighted by length, so a segment with many points pulls the
// centre towards itself. Without points it is (0, 0).
Eigen::Vector2d QelCADSketch::computeCenter(bool mergeShared) const {
  const std::vector<Eigen::Vector2d> points = getAllSegmentPoints(mergeShared, true);
  Eigen::Vector2d sum(0, 0);
  for (const Eigen::Vector2d& point : points) sum += point;
  return points.empty() ? sum : Eigen::Vector2d(sum / points.size());
}

// The circle around the mean point that reaches the farthest point, which need not be the smallest
// one: (0, 0), (1, 0) and (5, 0) give centre (2, 0) and radius 3, where 2.5 would do.
std::pair<Eigen::Vector2d, double> QelCADSketch::computeBoundingSphere(bool mergeShared) const {
  const Eigen::Vector2d center = computeCenter(mergeShared);
  double radius = 0;
  for (const Eigen::Vector2d& point : getAllSegmentPoints(mergeShared, true))
    radius = std::max(radius, (point - center).norm());
  return {center, radius};
}

std::vector<Eigen::Vector2d> QelCADSketch::getPointsForBoundingBox() const {
  std::vector<Eigen::Vector2d> all;
  for (const auto& segment : _Segments) {
    const std::vector<Eigen::Vector2d> points = segment->getBoundingBoxPoints();
    all.insert(all.end(), points.begin(), points.end());
  }
  return all;
}

void QelCADSketch::setAxis(const Eigen::Vector2d& origin, const Eigen::Vector2d& direction) {
  _Axis = std::make_shared<QelCADSketchAxis>(origin, direction);
}

ZavJexJsonObject QelCADSketch::exportToJson() const {
  ZavJexJsonObject json = QelCADFeature_2D::exportToJson();
  if (_Axis) json.Add("axis", _Axis->exportToJson());
  std::vector<ZavJexJsonObject> segments;
  for (const auto& segment : _Segments) segments.push_back(segment->exportToJson());
  json.Add("segments", segments);
  json.Add("support", int{_SupportFeature.first});
  json.Add("closed", int{_Closed});
  // Derived from the segments; importFromJson does not read it back.
  json.Add("length", getLength());
  return json;
}

void QelCADSketch::importFromJson(const ZavJexJsonParser& json) {
  // The plane is read through a temporary base object, so that the sketch gets it together with
  // the other parts further down.
  QelCADFeature_2D base(getPlane());
  base.importFromJson(json);

  // Without an "axis" entry the present axis stays.
  std::shared_ptr<QelCADSketchAxis> axis = _Axis;
  if (json.Exist("axis")) {
    ZavJexJsonParser axisJson;
    if (FAILED(json.ReadObject("axis", axisJson))) QEL_UNREADABLE("QelCADSketch : axis");
    axis = std::make_shared<QelCADSketchAxis>(axisJson);
  }
  std::vector<ZavJexJsonParser> segmentsJson;
  if (FAILED(json.ReadObjects("segments", segmentsJson))) QEL_UNREADABLE("QelCADSketch : segments");
  SegmentList segments;
  for (const ZavJexJsonParser& segmentJson : segmentsJson) {
    segments.push_back(QelCADSketchSegment::getCADSketchSegmentFromJson(segmentJson));
    if (!segments.back()) QEL_UNREADABLE("QelCADSketch : segments");
  }
  // The wire profile replaces what was read with one segment or none. It needs the plane from
  // base, because setPlane has not been called yet.
  if (QelReadsSketchesAsWires()) segments = WireProfileOf(segments, base.getPlane());

  setPlane(base.getPlane());
  _Axis = std::move(axis);
  // The new segments go behind those the sketch already holds, whereas the closed flag is
  // overwritten and becomes false when the entry is missing.
  _Segments.insert(_Segments.end(), segments.begin(), segments.end());
  _Closed = QelReadFlag(json, "closed").value_or(false);
}

// One segment that stands for the whole profile, backed by a body; none when the profile is open.
QelCADSketch::SegmentList QelCADSketch::WireProfileOf(const SegmentList& segments,
                                                      std::shared_ptr<QelCADPlane> plane) const {
  if (!_Factory) _Factory = GetFactory();
  if (!_Factory) QEL_THROW("QelCADSketch : ZavGeoFactory couldn't be instantiated.");
  ZavSoftwareConfiguration* given = GetTopData() ? GetTopData()->GetSoftwareConfiguration() : nullptr;
  const auto configuration =
      given ? SharedPtr(given) : SharedPtr<ZavSoftwareConfiguration>::Take(new ZavSoftwareConfiguration);
  // Declared after configuration and therefore destroyed before it, so the configuration outlives
  // the top data that points to it.
  ZavTopData topData(configuration.get());
  auto profile = QelBuildWireProfile(segments, std::move(plane), *_Factory, topData, _TessBody);
  return profile ? SegmentList{profile} : SegmentList{};
}

// A factory that is already set, borrowed or owned, is returned as it is; ownership is taken just
// for one created here.
ZavGeoFactory* QelCADSketch::CreateOrGetFactory() {
  if (!_Factory) {
    _Factory = ZavCreateHoxContainer();
    _OwnsFactory = true;
  }
  return _Factory;
}

// Works on the factory of the calling thread alone. Resetting both fields lets the next
// CreateOrGetFactory start afresh, and pointers to an owned factory must not be used afterwards.
void QelCADSketch::CloseFactory() {
  if (_OwnsFactory) ZavCloseHoxContainer(_Factory);
  _Factory = nullptr;
  _OwnsFactory = false;
}
