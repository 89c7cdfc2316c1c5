#pragma once
#include "ZavHoxVirtual.h"
#include "ZavTypeId.h"

#include <any>
#include <cstdint>
#include <map>
#include <string>

class ZavGeoFactory;

// Anything that lives in a geometry factory: surfaces, curves, cells, domains, bodies and the manifolds that give them a
// meaning. Compared by address; the tag is unique in its factory and survives saving and reading.
class ZavGeometry : public ZavHoxVirtual {
 public:
  ZavGeometry(const ZavGeometry&) = delete;
  ZavGeometry& operator=(const ZavGeometry&) = delete;
  ~ZavGeometry() override = default;

  virtual int GetType() const = 0;
  bool IsATypeOf(int type) const { return ZavIsATypeOf(GetType(), type); }
  unsigned long GetTag() const { return _Tag; }
  ZavGeoFactory* GetFactory() const { return _Factory; }

  // Values that callers hang on an object under a key of their own, until they remove them. Not copied with bodies.
  template <class T>
  void PutAttribute(const std::string& key, T value) { _Attributes[key] = std::move(value); }
  template <class T>
  const T* FindAttribute(const std::string& key) const {
    const auto found = _Attributes.find(key);
    return found == _Attributes.end() ? nullptr : std::any_cast<T>(&found->second);
  }
  void RemoveAttribute(const std::string& key) { _Attributes.erase(key); }

 protected:
  ZavGeometry(ZavGeoFactory* factory, unsigned long tag) : _Factory(factory), _Tag(tag) {}

 private:
  friend class ZavGeoFactory;
  ZavGeoFactory* _Factory;
  unsigned long _Tag;
  std::map<std::string, std::any> _Attributes;
};

// The object as T when its type identifier says so, else null. Null stays null.
template <class T>
T* ZavCast(ZavGeometry* object) { return object && object->IsATypeOf(T::TypeId) ? static_cast<T*>(object) : nullptr; }
template <class T>
const T* ZavCast(const ZavGeometry* object) {
  return object && object->IsATypeOf(T::TypeId) ? static_cast<const T*>(object) : nullptr;
}
