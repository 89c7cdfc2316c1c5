#pragma once
#include "BlendKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"

// A conical boss on the ridge of a roof that leans on a wall, for fillets that run around it and meet others.
struct BossOnARidge {
  explicit BossOnARidge(Scene& scene) {
    ZavBody* left = scene.Cut(scene.Chamfered(scene.Block({0, 0, 0}, {60, 50, 40}), {{30, 0, 40}}, 35),
                              scene.Block({-1, 30, -1}, {61, 51, 41}));
    ZavBody* right = scene.Cut(scene.Chamfered(scene.Block({0, 10, 0}, {60, 60, 40}), {{30, 60, 40}}, 35),
                               scene.Block({-1, 9, -1}, {61, 30, 41}));
    ZavBody* house = scene.Joined(scene.Joined(left, right), scene.Block({-10, 0, 0}, {0, 60, 80}));
    sharp = scene.Joined(house, scene.Cone(2, 30, 14, 10, 60));
    rimmed = scene.Filleted(sharp, {{12, 30, 60}}, 1);
    std::vector<FilletRibbon> rounds = {{{ZavEdgeOf(*EdgeNear(rimmed, {ridge.x, ridge.y, ridge.z}))}, 1}};
    for (const EdgeAt& at : around) rounds.push_back({{ZavEdgeOf(*EdgeNear(rimmed, {at.x, at.y, at.z}))}, 2});
    rounded = ZavBodyOf(scene.factory, Fillet(ZavShapeOf(*rimmed), rounds).shape);
  }

  const EdgeAt ridge{50, 30, 35};
  const std::vector<EdgeAt> around = {{0, 30, 60}, {9, 21, 26}, {9, 39, 26}, {0, 5, 10}, {0, 55, 10}};
  ZavBody *sharp, *rimmed;  // with a round rim at its top
  ZavBody* rounded;         // with all edges around it and the ridge, built in one go
};
