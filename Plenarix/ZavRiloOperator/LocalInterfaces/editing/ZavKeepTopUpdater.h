#pragma once
#include "ZavManifoldUpdater.h"

class ZavfynAdvancedStampData;

// Whether the top or the bottom of a stamp, a wall with draft whose rim is rounded, stays where it is while the fillet
// or the draft changes. Then the wall gives way instead.
class ZavKeepTopUpdater : public ZavManifoldUpdater {
 public:
  // Fillets and drafts of the body. Their new values are read as those of an operator.
  ZavKeepTopUpdater(ZavPersistentBody* body, const ZavListPtrZavDeclarativeManifold& features, int numOperatorId);
  ~ZavKeepTopUpdater() override;
  void ComputeParameters() override;
  ZavPersistentBody* ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) override;
  ZavListPtrZavDeclarativeManifold GetWalls() const;  // that are to give way

 private:
  using Stamp = ZavfynAdvancedStampData;
  std::vector<const Stamp*> GetKeptStamps() const;
  double GetWayOfWall(const Stamp& stamp, ZavEdge* rim, ZavFace* wall, const ZavBody& body) const;

  std::vector<std::unique_ptr<Stamp>> _Stamps;
  int _NumOperatorId;
};
