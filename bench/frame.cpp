// What the pipelines around an edit cost, for one domain and for a whole body, beside the geometric edit that they
// wrap.

#include <benchmark/benchmark.h>

#include <map>

#include "BodyFaceMover.h"
#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavCellManifoldsManager.h"
#include "ZavRecognizers.h"
#include "ZavfynBodyUtil.h"

namespace {

// A plate with rows of ten holes and what is known of its features; its side x = 0 is moved.
struct Plate {
  explicit Plate(int holes) {
    std::vector<Hole> places;
    for (int i = 0; i < holes; ++i) places.push_back({10.0 + 10 * (i % 10), 10.0 + 10 * (i / 10), 3});
    ZavBody* drilled = scene.Drilled(scene.Block(110, 10 * ((holes + 9) / 10) + 10, 10), places);
    const std::unique_ptr<ZavBRepToDRepOperator> recogniser(
        ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, drilled));
    recogniser->Run();
    body = recogniser->GetResult();
    side = FaceAt(body, {0, 5, 5});
  }
  static Plate& With(int holes) {
    static std::map<int, Plate> plates;
    return plates.try_emplace(holes, holes).first->second;
  }
  Scene scene;
  ZavBody* body;
  ZavFace* side;
};

ZavBody* Edited(Plate& plate, ZavHoxJournalList& journal) {
  ZavMathPlane target;
  plate.side->GetSurface()->GetPlane(target);
  target.Translate({-2, 0, 0});
  const ZavTopData data(&plate.scene.configuration, &journal);
  auto op = ZavCreateFaceReplaceSurfaceOperator(&plate.scene.factory, &data, plate.body);
  op->Append(plate.side, plate.scene.factory.CreatePlane(target));
  return op->Run() == 0 ? op->GetResult() : nullptr;
}

void GeometricEdit(benchmark::State& state) {
  Plate& plate = Plate::With(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    ZavHoxJournalList journal;
    ZavBody* result = Edited(plate, journal);
    if (!result) state.SkipWithError("the edit failed");
    plate.scene.factory.Remove(result);
  }
}

// What the edit's result costs until it knows its features again.
void FeaturesCarriedOver(benchmark::State& state) {
  Plate& plate = Plate::With(static_cast<int>(state.range(0)));
  ZavHoxJournalList journal;
  ZavBody* result = Edited(plate, journal);
  for (auto _ : state) {
    ZavCellManifoldsManager manager(result, {plate.body}, &journal);
    for (auto& agent : ZavCreateBaseAgents()) manager.AddAgent(std::move(agent));
    if (manager.CreateImageManifolds() != S_OK) state.SkipWithError("no features");
  }
  plate.scene.factory.Remove(result);
}

void WholePipeline(benchmark::State& state) {
  Plate& plate = Plate::With(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    auto op = std::make_unique<FaceMover>(&plate.scene.factory, plate.scene.topData, plate.body,
                                          ZavListPtrZavFace{plate.side}, ZavMathVector(-2, 0, 0));
    op->SetDRepBehavior(&plate.scene.behavior);
    if (op->Run() != 0) state.SkipWithError("the edit failed");
    ZavBody* result = op->GetResult();
    op.reset();
    plate.scene.factory.Remove(result);
  }
}

void MoveOnBody(benchmark::State& state, Scene& scene, ZavBody* body, ZavFace* side) {
  for (auto _ : state) {
    auto op = std::make_unique<BodyFaceMover>(scene, body, ZavListPtrZavFace{side}, ZavMathVector(-2, 0, 0));
    if (op->Run() != 0) state.SkipWithError("the edit failed");
    ZavBody* result = op->GetResult();
    op.reset();
    scene.factory.Remove(result);
  }
}

void WholeBody(benchmark::State& state) {
  Plate& plate = Plate::With(static_cast<int>(state.range(0)));
  MoveOnBody(state, plate.scene, plate.body, plate.side);
}

// A row of blocks in one body; the first one is edited.
void ManyDomains(benchmark::State& state) {
  Scene scene;
  ZavListPtrZavDomain domains;
  for (int i = 0; i < state.range(0); ++i)
    ZavfynBodyUtil::GetAllDomains(scene.Block({20.0 * i, 0, 0}, {20.0 * i + 10, 10, 10}), domains);
  ZavBody* plain = ZavfynBodyUtil::CreateBodyWithDomains(domains, &scene.factory);
  const std::unique_ptr<ZavBRepToDRepOperator> recogniser(
      ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, plain));
  recogniser->Run();
  MoveOnBody(state, scene, recogniser->GetResult(), FaceAt(plain, {0, 5, 5}));
}

BENCHMARK(GeometricEdit)->ArgName("holes")->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(FeaturesCarriedOver)->ArgName("holes")->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(WholePipeline)->ArgName("holes")->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(WholeBody)->ArgName("holes")->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(ManyDomains)->ArgName("domains")->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace
