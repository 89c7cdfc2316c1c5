/*
 * Ties interface objects to operators and answers queries for further interfaces. Metaclasses
 * enter themselves in a registry by identifier; a query tries the interface object at hand, then
 * finds a metaclass there, checks the operator's class and has a linked object made. Interface
 * objects initialized from one another share one binding, whose count shows which is the last to
 * let go.
 */
#include "ZavHoxVirtualItf.h"

#include <map>

#include "ZavBaseUnknown.h"

namespace {

// Built on first use, so that static metaclasses of other source files can register in whatever
// order they start.
std::map<GUID, const ZavHoxItfMetaClass*>& Interfaces() {
  static std::map<GUID, const ZavHoxItfMetaClass*> interfaces;
  return interfaces;
}

}  // namespace

void ZavHoxItfInternalData::Initialize(ZavHoxVirtualItf&, ZavHoxVirtual& object, ZavHoxItfDestrBehavior behavior) {
  _Binding = std::make_shared<Binding>(Binding{&object, behavior});
}

void ZavHoxItfInternalData::Initialize(ZavHoxVirtualItf&, ZavHoxVirtualItf& other) {
  _Binding = other.GetInternalData()._Binding;
}

void ZavHoxItfInternalData::Remove(ZavHoxVirtualItf&, ZavHoxVirtual*& object) {
  // The count must be read before the reset below. With two holders the first gets null; the
  // second gets the operator, if the behavior is Delete.
  const bool last = _Binding && _Binding.use_count() == 1;
  object = last && _Binding->behavior == ZavHoxItfDestr_Delete ? _Binding->object : nullptr;
  _Binding.reset();
}

HRESULT ZavHoxItfInternalData::OwnerQueryInterface(ZavHoxVirtualItf& itf, const GUID& identifier, void** object) {
  if (!object) return E_POINTER;
  *object = nullptr;
  if (identifier == IID_IUnknown || itf.GetItfMetaClass().IsAKindOf(identifier)) {
    itf.AddRef();
    *object = &itf;
    return S_OK;
  }
  const ZavHoxItfMetaClass* meta = ZavHoxItfMetaClass::Find(identifier);
  // The operator's class must fit before a new interface object is made for it.
  if (!meta || !GetObject() || !GetObject()->GetMetaClass().IsAKindOf(meta->GetOperatorClass())) return E_NOINTERFACE;
  *object = meta->MakeLinked(itf);
  return *object ? S_OK : E_OUTOFMEMORY;
}

ZavHoxItfMetaClass::ZavHoxItfMetaClass(const GUID& identifier, const ZavHoxItfMetaClass* base,
                                       const ZavHoxVirtualMetaClass& operatorClass, MakeRootItf makeRoot,
                                       MakeLinkedItf makeLinked)
    : _Identifier(identifier),
      _Base(base),
      _OperatorClass(operatorClass),
      _MakeRoot(makeRoot),
      _MakeLinked(makeLinked) {
  // A second metaclass with the same identifier does not replace the first.
  Interfaces().emplace(identifier, this);
}

ZavHoxItfMetaClass::~ZavHoxItfMetaClass() {
  const auto found = Interfaces().find(_Identifier);
  // One that was refused at registration must not remove the entry of another.
  if (found != Interfaces().end() && found->second == this) Interfaces().erase(found);
}

bool ZavHoxItfMetaClass::IsAKindOf(const GUID& identifier) const {
  for (const ZavHoxItfMetaClass* meta = this; meta; meta = meta->_Base)
    if (meta->_Identifier == identifier) return true;
  return false;
}

const ZavHoxItfMetaClass* ZavHoxItfMetaClass::Find(const GUID& identifier) {
  const auto found = Interfaces().find(identifier);
  return found == Interfaces().end() ? nullptr : found->second;
}
