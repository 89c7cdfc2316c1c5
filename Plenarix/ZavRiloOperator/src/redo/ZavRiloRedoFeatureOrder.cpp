// Nothing on a solid tells whether a chamfer was there before the ribbons that it touches, or a small fillet before a
// large one that it shares a corner with. But put back in the right order, without the edit, they all give the solid
// that they came from.

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>

#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRedoFeature.h"
#include "ZavRiloRedoSpecificRibbons.h"
#include "ZavRiloShapeUtilities.h"

// Null for a fillet, which is how the functions below tell the two kinds apart. The follower must
// be a bone follower.
static const ZavBoneChamfer* ChamferOf(ZavRiloContextualFeatureFollower* follower) {
  return follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneChamfer();
}

// The first value of a chamfer or the radius of a fillet. What is not a chamfer must be a fillet
// here, as its radius is read without a test.
static double SizeOf(ZavRiloContextualFeatureFollower* follower) {
  const ZavBoneChamfer* chamfer = ChamferOf(follower);
  return chamfer ? chamfer->GetDefinition().firstValue
                 : follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneFillet()->GetRadius();
}

// Radii of 5 and 5.0005 count as one size, 5 and 5.002 do not. Chamfers must also agree in type,
// convexity and second value. Both ribbons must be of the same kind, since the second is read as a
// chamfer as soon as the first is one.
static bool WereBuiltTogether(ZavRiloContextualFeatureFollower* a, ZavRiloContextualFeatureFollower* b) {
  const ZavBoneChamfer *one = ChamferOf(a), *other = ChamferOf(b);
  const auto same = [](double x, double y) { return std::abs(x - y) < 1e-3; };
  return same(SizeOf(a), SizeOf(b)) &&
         (!one || (one->GetDefinition().type == other->GetDefinition().type &&
                   one->GetDefinition().convexity == other->GetDefinition().convexity &&
                   same(one->GetDefinition().secondValue, other->GetDefinition().secondValue)));
}

namespace {

// Which ribbons touched each other before they came off.
class Neighbours {
 public:
  template <class Passes>
  Neighbours(const Passes& passes, ZavPersistentBody& initial) {
    for (const auto& pass : passes)
      for (ZavRiloContextualFeatureFollower* follower : pass.followers) {
        ZavListPtrZavDeclarativeManifold features;
        ZavListPtrZavFace own;
        Faces& faces = _Faces[follower];
        follower->GetAsBoneFollower()->GetDeclarativeManifoldsInInputBody(features);
        for (const ZavDeclarativeManifold* feature : features) feature->GetFaces(own);
        // The passes start from different bodies. Their faces are carried over to the initial
        // body, because faces can be compared only on a common one.
        ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(own, pass.withRibbons, &initial, faces.own);
        ZavRiloShapeUtilities::GetConnectedFaces(faces.own, initial.GetBody(), faces.around);
      }
  }
  // Throws for a follower that was not in the passes given to the constructor.
  bool Touch(ZavRiloContextualFeatureFollower* a, ZavRiloContextualFeatureFollower* b) const {
    return ZavRiloShapeUtilities::HaveCommonElements(_Faces.at(a).own, _Faces.at(b).around);
  }
  template <class Group>
  bool Touch(const Group& a, const Group& b) const {
    for (ZavRiloContextualFeatureFollower* one : a.followers)
      for (ZavRiloContextualFeatureFollower* other : b.followers)
        if (Touch(one, other)) return true;
    return false;
  }

 private:
  struct Faces {
    ZavListPtrZavFace own, around;
  };
  std::unordered_map<const ZavRiloContextualFeatureFollower*, Faces> _Faces;
};

// What was built in one go: ribbons of one size that touch. Large ones first.
template <class Passes>
Passes Split(const Passes& passes, const Neighbours& neighbours) {
  Passes groups;
  for (const auto& pass : passes) {
    // Groups join and are sorted only from here on, within their own pass. What the removal told
    // about the order of the passes is kept.
    const auto start = static_cast<std::ptrdiff_t>(groups.size());
    for (ZavRiloContextualFeatureFollower* follower : pass.followers) {
      typename Passes::value_type own{pass.withRibbons, pass.structure, {}, {}};
      // A ribbon can connect groups that were apart so far. If A and C do not touch and B touches
      // both, B takes in the two groups and one with A, C and B remains.
      for (auto group = groups.begin() + start; group != groups.end();) {
        const bool belongs = std::any_of(group->followers.begin(), group->followers.end(), [&](auto* other) {
          return WereBuiltTogether(other, follower) && neighbours.Touch(other, follower);
        });
        if (belongs) own.followers.Append(group->followers);
        group = belongs ? groups.erase(group) : group + 1;
      }
      own.followers.Append(follower);
      groups.push_back(own);
    }
    // Lists count from 1, so this is the first ribbon, and it speaks for its group because the
    // sizes in it agree. Groups of nearly the same size stay in the order in which they were
    // found.
    std::stable_sort(groups.begin() + start, groups.end(), [](const auto& a, const auto& b) {
      return SizeOf(a.followers[1]) > SizeOf(b.followers[1]) + 1e-3;
    });
  }
  return groups;
}

// Whether groups touch whose order the removal did not tell.
template <class Passes>
bool IsOrderOpen(const Passes& groups, const Neighbours& neighbours) {
  // Two fillets that came off different bodies have their order from the removal. A pair is open
  // when a chamfer takes part or when both came off the same body, and it matters only if they
  // touch.
  for (size_t i = 0; i < groups.size(); ++i)
    for (size_t k = i + 1; k < groups.size(); ++k)
      if ((ChamferOf(groups[i].followers[1]) || ChamferOf(groups[k].followers[1]) ||
           groups[i].withRibbons == groups[k].withRibbons) &&
          neighbours.Touch(groups[i], groups[k]))
        return true;
  return false;
}

}  // namespace

// Tries orders by running them without the edit and compares the volume with that of the initial
// body. Passes is replaced only by an order that did better, so it stays usable wherever this
// ends.
void ZavRiloRedoFeature::FindOrder(Passes& passes) {
  ZavListPtrZavPersistentBody with, without;
  for (const Pass& pass : passes)
    for (const ZavRiloContextualFeatureFollower* follower : pass.followers) {
      with.AppendIfAbsent(follower->GetInitialPersistentBodyWithContextualFeature());
      without.AppendIfAbsent(follower->GetInitialPersistentBodyWithoutContextualFeature());
    }
  // If the removals led from B0 to B1 and on to B2, with holds B0 and B1 and without holds B1 and
  // B2. The differences leave B0 as the start and B2 as the end. With several starts or ends there
  // is nothing definite to compare with, and the order stays.
  const ZavListPtrZavPersistentBody initial = with.Difference(without), bared = without.Difference(with);
  if (initial.Size() != 1 || bared.Size() != 1) return;
  const Neighbours neighbours(passes, *initial[1]);
  Passes groups = Split(passes, neighbours);
  if (!IsOrderOpen(groups, neighbours)) return;

  ZavRiloInfra& infra = GetLiveInfra();
  // The trials can set warnings of their own. The present one is cloned here and put back at the
  // end.
  const std::unique_ptr<ZavError> warning(infra.GetLastWarning() ? infra.GetLastWarning()->Clone() : nullptr);
  const ZavListPtrZavCell cells = infra.GetLastWarningCells();
  const double volume = initial[1]->GetBody()->GetVolume();
  // Scaled by what the ribbons changed: with volumes of 1000 and 990 a miss of 0.0001 is good
  // enough.
  const double enough = 1e-5 * std::abs(volume - bared[1]->GetBody()->GetVolume());
  constexpr int MostTrials = 12;
  int trials = 0;
  double least = 1e100;
  int fewest = std::numeric_limits<int>::max();
  // Keeps the order when it loses less or comes nearer.
  const auto isBetter = [&](Passes order) {
    if (GetInterruptionRequested()) return false;
    ++trials;
    ZavPersistentBody* result = RunPasses(order, bared[1]);
    const double miss = std::abs(result->GetBody()->GetVolume() - volume);
    // A trial leaves no body behind in infra, but the bared one must survive when the passes
    // changed nothing and gave it back.
    if (result != bared[1]) infra.RemoveBody(result);
    int lost = 0;
    for (const Pass& pass : order) lost += pass.lost.Size();
    // Fewer lost ribbons win whatever the volume says. With equally many, the miss must drop by
    // more than one percent, from 2 to below 1.98, so that noise does not count as progress.
    if (lost > fewest || (lost == fewest && miss >= 0.99 * least)) return false;
    least = miss, fewest = lost;
    passes = std::move(order);
    return true;
  };
  // The order as given runs first and sets the mark that the others have to beat.
  isBetter(passes);
  if (least > enough && groups.size() > passes.size()) isBetter(groups);
  // After each success the search starts again from the better order, whose groups are formed
  // anew. It ends when no move helps, the miss is small enough or the trials are used up.
  for (bool improved = true; improved && least > enough;) {
    improved = false;
    groups = Split(passes, neighbours);
    for (size_t from = 0; from < groups.size() && !improved; ++from)
      for (size_t to = 0; to < groups.size() && !improved && trials < MostTrials; ++to) {
        // Moving the second group to the front gives the same order as moving the first one behind
        // it, which was tried before.
        if (to == from || to + 1 == from) continue;  // the neighbours change places once
        Passes order = groups;
        const Pass moved = order[from];
        order.erase(order.begin() + static_cast<std::ptrdiff_t>(from));
        // The index counts in the list without the moved group, so that group ends up exactly at
        // this position: A, B, C with A moved to 2 becomes B, C, A.
        order.insert(order.begin() + static_cast<std::ptrdiff_t>(to), moved);
        improved = isBetter(order);
      }
  }
  infra.SetLastWarning(warning ? warning->Clone() : nullptr, cells);
}
