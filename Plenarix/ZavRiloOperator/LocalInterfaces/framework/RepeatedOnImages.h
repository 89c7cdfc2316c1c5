#pragma once
#include <functional>
#include <memory>

#include "ZavListPtrTypes.h"

class ZavRiloShapeOperator;

// An operator whose record does not find what earlier edits made of its input: features, which each body has of its
// own. It tells itself what is asked for there.
class RepeatedOnImages {
 public:
  using Images = std::function<ZavListPtrZavGeometry(ZavGeometry&)>;
  virtual ~RepeatedOnImages() = default;
  // Null where its input has not changed.
  virtual std::unique_ptr<ZavRiloShapeOperator> RepeatOn(const Images& images) = 0;
};
