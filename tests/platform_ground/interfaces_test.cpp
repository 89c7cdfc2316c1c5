/*
 * Proves that one operator can sit behind several reference-counted wrappers and is deleted with
 * the last of them. Wrapper leaves questions of identity to its internal data and keeps a count of
 * its own. Its static Meta registers two makers under an identifier: MakeRoot wraps an operator,
 * MakeLinked joins an existing wrapper, and QueryInterface reaches the other wrapper kinds through
 * that registration.
 */
#include <gtest/gtest.h>

#include "ZavHoxVirtualItf.h"

namespace {

struct Operator : ZavHoxVirtual {
  explicit Operator(bool& gone) : gone(gone) {}
  // The flag belongs to the test, so it can still be read once the operator is deleted.
  ~Operator() override { gone = true; }
  static ZavHoxVirtualMetaClass& StaticMetaClass() {
    static ZavHoxVirtualMetaClass meta("Operator", &ZavHoxVirtual::StaticMetaClass());
    return meta;
  }
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  bool& gone;
};

template <int Number>
struct Wrapper : ZavHoxVirtualItf {
  ~Wrapper() override {
    // The preset null makes the delete below do nothing when Remove hands no object back, as has
    // to happen while another wrapper still uses the operator.
    ZavHoxVirtual* object = nullptr;
    data.Remove(*this, object);
    delete object;
  }
  HRESULT QueryInterface(const GUID& identifier, void** object) override {
    return data.OwnerQueryInterface(*this, identifier, object);
  }
  unsigned long AddRef() override { return ++count; }
  unsigned long Release() override {
    // The count goes into a local first, because after "delete this" no member may be touched.
    const unsigned long left = --count;
    if (!left) delete this;
    return left;
  }
  const ZavHoxItfMetaClass& GetItfMetaClass() const override { return Meta; }
  ZavHoxItfInternalData& GetInternalData() override { return data; }

  static ZavHoxVirtualItf* MakeRoot(ZavHoxVirtual& object, ZavHoxItfDestrBehavior behavior) {
    auto* made = new Wrapper;
    made->data.Initialize(*made, object, behavior);
    return made;
  }
  static ZavHoxVirtualItf* MakeLinked(ZavHoxVirtualItf& other) {
    auto* made = new Wrapper;
    made->data.Initialize(*made, other);
    return made;
  }
  static const ZavHoxItfMetaClass Meta;

  ZavHoxItfInternalData data;
  // Starts at 1 for whoever made the wrapper, so neither maker calls AddRef.
  unsigned long count = 1;
};

constexpr GUID Identifier(int number) {
  return {static_cast<std::uint32_t>(number), 0, 0, {}};
}
template <int Number>
const ZavHoxItfMetaClass Wrapper<Number>::Meta(Identifier(Number), nullptr, Operator::StaticMetaClass(), MakeRoot,
                                               MakeLinked);

TEST(InterfaceObjects, OperatorLivesAsLongAsTheLastOfThem) {
  bool gone = false;
  ZavHoxVirtualItf* first = Wrapper<1>::Meta.MakeRoot(*new Operator(gone), ZavHoxItfDestr_Delete);
  // Naming Wrapper<2>::Meta also instantiates it: a static member of a template is not defined,
  // and so not registered, until something uses it.
  ASSERT_EQ(ZavHoxItfMetaClass::Find(Identifier(2)), &Wrapper<2>::Meta);

  void* found = nullptr;
  EXPECT_EQ(first->QueryInterface(Identifier(3), &found), E_NOINTERFACE);
  EXPECT_EQ(found, nullptr);
  EXPECT_EQ(first->QueryInterface(Identifier(1), &found), S_OK);
  EXPECT_EQ(found, first);
  // The successful query raised the count from 1 to 2; this gives that reference back.
  EXPECT_EQ(first->Release(), 1u);

  ASSERT_EQ(first->QueryInterface(Identifier(2), &found), S_OK);
  auto* second = static_cast<ZavHoxVirtualItf*>(found);
  EXPECT_EQ(second->GetInternalData().GetObject(), first->GetInternalData().GetObject());
  EXPECT_EQ(first->Release(), 0u);
  EXPECT_FALSE(gone);
  EXPECT_EQ(second->Release(), 0u);
  EXPECT_TRUE(gone);
}

}  // namespace
