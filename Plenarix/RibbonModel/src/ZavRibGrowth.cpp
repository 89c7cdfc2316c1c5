/*
 * Grows the container's ribbon bundles and settles what happens where several meet at a
 * bifurcation. With no spherical corner among the joins, every bundle simply propagates on its
 * own. Otherwise all propagate at bifurcations first, those still waiting there go into a
 * temporary list, and passes of selecting and merging follow. The selection prefers a support face
 * that bundles share and turns to the number of joins only if no face is shared. Run then flushes,
 * invalidates or propagates the waiting bundles according to the outcome.
 */
#include "ZavRibGrowth.h"

#include <algorithm>
#include <vector>

#include "ZavRibBFil.h"
#include "ZavRibContainer.h"
#include "ZavRibJoin.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRibFac.h"

void ZavRibGrowth::Run() {
  bool hasCorner = false;
  // The call stands before the || so that it runs for each join even after a corner is found;
  // IsSphericalCorner also looks for the join's short-edge ribbon.
  for (int i = 1; i <= _Container.GetNbJoins(); ++i)
    hasCorner = _Container.GetJoin(i)->IsSphericalCorner() || hasCorner;
  if (!hasCorner) {
    for (int i = 1; i <= _Container.GetNbBFils(); ++i) _Container.GetBFil(i)->Propagate();
    return;
  }

  for (int i = 1; i <= _Container.GetNbBFils(); ++i) _Container.GetBFil(i)->PropagateAtBifurcation();
  int index;
  HTLpZavRibBFil& waiting = *_Container.CreateBFilList(index);
  for (int i = 1; i <= _Container.GetNbBFils(); ++i)
    if (ZavRibBFil* bundle = _Container.GetBFil(i);
        !bundle->IsEmpty() && bundle->IsValid() && bundle->HasBifurcationJoins())
      waiting.Insert(bundle);

  ZavListPtrZavRibBFil selected;
  bool progressed = false;
  const bool merged = MergeAtBifurcations(waiting.Size(), selected, progressed);
  // Progress without a merge means that the choice went by number of joins, which yields a single
  // bundle. Marking it makes the loop below keep it and invalidate the other nonempty ones.
  if (progressed && !merged) {
    if (selected.Size() != 1) throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, __FILE__, __LINE__);
    selected[1]->SetMerged();
  }
  for (int i = 1; i <= waiting.Size(); ++i) {
    ZavRibBFil* bundle = waiting.Get(i);
    if (!progressed) {
      if (bundle->IsMerged()) throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, __FILE__, __LINE__);
      bundle->Propagate();
    } else if (!bundle->IsEmpty()) {
      if (bundle->IsMerged())
        bundle->FlushBifurcationJoins();
      else
        bundle->Invalidate();
    }
    bundle->CheckJoinsOnly();
  }
  _Container.DeleteBFilList(index);
}

// True when bundles met on a face. Otherwise the one with most corners may be selected.
bool ZavRibGrowth::MergeAtBifurcations(int nbBundles, ZavListPtrZavRibBFil& selected, bool& progressed) {
  bool merged = false;
  // The bound keeps the loop finite: 3 waiting bundles allow at most 6 passes.
  for (int pass = 0; pass < 2 * nbBundles; ++pass) {
    bool onFace = false;
    const ZavListPtrZavRibBFil next = SelectBifurcationBundles(onFace);
    // Once bundles have merged on a face, a later choice by number of joins no longer counts.
    if (next.IsEmpty() || (merged && !onFace)) break;
    selected = next;
    progressed = true;
    merged = merged || onFace;
    if (!merged) break;
    bool grew = false;
    for (ZavRibBFil* bundle : selected) {
      const int before = bundle->GetNbBones();
      bundle->MergeAtBifurcation();
      grew = grew || bundle->GetNbBones() > before;
    }
    if (!grew) break;
  }
  return merged;
}

namespace {

// A face that several bundles rest on.
struct SharedFace {
  ZavTopRibFac* face;
  int nbBundles, nbFaces, convexity;
};

// Bundles of 2 and 3 faces resting on one face give an entry with nbBundles 2 and nbFaces 5.
std::vector<SharedFace> SharedFacesOf(const ZavListPtrZavRibBFil& bundles) {
  constexpr int Both = 2, Undecided = 8;
  std::vector<SharedFace> table;
  for (const ZavRibBFil* bundle : bundles)
    for (ZavTopRibFac* face : bundle->GetCommonSupportFaces()) {
      const int convexity = bundle->GetConvexity();
      const auto known = std::ranges::find(table, face, &SharedFace::face);
      if (known == table.end()) {
        table.push_back({face, 1, bundle->GetNbFaces(), convexity});
        continue;
      }
      ++known->nbBundles;
      known->nbFaces += bundle->GetNbFaces();
      // Differing values become Both, or Undecided if the newcomer is undecided; either result
      // then stays, whatever follows.
      if (known->convexity != convexity && known->convexity != Both && known->convexity != Undecided)
        known->convexity = convexity == Undecided ? Undecided : Both;
    }
  std::erase_if(table, [](const SharedFace& entry) { return entry.nbBundles == 1; });
  return table;
}

// The face that most of the ribbons' faces lie around, if there is only one such face; or only one between outer
// rounds.
ZavTopRibFac* MainFaceOf(std::vector<SharedFace> table) {
  // The table must not be empty, as max needs an element. With face counts 5, 5 and 3 the last
  // entry goes, and the convexity test then has to leave exactly one of the others.
  const int most = std::ranges::max(table, {}, &SharedFace::nbFaces).nbFaces;
  std::erase_if(table, [&](const SharedFace& entry) { return entry.nbFaces < most; });
  if (table.size() > 1) std::erase_if(table, [](const SharedFace& entry) { return entry.convexity != 1; });
  return table.size() == 1 ? table[0].face : nullptr;
}

ZavListPtrZavRibBFil WithMostJoins(const ZavListPtrZavRibBFil& bundles) {
  ZavListPtrZavRibBFil selected;
  int most = 0;
  for (ZavRibBFil* bundle : bundles) {
    if (bundle->GetNbJoins() < most || bundle->GetNbJoins() == 0) continue;
    // A tie empties the selection but keeps the count, so joins of 4, 4 and 2 select nothing,
    // while 3, 3 and 5 select the last.
    if (bundle->GetNbJoins() == most)
      selected.RemoveAll();
    else
      selected = {bundle};
    most = bundle->GetNbJoins();
  }
  return selected;
}

}  // namespace

ZavListPtrZavRibBFil ZavRibGrowth::SelectBifurcationBundles(bool& onFace) {
  ZavListPtrZavRibBFil candidates, selected;
  for (int i = 1; i <= _Container.GetNbBFils(); ++i)
    if (ZavRibBFil* bundle = _Container.GetBFil(i);
        !bundle->IsEmpty() && bundle->IsValid() && bundle->HasBifurcationJoins())
      candidates.Append(bundle);
  if (candidates.Size() < 2) return selected;
  const std::vector<SharedFace> shared = SharedFacesOf(candidates);
  if (shared.empty()) return WithMostJoins(candidates);
  ZavTopRibFac* face = MainFaceOf(shared);
  // Shared faces without a clear main one select nothing; the number of joins is not consulted
  // then.
  if (!face) return selected;
  for (ZavRibBFil* bundle : candidates)
    if (bundle->GetCommonSupportFaces().Contains(face)) {
      bundle->SetBifurcationFace(face);
      selected.Append(bundle);
    }
  onFace = true;
  return selected;
}
