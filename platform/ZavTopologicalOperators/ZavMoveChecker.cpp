/*
 * Translates moves and replacements into kernel terms and hands them to one of two checks, whose
 * finding it returns as text.
 */
#include "ZavMoveChecker.h"

#include "SweepCheckKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

std::string ZavMoveChecker::FindFault() const {
  // An empty text here means that nothing was checked, not that the bodies passed.
  if (!_Before.IsVolumic() || !_After.IsVolumic()) return {};
  std::vector<Replacement> replacements;
  for (const Replaced& each : _Replacements) {
    Replacement& next = replacements.emplace_back();
    for (const ZavFace* face : each.faces) next.faces.push_back(ZavFaceOf(*face));
    next.skin = ZavShapeOf(*each.skin);
  }
  // Replacements are passed on only if there are no moves. With both, the moves alone go to the
  // check; with neither, it gets an empty list of sweeps.
  if (!replacements.empty() && _Moves.empty())
    return FaultOfReplacement(ZavShapeOf(_Before), ZavShapeOf(_After), replacements);
  std::vector<Sweep> sweeps;
  for (const Move& move : _Moves)
    for (const ZavFace* face : move.faces) sweeps.push_back({ZavFaceOf(*face), KernelTransformation(move.way)});
  return FaultOfMove(ZavShapeOf(_Before), ZavShapeOf(_After), sweeps);
}
