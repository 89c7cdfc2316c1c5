#pragma once
#include <vector>

#include "ZavBody.h"

// Judges from the outside whether a volume can be meshed by sweeping, with nothing but its faces, edges and angles. Its
// faces fall into a start, a target and walls, so that
//  1. start and target are each one smooth connected set of faces, and share no vertex; where no sweep is found so,
//     or where neighbours may forbid it, the start may also have ridges, as long as all of it looks within 56 degrees
//     of its largest smooth set, or else within 40 degrees of the way from the target;
//  2. every wall has one loop with exactly four corners, and no re-entrant one; or, where it has another number,
//  exactly
//     four that turn by more than 80 degrees, and sides that bend no more than that;
//  3. opposite edges of a wall agree: each runs either across the sweep or along it, and means the same to both walls;
//     the borders of start and target run across;
//  4. every connected group of walls joins one border of the start to one of the target, and no border is left over;
//  5. start and target meet the walls at outer edges where the faces turn by 15 to 165 degrees, and walls turn by no
//  more
//     than 170 where they meet each other;
//  6. the target is one face, or all its faces have the same neighbour: it takes the mesh of the start.
struct Sweep {
  ZavListPtrZavFace start, target;
};
// All ways to sweep it. The neighbours are the other volumes of its partition.
std::vector<Sweep> SweepsByTheRules(const ZavBody* volume, const ZavListPtrZavBody& neighbours = {});
