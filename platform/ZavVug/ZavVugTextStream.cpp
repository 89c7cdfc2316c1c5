/*
 * Writes a ZavVugAny as compact JSON by its kind, calling itself for the members of lists and
 * maps. Strings, keys and doubles go through helpers that append to the same text.
 */
#include "ZavVugTextStream.h"

#include <charconv>
#include <cmath>
#include <nlohmann/json.hpp>

ZavVugTextStream& ZavVugTextStream::operator<<(const ZavVugAny& value) {
  switch (value.GetKind()) {
    case ZavVugKind::Null:
      return *this << "null";
    case ZavVugKind::Int:
    case ZavVugKind::Int64: {
      std::int64_t number = 0;
      value.TryGetInt64(number);
      return *this << std::to_string(number);
    }
    case ZavVugKind::Double: {
      double number = 0;
      value.TryGetDouble(number);
      WriteDouble(number);
      return *this;
    }
    case ZavVugKind::Boolean: {
      bool flag = false;
      value.TryGetBoolean(flag);
      return *this << (flag ? "true" : "false");
    }
    case ZavVugKind::String: {
      ZavUnicodeString text;
      value.TryGetString(text);
      WriteString(text.ToStdString());
      return *this;
    }
    case ZavVugKind::List:
      *this << "[";
      for (int i = 1; i <= value.Size(); ++i) *this << (i > 1 ? "," : "") << *value.Get(i);
      return *this << "]";
    case ZavVugKind::Map:
      *this << "{";
      for (int i = 1; i <= value.Size(); ++i) {
        *this << (i > 1 ? "," : "");
        // Keys count from 0 and values from 1, so this relies on both coming in the same order.
        WriteString(value.GetKeys()[i - 1]);
        *this << ":" << value.MapGetValueAt(i);
      }
      return *this << "}";
  }
  return *this;
}

// The dump adds quotes and escapes; false leaves letters beyond ASCII as they are.
void ZavVugTextStream::WriteString(const std::string& text) {
  // Bytes that are no UTF-8 would make the whole document unreadable: they become the replacement character.
  _Text += nlohmann::json(text).dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

void ZavVugTextStream::WriteDouble(double value) {
  if (!std::isfinite(value)) {
    _Text += "null";
    return;
  }
  const double size = std::abs(value);
  // Zero is named apart because it lies below 1e-5. The bounds keep fixed notation short enough
  // for the buffer, which 1e300 written out would overrun.
  const bool plain = size == 0 || (size >= 1e-5 && size < 1e15);
  char digits[64];
  const auto end = std::to_chars(digits, digits + sizeof digits, value,
                                 plain ? std::chars_format::fixed : std::chars_format::scientific)
                       .ptr;
  const std::string_view written(digits, end - digits);
  _Text += written;
  // 3.0 comes out as 3 and gets its .0 here; 1e+15 has an exponent and stays.
  if (written.find_first_of(".e") == std::string_view::npos) _Text += ".0";
}
