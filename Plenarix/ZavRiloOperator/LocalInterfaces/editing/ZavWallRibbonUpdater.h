#pragma once
#include "ZavManifoldUpdater.h"

class ZavDynFilletRibbon;

// Rounds and bevels on one side of a wall that are too narrow to leave anything of theirs on the other side. When they
// get wide enough, the edge there is bevelled first, as the wider ones might cut through it, or rounded together with
// the round across the wall. Their values belong
// to other updaters.
class ZavWallRibbonUpdater : public ZavManifoldUpdater {
 public:
  // The values are read as those of an operator.
  ZavWallRibbonUpdater(ZavPersistentBody* body, const ZavListPtrZavDeclarativeManifold& ribbons, int numOperatorId)
      : ZavManifoldUpdater(body, ribbons), _NumOperatorId(numOperatorId) {}

  void ComputeParameters() override {}
  ZavPersistentBody* ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) override;

 private:
  // A side of a wall from which a ribbon has the sharp edges opposite, as they were before the edit.
  struct Opposite {
    double distance;
    ZavListPtrZavFace first, second;
    ZavListPtrZavEdge edges;
  };
  std::vector<Opposite> FindOpposite(const ZavDeclarativeManifold& ribbon) const;
  bool LeaveToReturningRibbon(const ZavDeclarativeManifold& ribbon, const ZavListPtrZavEdge& edges, double radius,
                              ZavPersistentBody* body) const;
  double GetWanted(const ZavDeclarativeManifold& ribbon, int key, double now) const;
  // Null when nothing is needed there.
  std::unique_ptr<ZavDynFilletRibbon> CreateRound(const ZavBoneFillet& fillet, const Opposite& there,
                                                  const ZavListPtrZavEdge& edges, ZavPersistentBody* body) const;
  std::unique_ptr<ZavDynFilletRibbon> CreateBevel(const ZavBoneChamfer& chamfer, const Opposite& there,
                                                  const ZavListPtrZavEdge& edges, ZavPersistentBody* body) const;

  int _NumOperatorId;
};
