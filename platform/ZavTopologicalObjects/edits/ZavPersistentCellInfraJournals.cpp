/*
 * Carries the history of cells between persistent bodies and journals, in both directions. A
 * journal that is read in becomes links in _Became and _CameFrom of a body, and identities pass on
 * where the match is one to one. A journal that is written out is built by walks between the
 * inputs and the result: first the input cells that changed or went, then the cells that no input
 * has. Conversions between journals of cells and of cell manifolds are handed on to
 * ZavRiloShapeUtilities.
 */
#include <algorithm>

#include "PersistentCellWalk.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"

void ZavPersistentCellInfra::RematchPersistentCellsInPersistentBody(ZavPersistentBody* body,
                                                                    const ZavHoxJournalList* journal,
                                                                    const Bodies& references) {
  if (!body || !journal) return;
  // The journal becomes a direct way from the reference to the body, beside the one that lost the cells.
  ZavListPtrZavCell rematched;
  for (const ZavHoxJournalItem* item = journal->Next(nullptr); item; item = journal->Next(item)) {
    if (!CarriesIdentity(item->GetType())) continue;
    for (ZavGeometry* first : item->GetFirstObjs()) {
      ZavCell* from = ZavCast<ZavCell>(first);
      // The first reference in the list that has the cell is taken. Its tag must be lower than the
      // body's, so these links lead from a lower tag to a higher one.
      const auto found = std::find_if(references.begin(), references.end(), [&](const ZavPersistentBody* reference) {
        return reference && reference->GetTag() < body->GetTag() && from && reference->Contains(from);
      });
      if (found == references.end()) continue;
      if (!std::count(body->_Sources.begin(), body->_Sources.end(), *found)) body->_Sources.push_back(*found);
      // The entry is made even if none of the item's last objects is in the body. FillHoxJournal
      // goes by the keys alone, so such a cell is still examined there and can be reported as
      // gone.
      auto& became = body->_Became[from];
      for (ZavGeometry* last : item->GetLastObjs()) {
        ZavCell* to = ZavCast<ZavCell>(last);
        if (!to || !body->Contains(to)) continue;
        became.push_back({to, item->GetType(), item->GetInfo()});
        // Older origins are dropped once, when the cell first turns up in this journal. If F1 and
        // F2 both became G, the clear runs for F1 only and G ends with two origins.
        if (rematched.AppendIfAbsent(to)) body->_CameFrom[to].clear();
        body->_CameFrom[to].push_back({from, item->GetType(), item->GetInfo()});
      }
    }
  }
  for (ZavCell* cell : rematched) {
    const auto& came = body->_CameFrom[cell];
    // An identity passes only from one cell to one cell, by a modification. A face split in two
    // has two successors, and a face merged from two has two origins, so neither hands one on.
    if (came.size() != 1 || came[0].type != ZavJournal_Modification || body->_Became[came[0].cell].size() != 1)
      continue;
    // If several references yield an identity for the origin, the last one in the list stays.
    for (ZavPersistentBody* reference : references)
      if (ZavPersistentCell* identity = Identify(reference, came[0].cell)) _Pool->known[{body, cell}] = identity;
  }
}

static std::vector<ZavCell*> CellsOnlyIn(const ZavPersistentBody& body, const ZavListPtrZavPersistentBody& others) {
  std::vector<ZavCell*> own;
  if (!body.GetBody()) return own;
  // Faces come first, then edges, then vertices; FillHoxJournal reports creations in this order.
  for (const int dimension : {2, 1, 0}) {
    ZavListPtrZavCell cells;
    body.GetBody()->GetAllCells(dimension, cells);
    for (ZavCell* cell : cells)
      if (std::ranges::none_of(others, [&](const auto* other) { return other && other->Contains(cell); }))
        own.push_back(cell);
  }
  return own;
}

void ZavPersistentCellInfra::FillHoxJournal(ZavPersistentBody* result, ZavHoxJournalList* journal,
                                            const Bodies& inputs) const {
  if (!result || !journal) return;
  // Only cells that some journal on the way names can have changed.
  std::vector<std::pair<ZavPersistentBody*, ZavCell*>> olds;
  // Several ancestors may name the same cell; it is kept once, under the first input that contains
  // it.
  std::unordered_set<const ZavCell*> seen;
  for (const auto& body : _Pool->bodies) {
    if (!Walk::IsAncestor(body.get(), result)) continue;
    for (const auto& [cell, steps] : body->_Became)
      for (ZavPersistentBody* input : inputs)
        if (input && input != result && input->Contains(cell) && seen.insert(cell).second)
          olds.push_back({input, const_cast<ZavCell*>(cell)});
  }
  // Sorting by tag keeps the order of the images independent of how _Became is iterated.
  std::sort(olds.begin(), olds.end(),
            [](const auto& a, const auto& b) { return a.second->GetTag() < b.second->GetTag(); });

  ZavHoxJournalList::Images images;
  std::unordered_set<const ZavCell*> known;
  for (const auto& [input, cell] : olds) {
    Walk::Cells now;
    Walk{false}.Forward({cell}, input, result, now);
    // A cell whose only image is itself is unchanged and gets no entry. If F is now F and F2, both
    // pairs are listed; if nothing is left, the null image stands for its loss.
    if (now.size() == 1 && now[0] == cell) continue;
    if (now.empty()) images.emplace_back(cell, nullptr);
    for (ZavCell* image : now) images.emplace_back(cell, image), known.insert(image);
  }
  journal->ReportImages(images);
  // All else that no input has is new, also what a tool has left as it was.
  for (ZavCell* cell : CellsOnlyIn(*result, inputs)) {
    // Already reported above as the image of an old cell; a creation would name it twice.
    if (known.contains(cell)) continue;
    ZavListPtrZavGeometry from;
    for (ZavPersistentBody* input : inputs) {
      if (!input || input == result) continue;
      Walk::Cells found;
      Walk{true}.Back({cell}, result, input, found);
      for (ZavCell* each : found) from.AppendIfAbsent(each);
    }
    // The info is that of the first origin recorded in the result itself. A cell without such a
    // record goes out with NoInfo, even if the walk back found origins.
    int info = ZavHoxJournalItem::NoInfo;
    if (const auto came = result->_CameFrom.find(cell); came != result->_CameFrom.end() && !came->second.empty())
      info = came->second.front().info;
    journal->Report(ZavJournal_Creation, from, {cell}, info);
  }
}

int ZavPersistentCellInfra::CreateJournalOfCellsFromJournalOfCellManifolds(const ZavHoxJournalList* manifoldJournal,
                                                                           ZavHoxJournalList* cellJournal) const {
  // Only a missing journal gives E_FAIL; S_OK says nothing about what the conversion found.
  if (!manifoldJournal || !cellJournal) return E_FAIL;
  ZavRiloShapeUtilities::CreateJournalOfCellsFromJournalOfCellManifolds(manifoldJournal, cellJournal);
  return S_OK;
}

int ZavPersistentCellInfra::CreateJournalOfCellManifoldsFromJournalOfCells(const ZavHoxJournalList* cellJournal,
                                                                           const Bodies& inputs,
                                                                           ZavPersistentBody* result,
                                                                           ZavHoxJournalList* manifoldJournal) const {
  if (!cellJournal || !manifoldJournal) return E_FAIL;
  ZavListPtrZavBody from;
  for (const ZavPersistentBody* input : inputs)
    if (input && input->GetBody()) from.Append(input->GetBody());
  // A null result is allowed and goes on as a null body.
  ZavRiloShapeUtilities::CreateJournalOfCellManifoldsFromJournalOfCells(
      cellJournal, from, result ? result->GetBody() : nullptr, manifoldJournal);
  return S_OK;
}
