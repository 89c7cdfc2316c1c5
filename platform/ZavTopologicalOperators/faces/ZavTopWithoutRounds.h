#pragma once
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavMathPoint.h"

// A solid before its edges were rounded; null where none were, or where some rounds cannot come off.
class ZavTopWithoutRounds : public ZavBodyOperator {
 public:
  ZavTopWithoutRounds(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}

  // What rounds them again, in order. Each with its faces, and with places on each of its edges.
  struct Round {
    double radius;
    std::vector<std::vector<ZavMathPoint>> places;
    ZavListPtrZavFace faces;
  };
  const std::vector<Round>& GetRounds() const { return _Rounds; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  std::vector<Round> _Rounds;
};

inline std::unique_ptr<ZavTopWithoutRounds> ZavCreateTopWithoutRounds(ZavGeoFactory* factory, const ZavTopData* data,
                                                                      ZavBody* body) {
  return ZavCreateBodyOperator<ZavTopWithoutRounds>(factory, data, body);
}
