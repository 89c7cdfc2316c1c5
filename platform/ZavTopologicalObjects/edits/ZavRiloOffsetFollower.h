#pragma once
#include "ZavRiloHierarchicalGroupFollower.h"

class ZavCellManifoldOffsetNavigator;

// Follows one skin of an offset: faces at constant distances from a reference skin.
class ZavRiloOffsetFollower : public ZavRiloHierarchicalGroupFollower {
 public:
  ZavRiloOffsetFollower(ZavCellManifoldGroup* offset, ZavCellManifoldGroup* skin, short skinNumber,
                        ZavPersistentBody* withFeature, ZavPersistentCellInfra* infra)
      : ZavRiloHierarchicalGroupFollower(offset, withFeature, infra), _Skin(skin), _SkinNumber(skinNumber) {}

  ZavRiloOffsetFollower* GetAsOffsetFollower() override { return this; }
  ZavCellManifoldGroup* GetSkin() const { return _Skin; }
  short GetSkinNumber() const { return _SkinNumber; }
  void SetOffsetNavigator(std::shared_ptr<ZavCellManifoldOffsetNavigator> navigator) {
    _Navigator = std::move(navigator);
  }
  ZavCellManifoldOffsetNavigator* GetOffsetNavigator() const { return _Navigator.get(); }

  // Distances, one for each reference that was linked with created cells. For the time of one edit.
  void AppendOffsetValue(double value) { _Values.push_back(value); }
  const std::vector<double>& GetOffsetValues() const { return _Values; }
  void CleanOffsetValues() { _Values.clear(); }

 private:
  ZavCellManifoldGroup* _Skin;
  short _SkinNumber;
  std::shared_ptr<ZavCellManifoldOffsetNavigator> _Navigator;
  std::vector<double> _Values;
};
