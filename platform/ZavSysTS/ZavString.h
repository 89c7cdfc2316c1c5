#pragma once
#include "ZavText.h"

// Text of plain 8-bit characters: identifiers of operators, names of libraries.
class ZavString : public ZavText<ZavString> {
 public:
  ZavString() = default;
  ZavString(const char* text) : ZavText(text ? text : "") {}
  ZavString(std::string text) : ZavText(std::move(text)) {}

  int GetLength() const { return static_cast<int>(_Characters.size()); }
};

template <>
struct std::hash<ZavString> {
  std::size_t operator()(const ZavString& text) const { return std::hash<std::string>()(text.ToStdString()); }
};
