#pragma once
#include <optional>

#include "ZavBody.h"
#include "ZavMathPlane.h"

// Faces that lean by one angle, in radians.
struct ZavDynDraftAngle {
  ZavListPtrZavFace faces;
  double angle = 0;
};

// The faces of one draft; with a wire they are hinged on its edges.
struct ZavDynDraftRibbon {
  ZavDynDraftAngle angle;
  ZavBody* wire = nullptr;
  bool option = true;
};

// What a draft operator is asked for: the faces, where they are pulled, and the neutral element that stays where it is:
// the faces or edges of a body, or a plane. Bodies stay their factory's.
struct ZavDynDraftDomain {
  static constexpr int Type = 3;
  ZavMathDirection pullingDirection;
  ZavDynDraftRibbon ribbon;
  ZavBody* neutralBody = nullptr;
  std::optional<ZavMathPlane> neutralPlane;
  ZavListPtrZavFace limitingFaces = {};  // continue the faces and stay upright; else whole sides lean
};
