// How long it takes to work out how a solid was built.

#include <benchmark/benchmark.h>

#include "Solids.h"
#include "ZavHoxOutput.h"
#include "ZavRefeatureOpe.h"

// A block with slots across its top and a blind hole between each two.
static void ReconstructFeatureTree(benchmark::State& state) {
  Scene scene;
  const int slots = static_cast<int>(state.range(0));
  ZavBody* solid = scene.Block(20.0 * slots + 10, 60, 40);
  for (int i = 0; i < slots; ++i) {
    const double x = 20.0 * i + 10;
    solid = scene.Cut(solid, scene.Block({x, -1, 30.0 - i % 3}, {x + 10, 61, 41}));
    solid = scene.Cut(solid, scene.Cylinder(x + 15, 30, 2, 11, 30));
  }
  const ZavHoxOutputCapture silence;
  for (auto _ : state) {
    const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, solid));
    if (op->Run() != 0 || !op->RequireExtensible()->GetWarnings().empty()) state.SkipWithError("not explained");
  }
  state.counters["faces"] = FaceCount(solid);
}

BENCHMARK(ReconstructFeatureTree)->ArgName("slots")->Arg(1)->Arg(4)->Arg(12)->Unit(benchmark::kMillisecond);
