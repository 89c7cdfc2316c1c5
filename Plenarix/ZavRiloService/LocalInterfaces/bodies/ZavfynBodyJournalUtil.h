#pragma once
#include "ZavBody.h"
#include "ZavHoxJournalList.h"

class ZavfynContext;

// Journals of edits on several bodies: body journals, whose items relate whole bodies, and journals of cells that span
// the bodies. Every question composes the journal's chains first. A null journal answers nothing, where it is not
// refused.
class ZavfynBodyJournalUtil {
 public:
  static void ReportModification(ZavHoxJournalList* journal, ZavGeometry* from, ZavGeometry* to);

  static void KeepOnlyCreations(ZavHoxJournalList* journal);  // refuses null

  // Of a body journal. A deleted body counts as a result unless it is excluded.
  static void GetInputBodies(ZavHoxJournalList* journal, ZavListPtrZavBody& bodies);
  static void GetResultBodies(ZavHoxJournalList* journal, ZavListPtrZavBody& bodies,
                              const ZavListPtrZavBody* excluded = nullptr);

  // Result faces of a journal of cells. With mode 1 a modified face counts only when it describes other points than
  // before. Refuses null.
  static void CollectChangedFaces(ZavHoxJournalList* journal, const ZavfynContext* context, ZavListPtrZavFace& faces,
                                  int mode);

  // Lets a journal of cells say for each body what became of its cells: a cell whose pieces lie in several bodies is
  // modified into each piece, with the number of the piece; a face that falls into more than two pieces within one body
  // is replaced by created ones. Refuses null.
  static void SplitSubdivisionsByBody(ZavHoxJournalList* journal, const ZavListPtrZavBody& bodies);
};
