#pragma once

// Two objects that are each other's image. One that is its own image pairs with itself.
class ZavfynMirrorPair {
 public:
  ZavfynMirrorPair(const void* first, const void* second) : _First(first), _Second(second) {}
  int IndexOf(const void* object) const { return object == _First ? 1 : object == _Second ? 2 : 0; }  // 0: neither
  bool Contains(const void* object) const { return IndexOf(object) != 0; }

 private:
  const void *_First, *_Second;  // not owned
};
