#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "ZavBody.h"
#include "ZavSweepPlanScope.h"

// Which neighbour of a volume has a face, too: its number, or -1. A sweep cannot end on what several of them print on
// the volume.
using ZavNeighbourOf = std::function<int(const ZavFace*)>;

// Judges how a volume can be meshed by sweeping, by nothing but its faces, edges and angles.
class ZavSweepJudge {
 public:
  ZavSweepJudge(const ZavBody& volume, const ZavNeighbourOf& neighbourOf);
  ~ZavSweepJudge();

  struct Way {
    ZavListPtrZavFace start, target;
  };
  std::vector<Way> FindWays() const;  // between smooth ends
  // Also between ends that are bent themselves; whatever neighbours print.
  bool CanSweep(const ZavListPtrZavFace& start, const ZavListPtrZavFace& target) const;

 private:
  struct Kernel;
  std::unique_ptr<Kernel> _Kernel;
};

// A skin that cuts a volume into as few as can be swept, or what most of it needs for that: all walls between them.
// Null where none is known, or would take more work than is enough. Stays the caller's.
struct ZavSweepPlan {
  ZavBody* skin = nullptr;
  double work = 0;  // about how many thousandths of a second it took; the same everywhere
};
// What a neighbour leaves for a face, where a sweep may start in any case.
struct ZavSweepRoles {
  bool wall = true, target = true;
};
using ZavSweepRolesOf = std::function<ZavSweepRoles(const ZavFace*)>;
ZavSweepPlan ZavPlanSweeps(const ZavBody& volume, const ZavNeighbourOf& neighbourOf, const ZavSweepRolesOf& rolesOf,
                           double enough, const ZavSweepPlanScope& scope);
// Whether a longer plan would begin otherwise than one that found nothing.
bool ZavHasOtherPlans(const ZavBody& volume);
// More walls for all volumes of a partition, so that these agree on their ways.
ZavSweepPlan ZavImproveSweeps(const ZavBody& partition, double enough);

// The walls between the pieces that an unsound cut left of a volume, without those that have to go for the others to be
// sound.
ZavListPtrZavFace ZavFindSoundWalls(const ZavBody& before, const ZavBody& cut, const ZavListPtrZavCell& pieces);
