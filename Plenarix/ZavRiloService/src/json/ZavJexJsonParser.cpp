#include "ZavJexJsonParser.h"

#include <functional>
#include <type_traits>

#include "Base64.h"
#include "HoxTkCompatCtx.h"
#include "ZavJexBinary.h"
#include "ZavMathAxis.h"
#include "ZavMathLine.h"
#include "ZavMathPlane.h"
#include "ZavMathPoint.h"
#include "ZavMathPoint2D.h"
#include "ZavMathTransformation.h"
#include "ZavMathVector.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavVugJson.h"

HRESULT ZavJexJsonParser::Parse(const char* text) {
  return ZavVugJson().ParseString(text, _Value);
}

HRESULT ZavJexJsonParser::Parse(ZavVugAny value) {
  if (value.GetKind() != ZavVugKind::Map) return E_FAIL;
  _Value = std::move(value);
  return S_OK;
}

const ZavVugAny* ZavJexJsonParser::Find(const char* key) const {
  return key ? _Value.MapGetValue(ZavVugKeyString::put(key)) : nullptr;
}

bool ZavJexJsonParser::IsNullValue(const char* key) const {
  const ZavVugAny* value = Find(key);
  return value && value->IsNull();
}

HRESULT ZavJexJsonParser::Fill(ZavJexJsonObject& object) const {
  if (_Value.Size() > 0 && _Value.GetKind() != ZavVugKind::Map) return E_FAIL;  // entries without a key to go under
  for (int i = 1; i <= _Value.Size(); ++i) object.Put(_Value.GetKeys()[i - 1].c_str(), _Value.MapGetValueAt(i));
  return S_OK;
}

HRESULT ZavJexJsonParser::Delete(const char*) {
  return E_NOTIMPL;
}

HRESULT ZavJexJsonParser::ReadBoolean(const char* key, unsigned char& flag) const {
  int value;
  const HRESULT result = ReadInt(key, value);
  if (SUCCEEDED(result)) flag = static_cast<unsigned char>(value);
  return result;
}

HRESULT ZavJexJsonParser::ReadInt(const char* key, int& value) const {
  const ZavVugAny* found = Find(key);
  return found ? found->TryGetInt(value) : E_FAIL;
}

HRESULT ZavJexJsonParser::ReadInt64(const char* key, std::int64_t& value) const {
  const ZavVugAny* found = Find(key);
  if (!found) return E_FAIL;
  if (found->TryGetInt64(value) == S_OK) return S_OK;
  ZavVugAny coerced = *found;
  const HRESULT result = coerced.CoerceToInt64();
  return FAILED(result) ? result : coerced.TryGetInt64(value);
}

HRESULT ZavJexJsonParser::ReadDouble(const char* key, double& value) const {
  const ZavVugAny* found = Find(key);
  return found ? found->TryGetDouble(value) : E_FAIL;
}

HRESULT ZavJexJsonParser::ReadString(const char* key, ZavUnicodeString& value) const {
  const ZavVugAny* found = Find(key);
  return found ? found->TryGetString(value) : E_FAIL;
}

HRESULT ZavJexJsonParser::ReadString(const char* key, std::string& value) const {
  ZavUnicodeString text;
  const HRESULT result = ReadString(key, text);
  if (SUCCEEDED(result)) value = text.ToStdString();
  return result;
}

HRESULT ZavJexJsonParser::ReadObject(const char* key, ZavJexJsonParser& value) const {
  const ZavVugAny* found = Find(key);
  return found ? value.Parse(ZavVugAny(*found)) : E_FAIL;  // a copy, as `value` may be this reader
}

template <class T, class Convert>
HRESULT ZavJexJsonParser::ReadList(const char* key, std::vector<T>& values, Convert convert) const {
  const ZavVugAny* list = Find(key);
  if (!list || list->GetKind() != ZavVugKind::List) return E_FAIL;
  for (int i = 1; i <= list->Size(); ++i) {
    T value{};
    const HRESULT result = convert(*list->Get(i), value);
    if (FAILED(result)) return result;
    values.push_back(std::move(value));
  }
  return S_OK;
}

HRESULT ZavJexJsonParser::ReadBooleans(const char* key, std::vector<unsigned char>& flags) const {
  return ReadList(key, flags, [](const ZavVugAny& any, unsigned char& flag) {
    bool value = false;
    const HRESULT result = any.TryGetBoolean(value);
    flag = value;
    return result;
  });
}

HRESULT ZavJexJsonParser::ReadIntegers(const char* key, std::vector<int>& values) const {
  return ReadList(key, values, std::mem_fn(&ZavVugAny::TryGetInt));
}

HRESULT ZavJexJsonParser::ReadIntegers64(const char* key, std::vector<std::int64_t>& values) const {
  return ReadList(key, values, std::mem_fn(&ZavVugAny::TryGetInt64));
}

HRESULT ZavJexJsonParser::ReadDoubles(const char* key, std::vector<double>& values) const {
  return ReadList(key, values, std::mem_fn(&ZavVugAny::TryGetDouble));
}

HRESULT ZavJexJsonParser::ReadStrings(const char* key, std::vector<ZavUnicodeString>& values) const {
  return ReadList(key, values, std::mem_fn(&ZavVugAny::TryGetString));
}

HRESULT ZavJexJsonParser::ReadStrings(const char* key, std::vector<std::string>& values) const {
  return ReadList(key, values, [](const ZavVugAny& any, std::string& value) {
    ZavUnicodeString text;
    const HRESULT result = any.TryGetString(text);
    value = text.ToStdString();
    return result;
  });
}

HRESULT ZavJexJsonParser::ReadObjects(const char* key, std::vector<ZavJexJsonParser>& values) const {
  return ReadList(key, values, [](const ZavVugAny& any, ZavJexJsonParser& value) { return value.Parse(any); });
}

namespace {
void SetCoordinates(ZavMathPoint2D& value, const std::vector<double>& xy) {
  value.SetCoord(xy[0], xy[1]);
}
template <class Triple>
void SetCoordinates(Triple& value, const std::vector<double>& xyz) {
  value.SetCoord(xyz[0], xyz[1], xyz[2]);
}
}  // namespace

template <class Value>
HRESULT ZavJexJsonParser::ReadCoordinates(const char* key, Value& value) const {
  constexpr std::size_t Dimension = std::is_same_v<Value, ZavMathPoint2D> ? 2 : 3;
  std::vector<double> coordinates;
  if (FAILED(ReadDoubles(key, coordinates)) || coordinates.size() != Dimension) return E_FAIL;
  SetCoordinates(value, coordinates);
  return S_OK;
}

HRESULT ZavJexJsonParser::Read2DPoint(const char* key, ZavMathPoint2D& value) const {
  return ReadCoordinates(key, value);
}
HRESULT ZavJexJsonParser::ReadPoint(const char* key, ZavMathPoint& value) const {
  return ReadCoordinates(key, value);
}
HRESULT ZavJexJsonParser::ReadVector(const char* key, ZavMathVector& value) const {
  return ReadCoordinates(key, value);
}

HRESULT ZavJexJsonParser::ReadTransfo(const char* key, ZavMathTransformation& value) const {
  std::vector<double> coefficients;
  if (FAILED(ReadDoubles(key, coefficients)) || coefficients.size() != 12) return E_FAIL;
  return value.SetCoefficients(12, coefficients.data());
}

HRESULT ZavJexJsonParser::ReadAxis(const char* key, ZavMathAxis& value) const {
  ZavJexJsonParser document;
  ZavMathVector first, second, third;
  ZavMathPoint origin;
  if (FAILED(ReadObject(key, document)) || FAILED(document.ReadVector("FirstDir", first)) ||
      FAILED(document.ReadVector("SecondDir", second)) || FAILED(document.ReadVector("ThirdDir", third)) ||
      FAILED(document.ReadPoint("Origin", origin)))
    return E_FAIL;
  return value.Set(origin, first, second, third);
}

HRESULT ZavJexJsonParser::ReadLine(const char* key, ZavMathLine& value) const {
  ZavJexJsonParser document;
  ZavMathVector direction;
  ZavMathPoint origin;
  if (FAILED(ReadObject(key, document)) || FAILED(document.ReadVector("Direction", direction)) ||
      FAILED(document.ReadPoint("Origin", origin)))
    return E_FAIL;
  return value.Set(origin, direction);
}

HRESULT ZavJexJsonParser::ReadPlane(const char* key, ZavMathPlane& value) const {
  ZavJexJsonParser document;
  ZavMathVector first, second;
  ZavMathPoint origin;
  if (FAILED(ReadObject(key, document)) || FAILED(document.ReadVector("FirstDir", first)) ||
      FAILED(document.ReadVector("SecondDir", second)) || FAILED(document.ReadPoint("Origin", origin)))
    return E_FAIL;
  return value.Set(origin, first, second);
}

template <class Point>
HRESULT ZavJexJsonParser::ReadPointList(const char* key, const char* countKey, std::vector<Point>& values) const {
  ZavJexJsonParser document;
  std::int64_t count = 0;
  if (FAILED(ReadObject(key, document)) || FAILED(document.ReadInt64(countKey, count))) return E_FAIL;
  for (std::int64_t i = 0; i < count; ++i) {
    Point point;
    if (FAILED(document.ReadCoordinates(("Point" + std::to_string(i)).c_str(), point))) return E_FAIL;
    values.push_back(point);
  }
  return S_OK;
}

HRESULT ZavJexJsonParser::Read2DPoints(const char* key, std::vector<ZavMathPoint2D>& values) const {
  return ReadPointList(key, "Number of 2D Points", values);
}
HRESULT ZavJexJsonParser::ReadPoints(const char* key, std::vector<ZavMathPoint>& values) const {
  return ReadPointList(key, "Number of Points", values);
}

// Gives the decoded bytes and the length that the document states for them; judging both is up to the caller.
HRESULT ZavJexJsonParser::InternalReadBinary(const char* key, std::string& bytes, std::int64_t& length) const {
  ZavJexJsonParser document;
  std::string text;
  if (FAILED(ReadObject(key, document)) || FAILED(document.ReadInt64("Length", length))) return E_FAIL;
  if (length == 0 && document.IsNullValue("ValueB64")) return S_OK;
  if (length <= 0 || FAILED(document.ReadString("ValueB64", text)) || text.empty()) return E_FAIL;
  bytes = DecodeBase64(text);
  return S_OK;
}

HRESULT ZavJexJsonParser::ReadBinary(const char* key, ZavJexBinary& value) const {
  std::string bytes;
  std::int64_t length = 0;
  const HRESULT result = InternalReadBinary(key, bytes, length);
  if (FAILED(result)) return result;
  if (static_cast<std::int64_t>(bytes.size()) != length) return E_FAIL;  // cut off, or forged
  value = ZavJexBinary(bytes.data(), bytes.size());
  return S_OK;
}

HRESULT ZavJexJsonParser::ReadConfig(const char* key, SharedPtr<ZavSoftwareConfiguration>& value) const {
  ZavJexJsonParser document;
  int modifications = 0;
  if (FAILED(ReadObject(key, document)) || FAILED(document.ReadInt("NbModifs", modifications))) return E_FAIL;
  if (modifications == 0) {
    value = SharedPtr<ZavSoftwareConfiguration>::Take(new ZavSoftwareConfiguration);
    return S_OK;
  }
  std::string bytes;
  std::int64_t length = 0;
  if (FAILED(document.InternalReadBinary("Binary", bytes, length)) || bytes.empty()) return E_FAIL;
  HoxTkCompatCtx guard;  // bytes that are no configuration
  return guard.Run([&] {
    value = SharedPtr<ZavSoftwareConfiguration>::Take(new ZavSoftwareConfiguration(bytes.data(), bytes.size()));
  })
             ? S_OK
             : E_FAIL;
}
