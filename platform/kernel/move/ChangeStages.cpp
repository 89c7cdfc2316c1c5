/*
 * Carries out a change of a solid by trying one way after another, from those that keep all faces
 * and their neighbours to those that cut the whole body anew, and takes the first result. InStages
 * lets the stage function fill a plain attempt and passes it through the tables of ways in a
 * shared StagedChange. What the plain attempt finds out there steers the ways behind it, so the
 * order in the tables matters. Some ways call InStages again, for a part of the way or on a solid
 * that they prepared, and join the histories with Then.
 */
#include "ChangeStages.h"

#include <algorithm>

#include "BevelsKernel.h"
#include "CompanionsKernel.h"
#include "EditEffort.h"
#include "EditSearch.h"
#include "EndsKernel.h"
#include "GuardedKernel.h"
#include "LoftsKernel.h"
#include "OutcomeKernel.h"
#include "SeamsAsideKernel.h"
#include "SkinAsSolidKernel.h"
#include "SurfaceReachKernel.h"
#include "ToleranceGuard.h"
#include "UntangleKernel.h"
#include "WorkTask.h"

inline namespace kernel {

WorkTask& operator<<(WorkTask& task, const BevelToKeep& bevel) {
  return task << bevel.faces << bevel.sides[0] << bevel.sides[1] << bevel.keepsAngle << bevel.growth[0]
              << bevel.growth[1] << bevel.isTurned;
}

namespace {

// Gives one group for each group in the same order, even if it is empty, since the stage function
// is handed the groups again at each later stage.
FaceGroups ImagesOf(const FaceGroups& groups, const BRepTools_History& steps) {
  FaceGroups images;
  for (const std::vector<TopoDS_Face>& faces : groups) images.push_back(ImagesOf(faces, steps));
  return images;
}

FacesToChange ImagesOf(const FacesToChange& faces, const BRepTools_History& steps) {
  return {ImagesOf(faces.groups, steps), ImagesOf(faces.bevels, steps), faces.rules};
}

KernelFailure Refusal(const char* cause, const FacesToChange& selection) {
  KernelFailure refusal(cause);
  for (const std::vector<TopoDS_Face>& faces : selection.groups)
    refusal.culprits.insert(refusal.culprits.end(), faces.begin(), faces.end());
  return refusal;
}

// What has run into others on a part of the way still does at its end.
struct RunsIntoOthers : KernelFailure {
  // It has a type of its own so that InTwoStages and ArrangeCells can tell it from other refusals.
  explicit RunsIntoOthers(const FacesToChange& faces)
      : KernelFailure(Refusal("The faces would run into others.", faces)) {}
};

// Where a stage is divided. Not in the middle: round lengths would often end level with another face there, which would
// then follow as if both were one.
constexpr double DIVIDED = 0.4831;

// What is judged at the end of the whole edit, while there are other ways. Others than free forms hardly ever fail, and
// the check would take as long as the move.
bool IsSound(const Reintersection& work, const TopoDS_Shape& solid, const KernelResult& result) {
  // The check runs only for a closed solid where the work reaches free forms or a change stands on
  // the seam of a ball. Everything else passes unchecked.
  return (!work.ReachesFreeForms() && !StandsOnSeamOfBall(work.changes)) || IsSkin(solid) ||
         FewAreSound(SolidChange(solid, result.shape));
}

// A change on its way from one stage to the next, 0 to 1, with what the plain attempt at it has found out.
struct StagedChange {
  // These refer to the arguments of InStages, so a StagedChange must not outlive that call. The
  // plain attempt is built from the solid and the faces, which therefore have to be declared
  // before it.
  const TopoDS_Shape& solid;
  const FacesToChange& faces;
  const Stage& stage;
  const double from, to;
  const bool onlyOrderly;

  Reintersection plain{solid, faces.rules};
  bool hasPlaced = false;                     // its neighbours
  std::optional<KernelFailure> refusal = {};  // of the plain attempt
  bool isUnsound = false;                     // what that has led to
  bool runsIntoOthers = false;                // on a part of the way already
  std::optional<Reintersection> untouched = {};

  bool IsWhole() const { return from == 0 && to == 1; }
  void Begin(Reintersection& attempt) const {
    attempt.bevels = faces.bevels;
    stage(attempt, faces.groups, from, to);
  }
  // An attempt that knows nothing yet but what is to change.
  Reintersection& Untouched() {
    // Until InOrder starts to place neighbours, the plain attempt itself will do. After that a
    // second one is begun, once, and kept for the ways that follow.
    if (!hasPlaced) return plain;
    if (!untouched) Begin(untouched.emplace(solid, faces.rules));
    return *untouched;
  }
};

using Result = std::optional<KernelResult>;

// Another attempt, with something more done to the neighbours of the faces that change.
Result WithNeighbours(const StagedChange& change, const FollowRules& rules,
                      const std::function<bool(Reintersection&)>& prepare, bool mayPassWalls = false) {
  // Works on an attempt of its own, so that the plain one stays as it is for later ways. The
  // preparation has to come after Begin, which sets the changes, and before the neighbours are
  // placed by them. When it returns false, there is nothing to try. An unsound result counts as
  // none, and low walls are passed then only if the caller allows it.
  Reintersection attempt(change.solid, rules);
  change.Begin(attempt);
  if (!prepare(attempt)) return {};
  attempt.PlaceNeighbours();
  if (auto orderly = attempt.Orderly(); orderly && IsSound(attempt, change.solid, *orderly)) return orderly;
  return mayPassWalls ? attempt.WithLowWallsPassed(!change.IsWhole()) : std::nullopt;
}

Result WithNeighbours(const StagedChange& change, const std::function<bool(Reintersection&)>& prepare) {
  return WithNeighbours(change, change.faces.rules, prepare);
}

// Unlike IsSound, this checks any result, whatever the work reached.
Result IfSound(const StagedChange& change, const Result& result) {
  return result && !ChangeIsSound(change.solid, result->shape) ? std::nullopt : result;
}

KernelResult InStages(const TopoDS_Shape& solid, const FacesToChange& faces, const Stage& stage, double from, double to,
                      bool onlyOrderly);

// ---- Before the plain attempt: neighbours that it would leave behind, or take along on a long way only

Result PolesAside(StagedChange& change) {
  // The turned solid goes through all ways again, from 0 and so through this one, too. That comes
  // to an end only because WithPolesAside finds nothing more to turn there. Later stages start
  // from a solid that has been through this.
  if (change.from != 0) return {};
  auto turned = WithPolesAside(change.plain.changes, change.solid);
  if (turned)
    turned->Then(InStages(turned->shape, ImagesOf(change.faces, *turned->history), change.stage, change.from, change.to,
                          change.onlyOrderly));
  return turned;
}

Result LeadLoftsOn(StagedChange& change) {
  if (change.plain.IsOpen() || !PullLofts(change.plain.changes)) return {};
  FollowRules rules = change.faces.rules;
  rules.leadsLoftsOn = true;
  return WithNeighbours(change, rules, [](Reintersection&) { return true; });
}

Result HoldNearlySmooth(StagedChange& change) {
  const std::set<int> patches = change.plain.NearlySmoothPatches();
  if (patches.empty()) return {};
  const auto hold = [&](Reintersection& other) {
    // The numbers come from the plain attempt. They mean the same edges here since both attempts
    // are made from the same solid.
    for (int link : patches) other.changes.TakeAsSmooth(link);
    return true;
  };
  return WithNeighbours(change, change.faces.rules, hold, true);
}

// The function is a template argument, so that each use is a plain function that fits into the
// tables. When it finds nothing to grow, no attempt is made.
template <bool (*grow)(FaceChanges&)>
Result Grow(StagedChange& change) {
  return WithNeighbours(change, [](Reintersection& other) { return grow(other.changes); });
}

// Those that neither grow nor shrink. What was turned around an end goes with that alone, not with the sides of a nut.
BevelSides BevelsThatStay(const Reintersection& work) {
  BevelSides bevels;
  const auto hasChanged = [&](const TopoDS_Face& face) { return work.changes.Of(work.changes.graph.FindFace(face)); };
  for (const BevelToKeep& bevel : work.bevels) {
    // A growth of exactly 1 on both sides stands for a bevel that keeps its size.
    if (bevel.growth[0] != 1 || bevel.growth[1] != 1) continue;
    if (bevel.isTurned && std::ranges::none_of(bevel.sides[0], hasChanged)) continue;
    std::set<int> sides;
    for (const auto& side : bevel.sides)
      for (const TopoDS_Face& face : side) sides.insert(work.changes.graph.FindFace(face));
    // A face that belongs to several bevels collects the sides of all of them.
    for (const TopoDS_Face& face : bevel.faces) bevels[work.FaceOf(face)].insert(sides.begin(), sides.end());
  }
  return bevels;
}

// `needPatches`: only where free forms run on from them, which would hold the plain attempt.
template <bool needPatches>
Result TakeCompanions(StagedChange& change) {
  // This way stands in the table before and after the plain attempt, and the second time that one
  // has its neighbours placed already.
  Reintersection& fresh = change.Untouched();
  const Companions companions = CompanionsOf(fresh.changes, BevelsThatStay(fresh), needPatches);
  if (companions.faces.empty()) return {};
  FollowRules rules = change.faces.rules;
  rules.isComplete = true;
  return WithNeighbours(change, rules, [&](Reintersection& other) {
    TakeAlong(other.changes, companions);
    return true;
  });
}

// The same where a part of the group has to follow in another way, as a large fillet beside a side that leans.
Result TakeSomeCompanions(StagedChange& change) {
  Reintersection& fresh = change.Untouched();
  if (fresh.IsOpen()) return {};
  const Companions companions = SomeCompanionsOf(fresh.changes, BevelsThatStay(fresh));
  if (companions.faces.empty()) return {};
  return IfSound(change, WithNeighbours(change, [&](Reintersection& other) {
                   TakeAlong(other.changes, companions);
                   return true;
                 }));
}

// ---- The plain attempt

Result InOrder(StagedChange& change) {
  // Set before the work starts: if placing fails halfway, Untouched must not hand out this attempt
  // any more.
  change.hasPlaced = true;
  try {
    change.plain.PlaceNeighbours();
    const Result result = change.plain.Orderly();
    // No result is not a refusal. It leaves the way open for two stages and for cells, which a
    // refusal would rule out.
    if (!result || IsSound(change.plain, change.solid, *result)) return result;
    change.isUnsound = true;
    change.refusal = KernelFailure(ZavRefusal::NotSound);
  } catch (const KernelFailure& failure) {
    change.refusal = failure;
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    change.refusal = Refusal("The surfaces around the change cannot be intersected.", change.faces);
  }
  // The refusal is kept as well as thrown, since later ways look at it, and InStages throws it
  // again if none of them succeeds.
  if (change.refusal) throw *change.refusal;
  return {};
}

// ---- Other attempts, in which all faces keep their neighbours, too

// At corners only when all faces stay: other ways leave fewer pieces.
template <bool atCorners>
Result SeamsAside(StagedChange& change) {
  if (change.from != 0 || change.plain.IsOpen()) return {};
  auto turned = WithSeamsAside(change.Untouched().changes, change.solid, atCorners);
  if (!turned) return {};
  FacesToChange again = ImagesOf(change.faces, *turned->history);
  again.rules.hasSeamsAside = true;
  // Counted after the seams were turned and before the change, so that only the change itself can
  // make a difference. With seams turned at corners, a result with another number of faces is
  // given up.
  const int faces = FaceGraph(turned->shape).NbFaces();
  turned->Then(InStages(turned->shape, again, change.stage, change.from, change.to, atCorners || change.onlyOrderly));
  return atCorners && FaceGraph(turned->shape).NbFaces() != faces ? std::nullopt : turned;
}

Result HoldRoughPatches(StagedChange& change) {
  // Only InOrder sets this, so this way has to stand behind it in the table.
  if (!change.isUnsound) return {};
  return WithNeighbours(change, [](Reintersection& other) { return other.HoldRoughPatches(); });
}

Result FitBorders(StagedChange& change) {
  const auto keepsBorders = [](const auto& each) { return each.second.keepsBorders; };
  if (std::ranges::none_of(change.plain.changes.All(), keepsBorders)) return {};
  FollowRules rules = change.faces.rules;
  rules.rollsRounds = false;
  // The try in which the plain attempt found its answer becomes the number to skip, so that this
  // one looks further. Without one, nothing is skipped.
  rules.triesToSkip = change.plain.changes.foundIn.value_or(0);
  return WithNeighbours(change, rules, [](Reintersection&) { return true; });
}

Result Stretch(StagedChange& change) {
  return WithNeighbours(change, [](Reintersection& other) {
    return !other.IsOpen() && StretchSkirts(other.changes, NumbersOf(other.changes.graph, other.bevels));
  });
}

// ---- Walls go, others become neighbours

Result UseUpWalls(StagedChange& change) {
  return change.IsWhole() ? change.plain.WithWallsUsedUp() : std::nullopt;  // a part would come to the same, later
}

Result PassLowWalls(StagedChange& change) {
  return change.plain.WithLowWallsPassed(!change.IsWhole());
}

Result InTwoStages(StagedChange& change) {
  if (change.refusal || change.to - change.from <= SHORTEST_STAGE || !change.plain.EdgesVanish()) return {};
  // From 0 to 1 the middle is 0.4831. If the second part is divided again, it is 0.4831 + 0.4831 *
  // 0.5169, about 0.7328.
  const double middle = change.from + DIVIDED * (change.to - change.from);
  try {
    KernelResult result = InStages(change.solid, change.faces, change.stage, change.from, middle, true);
    // The second part starts from the result of the first, where the old faces no longer exist.
    // Their images come from its history, which has to be read before Then extends it.
    result.Then(InStages(result.shape, ImagesOf(change.faces, *result.history), change.stage, middle, change.to, true));
    return result;
  } catch (const RunsIntoOthers&) {
    // Noted for ArrangeCells, which then need not try the whole way.
    change.runsIntoOthers = true;
    throw;
  }
}

Result CloseNecks(StagedChange& change) {
  return change.plain.WithNecksClosed();
}

// The ways of an edit often come to this with the same solid and the same changes.
Result ArrangeCells(StagedChange& change) {
  if (change.refusal || change.runsIntoOthers) return {};
  Reintersection& plain = change.plain;
  WorkTask task("RearrangedOrderly");
  task << change.solid << plain.rules.mayCross << plain.rules.mayFallApart;
  for (const auto& [face, each] : plain.changes.All())
    for (int link : plain.changes.graph.LinksOf(face)) {
      // The middle of each border, carried along, stands for the change in the task. Two changes
      // that take these points to the same places count as the same.
      const gp_Pnt place = each.carry(plain.changes.OldPoint(link, 0.5));
      task << face << place.X() << place.Y() << place.Z();
    }
  try {
    return task.AnswerUnlessRefused([&] {
      if (auto result = plain.RearrangedOrderly()) return *result;
      // Having no result is turned into a refusal, as the task has to return a result or throw.
      // Below it becomes an empty result again, while other failures pass through.
      throw RunsIntoOthers(change.faces);
    });
  } catch (const RunsIntoOthers&) {
    return {};
  }
}

Result ShapeBends(StagedChange& change) {
  if (!change.IsWhole()) return {};
  FollowRules rules = change.faces.rules;
  rules.shapesBends = true;
  const auto isMeant = [](const Reintersection& other) { return other.MovesFlatFacesOnly(); };
  return IfSound(change, WithNeighbours(change, rules, isMeant));
}

Result LetTopRunOn(StagedChange& change) {
  // The rule that is switched on here also keeps the next call from coming back to this place
  // without end.
  if (change.faces.rules.letsTopsRunOn || !change.plain.PassesLowStep()) return {};
  FacesToChange again = change.faces;
  again.rules.letsTopsRunOn = true;
  return InStages(change.solid, again, change.stage, change.from, change.to, true);
}

Result GrowKinked(StagedChange& change) {
  return change.IsWhole() ? Grow<GrowKinkedEnds>(change) : std::nullopt;
}

Result HoldRoundsBehind(StagedChange& change) {
  return WithNeighbours(change, [](Reintersection& other) { return other.HoldRoundsBehind(); });
}

Result SweepCells(StagedChange& change) {
  // A refused attempt may have stopped before all neighbours were placed, so it is not swept.
  return change.refusal ? std::nullopt : change.plain.Swept();
}

Result SweepPrisms(StagedChange& change) {
  return change.plain.SweptInPrisms();
}

Result SortAllOut(StagedChange& change) {
  if (change.refusal) throw *change.refusal;
  // That takes as long for a small part of the way, and has never led on.
  if (change.to - change.from < SHORTEST_STAGE) throw RunsIntoOthers(change.faces);
  return change.plain.Rearranged();
}

// Marks ways whose refusal ends the search. Without it the next way gets its turn, as after
// InOrder, whose refusal those behind it still look at.
constexpr AfterRefusal STOP = AfterRefusal::Stop;

// What stands before "in order" catches cases where the plain attempt would succeed with a worse
// shape or fail. What stands behind it may rely on the refusal, the unsound result and the changes
// that it left.
constexpr Way<StagedChange> IN_PLACE[] = {
    {"poles aside", "balls are turned whose poles lie where the change comes by", PolesAside, STOP},
    {"lofts led on", "free forms between two outlines go with the one that a side changes", LeadLoftsOn},
    {"nearly smooth patches held", "faces that run on almost smoothly stay in touch", HoldNearlySmooth},
    {"round ends grow", "round ends that a file drew as curves take the new width of their side", Grow<GrowRoundEnds>},
    {"companions", "what borders on the faces goes along as one piece", TakeCompanions<true>},
    {"some companions", "a part of that goes along, the rest follows", TakeSomeCompanions},
    {"in order", "faces keep their neighbours, or swap them at most", InOrder},
    {"seams aside", "no surface is divided below what changes", SeamsAside<false>},
    {"rough patches held", "an unsound result: edges beside free forms count as smooth that are nearly so",
     HoldRoughPatches},
    {"borders fitted", "patches fit their borders rather than their radius", FitBorders},
    {"skirts stretched", "free-form skirts get longer with their side", Stretch},
    {"companions", "the same where no free forms ask for it", TakeCompanions<false>},
};

// These let faces vanish or meet new neighbours, which an open skin never gets to: InStages
// refuses it before.
constexpr Way<StagedChange> WITH_OTHER_NEIGHBOURS[] = {
    {"walls used up", "the walls between a face with its bevels and the other side are gone", UseUpWalls, STOP},
    {"low walls passed", "bevels end on the floor, tops on the bevels of a pad", PassLowWalls, STOP},
    {"two stages", "half of the way first, where several edges vanish", InTwoStages},
};

// At the cost of what changes.
constexpr Way<StagedChange> ORDERLY[] = {
    {"necks closed", "what lies behind the neck between two borders meets the side", CloseNecks, STOP},
    {"cells with all faces", "the cells between old and new faces, as long as no face gets lost", ArrangeCells, STOP},
    {"bends shaped", "shallow rounds lead from side to side as free forms", ShapeBends},
    {"a top runs on", "one of two tops that change places in height ends at the other", LetTopRunOn, STOP},
    {"kinked ends grow", "round ends take the new width that their sides miss a little", GrowKinked},
    {"rounds behind held", "hollow rounds that lead back below a top go along with it", HoldRoundsBehind},
    {"seams off corners", "no surface is divided in a corner with what stands across an edge", SeamsAside<true>},
};

// At the cost of the whole body.
constexpr Way<StagedChange> AT_ANY_COST[] = {
    {"cells", "what lies between old and new faces is added or taken away", SweepCells, STOP},
    {"prisms", "the same with what flat faces swept over along straight walls", SweepPrisms, STOP},
    {"kinked ends grow", "round ends take the new width that their sides miss a little", GrowKinked},
    {"rounds behind held", "hollow rounds that lead back below a top go along with it", HoldRoundsBehind},
    {"seams off corners", "no surface is divided in a corner with what stands across an edge", SeamsAside<true>},
    {"all sorted out", "all faces are cut by each other, and what they enclose is kept", SortAllOut, STOP},
};

KernelResult InStages(const TopoDS_Shape& solid, const FacesToChange& faces, const Stage& stage, double from, double to,
                      bool onlyOrderly) {
  // Asked in each call, as the ways call this again and may nest deeply.
  EditEffort::RefuseWhenSpent();
  StagedChange change{solid, faces, stage, from, to, onlyOrderly};
  // Asked only at the start of the way. Later stages begin with what an earlier one has made.
  if (from == 0 && !change.plain.IsInNormalForm()) throw KernelFailure("The solid has faces that close on themselves.");
  if (change.plain.IsOpen() && !IsSkin(solid)) throw KernelFailure("The solid is not closed.", {solid});
  change.Begin(change.plain);
  if (const Result result = FirstOf(IN_PLACE, change)) return *result;
  if (change.plain.IsOpen())
    throw change.refusal ? *change.refusal : Refusal("The faces of the open skin no longer meet.", faces);
  if (const Result result = FirstOf(WITH_OTHER_NEIGHBOURS, change)) return *result;
  // Parts of a way and repeated attempts are mostly held to the orderly ways, so that cutting the
  // whole body is left to the outermost call, if that allows it.
  if (const Result result = onlyOrderly ? FirstOf(ORDERLY, change) : FirstOf(AT_ANY_COST, change)) return *result;
  // What stopped the plain attempt says more than the general reason below.
  if (change.refusal) throw *change.refusal;
  throw RunsIntoOthers(faces);
}

}  // namespace

KernelResult ChangeInStages(const TopoDS_Shape& solid, const FacesToChange& faces, const Stage& stage, double length,
                            bool onlyOrderly) {
  try {
    const ToleranceGuard tolerances(solid);
    const FacesToChange all{faces.groups, WithPiecesCutOff(solid, faces.bevels), faces.rules};
    // The length is where the way ends, and IsWhole holds only from 0 to 1. With a length of 0.5,
    // for instance, walls are not used up, bends not shaped and kinked ends not grown.
    KernelResult result = InStages(solid, all, stage, 0, length, onlyOrderly);
    result.Then(WithSurfacesThatReach(result.shape, solid));
    return tolerances.Separated(result);
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    throw Refusal("The surfaces around the change cannot be intersected.", faces);
  }
}

}  // namespace kernel
