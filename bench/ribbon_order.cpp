#include <benchmark/benchmark.h>

#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <map>

#include "BlendKernel.h"
#include "FaceGraph.h"
#include "NormalFormKernel.h"
#include "ShapeQueriesKernel.h"
#include "Solids.h"
#include "SurfaceFormKernel.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBodyKernel.h"
#include "ZavIntraFeatureOrder.h"
#include "ZavLiveBody.h"

// A plate with rows of ten round pads, each with a fillet around its foot.
static ZavBody* Plate(Scene& scene, int nbPads) {
  static std::map<int, TopoDS_Shape> plates;
  TopoDS_Shape& plate = plates[nbPads];
  if (plate.IsNull()) {
    TopTools_ListOfShape arguments, tools;
    arguments.Append(BRepPrimAPI_MakeBox(110, 10 * (nbPads / 10) + 10, 5).Shape());
    for (int i = 0; i < nbPads; ++i)
      tools.Append(
          BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(10 + 10 * (i % 10), 10 + 10 * (i / 10), 2), gp::DZ()), 3, 8).Shape());
    BRepAlgoAPI_Fuse fuse;
    fuse.SetArguments(arguments);
    fuse.SetTools(tools);
    fuse.Build();
    const TopoDS_Shape padded = ToNormalForm(fuse.Shape()).shape;
    std::vector<FilletRibbon> feet;
    const FaceGraph graph(padded);
    for (const FaceGraph::Link& link : graph.Links())
      if (std::abs(MiddlePoint(link.edge).Z() - 5) < 1e-6 && FormOf(link.edge).kind == CurveKind::Circle)
        feet.push_back({{link.edge}, 1});
    plate = Fillet(padded, feet).shape;
  }
  const std::unique_ptr<ZavBRepToDRepOperator> op(
      ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, ZavBodyOf(scene.factory, plate)));
  return op->Run() == 0 ? op->GetResult() : nullptr;
}

static void OrderRibbons(benchmark::State& state) {
  const int nbPads = static_cast<int>(state.range(0));
  Scene scene;
  ZavBody* plate = Plate(scene, nbPads);
  ZavListPtrZavDeclarativeManifold features, fillets, next;
  plate->GetLiveBody()->GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features)
    if (feature->GetAsBoneFillet()) fillets.Append(feature);
  const ZavTopData data(&scene.configuration);
  for (auto _ : state) {
    const std::unique_ptr<ZavIntraFeatureOrder> order(ZavCreateIntraFeatureOrder(&scene.factory, &data, plate));
    order->SetContext(ZavIntraFeatureOrder::RemoveFeature);
    order->AddInputDeclarativeManifolds(fillets);
    order->RunAndCatch();
    order->GetResultDeclarativeManifolds(next);
    if (next.Size() != nbPads) state.SkipWithError("wrong number of fillets");
  }
}

BENCHMARK(OrderRibbons)->ArgName("ribbons")->Arg(10)->Arg(100)->Arg(500)->Unit(benchmark::kMillisecond);
