#pragma once
#include "ZavRiloShapeClashStatusOpe.h"
#include "ZavRiloShapeOperator.h"

// Solves the clashes that a ZavRiloShapeClashStatusOpe has found, in the way that was chosen. GetBodyResults has the
// solved bodies, the body journal tells which was which. Bodies that were taken out stand in systems of their own.
//
//   status->SetSelectedClashOption(ZavClashSolver_Union);
//   auto solve = ZavCreateRiloShapeSolveClashOpe(&factory, &data, status);
//   if (solve->Run() == 0) solve->GetBodyResults(bodies);
class ZavRiloShapeSolveClashOpe : public ZavRiloShapeVectorialOperator {
 public:
  using ZavRiloShapeVectorialOperator::ZavRiloShapeVectorialOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  // They go with the operator; who keeps them clones them. Appended.
  void GetCreatedBodySystemList(ZavListPtrZavRiloShapeBodySystem& systems) const;
};

// Throws for a status without bodies; a run fails unless an option was chosen.
std::unique_ptr<ZavRiloShapeSolveClashOpe> ZavCreateRiloShapeSolveClashOpe(
    ZavGeoFactory* factory, const ZavTopData* data, std::shared_ptr<ZavRiloShapeClashStatus> status);

std::unique_ptr<ZavRiloShapeSolveClashOpe> ZavLoadRiloShapeSolveClash(ZavMathStream& stream, double scale = 1);
