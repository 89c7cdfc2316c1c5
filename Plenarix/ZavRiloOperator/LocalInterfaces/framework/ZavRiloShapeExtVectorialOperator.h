#pragma once
#include "ZavRiloShapeExtTopOperator.h"

// Implementation base of the live operators that work on several bodies. Keeps lists of inputs and outputs with a
// journal that says which came from which, and merges the outputs when the caller asks for a single result.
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
  void GetBodyResults(ZavListPtrZavBody& bodies) const { bodies = _VectorialOutputBodyList; }
  ZavHoxJournalList* GetBodyJournal() const { return _VectorialBodyJournal.get(); }
  void AddTemporaryBody(ZavBody* body);  // removed with the operator, unless it becomes an output
  void SetUpToPersistentBody(ZavPersistentBody* body) { _UpToPersistentBody = body; }
  ZavPersistentBody* GetUpToPersistentBody() const { return _UpToPersistentBody; }
  ZavBody* GetUpToBody() const;

  // Takes a copy; the bodies that it names as results become the outputs. Null forgets both.
  void SetVectorialBodyJournal(const ZavHoxJournalList* journal);
  void CleanVectorialResults();
  void AddCreateBodyJournalReport(const ZavHoxJournalList* journal);

  ZavBody* GetResult() override;
  void GetBodiesToHandOut(ZavListPtrZavBody& bodies) override;
  void DumpOutput(ZavHoxOutput& output) override { ZavPersistentExtTopOperator::DumpOutput(output); }
  void DumpLiveOutput(ZavHoxOutput& output);
  void CleanResultForMultiRun() override;
  void SetVectorialPreviousOutputBodyResult(const ZavListPtrZavBody& bodies);  // copies that it owns
  void CleanPreviousResult() override;
  void StoreLastResultAsPreviousResult() override;
  void SetResultBodyFromPreviousResultBody() override;

 private:
  void CheckResultsAreLive() const;
  void CheckLastResults() const;
  ZavBody* Merge(const ZavListPtrZavBody& bodies) const;

  std::unique_ptr<ZavHoxJournalList> _BodyJournal, _VectorialBodyJournal, _PreviousVectorialBodyJournal;
  ZavListPtrZavBody _VectorialInputBodyList, _VectorialOutputBodyList, _VectorialPreviousOutputBodyList,
      _TemporaryBodies;
  ZavPersistentBody* _UpToPersistentBody = nullptr;
};
