#pragma once
#include <vector>

#include "ZavBodyOperator.h"

// Puts new surfaces under faces of a solid; the faces around them follow.
class ZavTopFaceReplaceSurface : public ZavBodyOperator {
 public:
  ZavTopFaceReplaceSurface(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}

  // The direction of the surface does not matter.
  void Append(ZavFace* face, ZavSurface* surface) { _Changes.push_back({face, surface}); }
  // Faces that their surface does not fit keep the old one. Default: one that does not fit refuses all.
  void SetMayLeaveSome(bool may) { _MayLeaveSome = may; }
  const ZavListPtrZavFace& GetFacesLeft() const { return _Left; }  // of the input

 protected:
  ZavBody* Compute() override;  // without any change none

 private:
  struct Change {
    ZavFace* face;
    ZavSurface* surface;
  };
  ZavBody* _Body;
  std::vector<Change> _Changes;
  bool _MayLeaveSome = false;
  ZavListPtrZavFace _Left;
};

inline std::unique_ptr<ZavTopFaceReplaceSurface> ZavCreateFaceReplaceSurfaceOperator(ZavGeoFactory* factory,
                                                                                     const ZavTopData* data,
                                                                                     ZavBody* body) {
  return ZavCreateBodyOperator<ZavTopFaceReplaceSurface>(factory, data, body);
}
// Callers that let faces follow a target surface ask for the same.
using ZavFlexibleBRepOperator = ZavTopFaceReplaceSurface;
inline std::unique_ptr<ZavFlexibleBRepOperator> ZavCreateFlexibleBRepOperator(ZavGeoFactory* factory,
                                                                              const ZavTopData* data, ZavBody* body) {
  return ZavCreateFaceReplaceSurfaceOperator(factory, data, body);
}
