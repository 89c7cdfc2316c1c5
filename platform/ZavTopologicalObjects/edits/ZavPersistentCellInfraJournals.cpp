#include <algorithm>
#include <map>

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
      const auto found = std::find_if(references.begin(), references.end(), [&](const ZavPersistentBody* reference) {
        return reference && reference->GetTag() < body->GetTag() && from && reference->Contains(from);
      });
      if (found == references.end()) continue;
      if (!std::count(body->_Sources.begin(), body->_Sources.end(), *found)) body->_Sources.push_back(*found);
      auto& became = body->_Became[from];
      for (ZavGeometry* last : item->GetLastObjs()) {
        ZavCell* to = ZavCast<ZavCell>(last);
        if (!to || !body->Contains(to)) continue;
        became.push_back({to, item->GetType(), item->GetInfo()});
        if (rematched.AppendIfAbsent(to)) body->_CameFrom[to].clear();
        body->_CameFrom[to].push_back({from, item->GetType(), item->GetInfo()});
      }
    }
  }
  for (ZavCell* cell : rematched) {
    const auto& came = body->_CameFrom[cell];
    if (came.size() != 1 || came[0].type != ZavJournal_Modification || body->_Became[came[0].cell].size() != 1)
      continue;
    for (ZavPersistentBody* reference : references)
      if (ZavPersistentCell* identity = Identify(reference, came[0].cell)) _Pool->known[{body, cell}] = identity;
  }
}

void ZavPersistentCellInfra::FillHoxJournal(ZavPersistentBody* result, ZavHoxJournalList* journal,
                                            const Bodies& inputs) const {
  if (!result || !journal) return;
  // Only cells that some journal on the way names can have changed.
  std::vector<std::pair<ZavPersistentBody*, ZavCell*>> olds;
  std::vector<ZavCell*> news;
  std::unordered_set<const ZavCell*> seenOld, seenNew;
  for (const auto& body : _Pool->bodies) {
    if (!Walk::IsAncestor(body.get(), result)) continue;
    for (const auto& [cell, steps] : body->_Became)
      for (ZavPersistentBody* input : inputs)
        if (input && input != result && input->Contains(cell) && seenOld.insert(cell).second)
          olds.push_back({input, const_cast<ZavCell*>(cell)});
    for (const auto& [cell, steps] : body->_CameFrom)
      if (result->Contains(cell) && seenNew.insert(cell).second) news.push_back(const_cast<ZavCell*>(cell));
  }
  const auto byTag = [](const ZavCell* a, const ZavCell* b) { return a->GetTag() < b->GetTag(); };
  std::sort(olds.begin(), olds.end(), [&](const auto& a, const auto& b) { return byTag(a.second, b.second); });
  std::sort(news.begin(), news.end(), byTag);

  std::map<ZavCell*, ZavListPtrZavGeometry, decltype(byTag)> origins(byTag);
  std::vector<std::pair<ZavCell*, Walk::Cells>> moved;
  for (const auto& [input, cell] : olds) {
    Walk::Cells images;
    Walk{false}.Forward({cell}, input, result, images);
    if (images.size() == 1 && images[0] == cell) continue;
    for (ZavCell* image : images) origins[image].AppendIfAbsent(cell);
    moved.push_back({cell, images});
  }
  std::unordered_set<ZavCell*> merged;
  for (const auto& [cell, images] : moved) {
    if (images.empty()) {
      journal->ReportDeletion(cell);
    } else if (images.size() == 1 && origins[images[0]].Size() > 1) {
      if (merged.insert(images[0]).second) journal->Report(ZavJournal_Merge, origins[images[0]], {images[0]});
    } else {
      ZavListPtrZavGeometry lasts;
      for (ZavCell* image : images) lasts.Append(image);
      journal->Report(images.size() == 1 ? ZavJournal_Modification : ZavJournal_Subdivision, {cell}, lasts);
    }
  }
  for (ZavCell* cell : news) {
    if (origins.count(cell)) continue;
    ZavListPtrZavGeometry from;
    bool kept = false;
    for (ZavPersistentBody* input : inputs) {
      if (!input || input == result) continue;
      kept |= input->Contains(cell);
      Walk::Cells found;
      Walk{true}.Back({cell}, result, input, found);
      for (ZavCell* each : found) from.AppendIfAbsent(each);
    }
    if (kept) continue;
    int info = ZavHoxJournalItem::NoInfo;
    if (const auto came = result->_CameFrom.find(cell); came != result->_CameFrom.end() && !came->second.empty())
      info = came->second.front().info;
    journal->Report(ZavJournal_Creation, from, {cell}, info);
  }
}

int ZavPersistentCellInfra::CreateJournalOfCellsFromJournalOfCellManifolds(const ZavHoxJournalList* manifoldJournal,
                                                                           ZavHoxJournalList* cellJournal) const {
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
  ZavRiloShapeUtilities::CreateJournalOfCellManifoldsFromJournalOfCells(
      cellJournal, from, result ? result->GetBody() : nullptr, manifoldJournal);
  return S_OK;
}
