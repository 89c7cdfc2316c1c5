/*
 * Carries the settings of a revolution or prism through a record, into a text output and along
 * with a transformation. The record gets references and may change them, so one sequence of calls
 * serves both for storing and for restoring. The order of the calls in Exchange therefore has to
 * stay as it is.
 */
#include "ZavfynRevolPrismData.h"

#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavMathTransformation.h"

// A flag goes ahead and tells whether a value follows. If it comes back false, the value is
// emptied; if it comes back true for an empty one, a default value is made for the field to fill.
template <class Value, class Field>
static void ExchangeOptional(ZavOperatorRecord& record, std::optional<Value>& value, const char* key, Field field) {
  bool follows = value.has_value();
  record.Flag(follows, key);
  if (!follows) return value.reset();
  field(value ? *value : value.emplace());
}

void ZavfynRevolPrismData::ExchangeMode(ZavOperatorRecord& record) {
  int number = mode;
  record.Long(number, "RevolPrismMode");
  // Checked before the cast: 0 to 3 pass, while -1 or 4 throws and leaves the mode as it was.
  if (number < 0 || number > ZavRiloShapeRevolPrismMode_DraftedExtrude) ZAV_THROW(InvalidInputData);
  mode = static_cast<ZavRiloShapeRevolPrismMode>(number);
}

void ZavfynRevolPrismData::Exchange(ZavOperatorRecord& record) {
  ExchangeMode(record);
  // With mode None the record ends here, and the other members keep what they held.
  if (!IsOn()) return;
  record.Double(angle, "Angle");
  ExchangeOptional(record, axis, "Axis", [&](ZavMathAxis& value) { record.Axis(value, "Axis"); });
  record.Double(draftAngle, "DraftAngle");
  record.Flag(draftOutwards, "DraftOutwards");
  record.Flag(draftFromEnd, "DraftFromEnd");
  ExchangeOptional(record, draftDirection, "DraftDirection",
                   [&](ZavMathDirection& value) { record.Any(value, "DraftDirection"); });
  ExchangeOptional(record, bothSides, "BothSides", [&](ZavMathPlane& value) { record.Plane(value, "BothSides"); });
  record.Flag(keepInitialFaces, "KeepInitialFaces");
  record.Flag(requireVolumicResult, "RequireVolumicResult");
  record.Flag(keepDanglingFaces, "KeepDanglingFaces");
}

void ZavfynRevolPrismData::Dump(ZavHoxOutput& output) const {
  if (!IsOn()) return;
  output << "  RevolPrismMode = " << static_cast<int>(mode) << "\n  Angle = " << angle << "\n";
  if (mode == ZavRiloShapeRevolPrismMode_DraftedExtrude) output << "  DraftAngle = " << draftAngle << "\n";
  if (bothSides) output << "  BothSides = TRUE\n";
  if (keepInitialFaces) output << "  KeepInitialFaces = TRUE\n";
  if (requireVolumicResult) output << "  RequireVolumicResult = TRUE\n";
  if (keepDanglingFaces) output << "  KeepDanglingFaces = TRUE\n";
}

ZavfynRevolPrismData ZavfynRevolPrismData::MovedBy(const ZavMathTransformation& way) const {
  ZavfynRevolPrismData moved = *this;
  if (axis) {
    moved.axis = way * *axis;
    // A mirror image turns the other way, so 0.5 becomes -0.5. Without an axis of its own the
    // angle stays.
    if (way.IsMirroring()) moved.angle = -angle;
  }
  if (bothSides) moved.bothSides = way * *bothSides;
  if (draftDirection) moved.draftDirection = way * *draftDirection;
  return moved;
}
