#pragma once
#include "ZavBody.h"
#include "ZavHoxJournalList.h"

class ZavLiveBody;

// Questions about journals, and journals rewritten for another reader. A null journal has no items. Objects are
// appended to the lists, each once; what a journal does not name is still the same object. In a journal of cell
// manifolds these stand for their cells.
class ZavfynJournalUtil {
 public:
  static int ComputeNbJournalItem(const ZavHoxJournalList* journal);

  // --- Input cells, by what became of them ----------------------------------------------------------------------
  static void OriginalCellListFromModification(const ZavHoxJournalList* journal, ZavListPtrZavCell& cells);
  static void OriginalCellListFromCreation(const ZavHoxJournalList* journal, ZavListPtrZavCell& cells);
  static void OriginalCellListFromDeletion(const ZavHoxJournalList* journal, ZavListPtrZavCell& cells);
  // Those that are not in the result as they were: changed, split, merged, absorbed or deleted.
  static void OriginalCellListFromNoKeep(const ZavHoxJournalList* journal, ZavListPtrZavCell& cells);

  // --- Result cells, by how they came about ---------------------------------------------------------------------
  // `info` restricts the answer to items that carry that number; -1 takes all.
  static void ResultCellListFromCreation(const ZavHoxJournalList* journal, int info, ZavListPtrZavCell& cells);
  static void ResultCellListFromCreationOrModification(const ZavHoxJournalList* journal, ZavListPtrZavCell& cells,
                                                       int dimension = -1);
  static void ResultFacesFromModification(const ZavHoxJournalList* journal, const ZavListPtrZavFace& from,
                                          ZavListPtrZavFace& faces);
  // Faces that took others in: what merges of these faces left.
  static void ResultFacesFromAbsorption(const ZavHoxJournalList* journal, const ZavListPtrZavFace& from,
                                        ZavListPtrZavFace& faces);

  // --- From objects to their origins and images -----------------------------------------------------------------
  // The first inputs that objects of the result came from; none for what the journal does not name.
  static void FindAllFirstGeometryFromLast(const ZavHoxJournalList* journal, const ZavListPtrZavGeometry& lasts,
                                           ZavListPtrZavGeometry& firsts);
  // What became of objects. With a number, only what items that carry it made of them.
  static void FindAllLastGeometryFromFirst(const ZavHoxJournalList* journal, const ZavListPtrZavGeometry& firsts,
                                           int info, ZavListPtrZavGeometry& lasts);

  // --- What a journal is about ----------------------------------------------------------------------------------
  // True when cells of this dimension were created, and nothing else happened to any.
  static bool OnlyCreationOrder(const ZavHoxJournalList* journal, int dimension);
  // Result objects that came from nothing; true when the journal tells of nothing else.
  static bool OnlyFromNothing(const ZavHoxJournalList* journal, ZavListPtrZavGeometry& created);
  // Above 0 when more cells of this dimension were created than modified, below 0 when fewer were.
  static int CompareCreationOrderVsModifyOrder(const ZavHoxJournalList* journal, int dimension);

  // --- Journals for another reader ------------------------------------------------------------------------------
  static void RemoveDeletionOrder(ZavHoxJournalList* journal);
  // Appends a copy in which the items of one type have another.
  static void ChangeJournalType1ToType2(const ZavHoxJournalList* journal, int from, int to, ZavHoxJournalList* copy);
  // Lets the journal account for every cell of the sources that is gone and every cell of the result that is new.
  static void CompleteMinimalValidJournal(ZavHoxJournalList* journal, const ZavListPtrZavBody& sources,
                                          const ZavBody* result);

  // --- Cells that describe the same points ----------------------------------------------------------------------
  static bool AreGeometricalyEqual(const ZavFace* a, const ZavFace* b, const ZavGeoFactory* factory);
  static bool AreTwinVertices(const ZavVertex* a, const ZavVertex* b, double tolerance);  // not the same object
};
