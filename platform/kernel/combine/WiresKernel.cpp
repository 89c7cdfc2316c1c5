#include "WiresKernel.h"

#include <GCPnts_AbscissaPoint.hxx>
#include <GCPnts_UniformAbscissa.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeExtend_WireData.hxx>
#include <ShapeFix_Wire.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>

#include "KernelBasics.h"
#include "OutcomeKernel.h"

inline namespace kernel {

KernelResult JoinWires(const std::vector<TopoDS_Shape>& pieces, double tolerance) {
  Handle(ShapeExtend_WireData) chain = new ShapeExtend_WireData;
  for (const TopoDS_Shape& piece : pieces)
    for (TopExp_Explorer edge(piece, TopAbs_EDGE); edge.More(); edge.Next()) chain->Add(TopoDS::Edge(edge.Current()));
  if (chain->NbEdges() == 0) throw KernelFailure("there is nothing to join");

  Handle(ShapeBuild_ReShape) changes = new ShapeBuild_ReShape;
  ShapeFix_Wire fix;
  fix.SetContext(changes);
  fix.Load(chain);
  fix.SetPrecision(tolerance);
  fix.FixReorder();
  fix.FixConnected(tolerance);
  for (int i = 2; i <= chain->NbEdges(); ++i)
    if (!TopExp::LastVertex(chain->Edge(i - 1), true).IsSame(TopExp::FirstVertex(chain->Edge(i), true)))
      throw KernelFailure("the pieces do not make one chain", pieces);
  return OutcomeOf(pieces, fix.Wire(),
                   {[&](const TopoDS_Shape& cell) {
                      TopTools_ListOfShape image;
                      image.Append(changes->Apply(cell));
                      return image;
                    },
                    [](const TopoDS_Shape&) { return TopTools_ListOfShape(); }});
}

std::vector<gp_Pnt> PointsAlong(const TopoDS_Edge& edge, double sag, double step) {
  constexpr int Most = 1'000'000;
  const BRepAdaptor_Curve curve(edge);
  const double length = GCPnts_AbscissaPoint::Length(curve);
  for (double pieces = std::max(1., std::ceil(length / step * (1 - 1e-9)));;) {
    if (!(pieces < Most)) throw KernelFailure("the edge needs too many points", {edge});
    const GCPnts_UniformAbscissa places(curve, static_cast<int>(pieces) + 1, curve.FirstParameter(),
                                        curve.LastParameter());
    if (!places.IsDone()) throw KernelFailure("the edge cannot be measured", {edge});
    std::vector<gp_Pnt> points;
    double farthest = 0;
    for (int i = 1; i <= places.NbPoints(); ++i) {
      points.push_back(curve.Value(places.Parameter(i)));
      if (i == 1) continue;
      const gp_Pnt &from = points[i - 2], &to = points[i - 1];
      const gp_Vec chord(from, to);
      for (double fraction : {0.25, 0.5, 0.75}) {  // an S crosses its chord in the middle
        const double at = places.Parameter(i - 1) + fraction * (places.Parameter(i) - places.Parameter(i - 1));
        const gp_Vec between(from, curve.Value(at));
        farthest = std::max(farthest, chord.Magnitude() > 0 ? between.Crossed(chord).Magnitude() / chord.Magnitude()
                                                            : between.Magnitude());
      }
    }
    if (farthest <= sag) return points;
    // The distance falls with the square of the number of pieces.
    pieces = std::ceil(pieces * std::clamp(std::sqrt(farthest / sag), 1.1, 16.));
  }
}

}  // namespace kernel
