#pragma once
#include "ZavRiloShapeOperator.h"
#include "ZavfynClashStatus.h"

class ZavRiloInfra;

// Solves the clash of one body in the way that was chosen: what the edit changed is united with the rest, taken away
// from it, reduced to what both have in common, or taken out for systems of its own.
//
//   status.SetSelectedClashOption(ZavClashSolver_Union);
//   auto solve = ZavCreateRiloShapeSolveBodyClashOpe(&factory, &data, status);
//   if (solve->Run() == 0) united = solve->GetResult();
class ZavRiloShapeSolveBodyClashOpe : public ZavRiloShapeVectorialOperator {
 public:
  using ZavRiloShapeVectorialOperator::ZavRiloShapeVectorialOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  void GetBodiesForNewSystems(ZavListPtrZavBody& bodies) const;  // appended
};

// The status stays the caller's. Throws when it has no body.
std::unique_ptr<ZavRiloShapeSolveBodyClashOpe> ZavCreateRiloShapeSolveBodyClashOpe(ZavGeoFactory* factory,
                                                                                   const ZavTopData* data,
                                                                                   ZavfynBodyClashStatus& status);
// In a larger edit, on the persistent body that the status has there.
std::unique_ptr<ZavRiloShapeSolveBodyClashOpe> ZavCreateRiloShapeSolveBodyClashOpe(ZavGeoFactory* factory,
                                                                                   const ZavTopData* data,
                                                                                   ZavfynBodyClashStatus& status,
                                                                                   ZavPersistentBody* body,
                                                                                   ZavRiloInfra* infra);

std::unique_ptr<ZavRiloShapeSolveBodyClashOpe> ZavLoadRiloShapeSolveBodyClash(ZavMathStream& stream, double scale = 1);
