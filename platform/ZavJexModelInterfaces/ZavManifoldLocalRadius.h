#pragma once
#include <optional>

#include "ZavHVertex.h"

// Something that holds at one place along a feature only. Numbers count from 1 and tell several on one feature apart.
class ZavManifoldLocalSpec : public ZavCounted {
 public:
  ZavManifoldLocalSpec(unsigned id, ZavHVertex* location) : _Location(location), _Id(id) {}
  unsigned GetSpecId() const { return _Id; }
  ZavHVertex* GetLocation() const { return _Location.get(); }

  static unsigned GetNewId(const ZavDeclarativeManifold* feature) {  // the first number that is free
    const auto* fillet = ZavCast<ZavBoneFillet>(feature);
    return fillet ? static_cast<unsigned>(fillet->GetDefinition().localRadii.size()) + 1 : 1;
  }

 private:
  SharedPtr<ZavHVertex> _Location;
  unsigned _Id;
};

// One radius of a fillet that varies, and how fast it changes there when that is fixed.
class ZavManifoldLocalRadius : public ZavManifoldLocalSpec {
 public:
  ZavManifoldLocalRadius(unsigned id, ZavHVertex* location, double radius, std::optional<double> slope = {})
      : ZavManifoldLocalSpec(id, location), _Radius(radius), _Slope(slope) {}
  double GetRadius() const { return _Radius; }
  const double* GetAngle() const { return _Slope ? &*_Slope : nullptr; }

 private:
  double _Radius;
  std::optional<double> _Slope;
};
