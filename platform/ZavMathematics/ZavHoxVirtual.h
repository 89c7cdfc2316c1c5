#pragma once

// Names a class of modeler objects and what it derives from, for the few callers that ask at run time.
class ZavHoxVirtualMetaClass {
 public:
  explicit ZavHoxVirtualMetaClass(const char* name, const ZavHoxVirtualMetaClass* parent = nullptr)
      : _Name(name), _Parent(parent) {}
  ZavHoxVirtualMetaClass(const ZavHoxVirtualMetaClass&) = delete;
  ZavHoxVirtualMetaClass& operator=(const ZavHoxVirtualMetaClass&) = delete;

  const char* GetName() const { return _Name; }
  const ZavHoxVirtualMetaClass* GetParent() const { return _Parent; }
  bool IsAKindOf(const ZavHoxVirtualMetaClass& other) const {
    for (const ZavHoxVirtualMetaClass* meta = this; meta; meta = meta->_Parent)
      if (meta == &other) return true;
    return false;
  }

 private:
  const char* _Name;
  const ZavHoxVirtualMetaClass* _Parent;
};

// Root of everything that operators, contexts and models are made of.
class ZavHoxVirtual {
 public:
  virtual ~ZavHoxVirtual() = default;

  static ZavHoxVirtualMetaClass& StaticMetaClass() {
    static ZavHoxVirtualMetaClass meta("ZavHoxVirtual");
    return meta;
  }
  virtual ZavHoxVirtualMetaClass& GetMetaClass() const { return StaticMetaClass(); }
};
