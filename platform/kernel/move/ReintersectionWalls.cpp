// Where walls are used up between what moves and what lies beyond them.

#include <BRepBuilderAPI_MakeSolid.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTools_ReShape.hxx>

#include "BoxKernel.h"
#include "Cells.h"
#include "CompanionsKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "Reintersection.h"
#include "ShapeBasics.h"

inline namespace kernel {

namespace {

struct LowWall {
  int face, kept, given;  // of its borders with what moves and with what that meets, a floor or top gives up its own
  std::vector<int> upright;
};

// Whether a face ends a wall where a moved one may get past it. The floor of a recess does below a bevel. A flat face
// gets onto the bevel or round of what stands on it, not onto an end that lies level with it, nor past the whole.
bool MayEnd(FaceChanges& changes, int near, int moved, int end, const gp_Trsf& motion) {
  if (end < 0 || changes.Of(end)) return false;
  if (changes.bevels.contains(moved)) return IsFlat(changes.graph.Face(end));
  const Sheet& sheet = changes.OldSheetOf(end);
  const gp_Vec way = motion.TranslationPart();
  const double place = gp_Vec(changes.OldPoint(near, 0).XYZ()).Dot(way) / way.Magnitude() + way.Magnitude();
  return !RunsAlong(sheet, motion) && CornerReach(changes.graph.Face(end), way).second > place + LengthTolerance &&
         (sheet.Type() != GeomAbs_Plane || !sheet.Adaptor().Plane().Axis().Direction().IsParallel(way, SmoothAngle));
}

// A wall along the way of the bevel or flat face beside it that reaches less far than this moves.
std::optional<LowWall> LowWallBeside(FaceChanges& changes, int near, int moved) {
  const int face = changes.graph.Across(near, moved);
  const FaceChange* change = changes.Of(moved);
  if (face < 0 || changes.Of(face) || !change || !change->IsShift() || changes.graph.LinksOf(face).size() != 4 ||
      !RunsAlong(changes.OldSheetOf(face), *change->motion))
    return {};
  const gp_Vec way = change->motion->TranslationPart();
  const auto [low, high] = CornerReach(changes.graph.Face(face), way);
  if (high - low > way.Magnitude() + LengthTolerance) return {};
  const auto isAhead = [&](int link, double at) {
    return gp_Vec(changes.OldPoint(near, 0), changes.OldPoint(link, at)).Dot(way) > (high - low) / 2 * way.Magnitude();
  };
  int far = -1;
  std::vector<int> upright;
  for (const int link : changes.graph.LinksOf(face)) {
    if (link == near) continue;
    if (isAhead(link, 0) && isAhead(link, 1) &&
        MayEnd(changes, near, moved, changes.graph.Across(link, face), *change->motion))
      far = link;
    else
      upright.push_back(link);
  }
  if (upright.size() != 2) return {};
  return changes.bevels.contains(moved) ? LowWall{face, near, far, upright} : LowWall{face, far, near, upright};
}

// The border that is kept takes the place of the other one, beside which it lies for now.
void LetMeet(FaceChanges& changes, const LowWall& wall, BRepTools_ReShape& exchanged) {
  const auto edgeOf = [&](int link) { return changes.Link(link).edge.Oriented(TopAbs_FORWARD); };
  const auto alongOf = [&](int link) { return gp_Vec(changes.OldPoint(link, 0), changes.OldPoint(link, 1)); };
  const bool runsAlong = alongOf(wall.kept).Dot(alongOf(wall.given)) > 0;
  exchanged.Replace(edgeOf(wall.given), edgeOf(wall.kept).Oriented(runsAlong ? TopAbs_FORWARD : TopAbs_REVERSED));
}

// The solid without walls that are lower than the way of the face beside them. The bevel around a shallow pocket ends
// on the floor then, and a top gets onto the bevels of a pad that stands on it. The new border still lies where the old
// one of the bevel was. `onlyByBevels` is for parts of a way: a top may get past the whole pad on the rest. Null where
// there are none.
KernelResult WithoutLowWalls(const TopoDS_Shape& solid, FaceChanges& changes, bool onlyByBevels) {
  std::vector<LowWall> walls;
  for (const auto& [face, change] : changes.All())
    if (changes.bevels.contains(face) || (!onlyByBevels && IsFlat(changes.graph.Face(face))))
      for (const int link : changes.graph.LinksOf(face))
        if (const auto wall = LowWallBeside(changes, link, face)) walls.push_back(*wall);
  if (walls.empty()) return {};
  BRepTools_ReShape exchanged;
  for (const LowWall& wall : walls) {
    exchanged.Remove(changes.graph.Face(wall.face));
    LetMeet(changes, wall, exchanged);
    const std::vector<TopoDS_Vertex> given = changes.EndsOf(wall.given);
    for (const int link : wall.upright) {
      const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
      const int own = HasCell(given, ends[0]) ? 0 : 1;
      if (exchanged.IsRecorded(changes.Link(link).edge)) continue;
      exchanged.Remove(changes.Link(link).edge);
      exchanged.Replace(ends[own].Oriented(TopAbs_FORWARD), ends[1 - own].Oriented(TopAbs_FORWARD));
    }
  }
  return StepOf(solid, exchanged);
}

// The solid that a skin sweeps over: the prisms of its faces without the walls between them.
TopoDS_Shape WholeOf(const TopoDS_Shape& prisms) {
  TopTools_IndexedDataMapOfShapeListOfShape owners;
  TopExp::MapShapesAndAncestors(prisms, TopAbs_FACE, TopAbs_SOLID, owners);
  TopoDS_Shell shell;
  BRep_Builder builder;
  builder.MakeShell(shell);
  for (const TopoDS_Shape& solid : EachSolid(prisms))
    for (const TopoDS_Face& face : EachFace(solid))
      if (owners.FindFromKey(face).Extent() == 1) builder.Add(shell, face);
  shell.Closed(BRep_Tool::IsClosed(shell));
  if (!shell.Closed()) return {};
  const TopoDS_Shape whole = BRepBuilderAPI_MakeSolid(shell).Solid();
  return MeasureVolume(whole).amount < 0 ? whole.Reversed() : whole;
}

// What a face takes away together with the bevels around it, where they sink along walls into those of the other side,
// or into that side, as a countersink does.
struct UsedUpWalls {
  SweptPrism sunk;
  std::vector<TopoDS_Face> walls;  // of which nothing is left
};

// Nothing where no wall is used up, or one leads on to something else than a bevel.
std::optional<UsedUpWalls> WallsUsedUp(FaceChanges& changes, const std::set<int>& bevels) {
  const std::shared_ptr<const gp_Trsf> motion = ShiftOf(changes);
  if (!motion) return {};
  const gp_Vec way = motion->TranslationPart();
  if (way.Magnitude() < LengthTolerance) return {};
  std::set<int> walls, usedUp;
  for (const auto& [face, change] : changes.All()) {
    const TopoDS_Face& sinking = changes.graph.Face(face);
    if (way.Dot(OutwardNormal(sinking, InnerParameter(sinking))) > -LengthTolerance * way.Magnitude()) return {};
    for (int beside : changes.graph.NeighboursOf(face)) {
      if (beside < 0) return {};
      if (!changes.Of(beside)) walls.insert(beside);
    }
  }
  for (const int wall : walls) {
    if (!RunsAlong(changes.OldSheetOf(wall), *motion)) return {};
    const auto [low, high] = CornerReach(changes.graph.Face(wall), way);
    if (high - low < way.Magnitude()) usedUp.insert(wall);
  }
  const auto isOtherSide = [&](int face) {
    const TopoDS_Face& flat = changes.graph.Face(face);
    return IsFlat(flat) && gp_Dir(way).IsEqual(PlaneNear(flat).Axis().Direction(), SmoothAngle / 100);
  };
  const auto facesIt = [&](int bevel) {  // as around the floor of a pocket, where a ridge would be left
    const TopoDS_Face& face = changes.graph.Face(bevel);
    return !changes.Of(bevel) && way.Dot(OutwardNormal(face, InnerParameter(face))) < 0;
  };
  for (const int wall : usedUp)
    for (int beside : changes.graph.NeighboursOf(wall)) {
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
    for (const TopoDS_Edge& edge : EachEdge(old))
      if (!result.sunk.next.IsBound(edge)) result.sunk.next.Bind(edge, prism.LastShape(edge));
  }
  for (const int wall : usedUp) result.walls.push_back(changes.graph.Face(wall));
  return result;
}

}  // namespace

// Lets the faces of a solid change as those of another one do that it was made of.
void Reintersection::ChangeAs(Reintersection& other, const BRepTools_History& steps) {
  for (const auto& [face, change] : other.changes.All())
    for (const TopoDS_Face& image : ImagesOf(std::vector{other.changes.graph.Face(face)}, steps)) {
      changes.Set(FaceOf(image), change);
      if (other.changes.bevels.contains(face)) changes.bevels.insert(FaceOf(image));
    }
  for (const auto& [face, change] : other.changes.All())
    for (const int link : other.changes.graph.LinksOf(face))
      for (const TopoDS_Edge& image : ImagesOf(std::vector{other.changes.Link(link).edge}, steps)) {
        const int now = changes.graph.FindLink(image);
        other.changes.IsSmooth(link) ? changes.TakeAsSmooth(now) : changes.TakeAsSharp(now);
      }
  bevels = kernel::ImagesOf(other.bevels, steps);
}

// What becomes of a solid that was made of this one, with its faces changed alike; `prepare` may refuse.
std::optional<KernelResult> Reintersection::ChangedAlike(KernelResult made,
                                                         const std::function<bool(Reintersection&)>& prepare) {
  FollowRules next = rules;
  next.isComplete = true;
  Reintersection other(made.shape, next);
  other.ChangeAs(*this, *made.history);
  if (!prepare(other)) return {};
  other._Gone = other._Work.Reshape();
  const std::optional<KernelResult> changed = other.Orderly();
  if (!changed || !ChangeIsSound(_Solid, changed->shape)) return {};
  made.Then(*changed);
  return made;
}

std::optional<KernelResult> Reintersection::WithLowWallsPassed(bool onlyByBevels) {
  if (IsOpen()) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    const KernelResult lower = WithoutLowWalls(_Solid, changes, onlyByBevels);
    return lower.shape.IsNull() ? std::nullopt : ChangedAlike(lower, [](Reintersection&) { return true; });
  });
}

std::optional<KernelResult> Reintersection::WithWallsUsedUp() {
  const std::optional<UsedUpWalls> usedUp =
      IsOpen() ? std::nullopt : WallsUsedUp(changes, NumbersOf(changes.graph, bevels));
  if (!usedUp) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    std::optional<KernelResult> result = WithSpace(_Solid, usedUp->sunk.space);
    if (!result) return {};
    NoteWhereTheyWent(*result, usedUp->sunk.next);
    for (int face = 0; face < changes.graph.NbFaces(); face++) {
      const TopoDS_Face& old = changes.graph.Face(face);
      const bool mayGo = HasCell(usedUp->walls, old);
      if (!mayGo && ImagesOf(std::vector{old}, *result->history).empty()) return {};
    }
    return Judged(*result, usedUp->sunk.space.region);
  });
}

}  // namespace kernel
