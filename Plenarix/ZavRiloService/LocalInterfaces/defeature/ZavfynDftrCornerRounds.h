#pragma once
#include <vector>

#include "ZavfynDftrWorkBody.h"

// The rounds beside walls, with all that hang together with them. Where a wall begins to lean in the middle of a side,
// those of its corners end in others, and none can go alone. So they come off while the walls are put upright.
//
//   ZavfynDftrCornerRounds rounds(body, walls);
//   ZavfynDftrWorkBody* sharp = rounds.TakeOff();
//   ... sharp becomes upright ...
//   ZavfynDftrWorkBody* result = rounds.PutBack(*upright);
class ZavfynDftrCornerRounds {
 public:
  ZavfynDftrCornerRounds(ZavfynDftrWorkBody& body, const ZavListPtrZavFace& walls);

  // Each null when it cannot be done; there may be no such rounds.
  ZavfynDftrWorkBody* TakeOff();
  ZavfynDftrWorkBody* PutBack(ZavfynDftrWorkBody& sharp) const;

 private:
  struct Round {
    double radius;
    ZavListPtrZavPersistentFace firstSupports, secondSupports;
  };
  ZavfynDftrWorkBody& _Body;
  ZavListPtrZavFace _Faces;
  std::vector<Round> _Rounds;
};
