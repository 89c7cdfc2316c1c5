// What it costs to take a fillet off a plate with many holes and to put it back, beside the kernel's own tools for it.

#include <benchmark/benchmark.h>

#include <BRepAlgoAPI_Defeaturing.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <map>

#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBodyKernel.h"
#include "ZavRiloInfra.h"
#include "ZavfynRemoveFeatureSettings.h"

namespace {

struct Plate {
  explicit Plate(int holes) {
    std::vector<Hole> places;
    for (int i = 0; i < holes; ++i) places.push_back({15.0 + 10 * (i % 10), 15.0 + 10 * (i / 10), 3});
    const double width = 20 + 10 * ((holes + 9) / 10);
    ZavBody* drilled = scene.Drilled(scene.Block(120, width, 10), places);
    const std::unique_ptr<ZavBRepToDRepOperator> recogniser(
        ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, scene.Filleted(drilled, {{120, 0, 5}}, 5)));
    recogniser->Run();
    body = recogniser->GetResult();
    fillet = FaceAt(body, {118.5, 1.5, 5});
  }
  static Plate& With(int holes) {
    static std::map<int, Plate> plates;
    return plates.try_emplace(holes, holes).first->second;
  }
  Scene scene;
  ZavBody* body;
  ZavFace* fillet;
};

void OffAndOnAgain(benchmark::State& state) {
  Plate& plate = Plate::With(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    ZavRiloInfra infra(plate.scene.factory, &plate.scene.configuration);
    ZavPersistentBody* input = infra.AppendInputBody(plate.body);
    ZavListPtrZavPersistentFace picked;
    infra.GetListOfPersistentFacesInContainer({plate.fillet}, input, picked);
    ZavPersistentBody* bared = infra.RemoveFeature(input, picked, ZavfynRemoveFeatureSettings(1));
    ZavPersistentBody* result = infra.RedoFeature(bared, 1, {input});
    if (!result || result == bared) state.SkipWithError("the fillet is lost");
    infra.RemoveIntermediateBodies({}, {});
  }
}

void KernelAlone(benchmark::State& state) {
  Plate& plate = Plate::With(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    BRepAlgoAPI_Defeaturing off;
    off.SetShape(ZavShapeOf(*plate.body));
    off.AddFaceToRemove(ZavFaceOf(*plate.fillet));
    off.Build();
    state.PauseTiming();  // a user would know the edge
    ZavBody* bared = ZavBodyOf(plate.scene.factory, off.Shape());
    const TopoDS_Edge edge = ZavEdgeOf(*EdgeNear(bared, {120, 0, 5}));
    state.ResumeTiming();
    BRepFilletAPI_MakeFillet on(off.Shape());
    on.Add(5, edge);
    on.Build();
    if (!on.IsDone()) state.SkipWithError("no fillet");
    plate.scene.factory.Remove(bared);
  }
}

BENCHMARK(OffAndOnAgain)->ArgName("holes")->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(KernelAlone)->ArgName("holes")->Arg(10)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
