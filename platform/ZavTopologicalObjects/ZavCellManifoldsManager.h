#pragma once
#include "HRESULT.h"
#include "ZavDeclarativeManifoldAgent.h"
#include "ZavLiveBody.h"

#include <functional>
#include <vector>

class ZavHoxJournalList;

// Builds the declarative representation of a body from those of the bodies that it came from: manifolds follow their cells, those
// that the edit did not touch are shared, agents add what is new. A body without such origins is recognised from scratch.
//
//   ZavCellManifoldsManager manager(body, {before}, journal);
//   manager.AddAgent(std::make_unique<ZavFilletRecognizer>());
//   manager.CreateImageManifolds(&manifoldJournal);
class ZavCellManifoldsManager {
 public:
  // What a cell of an input became in the output.
  using Follow = std::function<void(ZavCell* cell, ZavListPtrZavCell& images)>;

  // The journal tells what became of the inputs' cells; without one they are matched by identity alone.
  ZavCellManifoldsManager(ZavBody* output, const ZavListPtrZavBody& inputs, const ZavHoxJournalList* journal = nullptr);
  ZavCellManifoldsManager(ZavBody* output, const ZavListPtrZavBody& inputs, Follow follow);
  virtual ~ZavCellManifoldsManager();

  HRESULT AddAgent(std::unique_ptr<ZavDeclarativeManifoldAgent> agent);  // E_FAIL for null

  // The journal receives what became of the inputs' cell manifolds; shared ones are not named. May be null.
  virtual HRESULT CreateImageManifolds(ZavHoxJournalList* manifoldJournal = nullptr);

  ZavBody* GetOutputBody() const { return _Output; }
  ZavLiveBody* GetOutputLiveBody() const { return _Live; }
  int GetNbOfInputBodies() const { return _Inputs.Size(); }
  ZavBody* GetInputBody(int i) const { return _Inputs[i]; }  // from 1
  // Cell manifolds that the edit made or changed; agents need to look at nothing else.
  const ZavListPtrZavCellManifold& GetNewCellManifolds() const { return _New; }
  // Features whose faces no longer fit what they are declared to be, in the output. They lost their meaning there.
  void GetNotUpToDateDeclarativeManifolds(ZavListPtrZavDeclarativeManifold& before) const { before = _NotUpToDate; }

 private:
  void CarryCellManifolds(const ZavLiveBody& input);
  void AddMissingCellManifolds();
  void CarryDeclarativeManifolds(const ZavLiveBody& input);
  bool StillFits(const ZavDeclarativeManifold& manifold, const std::vector<ZavListPtrZavCellManifold>& images) const;

  ZavBody* _Output;
  ZavListPtrZavBody _Inputs;
  Follow _Follow;
  ZavLiveBody* _Live = nullptr;
  std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>> _Agents;
  std::unordered_map<const ZavCellManifold*, ZavListPtrZavCellManifold> _Images;  // only where they differ
  ZavListPtrZavCellManifold _New;
  ZavListPtrZavDeclarativeManifold _NotUpToDate;
};
