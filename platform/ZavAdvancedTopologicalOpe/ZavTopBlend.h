#pragma once
#include "ZavBodyOperator.h"

// A ruled skin from one chain of edges to another; both are closed, or both are open.
class ZavTopBlend : public ZavBodyOperator {
 public:
  ZavTopBlend(ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavEdge& from,
              const ZavListPtrZavEdge& to)
      : ZavBodyOperator(factory, data), _From(from), _To(to) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavListPtrZavEdge _From, _To;
};

inline std::unique_ptr<ZavTopBlend> ZavPJexCreateTopBlend(ZavGeoFactory* factory, const ZavTopData* data,
                                                          const ZavListPtrZavEdge& from, const ZavListPtrZavEdge& to) {
  return ZavCreateBodyOperator<ZavTopBlend>(factory, data, from, to);
}
