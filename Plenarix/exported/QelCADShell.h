/*
 * Holds what describes a hollowed solid, a wall thickness and lists of points close to the open
 * faces, and exchanges it as JSON.
 */
#pragma once
#include <Eigen/Core>
#include <vector>

#include "QelCADFeature_3D.h"

// Hollows the solid and leaves walls of a thickness; the faces near the points stay open.
class QelCADShell : public QelCADFeature_3D {
 public:
  using PointLists = std::vector<std::vector<Eigen::Vector3d>>;
  // The base is built with its default, so isSolid() answers false until it is set.
  QelCADShell(const PointLists& pointsNearFace, double thickness)
      : _PointsNearFace(pointsNearFace), _Thickness(thickness) {}
  explicit QelCADShell(const ZavJexJsonParser& json);

  // A copy of all lists; editing it leaves the feature unchanged.
  PointLists getPointsNearFace() const { return _PointsNearFace; }
  void setPointsNearFace(const PointLists& points) { _PointsNearFace = points; }
  double getThickness() const { return _Thickness; }
  void setThickness(double thickness) { _Thickness = thickness; }

  ZavJexJsonObject exportToJson() const override;
  void importFromJson(const ZavJexJsonParser& json) override;

 private:
  PointLists _PointsNearFace;
  double _Thickness = 0;
};
