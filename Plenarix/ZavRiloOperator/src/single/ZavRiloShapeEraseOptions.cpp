#include "ZavRiloShapeEraseOptions.h"

#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavMathStream.h"
#include "ZavfynUtilDebug.h"

ZavRiloShapeEraseOptions::ZavRiloShapeEraseOptions(const ZavGeoFactory& factory)
    : maxDeviationAllowed(100 * factory.GetResolution()) {}

void ZavRiloShapeEraseOptions::Dump(ZavHoxOutput& output) const {
  static constexpr const char* Modes[] = {"0 : No closure", "1 : Try closure, if failed suppress the faces from shell",
                                          "2 : Only closure"};
  const auto flag = [](bool on) { return on ? "TRUE\n" : "FALSE\n"; };
  const bool isKnown = closureMode >= NoClosure && closureMode <= OnlyClosure;
  output << "  _ClosureMode = " << (isKnown ? Modes[closureMode] : "") << "\n";
  output << "  _AllowDimensionChange = " << flag(allowDimensionChange);
  output << "  _AllowPartialErase        = " << flag(allowPartialErase);
  if (straightRemoval) output << "  _StraightRemoval    = TRUE\n";
  if (keepBoundaries) output << "  _KeepBoundaries              = TRUE\n";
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

ZavListPtrZavFace ZavRiloShapeEraseOptions::ReadFaces(ZavMathStream& stream, const ZavTopOperator::Recorded& inputs,
                                                      short version) {
  ZavListPtrZavFace faces;
  if (version >= 8) {
    stream.ReadObjects(*inputs.factory, faces);
  } else {
    const int count = stream.ReadCount("NbFacesToErase");
    if (count >= inputs.inputs.Size()) ZAV_THROW(InvalidInputData);
    for (int i = 2; i <= count + 1; ++i) faces.Append(ZavCast<ZavFace>(inputs.inputs[i]));
  }
  faces.RemoveNulls();
  return faces;
}

void ZavRiloShapeEraseOptions::WriteFirstPart(ZavMathStream& stream) const {
  stream.WriteBoolean(allowDimensionChange, "AllowDimensionChange");
  stream.WriteShort(closureMode, "ClosureMode");
}

void ZavRiloShapeEraseOptions::ReadFirstPart(ZavMathStream& stream, bool isFlag, bool isNumber) {
  stream.ReadBoolean(allowDimensionChange, "AllowDimensionChange");
  if (isNumber) stream.ReadShort(closureMode, "ClosureMode");
  if (!isFlag) return;
  bool closes = true;
  stream.ReadBoolean(closes, "ClosureMode");
  closureMode = closes ? TryClosure : NoClosure;
}

void ZavRiloShapeEraseOptions::WriteLastPart(ZavMathStream& stream) const {
  stream.WriteBoolean(allowPartialErase, "AllowPartialErase");
  stream.WriteShort(allowLocalRegularization, "AllowLocalRegularization");
  stream.WriteDouble(maxDeviationAllowed, "MaxDeviationAllowed");
  stream.WriteBoolean(straightRemoval, "StraightRemoval");
  stream.WriteBoolean(keepBoundaries, "_KeepBoundaries");
  stream.WriteObjects(manifolds);
}

void ZavRiloShapeEraseOptions::ReadLastPart(ZavMathStream& stream, const ZavGeoFactory& factory, short version,
                                            double scale) {
  if (version >= 9) stream.ReadBoolean(allowPartialErase, "AllowPartialErase");
  if (version >= 10) {
    stream.ReadShort(allowLocalRegularization, "AllowLocalRegularization");
    stream.ReadDouble(maxDeviationAllowed, "MaxDeviationAllowed");
    maxDeviationAllowed *= scale;
  }
  if (version >= 11) stream.ReadBoolean(straightRemoval, "StraightRemoval");
  if (version >= 12) stream.ReadBoolean(keepBoundaries, "_KeepBoundaries");
  if (version >= 13) stream.ReadObjects(factory, manifolds);
  manifolds.RemoveNulls();
}
