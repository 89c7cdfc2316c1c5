#pragma once
#include "ZavBodyOperator.h"

// Puts a skin in the place of faces of a solid or a skin: both are trimmed where they meet and joined. A skin beyond
// the solid has to lie on one surface; the faces around it then grow up to it.
class ZavDynTrimSew : public ZavBodyOperator {
 public:
  ZavDynTrimSew(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}
  // The skin's normals point out of the material, also where the faces do not tell. Off unless set.
  void SetTrustMatterSide(bool trust) { _TrustMatterSide = trust; }
  void SetReplacement(const ZavListPtrZavFace& faces, ZavBody* skin) { _Faces = faces, _Skin = skin; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavBody* _Skin = nullptr;
  ZavListPtrZavFace _Faces;
  bool _TrustMatterSide = false;
};

inline std::unique_ptr<ZavDynTrimSew> ZavCreateDynTrimSew(ZavGeoFactory* factory, const ZavTopData* data,
                                                          ZavBody* body) {
  return ZavCreateBodyOperator<ZavDynTrimSew>(factory, data, body);
}
