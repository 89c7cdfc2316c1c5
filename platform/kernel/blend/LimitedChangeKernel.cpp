#include "LimitedChangeKernel.h"

#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "ExtendKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

// A side of a solid, with the history from an earlier one.
KernelResult SideOf(const KernelResult& now, const ChangeLimit& limit, KeptSide side) {
  const SplitOutcome split = SplitByBlades(now.shape, {{limit.skin, side}});
  if (split.sides[0].first.empty() && split.sides[0].second.empty())
    throw KernelFailure("the skin that limits the change does not go right through the solid", {limit.skin});
  KernelResult result;
  result.Then(now);
  result.Then(split.result);
  return result;
}

// Where cells of the inputs are after both ways have led to the same outcome.
KernelResult Together(const TopoDS_Shape& inputs, const KernelResult& one, const KernelResult& other) {
  KernelResult result{one.shape};
  const TopTools_IndexedMapOfShape there = CellsIn(result.shape);
  for (const TopAbs_ShapeEnum kind : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX})
    for (const TopoDS_Shape& cell : CellListOf(inputs, kind)) {
      std::vector<TopoDS_Shape> images;
      for (const KernelResult* way : {&one, &other})
        for (const TopoDS_Shape& image : ImagesOf(std::vector{cell}, *way->history))
          if (there.Contains(image) && !HasCell(images, image)) images.push_back(image);
      if (images.empty()) result.history->Remove(cell);
      if (images.size() == 1 && images[0].IsSame(cell)) continue;
      for (const TopoDS_Shape& image : images) result.history->AddModified(cell, image);
      for (const KernelResult* way : {&one, &other})
        for (const TopoDS_Shape& grown : way->history->Generated(cell))
          if (there.Contains(grown)) result.history->AddGenerated(cell, grown);
    }
  return result;
}

}  // namespace

KernelResult ChangeUpTo(const TopoDS_Shape& solid, const KernelResult& changed,
                        const std::vector<ChangeLimit>& limits) {
  const KernelResult same{solid};
  const TopoDS_Shape both = CompoundOf(std::vector<TopoDS_Shape>{solid, changed.shape});
  KernelResult result = changed;
  for (const ChangeLimit& limit : limits) {
    const KeptSide still = limit.changing == KeptSide::First ? KeptSide::Second : KeptSide::First;
    KernelResult changing = SideOf(result, limit, limit.changing), rest = SideOf(same, limit, still);
    std::vector<TopoDS_Shape> pieces;
    for (const TopoDS_Shape& side : {changing.shape, rest.shape})
      for (const TopoDS_Shape& piece : EachSolid(side)) pieces.push_back(piece);
    const KernelResult joined = Join(pieces);
    changing.Then(joined), rest.Then(joined);
    result = Together(both, changing, rest);
    if (OnlySolidOf(result.shape).IsNull()) throw KernelFailure("the change does not end at the skin", {limit.skin});
  }
  return result;
}

// --- Fillets ----------------------------------------------------------------------------------------------------

// How far a point lies on the side of a face that its normal points to, also beyond its border.
static double HeightOver(const TopoDS_Face& face, const gp_Pnt& point) {
  const gp_Pnt foot = PointAt(face, ProjectOnSurface(face, point).parameter);
  return gp_Vec(foot, point).Dot(OutwardNormal(face, foot));
}

KernelResult FilletUpTo(const TopoDS_Shape& solid, const FilletRibbon& ribbon, const std::vector<TopoDS_Face>& stops,
                        bool safe) {
  const KernelResult whole = Fillet(solid, {ribbon}, safe);
  std::vector<gp_Pnt> corners;  // of the fillet
  for (const TopoDS_Shape& edge : CellListOf(solid, TopAbs_EDGE))
    for (const TopoDS_Shape& face : whole.history->Generated(edge))
      for (const TopoDS_Vertex& corner : EachVertex(face)) corners.push_back(BRep_Tool::Pnt(corner));

  std::vector<ChangeLimit> limits;
  const double reach = std::sqrt(BoxOf(solid).SquareExtent());
  for (const TopoDS_Face& stop : stops) {
    const double side = HeightOver(stop, MiddlePoint(ribbon.edges[0])) > 0 ? 1 : -1;
    const auto isBeyond = [&](const gp_Pnt& corner) { return side * HeightOver(stop, corner) < -LengthTolerance; };
    if (std::ranges::none_of(corners, isBeyond)) continue;
    const SkinGrowth growth{.length = reach, .closesHoles = true};
    limits.push_back({ExtendSkin(stop, {}, growth).shape, side > 0 ? KeptSide::First : KeptSide::Second});
  }
  return ChangeUpTo(solid, whole, limits);
}

}  // namespace kernel
