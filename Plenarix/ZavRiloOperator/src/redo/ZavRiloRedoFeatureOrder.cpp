// Nothing on a solid tells whether a chamfer was there before the ribbons that it touches, or a small fillet before a
// large one that it shares a corner with. But put back in the right order, without the edit, they all give the solid
// that they came from.

#include <algorithm>
#include <cmath>

#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRedoFeature.h"
#include "ZavRiloRedoSpecificRibbons.h"
#include "ZavRiloShapeUtilities.h"

static const ZavBoneChamfer* ChamferOf(ZavRiloContextualFeatureFollower* follower) {
  return follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneChamfer();
}

static double SizeOf(ZavRiloContextualFeatureFollower* follower) {
  const ZavBoneChamfer* chamfer = ChamferOf(follower);
  return chamfer ? chamfer->GetDefinition().firstValue
                 : follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneFillet()->GetRadius();
}

static bool WereBuiltTogether(ZavRiloContextualFeatureFollower* a, ZavRiloContextualFeatureFollower* b) {
  const ZavBoneChamfer *one = ChamferOf(a), *other = ChamferOf(b);
  const auto same = [](double x, double y) { return std::abs(x - y) < 1e-3; };
  return same(SizeOf(a), SizeOf(b)) &&
         (!one || (one->GetDefinition().type == other->GetDefinition().type &&
                   one->GetDefinition().convexity == other->GetDefinition().convexity &&
                   same(one->GetDefinition().secondValue, other->GetDefinition().secondValue)));
}

// Large ones first.
template <class Passes>
static Passes SplitBySize(const Passes& passes) {
  Passes groups;
  for (const auto& pass : passes) {
    const auto start = static_cast<std::ptrdiff_t>(groups.size());
    for (ZavRiloContextualFeatureFollower* follower : pass.followers) {
      const auto found = std::find_if(groups.begin() + start, groups.end(), [&](const auto& group) {
        return WereBuiltTogether(group.followers[1], follower);
      });
      if (found != groups.end())
        found->followers.Append(follower);
      else
        groups.push_back({pass.withRibbons, pass.structure, {follower}, {}});
    }
    std::stable_sort(groups.begin() + start, groups.end(), [](const auto& a, const auto& b) {
      return SizeOf(a.followers[1]) > SizeOf(b.followers[1]) + 1e-3;
    });
  }
  return groups;
}

// Whether groups touch whose order the removal did not tell.
bool ZavRiloRedoFeature::IsOrderOpen(const Passes& groups, ZavPersistentBody& initial) const {
  std::vector<ZavListPtrZavFace> faces;
  for (const Pass& group : groups) {
    ZavListPtrZavFace own, images;
    for (ZavRiloContextualFeatureFollower* follower : group.followers) {
      ZavListPtrZavDeclarativeManifold features;
      follower->GetAsBoneFollower()->GetDeclarativeManifoldsInInputBody(features);
      for (const ZavDeclarativeManifold* feature : features) feature->GetFaces(own);
    }
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(own, group.withRibbons, &initial, images);
    faces.push_back(images);
  }
  for (size_t i = 0; i < groups.size(); ++i) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetConnectedFaces(faces[i], initial.GetBody(), around);
    for (size_t k = 0; k < groups.size(); ++k)
      if (k != i && (ChamferOf(groups[i].followers[1]) || groups[i].withRibbons == groups[k].withRibbons) &&
          ZavRiloShapeUtilities::HaveCommonElements(faces[k], around))
        return true;
  }
  return false;
}

void ZavRiloRedoFeature::FindOrder(Passes& passes) {
  Passes groups = SplitBySize(passes);
  ZavListPtrZavPersistentBody with, without;
  for (const Pass& pass : passes)
    for (const ZavRiloContextualFeatureFollower* follower : pass.followers) {
      with.AppendIfAbsent(follower->GetInitialPersistentBodyWithContextualFeature());
      without.AppendIfAbsent(follower->GetInitialPersistentBodyWithoutContextualFeature());
    }
  const ZavListPtrZavPersistentBody initial = with.Difference(without), bared = without.Difference(with);
  if (groups.size() < 2 || initial.Size() != 1 || bared.Size() != 1 || !IsOrderOpen(groups, *initial[1])) return;

  ZavRiloInfra& infra = GetLiveInfra();
  const std::unique_ptr<ZavError> warning(infra.GetLastWarning() ? infra.GetLastWarning()->Clone() : nullptr);
  const ZavListPtrZavCell cells = infra.GetLastWarningCells();
  const double volume = initial[1]->GetBody()->GetVolume();
  const double enough = 1e-5 * std::abs(volume - bared[1]->GetBody()->GetVolume());
  constexpr int MostTrials = 12;
  int trials = 0;
  double least = 1e100;
  // Keeps the order when it comes nearer.
  const auto isBetter = [&](Passes order) {
    if (GetInterruptionRequested()) return false;
    ++trials;
    ZavPersistentBody* result = RunPasses(order, bared[1]);
    const double miss = std::abs(result->GetBody()->GetVolume() - volume);
    if (result != bared[1]) infra.RemoveBody(result);
    if (miss >= 0.99 * least) return false;
    least = miss;
    passes = std::move(order);
    return true;
  };
  isBetter(passes);
  if (least > enough && groups.size() > passes.size()) isBetter(groups);
  for (bool improved = true; improved && least > enough;) {
    improved = false;
    groups = SplitBySize(passes);
    for (size_t from = 0; from < groups.size() && !improved; ++from)
      for (size_t to = 0; to < groups.size() && !improved && trials < MostTrials; ++to) {
        if (to == from || to + 1 == from) continue;  // the neighbours change places once
        Passes order = groups;
        const Pass moved = order[from];
        order.erase(order.begin() + static_cast<std::ptrdiff_t>(from));
        order.insert(order.begin() + static_cast<std::ptrdiff_t>(to), moved);
        improved = isBetter(order);
      }
  }
  infra.SetLastWarning(warning ? warning->Clone() : nullptr, cells);
}
