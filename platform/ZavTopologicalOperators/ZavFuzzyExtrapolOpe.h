#pragma once
#include "ZavBodyOperator.h"

// Extends a skin beyond some of its border edges, on the surfaces that it has there, until it leaves the targets.
//
//   auto op = ZavCreateFuzzyExtrapolOpe(&factory, &data, skin);
//   op->Append(borderEdges, box);
//   if (op->Run() == 0) extended = op->GetResult();
class ZavFuzzyExtrapolOpe : public ZavBodyOperator {
 public:
  ZavFuzzyExtrapolOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* skin)
      : ZavBodyOperator(factory, data), _Skin(skin) {}
  void Append(const ZavListPtrZavEdge& edges, ZavBody* target) { _Edges.Append(edges), _Targets.Append(target); }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Skin;
  ZavListPtrZavEdge _Edges;
  ZavListPtrZavBody _Targets;
};

inline std::unique_ptr<ZavFuzzyExtrapolOpe> ZavCreateFuzzyExtrapolOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                      ZavBody* skin) {
  return ZavCreateBodyOperator<ZavFuzzyExtrapolOpe>(factory, data, skin);
}
