#pragma once
#include "ZavBodyOperator.h"

// Closes gaps of a solid: the faces around the named edges and vertices keep their surfaces, and meet exactly on them.
// Refused where they cannot.
class ZavTopHealOperator : public ZavBodyOperator {
 public:
  ZavTopHealOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}
  void AddEdges(const ZavListPtrZavEdge& edges) { _Edges.AppendIfAbsent(edges); }
  void AddVertices(const ZavListPtrZavVertex& vertices) { _Vertices.AppendIfAbsent(vertices); }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavListPtrZavEdge _Edges;
  ZavListPtrZavVertex _Vertices;
};

inline std::unique_ptr<ZavTopHealOperator> ZavCreateTopHealOperator(ZavGeoFactory* factory, const ZavTopData* data,
                                                                    ZavBody* body) {
  return ZavCreateBodyOperator<ZavTopHealOperator>(factory, data, body);
}
