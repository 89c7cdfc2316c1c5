#include "ZavDefeatureCriteria.h"

#include <cstdio>

#include "ZavHoxOutput.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"
#include "ZavOperatorRecord.h"
#include "ZavTolerance.h"

// The first failure of several steps ends them.
template <class... Steps>
static HRESULT InOrder(const Steps&... steps) {
  HRESULT result = S_OK;
  (void)(SUCCEEDED(result = steps()) && ...);
  return result;
}

static HRESULT ReadFlag(const ZavJexJsonParser& document, const std::string& key, bool& flag) {
  unsigned char value = 0;
  const HRESULT result = document.ReadBoolean(key.c_str(), value);
  if (SUCCEEDED(result)) flag = value != 0;
  return result;
}

static std::string Number(double value) {
  char text[32];
  std::snprintf(text, sizeof text, "%g", value);
  return text;
}

// --- Intervals --------------------------------------------------------------------------------------------------

bool ZavDefeatureInterval::Get(double& least, double& greatest) const {
  if (_On) least = _Least, greatest = _Greatest;
  return _On;
}

bool ZavDefeatureInterval::Holds(double least, double greatest, double tolerance) const {
  const ZavTolerance slack(tolerance);
  return !_On || (!slack.IsGreater(_Least, least) && !slack.IsGreater(greatest, _Greatest));
}

HRESULT ZavDefeatureInterval::AddTo(ZavJexJsonObject& document) const {
  const std::string key = _Key;
  return InOrder([&] { return document.Add(("Has" + key + "Interval").c_str(), static_cast<unsigned char>(_On)); },
                 [&] { return document.Add((key + "Interval1").c_str(), _Least); },
                 [&] { return document.Add((key + "Interval2").c_str(), _Greatest); });
}

HRESULT ZavDefeatureInterval::ReadFrom(const ZavJexJsonParser& document, bool whole) {
  const std::string key = _Key;
  const HRESULT result = ReadFlag(document, "Has" + key + "Interval", _On);
  if (FAILED(result) || !(whole || _On)) return result;
  return InOrder([&] { return document.ReadDouble((key + "Interval1").c_str(), _Least); },
                 [&] { return document.ReadDouble((key + "Interval2").c_str(), _Greatest); });
}

void ZavDefeatureInterval::Exchange(ZavOperatorRecord& record) {
  if (!record.Since(_Since)) return;
  record.Flag(_On, "");
  for (double* bound : {&_Least, &_Greatest})
    if (_On) IsLength() ? record.Length(*bound, "") : record.Double(*bound, "");
}

std::string ZavDefeatureInterval::ToString() const {
  if (!_On) return {};
  return Number(_Least) + _Unit + " <= " + _Value + " <= " + Number(_Greatest) + _Unit;
}

void ZavDefeatureInterval::Dump(ZavHoxOutput& output) const {
  if (_On)
    output << "  SET " << _Script << "_INTERVAL  " << _Least << (IsLength() || _Unit == std::string("rad") ? "  " : " ")
           << _Greatest << "\n";
}

// --- Walls ------------------------------------------------------------------------------------------------------

void ZavDefeatureWallCriterion::Set(const double* maxThickness) {
  _On = true;
  _HasMax = maxThickness != nullptr;
  _MaxThickness = maxThickness ? *maxThickness : 0;
}

bool ZavDefeatureWallCriterion::Get(bool& hasMax, double& maxThickness) const {
  if (_On) hasMax = _HasMax, maxThickness = _HasMax ? _MaxThickness : 0;
  return _On;
}

HRESULT ZavDefeatureWallCriterion::AddTo(ZavJexJsonObject& document) const {
  return InOrder([&] { return document.Add(_Names.key, static_cast<unsigned char>(_On)); },
                 [&] { return document.Add("HasMaxWallThickness", static_cast<unsigned char>(_HasMax)); },
                 [&] { return document.Add("MaxWallThickness", _MaxThickness); });
}

HRESULT ZavDefeatureWallCriterion::ReadFrom(const ZavJexJsonParser& document, bool) {
  return InOrder([&] { return ReadFlag(document, _Names.key, _On); },
                 [&] { return ReadFlag(document, "HasMaxWallThickness", _HasMax); },
                 [&] { return document.ReadDouble("MaxWallThickness", _MaxThickness); });
}

void ZavDefeatureWallCriterion::Exchange(ZavOperatorRecord& record) {
  if (!record.Since(_Names.since)) return;
  record.Flag(_On, "");
  if (_On) record.Flag(_HasMax, "");
  if (_On && _HasMax) record.Length(_MaxThickness, "");
}

std::string ZavDefeatureWallCriterion::ToString() const {
  if (!_On) return {};
  return std::string(_Names.key) + "(MaxThickness=" + (_HasMax ? Number(_MaxThickness) + "mm" : "AUTO") + ")";
}

void ZavDefeatureWallCriterion::Dump(ZavHoxOutput& output) const {
  if (!_On) return;
  output << "  SET " << _Names.script;
  if (_HasMax && _Names.thicknessScript) output << "\n  SET " << _Names.thicknessScript;
  if (_HasMax) output << "  " << _MaxThickness;
  output << "\n";
}

// --- Pulling directions -----------------------------------------------------------------------------------------

void ZavDefeaturePullingCriterion::Set(const ZavMathDirection& direction, double tolerance) {
  _On = true, _Direction = direction, _Tolerance = tolerance;
}

bool ZavDefeaturePullingCriterion::Get(ZavMathDirection& direction, double& tolerance) const {
  if (_On) direction = _Direction, tolerance = _Tolerance;
  return _On;
}

HRESULT ZavDefeaturePullingCriterion::AddTo(ZavJexJsonObject& document) const {
  const std::vector<double> direction{_Direction.GetX(), _Direction.GetY(), _Direction.GetZ()};
  return InOrder([&] { return document.Add("HasPullingDirectionInterval", static_cast<unsigned char>(_On)); },
                 [&] { return document.Add("RefDirection", direction); },
                 [&] { return document.Add("AngleTol", _Tolerance); });
}

HRESULT ZavDefeaturePullingCriterion::ReadFrom(const ZavJexJsonParser& document, bool) {
  std::vector<double> direction;
  const HRESULT result = InOrder([&] { return ReadFlag(document, "HasPullingDirectionInterval", _On); },
                                 [&] { return document.ReadDoubles("RefDirection", direction); },
                                 [&] { return direction.size() == 3 ? S_OK : E_FAIL; },
                                 [&] { return document.ReadDouble("AngleTol", _Tolerance); });
  if (direction.size() == 3) _Direction = ZavMathDirection(direction[0], direction[1], direction[2]);
  return result;
}

void ZavDefeaturePullingCriterion::Exchange(ZavOperatorRecord& record) {
  record.Flag(_On, "");
  if (!_On) return;
  record.Any(_Direction);
  record.Double(_Tolerance, "");
}

std::string ZavDefeaturePullingCriterion::ToString() const {
  if (!_On) return {};
  return "Reference Direction (" + Number(_Direction.GetX()) + ", " + Number(_Direction.GetY()) + ", " +
         Number(_Direction.GetZ()) + ") with AngleTol " + Number(_Tolerance) + "degree";
}

void ZavDefeaturePullingCriterion::Dump(ZavHoxOutput& output) const {
  if (!_On) return;
  output << "  SET PULLING_DIRECTION_DIR  " << _Direction.GetX() << " " << _Direction.GetY() << " " << _Direction.GetZ()
         << "\n  SET PULLING_DIRECTION_TOL  " << _Tolerance << "\n";
}

// --- Blind or through -------------------------------------------------------------------------------------------

bool ZavDefeatureExtensionCriterion::Get(int& type) const {
  if (_Type != Any) type = _Type;
  return _Type != Any;
}

HRESULT ZavDefeatureExtensionCriterion::AddTo(ZavJexJsonObject& document) const {
  return InOrder([&] { return document.Add("HasExtensionType", static_cast<unsigned char>(_Type != Any)); },
                 [&] { return document.Add("ExtensionType", _Type); });
}

HRESULT ZavDefeatureExtensionCriterion::ReadFrom(const ZavJexJsonParser& document, bool) {
  bool on = false;
  const HRESULT result = ReadFlag(document, "HasExtensionType", on);
  if (FAILED(result) || !on) return result;
  return document.ReadInt("ExtensionType", _Type);
}

void ZavDefeatureExtensionCriterion::Exchange(ZavOperatorRecord& record) {
  bool on = _Type != Any;
  record.Flag(on, "");
  if (on) record.Short(_Type, "");
}

std::string ZavDefeatureExtensionCriterion::ToString() const {
  if (_Type == Any) return {};
  return std::string(_Type == Blind ? "blind" : _Type == Through ? "through" : "") + " slots only";
}

void ZavDefeatureExtensionCriterion::Dump(ZavHoxOutput& output) const {
  if (_Type != Any) output << "  SET SLOT_EXTENSION_TYPE  " << _Type << "\n";
}
