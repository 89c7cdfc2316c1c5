/*
 * Connects persistent bodies and their faces to the plain bodies, cells and journals that the
 * lower utilities work on. The instance methods yield a body or fill in a journal. The static ones
 * answer questions about faces and append to the caller's lists without emptying them first.
 */
#include "ZavPersistentUtilities.h"

#include "ZavEdgeChain.h"
#include "ZavGeoFactory.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynJournalUtil.h"

ZavBody* ZavPersistentUtilities::CreateBodyFromCellPack(const ZavListPtrZavCell& cells) const {
  return cells.IsEmpty() ? _Factory->CreateBody() : ZavfynBodyUtil::CreateBodyByExtract(cells);
}

void ZavPersistentUtilities::CreateMinimalValidJournal(const ZavListPtrZavPersistentBody& inputs, const ZavBody* body,
                                                       ZavHoxJournalList* journal) const {
  ZavListPtrZavBody sources;
  // A persistent body outlives its body: once that is removed, GetBody() is null and there are no
  // cells to account for.
  for (const ZavPersistentBody* input : inputs)
    if (input && input->GetBody()) sources.Append(input->GetBody());
  ZavfynJournalUtil::CompleteMinimalValidJournal(journal, sources, body);
}

void ZavPersistentUtilities::GetLimitingFaces(const ZavListPtrZavEdge& edges, const ZavBody* body,
                                              ZavListPtrZavFace& atStart, ZavListPtrZavFace& atEnd) {
  const ZavEdgeChain chain(edges);
  ZavListPtrZavFace along;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(edges), body, along);
  const auto append = [&](const ZavVertex* end, ZavListPtrZavFace& faces) {
    ZavListPtrZavFace around;
    if (end) ZavRiloShapeUtilities::GetAdjacentFaces(end, body, around);
    // Faces beside the chain touch its end vertices too, so they are taken out: a single edge of a
    // box leaves one face at each end.
    faces.Append(around.Difference(along));
  };
  append(chain.GetStart(), atStart);
  append(chain.GetEnd(), atEnd);
}

void ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(const ZavListPtrZavFace& faces, ZavPersistentBody* from,
                                                                 ZavPersistentBody* to, ZavListPtrZavFace& images) {
  if (!from || !to) return;
  ZavListPtrZavCell cells;
  for (ZavFace* face : faces)
    if (face) from->GetInfra()->GetCellImages(face, from, to, cells);
  // Faces that were merged have the same image, which is listed once.
  for (ZavCell* cell : cells) images.AppendIfAbsent(cell->GetAsFace());
}
