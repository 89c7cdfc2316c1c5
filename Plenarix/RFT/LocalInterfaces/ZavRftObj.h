#pragma once
#include "ZavHoxVirtual.h"

class ZavTopRftContainer;

// What the objects of one refeaturing run have in common: the container that owns them, and how they refuse.
class ZavRftObj : public ZavHoxVirtual {
 public:
  enum ObjectType : unsigned { HoleBuilder = 0, FilletBuilder = 1, FilletSpec = 2, HoleSpec = 3, Checker = 6 };

  ZavRftObj(ZavTopRftContainer& container, unsigned type);  // another type throws "TopOpIntInvalidInput"
  ZavRftObj(const ZavRftObj&) = delete;
  unsigned GetTag() const { return _Tag; }  // rank among all such objects of the process
  unsigned GetNbAnomalies() const { return _NbAnomalies; }
  void RecordAnomaly() { ++_NbAnomalies; }

  [[noreturn]] void ThrowInvalidInput();
  [[noreturn]] void ThrowBadTopology();
  [[noreturn]] void ThrowNotImplemented();

 protected:
  ZavTopRftContainer& GetContainer() const { return _Container; }

 private:
  ZavTopRftContainer& _Container;
  unsigned _Tag, _NbAnomalies = 0;
};
