#pragma once
#include "ZavRfoLists.h"
#include "ZavRibObj.h"

// Finds the fillets along stiffeners.
class ZavRfoRaid : public ZavRfoObj {
 public:
  explicit ZavRfoRaid(ZavRfoContainer* container);

  bool Check();  // false, and no bundle stays valid, when there is no stiffener
  const ZavListPtrZavRfoBFil& GetBundles() const { return _BFils; }
  void Propagate();

 private:
  ZavRfoContainer& _Container;
  ZavListPtrZavRfoBFil _BFils;
  ZavListPtrZavTopRfoFac _Ends1, _Ends2;  // parallel
};
