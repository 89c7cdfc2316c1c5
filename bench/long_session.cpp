// What stays in memory of edits that were taken back: kept for histories, or forgotten.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include "Solids.h"
#include "ZavForgetRemoved.h"
#include "ZavRiloShapeTransformFaceOpe.h"

static void TryFaceAgainAndAgain(benchmark::State& state) {
  Scene scene;
  ZavBody* body = scene.Drilled(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5), {{25, 30, 5}, {75, 30, 5}});
  const ZavListPtrZavFace side{FaceAt(body, {50, 0, 10})};
  const auto tryOnce = [&](double distance) {
    ZavHoxJournalList journal(&scene.configuration);
    ZavTopData data(&scene.configuration, &journal);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &data, body, side,
                                                         ZavMathTransformation(ZavMathVector(0, -distance, 0)));
    move->SetDRepBehavior(&scene.behavior);
    if (move->Run() != 0) state.SkipWithError("refused");
    scene.factory.Remove(move->GetResult());
  };
  tryOnce(1);
  const auto before = mallinfo2().uordblks;
  double distance = 1;
  for (auto _ : state) {
    tryOnce(distance += 0.001);
    if (state.range(0)) ZavForgetRemoved(scene.factory);
  }
  state.counters["bytes kept for each edit"] =
      (double(mallinfo2().uordblks) - double(before)) / double(state.iterations());
}
BENCHMARK(TryFaceAgainAndAgain)->ArgName("forget")->Arg(0)->Arg(1)->Iterations(1000)->Unit(benchmark::kMillisecond);
