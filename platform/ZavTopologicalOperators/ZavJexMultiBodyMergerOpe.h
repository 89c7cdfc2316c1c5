#pragma once
#include "ZavBodyOperator.h"

// Makes one body of several. Volumes that touch or cross become one; what lies apart stays a domain of its own.
class ZavJexMultiBodyMergerOpe : public ZavBodyOperator {
 public:
  ZavJexMultiBodyMergerOpe(ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& bodies)
      : ZavBodyOperator(factory, data), _Bodies(bodies) {}

  // On (the default) takes out the edges between faces that continue each other where two bodies met.
  void SetSimplificationBetweenVolums(bool simplify) { _Simplify = simplify; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavListPtrZavBody _Bodies;
  bool _Simplify = true;
};

inline std::unique_ptr<ZavJexMultiBodyMergerOpe> ZavCreateJexMultiBodyMergerOpe(ZavGeoFactory* factory,
                                                                                const ZavTopData* data,
                                                                                const ZavListPtrZavBody& bodies) {
  return ZavCreateBodyOperator<ZavJexMultiBodyMergerOpe>(factory, data, bodies);
}
