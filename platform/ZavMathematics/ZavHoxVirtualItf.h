#pragma once
#include <memory>

#include "GUID.h"
#include "HRESULT.h"
#include "ZavHoxVirtual.h"

class ZavHoxItfInternalData;
class ZavHoxItfMetaClass;

// An interface object: what clients hold instead of an operator. It counts its holders and forwards to the operator
// that it stands for; several interface objects may stand for one operator.
class ZavHoxVirtualItf {
 public:
  virtual ~ZavHoxVirtualItf() = default;
  virtual HRESULT QueryInterface(const GUID& identifier, void** object) = 0;
  virtual unsigned long AddRef() = 0;
  virtual unsigned long Release() = 0;
  virtual const ZavHoxItfMetaClass& GetItfMetaClass() const = 0;
  virtual ZavHoxItfInternalData& GetInternalData() = 0;
};

enum ZavHoxItfDestrBehavior {
  ZavHoxItfDestr_Keep = 0,    // the operator belongs to somebody else
  ZavHoxItfDestr_Delete = 1,  // it goes with the last interface object that stands for it
};

// Ties an interface object to its operator.
class ZavHoxItfInternalData {
 public:
  ZavHoxVirtual* GetObject() const { return _Binding ? _Binding->object : nullptr; }

  void Initialize(ZavHoxVirtualItf& itf, ZavHoxVirtual& object, ZavHoxItfDestrBehavior behavior);
  void Initialize(ZavHoxVirtualItf& itf, ZavHoxVirtualItf& other);  // to the operator that the other one stands for
  // Lets go. `object` is the operator when the caller must now delete it, else null.
  void Remove(ZavHoxVirtualItf& itf, ZavHoxVirtual*& object);

  // Answers a query: the interface object itself when it is of that interface or one derived from it, else a new one
  // for the same operator. The caller holds a count of what it gets.
  HRESULT OwnerQueryInterface(ZavHoxVirtualItf& itf, const GUID& identifier, void** object);

 private:
  struct Binding {
    ZavHoxVirtual* object;
    ZavHoxItfDestrBehavior behavior;
  };
  std::shared_ptr<Binding> _Binding;  // of all interface objects of the operator
};

// Describes one class of interface objects: the interface, the one that it derives from, the class of operators that it
// stands for and how objects of it are made. A static object; the base may be built later.
class ZavHoxItfMetaClass {
 public:
  using MakeRootItf = ZavHoxVirtualItf* (*)(ZavHoxVirtual&, ZavHoxItfDestrBehavior);
  using MakeLinkedItf = ZavHoxVirtualItf* (*)(ZavHoxVirtualItf&);

  ZavHoxItfMetaClass(const GUID& identifier, const ZavHoxItfMetaClass* base,
                     const ZavHoxVirtualMetaClass& operatorClass, MakeRootItf makeRoot, MakeLinkedItf makeLinked);
  ~ZavHoxItfMetaClass();
  ZavHoxItfMetaClass(const ZavHoxItfMetaClass&) = delete;
  ZavHoxItfMetaClass& operator=(const ZavHoxItfMetaClass&) = delete;

  const GUID& GetIdentifier() const { return _Identifier; }
  const ZavHoxItfMetaClass* GetBase() const { return _Base; }
  const ZavHoxVirtualMetaClass& GetOperatorClass() const { return _OperatorClass; }
  bool IsAKindOf(const GUID& identifier) const;
  ZavHoxVirtualItf* MakeRoot(ZavHoxVirtual& object, ZavHoxItfDestrBehavior behavior) const {
    return _MakeRoot(object, behavior);
  }
  ZavHoxVirtualItf* MakeLinked(ZavHoxVirtualItf& other) const { return _MakeLinked(other); }

  static const ZavHoxItfMetaClass* Find(const GUID& identifier);  // null when nobody supplies the interface

 private:
  GUID _Identifier;
  const ZavHoxItfMetaClass* _Base;
  const ZavHoxVirtualMetaClass& _OperatorClass;
  MakeRootItf _MakeRoot;
  MakeLinkedItf _MakeLinked;
};
