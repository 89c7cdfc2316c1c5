#pragma once
#include <cstdint>

#include "ZavString.h"

// Text of any language, held as UTF-8: ConvertToChar gives all its bytes, GetLengthInChar counts characters.
class ZavUnicodeString : public ZavText<ZavUnicodeString> {
 public:
  ZavUnicodeString() = default;
  ZavUnicodeString(const char* text) : ZavText(text ? text : "") {}
  ZavUnicodeString(std::string text) : ZavText(std::move(text)) {}
  explicit ZavUnicodeString(const ZavString& text) : ZavText(text.ToStdString()) {}

  int GetLengthInChar() const;

  static ZavUnicodeString FromNumber(std::int64_t value) { return std::to_string(value); }
  static ZavUnicodeString FromNumber(int value) { return std::to_string(value); }
  static ZavUnicodeString FromNumber(unsigned value) { return std::to_string(value); }
  static ZavUnicodeString FromNumber(double value);  // six significant digits, as "%g"
};

template <>
struct std::hash<ZavUnicodeString> {
  std::size_t operator()(const ZavUnicodeString& text) const { return std::hash<std::string>()(text.ToStdString()); }
};
