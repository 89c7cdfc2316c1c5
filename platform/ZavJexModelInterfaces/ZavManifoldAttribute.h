#pragma once
#include <functional>

#include "SharedPtr.h"
#include "ZavManifold.h"

class ZavGeoFactory;
class ZavMathStream;

// What a group stands for: the description of a pattern, the number of an instance, a side of a thin wall. Counted;
// groups that are shared between bodies share their attributes.
class ZavManifoldAttribute : public ZavCounted {
 public:
  // What a cell manifold became in the body that is being described; appends nothing when it is gone.
  using Follow = std::function<void(ZavCellManifold* manifold, ZavListPtrZavCellManifold& images)>;

  // The same on another body: itself when it names no cell manifold of the body; null when it does not hold any more,
  // which ends its group.
  virtual SharedPtr<ZavManifoldAttribute> CreateImage(const Follow& follow) const {
    return SharedPtr<ZavManifoldAttribute>(const_cast<ZavManifoldAttribute*>(this));
  }
  virtual const char* GetName() const = 0;  // of its class, in records
  virtual void Write(ZavMathStream& stream) const {}
  virtual void Read(ZavMathStream& stream, const ZavGeoFactory& factory) {}
  // With the name of its class, by which it is made again.
  static void WriteAttribute(ZavMathStream& stream, const ZavManifoldAttribute& attribute);
  static SharedPtr<ZavManifoldAttribute> ReadAttribute(ZavMathStream& stream, const ZavGeoFactory& factory);
};
