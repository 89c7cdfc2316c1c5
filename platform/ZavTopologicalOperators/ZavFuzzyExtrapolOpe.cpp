#include "ZavFuzzyExtrapolOpe.h"

#include <TopoDS.hxx>

#include "ExtendKernel.h"
#include "OperatorKernel.h"
#include "ZavCellKernel.h"
#include "ZavMathBox.h"

ZavBody* ZavFuzzyExtrapolOpe::Compute() {
  ZavMathBox box = _Skin->GetBoundingBox();
  for (const ZavBody* target : _Targets)
    if (target) box.AddInside(target->GetBoundingBox());
  // From anywhere in the box this leads out of it.
  const double length = box.GetDiagonal();
  std::vector<TopoDS_Edge> border;
  for (const ZavEdge* edge : _Edges) border.push_back(TopoDS::Edge(edge->GetKernel().shape));
  return ZavRunAlgorithm(*this, {_Skin}, "Extrapolation", "TopOpIntBadTopology",
                         [&] { return ExtendSkin(ZavShapeOf(*_Skin), border, length); });
}
