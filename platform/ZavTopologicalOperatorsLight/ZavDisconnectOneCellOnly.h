#pragma once
#include "ZavBodyOperator.h"

// Cuts one volume of a body by several skins, each for itself; those that do not cut right through are left out. The
// volumes beside it stay whole, and share the new borders. Slower than ZavCompatibleForHox, and for skins that this
// cannot cut with: where they end a little beside the walls, or run along one.
class ZavDisconnectOneCellOnly : public ZavBodyOperator {
 public:
  ZavDisconnectOneCellOnly(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavCell* volume,
                           const ZavListPtrZavBody& cutters)
      : ZavBodyOperator(factory, data), _Body(body), _Volume(volume), _Cutters(cutters) {}

  // Lays borders of the skins that end beside a wall on it. Default: they must lie there.
  void UseSmartProjection(bool projects) { _Projects = projects; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavCell* _Volume;
  ZavListPtrZavBody _Cutters;
  bool _Projects = false;
};

inline std::unique_ptr<ZavDisconnectOneCellOnly> ZavCreateDisconnectOneCellOnly(ZavGeoFactory* factory,
                                                                                const ZavTopData* data, ZavBody* body,
                                                                                ZavCell* volume,
                                                                                const ZavListPtrZavBody& cutters) {
  return ZavCreateBodyOperator<ZavDisconnectOneCellOnly>(factory, data, body, volume, cutters);
}
