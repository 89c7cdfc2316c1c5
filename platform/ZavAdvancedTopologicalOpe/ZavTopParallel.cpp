/*
 * Gives each edge of the single wire a face to run on and a signed distance, then lets
 * ParallelWire build the result from these pairs. A wire with an edge whose face is not clear is
 * refused as a whole.
 */
#include "ZavTopParallel.h"

#include <TopoDS.hxx>
#include <algorithm>

#include "OperatorKernel.h"
#include "WiresKernel.h"
#include "ZavCellKernel.h"

static bool HasOneSurface(const ZavListPtrZavFace& faces) {
  return std::all_of(faces.begin(), faces.end(),
                     [&](const ZavFace* face) { return face->GetSurface()->IsSameAs(faces[1]->GetSurface()); });
}

// On a single surface the first face stands for all, and the edge need not bound it. Otherwise
// exactly one face must have the edge in a loop: a second match gives null, just as none does.
ZavFace* ZavTopParallel::GetSupportOf(const ZavEdge* edge, const ZavListPtrZavFace& support) {
  if (support.IsEmpty()) return nullptr;
  if (HasOneSurface(support)) return support[1];
  ZavFace* found = nullptr;
  for (ZavFace* face : support) {
    if (face->GetLoopOf(edge) == 0) continue;
    if (found) return nullptr;
    found = face;
  }
  return found;
}

ZavBody* ZavTopParallel::Compute() {
  return ZavRunAlgorithm(*this, {_Wire}, "Parallel", "TopOpIntBadTopology", [&] {
    const ZavDomain* wire = _Wire->GetNbDomains() == 1 ? _Wire->GetDomain(1) : nullptr;
    if (!wire || !wire->IsWire()) throw KernelFailure("there is not exactly one wire");
    const bool oneSurface = HasOneSurface(_Support);
    std::vector<EdgeOnSupport> edges;
    int firstSide = 0;
    for (int i = 1; i <= wire->GetNbCells(); ++i) {
      const ZavEdge* edge = wire->GetCell(i)->GetAsEdge();
      const ZavFace* support = GetSupportOf(edge, _Support);
      const TopoDS_Edge shape = ZavEdgeOf(*edge);
      if (!support) throw KernelFailure("an edge has not exactly one face to run on", {shape});
      const short along = wire->GetOrientation(edge);
      // From one surface to the next, the parallel keeps to the side of the faces.
      const int side = oneSurface ? 1 : along * edge->GetOrientationOn(support);
      // The first edge sets the sign for all: its own factor becomes side times side, which is 1.
      // Sides of -1, -1 and 1 with a distance of 5 give 5, 5 and -5.
      if (firstSide == 0) firstSide = side;
      edges.push_back({TopoDS::Edge(shape.Oriented(along == -1 ? TopAbs_REVERSED : TopAbs_FORWARD)),
                       ZavFaceOf(*support), _Distance * firstSide * side});
    }
    return ParallelWire(edges);
  });
}
