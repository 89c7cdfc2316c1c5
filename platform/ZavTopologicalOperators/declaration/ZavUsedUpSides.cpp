/*
 * Finds the places where two rounds or bevels meet without the side that would lie between them.
 * The features of the live body are gone through twice: first for those that rest on one side
 * only, then for those that do so once the cells of the first are left out of their sides. Their
 * faces are then looked up in a FaceGraph, and neighbours among them give the shared edge with a
 * normal for the missing side. Rounds take that normal from their own face, bevels have it worked
 * out from their widths by SideMissing.
 */
#include "ZavUsedUpSides.h"

#include <map>
#include <numbers>
#include <optional>

#include "Cells.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "OperatorKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "ZavLiveBody.h"

namespace {

// A round or bevel that rests on one side only, or else on the next one.
struct HalfRibbon {
  const ZavDeclarativeManifold* feature;
  ZavListPtrZavCellManifold side;
  double onSide = 0, onOther = 0;  // widths of a bevel, 0 of a round
};

// `others`: what lacks a side, and is none itself.
std::optional<HalfRibbon> HalfRibbonOf(ZavDeclarativeManifold& feature, const ZavListPtrZavCellManifold& others) {
  // A feature that is neither fillet nor chamfer leaves both sides empty and so falls out at the
  // comparison below.
  ZavListPtrZavCellManifold sides[2];
  double widths[2] = {0, 0};
  if (const ZavBoneFillet* fillet = feature.GetAsBoneFillet()) fillet->GetSupports(sides[0], sides[1]);
  if (const ZavBoneChamfer* chamfer = feature.GetAsBoneChamfer()) {
    constexpr int TwoLengths = 0;
    const ZavBoneChamfer::Definition& definition = chamfer->GetDefinition();
    // SideMissing needs both widths as lengths, so chamfers defined in another way are passed
    // over.
    if (definition.type != TwoLengths) return {};
    chamfer->GetSupports(sides[0], sides[1]);
    widths[0] = definition.firstValue, widths[1] = definition.secondValue;
  }
  for (ZavListPtrZavCellManifold& side : sides) side = side.Difference(others);
  // Exactly one side has to be left: with both there, nothing is missing, and with none, there is
  // nothing to measure from.
  if (sides[0].IsEmpty() == sides[1].IsEmpty()) return {};
  const int rest = sides[0].IsEmpty() ? 1 : 0;
  return HalfRibbon{&feature, sides[rest], widths[rest], widths[1 - rest]};
}

std::set<int> NumbersOf(const FaceGraph& graph, const ZavBody& body, const ZavListPtrZavCellManifold& manifolds) {
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  return NumbersOf(graph, ZavFacesOf(body, faces));
}

// How far a round leads from one of its sides towards the other.
double TurnOf(const TopoDS_Face& face) {
  const SurfaceKind kind = FormOf(face).kind;
  const FaceRange range(face);
  // On a torus, v is the angle around the tube, which is the way across the round; u runs along
  // it. Other kinds give 0, which matches neither a quarter nor a half turn.
  return kind == SurfaceKind::Cylinder ? range.Turn() : kind == SurfaceKind::Torus ? range.v2 - range.v1 : 0;
}

bool AreSameTurn(double one, double other) {
  return std::abs(one - other) < SmoothAngle;
}

// Where the missing side of a flat bevel has lain: its widths tell where it met the other one.
std::optional<gp_Dir> SideMissing(const FaceGraph& graph, const HalfRibbon& bevel, const std::set<int>& sides, int face,
                                  const gp_Pnt& end) {
  const gp_Dir out = OutwardNormal(graph.Face(face), end);
  for (const auto [track, side] : graph.Around(face)) {
    const CurveForm line = FormOf(graph.Edge(track));
    if (!sides.contains(side) || line.kind != CurveKind::Line || !IsFlat(graph.Face(side))) continue;
    const gp_Dir along = line.frame.Direction();
    const gp_Pnt start = line.frame.Location();
    // The part of the way from the line to `end` that is square to the line, so it does not matter
    // where on the line `start` lies.
    const gp_Vec across = gp_Vec(start, end) - gp_Vec(along) * gp_Vec(start, end).Dot(along);
    gp_Vec ahead = gp_Vec(along).Crossed(OutwardNormal(graph.Face(side), start));  // along the side, to its corner
    if (ahead.Dot(across) < 0) ahead.Reverse();
    // With widths 2 on the side and 3 on the other, `across` is 2 ahead and 3 down; taking off 2
    // ahead leaves 3 down, which lies in the missing side. Its length has to be the other width,
    // or this line is not the bevel's border.
    const gp_Vec missing = across - ahead * bevel.onSide;
    if (std::abs(missing.Magnitude() - bevel.onOther) > LengthTolerance) continue;
    const gp_Dir normal = gp_Vec(along).Crossed(missing);
    return normal.Dot(out) < 0 ? normal.Reversed() : normal;
  }
  return {};
}

}  // namespace

std::vector<UsedUpSide> ZavUsedUpSides(const ZavBody& body) {
  std::vector<UsedUpSide> found;
  std::vector<HalfRibbon> ribbons;
  ZavListPtrZavDeclarativeManifold features;
  if (const ZavLiveBody* live = body.GetLiveBody()) live->GetDeclarativeManifolds(features);
  ZavListPtrZavCellManifold halves;
  for (ZavDeclarativeManifold* feature : features)
    if (HalfRibbonOf(*feature, {})) halves.Append(feature->GetCellManifolds());
  // Without a feature that lacks a side by itself, the second pass would have nothing to leave
  // out.
  if (halves.IsEmpty()) return found;
  for (ZavDeclarativeManifold* feature : features)
    if (const auto ribbon = HalfRibbonOf(*feature, halves)) ribbons.push_back(*ribbon);
  const FaceGraph graph(ZavShapeOf(body));
  // Points into `ribbons`, which must not grow from here on.
  std::map<int, const HalfRibbon*> ribbonOf;
  for (const HalfRibbon& ribbon : ribbons)
    for (const int face : NumbersOf(graph, body, ribbon.feature->GetCellManifolds())) ribbonOf[face] = &ribbon;
  for (const auto& [face, ribbon] : ribbonOf) {
    const TopoDS_Face& own = graph.Face(face);
    const bool isRound = ribbon->onSide == 0;
    const double turn = isRound ? TurnOf(own) : 0;
    if (AreSameTurn(turn, std::numbers::pi))  // two equal rounds may be one face
      found.push_back({own, OutwardNormal(own, FaceRange(own).At(0.5, 0.5))});
    // An edge between two such faces is met from both, so it can be found twice, each time with
    // the normal that its own face gives.
    for (const auto [link, beside] : graph.Around(face)) {
      const auto next = ribbonOf.find(beside);
      if (next == ribbonOf.end()) continue;
      // Two quarter turns side by side make up the half turn that is looked for above in one face,
      // so they count even within one feature. Other neighbours from the same feature are just its
      // continuation.
      const bool areTwo = AreSameTurn(turn, std::numbers::pi / 2) && AreSameTurn(TurnOf(graph.Face(beside)), turn);
      if (next->second == ribbon && !areTwo) continue;
      const gp_Pnt middle = MiddlePoint(graph.Edge(link));
      const std::optional<gp_Dir> normal =
          isRound ? OutwardNormal(own, middle)
                  : SideMissing(graph, *ribbon, NumbersOf(graph, body, ribbon->side), face, middle);
      if (normal) found.push_back({graph.Edge(link), *normal});
    }
  }
  return found;
}
