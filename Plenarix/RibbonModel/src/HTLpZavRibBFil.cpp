/*
 * A typed list of bundles over a general HTLpZavRibObj that the container owns. The constructor
 * registers the collection there and keeps a plain pointer, through which the other methods
 * forward their calls.
 */
#include "HTLpZavRibBFil.h"

#include "ZavHoxnull.h"
#include "ZavRibBFil.h"
#include "ZavRibContainer.h"

HTLpZavRibBFil::HTLpZavRibBFil(ZavRibContainer* container, int mode, int threshold) : _Container(container) {
  if (!container) {
    ZavHoxnull();
    return;
  }
  auto collection = std::make_unique<HTLpZavRibObj>(mode, threshold, container->GetModel().name);
  _Collection = collection.get();
  // The plain pointer is taken before this move, which leaves the local unique_ptr empty.
  container->RegisterList(std::move(collection));
}

HTLpZavRibBFil::HTLpZavRibBFil(const HTLpZavRibBFil& other)
    : ZavHoxVirtual(), _Collection(other._Collection), _Container(other._Container) {
  if (!_Collection) ZavHoxnull();
}

HTLpZavRibBFil::~HTLpZavRibBFil() {
  if (_Collection) _Container->DeleteRegisteredList(_Collection);
}

void HTLpZavRibBFil::Insert(ZavRibBFil* bundle) {
  if (!_Collection) return ZavHoxnull();
  _Collection->Insert(bundle);
}
ZavRibBFil* HTLpZavRibBFil::Get(int i) const {
  if (!_Collection) return ZavHoxnull(), nullptr;
  // Entries are stored as ZavRibObj, so they need the cast on the way out.
  return _Collection->Get(i)->CastToBFil();
}
int HTLpZavRibBFil::Size() const {
  if (!_Collection) return ZavHoxnull(), 0;
  return _Collection->Size();
}
