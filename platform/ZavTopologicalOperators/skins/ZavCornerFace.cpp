/*
 * Checks the corner against the skin first, then has RoundCorner work on the kernel shapes of
 * both.
 */
#include "ZavCornerFace.h"

#include <TopoDS.hxx>

#include "CornerKernel.h"
#include "OperatorKernel.h"
#include "ZavCellKernel.h"

ZavBody* ZavCornerFace::Compute() {
  return ZavRunAlgorithm(*this, {_Skin}, "CornerFace", "TopOpIntBadTopology", [&] {
    ZavCheckCells(*_Skin, {_Corner});
    return RoundCorner(ZavShapeOf(*_Skin), TopoDS::Vertex(_Corner->GetKernel().shape), _Radius);
  });
}
