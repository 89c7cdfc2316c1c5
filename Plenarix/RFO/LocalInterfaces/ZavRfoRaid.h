#pragma once
#include "ZavRfoObj.h"

// Finds the fillets along stiffeners.
class ZavRfoRaid : public ZavRfoObj {
 public:
  explicit ZavRfoRaid(ZavRfoContainer* container) : ZavRfoObj(container, Raid) {}

  bool Check();  // false, and no bundle stays valid, when there is no stiffener
  const ZavListPtrZavRfoBFil& GetBundles() const { return _BFils; }
  void Propagate();

 private:
  ZavListPtrZavRfoBFil _BFils;
  ZavListPtrZavTopRfoFac _Ends1, _Ends2;  // parallel
};
