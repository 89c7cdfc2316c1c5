/*
 * Keeps the same pointers in a list, which gives order and numbering, and in a hash index, which
 * answers membership. Each change touches both, so that they agree and no pointer stands twice.
 * Removing a whole set, intersection and difference go through Keep, which filters the list and
 * rebuilds both.
 */
#pragma once
#include "ZavListPtr.h"

// A set of objects, told apart by address, with a quick search. Walked in the order of insertion, so that results
// repeat.
//
//   ZavFaceHashTable done;
//   if (done.Insert(face)) ...  // only once
template <class T>
class ZavHashTable {
 public:
  using value_type = T*;
  using const_iterator = typename ZavListPtr<T>::const_iterator;
  ZavHashTable() = default;
  ZavHashTable(const ZavListPtr<T>& objects) { Insert(objects); }

  int Insert(T* object) {  // 1 new, 0 already there
    // The index decides, so a repeated object never reaches the list and keeps its first place.
    if (!_Index.insert(object).second) return 0;
    _Objects.Append(object);
    return 1;
  }
  void Insert(const ZavListPtr<T>& objects) {
    for (T* object : objects) Insert(object);
  }
  void Insert(const ZavHashTable& other) { Insert(ZavListPtr<T>(other._Objects)); }
  // An absent object is settled by the index alone; a present one also costs a walk along the
  // list.
  bool Remove(const T* object) { return _Index.erase(object) && _Objects.Remove(object); }
  void Remove(const ZavHashTable& other) { Keep(ZavHashTable(other), false); }
  void RemoveAll() { _Index.clear(), _Objects.RemoveAll(); }

  int Size() const { return _Objects.Size(); }
  bool IsEmpty() const { return _Objects.IsEmpty(); }
  bool Contains(const T* object) const { return _Index.contains(object); }
  bool Contains(const ZavHashTable& other) const {
    return std::all_of(other.begin(), other.end(), [&](const T* object) { return Contains(object); });
  }
  T* Locate(const T* object) const { return Contains(object) ? const_cast<T*>(object) : nullptr; }
  // Neither set holds duplicates, so equal sizes and containment one way suffice; order does not
  // count.
  bool IsSameAs(const ZavHashTable& other) const { return Size() == other.Size() && Contains(other); }

  ZavHashTable Intersection(const ZavHashTable& other) const { return ZavHashTable(*this).Keep(other, true); }
  ZavHashTable Difference(const ZavHashTable& other) const { return ZavHashTable(*this).Keep(other, false); }

  const ZavListPtr<T>& GetList() const { return _Objects; }
  T* operator[](int i) const { return _Objects[i]; }  // from 1
  auto begin() const { return _Objects.begin(); }
  auto end() const { return _Objects.end(); }

 private:
  // Leaves the objects whose membership in the other set equals the flag: of a, b, c against b, d,
  // true leaves b and false leaves a, c.
  ZavHashTable& Keep(const ZavHashTable& other, bool keep) {
    ZavListPtr<T> kept;
    for (T* object : _Objects)
      if (other.Contains(object) == keep) kept.Append(object);
    // The other set is no longer read from here on, so it may be this one.
    RemoveAll();
    Insert(kept);
    return *this;
  }
  ZavListPtr<T> _Objects;
  std::unordered_set<const T*> _Index;
};

template <class T = void>
using ZavHoxHashTable = ZavHashTable<T>;

using ZavCellHashTable = ZavHashTable<class ZavCell>;
using ZavCellHashTableHox = ZavCellHashTable;
using ZavGeomHashTableBase = ZavCellHashTable;
using ZavFaceHashTable = ZavHashTable<class ZavFace>;
using ZavEdgeHashTable = ZavHashTable<class ZavEdge>;
using ZavVertexHashTable = ZavHashTable<class ZavVertex>;
