#include "ZavfynRevolPrismData.h"

#include "ZavError.h"
#include "ZavHoxOutput.h"

void ZavfynRevolPrismData::Write(ZavMathStream& stream) const {
  stream.WriteLong(mode, "RevolPrismMode");
  if (mode == ZavRiloShapeRevolPrismMode_None) return;
  stream.WriteDouble(angle, "Angle");
  stream.Write(axis, "Axis");
  stream.WriteDouble(draftAngle, "DraftAngle");
  stream.WriteBoolean(bothSides, "BothSides");
}

void ZavfynRevolPrismData::Read(ZavMathStream& stream, double scale) {
  std::int32_t read = 0;
  stream.ReadLong(read, "RevolPrismMode");
  if (read < 0 || read > ZavRiloShapeRevolPrismMode_DraftedExtrude) ZAV_THROW(InvalidInputData);
  SetRevolPrismOFF();
  mode = static_cast<ZavRiloShapeRevolPrismMode>(read);
  if (mode == ZavRiloShapeRevolPrismMode_None) return;
  stream.ReadDouble(angle, "Angle");
  ZavMathLine line;
  stream.Read(line, "Axis");
  const ZavMathPoint origin = line.GetOrigin();
  axis = ZavMathLine(ZavMathPoint(origin.GetX() * scale, origin.GetY() * scale, origin.GetZ() * scale), line.GetDirection());
  stream.ReadDouble(draftAngle, "DraftAngle");
  stream.ReadBoolean(bothSides, "BothSides");
}

void ZavfynRevolPrismData::Dump(ZavHoxOutput& output) const {
  if (mode == ZavRiloShapeRevolPrismMode_None) return;
  output << "  RevolPrismMode = " << static_cast<int>(mode) << "\n  Angle = " << angle << "\n";
}
