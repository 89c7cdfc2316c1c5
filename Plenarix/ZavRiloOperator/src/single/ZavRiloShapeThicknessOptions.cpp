#include "ZavRiloShapeThicknessOptions.h"

#include "ZavBody.h"
#include "ZavHoxOutput.h"

void ZavRiloShapeThicknessOptions::Dump(ZavHoxOutput& output) const {
  if (ChangesWholeDomain()) {
    output << (shell ? "ShellMode" : "ThickSurfaceMode") << "\n  _OffsetValue1  = " << offset1
           << "\n  _OffsetValue2  = " << offset2 << "\n";
    if (!shell) output << "  _SmoothLateralRibbon  = " << (smoothRibbon ? "TRUE" : "FALSE") << "\n";
  } else if (upToSurface) {
    output << "  _UpToSurfaceBody = tag" << upToSurface->GetTag() << "\n";
  }
  output << "\n";
}
