#include "ZavGeometry.h"

#include "ZavGeoFactoryKernel.h"

ZavGeometry::ZavGeometry(ZavGeoFactory* factory, unsigned long tag) : _Factory(factory), _Tag(tag) {
  if (factory) _Tag = factory->GetKernel().Register(this, tag);
}

ZavGeometry::~ZavGeometry() {
  if (_Factory) _Factory->GetKernel().Unregister(_Tag);
}
