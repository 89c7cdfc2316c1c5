#include "HTLpZavRfoBFil.h"

#include "ZavHoxnull.h"
#include "ZavRfoContainer.h"

HTLpZavRfoBFil::HTLpZavRfoBFil(ZavRfoContainer* container, int mode, int threshold) : _Container(container) {
  if (!container) {
    ZavHoxnull();
    return;
  }
  auto collection = std::make_unique<HTLpZavRfoObj>(mode, threshold);
  _Collection = collection.get();
  container->RegisterList(std::move(collection));
}

HTLpZavRfoBFil::HTLpZavRfoBFil(const HTLpZavRfoBFil& other)
    : ZavHoxVirtual(), _Collection(other._Collection), _Container(other._Container) {
  if (!_Collection) ZavHoxnull();
}

HTLpZavRfoBFil::~HTLpZavRfoBFil() {
  if (_Collection) _Container->DeleteRegisteredList(_Collection);
}
