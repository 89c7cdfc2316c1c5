#pragma once
#include <vector>

#include "ZavListPtrTypes.h"

// The walls between the volumes of a body. An edit of a side is an edit of all that continues it, whatever volumes that
// bounds: a wall that is part of the side changes as each of its two volumes sees it, and so does what continues it on
// the other one.
class CommonWalls {
 public:
  using Faces = ZavListPtrZavFace;
  // What changes on one volume. Of the faces `behind`, it is the other side that was named.
  struct Change {
    Faces faces, behind;
  };

  CommonWalls(std::vector<const ZavBody*> volumes, Faces walls) : _Volumes(std::move(volumes)), _Walls(walls) {}

  // For each volume, what an edit of these faces changes there. A side of which something else is named in `all` is
  // left to that. Walls that are named alone show the volumes their own side.
  std::vector<Change> Follow(const Faces& faces, const Faces& all) const;

 private:
  Faces SideOf(size_t volume, ZavFace* face) const;
  void Enter(size_t volume, ZavFace* face, bool isBehind, const Faces& faces, const Faces& others,
             std::vector<Change>& changes) const;

  const std::vector<const ZavBody*> _Volumes;
  const Faces _Walls;
};
