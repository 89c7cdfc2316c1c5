#pragma once
#include "ZavListPtrTypes.h"

class ZavGeoFactory;

// While it lives, records of the factory leave these bodies out: copies that an operator made for itself, and that its
// replay makes again.
//
//   const ZavLeftOutOfRecords without(factory, described);
//   factory.Write(stream);
class ZavLeftOutOfRecords {
 public:
  ZavLeftOutOfRecords(ZavGeoFactory& factory, const ZavListPtrZavBody& bodies);
  ~ZavLeftOutOfRecords();
  ZavLeftOutOfRecords(const ZavLeftOutOfRecords&) = delete;
  ZavLeftOutOfRecords& operator=(const ZavLeftOutOfRecords&) = delete;

 private:
  ZavGeoFactory& _Factory;
  const ZavListPtrZavBody _Before;
};
