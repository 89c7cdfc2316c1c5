#include "ZavHoxJournalList.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "ZavHoxOutput.h"

struct ZavHoxJournalList::Index {
  struct Entry {
    std::vector<std::pair<int, ZavHoxJournalItem*>> asFirst, asLast;  // with the rank of the item
  };
  std::unordered_map<const ZavGeometry*, Entry> entries;

  const Entry& operator[](const ZavGeometry* object) const {
    static const Entry none;
    const auto found = entries.find(object);
    return found == entries.end() ? none : found->second;
  }
};

ZavHoxJournalList::ZavHoxJournalList(ZavSoftwareConfiguration* configuration, ZavHoxJournalList* parent)
    : _Configuration(configuration || !parent ? configuration : parent->GetConfiguration()) {}
ZavHoxJournalList::~ZavHoxJournalList() = default;

void ZavHoxJournalList::Touch() {
  _Index.reset();
  _Tassed = false;
}

const ZavHoxJournalList::Index& ZavHoxJournalList::GetIndex() const {
  if (_Index) return *_Index;
  _Index = std::make_unique<Index>();
  int rank = 0;
  for (const auto& item : _Items) {
    for (const ZavGeometry* object : item->_Firsts) _Index->entries[object].asFirst.emplace_back(rank, item.get());
    for (const ZavGeometry* object : item->_Lasts) _Index->entries[object].asLast.emplace_back(rank, item.get());
    ++rank;
  }
  return *_Index;
}

ZavHoxJournalItem* ZavHoxJournalList::Report(int type, const ZavListPtrZavGeometry& firsts,
                                             const ZavListPtrZavGeometry& lasts, int info) {
  return Append(std::make_unique<ZavHoxJournalItem>(type, firsts, lasts, info));
}

ZavHoxJournalItem* ZavHoxJournalList::Append(std::unique_ptr<ZavHoxJournalItem> item) {
  Touch();
  item->_Number = ++_LastNumber;
  _Items.push_back(std::move(item));
  _Items.back()->_Place = std::prev(_Items.end());
  return _Items.back().get();
}

void ZavHoxJournalList::ReportCreation(const ZavListPtrZavGeometry& lasts, const ZavListPtrZavGeometry& firsts) {
  Report(ZavJournal_Creation, firsts, lasts);
}

void ZavHoxJournalList::ReportModification(ZavGeometry* from, ZavGeometry* to) {
  Report(ZavJournal_Modification, {from}, {to});
}

void ZavHoxJournalList::ReportDeletion(ZavGeometry* object) {
  Report(ZavJournal_Deletion, {object}, {});
}

void ZavHoxJournalList::ReportKeeping(const ZavListPtrZavGeometry& objects) {
  for (ZavGeometry* object : objects) ReportModification(object, object);
}

namespace {

using Objects = std::vector<ZavGeometry*>;

struct ObjectsHash {
  size_t operator()(const Objects& objects) const {
    size_t hash = objects.size();
    for (const ZavGeometry* object : objects) hash = hash * 1000003 ^ std::hash<const void*>()(object);
    return hash;
  }
};

ZavListPtrZavGeometry ToList(const Objects& objects) {
  ZavListPtrZavGeometry list;
  for (ZavGeometry* object : objects) list.Append(object);
  return list;
}

void AppendOnce(Objects& objects, ZavGeometry* object) {
  if (std::find(objects.begin(), objects.end(), object) == objects.end()) objects.push_back(object);
}

}  // namespace

void ZavHoxJournalList::ReportImages(const Images& images) {
  std::unordered_map<ZavGeometry*, int> numberOfImages;
  std::unordered_map<ZavGeometry*, Objects> origins;
  Objects lasts;
  for (const auto& [first, last] : images) {
    int& number = numberOfImages[first];
    if (!last) continue;
    Objects& of = origins[last];
    if (of.empty()) lasts.push_back(last);
    const size_t before = of.size();
    AppendOnce(of, first);
    number += of.size() > before;
  }
  // What came from the same objects makes one item.
  std::unordered_map<Objects, ZavHoxJournalItem*, ObjectsHash> items;
  for (ZavGeometry* last : lasts) {
    const Objects& firsts = origins[last];
    ZavHoxJournalItem*& item = items[firsts];
    if (item) {
      item->_Lasts.Append(last);
      continue;
    }
    const int type = firsts.size() > 1                    ? ZavJournal_Merge
                     : numberOfImages[firsts.front()] > 1 ? ZavJournal_Subdivision
                                                          : ZavJournal_Modification;
    item = Report(type, ToList(firsts), {last});
  }
  for (const auto& [first, last] : images) {
    int& number = numberOfImages[first];
    if (number == 0) ReportDeletion(first);
    if (number == 0) number = -1;  // told
  }
}

void ZavHoxJournalList::RemoveReport(ZavHoxJournalItem* item) {
  if (!item) return;
  const bool tassed = _Tassed;
  Touch();
  _Tassed = tassed;
  _Items.erase(item->_Place);
}

void ZavHoxJournalList::ChangeType(ZavHoxJournalItem* item, int type) {
  if (item) item->_Type = type;
}

void ZavHoxJournalList::RemoveAll() {
  _Items.clear();
  Touch();
}

void ZavHoxJournalList::RemoveReports(const Span& span) {
  if (span.until <= span.after) return;  // a session's journal may be long
  const bool tassed = _Tassed;
  for (auto item = _Items.end(); item != _Items.begin();) {
    --item;
    if ((*item)->_Number <= span.after) break;  // they stand in the order of their numbers
    if ((*item)->_Number > span.until) continue;
    Touch();
    item = _Items.erase(item);
  }
  _Tassed = tassed;
}

ZavHoxJournalItem* ZavHoxJournalList::Next(const ZavHoxJournalItem* item) const {
  const auto next =
      item ? std::next(std::list<std::unique_ptr<ZavHoxJournalItem>>::const_iterator(item->_Place)) : _Items.begin();
  return next == _Items.end() ? nullptr : next->get();
}

int ZavHoxJournalList::GetNbItems() const {
  return static_cast<int>(_Items.size());
}

void ZavHoxJournalList::SearchReportsAbout(const ZavGeometry* object, ZavListPtr<ZavHoxJournalItem>& items) const {
  const Index::Entry& entry = GetIndex()[object];
  std::vector<std::pair<int, ZavHoxJournalItem*>> all = entry.asFirst;
  all.insert(all.end(), entry.asLast.begin(), entry.asLast.end());
  std::sort(all.begin(), all.end());
  all.erase(std::unique(all.begin(), all.end()), all.end());
  for (const auto& item : all) items.Append(item.second);
}

void ZavHoxJournalList::FindFirsts(ZavGeometry* object, ZavListPtrZavGeometry& firsts) const {
  const Index& index = GetIndex();
  Objects found;
  // Climbs from the newest report on an object to older ones only, so that an object may come back under its own name.
  const auto climb = [&](auto& self, ZavGeometry* of, int before) -> void {
    int newest = -1;
    for (const auto& report : index[of].asLast)
      if (report.first < before) newest = report.first;
    if (newest < 0) {
      if (of != object || before != GetNbItems()) AppendOnce(found, of);
      return;
    }
    for (const auto& [rank, item] : index[of].asLast)
      if (rank < before)
        for (ZavGeometry* first : item->_Firsts) self(self, first, rank);
  };
  climb(climb, object, GetNbItems());
  firsts.Append(ToList(found));
}

void ZavHoxJournalList::FindLasts(ZavGeometry* object, ZavListPtrZavGeometry& lasts, int type) const {
  const Index& index = GetIndex();
  Objects found;
  const auto descend = [&](auto& self, ZavGeometry* of, int after) -> void {
    bool named = false;
    for (const auto& [rank, item] : index[of].asFirst) {
      // What grew out of an object does not stand in its place.
      if (rank <= after || (item->_Type == ZavJournal_Creation) != (type == ZavJournal_Creation)) continue;
      if (type && item->_Type != type) continue;
      named = true;
      for (ZavGeometry* last : item->_Lasts) self(self, last, rank);
    }
    if (!named && after >= 0) AppendOnce(found, of);
  };
  descend(descend, object, -1);
  lasts.Append(ToList(found));
}

void ZavHoxJournalList::FindAllLastGeometry(ZavListPtrZavGeometry& lasts) const {
  FindAllLastGeometry(lasts, {0, _LastNumber});
}

void ZavHoxJournalList::FindAllLastGeometry(ZavListPtrZavGeometry& lasts, const Span& span) const {
  Objects found;
  const Index& index = GetIndex();
  std::unordered_set<const ZavGeometry*> seen;
  int rank = -1;
  for (const auto& item : _Items) {
    ++rank;
    if (item->_Number <= span.after || item->_Number > span.until) continue;
    for (ZavGeometry* last : item->_Lasts) {
      const auto& later = index[last].asFirst;
      const bool replaced = std::any_of(later.begin(), later.end(), [&](const auto& report) {
        return report.first > rank && report.second->_Type != ZavJournal_Creation;
      });
      if (!replaced && seen.insert(last).second) found.push_back(last);
    }
  }
  lasts.Append(ToList(found));
}

namespace {

// Follows every object of a journal from its roots, the objects that no earlier item made, to what is left at the end.
class Composer {
 public:
  using Items = std::list<std::unique_ptr<ZavHoxJournalItem>>;

  explicit Composer(const Items& items) {
    int rank = 0;
    for (const auto& item : items) Take(*item, rank++);
  }

  // An item whose objects no other item continues stays as it is.
  bool IsChained(int rank) const { return _Chained.count(rank) != 0; }

  void Report(ZavHoxJournalList& journal) const {
    std::unordered_set<ZavGeometry*> living;
    std::vector<int> infos;
    for (ZavGeometry* object : _Produced) {
      const Source& source = _Sources.at(object);
      if (!source.alive) continue;
      if (!source.created) living.insert(source.roots.begin(), source.roots.end());
      if (IsChained(source.rank) && std::find(infos.begin(), infos.end(), source.info) == infos.end())
        infos.push_back(source.info);
    }
    for (const int info : infos) ReportWithInfo(journal, info);
    for (ZavGeometry* root : _Roots) {
      const End& end = _Ends.at(root);
      if (IsChained(end.rank) && !living.count(root))
        journal.Report(end.type == ZavJournal_Absorption ? end.type : int(ZavJournal_Deletion), {root}, {});
    }
  }

 private:
  struct Source {
    Objects roots;
    bool created = false, alive = true;
    int info = ZavHoxJournalItem::NoInfo, rank = 0;
  };

  // The newest item that replaced a root or what came from it.
  struct End {
    int type, rank;
  };

  void SetEnd(ZavGeometry* root, End end) {
    if (_Ends.insert_or_assign(root, end).second) _Roots.push_back(root);
  }

  void Take(const ZavHoxJournalItem& item, int rank) {
    const bool creation = item.GetType() == ZavJournal_Creation;
    Source next, grown;
    next.rank = rank;
    next.created = creation;
    bool replaces = false;
    for (ZavGeometry* first : item.GetFirstObjs()) {
      const auto known = _Sources.find(first);
      if (known == _Sources.end()) {
        AppendOnce(next.roots, first);
        replaces = true;
        if (!creation) SetEnd(first, {item.GetType(), rank});
        continue;
      }
      Source& source = known->second;
      _Chained.insert({rank, source.rank});
      if (next.info == ZavHoxJournalItem::NoInfo) next.info = source.info;
      Source& target = source.created && !creation ? grown : next;
      replaces |= !source.created;
      for (ZavGeometry* root : source.roots) {
        AppendOnce(target.roots, root);
        if (!creation && !source.created) SetEnd(root, {item.GetType(), rank});
      }
      if (!creation) source.alive = false;
    }
    // Only what was created on the way went in, so this is a creation still.
    if (!creation && !replaces && item.GetFirstObjs().Size()) {
      next.created = true;
      next.roots = grown.roots;
    }
    if (item.HasInfo()) next.info = item.GetInfo();
    for (ZavGeometry* last : item.GetLastObjs()) {
      const auto [place, isNew] = _Sources.try_emplace(last, next);
      if (isNew) {
        _Produced.push_back(last);
        continue;
      }
      Source& source = place->second;
      _Chained.insert({rank, source.rank});
      if (source.alive) {  // several items lead to it
        for (ZavGeometry* root : next.roots) AppendOnce(source.roots, root);
        source.created &= next.created;
      } else {
        source = next;
      }
    }
  }

  void ReportWithInfo(ZavHoxJournalList& journal, int info) const {
    const ZavHoxJournalItem* before = nullptr;
    while (const ZavHoxJournalItem* next = journal.Next(before)) before = next;
    ZavHoxJournalList::Images images;
    std::vector<std::pair<ZavGeometry*, const Source*>> created;
    for (ZavGeometry* object : _Produced) {
      const Source& source = _Sources.at(object);
      if (!source.alive || source.info != info || !IsChained(source.rank)) continue;
      if (source.created)
        created.emplace_back(object, &source);
      else
        for (ZavGeometry* root : source.roots) images.emplace_back(root, object);
    }
    journal.ReportImages(images);
    for (const auto& [object, source] : created) journal.ReportCreation({object}, ToList(source->roots));
    for (ZavHoxJournalItem* item = journal.Next(before); item; item = journal.Next(item)) item->SetInfo(info);
  }

  std::unordered_map<ZavGeometry*, Source> _Sources;
  std::unordered_map<ZavGeometry*, End> _Ends;
  std::vector<ZavGeometry*> _Produced, _Roots;
  std::unordered_set<int> _Chained;
};

}  // namespace

void ZavHoxJournalList::Tass() {
  if (_Tassed) return;
  const Composer composer(_Items);
  std::list<std::unique_ptr<ZavHoxJournalItem>> composed;
  std::swap(composed, _Items);
  int rank = 0;
  for (auto item = composed.begin(); item != composed.end();) {
    const auto current = item++;
    if (!composer.IsChained(rank++)) _Items.splice(_Items.end(), composed, current);
  }
  composer.Report(*this);
  Touch();
  _Tassed = true;
}

void ZavHoxJournalList::Duplicate(ZavHoxJournalList* target, int) const {
  Duplicate(target, {0, _LastNumber});
}

void ZavHoxJournalList::Duplicate(ZavHoxJournalList* target, const Span& span) const {
  if (!target) return;
  for (const auto& item : _Items) {
    if (item->_Number > span.until) break;  // the target may be this journal
    if (item->_Number > span.after) target->Report(item->_Type, item->_Firsts, item->_Lasts, item->_Info);
  }
}

void ZavHoxJournalList::InsertJournal(std::unique_ptr<ZavHoxJournalList> journal) {
  if (!journal) return;
  for (auto& item : journal->_Items) Append(std::move(item));
}

void ZavHoxJournalList::Dump(ZavHoxOutput& output, int) const {
  const auto print = [&](const ZavListPtrZavGeometry& objects) {
    for (const ZavGeometry* object : objects) output << " " << (object ? object->GetTag() : 0);
  };
  for (const auto& item : _Items) {
    output << item->_Type << ":";
    print(item->_Firsts);
    output << " ->";
    print(item->_Lasts);
    if (item->HasInfo()) output << " [" << item->_Info << "]";
    output << "\n";
  }
}
