/*
 * Works out the body that sinking faces take out of a solid when walls beside them are lower than
 * the way. WallsUsedUp first gives up on whatever does not fit: no shift from ShiftOf, a face that
 * does not sink, a wall that does not run along the way or leads on to an unsuitable face. Then it
 * sweeps the old faces as one skin, WholeOf joins the prisms, and the result ties old faces and
 * edges to their places at the far end.
 */
#include "UsedUpWallsKernel.h"

#include <BRepBuilderAPI_MakeSolid.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "CompanionsKernel.h"
#include "CornerReach.h"
#include "GainKernel.h"

inline namespace kernel {

namespace {

// The solid that a skin sweeps over: the prisms of its faces without the walls between them.
TopoDS_Shape WholeOf(const TopoDS_Shape& prisms) {
  TopTools_IndexedDataMapOfShapeListOfShape owners;
  // The map ignores orientation, so a face between two prisms is found under both and has two
  // owners; those with one owner form the outside.
  TopExp::MapShapesAndAncestors(prisms, TopAbs_FACE, TopAbs_SOLID, owners);
  TopoDS_Shell shell;
  BRep_Builder builder;
  builder.MakeShell(shell);
  for (TopExp_Explorer solid(prisms, TopAbs_SOLID); solid.More(); solid.Next())
    for (TopExp_Explorer face(solid.Current(), TopAbs_FACE); face.More(); face.Next())
      if (owners.FindFromKey(face.Current()).Extent() == 1) builder.Add(shell, face.Current());
  // An open shell encloses nothing that could be subtracted; the null shape then makes WallsUsedUp
  // return nothing.
  shell.Closed(BRep_Tool::IsClosed(shell));
  if (!shell.Closed()) return {};
  const TopoDS_Shape whole = BRepBuilderAPI_MakeSolid(shell).Solid();
  return MeasureVolume(whole).amount < 0 ? whole.Reversed() : whole;
}

}  // namespace

std::optional<UsedUpWalls> WallsUsedUp(FaceChanges& changes, const std::set<int>& bevels) {
  const std::shared_ptr<const gp_Trsf> motion = ShiftOf(changes);
  if (!motion) return {};
  const gp_Vec way = motion->TranslationPart();
  if (way.Magnitude() < LengthTolerance) return {};
  std::set<int> walls, usedUp;
  for (const auto& [face, change] : changes.All()) {
    const TopoDS_Face& sinking = changes.graph.Face(face);
    // Each moving face must go against its outward normal, into the material; one that slides
    // sideways or rises ends the attempt.
    if (way.Dot(OutwardNormal(sinking, InnerParameter(sinking))) > -LengthTolerance * way.Magnitude()) return {};
    for (int link : changes.graph.LinksOf(face)) {
      const int beside = changes.graph.Across(link, face);
      if (beside < 0) return {};
      if (!changes.Of(beside)) walls.insert(beside);
    }
  }
  for (const int wall : walls) {
    if (!RunsAlong(changes.OldSheetOf(wall), *motion)) return {};
    const auto [low, high] = CornerReach(changes.graph.Face(wall), way);
    // For a way of 3, a wall that reaches over 2 is used up, while one of exactly 3 stays.
    if (high - low < way.Magnitude()) usedUp.insert(wall);
  }
  const auto isOtherSide = [&](int face) {
    const TopoDS_Face& flat = changes.graph.Face(face);
    return IsFlat(flat) && gp_Dir(way).IsEqual(OutwardNormal(flat, InnerParameter(flat)), SmoothAngle / 100);
  };
  const auto facesIt = [&](int bevel) {  // as around the floor of a pocket, where a ridge would be left
    const TopoDS_Face& face = changes.graph.Face(bevel);
    return !changes.Of(bevel) && way.Dot(OutwardNormal(face, InnerParameter(face))) < 0;
  };
  for (const int wall : usedUp)
    for (int link : changes.graph.LinksOf(wall)) {
      const int beside = changes.graph.Across(link, wall);
      if (usedUp.contains(beside) || changes.Of(beside) || isOtherSide(beside)) continue;
      if (!bevels.contains(beside) || facesIt(beside)) return {};
    }
  if (usedUp.empty()) return {};

  TopoDS_Shell skin;
  BRep_Builder builder;
  builder.MakeShell(skin);
  for (const auto& [face, change] : changes.All()) builder.Add(skin, changes.graph.Face(face));
  BRepPrimAPI_MakePrism prism(skin, way);
  UsedUpWalls result{{{WholeOf(prism.Shape()), BooleanKind::Difference}, {}, {}}, {}};
  if (result.sunk.space.region.IsNull()) return {};
  for (const auto& [face, change] : changes.All()) {
    const TopoDS_Face& old = changes.graph.Face(face);
    result.sunk.next.Bind(old, prism.LastShape(old));
    // Neighbouring faces share edges, so an edge may come up twice; the first binding is kept.
    for (TopExp_Explorer edge(old, TopAbs_EDGE); edge.More(); edge.Next())
      if (!result.sunk.next.IsBound(edge.Current()))
        result.sunk.next.Bind(edge.Current(), prism.LastShape(edge.Current()));
  }
  for (const int wall : usedUp) result.walls.push_back(changes.graph.Face(wall));
  return result;
}

}  // namespace kernel
