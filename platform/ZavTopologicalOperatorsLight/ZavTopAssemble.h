#pragma once
#include "ZavBodyOperator.h"

// Joins wires end to end into one wire, its edges in running order. No result without pieces; refuses pieces that do
// not make one chain.
class ZavTopAssemble : public ZavBodyOperator {
 public:
  ZavTopAssemble(ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& wires)
      : ZavBodyOperator(factory, data), _Wires(wires) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavListPtrZavBody _Wires;
};

inline std::unique_ptr<ZavTopAssemble> ZavCreateTopAssemble(ZavGeoFactory* factory, const ZavTopData* data,
                                                            const ZavListPtrZavBody& wires) {
  return ZavCreateBodyOperator<ZavTopAssemble>(factory, data, wires);
}
