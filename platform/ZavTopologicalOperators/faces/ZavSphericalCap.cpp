/*
 * Makes the cap as a body of its own, while its history tells that it came from each of the faces
 * it is to replace.
 */
#include "ZavSphericalCap.h"

#include <algorithm>

#include "OperatorKernel.h"
#include "OutcomeKernel.h"
#include "SkinsKernel.h"
#include "ZavMathKernel.h"

ZavBody* ZavSphericalCap::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Cap", "TopOpInLiveCircularShapeOpe_ERR_8446", [&] {
    const std::vector<TopoDS_Face> replaced = ZavFacesOf(*_Body, _Faces);
    const TopoDS_Face cap = CapOver(KernelAxes(_Circle.GetPlane()), _Circle.GetRadius(), _Height);
    const auto modified = [&](const TopoDS_Shape& cell) {
      TopTools_ListOfShape images;
      // IsSame leaves orientation aside, so a face is found whichever way round it is used. Other
      // cells get an empty list.
      if (std::any_of(replaced.begin(), replaced.end(), [&](auto& face) { return face.IsSame(cell); }))
        images.Append(cap);
      return images;
    };
    return OutcomeOf({ZavShapeOf(*_Body)}, cap, {modified, [](auto&) { return TopTools_ListOfShape(); }});
  });
}
