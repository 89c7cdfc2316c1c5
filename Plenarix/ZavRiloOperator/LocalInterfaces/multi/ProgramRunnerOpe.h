#pragma once
#include <memory>

#include "SharedPtr.h"
#include "ZavIPJexRunnerOperator.h"
#include "ZavRiloShapeOperator.h"

// Stands for an operator of the program's own, known by its interface alone, among the operators of a runner. It is
// never recorded, so it cannot go on from what another operator changed.
class ProgramRunnerOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  ZavExtHoxReplay* IsRecordable(short&, short&) override { return nullptr; }
};

std::unique_ptr<ProgramRunnerOpe> CreateProgramRunnerOpe(ZavGeoFactory& factory, const ZavTopData& data,
                                                         const SharedPtr<ZavIPJexRunnerOperator>& runner);
