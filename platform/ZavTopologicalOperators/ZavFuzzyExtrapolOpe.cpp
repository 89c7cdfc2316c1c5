/*
 * Extends a skin in steps, each of which grows the result of the one before. A step maps its
 * border edges through the history so far, settles on a length and then grows either freely or up
 * to the shape of its target. The histories are chained, so the final result relates to the
 * original skin.
 */
#include "ZavFuzzyExtrapolOpe.h"

#include <TopoDS.hxx>

#include "ExtendKernel.h"
#include "OperatorKernel.h"
#include "ZavCellKernel.h"
#include "ZavMathBox.h"

// From anywhere in a box around both this leads out of it.
double ZavFuzzyExtrapolOpe::GetLengthOutOf(const ZavBody* target) const {
  // The diagonal is the longest distance between two points of the box: a joint box of 3 by 4 by
  // 12 gives 13.
  ZavMathBox box = _Skin->GetBoundingBox();
  if (target) box.AddInside(target->GetBoundingBox());
  return box.GetDiagonal();
}

ZavBody* ZavFuzzyExtrapolOpe::Compute() {
  return ZavRunAlgorithm(*this, {_Skin}, "Extrapolation", "TopOpIntBadTopology", [&] {
    KernelResult result;
    result.shape = ZavShapeOf(*_Skin);
    for (const Step& step : _Steps) {
      ZavCheckCells(*_Skin, step.edges);
      std::vector<TopoDS_Edge> border;
      for (const ZavEdge* edge : step.edges) border.push_back(TopoDS::Edge(edge->GetKernel().shape));
      // Earlier steps may have replaced these edges, so their images in the current shape are
      // used.
      border = ImagesOf(border, *result.history);
      // A step that named edges but has none left fails; one that named none goes on with an empty
      // border.
      if (border.empty() && !step.edges.IsEmpty()) throw KernelFailure("the border is gone", {result.shape});
      const bool isTrimmed = step.target && _TrimAtTargets;
      // The step's own length holds without a target and when trimming at one; a target that is
      // not trimmed at calls for a length that leads past it.
      const SkinGrowth growth{!step.target || isTrimmed ? step.length : GetLengthOutOf(step.target), _Continuity,
                              _Propagates};
      result.Then(isTrimmed ? ExtendSkinUpTo(result.shape, border, ZavShapeOf(*step.target), growth)
                            : ExtendSkin(result.shape, border, growth));
    }
    return result;
  });
}
