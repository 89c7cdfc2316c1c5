/*
 * Holds what describes a rounding, a radius and lists of points close to the edges, and exchanges
 * it as JSON.
 */
#pragma once
#include <Eigen/Core>
#include <vector>

#include "QelCADFeature_3D.h"

// Rounds the edges near the points.
class QelCADEdgeFillet : public QelCADFeature_3D {
 public:
  using PointLists = std::vector<std::vector<Eigen::Vector3d>>;
  QelCADEdgeFillet(const PointLists& pointsNearEdge, double radius)
      : _PointsNearEdge(pointsNearEdge), _Radius(radius) {}
  explicit QelCADEdgeFillet(const ZavJexJsonParser& json);

  // Returns a copy; changes reach the feature only through setPointsNearEdge.
  PointLists getPointsNearEdge() const { return _PointsNearEdge; }
  void setPointsNearEdge(const PointLists& points) { _PointsNearEdge = points; }
  double getRadius() const { return _Radius; }
  // Stored as given, with no check of sign or zero.
  void setRadius(double radius) { _Radius = radius; }

  ZavJexJsonObject exportToJson() const override;
  void importFromJson(const ZavJexJsonParser& json) override;

 private:
  PointLists _PointsNearEdge;
  double _Radius = 0;
};
