/*
 * Pairs each edge with the first face whose Locate does not answer 1 for the edge's middle point,
 * and hands the pairs to SquareSkin. An edge without such a face ends the work with a
 * KernelFailure that carries it.
 */
#include "ZavFrFTopologicalSweep.h"

#include "OperatorKernel.h"
#include "RuledSkinKernel.h"

ZavBody* ZavFrFTopologicalSweep::Compute() {
  return ZavRunAlgorithm(*this, {}, "SegmentSweep", "TopOpIntBadTopology", [&] {
    std::vector<EdgeOnFace> edges;
    for (const ZavEdge* edge : _Edges) {
      const auto face = std::find_if(_StandsOn.begin(), _StandsOn.end(),
                                     [&](const ZavFace* each) { return each->Locate(edge->GetMiddlePoint()) != 1; });
      if (face == _StandsOn.end()) throw KernelFailure("an edge does not lie on the faces", {ZavEdgeOf(*edge)});
      edges.push_back({ZavEdgeOf(*edge), ZavFaceOf(**face)});
    }
    return SquareSkin(edges, _Length);
  });
}
