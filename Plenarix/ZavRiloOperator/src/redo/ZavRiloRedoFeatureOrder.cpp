// Nothing on a solid tells whether a chamfer was there before the ribbons that it touches. But put back in the right
// order, without the edit, they all give the solid that they came from.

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

// Chamfers of one kind and size were built together, larger ones first; fillets stay as they came off.
template <class Passes>
static Passes SplitBySize(const Passes& passes) {
  Passes groups;
  for (const auto& pass : passes) {
    const size_t start = groups.size();
    for (ZavRiloContextualFeatureFollower* follower : pass.followers) {
      const ZavBoneChamfer* chamfer = ChamferOf(follower);
      const auto fits = [&](const auto& group) {
        if (!chamfer) return true;
        const ZavBoneChamfer::Definition &one = ChamferOf(group.followers[1])->GetDefinition(),
                                         &other = chamfer->GetDefinition();
        return one.type == other.type && one.convexity == other.convexity &&
               std::abs(one.firstValue - other.firstValue) + std::abs(one.secondValue - other.secondValue) < 1e-3;
      };
      const auto first = groups.begin() + static_cast<std::ptrdiff_t>(start);
      const auto found = std::find_if(first, groups.end(), fits);
      if (found != groups.end())
        found->followers.Append(follower);
      else
        groups.push_back({pass.withRibbons, pass.structure, {follower}, {}});
    }
    std::stable_sort(groups.begin() + static_cast<std::ptrdiff_t>(start), groups.end(), [](auto& a, auto& b) {
      const ZavBoneChamfer *one = ChamferOf(a.followers[1]), *other = ChamferOf(b.followers[1]);
      return one && other && one->GetDefinition().firstValue > other->GetDefinition().firstValue;
    });
  }
  return groups;
}

bool ZavRiloRedoFeature::ChamfersTouchOthers(const Passes& groups, ZavPersistentBody& initial) const {
  std::vector<std::pair<ZavListPtrZavFace, bool>> ribbons;  // of each group, and whether they are chamfers
  for (const Pass& group : groups) {
    ZavListPtrZavFace own, faces;
    for (ZavRiloContextualFeatureFollower* follower : group.followers) {
      ZavListPtrZavDeclarativeManifold features;
      follower->GetAsBoneFollower()->GetDeclarativeManifoldsInInputBody(features);
      for (const ZavDeclarativeManifold* feature : features) feature->GetFaces(own);
    }
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(own, group.withRibbons, &initial, faces);
    ribbons.emplace_back(faces, ChamferOf(group.followers[1]) != nullptr);
  }
  for (const auto& [faces, areChamfers] : ribbons) {
    if (!areChamfers) continue;
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetConnectedFaces(faces, initial.GetBody(), around);
    for (const auto& [others, areToo] : ribbons)
      if (&others != &faces && ZavRiloShapeUtilities::HaveCommonElements(others, around)) return true;
  }
  return false;
}

void ZavRiloRedoFeature::FindOrderOfChamfers(Passes& passes) {
  Passes groups = SplitBySize(passes);
  ZavListPtrZavPersistentBody with, without;
  for (const Pass& pass : passes)
    for (const ZavRiloContextualFeatureFollower* follower : pass.followers) {
      with.AppendIfAbsent(follower->GetInitialPersistentBodyWithContextualFeature());
      without.AppendIfAbsent(follower->GetInitialPersistentBodyWithoutContextualFeature());
    }
  const ZavListPtrZavPersistentBody initial = with.Difference(without), bared = without.Difference(with);
  if (groups.size() < 2 || initial.Size() != 1 || bared.Size() != 1 || !ChamfersTouchOthers(groups, *initial[1]))
    return;

  ZavRiloInfra& infra = GetLiveInfra();
  const std::unique_ptr<ZavError> warning(infra.GetLastWarning() ? infra.GetLastWarning()->Clone() : nullptr);
  const ZavListPtrZavCell cells = infra.GetLastWarningCells();
  const double volume = initial[1]->GetBody()->GetVolume();
  const double enough = 1e-6 * std::abs(volume - bared[1]->GetBody()->GetVolume());
  constexpr int MostTrials = 12;
  int trials = 0;
  double least = 1e100;
  // Keeps the order when it comes nearer.
  const auto isBetter = [&](Passes order) {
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
