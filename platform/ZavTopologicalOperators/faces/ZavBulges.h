#pragma once
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavMathCircle.h"

// Faces that fill a circle, and how far they are to bulge along the normal of its plane.
struct ZavBulge {
  ZavListPtrZavFace faces;
  ZavMathCircle circle;
  double height;
};

// Bulges faces of a volume that fill their circles, whether they are flat, domes or dents. Where the new ones meet
// other faces, or each other, what they cover is added, or taken away. Skins that take the place of the faces
// (ZavSphericalCap) do for parts of circles.
class ZavBulges : public ZavBodyOperator {
 public:
  ZavBulges(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, std::vector<ZavBulge> bulges)
      : ZavBodyOperator(factory, data), _Body(body), _Bulges(std::move(bulges)) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  std::vector<ZavBulge> _Bulges;
};

inline std::unique_ptr<ZavBulges> ZavCreateBulges(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                  std::vector<ZavBulge> bulges) {
  return ZavCreateBodyOperator<ZavBulges>(factory, data, body, std::move(bulges));
}
