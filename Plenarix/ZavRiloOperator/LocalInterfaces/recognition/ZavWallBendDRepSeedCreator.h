#pragma once
#include "ZavDRepSeedCreator.h"
#include "ZavListPtrTypes.h"

class ZavOffsetAnalyzerOpe;

// Walls and bends of a folded sheet, from the wall of the reference face over one bend after the other. The bends must
// be declared as fillets, or as cylinders where they turn back. E_FAIL, and no seeds, for a body that is no sheet, and
// where a piece hangs on no bend.
class ZavWallBendDRepSeedCreator : public ZavDRepSeedCreator {
 public:
  HRESULT CreateDRepSeeds() override;

 private:
  using Manifolds = ZavListPtrZavCellManifold;
  struct Bend {
    Manifolds faces, supports[2];
    int walls[2];  // between which it lies
    double radius;
  };
  bool GetBend(ZavCellManifold* manifold, Bend& bend) const;  // false for a wall
  HRESULT SortFacesOfSkinsByFutureGroups(const Manifolds& skin);
  int FindWall(const Manifolds& support);
  Manifolds GetOtherSide(const ZavOffsetAnalyzerOpe& sheet, const Manifolds& manifolds) const;
  void AppendBendSeed(const ZavOffsetAnalyzerOpe& sheet, const Bend& bend, int near);

  std::vector<Manifolds> _Walls;  // of the reference side
  std::vector<Bend> _Bends;
};
