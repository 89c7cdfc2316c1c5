#pragma once
#include <optional>

#include "ChangeReport.h"
#include "Expectation.h"

class ZavLiveBody;

// An edit whose result is judged: the bodies before and after it, and what it means to change.
struct JudgedEdit {
  using Faces = ZavListPtrZavFace;
  struct FlatMove {  // of a flat face that does not turn
    ZavMathVector normal, shift;
    double way;  // outwards
  };

  JudgedEdit(ZavPersistentBody& input, ZavPersistentBody& result, const Expectation& expected);

  // The outward normal of a flat face, nothing for others.
  static std::optional<ZavMathVector> DirectionOf(const ZavFace* face, const ZavBody& body);
  std::optional<FlatMove> FlatMoveOf(const ZavFace* face) const;
  bool HasTurned(const ZavFace* face) const;
  // Whether all that became of a face lies on its surface, or none of that. Neither when it is gone.
  bool HasStayed(ZavFace* face) const;
  bool HasLeft(ZavFace* face) const;

  const ChangeReport change;
  const ZavBody &before, &after;
  const ZavLiveBody* const live;  // of the body before; null for one without features
  Expectation expected;
  Faces meant;  // what the edit changes on purpose
};
