#pragma once
// How questions about sets of cells are answered: each cell once, in the order in which it was found.

#include <vector>

#include "TopologicalBasic.h"
#include "ZavBody.h"
#include "ZavHashTable.h"
#include "ZavHoxHashTableWithAssoc.h"

namespace CellSets {

// Appends objects that the list did not get through this appender yet.
template <class T>
class Appender {
 public:
  explicit Appender(ZavListPtr<T>& list) : _List(list), _Seen(list) {}
  void Ignore(const ZavListPtr<T>& objects) { _Seen.Insert(objects); }
  void operator()(T* object) {
    if (object && _Seen.Insert(object)) _List.Append(object);
  }
  void operator()(const ZavListPtr<T>& objects) {
    for (T* object : objects) (*this)(object);
  }

 private:
  ZavListPtr<T>& _List;
  ZavHashTable<T> _Seen;
};

template <class T>
void AppendOnce(ZavListPtr<T>& list, const ZavListPtr<T>& objects) {
  Appender<T> append(list);
  append(objects);
}

template <class T>
ZavListPtr<T> BoundaryOf(const ZavCell* cell, int dimension) {
  ZavListPtrZavCell cells;
  if (cell) cell->GetCells(dimension, cells);
  ZavListPtr<T> typed;
  for (ZavCell* each : cells) typed.Append(static_cast<T*>(each));
  return typed;
}

inline ZavListPtrZavEdge EdgesOf(const ZavFace* face) {
  return BoundaryOf<ZavEdge>(face, 1);
}

// Each edge of the faces with those of the faces that it bounds, in the order in which the loops name them.
using EdgeUses = ZavHoxHashTableWithAssoc<ZavEdge, ZavListPtrZavFace>;
inline EdgeUses UsesOf(const ZavListPtrZavFace& faces, const EdgeUses* among = nullptr) {
  EdgeUses uses;
  ZavFaceHashTable seen;
  for (ZavFace* face : faces) {
    ZavListPtrZavCell edges;
    if (face && seen.Insert(face)) face->GetCells(1, edges);
    for (ZavCell* edge : edges)
      if (!among || among->Find(edge->GetAsEdge())) uses[edge->GetAsEdge()].Append(face);
  }
  return uses;
}

// Walks from cell to cell over the cells that `around` gives, in the order of discovery.
template <class T, class Around>
ZavListPtr<T> Reach(const ZavListPtr<T>& seeds, Around around) {
  ZavListPtr<T> reached;
  Appender<T> append(reached);
  append(seeds);
  for (int i = 1; i <= reached.Size(); ++i) around(reached[i], append);
  return reached;
}

template <class T>
std::vector<ZavListPtr<T>> GroupsOf(ZavListPtr<T> cells) {
  cells.RemoveNulls();
  cells.RemoveDuplicates();
  std::vector<ZavListPtr<T>> groups;
  for (const std::vector<int>& set : ZavBody::ConnectedSets(cells)) {
    groups.emplace_back();
    for (const int i : set) groups.back().Append(cells[i + 1]);
  }
  return groups;
}

inline bool HasSharpness(const ZavEdge* edge, const ZavBody* body, short sharpness) {
  return TopologicalBasic::GetGlobalSharpness(edge, body).GetKind() == sharpness;
}

inline void KeepSharpness(ZavListPtrZavEdge from, const ZavBody* body, short sharpness, ZavListPtrZavEdge& edges) {
  Appender<ZavEdge> append(edges);
  for (ZavEdge* edge : from)
    if (HasSharpness(edge, body, sharpness)) append(edge);
}

}  // namespace CellSets
