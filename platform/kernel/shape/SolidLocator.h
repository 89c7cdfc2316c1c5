#pragma once
#include <BRepClass3d_SolidClassifier.hxx>
#include <optional>

#include "TolerancesKernel.h"

inline namespace kernel {

// `LocateInSolid` for many points: what the first one takes to learn about the faces serves all others.
class SolidLocator {
 public:
  explicit SolidLocator(const TopoDS_Shape& solid) : _Solid(solid) {}

  int Locate(const gp_Pnt& point, double tolerance = LengthTolerance) {  // -1 in, 0 border, 1 out
    if (!_Classifier) _Classifier.emplace(_Solid);
    _Classifier->Perform(point, tolerance);
    return _Classifier->State() == TopAbs_IN ? -1 : _Classifier->State() == TopAbs_ON ? 0 : 1;
  }

 private:
  const TopoDS_Shape _Solid;
  std::optional<BRepClass3d_SolidClassifier> _Classifier;  // most are never asked
};

}  // namespace kernel
