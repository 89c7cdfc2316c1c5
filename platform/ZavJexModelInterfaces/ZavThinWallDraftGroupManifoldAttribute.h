#pragma once
#include <optional>

#include "ZavManifoldAttribute.h"
#include "ZavMathPlane.h"

// What a group of drafts on both sides of a thin wall has in common; its two children hold the sides. Lives from the
// recognition of the groups to the removal of the drafts, so records leave its values out.
class ZavThinWallDraftGroupManifoldAttribute : public ZavManifoldAttribute {
 public:
  struct Wall {
    ZavMathDirection pullingDirection;
    double angle = 0;                         // by which both sides lean, without sign
    std::optional<ZavMathPlane> mirrorPlane;  // between two flat sides
    // Half way up: about it, the wall keeps its volume when it stands upright. Where one of the sides is a free form, a
    // skin between them, which follows the wall, takes its place.
    std::optional<ZavMathPlane> neutralPlane;
  };
  ZavThinWallDraftGroupManifoldAttribute() = default;
  explicit ZavThinWallDraftGroupManifoldAttribute(Wall wall) : _Wall(std::move(wall)) {}
  const Wall& GetWall() const { return _Wall; }
  const char* GetName() const override { return "ThinWallDraftGroup"; }

 private:
  Wall _Wall;
};
