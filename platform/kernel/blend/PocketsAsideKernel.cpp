#include "PocketsAsideKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepPrimAPI_MakePrism.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "GainKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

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
                                        const std::vector<StripBeside>& strips) {
  struct Mouth {
    TopoDS_Shape border;
    gp_Dir inwards;
    double depth;  // to fill
  };
  std::vector<Mouth> mouths;
  const auto isBlended = [&](const TopoDS_Shape& border) {
    return std::ranges::any_of(strips, [&](const StripBeside& strip) { return CellsIn(border).Contains(strip.edge); });
  };
  const auto add = [&](const Mouth& mouth) {  // once, for the widest strip
    const auto known = std::ranges::find_if(mouths, [&](auto& each) { return each.border.IsSame(mouth.border); });
    if (known == mouths.end())
      mouths.push_back(mouth);
    else
      known->depth = std::max(known->depth, mouth.depth);
  };
  for (const auto& [edge, reach] : strips) {
    const int link = graph.FindLink(edge);
    Bnd_Box near = BoxOf(edge);
    near.Enlarge(reach + LengthTolerance);
    for (const int side : {graph.Links()[link].first, graph.Links()[link].second}) {
      const TopoDS_Face& face = graph.Face(side);
      if (!IsFlat(face) || face.NbChildren() < 2) continue;
      const TopoDS_Wire outer = BRepTools::OuterWire(face);
      for (const TopoDS_Shape& border : EachPart(face))
        if (!border.IsSame(outer) && !WideBoxOf(border).IsOut(near) && !isBlended(border) &&
            ComesNear(border, edge, reach))
          add({border, OutwardNormal(face, InnerParameter(face)).Reversed(), 2 * reach});
    }
  }
  std::vector<TopoDS_Shape> pockets;
  for (const auto& [border, inwards, depth] : mouths) {
    const TopoDS_Face lid = BRepBuilderAPI_MakeFace(TopoDS::Wire(border), true).Face();
    const TopoDS_Shape plug = BRepPrimAPI_MakePrism(lid, gp_Vec(inwards) * depth).Shape();
    const TopoDS_Shape open = Boolean(BooleanKind::Difference, plug, solid).shape;
    if (TopExp_Explorer(open, TopAbs_SOLID).More()) pockets.push_back(open);  // else something stands there
  }
  return pockets;
}

}  // namespace

std::optional<KernelResult> BlendOverPockets(const TopoDS_Shape& solid, const FaceGraph& graph,
                                             const std::vector<StripBeside>& strips,
                                             const std::function<KernelResult(const KernelResult& filled)>& blend) {
  return OrNone([&]() -> std::optional<KernelResult> {
    const std::vector<TopoDS_Shape> pockets = PocketsBeside(solid, graph, strips);
    if (pockets.empty()) return {};
    KernelResult steps{solid};
    for (const TopoDS_Shape& pocket : pockets) steps.Then(Boolean(BooleanKind::Union, steps.shape, pocket));
    steps.Then(blend(steps));
    for (const TopoDS_Shape& pocket : pockets) steps.Then(Boolean(BooleanKind::Difference, steps.shape, pocket));
    return ChangeIsSound(solid, steps.shape) ? std::optional(steps) : std::nullopt;
  });
}

}  // namespace kernel
