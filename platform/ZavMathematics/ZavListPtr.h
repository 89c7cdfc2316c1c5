#pragma once
#include <algorithm>
#include <type_traits>
#include <unordered_set>

#include "ZavRawColl.h"

// Pointers in order, numbered from 1; null is allowed, a wrong number is an internal error. Never owns what it names.
// All keep the order: it is part of many results. Getters append to the list that they get, unless they say otherwise.
//
//   ZavListPtrZavFace faces{top, side};
//   faces.AppendIfAbsent(bottom);
//   for (ZavFace* face : faces) ...
//   if (faces.Locate(top) == 1) faces.Remove(top);
template <class T>
class ZavListPtr : public ZavRawColl<T*> {
  using Base = ZavRawColl<T*>;
  using Base::_Values;

 public:
  using Base::Append;
  using Base::Base;
  using Base::Size;
  ZavListPtr() = default;
  template <class Derived>
  requires(!std::is_same_v<Derived, T> && std::is_convertible_v<Derived*, T*>)
      ZavListPtr(const ZavListPtr<Derived>& other)
      : Base() {
    Append(other);
  }

  template <class Derived>
  requires(!std::is_same_v<Derived, T> &&
           std::is_convertible_v<Derived*, T*>) void Append(const ZavListPtr<Derived>& other) {
    _Values.insert(_Values.end(), other.begin(), other.end());
  }
  bool AppendIfAbsent(T* object) {  // true when it was absent
    if (Contains(object)) return false;
    _Values.push_back(object);
    return true;
  }
  void AppendIfAbsent(const ZavListPtr& other) {
    ZavListPtr absent = other;  // may be this list
    if (other.Size() <= FewObjects) {
      for (T* object : absent) AppendIfAbsent(object);
      return;
    }
    absent.Remove(*this);
    absent.RemoveDuplicates();
    Append(absent);
  }

  int Locate(const T* object) const {  // 0 when absent
    const auto found = std::find(_Values.begin(), _Values.end(), object);
    return found == _Values.end() ? 0 : static_cast<int>(found - _Values.begin()) + 1;
  }
  bool Contains(const T* object) const { return Locate(object) != 0; }
  bool IsEmpty() const { return _Values.empty(); }

  bool Remove(const T* object) {  // the first one; false when there was none
    const int at = Locate(object);
    if (at) this->RemoveAt(at);
    return at != 0;
  }
  void Remove(const ZavListPtr& objects) { Keep(objects, false); }
  void RemoveNulls() { std::erase(_Values, nullptr); }
  void RemoveDuplicates() {  // the first one stays
    if (_Values.size() < 2) return;
    std::unordered_set<const T*> seen;
    std::erase_if(_Values, [&](const T* object) { return !seen.insert(object).second; });
  }

  // What this list has in common with another one, each once; and what it has that the other one lacks.
  ZavListPtr Intersection(const ZavListPtr& other) const {
    ZavListPtr common = *this;
    common.Keep(other, true);
    common.RemoveDuplicates();
    return common;
  }
  ZavListPtr Difference(const ZavListPtr& other) const {
    ZavListPtr rest = *this;
    rest.Keep(other, false);
    return rest;
  }
  // The same objects, in whatever order and number.
  bool IsSameSet(const ZavListPtr& other) const {
    return Difference(other).IsEmpty() && other.Difference(*this).IsEmpty();
  }

  // `compare` answers below 0 when its first argument goes first; equals keep their order.
  template <class Compare>
  void QuickSort(Compare compare) {
    std::stable_sort(_Values.begin(), _Values.end(), [&](T* a, T* b) { return compare(a, b) < 0; });
  }
  void Reverse() { std::reverse(_Values.begin(), _Values.end()); }

  bool operator==(const ZavListPtr&) const = default;

 private:
  static constexpr int FewObjects = 16;  // below it a plain search beats a hash table

  void Keep(const ZavListPtr& objects, bool keep) {
    if (objects.Size() <= FewObjects) {
      const ZavListPtr few = objects;  // may be this list
      std::erase_if(_Values, [&](const T* object) { return few.Contains(object) != keep; });
    } else {
      const std::unordered_set<const T*> many(objects.begin(), objects.end());
      std::erase_if(_Values, [&](const T* object) { return many.contains(object) != keep; });
    }
  }
};

using ZavListPtrHoxVoidP = ZavListPtr<void>;
