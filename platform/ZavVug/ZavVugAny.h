#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <variant>
#include <vector>

#include "HRESULT.h"
#include "ZavUnicodeString.h"
#include "ZavVugKeyString.h"

enum class ZavVugKind { Null, Int, Int64, Double, Boolean, String, List, Map };

// A value of any kind that JSON knows, with lists (numbered from 1) and maps (walked in the order of insertion) of
// further values. Copies are deep.
//
//   ZavVugAny size = ZavVugAny::BuildDefaultValue(ZavVugKind::List);
//   size.Append(ZavVugAny(3.5));
//   ZavVugAny document = ZavVugAny::BuildDefaultValue(ZavVugKind::Map);
//   document.MapSetValue(ZavVugKeyString::put("size"), std::move(size));
class ZavVugAny {
 public:
  ZavVugAny() = default;  // null
  explicit ZavVugAny(std::int32_t value) : _Value(value) {}
  explicit ZavVugAny(std::int64_t value) : _Value(value) {}
  explicit ZavVugAny(double value) : _Value(value) {}
  explicit ZavVugAny(bool value) : _Value(value) {}
  explicit ZavVugAny(ZavUnicodeString value) : _Value(std::move(value)) {}
  explicit ZavVugAny(const char* value) : _Value(ZavUnicodeString(value)) {}
  static ZavVugAny BuildDefaultValue(ZavVugKind kind);  // zero, false or empty

  ZavVugKind GetKind() const { return static_cast<ZavVugKind>(_Value.index()); }
  bool IsNull() const { return GetKind() == ZavVugKind::Null; }
  int Size() const;  // entries of a list or map; 0 of every other kind

  HRESULT Append(ZavVugAny value);    // E_FAIL unless this is a list
  const ZavVugAny* Get(int i) const;  // null when this is no list or has no such entry

  HRESULT MapSetValue(const ZavVugKeyString& key, ZavVugAny value);  // replaces; E_FAIL unless this is a map
  const ZavVugAny* MapGetValue(const ZavVugKeyString& key) const;    // null when absent
  const std::vector<std::string>& GetKeys() const;                   // none unless this is a map
  const ZavVugAny& MapGetValueAt(int i) const;                       // of the i-th key

  // S_OK, or E_FAIL and the output as it was. A number also answers as a kind that holds every value of its own; a
  // 64-bit integer answers as a 32-bit one where it fits.
  HRESULT TryGetInt(std::int32_t& value) const;
  HRESULT TryGetInt64(std::int64_t& value) const;
  HRESULT TryGetDouble(double& value) const;
  HRESULT TryGetBoolean(bool& value) const;
  HRESULT TryGetString(ZavUnicodeString& value) const;

  // Turns a whole number into a 64-bit integer, also one that was written with a decimal point.
  HRESULT CoerceToInt64();

  bool operator==(const ZavVugAny&) const = default;

 private:
  using List = std::vector<ZavVugAny>;
  struct Map {
    std::vector<std::string> keys;
    std::vector<ZavVugAny> values;
    std::map<std::string, std::size_t> places;       // only of maps too long for a plain search
    std::size_t Find(const std::string& key) const;  // number of values when absent
    bool operator==(const Map&) const = default;
  };
  std::variant<std::monostate, std::int32_t, std::int64_t, double, bool, ZavUnicodeString, List, Map> _Value;
};
