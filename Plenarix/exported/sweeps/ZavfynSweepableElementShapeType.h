#pragma once
#include "ZavfynSweepableElementCriteria.h"

// How flat the band is, by its normals where its faces' edges end. Angles in radians.
class ZavfynSweepableElementShapeType : public ZavfynSweepableElementCriteria {
 public:
  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  bool IsPlanar() const { return GetMaxPlanarDeviation() < MostPlanar; }
  double GetMaxPlanarDeviation() const { return Require(), _MaxDeviation; }          // between two normals
  double GetAveragePlanarDeviation() const { return Require(), _AverageDeviation; }  // from their mean

 private:
  static constexpr double MostPlanar = 0.1;
  void Compute() override;
  double _MaxDeviation = 0, _AverageDeviation = 0;
};
