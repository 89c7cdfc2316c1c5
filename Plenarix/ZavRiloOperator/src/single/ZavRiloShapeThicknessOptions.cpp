#include "ZavRiloShapeThicknessOptions.h"

#include "ZavBody.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorRecord.h"

ZavBody* ZavRiloShapeThicknessOptions::GetSkinOf(const ZavListPtrZavFace& faces) const {
  for (const ImageOfSkin& image : imagesOfSkin)
    if (!image.faces.Intersection(faces).IsEmpty()) return image.skin;
  return upToSurface;
}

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

void ZavRiloShapeThicknessOptions::Exchange(ZavOperatorRecord& record, short shellCameWith) {
  const auto offsets = [&] { record.Length(offset1, "OffsetValue1"), record.Length(offset2, "OffsetValue2"); };
  if (record.Since(shellCameWith)) record.Flag(shell, "ShellMode");
  if (shell) offsets();
  if (record.Since(shellCameWith + 1)) record.Flag(thickSurface, "ThickSurfaceMode");
  if (thickSurface) offsets(), record.Flag(smoothRibbon, "SmoothRibbon");
}
