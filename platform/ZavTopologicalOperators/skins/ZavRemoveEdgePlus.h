#pragma once
#include "ZavBodyOperator.h"

// Takes border edges off a skin; the borders beside them run on until they meet. Refuses edges that cannot go, or
// appends them to `left` where the caller gives such a list.
class ZavRemoveEdgePlus : public ZavBodyOperator {
 public:
  ZavRemoveEdgePlus(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* skin, const ZavListPtrZavEdge& edges,
                    ZavListPtrZavEdge* left = nullptr)
      : ZavBodyOperator(factory, data), _Skin(skin), _Edges(edges), _Left(left) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Skin;
  ZavListPtrZavEdge _Edges;
  ZavListPtrZavEdge* _Left;
};
