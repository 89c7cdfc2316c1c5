/*
 * Has the features of a filleted body recognised and then swaps some of the declarations for ones
 * made by hand. The old ones come off first, then fillets are declared on the backs and feet, and
 * last the corner patches that name those as neighbours.
 */
#pragma once
#include "RecognisedScene.h"

// A fin on a plate, with two round backs. Its foot was built corner by corner, so that the patches around the backs are
// corners.
inline ZavBody* FinWithRoundBacks(RecognisedScene& scene) {
  // The fin is 4 thick and the cylinders have a radius of 2, so they run smoothly into its sides.
  // It starts at z = 5, inside the plate, so that the solids overlap rather than touch.
  ZavBody* fin = scene.Joined(scene.Block({10, 28, 5}, {40, 32, 40}), scene.Cylinder(40, 30, 2, 35, 5));
  ZavBody* plate = scene.Joined(scene.Block(60, 60, 10), scene.Joined(fin, scene.Cylinder(10, 30, 2, 35, 5)));
  ZavBody* body = scene.Recognised(scene.Filleted(plate, {{25, 28, 10}}, 1));
  ZavLiveBody& live = *body->GetLiveBody();
  const auto at = [&](double x, double y, double z) { return live.GetCellManifold(FaceAt(body, {x, y, z})); };
  // The points on the feet lie on the rounding: with radius 1 its axis is at y = 27, z = 11, and
  // halfway round the arc is at about 27.7, 10.3.
  ZavCellManifold *floor = at(30, 10, 10), *sides[] = {at(25, 28, 25), at(25, 32, 25)},
                  *backs[] = {at(42, 30, 25), at(8, 30, 25)}, *feet[] = {at(25, 27.7, 10.3), at(25, 32.3, 10.3)},
                  *corners[] = {at(42.3, 30, 10.3), at(7.7, 30, 10.3)};
  for (ZavCellManifold* each : {feet[0], backs[0], backs[1]})
    live.RemoveDeclarativeManifold(each->GetDeclarativeManifold());
  const auto round = [&](ZavCellManifold* own, ZavCellManifold* first, ZavCellManifold* second, double radius,
                         int kind) {
    ZavBoneFillet::Definition definition;
    definition.firstSupports = {first}, definition.secondSupports = {second};
    definition.radius = radius, definition.kind = kind, definition.convexity = kind == 2 ? 1 : -1;
    live.AddDeclarativeManifold(
        std::make_shared<ZavBoneFillet>(&scene.factory, 0, ZavListPtrZavCellManifold{own}, definition));
  };
  for (ZavCellManifold* back : backs) round(back, sides[0], sides[1], 2, 2);
  for (int i = 0; i < 2; ++i) round(feet[i], floor, sides[i], 1, 1);
  for (int i = 0; i < 2; ++i)
    live.AddDeclarativeManifold(std::make_shared<ZavJointFillet>(
        &scene.factory, 0, ZavListPtrZavCellManifold{corners[i]}, ZavListPtrZavCellManifold{feet[0], feet[1], backs[i]},
        std::vector<int>{2, 2, 1}));
  return body;
}
