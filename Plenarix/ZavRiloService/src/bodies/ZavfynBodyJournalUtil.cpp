/*
 * Reads and rewrites the journals that tell which objects an operation turned into which. Most
 * methods walk the items through ForEachItem, whose visitor may drop the item it is given, and
 * collect input bodies, result bodies or changed faces. KeepOnlyCreations and
 * SplitSubdivisionsByBody change the journal itself, the latter recasting subdivisions whose
 * pieces ended up in different bodies or are too many. Lists passed in are added to and not
 * cleared.
 */
#include "ZavfynBodyJournalUtil.h"

#include <algorithm>
#include <unordered_set>

#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavfynContext.h"
#include "ZavfynJournalUtil.h"

namespace {

using Cells = std::unordered_set<const ZavCell*>;

// Pieces of one cell that touch each other carry this number.
constexpr int ConnectedPieces = -7;

template <class Visit>
void ForEachItem(ZavHoxJournalList* journal, Visit visit) {
  if (!journal) return;
  journal->Tass();
  for (ZavHoxJournalItem* item = journal->Next(nullptr); item;) {
    ZavHoxJournalItem* next = journal->Next(item);  // the visitor may remove the item
    visit(*item);
    item = next;
  }
}

void Append(const ZavListPtrZavGeometry& objects, ZavListPtrZavBody& bodies,
            const ZavListPtrZavBody* excluded = nullptr) {
  for (ZavGeometry* object : objects) {
    ZavBody* body = ZavCast<ZavBody>(object);
    if (body && !(excluded && excluded->Contains(body))) bodies.AppendIfAbsent(body);
  }
}

void AppendCells(ZavGeometry* object, ZavListPtrZavCell& cells) {
  if (ZavCell* cell = ZavCast<ZavCell>(object)) cells.Append(cell);
}

// Cells touch when a cell that bounds one bounds the other too.
bool AreConnected(const ZavListPtrZavCell& cells) {
  Cells borders;
  for (ZavCell* cell : cells) {
    ZavListPtrZavCell own;
    if (cell->GetDimension() > 0) cell->GetCells(0, own);
    // Each cell is compared with the vertices of all cells before it, so one touching pair is
    // enough: of three pieces, two may meet while the third lies apart. Vertices have no borders
    // of their own and do not count as touching.
    if (std::any_of(own.begin(), own.end(), [&](const ZavCell* vertex) { return borders.count(vertex) != 0; }))
      return true;
    borders.insert(own.begin(), own.end());
  }
  return false;
}

}  // namespace

void ZavfynBodyJournalUtil::ReportModification(ZavHoxJournalList* journal, ZavGeometry* from, ZavGeometry* to) {
  if (journal) journal->ReportModification(from, to);
}

void ZavfynBodyJournalUtil::KeepOnlyCreations(ZavHoxJournalList* journal) {
  if (!journal) ZAV_THROW(InvalidInternalData);
  ForEachItem(journal, [&](ZavHoxJournalItem& item) {
    if (item.GetType() != ZavJournal_Creation) journal->RemoveReport(&item);
  });
}

void ZavfynBodyJournalUtil::GetInputBodies(ZavHoxJournalList* journal, ZavListPtrZavBody& bodies) {
  ForEachItem(journal, [&](const ZavHoxJournalItem& item) { Append(item.GetFirstObjs(), bodies); });
}

void ZavfynBodyJournalUtil::GetResultBodies(ZavHoxJournalList* journal, ZavListPtrZavBody& bodies,
                                            const ZavListPtrZavBody* excluded) {
  // Several results in one item are reported as a problem but still all collected. A deletion
  // without a result gives the deleted body instead, unless it is excluded; the exclusion does not
  // apply to real results.
  ForEachItem(journal, [&](const ZavHoxJournalItem& item) {
    if (item.GetLastObjs().Size() > 1)
      ZavHoxOutput::GetOut() << "Problem with BodyJournal: more than one body result\n";
    Append(item.GetLastObjs(), bodies);
    if (item.GetLastObjs().IsEmpty() && item.GetType() == ZavJournal_Deletion)
      Append(item.GetFirstObjs(), bodies, excluded);
  });
}

void ZavfynBodyJournalUtil::CollectChangedFaces(ZavHoxJournalList* journal, const ZavfynContext* context,
                                                ZavListPtrZavFace& faces, int mode) {
  const ZavGeoFactory* factory = context ? context->GetFactory(1) : nullptr;
  if (!journal || (mode == 1 && !factory)) ZAV_THROW(InvalidInternalData);
  // Matters only for modifications in mode 1. There a face counts as changed only if the item has
  // exactly one first object, this is a face, and its geometry differs; other modifications are
  // passed over.
  const auto isUnchanged = [&](const ZavHoxJournalItem& item, const ZavFace* face) {
    if (mode != 1 || item.GetType() != ZavJournal_Modification) return false;
    const ZavFace* before = item.GetFirstObjs().Size() == 1 ? ZavCast<ZavFace>(item.GetFirstObjs()[1]) : nullptr;
    return !before || ZavfynJournalUtil::AreGeometricalyEqual(face, before, factory);
  };
  ForEachItem(journal, [&](const ZavHoxJournalItem& item) {
    if (item.GetType() == ZavJournal_Absorption || item.GetType() == ZavJournal_Deletion) return;
    for (ZavGeometry* last : item.GetLastObjs()) {
      ZavFace* face = ZavCast<ZavFace>(last);
      if (face && !isUnchanged(item, face)) faces.Append(face);
    }
  });
}

void ZavfynBodyJournalUtil::SplitSubdivisionsByBody(ZavHoxJournalList* journal, const ZavListPtrZavBody& bodies) {
  if (!journal) ZAV_THROW(InvalidInternalData);
  std::vector<Cells> cellsOfBodies;
  std::unordered_set<const ZavGeometry*> replaced;  // named as modified or absorbed
  ZavListPtrZavGeometry perhapsDeleted;

  const auto liesInOneBody = [&](const ZavListPtrZavCell& cells) {
    // The cells of the bodies are gathered at the first subdivision and reused for later ones, so
    // a journal without subdivisions does not pay for it. If no bodies are given, the answer is
    // no, and each subdivision gets split up.
    if (cellsOfBodies.empty())
      for (const ZavBody* body : bodies) {
        ZavListPtrZavCell all;
        if (body) body->GetAllCells(-1, all);
        cellsOfBodies.emplace_back(all.begin(), all.end());
      }
    return std::any_of(cellsOfBodies.begin(), cellsOfBodies.end(), [&](const Cells& body) {
      return std::all_of(cells.begin(), cells.end(), [&](const ZavCell* cell) { return body.count(cell) != 0; });
    });
  };

  ForEachItem(journal, [&](ZavHoxJournalItem& item) {
    const ZavListPtrZavGeometry firsts = item.GetFirstObjs();
    if (item.GetType() == ZavJournal_Modification || item.GetType() == ZavJournal_Absorption)
      replaced.insert(firsts.begin(), firsts.end());
    if (item.GetType() != ZavJournal_Subdivision) return;
    ZavListPtrZavGeometry pieces = item.GetLastObjs();
    pieces.RemoveDuplicates();
    ZavListPtrZavCell cells;
    for (ZavGeometry* piece : pieces) AppendCells(piece, cells);

    if (!liesInOneBody(cells)) {
      // Each piece becomes a modification of the same origin, told apart by its number: a face F
      // cut into P1 and P2 is reported as F to P1 with 1 and F to P2 with 2.
      for (int i = 1; i <= pieces.Size(); ++i) journal->Report(ZavJournal_Modification, firsts, {pieces[i]}, i);
      journal->RemoveReport(&item);
      return;
    }
    // A number that the item already carries is left alone.
    if (!item.HasInfo() && AreConnected(cells)) item.SetInfo(ConnectedPieces);
    if (pieces.Size() <= 2 || cells.IsEmpty() || cells[1]->GetDimension() != 2) return;
    // Reached only by faces in more than two pieces within one body: two pieces remain a
    // subdivision, three become a creation. A creation no longer says what became of the original,
    // so it is noted for a possible deletion unless it is itself among the pieces.
    journal->ChangeType(&item, ZavJournal_Creation);
    if (firsts.Size() == 1 && !pieces.Contains(firsts[1])) perhapsDeleted.AppendIfAbsent(firsts[1]);
  });
  // This has to wait until the walk is over, since an item further on may still name the object as
  // modified or absorbed, and then it must not be reported as deleted.
  for (ZavGeometry* object : perhapsDeleted)
    if (!replaced.count(object)) journal->ReportDeletion(object);
}
