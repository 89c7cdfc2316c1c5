#pragma once
#include "ZavRfoLists.h"
#include "ZavRibObj.h"

// Finds the fillets around bosses, and where the ring around each was built last.
class ZavRfoBari : public ZavRfoObj {
 public:
  explicit ZavRfoBari(ZavRfoContainer* container);

  bool Check();  // false, and no bundle stays valid, when there is no boss
  const ZavListPtrZavRfoBFil& GetBundles() const { return _BFils; }
  void Propagate();
  void March();

 private:
  ZavRfoContainer& _Container;
  ZavListPtrZavRfoBFil _BFils;
  ZavListPtrZavTopRfoFac _Cones;  // parallel
};
