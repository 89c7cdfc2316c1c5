#pragma once
#include <vector>

#include "ZavDeclarativeManifoldAgent.h"
#include "ZavPersistentCell.h"

class ZavCellManifoldGroup;
class ZavPersistentCellCellFollower;
class ZavPersistentCellInfra;

// Declares the walls that a thickening made as an offset: one skin for each offset value, the faces between them, and a
// copy of the body that was thickened as the reference.
class ZavCellManifoldOffsetCreator : public ZavDeclarativeManifoldAgent {
 public:
  enum Mode : int { Plain = 0, Shell = 1, Thickness = 2 };

  // The distances are measured inwards from the body that was thickened.
  explicit ZavCellManifoldOffsetCreator(const std::vector<double>& values = {}, ZavPersistentCellInfra* infra = nullptr)
      : _Values(values), _Infra(infra) {}

  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 25; }
  bool IsAllowedToWorkOnCellManifoldWithoutAdvancedParentDeclarativeManifold() const override { return false; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
  ZavCellManifoldOffsetCreator* GetAsCellManifoldOffsetCreator() override { return this; }

  void SetLinkedObject(ZavPersistentBody* source) { _Source = source; }  // the body that was thickened

  // In shell mode the distances are measured and kept; otherwise every skin counts as the reference itself.
  int mode = Plain;

 private:
  int SkinOf(const ZavBody& before, const ZavFace& origin, const ZavFace& image, int type) const;
  std::vector<ZavListPtrZavCellManifold> ImagesOnSkins(const ZavCellManifold& manifold, const ZavBody& before,
                                                       const ZavLiveBody& after,
                                                       const ZavPersistentCellCellFollower& follower,
                                                       const ZavListPtrZavCellManifold& onSkins) const;

  std::vector<double> _Values;
  ZavPersistentCellInfra* _Infra;
  ZavPersistentBody* _Source = nullptr;
};
