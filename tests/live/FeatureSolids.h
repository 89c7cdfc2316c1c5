/*
 * Builds a plain block, the same block with its upper front edge rounded or bevelled by 5, and a
 * thinner plate with a hole of radius 5.
 */
#pragma once
// Solids with one feature each.

#include "Solids.h"

inline ZavBody* Block(Scene& scene) {
  return scene.Block(100, 60, 40);
}
inline ZavBody* Rounded(Scene& scene) {
  return scene.Filleted(Block(scene), {{50, 0, 40}}, 5);
}
inline ZavBody* Bevelled(Scene& scene) {
  return scene.Chamfered(Block(scene), {{50, 0, 40}}, 5);
}
inline ZavBody* Drilled(Scene& scene) {
  return scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 5}});
}
