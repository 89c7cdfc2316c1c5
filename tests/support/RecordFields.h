#pragma once
#include <cstdint>
#include <cstring>
#include <string>

#include "ZavMathStream.h"

// What an operator has written about itself, as one text: kind and name of each field, those of further headers in
// brackets. ZavMathStream.cpp has the kinds; the model and the bodies that stand before are left out.
//
//   FieldsOf(*op)  ->  "s:iVersion l:NbFacesToTransform u: D:FaceTransformation ..."
inline std::string FieldsOf(const std::string& bytes, std::size_t from, std::size_t to) {
  std::string fields;
  while (from < to) {
    const char kind = bytes[from];
    const std::size_t length = static_cast<unsigned char>(bytes[from + 1]);
    const std::string name = bytes.substr(from + 2, length);
    from += 2 + length;
    std::uint64_t count = 0;
    if (kind == 'h') from += sizeof(std::int32_t);
    std::memcpy(&count, bytes.data() + from, sizeof count);
    from += sizeof count;
    fields += (fields.empty() ? "" : " ") + std::string(1, kind) + ":" + name;
    if (kind == 'h') fields += "(" + FieldsOf(bytes, from, from + count) + ")";
    if (std::strchr("htr", kind)) from += count;
    if (std::strchr("ID", kind)) from += 8 * count;
  }
  return fields;
}

template <class Operator>
std::string FieldsOf(Operator& op) {
  ZavMathStream record;
  op.WriteInput(record);
  constexpr std::size_t Head = 5 + sizeof(std::uint64_t);  // magic word and checksum
  const std::string all = FieldsOf(record.GetBytes(), Head, record.GetBytes().size());
  const std::size_t own = all.rfind(" h:(") + 4;
  return all.substr(own, all.size() - own - 1);
}
