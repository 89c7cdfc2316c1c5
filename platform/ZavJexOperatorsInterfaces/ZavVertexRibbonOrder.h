#pragma once
#include <memory>
#include <vector>

#include "ZavHoxVirtual.h"
#include "ZavListPtrTypes.h"

class ZavGeoFactory;
class ZavHoxOutput;
class ZavMathStream;

// In which order the fillets that meet at a vertex close its corner: either the edge whose fillet comes last, or all
// edges in groups, first group first.
class ZavVertexRibbonOrder : public ZavHoxVirtual {
 public:
  ZavVertexRibbonOrder(ZavVertex* vertex, ZavEdge* lastEdge) : _Vertex(vertex), _LastEdge(lastEdge) {}
  ZavVertexRibbonOrder(ZavVertex* vertex, std::vector<ZavListPtrZavEdge> edges)
      : _Vertex(vertex), _Edges(std::move(edges)) {}
  // The fillet on an edge ends at the given faces.
  ZavVertexRibbonOrder(ZavEdge* edge, const ZavListPtrZavFace& stopFaces)
      : _EdgeForStopFaces(edge), _StopFaces(stopFaces) {}
  ZavVertexRibbonOrder* Clone() const { return new ZavVertexRibbonOrder(*this); }

  ZavVertex* GetVertex() const { return _Vertex; }
  ZavEdge* GetLastEdge() const { return _LastEdge; }
  const std::vector<ZavListPtrZavEdge>& GetListsOfEdges() const { return _Edges; }
  ZavEdge* GetEdgeForStopFaces() const { return _EdgeForStopFaces; }
  const ZavListPtrZavFace& GetListOfStopFaces() const { return _StopFaces; }

  void Dump(ZavHoxOutput& output) const;
  void WriteInput(ZavMathStream& stream, const ZavGeoFactory* factory) const;
  static std::unique_ptr<ZavVertexRibbonOrder> CreateFromStream(ZavMathStream& stream, const ZavGeoFactory& factory);

 private:
  ZavVertex* _Vertex = nullptr;
  ZavEdge* _LastEdge = nullptr;
  std::vector<ZavListPtrZavEdge> _Edges;
  ZavEdge* _EdgeForStopFaces = nullptr;
  ZavListPtrZavFace _StopFaces;
};

using ZavDynFilletVertexRibbonOrder = ZavVertexRibbonOrder;
using ZavListPtrZavDynFilletVertexRibbonOrder = ZavListPtrZavVertexRibbonOrder;
