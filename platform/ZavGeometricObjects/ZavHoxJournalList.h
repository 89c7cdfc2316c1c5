#pragma once
#include <cstdint>
#include <list>
#include <memory>
#include <utility>
#include <vector>

#include "ZavGeometry.h"
#include "ZavListPtr.h"

class ZavHoxOutput;
class ZavSoftwareConfiguration;

using ZavListPtrZavGeometry = ZavListPtr<ZavGeometry>;

// What happened to objects. Creation may name what the new objects came from; a modification also says "the same, under
// another object"; an absorption often has nothing after it.
enum ZavJournalType : int {
  ZavJournal_Creation = 21,
  ZavJournal_Modification = 23,
  ZavJournal_Subdivision = 24,
  ZavJournal_Merge = 25,
  ZavJournal_Absorption = 26,
  ZavJournal_Deletion = 27,
};

class ZavHoxJournalItem {
 public:
  static constexpr int NoInfo = INT32_MIN;

  ZavHoxJournalItem(int type, const ZavListPtrZavGeometry& firsts, const ZavListPtrZavGeometry& lasts,
                    int info = NoInfo)
      : _Type(type), _Info(info), _Firsts(firsts), _Lasts(lasts) {}

  int GetType() const { return _Type; }
  const ZavListPtrZavGeometry& GetFirstObjs() const { return _Firsts; }
  const ZavListPtrZavGeometry& GetLastObjs() const { return _Lasts; }
  // A number that the reporter attached: instance of a pattern, rank of a piece.
  bool HasInfo() const { return _Info != NoInfo; }
  int GetInfo() const { return _Info; }

  void SetInfo(int info) { _Info = info; }
  void ForgetObjects() { _Firsts.RemoveAll(); }

 private:
  friend class ZavHoxJournalList;
  int _Type, _Info;
  std::int64_t _Number = 0;
  ZavListPtrZavGeometry _Firsts, _Lasts;
  std::list<std::unique_ptr<ZavHoxJournalItem>>::iterator _Place;
};

// The topological journal of an operation, or of several in a row: which objects of the inputs became which objects of
// the result. Cells, cell manifolds or bodies, never mixed. An object that no item names is still the same object.
//
//   ZavHoxJournalList journal(configuration);
//   journal.Report(ZavJournal_Modification, {face}, {otherFace});
//   journal.Tass();  // "a to b" and "b to c" become "a to c"
//   journal.FindLasts(face, images);
//
// Edits in a row may share one: it leads from the cells of the first body to those of the last. An operator that runs
// again takes out what it reported before, and only that. Who goes back to an earlier body begins anew with RemoveAll.
class ZavHoxJournalList {
 public:
  explicit ZavHoxJournalList(ZavSoftwareConfiguration* configuration = nullptr, ZavHoxJournalList* parent = nullptr);
  ~ZavHoxJournalList();
  ZavHoxJournalList(const ZavHoxJournalList&) = delete;
  ZavHoxJournalList& operator=(const ZavHoxJournalList&) = delete;

  ZavHoxJournalItem* Report(int type, const ZavListPtrZavGeometry& firsts, const ZavListPtrZavGeometry& lasts,
                            int info = ZavHoxJournalItem::NoInfo);
  void ReportCreation(const ZavListPtrZavGeometry& lasts, const ZavListPtrZavGeometry& firsts = {});
  void ReportModification(ZavGeometry* from, ZavGeometry* to);
  void ReportDeletion(ZavGeometry* object);
  void ReportKeeping(const ZavListPtrZavGeometry& objects);
  // One pair for each object and what stands in its place now, null when nothing does. Gives the fewest items that say
  // it, of the types that follow from the numbers: modification, subdivision, merge or deletion.
  using Images = std::vector<std::pair<ZavGeometry*, ZavGeometry*>>;
  void ReportImages(const Images& images);
  void RemoveReport(ZavHoxJournalItem* item);
  void ChangeType(ZavHoxJournalItem* item, int type);
  void RemoveAll();

  // What was reported between two moments: by a run, and by all that ran within it.
  struct Span {
    std::int64_t after = 0, until = 0;
  };
  std::int64_t GetLastNumber() const { return _LastNumber; }  // the moment now
  void RemoveReports(const Span& span);

  // Null gives the first item, null comes after the last.
  ZavHoxJournalItem* Next(const ZavHoxJournalItem* item) const;
  int GetNbItems() const;
  bool IsEmpty() const { return GetNbItems() == 0; }
  void SearchReportsAbout(const ZavGeometry* object, ZavListPtr<ZavHoxJournalItem>& items) const;

  // What an object came from, and what it became, appended to the list: nothing when the journal does not name it or it
  // is gone. Chains are followed to their end; `type` restricts the answer to items of one type.
  void FindFirsts(ZavGeometry* object, ZavListPtrZavGeometry& firsts) const;
  void FindLasts(ZavGeometry* object, ZavListPtrZavGeometry& lasts, int type = 0) const;
  void FindAllLastGeometry(ZavListPtrZavGeometry& lasts) const;
  void FindAllLastGeometry(ZavListPtrZavGeometry& lasts, const Span& span) const;  // that these reports gave

  // Composes the chained reports into one step from the first inputs to the last outputs; intermediate objects vanish.
  // An item counts as later than those before it. Operators no longer take out what was composed.
  void Tass();
  bool IsTassed() const { return _Tassed; }

  // Appends a copy of every item to the target.
  void Duplicate(ZavHoxJournalList* target, int = 1) const;
  void Duplicate(ZavHoxJournalList* target, const Span& span) const;  // of these reports
  // Appends the items of a journal that was handed over; it is gone afterwards.
  void InsertJournal(std::unique_ptr<ZavHoxJournalList> journal);
  void InsertJournal(ZavHoxJournalList* journal) { InsertJournal(std::unique_ptr<ZavHoxJournalList>(journal)); }

  ZavSoftwareConfiguration* GetConfiguration() const { return _Configuration; }
  void SetConfiguration(ZavSoftwareConfiguration* configuration) { _Configuration = configuration; }
  void Dump(ZavHoxOutput& output, int = 0) const;

 private:
  struct Index;  // object to items, built on first search
  const Index& GetIndex() const;
  void Touch();
  ZavHoxJournalItem* Append(std::unique_ptr<ZavHoxJournalItem> item);

  ZavSoftwareConfiguration* _Configuration;
  std::list<std::unique_ptr<ZavHoxJournalItem>> _Items;
  mutable std::unique_ptr<Index> _Index;
  std::int64_t _LastNumber = 0;
  bool _Tassed = false;
};
