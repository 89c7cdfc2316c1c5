#pragma once
#include "ZavBody.h"

class ZavSoftwareConfiguration;

// What a set of faces is on a body.
class ZavfynProtrusionUtil {
 public:
  enum Type : int { None = 0, Pad = 1, Pocket = 2, Mixed = 3 };
  // A pad meets the body around it in concave edges only, a pocket or hole in convex ones. None: the faces are a shell
  // of their own, or not on the body.
  static int ComputeType(const ZavBody* body, const ZavListPtrZavFace& faces, int = 1,
                         ZavSoftwareConfiguration* = nullptr);
};
