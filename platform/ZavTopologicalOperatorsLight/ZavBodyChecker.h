#pragma once
#include "ZavBody.h"

// Tells whether a body can be worked with: every cell sound, no open edge in a volume, no face that crosses another
// one. With a sound body that it was made from, only what is new is looked at.
class ZavBodyChecker {
 public:
  static bool IsValid(const ZavBody* body, const ZavBody* previous = nullptr);
  static bool HasSoundCells(const ZavBody* body);                           // all of them; faces may cross others
  static bool HasSoundCells(const ZavBody& body, const ZavBody& previous);  // those that are new
  // After a cut: whether what is new is sound, where only the faces along the cut can cross others.
  static bool IsValidCut(const ZavBody* body, const ZavBody* previous, const ZavListPtrZavFace& cut);
};
