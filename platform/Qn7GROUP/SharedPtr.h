#pragma once
#include <atomic>
#include <utility>

// An object that counts its holders and deletes itself when the last one lets go. A new object has one holder: its
// maker.
class ZavCounted {
 public:
  unsigned long AddRef() const { return ++_Count; }
  unsigned long Release() const {
    const unsigned long left = --_Count;
    if (left == 0) delete this;
    return left;
  }

 protected:
  ZavCounted() = default;
  ZavCounted(const ZavCounted&) {}  // a copy has its own holders
  ZavCounted& operator=(const ZavCounted&) { return *this; }
  virtual ~ZavCounted() = default;

 private:
  mutable std::atomic<unsigned long> _Count{1};
};

// Holds one count of an object that has AddRef and Release.
//
//   auto configuration = SharedPtr<ZavSoftwareConfiguration>::Take(new ZavSoftwareConfiguration);
template <class T>
class SharedPtr {
 public:
  SharedPtr() = default;
  explicit SharedPtr(T* object) : _Object(object) {  // adds a holder
    if (_Object) _Object->AddRef();
  }
  static SharedPtr Take(T* object) {  // takes over the maker's count
    SharedPtr taken;
    taken._Object = object;
    return taken;
  }
  SharedPtr(const SharedPtr& other) : SharedPtr(other._Object) {}
  SharedPtr(SharedPtr&& other) noexcept : _Object(std::exchange(other._Object, nullptr)) {}
  SharedPtr& operator=(SharedPtr other) noexcept {
    std::swap(_Object, other._Object);
    return *this;
  }
  ~SharedPtr() {
    if (_Object) _Object->Release();
  }

  T* get() const { return _Object; }
  T* operator->() const { return _Object; }
  T& operator*() const { return *_Object; }
  explicit operator bool() const { return _Object != nullptr; }
  bool operator==(const SharedPtr&) const = default;

 private:
  T* _Object = nullptr;
};
