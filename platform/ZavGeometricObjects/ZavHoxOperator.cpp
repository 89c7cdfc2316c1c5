#include "ZavHoxOperator.h"

#include <atomic>

static unsigned int NextSessionIdentifier() {
  static std::atomic<unsigned int> last = 0;
  return ++last;
}

ZavHoxOperator::ZavHoxOperator() : _SessionIdentifier(NextSessionIdentifier()) {}
