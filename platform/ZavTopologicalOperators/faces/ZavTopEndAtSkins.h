#pragma once
#include <vector>

#include "ZavBodyOperator.h"

// A skin, or the border of a solid: an edit reaches where its normals point to, or for a negative side where they do
// not.
struct ZavEditLimit {
  ZavBody* body;
  short side;
  bool grows;  // a skin goes on until it leaves the body; else it has to go right through
};

// Lets an edit end at such limits: elsewhere the body is as it was, and a step lies between.
class ZavTopEndAtSkins : public ZavBodyOperator {
 public:
  ZavTopEndAtSkins(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* before, ZavBody* after,
                   const std::vector<ZavEditLimit>& limits)
      : ZavBodyOperator(factory, data), _Before(before), _After(after), _Limits(limits) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_Before, *_After;
  std::vector<ZavEditLimit> _Limits;
};
