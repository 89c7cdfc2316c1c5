#include "ZavError.h"
#include "ZavGeoFactory.h"

void ZavGeoFactory::Write(std::ostream&) const { throw ZavInternalError("TopOpIntNotImplemented"); }
void ZavGeoFactory::Read(std::istream&) { throw ZavInternalError("TopOpIntNotImplemented"); }
