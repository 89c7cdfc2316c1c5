#pragma once
#include <memory>

class ZavMathStream;
class ZavWumBaseServices;

struct ZavVariationalUtilities {
  // Null is recorded as such.
  static void StreamHoxBaseServices(ZavMathStream& stream, const ZavWumBaseServices* services);
  // Null when the record says that there were none. Lengths are multiplied by the scale.
  static std::unique_ptr<ZavWumBaseServices> UnStreamHoxBaseServices(ZavMathStream& stream, double scale);
};
