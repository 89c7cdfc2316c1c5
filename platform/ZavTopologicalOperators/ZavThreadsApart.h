#pragma once
#include "ZavBodyOperator.h"

// Cuts threads off a solid, up to round walls a little below them: what they leave can be swept as if it had none.
// Gives the body itself when it has none.
class ZavThreadsApart : public ZavBodyOperator {
 public:
  ZavThreadsApart(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}
  const ZavListPtrZavCell& GetOthers() const { return _Others; }  // volumes without threads

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavListPtrZavCell _Others;
};
