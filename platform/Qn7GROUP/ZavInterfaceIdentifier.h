#pragma once
#include <array>
#include <bit>
#include <cstdint>
#include <string_view>

#include "GUID.h"

// The identifier of an interface, worked out from its name alone, so that it never changes and nobody has to hand them
// out: a UUID of version 5 (RFC 4122) in the name space for object identifiers.
//
//   inline constexpr GUID IID_ZavIPThing = ZavInterfaceIdentifier("ZavIPThing");
consteval GUID ZavInterfaceIdentifier(std::string_view name) {
  constexpr std::array<std::uint8_t, 16> space{0x6b, 0xa7, 0xb8, 0x12, 0x9d, 0xad, 0x11, 0xd1,
                                               0x80, 0xb4, 0x00, 0xc0, 0x4f, 0xd4, 0x30, 0xc8};
  // One message for SHA-1: name space, name, a one, zeros, and the length in bits; in blocks of 64 bytes.
  std::array<std::uint8_t, 128> message{};
  std::size_t length = 0;
  for (const std::uint8_t byte : space) message[length++] = byte;
  for (const char character : name) message[length++] = static_cast<std::uint8_t>(character);
  message[length] = 0x80;
  const std::size_t end = length + 9 <= 64 ? 64 : 128;
  message[end - 2] = static_cast<std::uint8_t>(length * 8 >> 8);
  message[end - 1] = static_cast<std::uint8_t>(length * 8);

  std::array<std::uint32_t, 5> hash{0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476, 0xc3d2e1f0};
  for (std::size_t block = 0; block < end; block += 64) {
    std::array<std::uint32_t, 80> words{};
    for (std::size_t i = 0; i < 64; ++i) words[i / 4] = words[i / 4] << 8 | message[block + i];
    for (std::size_t i = 16; i < 80; ++i)
      words[i] = std::rotl(words[i - 3] ^ words[i - 8] ^ words[i - 14] ^ words[i - 16], 1);
    auto [a, b, c, d, e] = hash;
    for (std::size_t i = 0; i < 80; ++i) {
      const std::uint32_t mixed = i < 20   ? ((b & c) | (~b & d)) + 0x5a827999
                                  : i < 40 ? (b ^ c ^ d) + 0x6ed9eba1
                                  : i < 60 ? ((b & c) | (b & d) | (c & d)) + 0x8f1bbcdc
                                           : (b ^ c ^ d) + 0xca62c1d6;
      const std::uint32_t next = std::rotl(a, 5) + mixed + e + words[i];
      e = d, d = c, c = std::rotl(b, 30), b = a, a = next;
    }
    hash[0] += a, hash[1] += b, hash[2] += c, hash[3] += d, hash[4] += e;
  }

  GUID identifier;
  identifier.Data1 = hash[0];
  identifier.Data2 = static_cast<std::uint16_t>(hash[1] >> 16);
  identifier.Data3 = static_cast<std::uint16_t>((hash[1] & 0x0fff) | 0x5000);
  for (std::size_t i = 0; i < 8; ++i)
    identifier.Data4[i] = static_cast<std::uint8_t>(hash[2 + i / 4] >> (24 - 8 * (i % 4)));
  identifier.Data4[0] = static_cast<std::uint8_t>((identifier.Data4[0] & 0x3f) | 0x80);
  return identifier;
}
