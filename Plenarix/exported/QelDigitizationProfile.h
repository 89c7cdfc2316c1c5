#pragma once
#include <tuple>

#include "QelCADSketch.h"

// The profile of a candidate: tells whether points of its plane lie on it or inside it. Inside is on the left of a
// profile that adds material and on the right of a `reversed` one, which removes it.
//
//   QelDigitizationProfile square(true, 0);
//   square.addSegment(...);  // four sides, counter-clockwise
//   square.computeTotalCurvature();
//   bool simple = !square.isNonManifold(), inside = square.pointLiesInside({1, 1}, false);
class QelDigitizationProfile : public QelCADSketch {
 public:
  using SegmentPtr = std::shared_ptr<QelCADSketchSegment>;
  using PointAndNormal = std::pair<Eigen::Vector2d, Eigen::Vector2d>;

  QelDigitizationProfile() = default;  // open, in the plane of x and y
  QelDigitizationProfile(std::shared_ptr<QelCADPlane> plane, bool closed, double totalCurvature)
      : QelCADSketch(closed, std::move(plane)), _TotalCurvature(totalCurvature) {}
  QelDigitizationProfile(bool closed, double totalCurvature)
      : QelDigitizationProfile(std::make_shared<QelCADPlane>(), closed, totalCurvature) {}
  explicit QelDigitizationProfile(const ZavJexJsonParser& json) : QelCADSketch(json) {}  // without total curvature

  // How far the profile turns from its start to its end, in radians: a full turn, counter-clockwise positive, when it
  // is closed and does not cross itself. Computing it throws std::runtime_error for a segment without points, and for a
  // circle that is not alone.
  double getTotalCurvature() const { return _TotalCurvature; }
  void setTotalCurvature(double totalCurvature) { _TotalCurvature = totalCurvature; }
  void computeTotalCurvature();
  bool isNonManifold();  // closed and crossing itself; computes the total curvature

  // The nearest segment by its place and its distance; without segments, the largest values there are.
  std::pair<unsigned, double> getClosestSegment(const Eigen::Vector2d& point) const;
  PointAndNormal computeClosestPointAndNormalFromPoint(const Eigen::Vector2d& point) const;
  // The same, with a flag in front: several segments are about as near.
  std::tuple<bool, Eigen::Vector2d, Eigen::Vector2d> computeSeveralSegmentsClosestPointAndNormalFromPoint(
      const Eigen::Vector2d& point) const;

  bool pointLiesClose(double distance, double tolerance) const { return distance < tolerance; }
  bool pointLiesClose(const Eigen::Vector2d& point, double tolerance) const;
  // And the normal differs from the profile's by no more than the cosine allows. Profiles taken from a solid have no
  // normals to compare.
  bool pointAndNormalLieClose(const Eigen::Vector2d& point, const Eigen::Vector2d& normal, double tolerance,
                              double smallestCosine) const;
  bool pointLiesInside(const Eigen::Vector2d& point, bool reversed) const;
  // The same, faster, for who knows the closest point of the profile and the normal there.
  bool pointLiesInside(const Eigen::Vector2d& point, bool reversed, const Eigen::Vector2d& closestPoint,
                       const Eigen::Vector2d& closestNormal) const;

  // Lengthens an open profile at both ends, straight on, to where it leaves a sphere a little larger than the given
  // one.
  void extendProfileToBoundingSphere(double radius, const Eigen::Vector3d& center);

  static double getDotProductTolerance() { return _dotProductTolerance; }
  // From the first unit vector to the second, counter-clockwise positive.
  static double computeAngleBetweenVectors(const Eigen::Vector2d& a, const Eigen::Vector2d& b);
  static double computeAngleBetweenAdjacentSegments(const SegmentPtr& first, const SegmentPtr& second);
  // Where the second segment runs back along the first one: the side to which the profile turns there, when the
  // curvatures tell.
  static std::pair<bool, Eigen::Vector2d> computeOrthogonalDirectionBetweenPointedSegments(const SegmentPtr& first,
                                                                                           const SegmentPtr& second);
  // Found, center and radius; a straight end has none.
  static std::tuple<bool, Eigen::Vector2d, double> getCurvatureCircle(const SegmentPtr& segment, bool atStart);

 private:
  static constexpr double _dotProductTolerance = 0.005478105;

  double _TotalCurvature = 0;
};
