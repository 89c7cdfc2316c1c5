/*
 * Makes bodies and journals for operators, and finds what stands for faces, features and groups of
 * one persistent body in another. The following goes one of two ways: through the images of single
 * cells, or through the persistent identities of faces, which are looked up in the first body and
 * then represented in the second. Features and groups take the first way: their cells are
 * followed, and the cell manifolds on the images lead to the feature or group in the other body.
 */
#include "ZavPersistentUtilities.h"

#include "ZavCellManifoldGroup.h"
#include "ZavEdgeChain.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynJournalUtil.h"

ZavBody* ZavPersistentUtilities::CreateBodyFromCellPack(const ZavListPtrZavCell& cells) const {
  // The factory serves only the empty list, so the extraction is never called without cells.
  return cells.IsEmpty() ? _Factory->CreateBody() : ZavfynBodyUtil::CreateBodyByExtract(cells);
}

void ZavPersistentUtilities::CreateMinimalValidJournal(const ZavListPtrZavPersistentBody& inputs, const ZavBody* body,
                                                       ZavHoxJournalList* journal) const {
  ZavListPtrZavBody sources;
  for (const ZavPersistentBody* input : inputs)
    if (input && input->GetBody()) sources.Append(input->GetBody());
  ZavfynJournalUtil::CompleteMinimalValidJournal(journal, sources, body);
}

void ZavPersistentUtilities::GetLimitingFaces(const ZavListPtrZavEdge& edges, const ZavBody* body,
                                              ZavListPtrZavFace& atStart, ZavListPtrZavFace& atEnd) {
  // On a box, a single edge bounds two faces and three meet at each of its end vertices. Taking
  // the two away from the three leaves one limiting face at each end.
  const ZavEdgeChain chain(edges);
  ZavListPtrZavFace along;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(edges), body, along);
  const auto append = [&](const ZavVertex* end, ZavListPtrZavFace& faces) {
    ZavListPtrZavFace around;
    // An end that the chain reports as null adds nothing. The faces are appended, so what the
    // caller's lists held before stays.
    if (end) ZavRiloShapeUtilities::GetAdjacentFaces(end, body, around);
    faces.Append(around.Difference(along));
  };
  append(chain.GetStart(), atStart);
  append(chain.GetEnd(), atEnd);
}

void ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(const ZavListPtrZavFace& faces,
                                                                 ZavPersistentBody* from, ZavPersistentBody* to,
                                                                 ZavListPtrZavFace& images) {
  if (!from || !to) return;
  ZavListPtrZavCell cells;
  for (ZavFace* face : faces)
    if (face) from->GetInfra()->GetCellImages(face, from, to, cells);
  // Two faces that were merged into one lead to the same image, which is added once.
  for (ZavCell* cell : cells) images.AppendIfAbsent(cell->GetAsFace());
}

ZavListPtrZavFace ZavPersistentUtilities::FollowFaces(const ZavListPtrZavFace& faces, ZavPersistentBody* from,
                                                      ZavPersistentBody* to) {
  ZavListPtrZavPersistentFace identities;
  ZavListPtrZavFace now;
  // The identities must be looked up in the body that holds the faces, before they are represented
  // in the other. Neither step is guarded here, so from must not be null.
  from->GetInfra()->GetListOfPersistentFacesInContainer(faces, from, identities);
  from->GetInfra()->GetListOfPersistentFacesRepresentation(identities, to, now);
  return now;
}

ZavListPtrZavFace ZavPersistentUtilities::FollowFacesWithDescendants(const ZavListPtrZavFace& faces,
                                                                     ZavPersistentBody* from, ZavPersistentBody* to) {
  ZavListPtrZavPersistentFace identities;
  ZavListPtrZavFace now;
  from->GetInfra()->GetListOfPersistentFacesInContainer(faces, from, identities);
  // Differs from FollowFaces only in this step, which also goes by modification and creation
  // ancestors.
  from->GetInfra()->GetListOfPersistentFacesRepresentationByModificationAndCreationAncestors(identities, to, now);
  return now;
}

// Cell manifolds of the other body that stand for the cells.
static ZavListPtrZavCellManifold FollowCells(const ZavListPtrZavCell& cells, ZavPersistentBody* from,
                                             ZavPersistentBody* to) {
  // The images of all cells are gathered before the live body is asked. It is not checked here;
  // FollowManifoldList does so before it calls.
  ZavListPtrZavCell images;
  for (ZavCell* cell : cells) from->GetInfra()->GetCellImages(cell, from, to, images);
  ZavListPtrZavCellManifold manifolds;
  to->GetBody()->GetLiveBody()->GetCellManifolds(images, manifolds);
  return manifolds;
}

ZavListPtrZavManifold ZavPersistentUtilities::FollowManifoldList(const ZavListPtrZavManifold& manifolds,
                                                                 ZavPersistentBody* from, ZavPersistentBody* to) {
  // Tested before the null check, so the list comes back as it is, also when both bodies are null.
  if (from == to) return manifolds;
  ZavListPtrZavManifold images;
  if (!from || !to || !to->GetBody() || !to->GetBody()->GetLiveBody()) return images;
  ZavListPtrZavCellManifoldGroup groups;
  // Fetched once, since each group in the list is compared with the same groups of the other body.
  to->GetBody()->GetLiveBody()->GetCellManifoldGroups(groups);
  for (ZavManifold* manifold : manifolds) {
    ZavListPtrZavCell cells;
    ZavRiloShapeUtilities::GetCells({manifold}, cells);
    const ZavListPtrZavCellManifold now = FollowCells(cells, from, to);
    if (const auto* feature = ZavCast<ZavDeclarativeManifold>(manifold)) {
      // The images of one feature's cells may lie on several features; those that differ in being
      // contextual are left out.
      for (const ZavCellManifold* each : now)
        if (ZavDeclarativeManifold* image = each->GetDeclarativeManifold())
          if (image->IsContextual() == feature->IsContextual()) images.AppendIfAbsent(image);
    } else if (const auto* group = ZavCast<ZavCellManifoldGroup>(manifold)) {
      for (ZavCellManifoldGroup* image : groups) {
        ZavListPtrZavCellManifold held;
        image->GetAllCellManifolds(held);
        // One shared cell manifold in the same layer is enough. If a group held A and B and only A
        // has an image, the group with that image still stands for it.
        if (image->GetLayer() == group->GetLayer() && !held.Intersection(now).IsEmpty()) images.AppendIfAbsent(image);
      }
    }
  }
  return images;
}

ZavListPtrZavDeclarativeManifold ZavPersistentUtilities::FollowDeclarativeManifoldsList(
    const ZavListPtrZavDeclarativeManifold& features, ZavPersistentBody* from, ZavPersistentBody* to) {
  ZavListPtrZavDeclarativeManifold images;
  // The cast holds because a declarative manifold in the list yields only declarative manifolds,
  // and equal bodies give back the list itself.
  for (ZavManifold* image : FollowManifoldList(features, from, to))
    images.Append(static_cast<ZavDeclarativeManifold*>(image));
  return images;
}
