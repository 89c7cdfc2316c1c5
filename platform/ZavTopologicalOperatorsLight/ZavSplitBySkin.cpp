#include "ZavSplitBySkin.h"

#include <TopExp.hxx>

#include "OperatorKernel.h"
#include "SplitKernel.h"

static ZavListPtrZavFace FacesIn(const ZavBody& body, const std::vector<TopoDS_Shape>& pieces) {
  TopTools_IndexedMapOfShape shapes;
  for (const TopoDS_Shape& piece : pieces) TopExp::MapShapes(piece, TopAbs_FACE, shapes);
  ZavListPtrZavFace all, faces;
  body.GetAllFaces(all);
  for (ZavFace* face : all)
    if (shapes.Contains(ZavShapeOf(*face))) faces.Append(face);
  return faces;
}

ZavBody* ZavSplitBySkin::Compute() {
  SplitSides sides;
  const KeptSide keep = _Side == ZavSplitSide::First    ? KeptSide::First
                        : _Side == ZavSplitSide::Second ? KeptSide::Second
                                                        : KeptSide::Both;
  ZavBody* result = ZavRunAlgorithm(*this, {_Body, _Tool}, "SplitBySkin", "TopOpIntBadTopology", [&] {
    const auto split = _Body->IsVolumic() ? SplitSolids : SplitSkin;
    sides = split(ZavShapeOf(*_Body), ZavShapeOf(*_Tool), keep);
    return sides.result;
  });
  _First = result ? FacesIn(*result, sides.first) : ZavListPtrZavFace();
  _Second = result ? FacesIn(*result, sides.second) : ZavListPtrZavFace();
  return result;
}
