#include "ZavFillDictionary.h"

#include <map>
#include <mutex>

#include "ZavBaseUnknown.h"
#include "ZavMetaClass.h"

namespace {

struct Dictionary {
  std::mutex lock;
  std::map<std::pair<std::string, GUID>, ZavFillDictionary::Creator> creators;
};

Dictionary& TheDictionary() {  // made on first use: libraries register while they are loaded
  static Dictionary dictionary;
  return dictionary;
}

}  // namespace

void ZavFillDictionary::Register(const ZavMetaClass* component, const GUID& interfaceIdentifier, Creator creator) {
  Dictionary& dictionary = TheDictionary();
  const std::lock_guard guard(dictionary.lock);
  dictionary.creators[{component->GetLateType(), interfaceIdentifier}] = creator;
}

HRESULT ZavFillDictionary::Create(const std::string& lateType, const GUID& interfaceIdentifier, void** object) {
  if (!object) return E_POINTER;
  *object = nullptr;
  Creator creator = nullptr;
  {
    Dictionary& dictionary = TheDictionary();
    const std::lock_guard guard(dictionary.lock);
    const auto found = dictionary.creators.find({lateType, interfaceIdentifier});
    if (found != dictionary.creators.end()) creator = found->second;
  }
  if (!creator) return E_NOINTERFACE;
  const auto component = SharedPtr<ZavBaseUnknown>::Take(creator());
  return component ? component->QueryInterface(interfaceIdentifier, object) : E_OUTOFMEMORY;
}
