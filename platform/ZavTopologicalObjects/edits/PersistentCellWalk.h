#pragma once
// How the infrastructure of an edit knows its cells, and the ways between its bodies along which they are followed.

#include <map>

#include "ZavPersistentCellInfra.h"

struct ZavPersistentCellInfra::Pool {
  std::vector<std::unique_ptr<ZavPersistentBody>> bodies;  // oldest first: sources come before products
  std::vector<std::unique_ptr<ZavPersistentCell>> cells;
  std::map<std::pair<const ZavPersistentBody*, const ZavCell*>, ZavPersistentCell*> known;
  std::map<std::pair<const ZavPersistentCell*, const ZavPersistentBody*>, ZavListPtrZavCell> byHand;
  std::unordered_map<const ZavBody*, std::vector<ZavPersistentBody*>> ofBody;
  unsigned long lastTag = 0;
  int lastOperator = 0;
};

// Journal types that carry an identity on, in contrast to creations, which only name what a new cell grew out of.
inline bool CarriesIdentity(int type) {
  return type != ZavJournal_Creation;
}

// Walks from a set of cells of one body to a body that was made from it, or that it was made from.
struct ZavPersistentCellInfra::Walk {
  using Cells = std::vector<ZavCell*>;
  bool withCreations;

  static void Add(Cells& cells, ZavCell* cell);
  Cells StepForward(const Cells& cells, const ZavPersistentBody* to) const;
  Cells StepBack(const Cells& cells, const ZavPersistentBody* from, const ZavPersistentBody* source) const;
  // False when no road leads there. Goes back from the end, because a body may lead to a great many others.
  bool Forward(const Cells& cells, const ZavPersistentBody* from, const ZavPersistentBody* to, Cells& found) const;
  bool Back(const Cells& cells, const ZavPersistentBody* from, const ZavPersistentBody* to, Cells& found) const;
  // The number that a journal gave a cell on the way from one body to another.
  static int NumberOf(const ZavCell* cell, const ZavPersistentBody* in, const ZavPersistentBody* from, int otherwise);
  // Sources are always older than what was made from them, so tags cut the search short.
  static bool IsAncestor(const ZavPersistentBody* old, const ZavPersistentBody* young);
};
