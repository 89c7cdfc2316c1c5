#include "ZavBaseUnknown.h"

#include "ZavMetaClass.h"

HRESULT ZavBaseUnknown::QueryInterface(const GUID& identifier, void** object) {
  if (!object) return E_POINTER;
  *object = nullptr;
  if (identifier != IID_IUnknown) return E_NOINTERFACE;
  AddRef();
  *object = this;
  return S_OK;
}

ZavMetaClass* ZavBaseUnknown::MetaObject() {
  static ZavMetaClass meta("ZavBaseUnknown");
  return &meta;
}

const char* ZavBaseUnknown::IsA() const {
  return GetMetaObject()->GetName();
}

bool ZavBaseUnknown::IsAKindOf(const char* className) const {
  return className && GetMetaObject()->IsAKindOf(className);
}
