#include "HollowKernel.h"

#include <BRepTools_ReShape.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrashGuard.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "FoldsKernel.h"
#include "FormBody.h"
#include "GuardedKernel.h"
#include "HollowCoreKernel.h"
#include "NormalFormKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "PlacementKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SoundKernel.h"
#include "WallThicknessKernel.h"

inline namespace kernel {

namespace {

// Takes a room away from a solid. The faces that both grew out of know the walls of the room, too.
KernelResult CutOut(const std::vector<TopoDS_Face>& faces, const KernelResult& outside, const KernelResult& room) {
  const KernelResult hollow = Boolean(BooleanKind::Difference, outside.shape, room.shape);
  KernelResult result;
  result.Then(outside);
  result.Then(hollow);
  for (const TopoDS_Face& face : faces)
    for (const TopoDS_Face& within : ImagesOf(ImagesOf(std::vector<TopoDS_Face>{face}, *room.history), *hollow.history))
      result.history->AddGenerated(face, within);
  return result;
}

// Faces of the solid that hang together without the openings, and meet these only within one of them: a pocket in it,
// or a boss on it.
std::vector<std::vector<TopoDS_Face>> FormsInOpenings(const TopoDS_Shape& solid,
                                                      const std::vector<TopoDS_Face>& openings) {
  const FaceGraph graph(solid);
  const std::set<int> open = NumbersOf(graph, openings);
  std::vector<bool> isOther;
  for (int face = 0; face < graph.NbFaces(); face++) isOther.push_back(!open.contains(face));
  std::vector<std::vector<TopoDS_Face>> forms;
  for (const std::vector<int>& group : PiecesAmong(graph, isOther)) {
    std::set<int> around;
    bool isWithin = true;
    for (const int face : group)
      for (const auto [link, beside] : graph.Around(face)) {
        if (!open.contains(beside)) continue;
        around.insert(beside);
        TopExp_Explorer outer(BRepTools::OuterWire(graph.Face(beside)), TopAbs_EDGE);
        while (outer.More() && !outer.Current().IsSame(graph.Edge(link))) outer.Next();
        isWithin = isWithin && !outer.More();
      }
    if (isWithin && around.size() == 1) forms.push_back(FacesOf(graph, group));
  }
  return forms;
}

// Without its opening, nothing holds the wall of such a form: it goes, too, unless it is as much as the rest, as the
// shank of a screw whose head is opened. `gone` are the faces that it had.
void DropLooseWalls(const std::vector<std::vector<TopoDS_Face>>& forms, KernelResult& hollow,
                    std::vector<TopoDS_Face>& gone) {
  constexpr double Most = 0.25;  // of all walls
  const double all = MeasureVolume(hollow.shape).amount;
  double loose = 0;
  BRepTools_ReShape without;
  for (const std::vector<TopoDS_Face>& form : forms) {
    const std::vector<TopoDS_Face> now = ImagesOf(form, *hollow.history);
    for (const TopoDS_Shape& piece : EachSolid(hollow.shape)) {
      const TopTools_IndexedMapOfShape own = CellsIn(piece, TopAbs_FACE);
      if (std::ranges::none_of(now, [&](const TopoDS_Face& face) { return own.Contains(face); })) continue;
      without.Remove(piece);
      loose += MeasureVolume(piece).amount;
      gone.insert(gone.end(), form.begin(), form.end());
    }
  }
  if (loose > Most * all) gone.clear();
  if (gone.empty()) return;
  hollow.Then(StepOf(hollow.shape, without));
  if (const TopoDS_Shape rest = OnlySolidOf(hollow.shape); !rest.IsNull()) hollow.shape = rest;
}

// What a way to hollow a solid made of it: the solid with its faces where the walls begin, and the walls.
struct Attempt {
  KernelResult outside, hollow;
  std::vector<TopoDS_Face> gone = {};  // with the opening that held them
};

Attempt HollowWith(const CoreMaker& core, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings,
                   double from, double to) {
  Attempt attempt;
  attempt.outside.shape = solid;
  if (from != 0) {
    attempt.outside = core.make(from, 0);
    // To cut a room out of faces that fold back on themselves takes most of a minute, in vain.
    if (!ChangeIsSound(solid, attempt.outside.shape)) throw KernelFailure("The walls run into each other.", {solid});
  }
  const KernelResult room = core.make(to, to - from);
  attempt.hollow = CutOut(FacesIn(solid), attempt.outside, room);
  attempt.hollow.Then(WithoutLocations(attempt.hollow.shape));  // what is judged is what comes out
  attempt.hollow.Then(ToNormalForm(attempt.hollow.shape));
  if (CellsIn(attempt.hollow.shape, TopAbs_SOLID).Extent() > 1)
    DropLooseWalls(FormsInOpenings(solid, openings), attempt.hollow, attempt.gone);
  return attempt;
}

// Nothing where this core does not leave the walls that were asked for.
std::optional<KernelResult> HollowOn(const CoreMaker& core, const TopoDS_Shape& solid,
                                     const std::vector<TopoDS_Face>& openings, double from, double to,
                                     std::optional<KernelFailure>& refusal) {
  constexpr double PATIENCE = 10;
  const EditEffort effort(core.share);
  Attempt attempt;
  const auto cut = [&] {
    try {
      attempt = HollowWith(core, solid, openings, from, to);
    } catch (const KernelFailure& failure) {
      if (!refusal) refusal = failure;
    } catch (const Standard_Failure& failure) {  // another way may do better
      Heed(failure);
    }
  };
  const auto now = [&](const std::vector<TopoDS_Face>& faces) { return ImagesOf(faces, *attempt.outside.history); };
  return OrNone([&]() -> std::optional<KernelResult> {  // it may take too long
    if (!SurvivesCrash(cut, PATIENCE, [&] { return !attempt.hollow.shape.IsNull(); }) ||
        attempt.hollow.shape.IsNull() || !ChangeIsSound(solid, attempt.hollow.shape))
      return {};
    if (FoldsBack(SolidChange(solid, attempt.hollow.shape))) return {};  // patches in corners bend more than rounds
    std::vector<TopoDS_Face> walls = AllBut(openings, solid);
    std::erase_if(walls, [&](const TopoDS_Face& face) { return HasCell(attempt.gone, face); });
    const bool isHollow =
        IsHollowedRight(attempt.hollow.shape, attempt.outside.shape, now(walls), now(openings), to - from);
    return isHollow ? std::optional(attempt.hollow) : std::nullopt;
  });
}

KernelResult HollowOne(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double from, double to) {
  const KernelFailure noRoom("The walls run into each other.", {solid});
  const auto mayHaveRoom = [&](double depth) { return HasRoomWithin(solid, AllBut(openings, solid), depth); };
  if (from == 0 && !mayHaveRoom(to)) throw noRoom;
  std::optional<KernelFailure> refusal;
  for (const CoreMaker& core : WaysToCore(solid, openings))
    if (const auto hollow = HollowOn(core, solid, openings, from, to, refusal)) return *hollow;
  constexpr double SURE = 1.6;  // what may have room so much deeper has some place that lies as deep as asked
  if (from == 0 && !mayHaveRoom(SURE * to)) throw noRoom;
  EditEffort::RefuseWhenSpent();
  throw refusal.value_or(noRoom);
}

// What is inside comes from what was there, by so much farther out of the material, not from the outside.
KernelResult InsideFrom(const TopoDS_Shape& hollow, const std::vector<TopoDS_Face>& inside, double farther,
                        const KernelResult& result) {
  Traces traces;
  for (const TopoDS_Face& face : inside) {
    const gp_Pnt2d at = InnerParameter(face);
    const gp_Vec out(OutwardNormal(face, at));
    const gp_Pnt place = PointAt(face, at).Translated(out * farther);
    traces.push_back({face, {}});
    for (const TopoDS_Face& now : FacesIn(result.shape)) {
      const SurfaceFoot foot = ProjectOnSurface(now, place);
      if (foot.distance < LengthTolerance && out.Dot(OutwardNormal(now, foot.parameter)) > 1 - SmoothAngle)
        traces.back().images.push_back(now);
    }
  }
  const auto modified = [&](const TopoDS_Shape& cell) { return result.history->Modified(cell); };
  KernelResult changed = StepOf({hollow}, result.shape, {modified, {}});
  TellApart(traces);
  ReportPlaces(traces, changed);
  return changed;
}

}  // namespace

KernelResult HollowBetween(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double from,
                           double to) {
  const std::vector<TopoDS_Shape> solids = CellListOf(solid, TopAbs_SOLID);
  if (solids.size() < 2) return HollowOne(solid, openings, from, to);
  KernelResult all;
  std::vector<TopoDS_Shape> hollows;
  size_t massive = 0;
  for (const TopoDS_Shape& each : solids) {
    if (from == 0 && IsAllWall(each, to)) {
      hollows.push_back(each);
      massive++;
      continue;
    }
    std::vector<TopoDS_Face> own;
    for (const TopoDS_Face& face : FacesIn(each))
      if (HasCell(openings, face)) own.push_back(face);
    const KernelResult hollow = HollowOne(each, own, from, to);
    hollows.push_back(hollow.shape);
    all.history->Merge(hollow.history);
  }
  if (massive == solids.size()) throw KernelFailure("The walls run into each other.", {solid});
  all.shape = CompoundOf(hollows);
  return all;
}

std::optional<KernelResult> HollowAnew(const TopoDS_Shape& hollow, const std::vector<TopoDS_Face>& inside,
                                       double thickness, double newThickness) {
  const FaceGraph graph(hollow);  // the faces may be given the other way round
  const std::set<int> own = NumbersOf(graph, inside);
  std::set<int> rims;
  for (const int face : own)
    for (const int beside : graph.NeighboursOf(face))
      if (beside >= 0 && !own.contains(beside)) rims.insert(beside);
  const EditEffort effort(EditEffort::Left(EditEffort::Enough) / 2);  // the rest is for offsetting what is inside
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult result = RemoveFaces(hollow, inside);
    const std::vector<TopoDS_Face> openings = ImagesOf(FacesOf(graph, {rims.begin(), rims.end()}), *result.history);
    const double volume = MeasureVolume(hollow).amount;
    const KernelResult asBefore = HollowBetween(result.shape, openings, 0, thickness);
    if (std::abs(MeasureVolume(asBefore.shape).amount - volume) > 1e-6 * volume) return {};
    result.Then(HollowBetween(result.shape, openings, 0, newThickness));
    return InsideFrom(hollow, FacesOf(graph, {own.begin(), own.end()}), newThickness - thickness, result);
  });
}

std::optional<KernelResult> HollowAgain(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& inside,
                                        double thickness, const TornHollow& torn) {
  if (!HollowAnew(before, inside, thickness, thickness)) return {};
  std::vector<TopoDS_Face> left = torn.inside;
  for (const TopoDS_Face& face : FacesIn(torn.shape))
    if (!HasCell(left, face) && !HasCell(torn.outside, face) && !HasCell(torn.openings, face) &&
        HasSurfaceOf(inside, face))
      left.push_back(face);
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult result = RemoveFaces(torn.shape, left);
    result.Then(HollowBetween(result.shape, ImagesOf(torn.openings, *result.history), 0, thickness));
    const double volume = MeasureVolume(result.shape).amount;
    if (std::abs(MeasureVolume(torn.shape).amount - volume) < 1e-6 * volume) return {};  // none was torn
    return InsideFrom(torn.shape, left, 0, result);
  });
}

}  // namespace kernel
