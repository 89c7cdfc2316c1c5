#pragma once
#include <algorithm>
#include <unordered_set>
#include <vector>

#include "ZavCarried.h"

// What an edit of whole bodies is asked for: one plain value for each group of cells. The caller's stay as he gave
// them; every run begins with them and adds where else they hold. Each cell has one input: the last one that the caller
// gave for it, or else the first that was carried there.
class ZavCarriedList {
 public:
  using Cells = ZavListPtrZavCell;
  virtual ~ZavCarriedList() = default;

  virtual bool IsGiven() const = 0;  // whether the caller asks for something
  // Begins a run. `complete` adds what users take for one with some cells.
  virtual void Start(const ZavCarried::Choice& complete) = 0;
  // Those of the run, from 1.
  virtual int Size() const = 0;
  virtual Cells GetCells(int i) const = 0;
  // Adds what an input is elsewhere. The cells there; none where it does not hold, or where all have an input already.
  virtual Cells Carry(int i, const ZavRiloShapeHyperNavigator& there, ZavPersistentCellInfra& infra) = 0;
  // The first input of the caller, on cells of a further body that have none.
  virtual void RepeatFirst(const Cells& selected) = 0;

 protected:
  // Leaves out what has an input, and notes that the others have one now.
  Cells Take(const Cells& cells) {
    Cells taken;
    for (ZavCell* cell : cells)
      if (_Taken.insert(cell).second) taken.Append(cell);
    return taken;
  }
  Cells GetFree(const Cells& cells) const {
    Cells free;
    for (ZavCell* cell : cells)
      if (!_Taken.contains(cell)) free.Append(cell);
    return free;
  }
  std::unordered_set<const ZavCell*> _Taken;
};

// An input is a value that names its fields: `void Carry(ZavCarried& way)`.
template <class Input>
class ZavCarriedInputs final : public ZavCarriedList {
 public:
  static Cells CellsOf(Input input) {
    ZavCarried look([](const Cells& cells) { return cells; });
    input.Carry(look);
    return look.GetSource();
  }

  // --- The caller's ---------------------------------------------------------------------------------------------
  void Give(const Input& input) {
    const Cells cells = CellsOf(input);
    auto known = std::ranges::find_if(_Given, [&](const Given& each) { return each.cells.IsSameSet(cells); });
    if (known == _Given.end()) known = _Given.insert(known, Given{input, cells});
    known->input = input, known->turn = ++_Turns;
  }
  // What these cells were given, as they get something else now that is not kept here.
  void Forget(const Cells& cells) {
    ZavCarried rest([&](const Cells& own) { return own.Difference(cells); });
    for (Given& each : _Given) each.input.Carry(rest), each.cells.Remove(cells);
    std::erase_if(_Given, [](const Given& each) { return each.cells.IsEmpty(); });
  }
  // What the edit was made with, whatever cells it has now. It comes first.
  void GiveAtCreation(const Input& input) {
    if (!_HasCreation) _Given.insert(_Given.begin(), Given{});
    _HasCreation = true;
    _Given[0] = {input, CellsOf(input), ++_Turns};
  }
  // The same where cells that have got an input of their own keep it.
  void GiveFirst(const Input& input) {
    GiveAtCreation(input);
    _Given[0].turn = 0;
  }
  Input* GetCreation() { return _HasCreation ? &_Given[0].input : nullptr; }
  bool IsGiven() const override { return !_Given.empty(); }
  template <class Change>
  void ChangeGiven(Change change) {  // all of them
    for (Given& each : _Given) change(each.input);
  }
  // As they count, to be recorded or asked: cells that have got another input since are left out.
  std::vector<Input> GetGiven(bool withCreation = true) const {
    ZavCarriedInputs copy;
    copy._Given = _Given;
    if (_HasCreation && !withCreation) copy._Given.erase(copy._Given.begin());
    copy.Start([](const Cells& cells) { return cells; });
    return copy._Inputs;
  }

  // --- Of the run -----------------------------------------------------------------------------------------------
  const Input& operator[](int i) const { return _Inputs.at(size_t(i) - 1); }
  Cells Add(Input input) {  // one that was worked out
    return AddBy(input, ZavCarried([&](const Cells& cells) { return GetFree(cells); }));
  }

  bool Extend(int i, const Cells& cells) {  // the input holds for these, too; false when none is new
    const size_t before = _Taken.size();
    ZavCarried more([&](const Cells& own) {
      Cells all = own;
      all.Append(Take(cells));
      return all;
    });
    _Inputs.at(size_t(i) - 1).Carry(more);
    return _Taken.size() > before;
  }

  void Start(const ZavCarried::Choice& complete) override {
    _Taken.clear(), _Inputs.clear();
    std::vector<size_t> newestFirst(_Given.size());
    for (size_t i = 0; i < _Given.size(); ++i) newestFirst[i] = i;
    std::ranges::sort(newestFirst, [&](size_t a, size_t b) { return _Given[a].turn > _Given[b].turn; });
    std::vector<Input> settled;
    std::vector<bool> counts(_Given.size());
    for (const Given& each : _Given) settled.push_back(each.input);
    for (const size_t i : newestFirst) {
      ZavCarried rest([&](const Cells& cells) { return Take(complete(cells)); });
      settled[i].Carry(rest);
      counts[i] = rest.Holds() || _Given[i].cells.IsEmpty();
    }
    for (size_t i = 0; i < settled.size(); ++i)
      if (counts[i]) _Inputs.push_back(std::move(settled[i]));
  }
  int Size() const override { return static_cast<int>(_Inputs.size()); }
  Cells GetCells(int i) const override { return CellsOf((*this)[i]); }
  Cells Carry(int i, const ZavRiloShapeHyperNavigator& there, ZavPersistentCellInfra& infra) override {
    return AddBy((*this)[i], ZavCarried(there, infra, [&](const Cells& cells) { return GetFree(cells); }));
  }
  void RepeatFirst(const Cells& selected) override {
    if (!_Given.empty()) AddBy(_Given[0].input, ZavCarried([&](const Cells&) { return GetFree(selected); }));
  }

 private:
  struct Given {
    Input input;
    Cells cells;
    int turn = 0;  // the last one wins
  };
  Cells AddBy(Input input, ZavCarried way) {
    input.Carry(way);
    if (!way.Holds()) return {};
    Take(way.GetEdited());
    _Inputs.push_back(std::move(input));
    return way.GetEdited();
  }

  std::vector<Given> _Given;
  std::vector<Input> _Inputs;
  int _Turns = 0;
  bool _HasCreation = false;
};
