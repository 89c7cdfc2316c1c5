/*
 * Passes calls on to a collection that is registered with the container. A handle made without
 * container has no collection; Insert, Get and Size then call ZavHoxnull and do nothing more than
 * return null or 0.
 */
#include "HTLpZavRfoBFil.h"

#include "ZavHoxnull.h"
#include "ZavRfoBFil.h"
#include "ZavRfoContainer.h"

HTLpZavRfoBFil::HTLpZavRfoBFil(ZavRfoContainer* container, int mode, int threshold) : _Container(container) {
  if (!container) {
    ZavHoxnull();
    return;
  }
  auto collection = std::make_unique<HTLpZavRfoObj>(mode, threshold);
  // Taken before the move, which leaves the unique_ptr empty.
  _Collection = collection.get();
  container->RegisterList(std::move(collection));
}

HTLpZavRfoBFil::HTLpZavRfoBFil(const HTLpZavRfoBFil& other)
    : ZavHoxVirtual(), _Collection(other._Collection), _Container(other._Container) {
  if (!_Collection) ZavHoxnull();
}

HTLpZavRfoBFil::~HTLpZavRfoBFil() {
  // Without container there is no collection either, so this one test covers both pointers.
  if (_Collection) _Container->DeleteRegisteredList(_Collection);
}

void HTLpZavRfoBFil::Insert(ZavRfoBFil* bundle) {
  if (!_Collection) return ZavHoxnull();
  _Collection->Insert(bundle);
}
ZavRfoBFil* HTLpZavRfoBFil::Get(int i) const {
  if (!_Collection) return ZavHoxnull(), nullptr;
  return _Collection->Get(i)->CastToBFil();
}
int HTLpZavRfoBFil::Size() const {
  if (!_Collection) return ZavHoxnull(), 0;
  return _Collection->Size();
}
