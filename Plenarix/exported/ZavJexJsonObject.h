#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "HRESULT.h"
#include "ZavHoxVirtual.h"
#include "ZavUnicodeString.h"
#include "ZavVugAny.h"

class ZavJexBinary;
class ZavMathAxis;
class ZavMathLine;
class ZavMathPlane;
class ZavMathPoint;
class ZavMathPoint2D;
class ZavMathTransformation;
class ZavMathVector;
class ZavSoftwareConfiguration;

// A JSON document in the making. Every Add stores its value under the key, in place of what was there, and answers
// E_FAIL for a null key; a value that cannot be written leaves the document as it was. ZavJexJsonParser reads all of
// them back.
//
//   ZavJexJsonObject document, axis;
//   document.Add("radius", 5.0);
//   document.Add("axis", axis);
//   std::string text = document.ToString();  // {"radius":5.0,"axis":{...}}
class ZavJexJsonObject : public ZavHoxVirtual {
 public:
  ZavJexJsonObject();  // without members

  HRESULT Add(const char* key, const char* value);
  HRESULT Add(const char* key, const std::string& value);
  HRESULT Add(const char* key, const ZavUnicodeString& value);
  HRESULT Add(const char* key, unsigned char flag);  // stored as the number 0 or 1
  HRESULT Add(const char* key, int value);
  HRESULT Add(const char* key, std::int64_t value);
  HRESULT Add(const char* key, double value);
  HRESULT Add(const char* key, const ZavJexJsonObject& value);

  HRESULT Add(const char* key, const std::vector<unsigned char>& flags);  // stored as true and false
  HRESULT Add(const char* key, const std::vector<int>& values);
  HRESULT Add(const char* key, const std::vector<std::int64_t>& values);
  HRESULT Add(const char* key, const std::vector<double>& values);
  HRESULT Add(const char* key, const std::vector<std::string>& values);
  HRESULT Add(const char* key, const std::vector<ZavUnicodeString>& values);
  HRESULT Add(const char* key, const std::vector<ZavJexJsonObject>& values);

  HRESULT Add(const char* key, const ZavMathPoint2D& value);
  HRESULT Add(const char* key, const ZavMathPoint& value);
  HRESULT Add(const char* key, const ZavMathVector& value);
  HRESULT Add(const char* key, const ZavMathAxis& value);
  HRESULT Add(const char* key, const ZavMathLine& value);
  HRESULT Add(const char* key, const ZavMathPlane& value);
  HRESULT Add(const char* key, const ZavMathTransformation& value);
  HRESULT Add(const char* key, const std::vector<ZavMathPoint2D>& values);
  HRESULT Add(const char* key, const std::vector<ZavMathPoint>& values);
  HRESULT Add(const char* key, const ZavSoftwareConfiguration& value);
  HRESULT Add(const char* key, const ZavJexBinary& value);  // as Base64

  HRESULT AddNullValue(const char* key);
  HRESULT SetIntegerInMap(const char* key, const int& value);
  HRESULT Remove(const char* key);  // E_NOTIMPL: members stay once they are in

  ZavUnicodeString Stringify() const;  // compact
  std::string ToString() const;        // the same as UTF-8
  // The same in an array that the caller deletes, with a terminating zero that `size` does not count.
  char* ToBuffer(std::uint64_t& size) const;
  // Indented by two spaces a level, for people: texts are not escaped.
  ZavUnicodeString PrettyStringify() const;

 protected:
  explicit ZavJexJsonObject(const ZavVugAny& value) : _Value(value) {}
  const ZavVugAny& GetJsonObject() const { return _Value; }

 private:
  friend class ZavJexJsonParser;
  HRESULT Put(const char* key, ZavVugAny value);
  HRESULT AddBinary(const char* key, const void* bytes, std::int64_t length);
  ZavVugAny _Value;
};
