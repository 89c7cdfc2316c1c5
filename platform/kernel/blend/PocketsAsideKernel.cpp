/*
 * Blends edges as if holes close to them were not there. PocketsBeside looks on the flat faces
 * beside each edge for inner borders within reach, and OpenBehind turns each into a body of the
 * empty space behind it. BlendOverPockets unites these bodies with the solid, calls `blend`, and
 * takes the same bodies away again, while one history runs through all steps.
 */
#include "PocketsAsideKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakeBox.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

bool ComesNear(const TopoDS_Shape& border, const TopoDS_Edge& edge, double reach) {
  constexpr int Places = 8;
  return std::ranges::any_of(EachPart<TopoDS_Edge>(border), [&](const TopoDS_Edge& other) {
    // Tries shares 0, 1/8 and so on up to 7/8 of each border edge, not 1. This is a sampling: a
    // border that comes within reach just between two places is not noticed.
    for (int i = 0; i < Places; i++)
      if (ProjectOnEdge(edge, PointAt(other, double(i) / Places)).distance < reach + LengthTolerance) return true;
    return false;
  });
}

// What is open behind the border of a pocket, so deep. Its walls are those of the solid, however they lean to the side.
TopoDS_Shape OpenBehind(const TopoDS_Shape& border, const gp_Dir& inwards, double depth, const TopoDS_Shape& solid) {
  // A point within the mouth, on its plane. It becomes the origin of the frame and later picks the
  // right piece.
  const gp_Pnt inside = InnerPoint(BRepBuilderAPI_MakeFace(TopoDS::Wire(border), true).Face());
  const gp_Ax3 frame(inside, inwards);
  gp_Trsf level;
  // Takes the border into the frame, where the mouth lies at height 0 and the pocket goes up along
  // Z, so that a plain box can be built over it.
  level.SetTransformation(frame);
  Bnd_Box mouth = BoxOf(border.Moved(level));
  // Grows to each side by the depth, which is what a wall leaning outwards by 45 degrees gains
  // over that depth. A mouth of 10 by 6 with depth 4 gives a room of about 18 by 14 by 4.
  mouth.Enlarge(depth);  // it may get wider
  const gp_Pnt low = mouth.CornerMin(), high = mouth.CornerMax();
  const TopoDS_Shape room = BRepPrimAPI_MakeBox({low.X(), low.Y(), 0}, {high.X(), high.Y(), depth}).Solid();
  const TopoDS_Shape there = BRepBuilderAPI_Transform(room, level.Inverted(), true).Shape();
  // The room less the solid may fall into several pieces, such as neighbouring holes. The one
  // wanted holds a point just behind the mouth, at a hundredth of the depth: 0.04 for a depth of
  // 4.
  const gp_Pnt behind = inside.Translated(gp_Vec(inwards) * (0.01 * depth));
  for (const TopoDS_Shape& open : EachSolid(Boolean(BooleanKind::Difference, there, solid).shape))
    if (LocateInSolid(open, behind) < 0) return open;
  return {};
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
  // A border with an edge that is to be blended itself must stay open, or that edge would vanish
  // in the filling.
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
      // A face with a single child has no inner border, and so no pocket in it.
      if (!IsFlat(face) || face.NbChildren() < 2) continue;
      const TopoDS_Wire outer = BRepTools::OuterWire(face);
      for (const TopoDS_Shape& border : EachPart(face))
        if (!border.IsSame(outer) && !WideBoxOf(border).IsOut(near) && !isBlended(border) &&
            ComesNear(border, edge, reach))
          add({border, OutwardNormal(face, InnerParameter(face)).Reversed(), 2 * reach});
    }
  }
  std::vector<TopoDS_Shape> pockets;
  // The depth is twice the reach. Where strips of reach 3 and 5 come near the same border, it is
  // filled once, 10 deep.
  for (const auto& [border, inwards, depth] : mouths)
    if (const TopoDS_Shape open = OpenBehind(border, inwards, depth, solid); !open.IsNull())
      pockets.push_back(open);  // else something stands there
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
    // Pockets were measured on the solid as it came; the same bodies serve to fill and to open, so
    // the openings get their old walls back.
    for (const TopoDS_Shape& pocket : pockets) steps.Then(Boolean(BooleanKind::Union, steps.shape, pocket));
    if (OnlySolidOf(steps.shape).IsNull()) return {};  // it has not filled the pocket, which would be found again
    // `blend` gets the filled solid along with the history that leads to it, by which it can find
    // its edges there.
    steps.Then(blend(steps));
    // What the blend has laid across a mouth is cut away here together with the filling.
    for (const TopoDS_Shape& pocket : pockets) steps.Then(Boolean(BooleanKind::Difference, steps.shape, pocket));
    steps.Then(ToNormalForm(steps.shape, OldCells(solid, TopAbs_EDGE, *steps.history)));  // walls are whole again
    return ChangeIsSound(solid, steps.shape) ? std::optional(steps) : std::nullopt;
  });
}

}  // namespace kernel
