#pragma once
#include <cstddef>
#include <memory>
#include <string>

// A block of bytes with its length. Copies share the bytes, which never change.
class ZavJexBinary {
 public:
  ZavJexBinary() = default;
  ZavJexBinary(const void* bytes, std::size_t length)  // copies them
      : _Bytes(std::make_shared<std::string>(static_cast<const char*>(bytes), bytes ? length : 0)) {}

  const char* Data() const { return Size() ? _Bytes->data() : nullptr; }
  std::size_t Size() const { return _Bytes ? _Bytes->size() : 0; }

 private:
  std::shared_ptr<const std::string> _Bytes;
};
