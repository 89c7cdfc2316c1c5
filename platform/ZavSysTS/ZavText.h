#pragma once
#include <compare>
#include <functional>
#include <ostream>
#include <string>
#include <string_view>

// What both kinds of text share. C strings and standard strings convert to either; a null C string is the empty text.
template <class Text>
class ZavText {
 public:
  const char* ConvertToChar() const { return _Characters.c_str(); }
  const std::string& ToStdString() const { return _Characters; }
  bool IsEmpty() const { return _Characters.empty(); }

  Text& Append(const Text& other) {
    _Characters += other._Characters;
    return static_cast<Text&>(*this);
  }
  Text& operator+=(const Text& other) { return Append(other); }

  friend Text operator+(Text left, const Text& right) { return left.Append(right); }
  friend bool operator==(const Text& left, const Text& right) { return left._Characters == right._Characters; }
  friend std::strong_ordering operator<=>(const Text& left, const Text& right) {
    return left._Characters <=> right._Characters;
  }
  friend std::ostream& operator<<(std::ostream& stream, const Text& text) { return stream << text._Characters; }

 protected:
  ZavText() = default;
  explicit ZavText(std::string characters) : _Characters(std::move(characters)) {}
  std::string _Characters;
};
