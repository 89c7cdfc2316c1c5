#include "Base64.h"

#include <cstdint>

namespace {
constexpr std::string_view Alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
}

std::string EncodeBase64(const void* bytes, std::size_t length) {
  const auto* byte = static_cast<const unsigned char*>(bytes);
  std::string text;
  text.reserve((length + 2) / 3 * 4);
  for (std::size_t i = 0; i < length; i += 3) {
    const std::size_t left = length - i;
    const std::uint32_t group = byte[i] << 16 | (left > 1 ? byte[i + 1] << 8 : 0) | (left > 2 ? byte[i + 2] : 0);
    text += Alphabet[group >> 18];
    text += Alphabet[group >> 12 & 63];
    text += left > 1 ? Alphabet[group >> 6 & 63] : '=';
    text += left > 2 ? Alphabet[group & 63] : '=';
  }
  return text;
}

std::string DecodeBase64(std::string_view text) {
  std::string bytes;
  std::uint32_t bits = 0;
  int pending = 0;  // bits not yet written
  for (const char character : text) {
    const auto place = Alphabet.find(character);
    if (place == std::string_view::npos) break;
    bits = bits << 6 | static_cast<std::uint32_t>(place);
    pending += 6;
    if (pending < 8) continue;
    pending -= 8;
    bytes += static_cast<char>(bits >> pending);
  }
  return bytes;
}
