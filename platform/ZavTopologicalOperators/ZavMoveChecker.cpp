#include "ZavMoveChecker.h"

#include "SweepCheckKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

std::string ZavMoveChecker::FindFault() const {
  if (!_Before.IsVolumic() || !_After.IsVolumic()) return {};
  std::vector<Sweep> sweeps;
  for (const Move& move : _Moves)
    for (const ZavFace* face : move.faces) sweeps.push_back({ZavFaceOf(*face), KernelTransformation(move.way)});
  if (!SweepIsPlausible(ZavShapeOf(_Before), ZavShapeOf(_After), sweeps))
    return "The faces around the change would end up on the wrong side of the material.";
  if (!FlatFacesArrived(ZavShapeOf(_Before), ZavShapeOf(_After), sweeps))
    return "The moved face does not get where it should.";
  if (!FewNewFacesAreSound(ZavShapeOf(_Before), ZavShapeOf(_After))) return "The change leaves no sound solid.";
  return {};
}
