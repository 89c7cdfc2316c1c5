/*
 * Sends fields through calls that write them or read them back, depending on whether a factory was
 * given. Lengths and positions are multiplied by the scale on reading only. Version sets the
 * number that Since and Before compare with, so it has to come before fields that depend on them.
 */
#include "ZavOperatorRecord.h"

#include "ZavHoxXJWScaleManager.h"
#include "ZavMathAxis.h"
#include "ZavMathPlane.h"

using Record = ZavOperatorRecord;

short Record::Version(short newest, const char* key) {
  _Version = newest;
  if (!IsReading()) return _Stream.WriteShort(newest, key), newest;
  // Stays -1 when the record has no such field, so even Since(0) is false then.
  _Version = -1;
  _Stream.ReadShort(_Version, key);
  if (newest > 0 && _Version > newest) ZAV_THROW(InvalidInternalData);  // 0: for who looks himself
  return _Version;
}

int Record::Count(int count, const char* key) {
  if (IsReading()) return _Stream.ReadCount(key);
  _Stream.WriteLong(count, key);
  return count;
}

void Record::Short(int& value, const char* key) {
  // Values have to fit a short: 40000 would go out as -25536.
  short narrow = static_cast<short>(value);
  Short(narrow, key);
  if (IsReading()) value = narrow;
}

void Record::Short(short& value, const char* key) {
  IsReading() ? void(_Stream.ReadShort(value, key)) : _Stream.WriteShort(value, key);
}

void Record::Long(int& value, const char* key) {
  IsReading() ? void(_Stream.ReadLong(value, key)) : _Stream.WriteLong(value, key);
}

void Record::Flag(bool& value, const char* key) {
  IsReading() ? void(_Stream.ReadBoolean(value, key)) : _Stream.WriteBoolean(value, key);
}

void Record::Double(double& value, const char* key) {
  IsReading() ? void(_Stream.ReadDouble(value, key)) : _Stream.WriteDouble(value, key);
}

void Record::Length(double& value, const char* key) {
  if (!IsReading()) return _Stream.WriteDouble(value, key);
  // Scaled only when the field was found: at scale 1000 a stored 2 becomes 2000, while a missing
  // field leaves the caller's 5 at 5.
  if (_Stream.ReadDouble(value, key)) value *= _Scale;
}

ZavMathPoint Record::Scaled(const ZavMathPoint& point) const {
  return {point.GetX() * _Scale, point.GetY() * _Scale, point.GetZ() * _Scale};
}

void Record::Plane(ZavMathPlane& plane, const char* key) {
  if (!IsReading()) return _Stream.Write(plane, key);
  // Only the origin follows the scale, since a direction has no length to convert.
  if (_Stream.Read(plane, key)) plane.SetOrigin(Scaled(plane.GetOrigin()));
}

void Record::Point(ZavMathPoint& point, const char* key) {
  if (!IsReading()) return _Stream.Write(point, key);
  if (_Stream.Read(point, key)) point = Scaled(point);
}

void Record::Axis(ZavMathAxis& axis, const char* key) {
  if (!IsReading()) return _Stream.Write(axis, key);
  if (_Stream.Read(axis, key)) axis.SetOrigin(Scaled(axis.GetOrigin()));
}

void Record::Move(ZavMathTransformation& move, const char* key) {
  if (!IsReading()) return _Stream.Write(move, key);
  if (_Stream.Read(move, key)) ZavXScale(move, _Scale);
}
