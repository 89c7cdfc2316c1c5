#pragma once
#include <vector>

#include "QelCADFeature_2D.h"

class QelCADSketchAxis;
class QelCADSketchSegment;
class ZavBody;
class ZavPJexTessBody;

// A profile: segments that follow one another in a plane, each starting where the one before it ends; in a closed
// profile the last one ends where the first one starts. Copies share the segments, the axis and the plane; clone shares
// nothing.
//
//   auto plane = std::make_shared<QelCADPlane>();
//   QelCADSketch triangle(true, plane);
//   triangle.addSegment(std::make_shared<QelCADSketchLine>(from, to));  // see QelCADSketchLine.h
//   double around = triangle.getLength();
//
// Questions about the first or last segment throw std::runtime_error when there is none.
class QelCADSketch : public QelCADFeature_2D {
 public:
  using SegmentList = std::vector<std::shared_ptr<QelCADSketchSegment>>;

  QelCADSketch() = default;  // open and empty, in the plane of x and y
  QelCADSketch(bool closed, std::shared_ptr<QelCADPlane> plane) : QelCADFeature_2D(std::move(plane)), _Closed(closed) {}
  explicit QelCADSketch(const ZavJexJsonParser& json);  // throws as importFromJson
  virtual std::shared_ptr<QelCADSketch> clone() const;  // without bodies

  const SegmentList& getSegments() const { return _Segments; }
  void setSegments(SegmentList segments) { _Segments = std::move(segments); }
  void addSegment(std::shared_ptr<QelCADSketchSegment> segment) { _Segments.push_back(std::move(segment)); }
  void reverseProfile();  // order and direction of the segments
  bool isClosed() const { return _Closed; }
  void setClosed(bool closed) { _Closed = closed; }

  double getLength() const;
  Eigen::Vector2d getStartPoint() const;
  Eigen::Vector2d getEndPoint() const;
  Eigen::Vector2d computeStartTangent() const;
  Eigen::Vector2d computeEndTangent() const;
  std::pair<Eigen::Vector3d, Eigen::Vector3d> pickStartingPointAndNormal() const;  // in space

  // The points of all segments. With `mergeShared` a point where two segments meet counts once: as the mean of both
  // ends with `averageShared`, else as the later segment has it.
  unsigned getNumberOfSegmentPoints(bool mergeShared) const;
  std::vector<Eigen::Vector2d> getAllSegmentPoints(bool mergeShared, bool averageShared) const;
  Eigen::Vector2d computeCenter(bool mergeShared) const;  // mean of the points; the origin without any
  std::pair<Eigen::Vector2d, double> computeBoundingSphere(bool mergeShared) const;  // about that center
  std::vector<Eigen::Vector2d> getPointsForBoundingBox() const;

  const std::shared_ptr<QelCADSketchAxis>& getAxis() const { return _Axis; }  // null unless set
  void setAxis(const Eigen::Vector2d& origin, const Eigen::Vector2d& direction);
  std::pair<bool, Eigen::Vector3d> getSupportFeature() const { return _SupportFeature; }  // the point counts when true
  void setSupportFeature(bool supported, const Eigen::Vector3d& point) { _SupportFeature = {supported, point}; }

  ZavBody* getProfileBody() const { return _ProfileBody; }  // not owned
  void setProfileBody(ZavBody* body) { _ProfileBody = body; }
  void setTessBody(ZavPJexTessBody* body) { _TessBody = body; }  // not owned

  ZavJexJsonObject exportToJson() const override;
  // Appends the segments of the document. Bad input throws std::runtime_error and leaves the sketch as it was.
  void importFromJson(const ZavJexJsonParser& json) override;

  // The factory in which sketches build bodies, one for the process: made on first demand, gone with CloseFactory. One
  // that a feature lent is given back untouched.
  static ZavGeoFactory* CreateOrGetFactory();
  static void CloseFactory();

 private:
  void checkEmptyProfile() const;
  SegmentList WireProfileOf(const SegmentList& segments, std::shared_ptr<QelCADPlane> plane) const;

  SegmentList _Segments;
  bool _Closed = false;
  std::shared_ptr<QelCADSketchAxis> _Axis;
  std::pair<bool, Eigen::Vector3d> _SupportFeature{false, {0, 0, 0}};
  ZavBody* _ProfileBody = nullptr;
  ZavPJexTessBody* _TessBody = nullptr;

  static thread_local ZavGeoFactory* _Factory;  // of the thread
  static thread_local bool _OwnsFactory;
};
