#pragma once
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavFillDictionary.h"
#include "ZavIPJexDeclOpeItfBldr.h"

// What a program does that knows interfaces only: finds the builder by name, and holds what it makes.
class BuilderTest : public testing::Test {
 protected:
  BuilderTest() {
    void* found = nullptr;
    EXPECT_EQ(ZavFillDictionary::Create("ZavHoxObjectBuilder", IID_ZavIPJexDeclOpeItfBldr, &found), S_OK);
    builder = Held(static_cast<ZavIPJexDeclOpeItfBldr*>(found));
    scene.topData.SetDRepBehavior(&scene.behavior);
  }
  template <class Interface>
  static SharedPtr<Interface> Held(Interface* itf) {
    return SharedPtr<Interface>::Take(itf);
  }
  // Another interface of the same operator; null when it has none of that kind.
  template <class Interface>
  static SharedPtr<Interface> Ask(ZavHoxVirtualItf& itf, const GUID& identifier) {
    void* found = nullptr;
    const HRESULT status = itf.QueryInterface(identifier, &found);
    EXPECT_EQ(status, found ? S_OK : E_NOINTERFACE);
    return Held(static_cast<Interface*>(found));
  }

  SharedPtr<ZavIPJexDeclOpeItfBldr> builder;
  Scene scene;
  ZavGeoFactory* factory = &scene.factory;
  ZavTopData* data = &scene.topData;
  ZavBody* block = scene.Block(100, 60, 40);
};
