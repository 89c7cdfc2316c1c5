#pragma once
#include "ZavBodyOperator.h"

// Hollows a volume. The wall fills what lies between two distances from the old faces, measured inwards; negative ones
// lie outside. Fillets keep their place inside, too, where they are larger than the wall.
class ZavShellOperator : public ZavBodyOperator {
 public:
  ZavShellOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, double from, double to)
      : ZavBodyOperator(factory, data), _Body(body), _From(from), _To(to) {}
  void SetOpenings(const ZavListPtrZavFace& faces) { _Openings = faces; }  // none unless set: a closed hollow
  // The volume was hollow until an edit tore its walls: it gets them again as they were. Refused when they were not
  // what hollowing leaves. The inner faces before, and the inner and outer ones that are known now.
  void SetTorn(const ZavBody* before, const ZavListPtrZavFace& insideBefore, const ZavListPtrZavFace& inside,
               const ZavListPtrZavFace& outside) {
    _Before = before, _InsideBefore = insideBefore, _Inside = inside, _Outside = outside;
  }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  double _From, _To;
  ZavListPtrZavFace _Openings;
  const ZavBody* _Before = nullptr;
  ZavListPtrZavFace _InsideBefore, _Inside, _Outside;
};
