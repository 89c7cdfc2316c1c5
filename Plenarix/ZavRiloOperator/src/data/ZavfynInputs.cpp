#include "ZavfynInputs.h"

#include <string>

#include "ZavMathPlane.h"

using Record = ZavfynInputRecord;

short Record::Version(short newest, const char* key) {
  if (!IsReading()) return _Stream.WriteShort(newest, key), newest;
  short version = -1;
  _Stream.ReadShort(version, key);
  return version;
}

int Record::Count(int count, const char* key) {
  if (IsReading()) return _Stream.ReadCount(key);
  _Stream.WriteLong(count, key);
  return count;
}

void Record::Short(int& value, const char* key) {
  short narrow = static_cast<short>(value);
  if (!IsReading()) return _Stream.WriteShort(narrow, key);
  if (_Stream.ReadShort(narrow, key)) value = narrow;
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
  Double(value, key);
  if (IsReading()) value *= _Scale;
}

void Record::Plane(ZavMathPlane& plane, const char* key) {
  Any(plane, key);
  if (!IsReading()) return;
  const ZavMathPoint& at = plane.GetOrigin();
  plane.SetOrigin({at.GetX() * _Scale, at.GetY() * _Scale, at.GetZ() * _Scale});
}

void ZavDumpBanner(ZavHoxOutput& output, int ruleLength, const char* title) {
  const std::string rule = "# " + std::string(ruleLength, '-') + "\n";
  output << rule << title << "\n" << rule;
}

void ZavDumpInputs(ZavHoxOutput& output, const ZavfynContext& context, int ruleLength, const char* title) {
  ZavDumpBanner(output, ruleLength, title);
  for (int i = 0; i < context.GetNbChains(); ++i) context.GetAdmin(i)->DumpChain(output);
  output << "\n";
}
