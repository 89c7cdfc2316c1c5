#pragma once
#include "GUID.h"
#include "HRESULT.h"
#include "SharedPtr.h"

class ZavMetaClass;

inline constexpr GUID IID_IUnknown{0x00000000, 0x0000, 0x0000, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

// Root of the components: counted, and asked for the interfaces that they answer. Derived classes name themselves by
// their class descriptor and answer further interfaces in QueryInterface.
class ZavBaseUnknown : public ZavCounted {
 public:
  // On success the caller holds a count of the interface; else `object` is null and the result E_NOINTERFACE.
  virtual HRESULT QueryInterface(const GUID& identifier, void** object);

  virtual ZavMetaClass* GetMetaObject() const { return MetaObject(); }
  static ZavMetaClass* MetaObject();
  const char* IsA() const;  // name of the class
  bool IsAKindOf(const char* className) const;
};
