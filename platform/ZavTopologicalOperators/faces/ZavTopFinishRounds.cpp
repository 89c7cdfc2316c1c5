/*
 * The work is done before the algorithm starts, so that finding nothing to do gives null without
 * running it.
 */
#include "ZavTopFinishRounds.h"

#include "FinishRoundsKernel.h"
#include "OperatorKernel.h"
#include "OrNoneKernel.h"

ZavBody* ZavTopFinishRounds::Compute() {
  const auto finished = OrNone([&] { return WithRoundsFinished(ZavShapeOf(*_Before), ZavShapeOf(*_Edited)); });
  if (!finished) return nullptr;
  return ZavRunAlgorithm(*this, {_Edited}, "FinishRounds", "TopOpIntBadTopology", [&] { return *finished; });
}
