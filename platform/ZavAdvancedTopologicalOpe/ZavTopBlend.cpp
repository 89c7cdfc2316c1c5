/*
 * Joins each of the two lists of edges into one wire, within LengthTolerance, and has SkinBetween
 * span the skin from the first wire to the second.
 */
#include "ZavTopBlend.h"

#include <TopoDS.hxx>

#include "OperatorKernel.h"
#include "RuledSkinKernel.h"
#include "TolerancesKernel.h"
#include "WiresKernel.h"

static TopoDS_Wire WireOf(const ZavListPtrZavEdge& edges) {
  std::vector<TopoDS_Shape> shapes;
  for (const ZavEdge* edge : edges) shapes.push_back(ZavEdgeOf(*edge));
  return TopoDS::Wire(JoinWires(shapes, LengthTolerance).shape);
}

ZavBody* ZavTopBlend::Compute() {
  return ZavRunAlgorithm(*this, {}, "Blend", "TopOpIntBadTopology",
                         [&] { return SkinBetween(WireOf(_From), WireOf(_To)); });
}
