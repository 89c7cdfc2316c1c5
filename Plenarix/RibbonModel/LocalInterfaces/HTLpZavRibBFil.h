#pragma once
#include "HTLpZavRibObj.h"

// A handle on a collection of bundles that the container owns. Copies share the collection; it goes with the first
// handle that is destroyed, and no other handle may be used after that.
class HTLpZavRibBFil : public ZavHoxVirtual {
 public:
  HTLpZavRibBFil(ZavRibContainer* container, int mode, int threshold);
  HTLpZavRibBFil(const HTLpZavRibBFil& other);
  HTLpZavRibBFil& operator=(const HTLpZavRibBFil&) = delete;
  ~HTLpZavRibBFil() override;

  void Insert(ZavRibBFil* bundle);
  ZavRibBFil* Get(int i) const;
  int Size() const;

 private:
  HTLpZavRibObj* _Collection = nullptr;
  ZavRibContainer* _Container;
};
