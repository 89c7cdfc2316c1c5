/*
 * Wraps the text of a map key in a type of its own, which plain strings become only through put.
 */
#pragma once
#include <string>

// Name of a member of a map.
class ZavVugKeyString {
 public:
  static ZavVugKeyString put(std::string text) { return ZavVugKeyString(std::move(text)); }
  const std::string& GetText() const { return _Text; }
  bool operator==(const ZavVugKeyString&) const = default;

 private:
  explicit ZavVugKeyString(std::string text) : _Text(std::move(text)) {}
  std::string _Text;
};
