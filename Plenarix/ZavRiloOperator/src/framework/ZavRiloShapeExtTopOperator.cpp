#include "ZavRiloShapeExtTopOperator.h"

#include <algorithm>
#include <cstdlib>
#include <set>

#include "ZavCX_AuthorizedAnomaliesForHoxOperator.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepBehavior.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavGivenValues.h"
#include "ZavGlobalDRepModification.h"
#include "ZavHashTable.h"
#include "ZavHoxDebug.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavLiveBodyValidityServices.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeOperator.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopOpInError.h"
#include "ZavVariationalUtilities.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"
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

ZavRiloShapeExtTopOperator::ZavRiloShapeExtTopOperator(ZavGeoFactory* factory,
                                                       const ZavListPtrZavPersistentBody& bodies,
                                                       ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavPersistentExtTopOperator(factory, bodies, configuration, &infra) {
  if (!bodies.IsEmpty() && !infra.GetBodyFromPersistentBody(bodies[1])) ZAV_THROW(InvalidInternalData);
  CreateBasicLiveContext();
}

ZavRiloShapeExtTopOperator::~ZavRiloShapeExtTopOperator() {
  CheckRunOptionsAreValidForLastRun();
  if (_PreviousBodyResult) GetFactory()->Remove(_PreviousBodyResult);
}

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
  if (!inputs.IsEmpty() && std::all_of(inputs.begin(), inputs.end(), isForeign))
    ZavRefuseInput("The edited body belongs to another factory than the operator.", {});
}

void ZavRiloShapeExtTopOperator::SetBodiesInSession(const ZavListPtrZavBody& bodies) {
  if (!_BodiesInSession) _BodiesInSession = std::make_unique<ZavListPtrZavBody>(bodies);
  SetFullyDefinedForInputAndOutputObjects(false);
}

void ZavRiloShapeExtTopOperator::SetWumBaseServicesFromUnStream(std::unique_ptr<ZavWumBaseServices> services) {
  if (!GetReadHoxReplayMode() || !services) return;
  _UnstreamedBaseServices.push_back(std::move(services));
  SetWumBaseServices(_UnstreamedBaseServices.back().get());
}

bool ZavRiloShapeExtTopOperator::IsLiveInfra() const {
  return GetPersistentCellInfra()->GetAsRiloInfra() != nullptr;
}

ZavRiloInfra& ZavRiloShapeExtTopOperator::GetLiveInfra() const {
  ZavRiloInfra* live = GetPersistentCellInfra()->GetAsRiloInfra();
  if (!live) ZAV_THROW(InvalidInternalData);
  return *live;
}

ZavfynLiveContext* ZavRiloShapeExtTopOperator::GetLiveContext() const {
  ZavfynPersistentContext* context = GetPersistentContext();
  return context ? context->CastToLiveContext() : nullptr;
}

void ZavRiloShapeExtTopOperator::TransfertDataToSonOperator(ZavRiloShapeOperator* son) {
  ZavRiloShapeExtTopOperator* implementation = son ? son->GetLiveImplementation() : nullptr;
  if (!implementation) return;
  if (_WumBaseServices) son->SetWumBaseServices(_WumBaseServices);
  son->SetWarningMode(GetWarningMode());
  TransfertDRepModification(*implementation);
}

// --- Run sequence -----------------------------------------------------------------------------------------------

void ZavRiloShapeExtTopOperator::SetRunOptions(ZavRiloShapeRunOptions* options) {
  _RunOptions = options;
  _ChecksRunOptionsAtDeletion = options && options->IsCheckedAtDeletion();
}

void ZavRiloShapeExtTopOperator::CheckGivenValues() {
  CheckFactory();
  ZavListPtrZavCell selected;
  GetSelectedCells(selected);
  ZavCheckGivenValues(*this, selected);
}

bool ZavRiloShapeExtTopOperator::JustBeforeRunPersistentOperator() {
  SetRunOptions(_RunOptions);  // the caller may have changed them
  ZavfynPersistentContext* context = GetPersistentContext();
  if (!context) ZAV_THROW(InvalidInternalData);
  if (!IsSonRun() && IsLiveInfra()) GetLiveInfra().SetDRepBehavior(GetDRepBehavior());
  const int application = GetDeclarativeApplication();
  if (application == ZavDRepBehavior::DirectEditing || application == ZavDRepBehavior::DirectEditingOfImports)
    _DirectEditingMode = true;
  _InterruptLevel = ZavRiloShapeInterruptLevel_None;
  context->SetInterruptionRequested(false);
  context->SetProgress(0);
  if (!IsSonRun() && _RunOptions) _RunOptions->SetPreviousRunInterrupted(_PreviousRunInterrupted);
  const bool compute = _PreviousRunInterrupted || !ResultFromPreviousResult();
  if (!context->IsBestResultRequired() && PreviousRunInterruptedAndNotLastRun()) context->SetBestResultRequired(true);
  if (!IsSonRun()) TransfertBodyValidityStatus();
  return compute || (_RunOptions && _RunOptions->IsPreviousRunInterrupted());
}

// Who edits a body has accepted it.
void ZavRiloShapeExtTopOperator::TransfertBodyValidityStatus() {
  ZavLiveBodyValidityServices::PassedForValidation(GetInputBody());
}

int ZavRiloShapeExtTopOperator::JustAfterRunSpecialInterruptCheck() {
  return GetInterruptionRequested() && _InterruptLevel == ZavRiloShapeInterruptLevel_NoBestResult ? 1 : 0;
}

void ZavRiloShapeExtTopOperator::JustAfterRunPersistentOperator() {
  ZavfynPersistentContext* context = GetPersistentContext();
  if (!context) ZAV_THROW(InvalidInternalData);
  if (ResultFromPreviousResult()) SetResultFromPreviousResult();
  CleanPreviousResult();
  if (NeedToStoreLastResult()) StoreLastResultAsPreviousResult();
  context->SetBestResultRequired(false);
  context->SetProgress(100);
  if (!IsSonRun()) DealsWithResultBodyValidity();
  _GlobalDRepModification.reset();
  const int localBuild = std::abs(GetFYNProjectLevel(29));
  SetPreviousRunWasLocal(localBuild != 0 && localBuild != 12 && ThisRunIsLocal());
}

// A result that an interruption or a failed check left behind carries its mark, so that nobody takes it for sound.
void ZavRiloShapeExtTopOperator::DealsWithResultBodyValidity() {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  if (!infra.GetInvalidBodyDetected()) return;
  ZavListPtrZavBody results;
  GetBodiesToHandOut(results);
  for (ZavBody* result : results) ZavLiveBodyValidityServices::SetNotValid(result, infra.GetInvalidBodyStatus());
  infra.ResetInvalidBodyDetected();
}

// --- Interruption -----------------------------------------------------------------------------------------------

void ZavRiloShapeExtTopOperator::SetInterruptLevel(ZavRiloShapeInterruptLevel level, bool force) {
  if (force || level > _InterruptLevel) _InterruptLevel = level;
  if (level == ZavRiloShapeInterruptLevel_None || level == ZavRiloShapeInterruptLevel_Unknown) return;
  _BestInterruptLevel = level;
  if (GetPersistentContext()) GetPersistentContext()->SetInterruptionRequested(true);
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
  if (_InterruptLevel < ZavRiloShapeInterruptLevel_NoBestResult) output << texts[_InterruptLevel + 1];
  output << "\n";
}

// --- Previews ---------------------------------------------------------------------------------------------------

bool ZavRiloShapeExtTopOperator::IsLastRun() const {
  return !AllowMultiRun() || (_RunOptions && _RunOptions->IsLastRun());
}

bool ZavRiloShapeExtTopOperator::IsLastRunWithPreviousInterrupt() const {
  return IsLastRun() && _PreviousRunInterrupted;
}

bool ZavRiloShapeExtTopOperator::PreviousRunInterruptedAndNotLastRun() const {
  if (!_RunOptions || !AllowMultiRun()) return false;
  return _PreviousRunInterrupted && (!_RunOptions->IsLastRun() || GetNumberOfRun() <= 1);
}

bool ZavRiloShapeExtTopOperator::ResultFromPreviousResult() const {
  return _RunOptions && AllowMultiRun() && _AllowPreviousBodyResult && _RunOptions->IsLastRun() &&
         GetNumberOfRun() >= 2 && !_PreviousRunInterrupted && !GetPreviousRunWasLocal() && !IsPatternCreation() &&
         _PreviousBodyResult;
}

void ZavRiloShapeExtTopOperator::SetResultFromPreviousResult() {
  if (_PreviousRunInterrupted || GetPreviousRunWasLocal()) return;
  SetJournalForLastResult(_PreviousJournal.release(), false);
  SetResultBodyFromPreviousResultBody();
}

void ZavRiloShapeExtTopOperator::SetResultBodyFromPreviousResultBody() {
  SetResult(_PreviousBodyResult);
  _PreviousBodyResult = nullptr;
}

bool ZavRiloShapeExtTopOperator::NeedToStoreLastResult() {
  const bool interrupted =
      GetInterruptionRequested() || (GetPersistentContext() && GetPersistentContext()->IsBestResultRequired());
  if (interrupted) _PreviousRunInterrupted = true;
  return AllowMultiRun() && !interrupted && _RunOptions && !IsSonRun();
}

void ZavRiloShapeExtTopOperator::StoreLastResultAsPreviousResult() {
  ZavBody* result = GetResult();
  if (!result || !GetJournalForLastResult()) return;
  _PreviousBodyResult = ZavfynBodyUtil::DuplicateBody(result, GetFactory());
  if (_PreviousBodyResult) StoreLastJournalAsPreviousJournal();
}

void ZavRiloShapeExtTopOperator::StoreLastJournalAsPreviousJournal() {
  _PreviousJournal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  if (GetJournalForLastResult()) GetJournalForLastResult()->Duplicate(_PreviousJournal.get());
}

void ZavRiloShapeExtTopOperator::CleanPreviousResult() {
  if (!_PreviousBodyResult) return;
  _PreviousJournal.reset();
  GetFactory()->Remove(_PreviousBodyResult);
  _PreviousBodyResult = nullptr;
  _PreviousRunInterrupted = false;
}

void ZavRiloShapeExtTopOperator::CheckRunOptionsAreValidForLastRun() const {
  if (!_ChecksRunOptionsAtDeletion) return;
  ZavHoxOutput::GetOut() << "ERROR : ZavRiloShapeExtTopOperator\n"
                         << "    Operator is being deleted and run options are not NULL or default\n"
                         << "    To fix this problem, set the RunOptions to NULL or default before the last run\n"
                         << "    (or disable the check (Hox INTERNAL ONLY))\n";
}

// --- Declarative representation of the inputs -------------------------------------------------------------------

int ZavRiloShapeExtTopOperator::GetDeclarativeApplication() const {
  return GetPersistentContext() ? GetPersistentContext()->GetDeclarativeApplication() : ZavDRepBehavior::None;
}

static const ZavDRepBehavior* BehaviorOf(const ZavRiloShapeExtTopOperator& op) {
  return op.GetPersistentContext() ? op.GetPersistentContext()->GetDRepBehavior() : op.GetDRepBehavior();
}

ZavDeclarativeContext* ZavRiloShapeExtTopOperator::GetDeclarativeContext() const {
  return BehaviorOf(*this) ? BehaviorOf(*this)->GetDeclarativeContext() : nullptr;
}

int ZavRiloShapeExtTopOperator::GetDeclarativeOriginModeler() const {
  return BehaviorOf(*this) ? BehaviorOf(*this)->GetDeclarativeOriginModeler() : 0;
}

int ZavRiloShapeExtTopOperator::GetDeclarativeOriginModelerFromInputBody(bool& found) const {
  found = false;
  int greatest = 0;
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  for (const ZavBody* body : bodies) {
    const auto* options = body->GetLiveBody() ? body->GetLiveBody()->GetDRepOptions() : nullptr;
    if (!options) continue;
    greatest = found ? std::max(greatest, options->originModeler) : options->originModeler;
    found = true;
  }
  return greatest;
}

int ZavRiloShapeExtTopOperator::GetDeclarativeOriginModelerForDRepOptions() const {
  bool found = false;
  const int recorded = GetDeclarativeOriginModelerFromInputBody(found);
  return found ? recorded : GetDeclarativeOriginModeler();
}

static bool IsMirror(const ZavWumBaseServices::Definition& definition) {
  return definition.kind == ZavWumBaseServices::MirrorKind && !definition.ignored;
}

bool ZavRiloShapeExtTopOperator::HasWumMirror() const {
  return _WumBaseServices &&
         std::any_of(_WumBaseServices->GetDefinitions().begin(), _WumBaseServices->GetDefinitions().end(), IsMirror);
}

bool ZavRiloShapeExtTopOperator::GetZavMathPlaneFromWumBaseServices(ZavMathPlane& plane) const {
  if (!_WumBaseServices) return false;
  for (const auto& definition : _WumBaseServices->GetDefinitions()) {
    if (!IsMirror(definition)) continue;
    if (!definition.plane) ZAV_THROW(InvalidInternalData);
    plane = *definition.plane;
    return true;
  }
  return false;
}

void ZavRiloShapeExtTopOperator::ComputeDRepForInputBodies() {
  // Other applications edit a plain solid as it is, without features, unless a switch asks for them. What is known
  // already stays known then: patterns, mirrors and drafts would not be found again.
  const int application = GetDeclarativeApplication();
  const bool describesAll = GetFYNProjectLevel(22) != 0 && GetDRepBehavior() && !IsSonRun();
  if (!describesAll && application != ZavDRepBehavior::DirectEditing &&
      application != ZavDRepBehavior::DirectEditingOfImports && application != ZavDRepBehavior::Defeaturing)
    return;
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  for (int i = 1; i <= bodies.Size(); ++i) {
    if (!IsOutdatedBody(bodies[i]) && !(describesAll && !bodies[i]->GetLiveBody())) continue;
    if (!describesAll && !_DirectEditingMode) ZAV_THROW(InvalidInputData);
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    ZavTopData data(GetSoftwareConfiguration(), &journal);
    const auto recogniser = ZavCreateAdvancedBRepToDRepOperator(GetFactory(), &data, bodies[i], application,
                                                                GetDeclarativeContext(), GetDeclarativeOriginModeler());
    ZavBody* live = GetPersistentCellInfra()->RunTopOperatorWithoutCreatePersistentBody(recogniser.get());
    if (!live) continue;
    ZavPersistentBody* replacement = GetPersistentCellInfra()->AppendInputBody(live);
    ReplaceInputPersistentBody(i, replacement);
  }
}

void ZavRiloShapeExtTopOperator::FillInInputFaceListWithCellManifoldData(ZavListPtrZavFace& faces,
                                                                         std::vector<ZavListPtrZavFace>* groups) {
  ZavListPtrZavBody bodies;
  if (_BodiesInSession)
    bodies = *_BodiesInSession;
  else
    GetRefInputBodies(bodies);
  ZavListPtrZavFace completed;
  bool anyLive = false;
  for (const ZavBody* body : bodies) {
    if (!body) ZAV_THROW(InvalidInternalData);
    const ZavLiveBody* live = body->GetLiveBody();
    if (!live || HasWumMirror()) continue;
    anyLive = true;
    for (const ZavFace* face : faces)
      if (const ZavCellManifold* manifold = live->GetCellManifold(face)) manifold->GetFaces(completed);
  }
  if (anyLive) {
    completed.RemoveDuplicates();
    faces = completed;
  }
  FillInInputFaceListWithTangency(faces, groups);
}

// Keeps the cells that lie on the body, with the numbers that stand at the same places.
template <class Cell>
static void KeepLocal(const ZavBody* body, const ZavListPtr<Cell>& cells, const std::vector<int>* numbers,
                      ZavListPtr<Cell>& local, std::vector<int>* localNumbers) {
  if (!body) ZAV_THROW(InvalidInternalData);
  local.RemoveAll();
  for (int i = 1; i <= cells.Size(); ++i) {
    if (!cells[i] || !body->Contains(cells[i]) || !local.AppendIfAbsent(cells[i])) continue;
    if (numbers && localNumbers) localNumbers->push_back(numbers->at(i - 1));
  }
}

void ZavRiloShapeExtTopOperator::GetLocalListOfEdgesToModify(const ZavPersistentBody* body, ZavListPtrZavEdge& local,
                                                             const ZavListPtrZavEdge* edges,
                                                             const std::vector<int>* numbers,
                                                             std::vector<int>* localNumbers) const {
  KeepLocal(GetPersistentCellInfra()->GetBodyFromPersistentBody(body), edges ? *edges : _InputEdgesToModify,
            edges ? numbers : nullptr, local, localNumbers);
}

void ZavRiloShapeExtTopOperator::GetLocalListOfVerticesToModify(const ZavPersistentBody* body,
                                                                ZavListPtrZavVertex& local,
                                                                const ZavListPtrZavVertex* vertices,
                                                                const std::vector<int>* numbers,
                                                                std::vector<int>* localNumbers) const {
  KeepLocal(GetPersistentCellInfra()->GetBodyFromPersistentBody(body), vertices ? *vertices : _InputVerticesToModify,
            vertices ? numbers : nullptr, local, localNumbers);
}

// --- Result -----------------------------------------------------------------------------------------------------

// Callers read cells: the net journal from the inputs to the result, however many steps lay between them.
void ZavRiloShapeExtTopOperator::ActiveJournalForLastResult() {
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
  ZavfynJournalUtil::ChangeJournalType1ToType2(GetJournalForLastResult(), ZavJournal_Modification, ZavJournal_Creation,
                                               copies.get());
  SetJournalForLastResult(copies.release(), false);
}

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

std::unique_ptr<ZavRiloShapeOperator> ZavRiloShapeExtTopOperator::ComputeBrotherOperator(
    const ZavListPtrZavCell&, std::unique_ptr<ZavHoxJournalList>&) {
  return nullptr;
}

ZavPersistentBody* ZavRiloShapeExtTopOperator::ComputeAndRunBrotherOperator(const ZavListPtrZavCell& cells) {
  std::unique_ptr<ZavHoxJournalList> journal;
  const std::unique_ptr<ZavRiloShapeOperator> brother = ComputeBrotherOperator(cells, journal);
  ZavPersistentBody* result = nullptr;
  if (brother) GetLiveInfra().RunSameInfraOperator(brother.get(), result, GetPersistentContext());
  return result;
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void ZavRiloShapeExtTopOperator::Dump(ZavHoxOutput& output) {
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

// --- Patterns and offsets ---------------------------------------------------------------------------------------

static bool AnyInput(const ZavRiloShapeExtTopOperator& op, bool (ZavDRepNavigator::*has)() const) {
  ZavListPtrZavBody bodies;
  op.GetRefInputBodies(bodies);
  return std::any_of(bodies.begin(), bodies.end(), [&](const ZavBody* body) {
    return body->GetLiveBody() && (ZavDRepNavigator(body->GetLiveBody()).*has)();
  });
}

bool ZavRiloShapeExtTopOperator::HasDRepPattern() const {
  return AnyInput(*this, &ZavDRepNavigator::LiveBodyHasPatterns);
}
bool ZavRiloShapeExtTopOperator::HasDRepOffset() const {
  return AnyInput(*this, &ZavDRepNavigator::LiveBodyHasOffsets);
}

// A direct edit may change one instance, which the others follow, or the whole pattern.
void ZavRiloShapeExtTopOperator::CheckOnlyOneInstanceIsTouched(bool* touchesPattern) {
  if (touchesPattern) *touchesPattern = false;
  if (GetFYNProjectLevel(55) == 0) return;
  const ZavBody* body = GetInputBodyWithCheck();
  if (!body->GetLiveBody()) return;
  for (const auto& pattern : ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators()) {
    if (pattern->GetPatternBuildingType() == ZavPatternBuilding_Iso) continue;
    std::set<short> instances;
    for (const ZavFace* face : _FacesToModify) {
      if (!face) ZAV_THROW(InvalidInternalData);
      if (const short instance = pattern->GetInstanceOf(face); instance >= 0) instances.insert(instance);
    }
    if (touchesPattern && !instances.empty()) *touchesPattern = true;
    if (instances.size() < 2) continue;
    ZavListPtrZavFace all;
    pattern->GetNetworkGroup()->GetFaces(all);
    if (all.Difference(_FacesToModify).IsEmpty()) continue;
    GetPersistentCellInfra()->SetLastError("TopOpInDirectEditPatternInstancesLimitation_ERR_8417", all);
    ZAV_THROW(InternalOperator);
  }
}

void ZavRiloShapeExtTopOperator::UpdateTopologicalPatternReference() {
  if (!_UpdateTopologicalPatternReferenceAllowed) return;
  ZavRiloInfra& infra = GetLiveInfra();
  if (!GetResultPersistentBody()) return;
  ZavBody* result = infra.GetBodyFromPersistentBody(GetResultPersistentBody());
  if (!result) ZAV_THROW(InvalidInternalData);
  if (ZavRiloPatternUtilities::UpdatePatternReferences(result) != E_FAIL) return;
  infra.SetLastError("TopOpInNotConnectedPatternRefLiveOpe_ERR_8415");
  ZAV_THROW(InvalidInternalData);
}

void ZavRiloShapeExtTopOperator::GetParametersForDynFilteringOfAnomalies(
    ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) {
  if (!anomalies) return;
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  const bool mixed =
      std::any_of(bodies.begin(), bodies.end(), [](const ZavBody* body) { return body->IsMixedDimension(); });
  const int application = GetDeclarativeApplication();
  const bool direct =
      application == ZavDRepBehavior::DirectEditing || application == ZavDRepBehavior::DirectEditingOfImports;
  const bool several = bodies.Size() > 1 || (bodies.Size() == 1 && bodies[1]->GetNbDomains() > 1);
  if (!mixed && (direct || !several)) return;
  anomalies->Activate_PreviewParameter();
  anomalies->Set_PreviewParameter(true);
}
