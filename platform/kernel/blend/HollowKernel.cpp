#include "HollowKernel.h"

#include <TopExp_Explorer.hxx>
#include <algorithm>
#include <optional>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrashGuard.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "HollowCoreKernel.h"
#include "NormalFormKernel.h"
#include "PlacementKernel.h"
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

// What a way to hollow a solid made of it: the solid with its faces where the walls begin, and the walls.
struct Attempt {
  KernelResult outside, hollow;
};

Attempt HollowWith(const CoreMaker& core, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings,
                   double from, double to) {
  Attempt attempt;
  attempt.outside.shape = solid;
  if (from != 0) attempt.outside = core.make(from, 0);
  const KernelResult room = core.make(to, to - from);
  attempt.hollow = CutOut(FacesIn(solid), attempt.outside, room);
  attempt.hollow.Then(WithoutLocations(attempt.hollow.shape));  // what is judged is what comes out
  attempt.hollow.Then(ToNormalForm(attempt.hollow.shape));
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
  try {
    if (SurvivesCrash(cut, PATIENCE, [&] { return !attempt.hollow.shape.IsNull(); }) &&
        !attempt.hollow.shape.IsNull() && ChangeIsSound(solid, attempt.hollow.shape) &&
        IsHollow(attempt.hollow.shape, attempt.outside.shape, now(AllBut(openings, solid)), now(openings), to - from))
      return attempt.hollow;
  } catch (const KernelFailure&) {  // it takes too long
  }
  return {};
}

KernelResult HollowOne(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double from, double to) {
  std::optional<KernelFailure> refusal;
  for (const CoreMaker& core : WaysToCore(solid, openings))
    if (const auto hollow = HollowOn(core, solid, openings, from, to, refusal)) return *hollow;
  EditEffort::RefuseWhenSpent();
  throw refusal.value_or(KernelFailure("The walls run into each other.", {solid}));
}

}  // namespace

KernelResult HollowBetween(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double from,
                           double to) {
  std::vector<TopoDS_Shape> solids;
  for (TopExp_Explorer it(solid, TopAbs_SOLID); it.More(); it.Next()) solids.push_back(it.Current());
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
      if (std::ranges::any_of(openings, [&](const TopoDS_Face& opening) { return opening.IsSame(face); }))
        own.push_back(face);
    const KernelResult hollow = HollowOne(each, own, from, to);
    hollows.push_back(hollow.shape);
    all.history->Merge(hollow.history);
  }
  if (massive == solids.size()) throw KernelFailure("The walls run into each other.", {solid});
  all.shape = CompoundOf(hollows);
  return all;
}

}  // namespace kernel
