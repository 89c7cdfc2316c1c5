/*
 * Changes the factory's shared list of left-out bodies and puts the saved copy back at the end, so
 * overlapping instances must end in reverse order.
 */
#include "ZavLeftOutOfRecords.h"

#include "ZavGeoFactoryKernel.h"

ZavLeftOutOfRecords::ZavLeftOutOfRecords(ZavGeoFactory& factory, const ZavListPtrZavBody& bodies)
    : _Factory(factory), _Before(factory.GetKernel().leftOutOfRecords) {
  factory.GetKernel().leftOutOfRecords.AppendIfAbsent(bodies);
}

ZavLeftOutOfRecords::~ZavLeftOutOfRecords() {
  _Factory.GetKernel().leftOutOfRecords = _Before;
}
