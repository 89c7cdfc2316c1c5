#pragma once
#include "ZavManifoldUpdater.h"

// Rounds on one side of a wall that are too narrow to leave anything of theirs on the other side. When they get wide
// enough, the edge there is rounded, too. Their values belong to the updater of fillets.
class ZavWallRoundUpdater : public ZavManifoldUpdater {
 public:
  // The radii are read as those of an operator.
  ZavWallRoundUpdater(ZavPersistentBody* body, const ZavListPtrZavDeclarativeManifold& fillets, int numOperatorId)
      : ZavManifoldUpdater(body, fillets), _NumOperatorId(numOperatorId) {}

  void ComputeParameters() override {}
  ZavPersistentBody* ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) override;

 private:
  // The sharp edges opposite a fillet, as they were before the edit, and the radius that they need now.
  struct Opposite {
    ZavListPtrZavEdge edges;
    double radius = 0;
  };
  std::vector<Opposite> FindOpposite(const ZavBoneFillet& fillet) const;

  int _NumOperatorId;
};
