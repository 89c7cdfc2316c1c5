#include <benchmark/benchmark.h>

#include <iostream>
#include <set>
#include <sstream>

#include "Candidates.h"

// One search for the sequence that explains a body made up of 200 regions, among 30 candidates.
static void FindSequence(benchmark::State& state) {
  std::vector<unsigned> truth;
  const MadeUpBody body = BlockAmongDecoys(truth);
  for (auto _ : state) {
    std::ostringstream said;
    std::streambuf* standard = std::cout.rdbuf(said.rdbuf());
    const auto optimization = body.Optimization();
    optimization->optimizeFeatureTree({});
    const std::vector<unsigned> best = optimization->getBestSequence().getSequenceFeaturesIdx();
    std::cout.rdbuf(standard);
    if (std::set(best.begin(), best.end()) != std::set(truth.begin(), truth.end()))
      state.SkipWithError("wrong sequence");
  }
}
BENCHMARK(FindSequence)->Unit(benchmark::kMillisecond);
