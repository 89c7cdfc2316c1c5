#pragma once
#include <functional>
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavMathPoint.h"

// Where the points of space go. Must be continuous; what it does outside the body does not matter.
class ZavSpaceDeformationTopoMap {
 public:
  virtual ~ZavSpaceDeformationTopoMap() = default;
  virtual ZavMathPoint Map(const ZavMathPoint& point) const = 0;
};

// Who makes a map out of something else: a table, two shapes of one curve.
class ZavSpaceDeformationMapDefine {
 public:
  virtual ~ZavSpaceDeformationMapDefine() = default;
  virtual const ZavSpaceDeformationTopoMap* GetTopoMap() const = 0;  // null when it comes to none
};

enum ZavFDFGeoApplyType : int {
  ZavFDFGeoApply_FreeForm = 0,  // every surface becomes a free form
  ZavFDFGeoApply_Plain = 1,     // planes, cylinders, lines remain what they are wherever the map allows it
};

// How closely free forms follow the map.
struct ZavApproxStrategy {
  double tolerance = 0;  // 0: the factory's resolution
};

// Deforms a body as the map says; every face and edge stays the same one. Affine maps are exact, others within the
// tolerance. Without a map it refuses.
//
//   struct Widening : ZavSpaceDeformationTopoMap { ZavMathPoint Map(const ZavMathPoint& p) const override { ... } }
//   widening; auto deform = ZavPJexCreateTopDeformation(&factory, &data, &widening, body);
class ZavTopDeformation : public ZavBodyOperator {
 public:
  ZavTopDeformation(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                    const ZavSpaceDeformationTopoMap* map)
      : ZavBodyOperator(factory, data), _Body(body), _Map(map) {}

  void SetGeometricalApply(ZavFDFGeoApplyType type) { _GeometricalApply = type; }  // default: plain
  void SetApproxStrategy(const ZavApproxStrategy& strategy) { _Strategy = strategy; }
  void SetProgressCallback(std::function<void(double)> callback) { _Progress = std::move(callback); }
  // Each list of faces moves as it is; all of them as one when they go together. The body takes over around them, so
  // that it stays smooth.
  void SetRigidZones(std::vector<ZavListPtrZavFace> zones, bool together) {
    _RigidZones = std::move(zones), _RigidTogether = together;
  }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  const ZavSpaceDeformationTopoMap* _Map;
  ZavFDFGeoApplyType _GeometricalApply = ZavFDFGeoApply_Plain;
  ZavApproxStrategy _Strategy;
  std::function<void(double)> _Progress;
  std::vector<ZavListPtrZavFace> _RigidZones;
  bool _RigidTogether = false;
};

inline std::unique_ptr<ZavTopDeformation> ZavPJexCreateTopDeformation(ZavGeoFactory* factory, const ZavTopData* data,
                                                                      const ZavSpaceDeformationTopoMap* map,
                                                                      ZavBody* body) {
  return factory && body ? std::make_unique<ZavTopDeformation>(factory, data, body, map) : nullptr;
}
