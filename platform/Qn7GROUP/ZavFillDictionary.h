#pragma once
#include <string>

#include "GUID.h"
#include "HRESULT.h"

class ZavBaseUnknown;
class ZavMetaClass;

// Where programs find components without linking to them: by the late type of the component's class and the interface
// that they want. Libraries enter theirs when they are loaded; any thread may ask.
class ZavFillDictionary {
 public:
  using Creator = ZavBaseUnknown* (*)();  // a new object, of which the caller holds the only count

  // A second entry for the same pair replaces the first.
  static void Register(const ZavMetaClass* component, const GUID& interfaceIdentifier, Creator creator);

  // E_NOINTERFACE, and null, when nobody registered the pair.
  static HRESULT Create(const std::string& lateType, const GUID& interfaceIdentifier, void** object);
};
