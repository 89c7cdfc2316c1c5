#pragma once
#include "ZavBodyOperator.h"
#include "ZavMathConstants.h"

// Joins skins along their coincident borders; a closed outcome is a volume.
class ZavNewTopAssemble : public ZavBodyOperator {
 public:
  ZavNewTopAssemble(ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& skins)
      : ZavBodyOperator(factory, data), _Skins(skins) {}
  void SetTolerance(double distance) { _Tolerance = distance; }  // between borders that are joined; 0.001 unless set

 protected:
  ZavBody* Compute() override;

 private:
  ZavListPtrZavBody _Skins;
  double _Tolerance = ZavResolution;
};

inline std::unique_ptr<ZavNewTopAssemble> ZavPJexCreateNewTopAssemble(ZavGeoFactory* factory, const ZavTopData* data,
                                                                      const ZavListPtrZavBody& skins) {
  return ZavCreateBodyOperator<ZavNewTopAssemble>(factory, data, skins);
}
