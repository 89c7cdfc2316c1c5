/*
 * Carries an edit operator from its checks through a run to what is handed out. CheckGivenValues
 * turns away bodies that are empty or of another factory, JustBeforeRunPersistentOperator clears
 * what the last run left of interruption and progress, and JustAfterRunPersistentOperator marks
 * invalid results and notes what a preview was asked. Through Serve one operator runs on behalf of
 * another, kept in _Request. Run options, _PreviousRunInterrupted and _GivenToPreview decide
 * whether a last run may take over the body of its preview. Changed parameters gather in
 * _GlobalDRepModification, last for one run and are shared out to sons.
 */
#include "ZavRiloShapeExtTopOperator.h"

#include <algorithm>

#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavGivenValues.h"
#include "ZavGlobalDRepModification.h"
#include "ZavHashTable.h"
#include "ZavHoxDebug.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavLiveBodyValidityServices.h"
#include "ZavRiloInfra.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeOperator.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavWumBaseServices.h"
#include "ZavfynJournalUtil.h"
#include "ZavfynLiveContext.h"
#include "ZavfynProjectPilot.h"

// --- Construction -----------------------------------------------------------------------------------------------

ZavRiloShapeExtTopOperator::ZavRiloShapeExtTopOperator(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                                       ZavSoftwareConfiguration* configuration)
    : ZavPersistentExtTopOperator(factory, bodies, configuration,
                                  std::make_unique<ZavRiloInfra>(*factory, configuration)) {
  CreateBasicLiveContext();
}

// Works in the infra of the caller, which has to know the first body already; an empty list is let
// through.
ZavRiloShapeExtTopOperator::ZavRiloShapeExtTopOperator(ZavGeoFactory* factory,
                                                       const ZavListPtrZavPersistentBody& bodies,
                                                       ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavPersistentExtTopOperator(factory, bodies, configuration, &infra) {
  if (!bodies.IsEmpty() && !infra.GetBodyFromPersistentBody(bodies[1])) ZAV_THROW(InvalidInternalData);
  CreateBasicLiveContext();
}

ZavRiloShapeExtTopOperator::~ZavRiloShapeExtTopOperator() {
  CheckRunOptionsAreValidForLastRun();
}

// Replaces the context made earlier. The live context is built on the input body, or on the
// factory and the configuration when there is none.
void ZavRiloShapeExtTopOperator::CreateBasicLiveContext() {
  ZavBody* body = GetInputBody();
  ReplacePersistentContext(body
                               ? std::make_unique<ZavfynLiveContext>(*body, this)
                               : std::make_unique<ZavfynLiveContext>(*GetFactory(), *this, GetSoftwareConfiguration()));
}

// --- Selection and options --------------------------------------------------------------------------------------

void ZavRiloShapeExtTopOperator::SetInputFacesToModify(const ZavListPtrZavFace& faces) {
  _InputFacesToModify = _FacesToModify = _InputFacesForReplay = faces;
}
void ZavRiloShapeExtTopOperator::SetInputEdgesToModify(const ZavListPtrZavEdge& edges) {
  _InputEdgesToModify = _InputEdgesForReplay = edges;
}
void ZavRiloShapeExtTopOperator::SetInputVerticesToModify(const ZavListPtrZavVertex& vertices) {
  _InputVerticesToModify = _InputVerticesForReplay = vertices;
}

void ZavRiloShapeExtTopOperator::GetSelectedCells(ZavListPtrZavCell& cells) const {
  cells.Append(GetInputFacesToModify());
  cells.Append(GetInputEdgesToModify());
  cells.Append(GetInputVerticesToModify());
}

// Cells that are null or in none of the input bodies are gathered first, so that one refusal names
// them together. Son runs are not checked.
void ZavRiloShapeExtTopOperator::CheckSelectedCells() const {
  if (IsSonRun()) return;
  ZavListPtrZavCell selected, unknown;
  GetSelectedCells(selected);
  const ZavListPtrZavPersistentBody bodies = GetInputPersistentBodies();
  for (ZavCell* cell : selected)
    if (!cell || std::none_of(bodies.begin(), bodies.end(),
                              [&](const ZavPersistentBody* each) { return each->GetBody()->Contains(cell); }))
      unknown.AppendIfAbsent(cell);
  if (!unknown.IsEmpty()) RefuseForeignCells(unknown);
}

// The result would be made in one factory, and looked for in the other. What is pasted may come from anywhere.
void ZavRiloShapeExtTopOperator::CheckFactory() const {
  const auto& inputs = GetInputPersistentBodies();
  const auto isForeign = [&](const ZavPersistentBody* input) {
    return input->GetBody() && input->GetBody()->GetFactory() != GetFactory();
  };
  // Refused only when every input with its body is foreign: one of this factory is enough, as the
  // others may be pasted. The test for emptiness is needed because all_of is true for an empty
  // list.
  if (!inputs.IsEmpty() && std::all_of(inputs.begin(), inputs.end(), isForeign))
    ZavRefuseInput("The edited body belongs to another factory than the operator.", {});
}

void ZavRiloShapeExtTopOperator::SetBodiesInSession(const ZavListPtrZavBody& bodies) {
  _BodiesInSession = std::make_unique<ZavListPtrZavBody>(bodies);
  SetFullyDefinedForInputAndOutputObjects(false);
}

void ZavRiloShapeExtTopOperator::SetWumBaseServicesFromUnStream(std::unique_ptr<ZavWumBaseServices> services) {
  if (!GetReadHoxReplayMode() || !services) return;
  // The list keeps the services alive, as SetWumBaseServices gets a bare pointer. Outside replay
  // they are dropped on return.
  _UnstreamedBaseServices.push_back(std::move(services));
  SetWumBaseServices(_UnstreamedBaseServices.back().get());
}

bool ZavRiloShapeExtTopOperator::IsLiveInfra() const {
  return GetPersistentCellInfra()->GetAsRiloInfra() != nullptr;
}

// Throws when the infra is of another kind; ask IsLiveInfra first where that may happen.
ZavRiloInfra& ZavRiloShapeExtTopOperator::GetLiveInfra() const {
  ZavRiloInfra* live = GetPersistentCellInfra()->GetAsRiloInfra();
  if (!live) ZAV_THROW(InvalidInternalData);
  return *live;
}

ZavfynLiveContext* ZavRiloShapeExtTopOperator::GetLiveContext() const {
  ZavfynPersistentContext* context = GetPersistentContext();
  return context ? context->CastToLiveContext() : nullptr;
}

// Modifications are not passed on wholesale but chosen by the faces of the son, so its body and
// faces have to be set before this call. A son without a live implementation is left as it is.
void ZavRiloShapeExtTopOperator::TransfertDataToSonOperator(ZavRiloShapeOperator* son) {
  ZavRiloShapeExtTopOperator* implementation = son ? son->GetLiveImplementation() : nullptr;
  if (!implementation) return;
  if (_WumBaseServices) son->SetWumBaseServices(_WumBaseServices);
  son->SetWarningMode(GetWarningMode());
  TransfertDRepModification(*implementation);
}

// --- Run sequence -----------------------------------------------------------------------------------------------

void ZavRiloShapeExtTopOperator::Serve(ZavRiloShapeExtTopOperator& request, ZavRiloShapeExtTopOperator* runBefore) {
  // The request is kept by address and its context is called back during the run, so it has to
  // outlive the run.
  _Request = &request;
  _PreviousRunInterrupted = runBefore && runBefore->_PreviousRunInterrupted;
  SetTopData(request.GetTopData());
  SetDRepBehavior(request.GetDRepBehavior());
  SetWarningMode(request.GetWarningMode());
  SetWumBaseServices(request.GetWumBaseServices());
  // Moved, not copied: the request has none left afterwards, and JustAfterRunPersistentOperator
  // drops them here.
  _GlobalDRepModification = std::move(request._GlobalDRepModification);
  ZavfynPersistentContext &own = *GetPersistentContext(), &asked = *request.GetPersistentContext();
  asked.SetProgress(0);
  own.SetProgressCallback([&](double percent) { asked.SetProgress(percent); });
  own.SetInterruptCallback(asked.GetInterruptCallback());
}

void ZavRiloShapeExtTopOperator::SetRunOptions(ZavRiloShapeRunOptions* options) {
  _RunOptions = options;
  // Copied, so that the destructor need not ask the options, which may be gone by then.
  _ChecksRunOptionsAtDeletion = options && options->IsCheckedAtDeletion();
}

// Records name what was given by tags, which stand for something else in another factory. Only bodies that are edited,
// as what is pasted, may come from there with their cells.
static ZavListPtrZavCell GetFromElsewhere(const ZavListPtrZavGeometry& given, const ZavListPtrZavBody& edited,
                                          const ZavGeoFactory* factory, bool& hasAny) {
  ZavListPtrZavCell cells;
  for (ZavGeometry* each : given) {
    const auto isOfOne = [&](const ZavBody* body) { return body && body->GetFactory() == each->GetFactory(); };
    // The order matters, as isOfOne reads each, which may be null. A foreign object that is no
    // cell sets hasAny but stays out of the list, so callers go by the flag.
    if (!each || each->GetFactory() == factory || std::ranges::any_of(edited, isOfOne)) continue;
    hasAny = true;
    if (ZavCell* cell = ZavCast<ZavCell>(each)) cells.AppendIfAbsent(cell);
  }
  return cells;
}

// Whatever else an operator works with is among the objects that it declares.
static void RefuseOtherFactories(ZavRiloShapeExtTopOperator& op, const ZavListPtrZavCell& selected) {
  ZavListPtrZavBody edited, onlyRead;
  op.GetRefInputBodies(edited);  // a run may have put copies in the place of those that were given
  op.GetInputBodies(edited, onlyRead);
  edited.Append(onlyRead);
  bool hasAny = false;
  const ZavListPtrZavCell foreign = GetFromElsewhere(ZavListPtrZavGeometry(selected), edited, op.GetFactory(), hasAny);
  if (hasAny) op.RefuseForeignCells(foreign);
  const bool isDefined = op.IsFullyDefinedForInputAndOutputObjects();
  // The inputs have to be declared before they can be read. The flag is taken back below if it was
  // not set before.
  if (!isDefined) op.RequireDefinitionOfInputAndOutputObjects();
  const ZavListPtrZavGeometry declared = op.GetInputObjects();
  if (!isDefined) op.SetFullyDefinedForInputAndOutputObjects(false);  // further inputs may follow
  const ZavListPtrZavCell others = GetFromElsewhere(declared, edited, op.GetFactory(), hasAny);
  if (hasAny) ZavRefuseInput("A tool or reference belongs to another factory than the edited body.", others);
}

// Goes from the factory over the body and the origin of cells and tools to the values, which are
// looked at last. A null body passes the test for emptiness.
void ZavRiloShapeExtTopOperator::CheckGivenValues() {
  if (_Request) return;  // it was checked before its record could be read
  CheckFactory();
  const ZavBody* body = GetInputBody();
  if (body && body->GetNbDomains() == 0) ZavRefuseInput("The body is empty.", {});
  ZavListPtrZavCell selected;
  GetSelectedCells(selected);
  RefuseOtherFactories(*this, selected);
  ZavCheckGivenValues(*this, selected);
}

// Resets level, request and progress, so that an old interruption does not stop this run. A son
// run leaves alone the behaviour of the infra, the note on the previous run and the validity of
// the body.
void ZavRiloShapeExtTopOperator::JustBeforeRunPersistentOperator() {
  (_Request ? *_Request : *this).SetRunOptions(GetRunOptions());  // the caller may have changed them
  ZavfynPersistentContext* context = GetPersistentContext();
  if (!context) ZAV_THROW(InvalidInternalData);
  if (!IsSonRun() && IsLiveInfra()) GetLiveInfra().SetDRepBehavior(GetDRepBehavior());
  const int application = GetDeclarativeApplication();
  if (application == ZavDRepBehavior::DirectEditing || application == ZavDRepBehavior::DirectEditingOfImports)
    _DirectEditingMode = true;
  _InterruptLevel = ZavRiloShapeInterruptLevel_None;
  context->SetInterruptionRequested(false);
  context->SetProgress(0);
  if (!IsSonRun() && GetRunOptions()) GetRunOptions()->SetPreviousRunInterrupted(_PreviousRunInterrupted);
  // After an interrupted preview the next preview asks for a best result from the start; the last
  // run is exempt.
  if (!context->IsBestResultRequired() && PreviousRunInterruptedAndNotLastRun()) context->SetBestResultRequired(true);
  if (!IsSonRun()) TransfertBodyValidityStatus();
}

// Who edits a body has accepted it.
void ZavRiloShapeExtTopOperator::TransfertBodyValidityStatus() {
  ZavLiveBodyValidityServices::PassedForValidation(GetInputBody());
}

// Gives 1 only for a requested interruption at the level without a best result; at the other
// levels, or without a request, it is 0.
int ZavRiloShapeExtTopOperator::JustAfterRunSpecialInterruptCheck() {
  return GetInterruptionRequested() && _InterruptLevel == ZavRiloShapeInterruptLevel_NoBestResult ? 1 : 0;
}

void ZavRiloShapeExtTopOperator::JustAfterRunPersistentOperator() {
  ZavfynPersistentContext* context = GetPersistentContext();
  if (!context) ZAV_THROW(InvalidInternalData);
  // Has to be worked out before the next line clears the flag. A run that was asked for a best
  // result counts as interrupted too, so the last run cannot take over its body.
  _PreviousRunInterrupted = GetInterruptionRequested() || context->IsBestResultRequired();
  context->SetBestResultRequired(false);
  context->SetProgress(100);
  if (!IsSonRun()) DealsWithResultBodyValidity();
  _GlobalDRepModification.reset();
  // Only an uninterrupted, not local run with options that is no son leaves a note for
  // ResultFromPreviousResult to match; after other runs the note of an earlier one is cleared.
  const bool isWhole = !IsSonRun() && GetRunOptions() && !_PreviousRunInterrupted && !ThisRunIsLocal();
  _GivenToPreview = isWhole ? GetWhatWasAsked() : "";
}

// A result that an interruption or a failed check left behind carries its mark, so that nobody takes it for sound.
void ZavRiloShapeExtTopOperator::DealsWithResultBodyValidity() {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  if (!infra.GetInvalidBodyDetected()) return;
  ZavListPtrZavBody results;
  GetBodiesToHandOut(results);
  for (ZavBody* result : results) ZavLiveBodyValidityServices::SetNotValid(result, infra.GetInvalidBodyStatus());
  // Otherwise the next run with this infra would mark its results as well.
  infra.ResetInvalidBodyDetected();
}

// --- Interruption -----------------------------------------------------------------------------------------------

void ZavRiloShapeExtTopOperator::SetInterruptLevel(ZavRiloShapeInterruptLevel level, bool force) {
  // The level only rises unless forced. A forced None lowers it without asking for an
  // interruption, though a request already made stays. _BestInterruptLevel takes the newest level
  // even when _InterruptLevel keeps a higher one.
  if (force || level > _InterruptLevel) _InterruptLevel = level;
  if (level == ZavRiloShapeInterruptLevel_None || level == ZavRiloShapeInterruptLevel_Unknown) return;
  _BestInterruptLevel = level;
  if (GetPersistentContext()) GetPersistentContext()->SetInterruptionRequested(true);
  // The other levels still hand out a body; DealsWithResultBodyValidity puts this mark on it after
  // the run.
  if (level != ZavRiloShapeInterruptLevel_NoBestResult) GetPersistentCellInfra()->SetInvalidBodyDetected(1);
}

ZavRiloShapeInterruptLevel ZavRiloShapeExtTopOperator::GetInterruptLevel() const {
  return GetInterruptionRequested() ? _InterruptLevel : ZavRiloShapeInterruptLevel_None;
}

void ZavRiloShapeExtTopOperator::DumpInterruptLevel(ZavHoxOutput& output) const {
  static const char* const texts[] = {"Unknown",
                                      "No interrruption",
                                      "No interrruption",
                                      "Not checked result",
                                      "Only all moving faces",
                                      "Only selected moving faces"};
  output << "  _InterruptLevel = ";
  // One is added because the first text stands for level -1. From NoBestResult on there is no
  // text, and the value stays blank.
  if (_InterruptLevel < ZavRiloShapeInterruptLevel_NoBestResult) output << texts[_InterruptLevel + 1];
  output << "\n";
}

// --- Previews ---------------------------------------------------------------------------------------------------

bool ZavRiloShapeExtTopOperator::IsLastRun() const {
  // An operator that does not allow several runs is always in its last one. One that does is never
  // in it without options.
  return !AllowMultiRun() || (GetRunOptions() && GetRunOptions()->IsLastRun());
}

// Not the opposite of IsLastRun: without options both are false if several runs are allowed.
bool ZavRiloShapeExtTopOperator::PreviousRunInterruptedAndNotLastRun() const {
  return GetRunOptions() && AllowMultiRun() && _PreviousRunInterrupted && !GetRunOptions()->IsLastRun();
}

// Bodies never change, so the preview's own is the result, as long as the caller has not removed it.
bool ZavRiloShapeExtTopOperator::ResultFromPreviousResult() {
  const bool mayTake =
      GetRunOptions() && GetRunOptions()->IsLastRun() && _AllowPreviousBodyResult && !_GivenToPreview.empty();
  if (!mayTake || !GetJournalForLastResult() || GetPersistentCellInfra()->GetLastError()) return false;
  const ZavBody* result = GetResult();
  // The lookup by tag shows that the factory still holds this very body. What was asked is
  // compared last; a difference from the preview means a new run.
  return result && GetFactory()->FindByTag(result->GetTag()) == result && GetWhatWasAsked() == _GivenToPreview;
}

// Runs in the destructor and only writes a message; the deletion goes on.
void ZavRiloShapeExtTopOperator::CheckRunOptionsAreValidForLastRun() const {
  if (!_ChecksRunOptionsAtDeletion) return;
  ZavHoxOutput::GetOut() << "ERROR : ZavRiloShapeExtTopOperator\n"
                         << "    Operator is being deleted and run options are not NULL or default\n"
                         << "    To fix this problem, set the RunOptions to NULL or default before the last run\n"
                         << "    (or disable the check (Hox INTERNAL ONLY))\n";
}

// --- Result -----------------------------------------------------------------------------------------------------

// Callers read cells: the net journal from the inputs to the result, however many steps lay between them.
void ZavRiloShapeExtTopOperator::ActiveJournalForLastResult() {
  // Only for direct editing, and only where the run left a journal: none is made where there was
  // none.
  if (!_DirectEditingMode) return;
  ZavPersistentBody* result = GetResultPersistentBody();
  if (!GetJournalForLastResult() || !result) return;
  auto cells = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  GetPersistentCellInfra()->FillHoxJournal(result, cells.get(), GetInputPersistentBodies());
  SetJournalForLastResult(cells.release(), false);
}

void ZavRiloShapeExtTopOperator::NameResultsAsCopies() {
  if (!GetJournalForLastResult()) return;
  auto copies = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  // A new list takes the changed items, as the old one is still being read; it is replaced once
  // this is done.
  ZavfynJournalUtil::ChangeJournalType1ToType2(GetJournalForLastResult(), ZavJournal_Modification, ZavJournal_Creation,
                                               copies.get());
  SetJournalForLastResult(copies.release(), false);
}

// Made at the first modification, so null means that there are none; TransfertDRepModification
// relies on it.
ZavGlobalDRepModification& ZavRiloShapeExtTopOperator::CreateGlobalDRepModification() {
  if (!_GlobalDRepModification) _GlobalDRepModification = std::make_unique<ZavGlobalDRepModification>();
  return *_GlobalDRepModification;
}

int ZavRiloShapeExtTopOperator::AppendDRepModification(ZavOneDRepModification* modification) {
  return modification ? CreateGlobalDRepModification().AppendModification(modification) : 0;
}

int ZavRiloShapeExtTopOperator::AppendDRepModification(const ZavGlobalDRepModification* modifications) {
  return modifications ? CreateGlobalDRepModification().AppendGlobalModification(*modifications) : 0;
}

// A modification goes to the son when faces of its feature are among those the son is to modify;
// one on another kind of manifold yields no faces and is left out. It is made anew for the input
// body of the son, with the same manifold, parameter and value.
void ZavRiloShapeExtTopOperator::TransfertDRepModification(ZavRiloShapeExtTopOperator& son) {
  if (!_GlobalDRepModification || !son.GetInputBody()) return;
  std::vector<ZavOneDRepModification*> wanted;
  for (int i = 1; i <= _GlobalDRepModification->Size(); ++i) {
    ZavOneDRepModification* each = _GlobalDRepModification->Get(i);
    ZavListPtrZavFace faces;
    if (const auto* feature = ZavCast<ZavDeclarativeManifold>(each->GetManifold())) feature->GetFaces(faces);
    if (faces.Intersection(son.GetInputFacesToModify()).IsEmpty()) continue;
    const auto own = SharedPtr<ZavOneDRepModification>::Take(
        new ZavOneDRepModification(son.GetInputBody(), each->GetManifold(), each->GetParameterId(), each->GetValue()));
    son.AppendDRepModification(own.get());
  }
}

void ZavRiloShapeExtTopOperator::GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>&) {
  ZavHoxnull();
}

// No brother here; ComputeAndRunBrotherOperator then returns null without asking for the infra.
std::unique_ptr<ZavRiloShapeOperator> ZavRiloShapeExtTopOperator::ComputeBrotherOperator(
    const ZavListPtrZavCell&, std::unique_ptr<ZavHoxJournalList>&) {
  return nullptr;
}

ZavPersistentBody* ZavRiloShapeExtTopOperator::ComputeAndRunBrotherOperator(const ZavListPtrZavCell& cells) {
  // Declared before the brother, so that it is destroyed after it.
  std::unique_ptr<ZavHoxJournalList> journal;
  const std::unique_ptr<ZavRiloShapeOperator> brother = ComputeBrotherOperator(cells, journal);
  ZavPersistentBody* result = nullptr;
  if (brother) GetLiveInfra().RunSameInfraOperator(brother.get(), result, GetPersistentContext());
  return result;
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void ZavRiloShapeExtTopOperator::Dump(ZavHoxOutput& output) {
  // HighlightSymmetricCells reads the mirrors of these services without a check of its own, so it
  // is called only in this branch.
  if (_WumBaseServices) {
    _WumBaseServices->Dump(output);
    HighlightSymmetricCells();
  } else
    output << "WumBaseServices = NULL\n";
  if (_DirectEditingMode) output << " (DirectEdtiningMode)";
  if (!GetDRepBehavior()) output << std::string(45, '-') << "\n# ZavDRepBehavior = NULL\n";
}

void ZavRiloShapeExtTopOperator::HighlightSymmetricCells() const {
  if (!GetInputBody()) return;
  const ZavRiloMirrorUtilities sides({GetInputBody()});
  ZavListPtrZavCell cells;
  for (const int dimension : {0, 1, 2}) GetInputBody()->GetAllCells(dimension, cells);
  for (const ZavMathPlane* mirror : _WumBaseServices->GetMirrorPlanes()) {
    // Images already found are skipped, so each pair is coloured once: with A opposite B, A gets
    // 0, 15, 0 and B gets 15, 0, 0, and the turn of B does not swap them. A cell that is its own
    // image gets no colour. The table is new for each mirror, so a later one may colour over.
    ZavHashTable<ZavCell> images;
    for (ZavCell* cell : cells) {
      ZavCell* image = images.Contains(cell) ? nullptr : sides.GetSymmetricCell(cell, *mirror);
      if (!image || image == cell) continue;
      images.Insert(image);
      ZavHoxDebug::PutColor(cell, 0, 15, 0);
      ZavHoxDebug::PutColor(image, 15, 0, 0);
    }
  }
}

// The areas are asked for only to be counted, after the base has written its part.
void ZavRiloShapeExtTopOperator::DumpOutput(ZavHoxOutput& output) {
  const std::string line(30, '-');
  ZavPersistentExtTopOperator::DumpOutput(output);
  output << line << "\n";
  DumpInterruptLevel(output);
  std::vector<ZavListPtrZavCell> areas;
  GetListOfMovingCellAreaOnInput(areas);
  output << line << "\n\nNb Indirect Moving Areas (after solver) = " << static_cast<int>(areas.size()) << "\n\n"
         << line << "\n";
}
