#pragma once
#include "ZavHoxnull.h"
#include "ZavIPRiloShapeModifyFaceOperator.h"
#include "ZavRiloShapeModifyFaceOperator.h"

// The object behind an interface: counts its holders, and hands every call on to the operator that it stands for. One
// that has lost its operator notes that, and answers null, zero or false.
//
// The templates below add the methods of one layer of interfaces each. What an interface has of its own comes from its
// table, so a whole object is
//
//     ZAV_INTERFACE_OBJECT(ZavIPRiloShapeSplitOpe, ZavRiloShapeSplitOpe, ZavModifyFaceItf)
template <class Interface>
class ZavInterfaceObject : public Interface {
 public:
  ZavInterfaceObject(ZavHoxVirtual& op, ZavHoxItfDestrBehavior behavior) { _Data.Initialize(*this, op, behavior); }
  explicit ZavInterfaceObject(ZavHoxVirtualItf& other) { _Data.Initialize(*this, other); }
  ZavInterfaceObject(const ZavInterfaceObject&) = delete;
  ZavInterfaceObject& operator=(const ZavInterfaceObject&) = delete;
  ~ZavInterfaceObject() override {
    ZavHoxVirtual* op = nullptr;
    _Data.Remove(*this, op);
    delete op;  // null unless this was the last object of an operator that is theirs
  }

  HRESULT QueryInterface(const GUID& identifier, void** object) override {
    return _Data.OwnerQueryInterface(*this, identifier, object);
  }
  unsigned long AddRef() override { return ++_Count; }
  unsigned long Release() override {
    const unsigned long left = --_Count;
    if (left == 0) delete this;
    return left;
  }
  const ZavHoxItfMetaClass& GetItfMetaClass() const override { return Interface::ItfMetaClass; }
  ZavHoxItfInternalData& GetInternalData() override { return _Data; }

 protected:
  template <class Answer, class Front, class Call>
  Answer Forward(Call call) const {
    if (ZavHoxVirtual* op = _Data.GetObject()) return call(static_cast<Front&>(*op));
    ZavHoxnull();
    return Answer();
  }

 private:
  ZavHoxItfInternalData _Data;
  unsigned long _Count = 1;
};

// A row of an interface's table as a call of the operator, which is a `Front` where the row stands.
#define ZAV_FORWARDED_METHOD(Result, Name, Parameters, ...)                                                        \
  Result Name Parameters override {                                                                                \
    return this->template Forward<Result, Front>([&](Front& front) -> Result { return front.Name(__VA_ARGS__); }); \
  }

template <class Interface>
class ZavTopOperatorItf : public ZavInterfaceObject<Interface> {
  using Front = ZavTopOperator;

 public:
  using ZavInterfaceObject<Interface>::ZavInterfaceObject;
  ZavIPJexTopOperator* IsTopological() override {
    return this->template Forward<ZavIPJexTopOperator*, Front>([&](Front& front) -> ZavIPJexTopOperator* {
      ZavTopOperator* topological = front.IsTopological();
      if (topological && topological != &front) ZavHoxnull();  // nothing stands for another operator
      return topological == &front ? this : nullptr;
    });
  }
  ZavExtTopOperator* GetTopExtensible(bool require) const override { return this->GetExtensible(require); }

  HRESULT DumpObjects(unsigned int, ZavechAttribute*, ZavechSet*) override { return E_NOTIMPL; }
  ZavContextForFastRun* GetContextForFastRun(bool) override { return nullptr; }
  void SetVoBTool(ZavHoxVoBTool*) override {}
  void GetVoBResults(ZavListPtrZavHoxVoBResult&, bool, bool& complete) override { complete = false; }

  ZavIPJexTopOperatorMethods(ZAV_FORWARDED_METHOD)
};

template <class Interface>
class ZavLiveShapeItf : public ZavTopOperatorItf<Interface> {
  using Front = ZavRiloShapeOperator;

 public:
  using ZavTopOperatorItf<Interface>::ZavTopOperatorItf;
  ZavIPRiloShapeOperatorMethods(ZAV_FORWARDED_METHOD)
};

template <class Interface>
class ZavVectorialItf : public ZavLiveShapeItf<Interface> {
  using Front = ZavRiloShapeVectorialOperator;

 public:
  using ZavLiveShapeItf<Interface>::ZavLiveShapeItf;
  ZavIPRiloShapeVectorialOperatorMethods(ZAV_FORWARDED_METHOD)
};

template <class Interface>
class ZavModifyFaceItf : public ZavVectorialItf<Interface> {
  using Front = ZavRiloShapeModifyFaceOperator;

 public:
  using ZavVectorialItf<Interface>::ZavVectorialItf;
  ZavIPRiloShapeModifyFaceOperatorMethods(ZAV_FORWARDED_METHOD)
};

// Enters the objects of an interface where queries find them: what they stand for, and how they are made.
#define ZAV_INTERFACE_META_CLASS(Interface, Operator, Object)                       \
  const ZavHoxItfMetaClass Interface::ItfMetaClass(                                 \
      IID_##Interface, &Interface::Base::ItfMetaClass, Operator::StaticMetaClass(), \
      [](ZavHoxVirtual& op, ZavHoxItfDestrBehavior behavior) -> ZavHoxVirtualItf* { \
        return new Object(static_cast<Operator&>(op), behavior);                    \
      },                                                                            \
      [](ZavHoxVirtualItf& other) -> ZavHoxVirtualItf* { return new Object(other); });

// The objects of an interface that adds the methods of its table to those of a layer.
#define ZAV_INTERFACE_OBJECT(Interface, Operator, Layer)  \
  namespace {                                             \
  class Interface##Impl final : public Layer<Interface> { \
    using Front = Operator;                               \
                                                          \
   public:                                                \
    using Layer<Interface>::Layer;                        \
    Interface##Methods(ZAV_FORWARDED_METHOD)              \
  };                                                      \
  }                                                       \
  ZAV_INTERFACE_META_CLASS(Interface, Operator, Interface##Impl)
