#include "ZavJexJsonObject.h"

#include <cstring>

#include "Base64.h"
#include "ZavJexBinary.h"
#include "ZavMathAxis.h"
#include "ZavMathLine.h"
#include "ZavMathPlane.h"
#include "ZavMathPoint.h"
#include "ZavMathPoint2D.h"
#include "ZavMathTransformation.h"
#include "ZavMathVector.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavVugTextStream.h"

namespace {

ZavVugAny ToAny(const std::string& text) {
  return ZavVugAny(ZavUnicodeString(text));
}
ZavVugAny ToAny(unsigned char flag) {
  return ZavVugAny(flag != 0);
}
template <class T>
ZavVugAny ToAny(const T& value) {
  return ZavVugAny(value);
}

template <class T>
ZavVugAny ListOf(const std::vector<T>& values) {
  ZavVugAny list = ZavVugAny::BuildDefaultValue(ZavVugKind::List);
  for (const T& value : values) list.Append(ToAny(value));
  return list;
}

std::vector<double> Coordinates(const ZavMathPoint2D& value) {
  return {value.GetX(), value.GetY()};
}
template <class Triple>
std::vector<double> Coordinates(const Triple& value) {
  return {value.GetX(), value.GetY(), value.GetZ()};
}

template <class Point>
ZavJexJsonObject PointList(const char* countKey, const std::vector<Point>& points) {
  ZavJexJsonObject document;
  document.Add(countKey, static_cast<std::int64_t>(points.size()));
  for (std::size_t i = 0; i < points.size(); ++i)
    document.Add(("Point" + std::to_string(i)).c_str(), Coordinates(points[i]));
  return document;
}

// Breaks the line only before what follows an opening bracket, so that empty lists and maps stay on theirs.
void PrettyPrint(ZavVugTextStream& stream, const ZavVugAny& value, int level) {
  const bool isMap = value.GetKind() == ZavVugKind::Map;
  if (value.GetKind() == ZavVugKind::String) {
    ZavUnicodeString text;
    value.TryGetString(text);
    stream << "\"" << text.ToStdString() << "\"";
    return;
  }
  if (value.Size() == 0) {
    stream << value;
    return;
  }
  const std::string indent = "\n" + std::string(2 * level, ' ');
  stream << (isMap ? "{" : "[");
  for (int i = 1; i <= value.Size(); ++i) {
    stream << (i > 1 ? "," : "") << indent << "  ";
    if (isMap) stream << "\"" << value.GetKeys()[i - 1] << "\":";
    PrettyPrint(stream, isMap ? value.MapGetValueAt(i) : *value.Get(i), level + 1);
  }
  stream << indent << (isMap ? "}" : "]");
}

}  // namespace

ZavJexJsonObject::ZavJexJsonObject() : _Value(ZavVugAny::BuildDefaultValue(ZavVugKind::Map)) {}

HRESULT ZavJexJsonObject::Put(const char* key, ZavVugAny value) {
  return key ? _Value.MapSetValue(ZavVugKeyString::put(key), std::move(value)) : E_FAIL;
}

HRESULT ZavJexJsonObject::Add(const char* key, const char* value) {
  return Put(key, ZavVugAny(value));
}
HRESULT ZavJexJsonObject::Add(const char* key, const std::string& value) {
  return Put(key, ToAny(value));
}
HRESULT ZavJexJsonObject::Add(const char* key, const ZavUnicodeString& value) {
  return Put(key, ZavVugAny(value));
}
HRESULT ZavJexJsonObject::Add(const char* key, unsigned char flag) {
  return Put(key, ZavVugAny(int{flag}));
}
HRESULT ZavJexJsonObject::Add(const char* key, int value) {
  return Put(key, ZavVugAny(value));
}
HRESULT ZavJexJsonObject::Add(const char* key, std::int64_t value) {
  return Put(key, ZavVugAny(value));
}
HRESULT ZavJexJsonObject::Add(const char* key, double value) {
  return Put(key, ZavVugAny(value));
}
HRESULT ZavJexJsonObject::Add(const char* key, const ZavJexJsonObject& value) {
  return Put(key, value._Value);
}
HRESULT ZavJexJsonObject::AddNullValue(const char* key) {
  return Put(key, ZavVugAny());
}
HRESULT ZavJexJsonObject::SetIntegerInMap(const char* key, const int& value) {
  return Put(key, ZavVugAny(value));
}
HRESULT ZavJexJsonObject::Remove(const char*) {
  return E_NOTIMPL;
}

HRESULT ZavJexJsonObject::Add(const char* key, const std::vector<unsigned char>& flags) {
  return Put(key, ListOf(flags));
}
HRESULT ZavJexJsonObject::Add(const char* key, const std::vector<int>& values) {
  return Put(key, ListOf(values));
}
HRESULT ZavJexJsonObject::Add(const char* key, const std::vector<std::int64_t>& values) {
  return Put(key, ListOf(values));
}
HRESULT ZavJexJsonObject::Add(const char* key, const std::vector<double>& values) {
  return Put(key, ListOf(values));
}
HRESULT ZavJexJsonObject::Add(const char* key, const std::vector<std::string>& values) {
  return Put(key, ListOf(values));
}
HRESULT ZavJexJsonObject::Add(const char* key, const std::vector<ZavUnicodeString>& values) {
  return Put(key, ListOf(values));
}
HRESULT ZavJexJsonObject::Add(const char* key, const std::vector<ZavJexJsonObject>& values) {
  ZavVugAny list = ZavVugAny::BuildDefaultValue(ZavVugKind::List);
  for (const ZavJexJsonObject& value : values) list.Append(value._Value);
  return Put(key, std::move(list));
}

HRESULT ZavJexJsonObject::Add(const char* key, const ZavMathPoint2D& value) {
  return Add(key, Coordinates(value));
}
HRESULT ZavJexJsonObject::Add(const char* key, const ZavMathPoint& value) {
  return Add(key, Coordinates(value));
}
HRESULT ZavJexJsonObject::Add(const char* key, const ZavMathVector& value) {
  return Add(key, Coordinates(value));
}

HRESULT ZavJexJsonObject::Add(const char* key, const ZavMathAxis& value) {
  ZavJexJsonObject document;
  document.Add("FirstDir", value.GetFirstDirection());
  document.Add("SecondDir", value.GetSecondDirection());
  document.Add("ThirdDir", value.GetThirdDirection());
  document.Add("Origin", value.GetOrigin());
  return Add(key, document);
}

HRESULT ZavJexJsonObject::Add(const char* key, const ZavMathLine& value) {
  ZavJexJsonObject document;
  document.Add("Direction", value.GetDirection());
  document.Add("Origin", value.GetOrigin());
  return Add(key, document);
}

HRESULT ZavJexJsonObject::Add(const char* key, const ZavMathPlane& value) {
  ZavJexJsonObject document;
  document.Add("FirstDir", value.GetFirstDirection());
  document.Add("SecondDir", value.GetSecondDirection());
  document.Add("Origin", value.GetOrigin());
  return Add(key, document);
}

HRESULT ZavJexJsonObject::Add(const char* key, const ZavMathTransformation& value) {
  std::vector<double> coefficients(12);
  const HRESULT result = value.GetCoefficients(12, coefficients.data());
  return FAILED(result) ? result : Add(key, coefficients);
}

HRESULT ZavJexJsonObject::Add(const char* key, const std::vector<ZavMathPoint2D>& values) {
  return Add(key, PointList("Number of 2D Points", values));
}
HRESULT ZavJexJsonObject::Add(const char* key, const std::vector<ZavMathPoint>& values) {
  return Add(key, PointList("Number of Points", values));
}

HRESULT ZavJexJsonObject::Add(const char* key, const ZavSoftwareConfiguration& value) {
  ZavJexJsonObject document;
  document.Add("NbModifs", value.GetModificationNb());
  if (value.GetModificationNb() != 0) {
    const std::string bytes = value.Stream();
    document.AddBinary("Binary", bytes.data(), bytes.size());
  }
  return Add(key, document);
}

HRESULT ZavJexJsonObject::AddBinary(const char* key, const void* bytes, std::int64_t length) {
  ZavJexJsonObject document;
  document.Add("Length", length);
  if (bytes && length > 0)
    document.Add("ValueB64", EncodeBase64(bytes, static_cast<std::size_t>(length)));
  else
    document.AddNullValue("ValueB64");
  return Add(key, document);
}

HRESULT ZavJexJsonObject::Add(const char* key, const ZavJexBinary& value) {
  return AddBinary(key, value.Data(), value.Size());
}

ZavUnicodeString ZavJexJsonObject::Stringify() const {
  return ToString();
}
std::string ZavJexJsonObject::ToString() const {
  return (ZavVugTextStream() << _Value).ToUTF8String();
}

char* ZavJexJsonObject::ToBuffer(std::uint64_t& size) const {
  const std::string text = ToString();
  char* buffer = new char[text.size() + 1];
  std::memcpy(buffer, text.c_str(), text.size() + 1);
  size = text.size();
  return buffer;
}

ZavUnicodeString ZavJexJsonObject::PrettyStringify() const {
  ZavVugTextStream stream;
  PrettyPrint(stream, _Value, 0);
  return stream.ToString();
}
