#include "ZavMoveChecker.h"

#include "SweepCheckKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

std::string ZavMoveChecker::FindFault() const {
  if (!_Before.IsVolumic() || !_After.IsVolumic()) return {};
  std::vector<Sweep> sweeps;
  for (const Move& move : _Moves)
    for (const ZavFace* face : move.faces) sweeps.push_back({ZavFaceOf(*face), KernelTransformation(move.way)});
  return FaultOfMove(ZavShapeOf(_Before), ZavShapeOf(_After), sweeps);
}
