#pragma once
#include "SharedPtr.h"
#include "ZavJexJsonObject.h"

// Reads a JSON document. A reader answers S_OK, or a failure code when the member is missing or is something else; a
// single output then stays as it was. Lists are appended to their output, and on a failure keep what was read before
// it.
//
//   ZavJexJsonParser document;
//   double radius = 0;
//   if (SUCCEEDED(document.Parse(text)) && SUCCEEDED(document.ReadDouble("radius", radius))) ...
class ZavJexJsonParser : public ZavHoxVirtual {
 public:
  ZavJexJsonParser() = default;  // without members

  // Refuses what is no JSON and keeps the members read before. Any JSON value will do; only an object has members.
  HRESULT Parse(const char* text);
  HRESULT Parse(const std::string& text) { return Parse(text.c_str()); }
  HRESULT Parse(const ZavUnicodeString& text) { return Parse(text.ConvertToChar()); }

  bool Empty() const { return _Value.Size() == 0; }
  bool Exist(const char* key) const { return Find(key) != nullptr; }
  bool IsNullValue(const char* key) const;
  HRESULT Fill(ZavJexJsonObject& object) const;  // adds all members to the object
  HRESULT Delete(const char* key);               // E_NOTIMPL: a document that was read stays as it is

  HRESULT ReadBoolean(const char* key, unsigned char& flag) const;  // of a number
  HRESULT ReadInt(const char* key, int& value) const;
  HRESULT ReadInt64(const char* key, std::int64_t& value) const;
  HRESULT ReadDouble(const char* key, double& value) const;
  HRESULT ReadString(const char* key, ZavUnicodeString& value) const;
  HRESULT ReadString(const char* key, std::string& value) const;
  HRESULT ReadObject(const char* key, ZavJexJsonParser& value) const;

  HRESULT ReadBooleans(const char* key, std::vector<unsigned char>& flags) const;  // of true and false
  HRESULT ReadIntegers(const char* key, std::vector<int>& values) const;
  HRESULT ReadIntegers64(const char* key, std::vector<std::int64_t>& values) const;
  HRESULT ReadDoubles(const char* key, std::vector<double>& values) const;
  HRESULT ReadStrings(const char* key, std::vector<ZavUnicodeString>& values) const;
  HRESULT ReadStrings(const char* key, std::vector<std::string>& values) const;
  HRESULT ReadObjects(const char* key, std::vector<ZavJexJsonParser>& values) const;

  HRESULT Read2DPoint(const char* key, ZavMathPoint2D& value) const;
  HRESULT ReadPoint(const char* key, ZavMathPoint& value) const;
  HRESULT ReadVector(const char* key, ZavMathVector& value) const;
  HRESULT ReadAxis(const char* key, ZavMathAxis& value) const;
  HRESULT ReadLine(const char* key, ZavMathLine& value) const;
  HRESULT ReadPlane(const char* key, ZavMathPlane& value) const;
  HRESULT ReadTransfo(const char* key, ZavMathTransformation& value) const;
  HRESULT Read2DPoints(const char* key, std::vector<ZavMathPoint2D>& values) const;
  HRESULT ReadPoints(const char* key, std::vector<ZavMathPoint>& values) const;
  HRESULT ReadBinary(const char* key, ZavJexBinary& value) const;
  HRESULT ReadConfig(const char* key, SharedPtr<ZavSoftwareConfiguration>& value) const;

 protected:
  HRESULT Parse(ZavVugAny value);  // refuses what is no map

 private:
  const ZavVugAny* Find(const char* key) const;  // null when absent
  template <class T, class Convert>
  HRESULT ReadList(const char* key, std::vector<T>& values, Convert convert) const;
  template <class Value>
  HRESULT ReadCoordinates(const char* key, Value& value) const;
  template <class Point>
  HRESULT ReadPointList(const char* key, const char* countKey, std::vector<Point>& values) const;
  HRESULT InternalReadBinary(const char* key, std::string& bytes, std::int64_t& length) const;

  ZavVugAny _Value;
};
