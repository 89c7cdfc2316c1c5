/*
 * Answers questions about journals by walking their items and gathering the first or last objects
 * of those that fit. Walks over a whole journal go through ForEachItem, which accepts null, while
 * questions about given objects ask the journal for each of them. A Collector fills the lists of
 * objects and keeps them free of repeats. Other methods remove, copy or add items, and the last
 * two compare cells by their geometry, without a journal.
 */
#include "ZavfynJournalUtil.h"

#include <algorithm>
#include <unordered_set>

#include "ZavGeoFactory.h"
#include "ZavManifold.h"

namespace {

using Item = ZavHoxJournalItem;

// A visitor may remove the item it is given but not the one after it, to which the walk already
// holds a pointer.
template <class Visit>
void ForEachItem(const ZavHoxJournalList* journal, Visit visit) {
  if (!journal) return;
  for (Item* item = journal->Next(nullptr); item;) {
    Item* next = journal->Next(item);  // the visitor may remove the item
    visit(*item);
    item = next;
  }
}

// Appends objects of one class, each once, in constant time for each.
template <class T>
class Collector {
 public:
  // The set starts with what the caller's list holds, so a list can be filled by several calls
  // without repeats.
  explicit Collector(ZavListPtr<T>& list) : _List(list), _Seen(list.begin(), list.end()) {}
  // Objects of another class are passed over. The cells of a manifold go through the same test, so
  // a collector of faces takes the face of a face manifold and nothing from an edge manifold.
  void Add(ZavGeometry* object) {
    T* found = ZavCast<T>(object);
    if (found && _Seen.insert(found).second) _List.Append(found);
    if (const auto* manifold = ZavCast<ZavCellManifold>(object))  // stands for its cells
      for (ZavCell* cell : manifold->GetCells()) Add(cell);
  }
  void Add(const ZavListPtrZavGeometry& objects) {
    for (ZavGeometry* object : objects) Add(object);
  }

 private:
  ZavListPtr<T>& _List;
  std::unordered_set<const T*> _Seen;
};

// The general version would append a manifold and then its cells as well, since both are geometry.
// Here objects stay as the journal names them. The specialization has to stand before the first
// use of this collector.
template <>
void Collector<ZavGeometry>::Add(ZavGeometry* object) {
  if (object && _Seen.insert(object).second) _List.Append(object);
}

// Gives -1 for what is neither a cell nor a manifold, which matches no real dimension.
int DimensionOf(const ZavGeometry* object) {
  if (const auto* manifold = ZavCast<ZavCellManifold>(object)) return manifold->GetDimension();
  const ZavCell* cell = ZavCast<ZavCell>(object);
  return cell ? cell->GetDimension() : -1;
}

// Of what an item made; of what it did away with when nothing is left.
int DimensionOf(const Item& item) {
  const ZavListPtrZavGeometry& objects = item.GetLastObjs().IsEmpty() ? item.GetFirstObjs() : item.GetLastObjs();
  // The first object speaks for the whole item. A deleted face, with no last objects, gives 2 from
  // its firsts; an item with no objects gives -1.
  return objects.IsEmpty() ? -1 : DimensionOf(objects[1]);
}

void ResultFaces(const ZavHoxJournalList* journal, const ZavListPtrZavFace& from, ZavListPtrZavFace& faces,
                 bool (*wanted)(int type)) {
  if (!journal) return;
  Collector<ZavFace> collector(faces);
  for (ZavFace* face : from) {
    ZavListPtr<Item> items;
    journal->SearchReportsAbout(face, items);
    // A report may name the face as a result only; such an item says nothing about what became of
    // it and is passed over.
    for (const Item* item : items)
      if (wanted(item->GetType()) && item->GetFirstObjs().Contains(face)) collector.Add(item->GetLastObjs());
  }
}

void RemoveItems(ZavHoxJournalList* journal, int type) {
  ForEachItem(journal, [&](Item& item) {
    if (item.GetType() == type) journal->RemoveReport(&item);
  });
}

}  // namespace

int ZavfynJournalUtil::ComputeNbJournalItem(const ZavHoxJournalList* journal) {
  return journal ? journal->GetNbItems() : 0;
}

void ZavfynJournalUtil::OriginalCellListFromModification(const ZavHoxJournalList* journal, ZavListPtrZavCell& cells) {
  Collector<ZavCell> collector(cells);
  ForEachItem(journal, [&](const Item& item) {
    if (item.GetType() == ZavJournal_Modification) collector.Add(item.GetFirstObjs());
  });
}

void ZavfynJournalUtil::OriginalCellListFromCreation(const ZavHoxJournalList* journal, ZavListPtrZavCell& cells) {
  Collector<ZavCell> collector(cells);
  ForEachItem(journal, [&](const Item& item) {
    if (item.GetType() == ZavJournal_Creation) collector.Add(item.GetFirstObjs());
  });
}

void ZavfynJournalUtil::OriginalCellListFromDeletion(const ZavHoxJournalList* journal, ZavListPtrZavCell& cells) {
  Collector<ZavCell> collector(cells);
  ForEachItem(journal, [&](const Item& item) {
    if (item.GetType() == ZavJournal_Deletion) collector.Add(item.GetFirstObjs());
  });
}

void ZavfynJournalUtil::OriginalCellListFromNoKeep(const ZavHoxJournalList* journal, ZavListPtrZavCell& cells) {
  Collector<ZavCell> collector(cells);
  ForEachItem(journal, [&](const Item& item) {
    if (item.GetType() == ZavJournal_Creation) return;  // grew out of its firsts, did not replace them
    // A first that is also among the lasts of its item lives on: with firsts a and b and last a,
    // only b is added.
    for (ZavGeometry* first : item.GetFirstObjs())
      if (!item.GetLastObjs().Contains(first)) collector.Add(first);
  });
}

void ZavfynJournalUtil::ResultCellListFromCreation(const ZavHoxJournalList* journal, int info,
                                                   ZavListPtrZavCell& cells) {
  Collector<ZavCell> collector(cells);
  ForEachItem(journal, [&](const Item& item) {
    // An item without a number fits only -1, so the number is compared after HasInfo has confirmed
    // that there is one.
    if (item.GetType() == ZavJournal_Creation && (info == -1 || (item.HasInfo() && item.GetInfo() == info)))
      collector.Add(item.GetLastObjs());
  });
}

void ZavfynJournalUtil::ResultCellListFromCreationOrModification(const ZavHoxJournalList* journal,
                                                                 ZavListPtrZavCell& cells, int dimension) {
  Collector<ZavCell> collector(cells);
  ForEachItem(journal, [&](const Item& item) {
    if (item.GetType() != ZavJournal_Creation && item.GetType() != ZavJournal_Modification) return;
    // Each last object is judged by itself here, not the item by its first one, so an item with
    // results of several dimensions gives just the wanted ones.
    for (ZavGeometry* last : item.GetLastObjs())
      if (dimension == -1 || DimensionOf(last) == dimension) collector.Add(last);
  });
}

void ZavfynJournalUtil::ResultFacesFromModification(const ZavHoxJournalList* journal, const ZavListPtrZavFace& from,
                                                    ZavListPtrZavFace& faces) {
  ResultFaces(journal, from, faces, [](int type) { return type == ZavJournal_Modification; });
}

void ZavfynJournalUtil::ResultFacesFromAbsorption(const ZavHoxJournalList* journal, const ZavListPtrZavFace& from,
                                                  ZavListPtrZavFace& faces) {
  ResultFaces(journal, from, faces, [](int type) { return type == ZavJournal_Merge || type == ZavJournal_Absorption; });
}

void ZavfynJournalUtil::FindAllFirstGeometryFromLast(const ZavHoxJournalList* journal,
                                                     const ZavListPtrZavGeometry& lasts,
                                                     ZavListPtrZavGeometry& firsts) {
  if (!journal) return;
  Collector<ZavGeometry> collector(firsts);
  for (ZavGeometry* last : lasts) {
    ZavListPtrZavGeometry origins;
    // Origins are fetched into a list of their own and then collected, so two lasts with a common
    // origin add it once.
    journal->FindFirsts(last, origins);
    collector.Add(origins);
  }
}

void ZavfynJournalUtil::FindAllLastGeometryFromFirst(const ZavHoxJournalList* journal,
                                                     const ZavListPtrZavGeometry& firsts, int info,
                                                     ZavListPtrZavGeometry& lasts) {
  if (!journal) return;
  Collector<ZavGeometry> collector(lasts);
  for (ZavGeometry* first : firsts) {
    // Without a number the journal's own search answers. With one, only items that have the object
    // among their firsts are read; what later items made of those results is not followed.
    if (info == -1) {
      ZavListPtrZavGeometry images;
      journal->FindLasts(first, images);
      collector.Add(images);
      continue;
    }
    ZavListPtr<Item> items;
    journal->SearchReportsAbout(first, items);
    for (const Item* item : items)
      if (item->HasInfo() && item->GetInfo() == info && item->GetFirstObjs().Contains(first))
        collector.Add(item->GetLastObjs());
  }
}

bool ZavfynJournalUtil::OnlyCreationOrder(const ZavHoxJournalList* journal, int dimension) {
  int created = 0, others = 0;
  ForEachItem(journal, [&](const Item& item) {
    // Items of other dimensions do not count. For dimension 2, a created face beside a modified
    // edge gives true, but a deleted face as well makes it false. A journal without items gives
    // false.
    if (DimensionOf(item) == dimension) ++(item.GetType() == ZavJournal_Creation ? created : others);
  });
  return created > 0 && others == 0;
}

bool ZavfynJournalUtil::OnlyFromNothing(const ZavHoxJournalList* journal, ZavListPtrZavGeometry& created) {
  Collector<ZavGeometry> collector(created);
  // Stays true for a journal without items. The walk goes on after it turns false, so the list of
  // created objects is complete in either case.
  bool only = true;
  ForEachItem(journal, [&](const Item& item) {
    if (item.GetType() == ZavJournal_Creation && item.GetFirstObjs().IsEmpty())
      collector.Add(item.GetLastObjs());
    else
      only = false;
  });
  return only;
}

int ZavfynJournalUtil::CompareCreationOrderVsModifyOrder(const ZavHoxJournalList* journal, int dimension) {
  int difference = 0;
  ForEachItem(journal, [&](const Item& item) {
    // The balance counts result objects, not items: one creation of 3 faces and one modification
    // that leaves 2 give 3 - 2 = 1. A manifold counts as one object, and other item types change
    // nothing.
    if (DimensionOf(item) != dimension) return;
    if (item.GetType() == ZavJournal_Creation) difference += item.GetLastObjs().Size();
    if (item.GetType() == ZavJournal_Modification) difference -= item.GetLastObjs().Size();
  });
  return difference;
}

void ZavfynJournalUtil::RemoveDeletionOrder(ZavHoxJournalList* journal) {
  RemoveItems(journal, ZavJournal_Deletion);
}

void ZavfynJournalUtil::ChangeJournalType1ToType2(const ZavHoxJournalList* journal, int from, int to,
                                                  ZavHoxJournalList* copy) {
  // Appending to the journal that is being read would lengthen it under the walk, so a copy onto
  // itself does nothing.
  if (!copy || copy == journal) return;
  ForEachItem(journal, [&](const Item& item) {
    copy->Report(item.GetType() == from ? to : item.GetType(), item.GetFirstObjs(), item.GetLastObjs(), item.GetInfo());
  });
}

void ZavfynJournalUtil::CompleteMinimalValidJournal(ZavHoxJournalList* journal, const ZavListPtrZavBody& sources,
                                                    const ZavBody* result) {
  if (!journal) return;
  std::unordered_set<const ZavGeometry*> firsts, lasts, before, after;
  ForEachItem(journal, [&](const Item& item) {
    // The firsts of a creation are not accounted for by it: an edge from which a face grew may
    // still be gone, and then needs its own deletion.
    if (item.GetType() != ZavJournal_Creation) firsts.insert(item.GetFirstObjs().begin(), item.GetFirstObjs().end());
    lasts.insert(item.GetLastObjs().begin(), item.GetLastObjs().end());
  });
  ZavListPtrZavCell old, made;
  for (const ZavBody* source : sources)
    if (source) source->GetAllCells(-1, old);
  // A null result leaves this list empty, so the source cells that no item accounts for are all
  // reported as deleted.
  if (result) result->GetAllCells(-1, made);
  before.insert(old.begin(), old.end());
  after.insert(made.begin(), made.end());
  // Sources may share cells, and a shared one must be reported as deleted once.
  old.RemoveDuplicates();
  // With source cells a, b, c, result cells a, d, e and a modification of b into d, this reports c
  // as deleted and the next loop e as created. Cell a is in both and needs no item.
  for (ZavCell* cell : old)
    if (!after.count(cell) && !firsts.count(cell)) journal->ReportDeletion(cell);
  for (ZavCell* cell : made)
    if (!before.count(cell) && !lasts.count(cell)) journal->ReportCreation({cell});
}

bool ZavfynJournalUtil::AreGeometricalyEqual(const ZavFace* a, const ZavFace* b, const ZavGeoFactory* factory) {
  // A face equals itself, but two null faces are not equal.
  if (a == b) return a != nullptr;
  if (!a || !b || !a->GetSurface()->IsSameAs(b->GetSurface())) return false;
  if (b->Locate(a->GetInnerPoint()) == 1) return false;  // the other half of a sphere has the same border
  const double tolerance = factory ? factory->GetResolution() : ZavGetDefaultTolerance().GetResolution();
  // The same surface and the same border: every edge of one has its middle on an edge of the other that ends where it
  // does.
  ZavListPtrZavCell edgesOfA, edgesOfB;
  a->GetCells(1, edgesOfA);
  b->GetCells(1, edgesOfB);
  const auto areSame = [&](const ZavEdge* one, const ZavEdge* other) {
    if (one == other) return true;
    const auto isAt = [&](const ZavMathPoint& p, const ZavMathPoint& q) { return p.DistanceTo(q) <= tolerance; };
    const ZavMathPoint start = one->GetStartVertex()->GetPoint(), end = one->GetEndVertex()->GetPoint();
    const ZavMathPoint otherStart = other->GetStartVertex()->GetPoint(), otherEnd = other->GetEndVertex()->GetPoint();
    // Edges may run opposite ways, so the ends are compared in both orders. The middle tells apart
    // two arcs with the same ends, such as the two halves of a circle.
    return ((isAt(start, otherStart) && isAt(end, otherEnd)) || (isAt(start, otherEnd) && isAt(end, otherStart))) &&
           isAt(one->GetMiddlePoint(), other->GetMiddlePoint());
  };
  // The search goes from a to b only, so the sizes must agree first: a face with 4 edges would
  // otherwise match one with the same 4 and a hole.
  return edgesOfA.Size() == edgesOfB.Size() && std::all_of(edgesOfA.begin(), edgesOfA.end(), [&](ZavCell* one) {
           return std::any_of(edgesOfB.begin(), edgesOfB.end(),
                              [&](ZavCell* other) { return areSame(one->GetAsEdge(), other->GetAsEdge()); });
         });
}

bool ZavfynJournalUtil::AreTwinVertices(const ZavVertex* a, const ZavVertex* b, double tolerance) {
  // A distance equal to the tolerance still makes twins; a null vertex has none.
  return a && b && a != b && a->GetPoint().DistanceTo(b->GetPoint()) <= tolerance;
}
