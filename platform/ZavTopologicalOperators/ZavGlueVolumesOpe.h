#pragma once
#include "ZavBodyOperator.h"

// Puts volumes that an edit has changed beside those that it left alone: they share again what lies between them. Where
// a changed one has come to lie, the others give way; what has no room at all is refused.
class ZavGlueVolumesOpe : public ZavBodyOperator {
 public:
  ZavGlueVolumesOpe(ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& changed,
                    const ZavListPtrZavBody& others)
      : ZavBodyOperator(factory, data), _Changed(changed), _Others(others) {}

  // Edges where walls ended that do so no more: they go where they part one surface.
  void SetFormerBorders(const ZavListPtrZavCell& borders) { _Borders = borders; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavListPtrZavBody _Changed, _Others;
  ZavListPtrZavCell _Borders;
};

inline std::unique_ptr<ZavGlueVolumesOpe> ZavCreateGlueVolumesOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                  const ZavListPtrZavBody& changed,
                                                                  const ZavListPtrZavBody& others) {
  return ZavCreateBodyOperator<ZavGlueVolumesOpe>(factory, data, changed, others);
}
