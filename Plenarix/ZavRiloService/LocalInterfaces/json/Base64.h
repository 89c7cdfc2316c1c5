#pragma once
#include <cstddef>
#include <string>
#include <string_view>

// Bytes as text of the standard alphabet, filled up with "=".
std::string EncodeBase64(const void* bytes, std::size_t length);

// Reads up to the first character that is none of the alphabet; what follows is ignored.
std::string DecodeBase64(std::string_view text);
