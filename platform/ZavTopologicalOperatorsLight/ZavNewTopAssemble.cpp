/*
 * Collects the skins' shapes in list order and sews them in one kernel call within the set
 * tolerance. An empty list gives null without a run.
 */
#include "ZavNewTopAssemble.h"

#include "OperatorKernel.h"
#include "SewKernel.h"

ZavBody* ZavNewTopAssemble::Compute() {
  if (_Skins.IsEmpty()) return nullptr;
  return ZavRunAlgorithm(*this, _Skins, "Assemble", "TopOpIntBadTopology", [&] {
    std::vector<TopoDS_Shape> shapes;
    for (const ZavBody* skin : _Skins) shapes.push_back(ZavShapeOf(*skin));
    return Sew(shapes, _Tolerance);
  });
}
