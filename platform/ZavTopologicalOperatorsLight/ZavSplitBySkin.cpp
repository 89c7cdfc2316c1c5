/*
 * Cuts a body with its tools in one kernel call, then sorts the faces of the result by the side of
 * each tool. Tools, blades and split.sides share one index, so their order must stay the same.
 */
#include "ZavSplitBySkin.h"

#include <TopExp.hxx>

#include "OperatorKernel.h"
#include "SplitKernel.h"

// Maps the faces of the pieces and picks the cells of the body whose shapes are among them.
static ZavListPtrZavFace FacesIn(const ZavBody& body, const std::vector<TopoDS_Shape>& pieces) {
  TopTools_IndexedMapOfShape shapes;
  for (const TopoDS_Shape& piece : pieces) TopExp::MapShapes(piece, TopAbs_FACE, shapes);
  ZavListPtrZavFace all, faces;
  body.GetAllFaces(all);
  for (ZavFace* face : all)
    if (shapes.Contains(ZavShapeOf(*face))) faces.Append(face);
  return faces;
}

static KeptSide KeptOf(ZavSplitSide side) {
  if (side == ZavSplitSide::Both) return KeptSide::Both;
  return side == ZavSplitSide::First ? KeptSide::First : KeptSide::Second;
}

ZavBody* ZavSplitBySkin::Compute() {
  ZavListPtrZavBody inputs{_Body};
  std::vector<Blade> blades;
  for (const Tool& tool : _Tools)
    inputs.Append(tool.body), blades.push_back({ZavShapeOf(*tool.body), KeptOf(tool.side)});
  // Lives outside the lambda because the sides are needed after the run, once the result's faces
  // exist.
  SplitOutcome split;
  ZavBody* result = ZavRunAlgorithm(*this, inputs, "SplitBySkin", "TopOpIntBadTopology", [&] {
    split = SplitByBlades(ZavShapeOf(*_Body), blades);
    return split.result;
  });
  for (size_t i = 0; i < _Tools.size(); ++i) {
    // Without a result both lists are emptied, so that no faces of an earlier run remain.
    _Tools[i].first = result ? FacesIn(*result, split.sides[i].first) : ZavListPtrZavFace();
    _Tools[i].second = result ? FacesIn(*result, split.sides[i].second) : ZavListPtrZavFace();
  }
  return result;
}
