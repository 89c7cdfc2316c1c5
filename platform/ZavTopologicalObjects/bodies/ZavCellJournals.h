#pragma once
#include "ZavBody.h"
#include "ZavHoxJournalList.h"
#include "ZavManifold.h"

class ZavLiveBody;

// What became of faces and features, as journals tell it.
class ZavCellJournals {
 public:
  static bool IsAJournalOfCells(const ZavHoxJournalList* journal);
  // What faces became; those that the journal does not name stay as they are.
  static void GetLastFaces(const ZavListPtrZavFace& faces, const ZavHoxJournalList* journal, ZavListPtrZavFace& lasts);

  // For a body made of some faces of another one: its faces are kept, and edges that it does not share were created
  // from the faces around them.
  static void ReportExtract(const ZavBody* extract, const ZavBody* from, ZavHoxJournalList& journal);

  // Through journals of cell manifolds: the only image, null for none or several; the features on the images.
  static ZavCellManifold* GetImageCellManifold(ZavCellManifold* manifold, const ZavHoxJournalList* journal);
  static void FollowDeclarativeManifolds(const ZavListPtrZavDeclarativeManifold& features, const ZavLiveBody* to,
                                         const ZavHoxJournalList* journal, ZavListPtrZavDeclarativeManifold& images);
  static void CreateJournalOfCellManifoldsFromJournalOfCells(const ZavHoxJournalList* cellJournal,
                                                             const ZavListPtrZavBody& from, const ZavBody* to,
                                                             ZavHoxJournalList* manifoldJournal);
  static void CreateJournalOfCellsFromJournalOfCellManifolds(const ZavHoxJournalList* manifoldJournal,
                                                             ZavHoxJournalList* cellJournal);
};
