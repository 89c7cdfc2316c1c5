#pragma once
#include "ZavBodyOperator.h"
#include "ZavMathCircle.h"

// A skin to take the place of some faces: a part of a sphere over a circle, which bulges this far along the normal of
// the circle's plane; flat for no height. Heights from the circle's radius on are refused.
class ZavSphericalCap : public ZavBodyOperator {
 public:
  ZavSphericalCap(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces,
                  const ZavMathCircle& circle, double height)
      : ZavBodyOperator(factory, data), _Body(body), _Faces(faces), _Circle(circle), _Height(height) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavListPtrZavFace _Faces;
  ZavMathCircle _Circle;
  double _Height;
};

inline std::unique_ptr<ZavSphericalCap> ZavCreateSphericalCap(ZavGeoFactory* factory, const ZavTopData* data,
                                                              ZavBody* body, const ZavListPtrZavFace& faces,
                                                              const ZavMathCircle& circle, double height) {
  return ZavCreateBodyOperator<ZavSphericalCap>(factory, data, body, faces, circle, height);
}
