/*
 * Joins flat neighbours among the chosen faces within both tolerances. Kernel faces that stay in
 * pieces are turned back into cells for _Left, emptied before each run.
 */
#include "ZavTopJoinFlatFaces.h"

#include "FlatRegionsKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavTopJoinFlatFaces::Compute() {
  _Left.RemoveAll();
  return ZavRunAlgorithm(*this, {_Body}, "JoinFlatFaces", "TopOpIntBadTopology", [&] {
    std::vector<TopoDS_Face> left;
    const KernelResult joined =
        JoinFlatFaces(ZavShapeOf(*_Body), ZavFacesOf(*_Body, _Among), {_Distance, _Angle}, left);
    for (const TopoDS_Face& face : left) _Left.Append(ZavCellOf(*GetFactory(), face)->GetAsFace());
    return joined;
  });
}
