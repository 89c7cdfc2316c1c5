#pragma once
#include <memory>
#include <string>
#include <vector>

#include "ZavGivenValues.h"
#include "ZavListPtrTypes.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavRiloShapeInterruptLevel.h"
#include "ZavfynLiveOperator.h"

class ZavDeclarativeContext;
class ZavfynLiveContext;
class ZavGlobalDRepModification;
class ZavMathPlane;
class ZavOneDRepModification;
class ZavRiloInfra;
class ZavRiloShapeOperator;
class ZavRiloShapeRunOptions;
class ZavRiloShapeSingleModifyFaceImpl;
class ZavRiloShapeTransformFaceImpl;
class ZavWumBaseServices;

// Implementation base of every live operator. Keeps the selected cells and the options of an interactive edit, runs in
// a live infrastructure, reuses the result of a preview in the final run, and settles the journal that callers read.
class ZavRiloShapeExtTopOperator : public ZavPersistentExtTopOperator, public ZavfynLiveOperator {
 public:
  // On plain bodies, in an infrastructure of its own; or inside the infrastructure of a larger edit.
  ZavRiloShapeExtTopOperator(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                             ZavSoftwareConfiguration* configuration);
  ZavRiloShapeExtTopOperator(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                             ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);
  ~ZavRiloShapeExtTopOperator() override;

  ZavRiloShapeExtTopOperator* CastToZavRiloShapeExtTopOperator() override { return this; }
  virtual ZavRiloShapeTransformFaceImpl* CastToZavRiloShapeTransformFaceImpl() { return nullptr; }
  virtual ZavRiloShapeSingleModifyFaceImpl* CastToZavRiloShapeSingleModifyFaceImpl() { return nullptr; }

  // --- Selection ------------------------------------------------------------------------------------------------
  void SetInputFacesToModify(const ZavListPtrZavFace& faces);
  void SetInputEdgesToModify(const ZavListPtrZavEdge& edges);
  void SetInputVerticesToModify(const ZavListPtrZavVertex& vertices);
  // A list whose first cell is selected already adds nothing.
  void AddInputFacesToModify(const ZavListPtrZavFace& faces) { AddInput(faces, _InputFacesToModify); }
  void AddInputEdgesToModify(const ZavListPtrZavEdge& edges) { AddInput(edges, _InputEdgesToModify); }
  void AddInputVerticesToModify(const ZavListPtrZavVertex& vertices) { AddInput(vertices, _InputVerticesToModify); }
  const ZavListPtrZavFace& GetInputFacesToModify() const { return _InputFacesToModify; }
  const ZavListPtrZavEdge& GetInputEdgesToModify() const { return _InputEdgesToModify; }
  const ZavListPtrZavVertex& GetInputVerticesToModify() const { return _InputVerticesToModify; }
  const ZavListPtrZavFace& GetFacesToModify() const { return _FacesToModify; }
  // The last list counts; each call asks for the inputs to be declared again.
  void SetBodiesInSession(const ZavListPtrZavBody& bodies);
  const ZavListPtrZavBody* GetBodiesInSession() const { return _BodiesInSession.get(); }  // null when none were given
  int GetNbBodiesInSession() const { return _BodiesInSession ? _BodiesInSession->Size() : 0; }

  // --- Options --------------------------------------------------------------------------------------------------
  ZavRiloShapeRunOptions* GetRunOptions() const override { return _Request ? _Request->GetRunOptions() : _RunOptions; }
  void SetRunOptions(ZavRiloShapeRunOptions* options);  // stay the caller's; null clears them
  ZavWumBaseServices* GetWumBaseServices() const override { return _WumBaseServices; }
  virtual void SetWumBaseServices(ZavWumBaseServices* services) { _WumBaseServices = services; }
  void SetWumBaseServicesFromUnStream(std::unique_ptr<ZavWumBaseServices> services);
  bool GetDirectEditingMode() const { return _DirectEditingMode; }
  void SetDirectEditingMode() { _DirectEditingMode = true; }
  bool GetPreviewMode() const { return _PreviewMode; }
  void SetPreviewMode(bool preview) { _PreviewMode = preview; }
  // Off: the last run does more than previews, and computes in any case. Default: on.
  bool GetAllowPreviousBodyResult() const { return _AllowPreviousBodyResult; }
  void SetAllowPreviousBodyResult(bool allow) { _AllowPreviousBodyResult = allow; }
  bool GetCreationModeForJournal() const { return _CreationModeForJournal; }
  void SetCreationModeForJournal(bool creation) { _CreationModeForJournal = creation; }
  void SetUpdateTopologicalPatternReferenceAllowed(bool allowed) {
    _UpdateTopologicalPatternReferenceAllowed = allowed;
  }

  // --- Infrastructure -------------------------------------------------------------------------------------------
  ZavRiloInfra& GetLiveInfra() const;  // throws when the infrastructure is not a live one
  bool IsLiveInfra() const;
  ZavfynLiveContext* GetLiveContext() const;  // null for contexts of another kind
  // What a driver hands to each operator that it starts: services, warning mode, wished changes of features.
  void TransfertDataToSonOperator(ZavRiloShapeOperator* son);

  // --- Run sequence ---------------------------------------------------------------------------------------------
  // Makes this the operator of one run: it takes from the request what no record holds, and from the run before whether
  // that was stopped. Overrides call the base first.
  virtual void Serve(ZavRiloShapeExtTopOperator& request, ZavRiloShapeExtTopOperator* runBefore);
  void CheckGivenValues() override;
  void JustBeforeRunPersistentOperator() override;
  int JustAfterRunSpecialInterruptCheck() override;
  void JustAfterRunPersistentOperator() override;

  // --- Interruption: the highest level of a run stays, unless a caller forces a lower one -----------------------
  void SetInterruptLevel(ZavRiloShapeInterruptLevel level, bool force = false);
  ZavRiloShapeInterruptLevel GetInterruptLevel() const;  // 0 while nobody asked to stop
  ZavRiloShapeInterruptLevel GetBestInterruptLevel() const { return _BestInterruptLevel; }
  void SetBestInterruptLevel(ZavRiloShapeInterruptLevel level) { _BestInterruptLevel = level; }
  void DumpInterruptLevel(ZavHoxOutput& output) const;

  // --- Previews: a last run after a complete preview has nothing left to do, unless something was changed since ---
  virtual bool IsLastRun() const;
  bool PreviousRunInterruptedAndNotLastRun() const;
  bool ResultFromPreviousResult() override;

  // --- Declarative representation of the inputs -----------------------------------------------------------------
  int GetDeclarativeApplication() const;  // -1 without behaviour
  ZavDeclarativeContext* GetDeclarativeContext() const;
  int GetDeclarativeOriginModeler() const;  // 0 without behaviour
  // The greatest one with which the inputs' features were recognised; 0 when nobody wrote it down.
  int GetDeclarativeOriginModelerFromInputBody(bool& found) const;
  int GetDeclarativeOriginModelerForDRepOptions() const;  // that one, or else the behaviour's
  bool HasWumMirror() const;
  bool GetZavMathPlaneFromWumBaseServices(ZavMathPlane& plane) const;  // of the first mirror
  bool HasDRepPattern() const;
  bool HasDRepOffset() const;
  virtual bool IsOutdatedBody(const ZavBody* body) const { return false; }
  // Gives outdated inputs a new representation; they take the place of the old ones among the inputs.
  void ComputeDRepForInputBodies();
  // Completes faces to all faces of their cell manifolds. Unchanged when no body has a representation.
  void FillInInputFaceListWithCellManifoldData(ZavListPtrZavFace& faces,
                                               std::vector<ZavListPtrZavFace>* groups = nullptr);
  void FillInTheFacesToModifyWithCellManifoldData(std::vector<ZavListPtrZavFace>* groups = nullptr) {
    FillInInputFaceListWithCellManifoldData(_FacesToModify, groups);
  }
  virtual void FillInInputFaceListWithTangency(ZavListPtrZavFace&, std::vector<ZavListPtrZavFace>*) {}
  // An edit may touch one instance of a pattern or all of it; else it is refused by name.
  virtual void CheckOnlyOneInstanceIsTouched(bool* touchesPattern = nullptr);
  // Those of the cells, or of the operator's own selection, that lie on a body; with the numbers that belong to them.
  void GetLocalListOfEdgesToModify(const ZavPersistentBody* body, ZavListPtrZavEdge& local,
                                   const ZavListPtrZavEdge* edges = nullptr, const std::vector<int>* numbers = nullptr,
                                   std::vector<int>* localNumbers = nullptr) const;
  void GetLocalListOfVerticesToModify(const ZavPersistentBody* body, ZavListPtrZavVertex& local,
                                      const ZavListPtrZavVertex* vertices = nullptr,
                                      const std::vector<int>* numbers = nullptr,
                                      std::vector<int>* localNumbers = nullptr) const;
  void GetParametersForDynFilteringOfAnomalies(ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) override;

  // --- Result ---------------------------------------------------------------------------------------------------
  // In direct-editing mode, turns the journal of the last result into the one of cells that callers read.
  virtual void ActiveJournalForLastResult();
  // For results that are copies, so that the inputs are still there: nothing in the journal is a changed input.
  void NameResultsAsCopies();
  int AppendDRepModification(ZavOneDRepModification* modification);  // how many were taken
  int AppendDRepModification(const ZavGlobalDRepModification* modifications);
  ZavGlobalDRepModification* GetGlobalDRepModification() const { return _GlobalDRepModification.get(); }
  void UpdateTopologicalPatternReference();
  virtual void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas);
  // A companion that does the same edit on other cells, run in this operator's infrastructure; null when there is none.
  virtual std::unique_ptr<ZavRiloShapeOperator> ComputeBrotherOperator(const ZavListPtrZavCell& cells,
                                                                       std::unique_ptr<ZavHoxJournalList>& journal);
  ZavPersistentBody* ComputeAndRunBrotherOperator(const ZavListPtrZavCell& cells);

  // --- Records and dumps ----------------------------------------------------------------------------------------
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 protected:
  void CreateBasicLiveContext();
  ZavListPtrZavFace _FacesToModify;  // what the edit moves: the selection with the faces that go with it
  ZavListPtrZavFace _InputFacesForReplay;
  ZavListPtrZavEdge _InputEdgesForReplay;
  ZavListPtrZavVertex _InputVerticesForReplay;
  bool _PreviousRunInterrupted = false;

  // A selection on a body that is not edited would change nothing, and pass for a success.
  void CheckSelectedCells() const;
  virtual void GetSelectedCells(ZavListPtrZavCell& cells) const;

 private:
  void CheckFactory() const;
  template <class List>
  static void AddInput(const List& added, List& input) {
    if (!added.IsEmpty() && added[1] && !input.Contains(added[1])) input.Append(added);
  }
  virtual void TransfertBodyValidityStatus();
  void DealsWithResultBodyValidity();
  // Says so when options that ask for it are still set at the end, without reading them: they may be gone by then.
  void CheckRunOptionsAreValidForLastRun() const;
  std::string GetWhatWasAsked() { return ZavGetGivenValues(_Request ? *_Request : *this); }
  void HighlightSymmetricCells() const;                       // green on one side of each mirror, red on the other
  ZavGlobalDRepModification& CreateGlobalDRepModification();  // when missing
  void TransfertDRepModification(ZavRiloShapeExtTopOperator& son);

  ZavListPtrZavFace _InputFacesToModify;
  ZavListPtrZavEdge _InputEdgesToModify;
  ZavListPtrZavVertex _InputVerticesToModify;
  std::unique_ptr<ZavListPtrZavBody> _BodiesInSession;
  ZavRiloShapeRunOptions* _RunOptions = nullptr;
  bool _ChecksRunOptionsAtDeletion = false;
  ZavWumBaseServices* _WumBaseServices = nullptr;
  std::vector<std::unique_ptr<ZavWumBaseServices>> _UnstreamedBaseServices;
  ZavRiloShapeExtTopOperator* _Request = nullptr;  // that this run serves; null when it is asked directly
  std::string _GivenToPreview;                     // all that it was asked for; empty without a complete preview
  std::unique_ptr<ZavGlobalDRepModification> _GlobalDRepModification;
  ZavRiloShapeInterruptLevel _InterruptLevel = ZavRiloShapeInterruptLevel_Unknown;
  ZavRiloShapeInterruptLevel _BestInterruptLevel = ZavRiloShapeInterruptLevel_Unknown;
  bool _DirectEditingMode = false, _AllowPreviousBodyResult = true, _PreviewMode = false;
  bool _CreationModeForJournal = false, _UpdateTopologicalPatternReferenceAllowed = true;
};
