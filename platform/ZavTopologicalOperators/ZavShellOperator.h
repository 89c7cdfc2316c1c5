#pragma once
#include "ZavBodyOperator.h"

// Hollows a volume. The wall fills what lies between two distances from the old faces, measured inwards; negative ones
// lie outside. Fillets keep their place inside, too, where they are larger than the wall.
class ZavShellOperator : public ZavBodyOperator {
 public:
  ZavShellOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, double from, double to)
      : ZavBodyOperator(factory, data), _Body(body), _From(from), _To(to) {}
  void SetOpenings(const ZavListPtrZavFace& faces) { _Openings = faces; }  // none unless set: a closed hollow

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  double _From, _To;
  ZavListPtrZavFace _Openings;
};
