#pragma once
#include "ZavRibObj.h"
#include "ZavRmbLists.h"
#include "ZavSpcRmbFac.h"

class ZavSurface;

// Gives a target face its surface.
class ZavBldRmbFac : public ZavRmbObj {
 public:
  ZavBldRmbFac(ZavRmbContainer* container, ZavSpcRmbFac* target);
  ~ZavBldRmbFac() override;
  ZavSpcRmbFac* GetSpc() const { return _Target; }

  // Planes, cones and round faces that are right already keep the surface of their largest piece; other cylinders,
  // balls and tori get a new one. Free forms that are such surfaces are described as what they are.
  void BuildSpcGeo();
  ZavSurface* GetSurface() const { return _Surface; }

 private:
  ZavMathAxis GetAxisOfBall(const ZavMathPoint& centre) const;
  ZavSurface* CreateSurface(const ZavSpcRmbFac::Geometry& geometry) const;

  ZavSpcRmbFac* _Target;
  ZavSurface* _Surface = nullptr;
  ZavGeoFactory* _Factory;
  bool _IsSurfaceMade = false;
};
