// To this program, the machine is as slow as a test likes: every clock that tells time or work is its own. Limits of
// searches are counted, so that no edit gives another solid, or another reason, for that.

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <ctime>

#include "Solids.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

double Slowness = 1;

template <class Function>
Function* RealOne(const char* name) {
  return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

}  // namespace

extern "C" int clock_gettime(clockid_t clock, timespec* now) noexcept {
  static const auto real = RealOne<int(clockid_t, timespec*)>("clock_gettime");
  const int status = real(clock, now);
  const double seconds = (static_cast<double>(now->tv_sec) + 1e-9 * static_cast<double>(now->tv_nsec)) * Slowness;
  now->tv_sec = static_cast<time_t>(seconds);
  now->tv_nsec = static_cast<long>(1e9 * (seconds - static_cast<double>(now->tv_sec)));
  return status;
}

namespace {

struct Outcome {
  int status, faces;
  double volume, area;
  std::string reason;
  bool operator==(const Outcome&) const = default;
};

Outcome Try(ZavRiloShapeOperator& edit) {
  const int status = edit.Run();
  const ZavBody* result = edit.GetResult();
  if (!result) return {status, 0, 0, 0, edit.GetLastErrorText()};
  return {status, FaceCount(result), result->GetVolume(), result->GetArea(), ""};
}

// Each of these tries several ways, or searches for long.
std::vector<Outcome> EditAll() {
  Scene scene;
  ZavBody* solid = scene.Block(40, 30, 20);
  solid = scene.Filleted(solid, {EdgeAt{40, 0, 10}}, 4);
  solid = scene.Filleted(solid, {EdgeAt{20, 0, 20}}, 2);
  solid = scene.Chamfered(solid, {EdgeAt{0, 15, 20}}, 3);
  const ZavMathPoint top(20, 15, 20), side(40, 15, 10), front(20, 0, 10), round(40, 0, 10);
  std::vector<Outcome> outcomes;
  const auto run = [&](const auto& edit) {
    edit->SetDRepBehavior(&scene.behavior);
    outcomes.push_back(Try(*edit));
  };
  for (const auto& [at, way] : {std::pair(top, Up(0.3)), {top, Up(-6)}, {side, By(0.3, 0)}, {front, By(0, 6)}})
    run(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, solid, {FaceAt(solid, at)}, way));
  for (const ZavMathPoint& at : {top, round})
    run(ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, solid, {FaceAt(solid, at)}));
  return outcomes;
}

TEST(SlowMachine, MakesTheSameEdits) {
  const std::vector<Outcome> expected = EditAll();
  Slowness = 100;
  const std::vector<Outcome> slow = EditAll();
  Slowness = 1;
  ASSERT_EQ(slow.size(), expected.size());
  for (size_t i = 0; i < slow.size(); i++) {
    EXPECT_EQ(slow[i].reason, expected[i].reason) << i;
    EXPECT_TRUE(slow[i] == expected[i]) << i << ": " << slow[i].volume << " instead of " << expected[i].volume;
  }
}

}  // namespace
