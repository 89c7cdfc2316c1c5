// What it costs to move one face of a plate with many holes through the operator that callers use, features, journal
// and all, beside what they would do with the kernel alone: sweep the face, join the prism, merge the seams.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <fstream>
#include <map>

#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

constexpr double Distance = 2;

double MemoryInUse() {
  return double(mallinfo2().uordblks + mallinfo2().hblkhd);
}

// Of the whole process, in bytes, since it was last forgotten.
double PeakMemory() {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;)
    if (word == "VmHWM:") return status >> word, 1024 * std::stod(word);
  return 0;
}
void ForgetPeakMemory() {
  malloc_trim(0);
  std::ofstream("/proc/self/clear_refs") << "5";
}

// Rows of ten holes. One end of the side that moves may be rounded.
struct Plate {
  Plate(int holes, bool isRounded) {
    std::vector<Hole> places;
    for (int i = 0; i < holes; ++i) places.push_back({15.0 + 10 * (i % 10), 15.0 + 10 * (i / 10), 3});
    const double width = 20 + 10 * ((holes + 9) / 10);
    ZavBody* plain = scene.Drilled(scene.Block(120, width, 10), places);
    if (isRounded) plain = scene.Filleted(plain, {{120, 0, 5}}, 5);
    const std::unique_ptr<ZavBRepToDRepOperator> recogniser(
        ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, plain));
    recogniser->SetDRepBehavior(&scene.behavior);
    recogniser->Run();
    body = recogniser->GetResult();
    side = FaceAt(body, {120, width / 2, 5});
    const double before = MemoryInUse();
    ZavGeoFactory copies;
    ZavBodyOf(copies, BRepBuilderAPI_Copy(ZavShapeOf(*plain)).Shape());
    memory = MemoryInUse() - before;
  }
  static Plate& With(int holes, bool isRounded = false) {
    static std::map<std::pair<int, bool>, Plate> plates;
    return plates.try_emplace({holes, isRounded}, holes, isRounded).first->second;
  }
  Scene scene;
  ZavBody* body;
  ZavFace* side;
  double memory;  // of the body alone
};

void Move(benchmark::State& state, Plate& plate) {
  ForgetPeakMemory();
  const double before = PeakMemory();
  for (auto _ : state) {
    ZavHoxJournalList journal(&plate.scene.configuration);
    const ZavTopData data(&plate.scene.configuration, &journal);
    auto op = ZavCreateRiloShapeTransformFaceOpe(&plate.scene.factory, &data, plate.body, ZavListPtrZavFace{plate.side},
                                                 ZavMathTransformation(ZavMathVector(Distance, 0, 0)));
    op->SetDRepBehavior(&plate.scene.behavior);
    if (op->Run() != 0) state.SkipWithError("the edit failed");
    ZavBody* result = op->GetResult();
    op.reset();
    plate.scene.factory.Remove(result);
  }
  state.counters["memory/body"] = (PeakMemory() - before) / plate.memory;
}

void MoveFace(benchmark::State& state) {
  Move(state, Plate::With(int(state.range(0))));
}
void MoveFaceBesideFillet(benchmark::State& state) {
  Move(state, Plate::With(int(state.range(0)), true));
}

void SweepFuseMerge(benchmark::State& state) {
  Plate& plate = Plate::With(int(state.range(0)));
  for (auto _ : state) {
    BRepPrimAPI_MakePrism prism(ZavFaceOf(*plate.side), gp_Vec(Distance, 0, 0));
    BRepAlgoAPI_Fuse fuse(ZavShapeOf(*plate.body), prism.Shape());
    ShapeUpgrade_UnifySameDomain merge(fuse.Shape());
    merge.Build();
    benchmark::DoNotOptimize(merge.Shape());
  }
}

BENCHMARK(MoveFace)->ArgName("holes")->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(MoveFaceBesideFillet)->ArgName("holes")->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(SweepFuseMerge)->ArgName("holes")->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace
