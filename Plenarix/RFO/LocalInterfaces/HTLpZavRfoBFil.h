#pragma once
#include "HTLpZavRfoObj.h"

// A handle on a collection of bundles that the container owns. Copies share the collection; it goes with the first
// handle that is destroyed, and no other handle may be used after that.
class HTLpZavRfoBFil : public ZavHoxVirtual {
 public:
  HTLpZavRfoBFil(ZavRfoContainer* container, int mode, int threshold);
  HTLpZavRfoBFil(const HTLpZavRfoBFil& other);
  HTLpZavRfoBFil& operator=(const HTLpZavRfoBFil&) = delete;
  ~HTLpZavRfoBFil() override;

  void Insert(ZavRfoBFil* bundle);
  ZavRfoBFil* Get(int i) const;
  int Size() const;

 private:
  HTLpZavRfoObj* _Collection = nullptr;
  ZavRfoContainer* _Container;
};
