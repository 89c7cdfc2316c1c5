#pragma once
#include "ZavHoxVirtualItf.h"
#include "ZavInterfaceIdentifier.h"

// Each interface lists its methods once, as METHOD(result, name, (parameters), arguments...), in a table that is named
// after it. From that table come the interface, here, and the object behind it, in ZavInterfaceObject.h.
#define ZAV_INTERFACE_METHOD(Result, Name, Parameters, ...) virtual Result Name Parameters = 0;

// Declares an interface out of its table, with its identifier.
#define ZAV_INTERFACE(Interface, Parent)          \
  class Interface : public Parent {               \
   public:                                        \
    using Base = Parent;                          \
    static const ZavHoxItfMetaClass ItfMetaClass; \
    Interface##Methods(ZAV_INTERFACE_METHOD)      \
  };                                              \
  inline constexpr GUID IID_##Interface = ZavInterfaceIdentifier(#Interface)

// Root of the interfaces through which programs reach operators without seeing their classes. An interface object
// counts its holders: whoever gets one holds it, and lets go of it with Release. The operator behind it lives as long
// as somebody holds one of its interface objects. One thread at a time may use an operator; different ones may run side
// by side.
//
//   void* found = nullptr;  // see ZavIPRiloShapeOperator.h
//   if (object->QueryInterface(IID_ZavIPRiloShapeOperator, &found) == S_OK)
//     static_cast<ZavIPRiloShapeOperator*>(found)->SetPreviewMode(true);  // ... and Release it
class ZavIPJexVirtual : public ZavHoxVirtualItf {
 public:
  static const ZavHoxItfMetaClass ItfMetaClass;
};
inline constexpr GUID IID_ZavIPJexVirtual = ZavInterfaceIdentifier("ZavIPJexVirtual");
