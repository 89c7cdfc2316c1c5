/*
 * Writes the thickness options as text and exchanges them, and a list of faces, with an operator
 * record. The order of the calls on the record and their version tests make up its layout, so
 * changing either would misread existing records.
 */
#include "ZavRiloShapeThicknessOptions.h"

#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorRecord.h"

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
  // The flag goes first because its value decides whether the offsets follow. For an older record
  // it keeps the value it had.
  if (record.Since(shellCameWith)) record.Flag(shell, "ShellMode");
  if (shell) offsets();
  if (record.Since(shellCameWith + 1)) record.Flag(thickSurface, "ThickSurfaceMode");
  if (thickSurface) offsets(), record.Flag(smoothRibbon, "SmoothRibbon");
}

// Before version 3 they are named among the recorded objects, behind the body and the skin, where there is one.
void ZavRiloShapeThicknessOptions::ExchangeFaces(ZavOperatorRecord& record, ZavListPtrZavFace& faces) {
  if (!record.Before(3)) return record.CountedObjects(faces, "NbFacesToTransform", "FaceToModifyTag");
  // With a body in slot 2 the faces start at slot 3, so three faces fill 3 to 5; without one they
  // start at 2.
  const int count = record.Count(0, "NbFacesToTransform"), first = record.GetRecorded<ZavBody>(2) ? 3 : 2;
  faces.RemoveAll();
  for (int i = 0; i < count; ++i) {
    ZavFace* face = record.GetRecorded<ZavFace>(first + i);
    if (!face) ZAV_THROW(InvalidInputData);
    faces.Append(face);
  }
}
