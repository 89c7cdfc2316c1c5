#pragma once
#include <BRepBndLib.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <Bnd_Box.hxx>
#include <optional>

#include "TolerancesKernel.h"

inline namespace kernel {

// `LocateInSolid` for many points: what the first one takes to learn about the faces serves all others.
class SolidLocator {
 public:
  explicit SolidLocator(const TopoDS_Shape& solid) : _Solid(solid) {}

  int Locate(const gp_Pnt& point, double tolerance = LengthTolerance) {  // -1 in, 0 border, 1 out
    if (_Box.IsVoid()) BRepBndLib::Add(_Solid, _Box, false);
    if (IsFarOut(point, tolerance)) return 1;
    if (!_Classifier) _Classifier.emplace(_Solid);
    _Classifier->Perform(point, tolerance);
    return _Classifier->State() == TopAbs_IN ? -1 : _Classifier->State() == TopAbs_ON ? 0 : 1;
  }

 private:
  bool IsFarOut(const gp_Pnt& point, double tolerance) const {  // which the classifier takes long to find out
    Bnd_Box place;
    place.Add(point);
    place.Enlarge(tolerance);
    return _Box.IsOut(place);
  }

  const TopoDS_Shape _Solid;
  std::optional<BRepClass3d_SolidClassifier> _Classifier;  // most are never asked
  Bnd_Box _Box;
};

}  // namespace kernel
