/*
 * Checks the factory that lists the operators and tells which library holds each of them. A
 * component name first gives a creator object, which then makes the factory itself. Both arrive as
 * untyped pointers, so each cast has to match the interface that was asked for.
 */
#include <gtest/gtest.h>

#include <memory>

#include "OperatorIdentifiers.h"
#include "ZavExtHoxReplay.h"
#include "ZavFillDictionary.h"
#include "ZavICreateInstance.h"

namespace {

// As a program does that does not link to the library.
SharedPtr<ZavExtHoxReplay> FoundFactory() {
  void* found = nullptr;
  void* made = nullptr;
  if (FAILED(ZavFillDictionary::Create("ZavDeclOpFactoryCreate", IID_ZavICreateInstance, &found))) return {};
  SharedPtr<ZavICreateInstance>::Take(static_cast<ZavICreateInstance*>(found))->CreateInstance(&made);
  return SharedPtr<ZavExtHoxReplay>::Take(static_cast<ZavExtHoxReplay*>(made));
}

std::string LibraryOf(const char* identifier) {
  ZavString* library = nullptr;
  FoundFactory()->GetSharedlibOfOperator(identifier, library);
  // The caller owns the string it was given. Its text is copied into the return value before owner
  // deletes it.
  const std::unique_ptr<ZavString> owner(library);
  return library->ToStdString();
}

}  // namespace

TEST(OperatorRegistry, IsFoundByLateTypeAndListsWhatCanRunAgain) {
  const auto factory = FoundFactory();
  ASSERT_TRUE(factory);
  EXPECT_TRUE(factory->IsAKindOf("ZavExtHoxReplay"));
  ZavListValZavString identifiers;
  EXPECT_EQ(factory->GetAvailableOperators(identifiers), S_OK);
  ASSERT_EQ(identifiers.Size(), 31);
  EXPECT_EQ(identifiers[1], "RiloShapeTransformFace");
  EXPECT_EQ(identifiers[15], "ZavTopVManipulate");
  // The list counts from 1, so index 31 is its last entry.
  EXPECT_EQ(identifiers[31], OperatorIdentifiers::ZavMinimalRibbonFinderOpe);
  factory->GetAvailableOperators(identifiers);
  EXPECT_EQ(identifiers.Size(), 62) << "the list is appended to";
}

TEST(OperatorRegistry, NamesTheLibraryOfAnOperator) {
  EXPECT_EQ(LibraryOf("BRepToDRepTopOperator"), "ZavTopologicalOperators");
  EXPECT_EQ(LibraryOf("CellManifoldGroupOperator"), "ZavTopologicalObjects");
  // A name that the factory does not know still gets a library, not an empty answer.
  EXPECT_EQ(LibraryOf("of a later version"), "ZavRiloOperator");
}

TEST(OperatorRegistry, UnknownComponentsAreRefused) {
  // It starts out non-null, so the check below shows that a refused call clears it.
  void* found = &found;
  EXPECT_EQ(ZavFillDictionary::Create("Nobody", IID_ZavICreateInstance, &found), E_NOINTERFACE);
  EXPECT_EQ(found, nullptr);
}
