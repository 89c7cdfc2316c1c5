/*
 * Wraps a std::vector behind numbering from 1. Both index operators and RemoveAt turn a number
 * into an offset through one range check, and Locate answers in the same numbering, so its result
 * fits them unless it is 0. The iterators go round that check and follow the vector's rules:
 * adding or removing values may invalidate them.
 */
#pragma once
#include <cstdint>
#include <initializer_list>
#include <vector>

#include "ZavError.h"

// Plain values in order, numbered from 1. A wrong number is an internal error.
template <class T>
class ZavRawColl {
 public:
  using value_type = T;  // as standard containers have it, for algorithms and tests
  using const_iterator = typename std::vector<T>::const_iterator;
  ZavRawColl() = default;
  ZavRawColl(std::initializer_list<T> values) : _Values(values) {}

  int Size() const { return static_cast<int>(_Values.size()); }
  void Append(T value) { _Values.push_back(value); }
  void Append(const ZavRawColl& other) {
    // Counted before the first push_back, because Size() of a collection appended to itself would
    // grow with each step and the loop would not end. Reading by index also survives a move of the
    // vector's storage.
    const std::size_t count = other._Values.size();  // other may be this collection
    for (std::size_t i = 0; i < count; ++i) _Values.push_back(other._Values[i]);
  }
  T& operator[](int i) { return _Values[Checked(i)]; }
  const T& operator[](int i) const { return _Values[Checked(i)]; }
  int Locate(const T& value) const {  // 0 when absent
    for (int i = 0; i < Size(); ++i)
      if (_Values[i] == value) return i + 1;
    return 0;
  }
  bool Contains(const T& value) const { return Locate(value) != 0; }
  void RemoveAt(int i) { _Values.erase(_Values.begin() + Checked(i)); }
  void RemoveAll() { _Values.clear(); }

  auto begin() { return _Values.begin(); }
  auto end() { return _Values.end(); }
  auto begin() const { return _Values.begin(); }
  auto end() const { return _Values.end(); }
  bool operator==(const ZavRawColl&) const = default;

 protected:
  std::vector<T> _Values;

 private:
  // With three values, 1 to 3 become the offsets 0 to 2, while 0 and 4 are reported.
  std::size_t Checked(int i) const {
    if (i < 1 || i > Size()) ZavFatalErrorSimple("1 <= i && i <= Size()", "ZavRawColl", __LINE__);
    return static_cast<std::size_t>(i) - 1;
  }
};

using ZavRawCollint = ZavRawColl<int>;
using ZavRawCollZavLONG32 = ZavRawColl<std::int32_t>;
using ZavRawColldouble = ZavRawColl<double>;
using ZavRawCollPV = ZavRawColl<void*>;
