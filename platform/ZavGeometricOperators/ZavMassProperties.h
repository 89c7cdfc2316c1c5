#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavMath3x3Matrix.h"

class ZavSoftwareConfiguration;
class ZavTopData;

// Lengths on a curve.
class ZavMassProperties1D {
 public:
  explicit ZavMassProperties1D(const ZavCurve& curve) : _Curve(curve) {}
  double GetLength(double from, double to) const;  // negative when `to` comes before `from`
  double GetLength() const { return GetLength(_Curve.GetLimits().GetLow(), _Curve.GetLimits().GetHigh()); }
  double GetParamAtLength(double from, double length) const;

 private:
  const ZavCurve& _Curve;
};

// Size, centre and inertia of a solid, a skin or a face, for density 1. A skin has no volume.
class ZavMassProperties3D {
 public:
  explicit ZavMassProperties3D(const ZavBody& body);
  explicit ZavMassProperties3D(const ZavFace& face);

  double GetVolume() const { return _Volume; }
  double GetArea() const { return _Area; }
  const ZavMathPoint& GetCenter() const { return _Center; }        // of the volume, or of the area where there is none
  const ZavMath3x3Matrix& GetInertia() const { return _Inertia; }  // about the centre

 private:
  double _Volume = 0, _Area = 0;
  ZavMathPoint _Center;
  ZavMath3x3Matrix _Inertia;
};

std::unique_ptr<ZavMassProperties1D> ZavDynCreateMassProperties1D(const ZavSoftwareConfiguration* configuration,
                                                                  const ZavCurve* curve);
std::unique_ptr<ZavMassProperties3D> ZavDynCreateMassProperties3D(const ZavTopData* topData, const ZavBody* body);
std::unique_ptr<ZavMassProperties3D> ZavDynCreateMassProperties3D(const ZavTopData* topData, const ZavFace* face);
