/*
 * Writes, reads and dumps how the gap behind moved faces is filled. The mode goes first in the
 * stream; when it means off, nothing follows, and Read stops at the same point. Read must
 * therefore take the fields in the order in which Write puts them. It also scales what has a
 * position, while angles and flags stay as they were written.
 */
#include "ZavfynRevolPrismData.h"

#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavMathTransformation.h"

namespace {

template <class Value>
void WriteOptional(ZavMathStream& stream, const std::optional<Value>& value, const char* key) {
  // The flag is written even without a value, as ReadOptional looks for it first under the same
  // key.
  stream.WriteBoolean(value.has_value(), key);
  if (value) stream.Write(*value, key);
}

template <class Value>
std::optional<Value> ReadOptional(ZavMathStream& stream, const char* key) {
  bool follows = false;
  Value value;
  // A flag that cannot be read, a false one and a value that cannot be read all give no value.
  return stream.ReadBoolean(follows, key) && follows && stream.Read(value, key) ? std::optional(value) : std::nullopt;
}

ZavMathPoint Scaled(const ZavMathPoint& point, double scale) {
  return ZavMathPoint(point.GetX() * scale, point.GetY() * scale, point.GetZ() * scale);
}

}  // namespace

void ZavfynRevolPrismData::Write(ZavMathStream& stream) const {
  stream.WriteLong(mode, "RevolPrismMode");
  if (!IsOn()) return;
  stream.WriteDouble(angle, "Angle");
  WriteOptional(stream, axis, "Axis");
  stream.WriteDouble(draftAngle, "DraftAngle");
  stream.WriteBoolean(draftOutwards, "DraftOutwards");
  stream.WriteBoolean(draftFromEnd, "DraftFromEnd");
  stream.WriteBoolean(draftDirection.has_value(), "DraftDirection");
  if (draftDirection) stream.Write(static_cast<const ZavMathVector&>(*draftDirection), "DraftDirection");
  WriteOptional(stream, bothSides, "BothSides");
  stream.WriteBoolean(keepInitialFaces, "KeepInitialFaces");
  stream.WriteBoolean(requireVolumicResult, "RequireVolumicResult");
  stream.WriteBoolean(keepDanglingFaces, "KeepDanglingFaces");
}

void ZavfynRevolPrismData::ReadMode(ZavMathStream& stream) {
  std::int32_t read = 0;
  stream.ReadLong(read, "RevolPrismMode");
  // Checked before the reset and the cast: 4 or -1 throws and leaves the old settings in place.
  if (read < 0 || read > ZavRiloShapeRevolPrismMode_DraftedExtrude) ZAV_THROW(InvalidInputData);
  // The reset clears the mode too, so the new one is set after it; fields that are not read then
  // keep their defaults.
  SetRevolPrismOFF();
  mode = static_cast<ZavRiloShapeRevolPrismMode>(read);
}

void ZavfynRevolPrismData::Read(ZavMathStream& stream, double scale) {
  ReadMode(stream);
  if (!IsOn()) return;
  stream.ReadDouble(angle, "Angle");
  axis = ReadOptional<ZavMathAxis>(stream, "Axis");
  // Only the origin is scaled: with a scale of 10, (1, 2, 3) becomes (10, 20, 30), and the
  // direction has no length to change.
  if (axis) axis->SetOrigin(Scaled(axis->GetOrigin(), scale));
  stream.ReadDouble(draftAngle, "DraftAngle");
  stream.ReadBoolean(draftOutwards, "DraftOutwards");
  stream.ReadBoolean(draftFromEnd, "DraftFromEnd");
  draftDirection = ReadOptional<ZavMathDirection>(stream, "DraftDirection");
  bothSides = ReadOptional<ZavMathPlane>(stream, "BothSides");
  if (bothSides) *bothSides = ZavMathTransformation(ZavMathPoint(), scale) * *bothSides;
  stream.ReadBoolean(keepInitialFaces, "KeepInitialFaces");
  stream.ReadBoolean(requireVolumicResult, "RequireVolumicResult");
  stream.ReadBoolean(keepDanglingFaces, "KeepDanglingFaces");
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
