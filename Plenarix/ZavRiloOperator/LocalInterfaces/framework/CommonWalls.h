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

  // Without whole sides, an edit leaves alone what continues a face.
  CommonWalls(std::vector<const ZavBody*> volumes, const Faces& walls, bool areSidesWhole = true)
      : _Volumes(std::move(volumes)), _Walls(walls), _AreSidesWhole(areSidesWhole) {}

  // For each volume, what an edit of these faces changes there. A side of which something else is named in `all` is
  // left to that. Where only walls are named, one of their volumes sees them from behind.
  std::vector<Change> Follow(const Faces& faces, const Faces& all) const;

 private:
  Faces SideOf(size_t volume, ZavFace* face) const;
  size_t OwnerOf(const ZavFace& wall, const Faces& named, const std::vector<Change>& changes) const;
  void Enter(size_t volume, ZavFace* face, bool isBehind, const Faces& faces, const Faces& others,
             std::vector<Change>& changes) const;

  const std::vector<const ZavBody*> _Volumes;
  const Faces _Walls;
  const bool _AreSidesWhole;
};
