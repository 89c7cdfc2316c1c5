#pragma once
#include <memory>

#include "ZavHoxOutput.h"
#include "ZavManifold.h"
#include "ZavMathStream.h"

// Names one element of a declarative representation, also in a record.
class ZavManifoldNavigator : public ZavHoxVirtual {
 public:
  explicit ZavManifoldNavigator(ZavManifold* manifold) : _Manifold(manifold) {}
  ZavManifold* GetManifold() const { return _Manifold; }
  void Dump(ZavHoxOutput& output) const { output << "Manifold#" << (_Manifold ? _Manifold->GetTag() : 0); }

  static void StreamNavigator(const ZavManifoldNavigator& navigator, ZavMathStream& stream) {
    stream.WriteObject(navigator._Manifold, "Manifold");
  }
  template <class Factory>
  static std::unique_ptr<ZavManifoldNavigator> CreateNavigatorFromStream(const Factory& factory,
                                                                         ZavMathStream& stream) {
    return std::make_unique<ZavManifoldNavigator>(stream.ReadObject<ZavManifold>(factory, "Manifold"));
  }

 private:
  ZavManifold* _Manifold;
};

using ZavListPtrZavManifoldNavigator = ZavListPtr<ZavManifoldNavigator>;
