#pragma once
#include "ZavBaseUnknown.h"

inline constexpr GUID IID_ZavICreateInstance{
    0x7c1d94e2, 0x53b8, 0x4f0a, {0x9e, 0x61, 0x2b, 0xd4, 0x08, 0xa7, 0x35, 0xcf}};

// Makes objects of a class that its caller does not link to.
class ZavICreateInstance : public ZavBaseUnknown {
 public:
  virtual HRESULT CreateInstance(void** object) = 0;  // the caller holds the new object

  HRESULT QueryInterface(const GUID& identifier, void** object) override {
    if (identifier != IID_ZavICreateInstance) return ZavBaseUnknown::QueryInterface(identifier, object);
    if (!object) return E_POINTER;
    AddRef();
    *object = this;
    return S_OK;
  }
};
