#include "ZavUnicodeString.h"

#include <algorithm>
#include <cstdio>

int ZavUnicodeString::GetLengthInChar() const {
  // Every byte but the followers of a longer character begins one.
  return static_cast<int>(
      std::count_if(_Characters.begin(), _Characters.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

ZavUnicodeString ZavUnicodeString::FromNumber(double value) {
  char text[32];
  std::snprintf(text, sizeof text, "%g", value);
  return text;
}
