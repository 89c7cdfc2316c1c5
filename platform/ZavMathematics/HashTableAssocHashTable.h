#pragma once
#include "ZavHoxHashTableWithAssoc.h"

// Several values for each key object, in order of filing; owns neither. Keys are walked in the order of insertion.
//
//   HashTableAssocHashTable<ZavFace, ZavFace*> opposites;
//   opposites.AddLink(face, other);
//   for (ZavFace* other : opposites.GetLinks(face)) ...
template <class Key, class Value>
class HashTableAssocHashTable {
 public:
  void AddLink(Key* key, Value value) { _Drawers[key].push_back(std::move(value)); }
  const std::vector<Value>& GetLinks(const Key* key) const {  // empty for a missing key
    static const std::vector<Value> none;
    const std::vector<Value>* drawer = _Drawers.Find(key);
    return drawer ? *drawer : none;
  }
  bool Contains(const Key* key) const { return _Drawers.Contains(key); }
  bool Remove(const Key* key) { return _Drawers.Remove(key); }
  void RemoveAll() { _Drawers.RemoveAll(); }

  int Size() const { return _Drawers.Size(); }  // number of keys
  auto begin() const { return _Drawers.begin(); }
  auto end() const { return _Drawers.end(); }

 private:
  ZavHoxHashTableWithAssoc<Key, std::vector<Value>> _Drawers;
};

template <class Key, class Value>
using ZavDrawerCollector = HashTableAssocHashTable<Key, Value>;
