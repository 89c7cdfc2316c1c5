#pragma once
#include "ZavBodyOperator.h"

// Hollows a volume. The wall lies inside the old faces for a positive thickness, outside for a negative one.
class ZavShellOperator : public ZavBodyOperator {
 public:
  ZavShellOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, double thickness)
      : ZavBodyOperator(factory, data), _Body(body), _Thickness(thickness) {}
  void SetOpenings(const ZavListPtrZavFace& faces) { _Openings = faces; }  // none unless set: a closed hollow

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  double _Thickness;
  ZavListPtrZavFace _Openings;
};
