#pragma once
#include <string_view>

#include "ZavVugAny.h"

// Gathers text. Plain text goes in as it is, values as compact JSON: doubles keep a decimal point or an exponent, so
// that they read back as doubles and with the same bits; those that JSON cannot write (infinite, not a number) become
// null.
class ZavVugTextStream {
 public:
  ZavVugTextStream& operator<<(std::string_view text) {
    _Text += text;
    return *this;
  }
  ZavVugTextStream& operator<<(const ZavVugAny& value);

  ZavUnicodeString ToString() const { return _Text; }
  const std::string& ToUTF8String() const { return _Text; }

 private:
  void WriteString(const std::string& text);
  void WriteDouble(double value);
  std::string _Text;
};
