#pragma once
#include "ZavBodyOperator.h"

// Lets rounded edges run on below what an edit has brought into their way, and fills the grooves that they leave behind
// posts and ribs. Gives no body where nothing is to be done.
class ZavTopFinishRounds : public ZavBodyOperator {
 public:
  ZavTopFinishRounds(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* edited, ZavBody* before)
      : ZavBodyOperator(factory, data), _Edited(edited), _Before(before) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_Edited, *_Before;
};
