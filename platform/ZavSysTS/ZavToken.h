#pragma once
#include <algorithm>
#include <string>
#include <string_view>

// Cuts a text at separators. Runs of separators count as one, so that an empty token means the end.
class ZavToken {
 public:
  explicit ZavToken(std::string text) : _Text(std::move(text)) {}

  std::string GetNextToken(std::string_view separators) {
    const auto first = _Text.find_first_not_of(separators, _Next);
    if (first == std::string::npos) {
      _Next = _Text.size();
      return {};
    }
    const auto last = std::min(_Text.find_first_of(separators, first), _Text.size());
    _Next = last;
    return _Text.substr(first, last - first);
  }

 private:
  std::string _Text;
  std::size_t _Next = 0;
};
