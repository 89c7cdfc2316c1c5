#pragma once
#include <string>
#include <vector>

#include "ChangeReport.h"
#include "ZavMathTransformation.h"

// Whether a body can be what became of another one when some of its faces moved: new faces are sound, flat ones got
// where they should, and no more was gained or lost than they can have swept over. Looks at what changed, not at the
// whole body.
//
//   const ChangeReport change(before, after);
//   ZavMoveChecker checker(change);
//   checker.Append(faces, move);
//   if (const std::string fault = checker.FindFault(); !fault.empty()) ...
class ZavMoveChecker {
 public:
  explicit ZavMoveChecker(const ChangeReport& change) : _Change(change) {}

  // The cap are the faces with the ribbons around them that move along: what it sweeps over is known exactly, where it
  // slides along straight walls.
  void Append(const ZavListPtrZavFace& faces, const ZavMathTransformation& way, const ZavListPtrZavFace& cap = {}) {
    _Moves.push_back({faces, way, cap});
  }
  // Faces that give way to a skin. Beside moves, only the soundness is looked at.
  void Append(const ZavListPtrZavFace& faces, const ZavBody& skin) { _Replacements.push_back({faces, &skin}); }
  std::string FindFault() const;  // in words; empty when there is none, and for skins
  // Whether the moved faces got where they should. This can be told before fillets and chamfers are back.
  bool HaveArrived() const;
  // Whether exactly that was gained which the caps sweep over: true where that is not known, or a feature is lost.
  bool GainIsExact() const;

 private:
  struct Move {
    ZavListPtrZavFace faces;
    ZavMathTransformation way;
    ZavListPtrZavFace cap;
  };
  struct Replaced {
    ZavListPtrZavFace faces;
    const ZavBody* skin;
  };
  bool IsOfSolids() const;

  const ChangeReport& _Change;
  std::vector<Move> _Moves;
  std::vector<Replaced> _Replacements;
};
