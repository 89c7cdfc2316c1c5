#pragma once
#include <string>
#include <vector>

#include "ZavListPtrTypes.h"
#include "ZavMathTransformation.h"

// Whether a body can be what became of another one when some of its faces moved: new faces are sound, flat ones got
// where they should, and no more was gained or lost than they can have swept over. Looks at what changed, not at the
// whole body.
//
//   ZavMoveChecker checker(before, after);
//   checker.Append(faces, move);
//   if (const std::string fault = checker.FindFault(); !fault.empty()) ...
class ZavMoveChecker {
 public:
  ZavMoveChecker(const ZavBody& before, const ZavBody& after) : _Before(before), _After(after) {}

  void Append(const ZavListPtrZavFace& faces, const ZavMathTransformation& way) { _Moves.push_back({faces, way}); }
  // Faces that give way to a skin. Beside moves, only the soundness is looked at.
  void Append(const ZavListPtrZavFace& faces, const ZavBody& skin) { _Replacements.push_back({faces, &skin}); }
  std::string FindFault() const;  // in words; empty when there is none, and for skins

 private:
  struct Move {
    ZavListPtrZavFace faces;
    ZavMathTransformation way;
  };
  struct Replaced {
    ZavListPtrZavFace faces;
    const ZavBody* skin;
  };
  const ZavBody &_Before, &_After;
  std::vector<Move> _Moves;
  std::vector<Replaced> _Replacements;
};
