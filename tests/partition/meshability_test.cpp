/*
 * Shows that the factory function for the checker gives null until the shared library beside the
 * test's own executable is loaded, and a working checker afterwards. The order is fixed: the
 * handle from dlopen is not closed, so the library stays for the rest of the process.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "Solids.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavfynAutoPartitioningOpe.h"
#include "ZavfynKestrumMeshabilityChecker.h"
#include "ZavfynProjectPilot.h"

TEST(MeshabilityChecker, IsLookedForUntilItIsThere) {
  Scene scene;
  ASSERT_EQ(ZavCreatefynKestrumMeshabilityChecker(&scene.factory), nullptr);
  const auto folder = std::filesystem::canonical("/proc/self/exe").parent_path();
  ASSERT_TRUE(dlopen((folder / "libZavfynMeshabilityChecker.so").c_str(), RTLD_NOW)) << dlerror();

  const auto checker = ZavCreatefynKestrumMeshabilityChecker(&scene.factory);
  ASSERT_TRUE(checker);
  ZavBody *plate = scene.Block(100, 100, 20), *boss = scene.Cylinder(50, 50, 20, 30, 20);
  EXPECT_FALSE(checker->CheckMeshability(scene.Joined(plate, boss)));
  EXPECT_TRUE(checker->CheckMeshability(scene.Glued({plate, boss})));

  // With it, partitions are compared by what it says instead of by what was recorded.
  const ZavScopedSwitch asked = ZavScopedSwitch::Status(43, 1);
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *scene.Joined(plate, boss));
  ZavMathStream nothing;
  ZavHoxOutput differences;
  // The same question with the same empty stream is asked before and after Run, so that only the
  // result of the run can turn the answer.
  EXPECT_FALSE(op->ValidateOutput(nothing, differences));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(op->ValidateOutput(nothing, differences));
}
