/*
 * Translates the public paste type into the kernel's and pastes one body onto the other. A value
 * that is neither Depression nor Protrusion counts as Automatic.
 */
#include "ZavTopPaste.h"

#include "OperatorKernel.h"
#include "SweepFacesKernel.h"

ZavBody* ZavTopPaste::Compute() {
  const PasteKind kind = _Type == ZavTopPasteType::Depression   ? PasteKind::Depression
                         : _Type == ZavTopPasteType::Protrusion ? PasteKind::Protrusion
                                                                : PasteKind::Automatic;
  return ZavRunAlgorithm(*this, {_Onto, _Pasted}, "Paste", "TopOpIntBadTopology",
                         [&] { return Paste(ZavShapeOf(*_Onto), ZavShapeOf(*_Pasted), kind); });
}
