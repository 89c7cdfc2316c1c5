#include "ZavTopParallel.h"

#include <TopoDS.hxx>

#include "OperatorKernel.h"
#include "ParallelKernel.h"
#include "ZavCellKernel.h"

ZavBody* ZavTopParallel::Compute() {
  return ZavRunAlgorithm(*this, {_Wire}, "Parallel", "TopOpIntBadTopology", [&] {
    const std::vector<TopoDS_Face> faces = ZavFacesOf(_Support);
    if (faces.empty()) throw KernelFailure("there is no support");
    for (const ZavFace* face : _Support)
      if (!face->GetSurface()->IsSameAs(_Support[1]->GetSurface()))
        throw KernelFailure("the support has more than one surface", {faces.begin(), faces.end()});
    const ZavDomain* wire = _Wire->GetNbDomains() == 1 ? _Wire->GetDomain(1) : nullptr;
    if (!wire || !wire->IsWire()) throw KernelFailure("there is not exactly one wire");
    std::vector<TopoDS_Edge> edges;
    for (int i = 1; i <= wire->GetNbCells(); ++i) {
      const ZavCell* edge = wire->GetCell(i);
      edges.push_back(TopoDS::Edge(
          ZavShapeOf(*edge).Oriented(wire->GetOrientation(edge) == -1 ? TopAbs_REVERSED : TopAbs_FORWARD)));
    }
    return ParallelWire(edges, faces.front(), _Distance);
  });
}
