#pragma once
#include <string>
#include <vector>

#include "ZavHoxReplay.h"
#include "ZavListPtrTypes.h"
#include "ZavPersistentOperator.h"
#include "ZavRiloShapeInterruptLevel.h"

class ZavError;
class ZavMathTransformation;
class ZavRiloShapeExtTopOperator;
class ZavRiloShapeRunOptions;
class ZavWumBaseServices;

// Front of every live operator: what a caller creates, configures, runs, reads and deletes. Options and services that
// are set here stay the caller's and must outlive the runs. The same operator may be run again with other values.
//
//   const ZavTopData data;
//   auto op = ZavCreateRiloShapeTransformFaceOpe(&factory, &data, body, faces, outwards);
//   op->EnableInterrupt([&](int, int percent) { return ahead = percent, userWantsToStop; });  // a stop button
//   if (op->Run() == 0) result = op->GetResult();
//   data.GetJournal()->FindLasts(face, images);
//
// Who lets a user drag runs one operator with one value after the other. Each run, previews included, leaves a body in
// the factory, which is the caller's to remove:
//
//   op->SetMathTransformation(step);
//   if (op->Run() == 0) factory.Remove(std::exchange(result, op->GetResult()));
//
// An edit has a fixed amount of work to find its result, counted and not measured, so that it gives the same solid on
// every machine. "The edit takes too long." says that this is spent. No setting allows more: edit fewer faces at once.
class ZavRiloShapeOperator : public ZavPersistentOperator {
 public:
  using ZavPersistentOperator::ZavPersistentOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }

  // --- Which operator it is: one of these answers itself --------------------------------------------------------
  virtual class ZavRiloShapeSingleTransformFaceOpe* CastToSingleTransformFaceOpe() { return nullptr; }
  virtual class ZavRiloShapeSingleDraftFaceOpe* CastToSingleDraftFaceOpe() { return nullptr; }
  virtual class ZavRiloShapeSingleEraseFaceOpe* CastToSingleEraseFaceOpe() { return nullptr; }
  virtual class ZavRiloShapeSingleThicknessFaceOpe* CastToSingleThicknessFaceOpe() { return nullptr; }
  virtual class ZavRiloShapeSingleSplitOpe* CastToSingleSplitOpe() { return nullptr; }
  virtual class ZavManifoldEditor* CastToManifoldEditor() { return nullptr; }
  virtual class ZavSingleManifoldEditor* CastToSingleManifoldEditor() { return nullptr; }
  virtual class ZavRiloShapeSingleDeformEdgeOpe* CastToSingleDeformEdgeOpe() { return nullptr; }
  virtual class ZavRiloShapeSingleDeformFaceOpe* CastToSingleDeformFaceOpe() { return nullptr; }
  virtual class ZavRiloShapeSingleDeformNurbsOpe* CastToSingleDeformNurbsOpe() { return nullptr; }
  virtual class ZavRiloShapeSingleFilletOpe* CastToSingleFilletOpe() { return nullptr; }
  virtual class ZavRiloShapeFilletOpe* CastToFilletOpe() { return nullptr; }
  virtual class ZavRiloShapeSingleChamferOpe* CastToSingleChamferOpe() { return nullptr; }
  virtual class ZavRiloShapeChamferOpe* CastToChamferOpe() { return nullptr; }
  virtual class ZavRiloShapeSingleCompatibleOpe* CastToSingleCompatibleOpe() { return nullptr; }
  virtual class ZavRiloShapeSingleBooleanOpe* CastToSingleBooleanOpe() { return nullptr; }
  virtual class ZavRiloShapeSingleCircularShapeOpe* CastToSingleCircularShapeOpe() { return nullptr; }
  virtual class ZavRiloShapeAdvancedStampOpe* CastToLiveShapeAdvancedStampOpe() { return nullptr; }

  // --- Options of an interactive edit ---------------------------------------------------------------------------
  void SetRunOptions(ZavRiloShapeRunOptions* options);  // default: none
  void SetDirectEditingMode();                          // default: off, unless the behaviour asks for it
  // Of use for edits of several bodies alone: what they take in stays in its system, and the final run starts from it
  // again. Default: off.
  void SetPreviewMode(bool preview);
  // Bodies that are open beside the edited one: those with its like beyond a plane of symmetry are edited, too.
  void SetBodiesInSession(const ZavListPtrZavBody& bodies);  // default: none
  void SetWumBaseServices(ZavWumBaseServices* services);     // planes of symmetry; default: none
  bool GetAllowPreviousBodyResult() const;

  // A refusal has one form, whatever caused it: Run answers another number than 0, there is no result, the input is as
  // it was, and GetLastError, GetLastErrorText and GetLastErrorCells tell why. So do they after a stop, which is an
  // error that IsInterruption. GetLastWarning and its like tell what a successful run could not keep. Run throws only
  // out of a larger edit, which then refuses as a whole.
  int RunOperator() override;

  // --- After a run ----------------------------------------------------------------------------------------------
  ZavHoxJournalList* GetCMJournal() const;  // from the inputs to the result; the operator's, null without result
  void GetInputBodies(ZavListPtrZavBody& toCopy, ZavListPtrZavBody& notToCopy) const {
    ReadInputBodies(toCopy, notToCopy);
  }
  int GetInterruptLevel() const;  // a ZavRiloShapeInterruptLevel; 0: complete
  void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas) const;
  void GetListOfMovingCellAreaOnInput(ZavListPtrListPOfZavCell& areas) const;  // appends lists, which are the caller's
  ZavPersistentBody* ComputeAndRunBrotherOperator(const ZavListPtrZavCell& cells);

  virtual HRESULT AppendTransfo(const ZavListPtrZavCell& cells,
                                const ZavMathTransformation& transformation);  // E_NOTIMPL

  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;

  // The implementation holds what was asked for. Each run makes a worker from that, which answers questions on the run.
  ZavRiloShapeExtTopOperator* GetLiveImplementation() const;  // null without implementation
  ZavRiloShapeExtTopOperator* GetLastLiveRun() const;
  ZavPersistentExtTopOperator* GetLastRun() const override;

 protected:
  // The second number that recording functions answer; null operators are never recorded.
  virtual short GetRecordingKind() const { return 2; }
  // False for operators that run themselves.
  virtual bool HasWorkers() const { return false; }

 private:
  int RunWorker();
  bool MakeWorker();

  std::unique_ptr<ZavHoxReplay> _Worker;  // of the last run
};

// Front of the operators that work on several bodies at once.
class ZavRiloShapeVectorialOperator : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  static ZavHoxVirtualMetaClass& ZavRiloShapeVectorialOperator_MetaClass() { return StaticMetaClass(); }
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }

  void GetBodyInputs(ZavListPtrZavBody& bodies) const;
  void GetBodyResults(ZavListPtrZavBody& bodies) const;
  ZavHoxJournalList* GetBodyJournal() const;  // which body came from which; the operator's
};
