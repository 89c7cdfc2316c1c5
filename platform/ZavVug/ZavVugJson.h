#pragma once
#include <cstddef>

#include "ZavVugAny.h"

// Text as the parser takes it; a length of -1 takes everything up to the terminating zero.
class ZavVugUTF8String {
 public:
  ZavVugUTF8String(const char* text, std::ptrdiff_t length = -1)
      : _Text(!text        ? std::string()
              : length < 0 ? std::string(text)
                           : std::string(text, length)) {}
  const std::string& GetText() const { return _Text; }

 private:
  std::string _Text;
};

// Reads JSON text. Integers come as 32-bit ones where they fit, else as 64-bit ones; numbers with a decimal point or an
// exponent, and integers beyond 64 bits, as doubles. A repeated key keeps its last value.
class ZavVugJson {
 public:
  // E_FAIL, and the value as it was, for text that is no JSON or nests deeper than 500 levels.
  HRESULT ParseString(const ZavVugUTF8String& text, ZavVugAny& value) const;
};
