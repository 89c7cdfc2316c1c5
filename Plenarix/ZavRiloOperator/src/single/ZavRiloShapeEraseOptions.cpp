/*
 * Prints the settings of a face erasing operation in readable form and exchanges them with a
 * record. The dump methods only write to the output and leave the options as they are. The
 * exchange methods hand the fields over one after another, so their order is part of the record
 * and has to stay as it is. Later options are asked for only from a certain record version on.
 */
#include "ZavRiloShapeEraseOptions.h"

#include "ZavGeoFactory.h"
#include "ZavfynUtilDebug.h"

ZavRiloShapeEraseOptions::ZavRiloShapeEraseOptions(const ZavGeoFactory& factory)
    : maxDeviationAllowed(100 * factory.GetResolution()) {}

void ZavRiloShapeEraseOptions::DumpClosure(ZavHoxOutput& output, bool ofWholeBodies) const {
  // Indexed by closureMode itself, so the order has to follow the numbers of the enumerators. The
  // range check below keeps a value outside them from reading past the table and prints an empty
  // text instead.
  static constexpr const char* Modes[] = {"0 : No closure", "1 : Try closure, if failed suppress the faces from shell",
                                          "2 : Only closure"};
  const auto flag = [](bool on) { return on ? "TRUE\n" : "FALSE\n"; };
  const bool isKnown = closureMode >= NoClosure && closureMode <= OnlyClosure;
  output << "  _ClosureMode = " << (isKnown ? Modes[closureMode] : "") << "\n";
  output << "  _AllowDimensionChange = " << flag(allowDimensionChange);
  output << (ofWholeBodies ? "  _AllowPartialErase              = " : "  _AllowPartialErase        = ")
         << flag(allowPartialErase);
  if (straightRemoval) output << "  _StraightRemoval    = TRUE\n";
  if (keepBoundaries)
    output << (ofWholeBodies ? "  _KeepBoundaries                = TRUE\n" : "  _KeepBoundaries              = TRUE\n");
}

void ZavRiloShapeEraseOptions::DumpRegularization(ZavHoxOutput& output) const {
  output << "  _AllowLocalRegularization  = " << allowLocalRegularization
         << (allowLocalRegularization ? " : with Regularization\n" : " : no Regularization\n");
  output << "  _MaxDeviationAllowed        = " << maxDeviationAllowed << " mm\n";
}

void ZavRiloShapeEraseOptions::DumpOutcome(bool closureSuccess, bool dimensionChanged,
                                           const ZavListPtrZavFace& notErased, ZavHoxOutput& output) const {
  output << "  _ClosureSuccess = " << (closureSuccess ? "TRUE\n" : "FALSE\n");
  output << "  _DimensionChanged = " << (dimensionChanged ? "TRUE\n" : "FALSE\n");
  if (allowPartialErase) ZavfynUtilDebug::DumpList(notErased, "_NotErasedFaceList", output);
  output << "# -----------------------------\n";
}

void ZavRiloShapeEraseInputs::ExchangeFaces(ZavOperatorRecord& record, bool amongObjects) {
  amongObjects ? record.RecordedObjects(faces, "NbFacesToErase") : record.Objects(faces);
}

// As a number the mode is exchanged directly. As a flag it can only become TryClosure or
// NoClosure, so OnlyClosure never comes out of that form; if both forms are asked for, the flag
// has the last word.
void ZavRiloShapeEraseInputs::ExchangeClosure(ZavOperatorRecord& record, bool isFlag, bool isNumber) {
  record.Flag(allowDimensionChange, "AllowDimensionChange");
  if (isNumber) record.Short(closureMode, "ClosureMode");
  if (!isFlag) return;
  bool closes = true;
  record.Flag(closes, "ClosureMode");
  closureMode = closes ? TryClosure : NoClosure;
}

void ZavRiloShapeEraseInputs::ExchangeOptions(ZavOperatorRecord& record, short ahead) {
  // ahead lowers every threshold below by the same amount: with ahead = 2, AllowPartialErase is
  // asked for from version 7 on instead of 9, and the manifolds from 11 instead of 13.
  const auto since = [&](int version) { return record.Since(static_cast<short>(version - ahead)); };
  if (since(9)) record.Flag(allowPartialErase, "AllowPartialErase");
  if (since(10)) record.Short(allowLocalRegularization, "AllowLocalRegularization");
  if (since(10)) record.Length(maxDeviationAllowed, "MaxDeviationAllowed");
  if (since(11)) record.Flag(straightRemoval, "StraightRemoval");
  if (since(12)) record.Flag(keepBoundaries, "_KeepBoundaries");
  if (since(13)) record.Objects(manifolds);
}
