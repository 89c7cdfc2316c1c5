/*
 * Turns JSON text into a ZavVugAny in one pass: the parser calls Builder as it reads, and Builder
 * keeps a stack of the lists and maps still open. Put hands each finished value to the innermost
 * of them, or makes it the result when none is open, and Close passes on a finished container the
 * same way. ParseString hands the result over only after the whole text was read.
 */
#include "ZavVugJson.h"

#include <nlohmann/json.hpp>

namespace {

constexpr std::size_t DeepestNesting = 500;

// Builds the values while the text is read. Returning false ends the reading.
class Builder : public nlohmann::json_sax<nlohmann::json> {
 public:
  ZavVugAny result;

  bool null() override { return Put(ZavVugAny()); }
  bool boolean(bool value) override { return Put(ZavVugAny(value)); }
  bool number_integer(number_integer_t value) override {
    // 3000000000 narrows to -1294967296, which differs, so it goes in as a 64-bit integer.
    const auto narrow = static_cast<std::int32_t>(value);
    return Put(narrow == value ? ZavVugAny(narrow) : ZavVugAny(std::int64_t{value}));
  }
  // The parser reports integers without a minus sign here, so small positive ones reach
  // number_integer by this way.
  bool number_unsigned(number_unsigned_t value) override {
    if (value > static_cast<number_unsigned_t>(INT64_MAX)) return Put(ZavVugAny(static_cast<double>(value)));
    return number_integer(static_cast<number_integer_t>(value));
  }
  bool number_float(number_float_t value, const string_t&) override { return Put(ZavVugAny(value)); }
  bool string(string_t& value) override { return Put(ZavVugAny(ZavUnicodeString(std::move(value)))); }
  bool binary(binary_t&) override { return false; }
  bool start_object(std::size_t) override { return Open(ZavVugKind::Map); }
  bool key(string_t& name) override {
    // Each level has a key of its own, so a nested map leaves the one its parent waits with alone.
    _Open.back().key = std::move(name);
    return true;
  }
  bool end_object() override { return Close(); }
  bool start_array(std::size_t) override { return Open(ZavVugKind::List); }
  bool end_array() override { return Close(); }
  bool parse_error(std::size_t, const std::string&, const nlohmann::detail::exception&) override { return false; }

 private:
  struct Level {
    ZavVugAny value;
    std::string key;
  };
  bool Open(ZavVugKind kind) {
    if (_Open.size() == DeepestNesting) return false;
    _Open.push_back({ZavVugAny::BuildDefaultValue(kind), {}});
    return true;
  }
  bool Close() {
    ZavVugAny value = std::move(_Open.back().value);
    // The level must go before Put runs, or Put would take the emptied level for the parent.
    _Open.pop_back();
    return Put(std::move(value));
  }
  bool Put(ZavVugAny value) {
    if (_Open.empty()) {
      result = std::move(value);
      return true;
    }
    Level& level = _Open.back();
    if (level.value.GetKind() == ZavVugKind::List) return SUCCEEDED(level.value.Append(std::move(value)));
    return SUCCEEDED(level.value.MapSetValue(ZavVugKeyString::put(level.key), std::move(value)));
  }

  std::vector<Level> _Open;
};

}  // namespace

HRESULT ZavVugJson::ParseString(const ZavVugUTF8String& text, ZavVugAny& value) const {
  Builder builder;
  if (!nlohmann::json::sax_parse(text.GetText(), &builder)) return E_FAIL;
  value = std::move(builder.result);
  return S_OK;
}
