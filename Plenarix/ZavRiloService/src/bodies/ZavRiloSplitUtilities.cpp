/*
 * Finds the faces of a body that a blade cuts. The two are intersected, and each edge of the
 * common body is traced back through the journal to the cells of the body it lies on. Those cells
 * give the faces directly, or through the faces around a body edge; an edge without any such cell
 * is placed by a point test instead. The common body serves only for this and is removed at the
 * end.
 */
#include "ZavRiloSplitUtilities.h"

#include "ZavError.h"
#include "ZavHoxJournalList.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopIntersect.h"
#include "ZavfynContext.h"
#include "ZavfynDataCache.h"

namespace {

// The cells of a body that an edge of the intersection lies on or is.
ZavListPtrZavCell GetCellsUnder(ZavEdge* edge, const ZavHoxJournalList& journal, const ZavBody* body) {
  // The edge counts among its own origins, so that an edge of the body that turns up in the result
  // as it is gets found too.
  ZavListPtrZavGeometry origins{edge};
  journal.FindFirsts(edge, origins);
  ZavListPtrZavCell cells, ofBody;
  ZavRiloShapeUtilities::GetCells(origins, cells);
  for (ZavCell* cell : cells)
    if (body->Contains(cell)) ofBody.AppendIfAbsent(cell);
  return ofBody;
}

// A blade can end exactly on the body: nobody notes on which face its border lies.
void AppendFacesThrough(const ZavMathPoint& point, const ZavBody* body, ZavListPtrZavFace& faces) {
  ZavListPtrZavFace all;
  body->GetAllFaces(all);
  for (ZavFace* face : all)
    if (face->Locate(point) < 0) faces.Append(face);
}

}  // namespace

void ZavRiloSplitUtilities::ComputeFacesCutByBlade(ZavPersistentBody* blade, ZavPersistentBody* bodyToSplit,
                                                   ZavfynPersistentContext* context, ZavListPtrZavFace& faces) {
  ZavPersistentCellInfra* infra = context ? context->GetPersistentCellInfra() : nullptr;
  ZavSoftwareConfiguration* configuration = context ? context->GetSoftwareConfiguration() : nullptr;
  if (!blade || !bodyToSplit || !infra || !configuration) ZAV_THROW(InvalidInternalData);
  ZavBody* body = infra->GetBodyFromPersistentBody(bodyToSplit);
  ZavBody* tool = infra->GetBodyFromPersistentBody(blade);
  if (!body || !tool) ZAV_THROW(InvalidInternalData);

  ZavHoxJournalList journal(configuration);
  const ZavTopData data(configuration, &journal);
  const auto intersect = ZavCreateTopIntersect(context->GetFactory(), &data, body, tool);
  if (!intersect) ZAV_THROW(InvalidInternalData);
  ZavPersistentBody* common = infra->RunTopOperatorRethrowingError(intersect.get(), {bodyToSplit, blade}, context);
  if (!common) return;

  ZavListPtrZavEdge edges;
  common->GetBody()->GetAllEdges(edges);
  infra->GetDataCache()->UpdateBodyList({body});
  for (ZavEdge* edge : edges) {
    const ZavListPtrZavCell cells = GetCellsUnder(edge, journal, body);
    ZavListPtrZavFace under;
    ZavRiloShapeUtilities::GetFaces(cells, under);
    // Faces around an edge are asked for only when no face lies directly under it: a cut that runs
    // along the border of two faces then yields both.
    if (under.IsEmpty()) {
      ZavListPtrZavEdge along;
      ZavRiloShapeUtilities::GetEdges(cells, along);
      for (const ZavEdge* bodyEdge : along) infra->GetDataCache()->GetFaceList(bodyEdge, under);
    }
    if (cells.IsEmpty()) AppendFacesThrough(edge->GetMiddlePoint(), body, under);
    faces.Append(under);
  }
  faces.RemoveDuplicates();
  // Only now, since the loop reads the edges of this body.
  infra->RemoveBody(common, true);
}
