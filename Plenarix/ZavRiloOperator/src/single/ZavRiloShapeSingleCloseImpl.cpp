/*
 * Runs the close operator over all faces of the input body as a single step; a null result is
 * still stored, and the run then returns 1 instead of 0.
 */
#include "ZavRiloShapeSingleCloseImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavCloseOperator.h"

using Impl = ZavRiloShapeSingleCloseImpl;

int Impl::RunAllPassZavRiloShapeOperator() {
  ZavListPtrZavFace faces;
  GetInputBodyWithCheck()->GetAllFaces(faces);
  ZavPersistentBody* solid =
      RunStep(GetInputPersistentBody(), ZavListPtrZavCell(faces),
              [&](const ZavTopData& data, ZavBody* skin) { return ZavCreateCloseOperator(GetFactory(), &data, skin); });
  SetResultBeforeRedoFeature(solid);
  return solid ? 0 : 1;
}

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleClose;
}
