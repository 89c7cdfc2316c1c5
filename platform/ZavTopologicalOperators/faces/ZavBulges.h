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

// Bulges flat faces of a volume where the caps meet other faces, or each other: what they cover is added, or taken
// away. Where they meet nothing, skins that take the place of the faces (ZavSphericalCap) do the same, and more.
class ZavBulges : public ZavBodyOperator {
 public:
  ZavBulges(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, std::vector<ZavBulge> bulges)
      : ZavBodyOperator(factory, data), _Body(body), _Bulges(std::move(bulges)) {}
  bool MayMeetOthers() const;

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
