#pragma once
#include <unordered_map>
#include <utility>
#include <vector>

// One value for each key object; owns neither. Walked in the order of insertion.
//
//   ZavHoxHashTableWithAssoc<ZavFace, ZavBody*> bodyOf;
//   bodyOf.Insert(face, body);
//   ZavBody* body = bodyOf.Locate(face);  // null when the face is no key
//   for (const auto& [face, body] : bodyOf) ...
template <class Key, class Value>
class ZavHoxHashTableWithAssoc {
 public:
  int Insert(Key* key, Value value) {  // 0 accepted, 1 refused: the key is there already
    if (!_Index.try_emplace(key, _Entries.size()).second) return 1;
    _Entries.emplace_back(key, std::move(value));
    return 0;
  }
  Value& operator[](Key* key) {  // made when missing
    Insert(key, Value());
    return _Entries[_Index.at(key)].second;
  }
  // The value, or that of a missing key: null, 0, an empty list.
  Value Locate(const Key* key) const {
    const Value* found = Find(key);
    return found ? *found : Value();
  }
  const Value* Find(const Key* key) const {
    const auto found = _Index.find(key);
    return found == _Index.end() ? nullptr : &_Entries[found->second].second;
  }
  bool Contains(const Key* key) const { return _Index.contains(key); }

  bool Remove(const Key* key) {
    const auto found = _Index.find(key);
    if (found == _Index.end()) return false;
    const std::size_t gone = found->second;
    _Index.erase(found);
    _Entries.erase(_Entries.begin() + gone);
    for (std::size_t i = gone; i < _Entries.size(); ++i) _Index[_Entries[i].first] = i;
    return true;
  }
  void RemoveAll() { _Index.clear(), _Entries.clear(); }

  int Size() const { return static_cast<int>(_Entries.size()); }
  auto begin() const { return _Entries.begin(); }
  auto end() const { return _Entries.end(); }

 private:
  std::vector<std::pair<Key*, Value>> _Entries;
  std::unordered_map<const Key*, std::size_t> _Index;
};

using ZavMapOfPtrToPtr = ZavHoxHashTableWithAssoc<void, void*>;
