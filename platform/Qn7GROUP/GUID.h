#pragma once
#include <array>
#include <compare>
#include <cstdint>

// Identifies an interface, whatever library implements it.
struct GUID {
  std::uint32_t Data1 = 0;
  std::uint16_t Data2 = 0, Data3 = 0;
  std::array<std::uint8_t, 8> Data4{};

  auto operator<=>(const GUID&) const = default;
};
