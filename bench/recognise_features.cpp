#include <benchmark/benchmark.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <map>

#include "BlendKernel.h"
#include "FeaturesKernel.h"
#include "NormalFormKernel.h"
#include "RepetitionKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

// A plate with rows of 32 holes; the first row has round rims.
static const TopoDS_Shape& Plate(int rows) {
  static std::map<int, TopoDS_Shape> plates;
  TopoDS_Shape& plate = plates[rows];
  if (!plate.IsNull()) return plate;
  TopTools_ListOfShape arguments, tools;
  arguments.Append(BRepPrimAPI_MakeBox(330, 10 * rows + 10, 10).Shape());
  for (int row = 0; row < rows; ++row)
    for (int i = 0; i < 32; ++i)
      tools.Append(BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(10 + 10 * i, 10 + 10 * row, -1), gp::DZ()), 3, 12).Shape());
  BRepAlgoAPI_Cut cut;
  cut.SetArguments(arguments);
  cut.SetTools(tools);
  cut.Build();
  const TopoDS_Shape drilled = ToNormalForm(cut.Shape()).shape;
  std::vector<FilletRibbon> rims;
  const FaceGraph graph(drilled);
  for (const FaceGraph::Link& link : graph.Links()) {
    const gp_Pnt middle = MiddlePoint(link.edge);
    if (middle.Z() > 9.9 && middle.Y() > 11 && middle.Y() < 15 && FormOf(link.edge).kind == CurveKind::Circle)
      rims.push_back({{link.edge}, 0.5});
  }
  return plate = Fillet(drilled, rims).shape;
}

static void RecogniseFillets(benchmark::State& state) {
  const TopoDS_Shape& plate = Plate(static_cast<int>(state.range(0)));
  for (auto _ : state)
    if (RecogniseFillets(plate).ribbons.size() != 32) state.SkipWithError("wrong number of fillets");
}

static void RecogniseHolesInPatterns(benchmark::State& state) {
  const TopoDS_Shape& plate = Plate(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    const FaceGraph graph(plate);
    if (RecognisePatterns(graph, RecogniseForms(graph)).size() != 2) state.SkipWithError("wrong number of patterns");
  }
}

BENCHMARK(RecogniseFillets)->ArgName("rows")->Arg(3)->Arg(30)->Unit(benchmark::kMillisecond);
BENCHMARK(RecogniseHolesInPatterns)->ArgName("rows")->Arg(3)->Arg(30)->Unit(benchmark::kMillisecond);
