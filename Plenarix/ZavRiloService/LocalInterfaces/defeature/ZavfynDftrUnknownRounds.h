#pragma once
#include "ZavfynDftrWorkBody.h"

// Strips that anybody takes for rounds, but that no recogniser knows, as on a corner that gets wider or between two
// free forms. Many cannot be taken off; whoever asked for all rounds wants to hear of them.
class ZavfynDftrUnknownRounds {
 public:
  // Those that the filters would let go, and that nobody keeps.
  static ZavListPtrZavFace Find(const ZavfynDftrWorkBody& body);
  // The same for chamfers: wide ones, and those that are only told as such now, as others beside them are gone.
  static ZavListPtrZavFace FindChamfers(const ZavfynDftrWorkBody& body);
  // The pieces in which known fillets run on smoothly beyond their ends, as wide as these are there.
  static ZavListPtrZavFace FindBeyondEnds(const ZavfynDftrWorkBody& body, const ZavListPtrZavFace& ribbons);
};
