#include "PocketsAsideKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <map>

#include "Cells.h"
#include "CombineKernel.h"
#include "GainKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "RibbonGroups.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

// How far a round reaches into the faces beside its edge.
double ReachAt(const FaceGraph& graph, int link, double radius) {
  return radius * std::abs(std::tan(BendAt(graph, link) / 2));
}

bool ComesNear(const TopoDS_Shape& border, const TopoDS_Edge& edge, double reach) {
  constexpr int Places = 8;
  return std::ranges::any_of(EachPart<TopoDS_Edge>(border), [&](const TopoDS_Edge& other) {
    for (int i = 0; i < Places; i++)
      if (ProjectOnEdge(edge, PointAt(other, double(i) / Places)).distance < reach + LengthTolerance) return true;
    return false;
  });
}

// What is open below the inner borders of flat faces, where these come near to the edges.
std::vector<TopoDS_Shape> PocketsBeside(const TopoDS_Shape& solid, const FaceGraph& graph,
                                        const std::vector<FilletRibbon>& ribbons) {
  std::map<TopoDS_TShape*, std::pair<TopoDS_Shape, gp_Vec>> mouths;  // how deep to fill them
  for (const FilletRibbon& ribbon : ribbons)
    for (const TopoDS_Edge& edge : AllEdgesOf<FilletRibbon>(graph, {ribbon})) {
      const int link = graph.FindLink(edge);
      const double reach = ReachAt(graph, link, ribbon.radius);
      Bnd_Box near = BoxOf(edge);
      near.Enlarge(reach);
      for (const int side : {graph.Links()[link].first, graph.Links()[link].second}) {
        const TopoDS_Face& face = graph.Face(side);
        if (!IsFlat(face) || face.NbChildren() < 2) continue;
        const TopoDS_Wire outer = BRepTools::OuterWire(face);
        for (const TopoDS_Shape& border : EachPart(face))
          if (!border.IsSame(outer) && !WideBoxOf(border).IsOut(near) && ComesNear(border, edge, reach))
            mouths[border.TShape().get()] = {border, gp_Vec(OutwardNormal(face, InnerParameter(face))) * (-2 * reach)};
      }
    }
  std::vector<TopoDS_Shape> pockets;
  for (const auto& [key, mouth] : mouths) {
    const TopoDS_Face lid = BRepBuilderAPI_MakeFace(TopoDS::Wire(mouth.first), true).Face();
    const TopoDS_Shape plug = BRepPrimAPI_MakePrism(lid, mouth.second).Shape();
    const TopoDS_Shape open = Boolean(BooleanKind::Difference, plug, solid).shape;
    if (TopExp_Explorer(open, TopAbs_SOLID).More()) pockets.push_back(open);  // else something stands there
  }
  return pockets;
}

}  // namespace

std::optional<KernelResult> FilletOverPockets(
    const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<FilletRibbon>& ribbons,
    const std::function<KernelResult(const TopoDS_Shape&, const std::vector<FilletRibbon>&)>& round) {
  return OrNone([&]() -> std::optional<KernelResult> {
    const std::vector<TopoDS_Shape> pockets = PocketsBeside(solid, graph, ribbons);
    if (pockets.empty()) return {};
    KernelResult steps{solid};
    for (const TopoDS_Shape& pocket : pockets) steps.Then(Boolean(BooleanKind::Union, steps.shape, pocket));
    std::vector<FilletRibbon> now = ribbons;
    for (FilletRibbon& ribbon : now) ribbon.edges = ImagesOf(ribbon.edges, *steps.history);
    steps.Then(round(steps.shape, now));
    for (const TopoDS_Shape& pocket : pockets) steps.Then(Boolean(BooleanKind::Difference, steps.shape, pocket));
    return ChangeIsSound(solid, steps.shape) ? std::optional(steps) : std::nullopt;
  });
}

}  // namespace kernel
