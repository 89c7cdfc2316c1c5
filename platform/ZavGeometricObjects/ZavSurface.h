#pragma once
#include <memory>

#include "ZavGeometry.h"
#include "ZavMathAxis.h"
#include "ZavMathPlane.h"
#include "ZavMathTransformation.h"

// A place on a surface.
class ZavSurParam {
 public:
  ZavSurParam(double u = 0, double v = 0) : _U(u), _V(v) {}
  double GetParamU() const { return _U; }
  double GetParamV() const { return _V; }
  void SetParamU(double u) { _U = u; }
  void SetParamV(double v) { _V = v; }

 private:
  double _U, _V;
};

class ZavSurLimits {
 public:
  ZavSurLimits() = default;
  ZavSurLimits(double uMin, double vMin, double uMax, double vMax)
      : _UMin(uMin), _VMin(vMin), _UMax(uMax), _VMax(vMax) {}
  void GetExtremities(double& uMin, double& vMin, double& uMax, double& vMax) const {
    uMin = _UMin, vMin = _VMin, uMax = _UMax, vMax = _VMax;
  }
  ZavSurParam GetMiddle() const { return {(_UMin + _UMax) / 2, (_VMin + _VMax) / 2}; }
  bool Contains(const ZavSurLimits& other, double tolerance = 0) const {
    return other._UMin >= _UMin - tolerance && other._UMax <= _UMax + tolerance && other._VMin >= _VMin - tolerance &&
           other._VMax <= _VMax + tolerance;
  }

 private:
  double _UMin = 0, _VMin = 0, _UMax = 0, _VMax = 0;
};

// A surface of the factory. Faces cut from one face keep the same surface object; two surfaces that describe the same
// points answer IsSameAs. Surfaces are never closed parts of a face: the halves of a cylinder share one surface.
class ZavSurface : public ZavGeometry {
 public:
  static constexpr int TypeId = ZavTypeId_Surface;
  struct Kernel;  // the kernel's surface

  ZavSurface(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel);
  ~ZavSurface() override;

  // Plane, Cylinder, Cone, Sphere, Torus, ExtrusionSurface, RevolutionSurface, WrappingSurface or NurbsSurface.
  int GetType() const override;
  bool IsPlane() const { return GetType() == ZavTypeId_Plane; }

  ZavMathPoint EvalPoint(const ZavSurParam& at) const;
  // Of the surface itself, not of a face on it. False where the surface is degenerate.
  bool EvalNormal(const ZavSurParam& at, ZavMathVector& normal) const;
  // Parameters of the nearest point. False when the projection fails.
  bool GetParamOfPoint(const ZavMathPoint& point, ZavSurParam& at) const;
  ZavSurLimits GetLimits() const;

  // What a trimmed or offset surface is built on; itself when plain.
  ZavSurface* GetBasicSurface();
  // The same set of points after the transformation, whatever object describes it.
  bool IsSameAs(const ZavSurface* other, const ZavMathTransformation& transformation = ZavMathTransformation()) const;

  // Plane, Cylinder, Cone, Sphere or Torus, also behind a free-form surface that is one within the tolerance; else 0.
  int GetCanonicalType() const;
  // Its description. Each answers false for another kind of surface. Radii are positive, angles in radians.
  bool GetPlane(ZavMathPlane& plane) const;
  bool GetAxisSystem(ZavMathAxis& axis) const;  // third direction: axis of revolution; any elementary surface
  bool GetRadius(double& radius) const;         // cylinder, sphere
  bool GetCone(ZavMathPoint& apex, double& halfAngle) const;
  bool GetTorus(double& majorRadius, double& minorRadius) const;

  const Kernel& GetKernel() const { return *_Kernel; }

 private:
  std::unique_ptr<Kernel> _Kernel;
};
