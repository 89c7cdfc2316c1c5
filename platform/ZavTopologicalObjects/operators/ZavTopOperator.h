#pragma once
#include <memory>
#include <vector>

#include "HRESULT.h"
#include "SharedPtr.h"
#include "ZavDRepBehavior.h"
#include "ZavExtTopOperator.h"
#include "ZavHoxCellTracker.h"
#include "ZavHoxOperator.h"
#include "ZavTopOpInError.h"

class ZavDeclarativeManifoldAgent;
class ZavExtHoxReplay;
class ZavHoxVirtualMetaClass;
class ZavPersistentExtTopOperator;

// The front of every operator: what callers create, configure, run, read and delete. The implementation that it owns
// does the work; the front holds what programs note on it.
//
//   const ZavTopData data;
//   auto op = ZavCreateRiloShapeTransformFaceOpe(&factory, &data, body, {face}, outwards);
//   if (op->Run() == 0) result = op->GetResult();  // in the caller's factory; the input is untouched
//
// The journal of the data gets what a run did. The next run of the same operator takes that out again; a run that fails
// leaves nothing there.
class ZavTopOperator : public ZavHoxOperator {
 public:
  // Everything stays the caller's but the implementation.
  ZavTopOperator(ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<ZavExtTopOperator> implementation);
  ~ZavTopOperator() override;
  static ZavHoxVirtualMetaClass& StaticMetaClass();

  int Run();  // records when asked, then RunOperator. 0 on success; platform errors pass through
  virtual int RunOperator();

  virtual ZavBody* GetResult();
  ZavBody* GetLiveResult() { return GetResult(); }
  ZavHoxJournalList* GetJournal() const { return _TopData.GetJournal(); }
  const ZavTopData& GetTopData() const { return _TopData; }
  ZavGeoFactory* GetFactory() const { return _Factory; }
  ZavSoftwareConfiguration* GetSoftwareConfiguration() const { return _TopData.GetSoftwareConfiguration(); }

  virtual void SetDRepBehavior(ZavDRepBehavior* behavior);
  ZavDRepBehavior* GetDRepBehavior() const;
  void SetWarningMode(int mode);
  int GetWarningMode() const;

  // The implementation, or null: a front without one reports the null condition and answers neutral values.
  virtual ZavExtTopOperator* RequireExtensible() const { return _Implementation.get(); }

  const ZavString* GetKindIdentifier() const override;

  // --- What a program asks of any operator ----------------------------------------------------------------------
  // Asked some times a second during a run, with the number of the last checkpoint and how far the run is, in percent.
  // True stops it, with an error that IsInterruption. Null for none. Live edits, defeature, partition and searches for
  // features can be stopped.
  //
  //   op->EnableInterrupt([&](int, int percent) { return ahead = percent, userWantsToStop; });
  using InterruptCheck = ZavExtTopOperator::InterruptCheck;
  virtual void EnableInterrupt(InterruptCheck check);
  // Platform errors no longer leave Run: it answers 1 and keeps them as diagnoses, and so why a run was refused that
  // answers another number than 0 by itself. Default: off.
  virtual void SetFailsafeMode(bool failsafe) { _FailsafeMode = failsafe; }
  virtual bool GetFailsafeMode() const { return _FailsafeMode; }
  virtual void GetFailsafeDiagnosis(ZavListPtr<ZavHoxDiagnosis>& diagnoses) const;  // stay the operator's

  virtual ZavTopOperator* IsTopological() { return this; }
  // The implementation that is there; with `require` also one that has to be supplied first.
  ZavExtTopOperator* GetExtensible(bool require) const;
  void GetTopData(ZavTopData& data) const { data = _TopData; }
  void DefineFactory(ZavGeoFactory* factory) { _Factory = factory; }  // for who reads it here: runs stay in theirs
  virtual void SetSoftwareConfiguration(ZavSoftwareConfiguration* configuration);  // of the runs that follow
  // Whether a program may change the result. Kept for the program alone: nobody changes a body. Default: 1, frozen.
  void SetFreezeMode(int mode) { _FreezeMode = mode; }
  int GetFreezeMode() const { return _FreezeMode; }

  // What the operator declares as its inputs; type 0 for all, see AddInputObject. `defined` tells whether it did.
  virtual void GetInputObjectsForJournal(bool& defined, ZavListPtrZavGeometry& objects, int checkJournalType) const;
  virtual void ReadInputBodies(ZavListPtrZavBody& toCopy, ZavListPtrZavBody& notToCopy) const;

  ZavBody* GetResult(ZavHoxJournalList* journal);  // which receives a copy of the operator's items
  ZavBody* GetLiveResult(ZavHoxJournalList* journal) { return GetResult(journal); }
  virtual bool GivesBodyAsResult() const { return true; }  // false for those that only find something out
  virtual bool GivesValidJournalAsResult(ZavHoxJournalList** journal) const;
  // Whether there is a result that its journal leads to. If not, `reason` is what the last run failed with, or null.
  virtual bool HasConsistentResult(const ZavError*& reason) const;
  int BasicCheckJournal(ZavHoxOutput* output) const;  // cells that the journal leads to and the result lacks

  // The warnings of the last run, with their diagnoses; null when there are none.
  virtual std::unique_ptr<ZavTopOpInError> GetWarning() const;
  void AppendWarning(ZavHoxDiagnosis* warning);
  void RemoveAllWarning();

  // Gives a body the meaning that its faces had in others; journals of cells and, to be filled, of cell manifolds.
  // Agents recognise what is new there.
  void CreateManifolds(const ZavListPtrZavBody& origins, ZavBody* body, const ZavHoxJournalList* cells,
                       ZavHoxJournalList* manifolds);
  HRESULT AppendDeclarativeManifoldAgent(std::unique_ptr<ZavDeclarativeManifoldAgent> agent);  // E_FAIL for null

  void EnableCellTracker(bool enable) { _TracksCells = enable; }  // default: off
  bool IsCellTrackerEnable() const { return _TracksCells; }
  virtual std::unique_ptr<ZavHoxCellTracker> CreateCellTracker();  // of the last result; null while off

  // --- Records and dumps ----------------------------------------------------------------------------------------
  // Null when runs of this operator are never recorded.
  virtual ZavExtHoxReplay* IsRecordable(short& first, short& second);
  virtual void RequireDefinitionOfInputAndOutputObjects();
  virtual void WriteInput(ZavMathStream& stream);
  // Takes over what a further record of the stream says, after the first one made the operator. False when it cannot be
  // read; most operators write no such records.
  virtual bool CreateOrUpdate(ZavMathStream& stream) { return false; }
  virtual void Dump(ZavHoxOutput& output);
  virtual void DumpOutput(ZavHoxOutput& output);
  virtual int CheckInput(ZavHoxOutput& output);  // 0: nothing to complain of
  virtual int CheckOutput(ZavHoxOutput& output);
  // Whether the result matches the recorded one.
  virtual bool ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output);
  void SetHoxXJWScaleManager(ZavHoxXJWScaleManager* manager);

  // Start of every replay loader: reads the recorded bodies and objects into a new factory, which the
  // stream's replay object keeps. False without one; a damaged record throws.
  struct Recorded {
    ZavGeoFactory* factory = nullptr;
    ZavTopData data{nullptr};
    ZavListPtrZavGeometry inputs;
    ZavBody* GetBody(int i = 1) const;  // i-th body among the inputs; null when there is none
  };
  static bool LoadInOutput(ZavMathStream& stream, Recorded& recorded, double scale = 1);
  void DefineInputAndOutputObjects(const ZavListPtrZavGeometry& inputs);

 private:
  int RunOperatorOrNoteErrors();

  ZavGeoFactory* _Factory;
  ZavTopData _TopData;
  std::unique_ptr<ZavExtTopOperator> _Implementation;
  ZavHoxJournalList::Span _Reports;  // of the last run
  bool _FailsafeMode = false, _TracksCells = false;
  int _FreezeMode = 1;
  std::vector<SharedPtr<ZavHoxDiagnosis>> _FailsafeDiagnoses;
  std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>> _Agents;
};
