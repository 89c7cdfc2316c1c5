#pragma once
#include "GUID.h"
#include "HRESULT.h"
#include "SharedPtr.h"

// What an object answers to a query, held; empty when it has no such interface.
template <class Interface, class Object>
SharedPtr<Interface> AskFor(Object& object, const GUID& identifier) {
  void* found = nullptr;
  return object.QueryInterface(identifier, &found) == S_OK ? SharedPtr<Interface>::Take(static_cast<Interface*>(found))
                                                           : SharedPtr<Interface>();
}
