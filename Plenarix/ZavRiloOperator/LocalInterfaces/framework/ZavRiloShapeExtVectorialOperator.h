#pragma once
#include "ZavRiloShapeExtTopOperator.h"

class ZavRiloShapeBodySystem;
class ZavTopOperator;

// What live operators with more than one body share: they remember what became of each, and join it all for callers who
// want one body back.
class ZavRiloShapeExtVectorialOperator : public ZavRiloShapeExtTopOperator {
 public:
  ZavRiloShapeExtVectorialOperator(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                   ZavSoftwareConfiguration* configuration);
  ZavRiloShapeExtVectorialOperator(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                   ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);
  ~ZavRiloShapeExtVectorialOperator() override;

  void AddOneVectorialBodyInput(ZavBody* body);
  void AddVectorialBodyInputs(const ZavListPtrZavBody& bodies);
  void GetBodyInputs(ZavListPtrZavBody& bodies) const { bodies = _VectorialInputBodyList; }
  void GetInputBodies(ZavListPtrZavBody& replaced, ZavListPtrZavBody& onlyRead) const override;
  void GetBodyResults(ZavListPtrZavBody& bodies) const { bodies = _VectorialOutputBodyList; }
  ZavHoxJournalList* GetBodyJournal() const { return _VectorialBodyJournal.get(); }
  void AddTemporaryBody(ZavBody* body);  // removed with the operator, unless it becomes an output
  // From an earlier run, which would remove it. False when it became an output there.
  bool TakeTemporaryBody(ZavBody* body, ZavRiloShapeExtVectorialOperator& from);
  void SetUpToPersistentBody(ZavPersistentBody* body) { _UpToPersistentBody = body; }
  ZavPersistentBody* GetUpToPersistentBody() const { return _UpToPersistentBody; }
  ZavBody* GetUpToBody() const;

  // Takes a copy; the bodies that it names as results become the outputs. Null forgets both.
  void SetVectorialBodyJournal(const ZavHoxJournalList* journal);
  void CleanVectorialResults();
  void AddCreateBodyJournalReport(const ZavHoxJournalList* journal);
  // What became of the cells of several bodies, gathered step by step. With bodies, each of them gets its own pieces.
  void FillInWorkCMJournal(const ZavHoxJournalList* journal, const ZavListPtrZavBody& bodies = {});

  // --- Sons on several bodies, which run as one -----------------------------------------------------------------
  // The system that the son's result goes back to; it stays the caller's. The journal is the one of the son's top data.
  void AddDataForRunner(ZavRiloShapeBodySystem* system, std::unique_ptr<ZavRiloShapeOperator> son,
                        std::unique_ptr<ZavHoxJournalList> journal);
  // The operator as one that runners take; null for others.
  static ZavRiloShapeOperator* GetIPJexRunnerOperator(ZavTopOperator* op);
  void GetOperatorListForRunner(ZavListPtr<ZavRiloShapeOperator>& sons) const;
  // Runs the sons and brings their results into the systems. Throws, and leaves the systems as they were, when one of
  // them fails. Nothing to do without sons.
  void RunLiveShapeRunner(bool checkIfTouchedPattern = false);
  void CleanDataForRunner();

  ZavBody* GetResult() override;
  void GetBodiesToHandOut(ZavListPtrZavBody& bodies) override;
  void DumpOutput(ZavHoxOutput& output) override { ZavPersistentExtTopOperator::DumpOutput(output); }
  void DumpLiveOutput(ZavHoxOutput& output);
  void CleanResultForMultiRun() override;
  bool ResultFromPreviousResult() override;

 protected:
  // True of inputs that stay beside the result, such as what it was only made along.
  virtual bool OnlyReads(const ZavBody* input) const { return input == GetUpToBody(); }
  std::unique_ptr<ZavHoxJournalList> TakeWorkCMJournal() { return std::move(_WorkCMJournal); }
  std::unique_ptr<ZavHoxJournalList> TakeCreateBodyJournal() { return std::move(_BodyJournal); }

 private:
  struct RunnerData {
    std::unique_ptr<ZavHoxJournalList> journal;
    std::unique_ptr<ZavRiloShapeOperator> son;
    ZavRiloShapeBodySystem* system;
  };
  void CheckResultsAreLive() const;
  int FindWrongPattern() const;  // why it is wrong; 0 without one
  void CheckLastResults() const;
  void CheckOffsets() const;
  [[noreturn]] void RefuseResult(const char* key, const char* what, const ZavListPtrZavFace& faces) const;
  ZavBody* Merge(const ZavListPtrZavBody& bodies);
  ZavBody* Described(ZavBody* body);

  std::unique_ptr<ZavHoxJournalList> _BodyJournal, _WorkCMJournal;
  std::unique_ptr<ZavHoxJournalList> _VectorialBodyJournal;
  std::vector<RunnerData> _RunnerData;
  ZavListPtrZavBody _VectorialInputBodyList, _VectorialOutputBodyList, _TemporaryBodies;
  ZavPersistentBody* _UpToPersistentBody = nullptr;
};
