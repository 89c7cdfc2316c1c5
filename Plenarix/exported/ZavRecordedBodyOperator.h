#pragma once
#include "ZavBodyOperator.h"

// An operator on one body whose runs can be recorded and run again. Derived classes add what else they were asked for
// to the record.
class ZavRecordedBodyOperator : public ZavBodyOperator {
 public:
  ZavRecordedBodyOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}
  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;
  void WriteInput(ZavMathStream& stream) override;

 protected:
  ZavBody* const _Body;
};
