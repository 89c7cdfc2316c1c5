/*
 * Puts a skin in place of chosen faces of one body.
 */
#include "ZavDynTrimSew.h"

#include "OperatorKernel.h"
#include "TrimSewKernel.h"

ZavBody* ZavDynTrimSew::Compute() {
  // The algorithm dereferences the skin, so a missing one is refused before it starts.
  if (!_Skin) ZAV_THROW(InvalidInternalData);
  return ZavRunAlgorithm(*this, {_Body}, "DynTrimSew", "TopOpIntBadTopology",
                         [&] { return PutSkinInPlaceOf(ZavShapeOf(*_Body), ZavFacesOf(_Faces), ZavShapeOf(*_Skin)); });
}
