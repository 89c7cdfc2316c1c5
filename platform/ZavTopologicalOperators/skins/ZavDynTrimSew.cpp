/*
 * Replaces faces of a body by a skin, directly on a solid, or through WorkAsSolid where the body
 * is itself a skin. SetReplacement has to come before the run.
 */
#include "ZavDynTrimSew.h"

#include <TopoDS.hxx>

#include "OperatorKernel.h"
#include "SkinAsSolidKernel.h"
#include "TrimSewKernel.h"

ZavBody* ZavDynTrimSew::Compute() {
  if (!_Skin) ZAV_THROW(InvalidInternalData);
  const auto replace = [&](const TopoDS_Shape& solid, const BRepTools_History& way) {
    std::vector<TopoDS_Face> faces;
    // The faces were named on the original body, so the history leads to their images in the solid
    // at hand.
    for (const TopoDS_Face& face : ZavFacesOf(*_Body, _Faces)) faces.push_back(TopoDS::Face(ImageOf(face, way)));
    return PutSkinInPlaceOf(solid, faces, ZavShapeOf(*_Skin), _TrustMatterSide);
  };
  return ZavRunAlgorithm(*this, {_Body}, "DynTrimSew", "TopOpIntBadTopology", [&] {
    const TopoDS_Shape& shape = ZavShapeOf(*_Body);
    return IsSkin(shape) ? WorkAsSolid(shape, replace) : replace(shape, BRepTools_History());
  });
}
