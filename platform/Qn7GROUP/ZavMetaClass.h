#pragma once
#include <string>
#include <string_view>

#include "GUID.h"
#include "HRESULT.h"

class ZavBaseUnknown;

// Names a class of components. Made once on first use by a function static, and never deleted:
//
//     ZavMetaClass* ZavThing::MetaObject() {
//       static ZavMetaClass meta("ZavThing", ZavBaseUnknown::MetaObject());
//       return &meta;
//     }
class ZavMetaClass {
 public:
  explicit ZavMetaClass(std::string name, const ZavMetaClass* parent = nullptr, std::string lateType = "",
                        std::string framework = "Plenarix")
      : _Name(std::move(name)), _LateType(std::move(lateType)), _Framework(std::move(framework)), _Parent(parent) {}
  ZavMetaClass(const ZavMetaClass&) = delete;
  ZavMetaClass& operator=(const ZavMetaClass&) = delete;

  const char* GetName() const { return _Name.c_str(); }
  const std::string& GetLateType() const { return _LateType; }  // under which clients ask for it; may be empty
  const std::string& GetFramework() const { return _Framework; }
  const ZavMetaClass* GetParent() const { return _Parent; }
  bool IsAKindOf(std::string_view name) const {
    for (const ZavMetaClass* meta = this; meta; meta = meta->_Parent)
      if (meta->_Name == name) return true;
    return false;
  }

 private:
  std::string _Name, _LateType, _Framework;
  const ZavMetaClass* _Parent;
};
