#pragma once
#include "ZavExtTopOperator.h"
#include "ZavPersistentCell.h"

class ZavCX_AuthorizedAnomaliesForHoxOperator;
class ZavfynPersistentContext;
class ZavLiveBody;
class ZavPersistentCellInfra;
class ZavRiloShapeExtTopOperator;

using ZavDRepExtTopOperator = ZavExtTopOperator;

// Implementation base of operators that work in a persistent-cell infrastructure: their own, or the one of the edit
// that they are a part of. Derived classes do their work in RunPersistentOperator; the hooks around it prepare a run,
// take over the result of an earlier one and tidy up. A run that the caller stopped gives the best result that its
// context holds, or fails.
class ZavPersistentExtTopOperator : public ZavExtTopOperator {
 public:
  // On plain bodies: makes and owns an infrastructure when none is given. Inside one: a son of the edit.
  ZavPersistentExtTopOperator(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                              ZavSoftwareConfiguration* configuration,
                              std::unique_ptr<ZavPersistentCellInfra> ownInfra = nullptr);
  ZavPersistentExtTopOperator(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                              ZavSoftwareConfiguration* configuration, ZavPersistentCellInfra* infra);
  ~ZavPersistentExtTopOperator() override;

  int RunOperator() override;
  void SetSoftwareConfiguration(ZavSoftwareConfiguration* configuration) override;

  // --- Hooks, in the order of a run -----------------------------------------------------------------------------
  // Whether a run would give the last result again; then that one stays, with all that was told of it. Not asked within
  // a larger edit.
  virtual bool ResultFromPreviousResult() { return false; }
  virtual void CheckGivenValues() {}  // not within a larger edit; refuses by throwing
  virtual void JustBeforeRunPersistentOperator() {}
  virtual int RunPersistentOperator() = 0;
  virtual int JustAfterRunSpecialInterruptCheck() { return 0; }
  virtual void JustAfterRunPersistentOperator() {}
  virtual void CleanResultForMultiRun();
  virtual void CleanMemoryAfterRunPersistentOperator() {}
  virtual void ModifyValueForIncrementalMultiRun() {}
  virtual void GetParametersForDynFilteringOfAnomalies(ZavCX_AuthorizedAnomaliesForHoxOperator*) {}
  virtual ZavRiloShapeExtTopOperator* CastToZavRiloShapeExtTopOperator() { return nullptr; }

  // --- Inputs ---------------------------------------------------------------------------------------------------
  ZavPersistentCellInfra* GetPersistentCellInfra() const { return _Infra; }  // never null
  bool OwnsInfra() const { return _OwnInfra != nullptr; }
  ZavBody* GetInputBody(int i = 1) const;  // null when there is none
  ZavBody* GetInputBodyWithCheck() const;  // throws when there is none
  void GetRefInputBodies(ZavListPtrZavBody& bodies) const;
  // As the caller gave them: those that the result takes the place of, and those that are only read and stay.
  virtual void GetInputBodies(ZavListPtrZavBody& replaced, ZavListPtrZavBody& onlyRead) const;
  ZavPersistentBody* GetInputPersistentBody(int i = 1) const;
  const ZavListPtrZavPersistentBody& GetInputPersistentBodies() const { return _Inputs; }
  virtual void GetLocalInputPersistentBodyList(ZavListPtrZavPersistentBody& bodies) const { bodies = _Inputs; }
  // Null when the body is an input already.
  ZavPersistentBody* AppendInputBody(ZavBody* body, int flag = 1);
  void AppendInputPersistentBody(ZavPersistentBody* body);
  void ReplaceInputPersistentBodyOrder(int position, ZavPersistentBody* body);  // position from 1
  void ReplaceInputPersistentBody(int position, ZavPersistentBody* body);       // it takes the place of the one there
  ZavLiveBody* GetLiveBodyHox(const ZavBody* body = nullptr) const;             // of the first input by default

  // Of an edit that was asked to work on cells that no edited body has.
  [[noreturn]] void RefuseForeignCells(const ZavListPtrZavCell& cells) const;

  // --- Result ---------------------------------------------------------------------------------------------------
  ZavPersistentBody* GetResultPersistentBody() const { return _ResultBody; }
  void SetPersistentResultBody(ZavPersistentBody* body) { _ResultBody = body; }
  ZavBody* GetResult() override;
  // Without `copy` the operator takes the journal over; null empties it.
  void SetJournalForLastResult(ZavHoxJournalList* journal, bool copy);
  ZavHoxJournalList* GetJournalForLastResult() const { return _LastJournal.get(); }
  void InsertJournalForLastResult(ZavHoxJournalList* journal, bool copy);
  bool SetPersistentBodyResultAndLastJournalResult(ZavPersistentBody* body, ZavHoxJournalList* journal,
                                                   bool copy = false);

  // --- Runs -----------------------------------------------------------------------------------------------------
  virtual bool AllowMultiRun() const { return true; }
  int GetNumberOfRun() const { return _NumberOfRun; }  // the current one included
  // Bodies that must survive until the next run; overrides add theirs to the base's.
  virtual void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const;
  virtual bool IsBodyToBeKeptForNextRuns(const ZavPersistentBody* body) const;
  virtual bool ThisRunIsLocal() const { return false; }
  // Bodies that the caller gets from this run. All others that it made die with the operator at the latest.
  virtual void GetBodiesToHandOut(ZavListPtrZavBody& bodies);
  int GetNumOperatorId() const { return _NumOperatorId; }  // key of its followers in the infrastructure
  void SetNumOperatorId(int number) { _NumOperatorId = number; }

  // True for an operator that runs in an infrastructure that it did not make.
  bool IsSonRun() const { return _IsSonRun; }
  bool GetInterruptionRequested(bool = false) const;

  // --- Context --------------------------------------------------------------------------------------------------
  ZavfynPersistentContext* GetPersistentContext() const { return _Context.get(); }
  void ReplacePersistentContext(std::unique_ptr<ZavfynPersistentContext> context);
  void TransfertInterruptionToOtherContext(ZavfynPersistentContext* other) const;

 private:
  int TakeOverBestResult();
  void DropIntermediateBodies();

  std::unique_ptr<ZavPersistentCellInfra> _OwnInfra;
  ZavPersistentCellInfra* _Infra;
  ZavListPtrZavPersistentBody _Inputs;
  ZavListPtrZavBody _HandedOut;
  ZavPersistentBody* _ResultBody = nullptr;
  std::unique_ptr<ZavHoxJournalList> _LastJournal;
  std::unique_ptr<ZavfynPersistentContext> _Context;
  int _NumberOfRun = 0;
  int _NumOperatorId;
  bool _IsSonRun;
};
