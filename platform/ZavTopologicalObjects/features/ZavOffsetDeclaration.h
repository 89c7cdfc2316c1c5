#pragma once
#include <vector>

#include "ZavCellManifoldGroup.h"
#include "ZavOffsetManifoldAttribute.h"

// What a wall of constant thickness consists of, for who declares one.
//
//   ZavOffsetDeclaration wall(2);
//   wall.Append(0, {{outside}, {original}, 0});
//   wall.Append(1, {{inside}, {original}, 4});
//   wall.AddTo(*body->GetLiveBody(), SharedPtr<ZavOffsetReference>::Take(new ZavOffsetReference(original)));
class ZavOffsetDeclaration {
 public:
  // Of a skin: what lies at one distance from some manifolds of the reference, measured inwards.
  struct Part {
    ZavListPtrZavCellManifold members, references;
    double distance = 0;
  };
  explicit ZavOffsetDeclaration(int skins, int lateralKind = 0) : _Skins(skins), _LateralKind(lateralKind) {}
  void Append(int skin, Part part) { _Skins[skin].push_back(std::move(part)); }

  // All other faces of the body lie between the skins.
  ZavCellManifoldGroup* AddTo(ZavLiveBody& live, const SharedPtr<ZavOffsetReference>& reference) const;

 private:
  std::vector<std::vector<Part>> _Skins;
  int _LateralKind;
};
