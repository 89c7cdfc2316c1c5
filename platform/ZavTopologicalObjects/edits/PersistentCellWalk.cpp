/*
 * Follows cells between persistent bodies along their sources, by the steps that each body records
 * from and to its source cells. Forward first recurses back to the old body and applies
 * StepForward on the return; Back applies StepBack and then recurses. Both try each source that
 * descends from the old body and merge what the paths give.
 */
#include "PersistentCellWalk.h"

#include <algorithm>

using Infra = ZavPersistentCellInfra;

void Infra::Walk::Add(Cells& cells, ZavCell* cell) {
  if (std::find(cells.begin(), cells.end(), cell) == cells.end()) cells.push_back(cell);
}

Infra::Walk::Cells Infra::Walk::StepForward(const Cells& cells, const ZavPersistentBody* to) const {
  Cells next;
  for (ZavCell* cell : cells) {
    const auto found = to->_Became.find(cell);
    bool replaced = false;
    if (found != to->_Became.end()) {
      // A record without steps means that the cell is gone. With creation steps alone it lives on:
      // an edge from which a face grew gives the edge, and the face too if creations are wanted.
      replaced = found->second.empty();
      for (const auto& step : found->second) {
        replaced |= CarriesIdentity(step.type);
        if (withCreations || CarriesIdentity(step.type)) Add(next, step.cell);
      }
    }
    if (!replaced && to->Contains(cell)) Add(next, cell);
  }
  return next;
}

Infra::Walk::Cells Infra::Walk::StepBack(const Cells& cells, const ZavPersistentBody* from,
                                         const ZavPersistentBody* source) const {
  Cells next;
  for (ZavCell* cell : cells) {
    const auto found = from->_CameFrom.find(cell);
    bool born = false;
    if (found != from->_CameFrom.end()) {
      // A cell with recorded origins never stands for itself in the source, even when its steps
      // are passed over; a created one thus leads nowhere unless creations are wanted.
      born = true;
      for (const auto& step : found->second)
        if ((withCreations || CarriesIdentity(step.type)) && source->Contains(step.cell)) Add(next, step.cell);
    }
    if (!born && source->Contains(cell)) Add(next, cell);
  }
  return next;
}

bool Infra::Walk::Forward(const Cells& cells, const ZavPersistentBody* from, const ZavPersistentBody* to,
                          Cells& found) const {
  if (from == to) {
    for (ZavCell* cell : cells) Add(found, cell);
    return true;
  }
  bool reached = false;
  for (const ZavPersistentBody* source : to->_Sources) {
    Cells there;
    if (!IsAncestor(from, source) || !Forward(cells, from, source, there)) continue;
    reached = true;
    for (ZavCell* cell : StepForward(there, to)) Add(found, cell);
  }
  // Tells whether a path joins the bodies; true may come with no cells found.
  return reached;
}

bool Infra::Walk::Back(const Cells& cells, const ZavPersistentBody* from, const ZavPersistentBody* to,
                       Cells& found) const {
  if (from == to) {
    for (ZavCell* cell : cells) Add(found, cell);
    return true;
  }
  bool reached = false;
  for (const ZavPersistentBody* source : from->_Sources)
    if (IsAncestor(to, source)) reached |= Back(StepBack(cells, from, source), source, to, found);
  return reached;
}

int Infra::Walk::NumberOf(const ZavCell* cell, const ZavPersistentBody* in, const ZavPersistentBody* from,
                          int otherwise) {
  while (in != from) {
    const ZavCell* before = cell;
    if (const auto came = in->_CameFrom.find(cell); came != in->_CameFrom.end())
      for (const auto& step : came->second) {
        // The number nearest to the young body wins. Without one, the walk goes on from the last
        // origin listed, or from the same cell if none is recorded.
        if (step.info != ZavHoxJournalItem::NoInfo) return step.info;
        before = step.cell;
      }
    const auto holder = std::find_if(in->_Sources.begin(), in->_Sources.end(),
                                     [&](const ZavPersistentBody* source) { return source->Contains(before); });
    if (holder == in->_Sources.end()) break;
    in = *holder, cell = before;
  }
  return otherwise;
}

bool Infra::Walk::IsAncestor(const ZavPersistentBody* old, const ZavPersistentBody* young) {
  if (old == young) return true;
  // A source has a lower tag than what was made from it, so a higher one rules out descent without
  // a search.
  if (old->GetTag() > young->GetTag()) return false;
  return std::any_of(young->_Sources.begin(), young->_Sources.end(),
                     [&](auto* source) { return IsAncestor(old, source); });
}
