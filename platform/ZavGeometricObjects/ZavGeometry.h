#pragma once
#include <any>
#include <map>
#include <memory>
#include <string>

#include "ZavHoxVirtual.h"
#include "ZavTypeId.h"

class ZavGeoFactory;

// Anything that lives in a geometry factory: surfaces, curves, cells, domains, bodies and the manifolds that give them
// a meaning. Compared by address; the tag is unique in its factory and survives saving and reading.
class ZavGeometry : public ZavHoxVirtual {
 public:
  static constexpr int TypeId = ZavTypeId_Any;

  ZavGeometry(const ZavGeometry&) = delete;
  ZavGeometry& operator=(const ZavGeometry&) = delete;
  ~ZavGeometry() override;

  virtual int GetType() const = 0;
  bool IsATypeOf(int type) const { return ZavIsATypeOf(GetType(), type); }
  unsigned long GetTag() const { return _Tag; }
  ZavGeoFactory* GetFactory() const { return _Factory; }

  // Values that callers hang on an object under a key of their own, until they remove them. Not copied with bodies.
  template <class T>
  void PutAttribute(const std::string& key, T value) {
    if (!_Attributes) _Attributes = std::make_unique<std::map<std::string, std::any>>();
    (*_Attributes)[key] = std::move(value);
  }
  template <class T>
  const T* FindAttribute(const std::string& key) const {
    if (!_Attributes) return nullptr;
    const auto found = _Attributes->find(key);
    return found == _Attributes->end() ? nullptr : std::any_cast<T>(&found->second);
  }
  void RemoveAttribute(const std::string& key) {
    if (_Attributes) _Attributes->erase(key);
  }

 protected:
  // The factory finds the object by its tag from now on; tag 0 asks for the next free one.
  ZavGeometry(ZavGeoFactory* factory, unsigned long tag);

 private:
  friend class ZavGeoFactory;
  ZavGeoFactory* _Factory;
  unsigned long _Tag;
  std::unique_ptr<std::map<std::string, std::any>> _Attributes;
};

// The object as T when its type identifier says so, else null. Null stays null.
template <class T>
T* ZavCast(ZavGeometry* object) {
  return object && object->IsATypeOf(T::TypeId) ? static_cast<T*>(object) : nullptr;
}
template <class T>
const T* ZavCast(const ZavGeometry* object) {
  return object && object->IsATypeOf(T::TypeId) ? static_cast<const T*>(object) : nullptr;
}
