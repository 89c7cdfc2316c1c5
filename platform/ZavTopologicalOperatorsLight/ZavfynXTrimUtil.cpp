/*
 * Stateless helpers check their input for null or empty, then hand the work to the adjacency
 * utilities, the body's own infrastructure or the intersection test; taking cells away is done as
 * an extraction of the remaining ones, so both ways of building a body end in the same call.
 */
#include "ZavfynXTrimUtil.h"

#include "ZavMathOBB.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynModifyFaceUtil.h"

void ZavfynXTrimUtil::FindAdjacentFacesToListOfFaces(const ZavBody* body, const ZavListPtrZavFace& faces,
                                                     ZavListPtrZavFace& adjacent) {
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), body, adjacent);
}

ZavPersistentBody* ZavfynXTrimUtil::CreatePersistentBodyFromCellPack(ZavPersistentBody* body,
                                                                     const ZavListPtrZavCell& cells) {
  return body && !cells.IsEmpty() ? body->GetInfra()->CreateExtractPersistentBody(body, cells) : nullptr;
}

ZavPersistentBody* ZavfynXTrimUtil::CreatePersistentBodyByRemovingCells(ZavPersistentBody* body,
                                                                        const ZavListPtrZavCell& cells) {
  ZavListPtrZavCell all;
  // The first cell, number 1, sets the dimension for the whole list, so the cells should share
  // one. With 2 of a body's 6 faces given, the other 4 are extracted. On missing input the list
  // stays empty and the result is null.
  if (body && body->GetBody() && !cells.IsEmpty()) body->GetBody()->GetAllCells(cells[1]->GetDimension(), all);
  return CreatePersistentBodyFromCellPack(body, all.Difference(cells));
}

bool ZavfynXTrimUtil::AreBodiesIntersecting(const ZavPersistentBody* a, const ZavPersistentBody* b) {
  return a && b && ZavfynModifyFaceUtil::CallIsIntersecting(a->GetBody(), b->GetBody());
}

bool ZavfynXTrimUtil::ComputeOrientedBoundingBox(const ZavPersistentBody* body, ZavMathOBB& box) {
  if (!body || !body->GetBody() || !body->GetBody()->GetNbDomains()) return false;
  box = body->GetBody()->GetOrientedBox();
  return true;
}
