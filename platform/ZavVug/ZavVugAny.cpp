/*
 * Implements a value whose kind is the alternative held by its variant. Each access first asks for
 * the alternative it needs and reports failure by E_FAIL, null or an empty result when another one
 * is held. Maps keep keys and values in two parallel vectors, in order of insertion, and gain a
 * search index once they grow long. Number reads build on the 64-bit read, which takes in both
 * integer kinds.
 */
#include "ZavVugAny.h"

#include <algorithm>
#include <cmath>

#include "ZavError.h"

namespace {
constexpr std::size_t LongMap = 16;
}

// Both searches answer with the number of keys when the key is absent, which is also the place a
// new key will get.
std::size_t ZavVugAny::Map::Find(const std::string& key) const {
  if (places.empty()) return std::find(keys.begin(), keys.end(), key) - keys.begin();
  const auto found = places.find(key);
  return found == places.end() ? keys.size() : found->second;
}

// The exact type of each literal matters, because it selects the alternative and with it the kind
// that is reported afterwards.
ZavVugAny ZavVugAny::BuildDefaultValue(ZavVugKind kind) {
  ZavVugAny any;
  switch (kind) {
    case ZavVugKind::Null:
      break;
    case ZavVugKind::Int:
      any._Value = std::int32_t{0};
      break;
    case ZavVugKind::Int64:
      any._Value = std::int64_t{0};
      break;
    case ZavVugKind::Double:
      any._Value = 0.0;
      break;
    case ZavVugKind::Boolean:
      any._Value = false;
      break;
    case ZavVugKind::String:
      any._Value = ZavUnicodeString();
      break;
    case ZavVugKind::List:
      any._Value = List();
      break;
    case ZavVugKind::Map:
      any._Value = Map();
      break;
  }
  return any;
}

int ZavVugAny::Size() const {
  if (const List* list = std::get_if<List>(&_Value)) return static_cast<int>(list->size());
  if (const Map* map = std::get_if<Map>(&_Value)) return static_cast<int>(map->keys.size());
  return 0;
}

HRESULT ZavVugAny::Append(ZavVugAny value) {
  List* list = std::get_if<List>(&_Value);
  if (!list) return E_FAIL;
  list->push_back(std::move(value));
  return S_OK;
}

const ZavVugAny* ZavVugAny::Get(int i) const {
  const List* list = std::get_if<List>(&_Value);
  // Numbers start at 1, so entry 1 is element 0 of the vector. The pointer refers into the list
  // and can be invalidated by a later append.
  return list && i >= 1 && i <= Size() ? &(*list)[i - 1] : nullptr;
}

HRESULT ZavVugAny::MapSetValue(const ZavVugKeyString& key, ZavVugAny value) {
  Map* map = std::get_if<Map>(&_Value);
  if (!map) return E_FAIL;
  const std::size_t place = map->Find(key.GetText());
  if (place < map->keys.size()) {
    // A replaced value keeps the place of its key, so the order of the walk and the index stay
    // valid.
    map->values[place] = std::move(value);
    return S_OK;
  }
  map->keys.push_back(key.GetText());
  map->values.push_back(std::move(value));
  // An index that exists must learn each new key, or the search would miss it. Up to 16 keys are
  // searched one by one; the 17th builds the index for all, and the 18th is then added with place
  // 17.
  if (!map->places.empty()) {
    map->places.emplace(key.GetText(), place);
  } else if (map->keys.size() > LongMap) {
    for (std::size_t i = 0; i < map->keys.size(); ++i) map->places.emplace(map->keys[i], i);
  }
  return S_OK;
}

const ZavVugAny* ZavVugAny::MapGetValue(const ZavVugKeyString& key) const {
  const Map* map = std::get_if<Map>(&_Value);
  if (!map) return nullptr;
  const std::size_t place = map->Find(key.GetText());
  return place < map->keys.size() ? &map->values[place] : nullptr;
}

const std::vector<std::string>& ZavVugAny::GetKeys() const {
  // One shared empty vector outlives the call, so a reference can be returned for other kinds as
  // well.
  static const std::vector<std::string> none;
  const Map* map = std::get_if<Map>(&_Value);
  return map ? map->keys : none;
}

const ZavVugAny& ZavVugAny::MapGetValueAt(int i) const {
  const Map* map = std::get_if<Map>(&_Value);
  // A reference cannot express absence, so a wrong number or kind is a fatal error here instead of
  // a null result.
  if (!map || i < 1 || i > Size()) ZavFatalErrorSimple("1 <= i && i <= Size()", __FILE__, __LINE__);
  return map->values[i - 1];
}

HRESULT ZavVugAny::TryGetInt(std::int32_t& value) const {
  std::int64_t wide;
  // Narrowing and comparing finds values that do not fit: 5000000000 would come back as 705032704
  // and is refused. The output is written after this check, so it is unchanged on failure.
  if (FAILED(TryGetInt64(wide)) || wide != static_cast<std::int32_t>(wide)) return E_FAIL;
  value = static_cast<std::int32_t>(wide);
  return S_OK;
}

HRESULT ZavVugAny::TryGetInt64(std::int64_t& value) const {
  if (const auto* number = std::get_if<std::int32_t>(&_Value))
    value = *number;
  else if (const auto* wide = std::get_if<std::int64_t>(&_Value))
    value = *wide;
  else
    return E_FAIL;
  return S_OK;
}

HRESULT ZavVugAny::TryGetDouble(double& value) const {
  std::int64_t whole;
  if (const auto* number = std::get_if<double>(&_Value))
    value = *number;
  else if (SUCCEEDED(TryGetInt64(whole)))
    value = static_cast<double>(whole);
  else
    return E_FAIL;
  return S_OK;
}

HRESULT ZavVugAny::TryGetBoolean(bool& value) const {
  const bool* flag = std::get_if<bool>(&_Value);
  if (!flag) return E_FAIL;
  value = *flag;
  return S_OK;
}

HRESULT ZavVugAny::TryGetString(ZavUnicodeString& value) const {
  const auto* text = std::get_if<ZavUnicodeString>(&_Value);
  if (!text) return E_FAIL;
  value = *text;
  return S_OK;
}

HRESULT ZavVugAny::CoerceToInt64() {
  std::int64_t whole;
  if (const auto* number = std::get_if<double>(&_Value)) {
    // 3.0 passes and 3.5 fails. NaN fails the first test because it differs from itself; infinity
    // passes that one and is stopped by the bound, which also keeps the cast below within range.
    if (*number != std::trunc(*number) || std::abs(*number) >= 0x1p63) return E_FAIL;
    whole = static_cast<std::int64_t>(*number);
  } else if (FAILED(TryGetInt64(whole))) {
    return E_FAIL;
  }
  // Reached after every check has passed, so a failed call leaves value and kind as they were.
  _Value = whole;
  return S_OK;
}
