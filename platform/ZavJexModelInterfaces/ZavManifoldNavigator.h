/*
 * Wraps a pointer to one manifold so that it can be listed, printed and written to a stream.
 * Derived navigators say what the element is and which cell manifolds it covers; the base answers
 * null and nothing.
 */
#pragma once
#include <memory>

#include "ZavHoxOutput.h"
#include "ZavManifold.h"
#include "ZavMathStream.h"

class ZavCellManifoldGroupNavigator;
class ZavManifoldRibbonNavigatorInterface;

// Names one element of a declarative representation, also in a record.
class ZavManifoldNavigator : public ZavHoxVirtual {
 public:
  explicit ZavManifoldNavigator(ZavManifold* manifold) : _Manifold(manifold) {}
  ZavManifold* GetManifold() const { return _Manifold; }

  // What it is as a feature; each null for another kind. See ZavDRepNavigatorInterface.h.
  virtual const ZavManifoldRibbonNavigatorInterface* GetAsRibbonNavigatorInterface() const { return nullptr; }
  virtual const ZavCellManifoldGroupNavigator* GetAsGroupNavigator() const { return nullptr; }
  virtual void GetCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const {}
  // Relies on the virtual GetCellManifolds, so a derived class gets its cells by overriding that
  // alone. Appends to the list.
  void GetCells(ZavListPtrZavCell& cells) const {
    ZavListPtrZavCellManifold manifolds;
    GetCellManifolds(manifolds);
    for (const ZavCellManifold* manifold : manifolds) manifold->GetCells(cells);
  }

  void Dump(ZavHoxOutput& output) const { output << "Manifold#" << (_Manifold ? _Manifold->GetTag() : 0); }

  static void StreamNavigator(const ZavManifoldNavigator& navigator, ZavMathStream& stream) {
    stream.WriteObject(navigator._Manifold, "Manifold");
  }
  // Reads under the same name that StreamNavigator writes. The result is a plain navigator,
  // whatever kind was written, so it reports no feature.
  template <class Factory>
  static std::unique_ptr<ZavManifoldNavigator> CreateNavigatorFromStream(const Factory& factory,
                                                                         ZavMathStream& stream) {
    return std::make_unique<ZavManifoldNavigator>(stream.ReadObject<ZavManifold>(factory, "Manifold"));
  }

 private:
  // Not owned, and may be null, which Dump prints as number 0.
  ZavManifold* _Manifold;
};

using ZavListPtrZavManifoldNavigator = ZavListPtr<ZavManifoldNavigator>;
