/*
 * Takes edges off in two passes, holes first and then the outer border, and reports what could not
 * go if the caller gave a list.
 */
#include "ZavRemoveEdgePlus.h"

#include <TopoDS.hxx>

#include "OperatorKernel.h"
#include "RemoveFacesKernel.h"
#include "SkinHolesKernel.h"

ZavBody* ZavRemoveEdgePlus::Compute() {
  return ZavRunAlgorithm(*this, {_Skin}, "RemoveEdges", "TopOpInShellRemoveFaceCannotBeDone_ERR_6573", [&] {
    ZavCheckCells(*_Skin, _Edges);
    std::vector<TopoDS_Edge> edges, left;
    for (const ZavEdge* edge : _Edges) edges.push_back(TopoDS::Edge(ZavShapeOf(*edge)));
    KernelResult shorter = WithoutHoles(ZavShapeOf(*_Skin), edges);
    // The first pass changes the shape, so the edges are followed through its history; if none
    // remain, the second is skipped.
    edges = ImagesOf(edges, *shorter.history);
    if (!edges.empty()) shorter.Then(RemoveBorder(shorter.shape, edges, _Left ? &left : nullptr));
    // Stays empty without a list from the caller, so a null _Left is not touched.
    for (const TopoDS_Edge& edge : left)
      if (ZavCell* cell = ZavCellOf(*GetFactory(), edge)) _Left->AppendIfAbsent(cell->GetAsEdge());
    return shorter;
  });
}
