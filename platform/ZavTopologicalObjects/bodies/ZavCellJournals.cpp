/*
 * Follows faces, manifolds and features through journals to what an operation made of them, writes
 * the journal of an extract, and translates journals between cells and the manifolds that lie on
 * them. Nothing is kept between calls: what the functions find goes into the caller's lists and
 * journals or is returned. A journal passed by pointer may be null.
 */
#include "ZavCellJournals.h"

#include <algorithm>

#include "CellSets.h"
#include "ZavCXTools.h"
#include "ZavCellLists.h"
#include "ZavCellsAround.h"
#include "ZavLiveBody.h"

using namespace CellSets;

// The first object met decides for the whole journal, so a mixed one is not noticed. A journal
// without any objects gives false.
bool ZavCellJournals::IsAJournalOfCells(const ZavHoxJournalList* journal) {
  for (const ZavHoxJournalItem* item = journal ? journal->Next(nullptr) : nullptr; item; item = journal->Next(item))
    for (const ZavListPtrZavGeometry& objects : {item->GetFirstObjs(), item->GetLastObjs()})
      if (!objects.IsEmpty()) return ZavCast<ZavCell>(objects[1]) != nullptr;
  return false;
}

void ZavCellJournals::GetLastFaces(const ZavListPtrZavFace& faces, const ZavHoxJournalList* journal,
                                   ZavListPtrZavFace& lasts) {
  Appender<ZavFace> append(lasts);
  for (ZavFace* face : faces) {
    ZavListPtr<ZavHoxJournalItem> items;
    if (journal) journal->SearchReportsAbout(face, items);
    // Only an entry other than a creation that has the face among its first objects replaces it. A
    // creation may name the face there and still leave it in place.
    const bool replaced = std::any_of(items.begin(), items.end(), [&](const ZavHoxJournalItem* item) {
      return item->GetType() != ZavJournal_Creation && item->GetFirstObjs().Contains(face);
    });
    if (!replaced) {
      append(face);
      continue;
    }
    // Not reached with a null journal, because `items` is empty then and the face counts as kept.
    // A face for which no last objects are found drops out of the answer.
    ZavListPtrZavGeometry images;
    journal->FindLasts(face, images);
    for (ZavGeometry* image : images) append(ZavCast<ZavFace>(image));
  }
}

// Taking one face out of a closed box keeps that face. Its four edges had two neighbours in the
// box and were not expected there, but are free borders now, so each is reported as created,
// together with the faces around it in the box. Vertices get no entry.
void ZavCellJournals::ReportExtract(const ZavBody* extract, const ZavBody* from, ZavHoxJournalList& journal) {
  ZavListPtrZavCell known, cells;
  ZavCXTools::GetExpectedCellsForReporting(from, known);
  ZavCXTools::GetExpectedCellsForReporting(extract, cells);
  for (ZavCell* cell : cells.Intersection(known))
    if (cell->GetDimension() == 2) journal.ReportKeeping({cell});
  for (ZavCell* cell : cells.Difference(known)) {
    if (cell->GetDimension() != 1) continue;
    ZavListPtrZavFace around;
    ZavCellsAround::GetAdjacentFaces(cell, from, around);
    journal.ReportCreation({cell}, ZavListPtrZavCell(around).Intersection(known));
  }
}

// Gives an image only when it is the only one: a manifold that was split in two has none here.
ZavCellManifold* ZavCellJournals::GetImageCellManifold(ZavCellManifold* manifold, const ZavHoxJournalList* journal) {
  ZavListPtrZavGeometry images;
  if (manifold && journal) journal->FindLasts(manifold, images);
  return images.Size() == 1 ? ZavCast<ZavCellManifold>(images[1]) : nullptr;
}

// Goes from each feature down to its cell manifolds, through the journal to their last images, and
// from these up to the features that own them.
void ZavCellJournals::FollowDeclarativeManifolds(const ZavListPtrZavDeclarativeManifold& features,
                                                 const ZavLiveBody* to, const ZavHoxJournalList* journal,
                                                 ZavListPtrZavDeclarativeManifold& images) {
  if (!to) return;
  Appender<ZavDeclarativeManifold> append(images);
  for (const ZavDeclarativeManifold* feature : features) {
    if (!feature) continue;
    for (ZavCellManifold* manifold : feature->GetCellManifolds()) {
      ZavListPtrZavGeometry lasts;
      if (journal) journal->FindLasts(manifold, lasts);
      if (lasts.IsEmpty())  // its cells may be there as they were, and mean something in a manifold of their own
        for (const ZavCell* cell : manifold->GetCells())
          if (ZavCellManifold* there = to->GetCellManifold(cell)) lasts.AppendIfAbsent(there);
      // The journal may lead to manifolds that `to` does not hold; these are passed over.
      for (ZavGeometry* last : lasts)
        if (const auto* image = ZavCast<ZavCellManifold>(last); image && to->Contains(image))
          append(image->GetDeclarativeManifold());
    }
  }
}

void ZavCellJournals::CreateJournalOfCellManifoldsFromJournalOfCells(const ZavHoxJournalList* cellJournal,
                                                                     const ZavListPtrZavBody& from, const ZavBody* to,
                                                                     ZavHoxJournalList* manifoldJournal) {
  if (!cellJournal || !manifoldJournal) return;
  // The first body that is live and has a manifold for the cell settles it; bodies that are not
  // live are skipped. Several cells of one manifold give a single entry.
  const auto manifoldsOf = [](const ZavListPtrZavGeometry& objects, const ZavListPtrZavBody& bodies) {
    ZavListPtrZavGeometry manifolds;
    for (ZavGeometry* object : objects)
      for (const ZavBody* body : bodies) {
        const ZavLiveBody* live = ZavLiveBody::GetLiveBody(body);
        ZavCellManifold* manifold = live ? live->GetCellManifold(ZavCast<ZavCell>(object)) : nullptr;
        if (!manifold) continue;
        manifolds.AppendIfAbsent(manifold);
        break;
      }
    return manifolds;
  };
  for (const ZavHoxJournalItem* item = cellJournal->Next(nullptr); item; item = cellJournal->Next(item)) {
    const ZavListPtrZavGeometry firsts = manifoldsOf(item->GetFirstObjs(), from);
    const ZavListPtrZavGeometry lasts = manifoldsOf(item->GetLastObjs(), {const_cast<ZavBody*>(to)});
    // Entries that say nothing about manifolds are left out: those with none on either side, and
    // those with the same on both, as when a face was replaced within one manifold.
    if (firsts.Size() + lasts.Size() > 0 && !(firsts == lasts))
      manifoldJournal->Report(item->GetType(), firsts, lasts, item->GetInfo());
  }
}

// Carries every entry over with its type and info, even when its lists of cells come out empty or
// equal; the opposite direction filters such entries.
void ZavCellJournals::CreateJournalOfCellsFromJournalOfCellManifolds(const ZavHoxJournalList* manifoldJournal,
                                                                     ZavHoxJournalList* cellJournal) {
  if (!manifoldJournal || !cellJournal) return;
  const auto cellsOf = [](const ZavListPtrZavGeometry& objects) {
    ZavListPtrZavCell cells;
    ZavCellLists::GetCells(objects, cells);
    return ZavListPtrZavGeometry(cells);
  };
  for (const ZavHoxJournalItem* item = manifoldJournal->Next(nullptr); item; item = manifoldJournal->Next(item))
    cellJournal->Report(item->GetType(), cellsOf(item->GetFirstObjs()), cellsOf(item->GetLastObjs()), item->GetInfo());
}
