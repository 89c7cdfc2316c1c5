#include "ChangeStages.h"

#include <algorithm>

#include "CompanionsKernel.h"
#include "CutOffBevelsKernel.h"
#include "DrawnEndsKernel.h"
#include "EditEffort.h"
#include "GuardedKernel.h"
#include "KinkedEndsKernel.h"
#include "LoftsKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "PolesKernel.h"
#include "SkinAsSolidKernel.h"
#include "SkirtsKernel.h"
#include "SurfaceReachKernel.h"
#include "ToleranceGuard.h"
#include "UntangleKernel.h"
#include "WaysTaken.h"
#include "WorkTask.h"

inline namespace kernel {

WorkTask& operator<<(WorkTask& task, const BevelToKeep& bevel) {
  return task << bevel.faces << bevel.sides[0] << bevel.sides[1] << bevel.keepsAngle << bevel.growth[0]
              << bevel.growth[1] << bevel.isTurned;
}

namespace {

FaceGroups ImagesOf(const FaceGroups& groups, const BRepTools_History& steps) {
  FaceGroups images;
  for (const std::vector<TopoDS_Face>& faces : groups) images.push_back(ImagesOf(faces, steps));
  return images;
}

FacesToChange ImagesOf(const FacesToChange& faces, const BRepTools_History& steps) {
  return {ImagesOf(faces.groups, steps), ImagesOf(faces.bevels, steps), faces.letTopsRunOn};
}

KernelFailure Refusal(const char* cause, const FacesToChange& selection) {
  KernelFailure refusal(cause);
  for (const std::vector<TopoDS_Face>& faces : selection.groups)
    refusal.culprits.insert(refusal.culprits.end(), faces.begin(), faces.end());
  return refusal;
}

// What has run into others on a part of the way still does at its end.
struct RunsIntoOthers : KernelFailure {
  explicit RunsIntoOthers(const FacesToChange& faces)
      : KernelFailure(Refusal("The faces would run into others.", faces)) {}
};

// Where a stage is divided. Not in the middle: round lengths would often end level with another face there, which would
// then follow as if both were one.
constexpr double DIVIDED = 0.4831;

// What is judged at the end of the whole edit, while there are other ways. Others than free forms hardly ever fail, and
// the check would take as long as the move.
bool IsSound(const Reintersection& work, const TopoDS_Shape& solid, const KernelResult& result) {
  return !work.ReachesFreeForms() || IsSkin(solid) || FewAreSound(SolidChange(solid, result.shape));
}

// A second try, with something more done to the free-form neighbours of the faces that change.
std::optional<KernelResult> WithNeighbours(const char* way, const std::function<bool(Reintersection&)>& prepare,
                                           const TopoDS_Shape& solid, const FacesToChange& faces, const Stage& stage,
                                           double from, double to) {
  Reintersection work(solid);
  work.bevels = faces.bevels;
  work.letTopsRunOn = faces.letTopsRunOn;
  stage(work, faces.groups, from, to);
  if (!prepare(work)) return {};
  const auto result = OrNone([&]() -> std::optional<KernelResult> {
    work.PlaceNeighbours();
    if (auto orderly = work.Orderly(); orderly && IsSound(work, solid, *orderly)) return orderly;
    return work.RoundsStay() ? work.SweptInPrisms() : std::nullopt;
  });
  return result ? std::optional(By(way, *result)) : std::nullopt;
}

// The ways of an edit often come to this with the same solid and the same changes.
std::optional<KernelResult> RearrangedOrderly(Reintersection& work, const TopoDS_Shape& solid,
                                              const FacesToChange& faces) {
  WorkTask task("RearrangedOrderly");
  task << solid << work.mayCross << work.mayFallApart;
  for (const auto& [face, change] : work.changes.All())
    for (int link : work.changes.graph.LinksOf(face)) {
      const gp_Pnt place = change.carry(work.changes.OldPoint(link, 0.5));
      task << face << place.X() << place.Y() << place.Z();
    }
  try {
    return task.AnswerUnlessRefused([&] {
      if (auto result = work.RearrangedOrderly()) return *result;
      throw RunsIntoOthers(faces);
    });
  } catch (const RunsIntoOthers&) {
    return {};
  }
}

// Those that neither grow nor shrink. What was turned around an end goes with that alone, not with the sides of a nut.
BevelSides BevelsThatStay(const Reintersection& work) {
  BevelSides bevels;
  const auto hasChanged = [&](const TopoDS_Face& face) { return work.changes.Of(work.changes.graph.FindFace(face)); };
  for (const BevelToKeep& bevel : work.bevels) {
    if (bevel.growth[0] != 1 || bevel.growth[1] != 1) continue;
    if (bevel.isTurned && std::ranges::none_of(bevel.sides[0], hasChanged)) continue;
    std::set<int> sides;
    for (const auto& side : bevel.sides)
      for (const TopoDS_Face& face : side) sides.insert(work.changes.graph.FindFace(face));
    for (const TopoDS_Face& face : bevel.faces) bevels[work.FaceOf(face)].insert(sides.begin(), sides.end());
  }
  return bevels;
}

// `work` knows nothing yet but what was to change.
std::optional<KernelResult> WithCompanions(Reintersection& work, bool needPatches, const TopoDS_Shape& solid,
                                           const FacesToChange& faces, const Stage& stage, double from, double to) {
  const Companions companions = CompanionsOf(work.changes, BevelsThatStay(work), needPatches);
  if (companions.faces.empty()) return {};
  const auto take = [&](Reintersection& other) {
    TakeAlong(other.changes, companions);
    return other.isComplete = true;
  };
  return WithNeighbours("companions", take, solid, faces, stage, from, to);
}

// The same where a part of the group has to follow in another way, as a large fillet beside a side that leans.
std::optional<KernelResult> WithSomeCompanions(Reintersection& work, bool needLinkPieces, const TopoDS_Shape& solid,
                                               const FacesToChange& faces, const Stage& stage, double from, double to) {
  if (work.IsOpen()) return {};
  const Companions companions = SomeCompanionsOf(work.changes, BevelsThatStay(work), needLinkPieces);
  if (companions.faces.empty()) return {};
  const auto take = [&](Reintersection& other) {
    TakeAlong(other.changes, companions);
    return true;
  };
  return WithNeighbours("some companions", take, solid, faces, stage, from, to);
}

KernelResult InStages(const TopoDS_Shape& solid, const FacesToChange& faces, const Stage& stage, double from, double to,
                      bool onlyOrderly);

// After the first try has found nothing.
KernelResult TryFurther(Reintersection& work, const std::optional<KernelFailure>& refusal, const TopoDS_Shape& solid,
                        const FacesToChange& faces, const Stage& stage, double from, double to, bool onlyOrderly) {
  const auto& all = work.changes.All();
  if (std::ranges::any_of(all, [](const auto& each) { return each.second.keepsBorders; })) {
    const int found = work.changes.foundIn.value_or(0);
    const auto fit = [&](Reintersection& other) {
      other.changes.triesToSkip = found;
      return !(other.changes.rollsRounds = false);
    };
    if (auto result = WithNeighbours("borders fitted", fit, solid, faces, stage, from, to)) return *result;
  }
  const auto stretch = [](Reintersection& other) {
    return !other.IsOpen() && StretchSkirts(other.changes, other.bevels);
  };
  if (auto result = WithNeighbours("skirts stretched", stretch, solid, faces, stage, from, to)) return *result;
  Reintersection fresh(solid);
  fresh.bevels = faces.bevels;
  stage(fresh, faces.groups, from, to);
  if (auto result = WithCompanions(fresh, false, solid, faces, stage, from, to)) return *result;
  if (auto result = WithSomeCompanions(fresh, false, solid, faces, stage, from, to)) return *result;
  const auto slide = [](Reintersection& other) { return !(other.changes.takesFreeFormsAlong = false); };
  if (work.changes.hasTakenFreeForms)
    if (auto result = WithNeighbours("free forms slide", slide, solid, faces, stage, from, to)) return *result;
  if (refusal && work.IsOpen()) throw *refusal;
  if (work.IsOpen()) throw Refusal("The faces of the open skin no longer meet.", faces);
  if (from == 0 && to == 1)  // a part of the way would come to the same, after as long again
    if (auto result = work.WithWallsUsedUp()) return By("walls used up", *result);
  if (auto result = work.WithLowWallsPassed(from > 0 || to < 1)) return By("low walls passed", *result);
  bool mayGetPast = !refusal;
  if (!refusal && to - from > SHORTEST_STAGE && work.EdgesVanish()) try {
      const double middle = from + DIVIDED * (to - from);
      KernelResult result = InStages(solid, faces, stage, from, middle, true);
      result.Then(InStages(result.shape, ImagesOf(faces, *result.history), stage, middle, to, true));
      return By("two stages", result);
    } catch (const RunsIntoOthers&) {
      mayGetPast = false;
    } catch (const KernelFailure&) {  // perhaps it works in one go
    }
  const auto grow = [&](Reintersection& other) { return from == 0 && to == 1 && GrowKinkedEnds(other.changes); };
  const auto hold = [](Reintersection& other) { return other.HoldRoundsBehind(); };
  if (onlyOrderly) {
    if (auto result = work.WithNecksClosed()) return By("necks closed", *result);
    if (mayGetPast)
      if (auto result = RearrangedOrderly(work, solid, faces)) return By("cells, all faces there", *result);
    const auto bend = [&](Reintersection& other) { return from == 0 && to == 1 && other.ShapeBends(); };
    const auto result = WithNeighbours("bends shaped", bend, solid, faces, stage, from, to);
    if (result && ChangeIsSound(solid, result->shape)) return *result;
    if (!faces.letTopsRunOn && work.PassesLowStep()) {
      FacesToChange again = faces;
      again.letTopsRunOn = true;
      return By("a top runs on", InStages(solid, again, stage, from, to, onlyOrderly));
    }
    if (auto grown = WithNeighbours("kinked ends grow", grow, solid, faces, stage, from, to)) return *grown;
    if (auto held = WithNeighbours("rounds behind held", hold, solid, faces, stage, from, to)) return *held;
    if (refusal) throw *refusal;
    throw RunsIntoOthers(faces);
  }
  if (!refusal)
    if (auto result = work.Swept()) return By("cells", *result);
  if (auto result = work.SweptInPrisms()) return By("prisms", *result);
  if (auto result = WithNeighbours("kinked ends grow", grow, solid, faces, stage, from, to)) return *result;
  if (auto result = WithNeighbours("rounds behind held", hold, solid, faces, stage, from, to)) return *result;
  if (refusal) throw *refusal;
  // To sort out all faces takes as long for a small part of the way, and has never led on.
  if (to - from < SHORTEST_STAGE) throw Refusal("The faces would run into others.", faces);
  return By("all sorted out", work.Rearranged());
}

KernelResult InStages(const TopoDS_Shape& solid, const FacesToChange& faces, const Stage& stage, double from, double to,
                      bool onlyOrderly) {
  EditEffort::RefuseWhenSpent();
  Reintersection work(solid);
  if (from == 0 && !work.IsInNormalForm()) throw KernelFailure("The solid has faces that close on themselves.");
  if (work.IsOpen() && !IsSkin(solid)) throw KernelFailure("The solid is not closed.", {solid});
  work.bevels = faces.bevels;
  work.letTopsRunOn = faces.letTopsRunOn;
  stage(work, faces.groups, from, to);
  if (from == 0)
    if (auto turned = WithPolesAside(work.changes, solid)) {
      turned->Then(InStages(turned->shape, ImagesOf(faces, *turned->history), stage, from, to, onlyOrderly));
      return By("poles aside", *turned);
    }
  const auto leadOn = [](Reintersection& other) { return other.leadsLoftsOn = true; };
  if (!work.IsOpen() && PullLofts(work.changes))
    if (auto result = WithNeighbours("lofts led on", leadOn, solid, faces, stage, from, to)) return *result;
  // Before all else: they would stay behind on a short way and come along on a long one.
  if (const std::set<int> patches = work.NearlySmoothPatches(); !patches.empty())
    for (const bool takesAlong : {true, false}) {
      const auto hold = [&](Reintersection& other) {
        for (int link : patches) other.changes.TakeAsSmooth(link);
        other.changes.takesFreeFormsAlong = takesAlong;
        return true;
      };
      if (auto result = WithNeighbours("nearly smooth patches held", hold, solid, faces, stage, from, to))
        return *result;
    }
  const auto growEnds = [](Reintersection& other) { return GrowRoundEnds(other.changes); };
  if (auto result = WithNeighbours("round ends grow", growEnds, solid, faces, stage, from, to)) return *result;
  if (auto result = WithCompanions(work, true, solid, faces, stage, from, to)) return *result;
  if (const auto result = WithSomeCompanions(work, true, solid, faces, stage, from, to))
    if (ChangeIsSound(solid, result->shape)) return *result;
  std::optional<KernelFailure> refusal;
  try {
    work.PlaceNeighbours();
    if (auto result = work.Orderly()) {
      if (IsSound(work, solid, *result)) return By("in order", *result);
      const auto hold = [](Reintersection& other) { return other.HoldRoughPatches(); };
      if (auto held = WithNeighbours("rough patches held", hold, solid, faces, stage, from, to)) return *held;
      refusal = KernelFailure("The change leaves no sound solid.");
    }
  } catch (const KernelFailure& failure) {
    refusal = failure;
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    refusal = Refusal("The surfaces around the change cannot be intersected.", faces);
  }
  return TryFurther(work, refusal, solid, faces, stage, from, to, onlyOrderly);
}

}  // namespace

std::optional<KernelResult> ChangeWithoutRounds(const TopoDS_Shape& solid, const FacesToChange& faces,
                                                const Stage& stage) {
  const auto letStay = [](Reintersection& work) { return !work.IsOpen() && work.LetRoundsStay(); };
  return WithNeighbours("rounds stay", letStay, solid, faces, stage, 0, 1);
}

KernelResult ChangeInStages(const TopoDS_Shape& solid, const FacesToChange& faces, const Stage& stage, double length,
                            bool onlyOrderly) {
  try {
    const ToleranceGuard tolerances(solid);
    const FacesToChange all{faces.groups, WithPiecesCutOff(solid, faces.bevels), faces.letTopsRunOn};
    KernelResult result = InStages(solid, all, stage, 0, length, onlyOrderly);
    result.Then(WithSurfacesThatReach(result.shape, solid));
    return tolerances.Separated(result);
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    throw Refusal("The surfaces around the change cannot be intersected.", faces);
  }
}

}  // namespace kernel
