/*
 * Runs the removal of features from a body and reports what stayed. RunPersistentOperator calls
 * Prepare, which fills the request in the context, builds a work body from the input and creates
 * an engine; the engines then run and TakeResult stores the outcome, with a second round if
 * bubbles cannot be restored. Prepare, the engines and the reports share their state through the
 * defeature context, whose elements are deleted at the start of each round. SetInputs and
 * GetInputs exchange the settings with a record.
 */
#include "ZavDefeatureImpl.h"

#include <algorithm>
#include <sstream>

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavDefeatureDraftVariable.h"
#include "ZavDefeatureOptions.h"
#include "ZavDefeatureSelectionFilter.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeSelectFacesThroughOperator.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopOpInError.h"
#include "ZavTopSimpleForms.h"
#include "ZavfynDefeatureContext.h"
#include "ZavfynDftrDRepUtil.h"
#include "ZavfynDftrDefeatureEngine.h"
#include "ZavfynDftrHealingUtil.h"
#include "ZavfynDftrHtmlReport.h"
#include "ZavfynDftrSecondaryDomain.h"
#include "ZavfynDftrStatistics.h"
#include "ZavfynDftrUnknownRounds.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"
#include "ZavfynUtilDebug.h"

using Settings = ZavfynDefeatureSettings;
using FaceToRemove = ZavfynDftrFaceToRemove;

static constexpr int TraceNumber = TraceNumbers::Defeature;

ZavDefeatureImpl::ZavDefeatureImpl(ZavGeoFactory* factory, ZavBody* body, ZavSoftwareConfiguration* configuration,
                                   ZavDefeatureRunOptions& options)
    : ZavPersistentExtTopOperator(factory, ZavListPtrZavBody{body}, configuration), _Options(&options) {
  // GetDefeatureContext casts the persistent context without a check, so this type has to be in
  // place before any method uses it.
  ReplacePersistentContext(std::make_unique<ZavfynDefeatureContext>(body, *this));
}

ZavDefeatureImpl::~ZavDefeatureImpl() = default;

const ZavString* ZavDefeatureImpl::GetOperatorId() const {
  return &OperatorIdentifiers::ZavDefeatureOpe;
}

ZavfynDefeatureContext& ZavDefeatureImpl::GetDefeatureContext() const {
  return static_cast<ZavfynDefeatureContext&>(*GetPersistentContext());
}

ZavfynDftrRequest& ZavDefeatureImpl::GetRequest() const {
  return GetDefeatureContext().GetRequest();
}

// --- Records ----------------------------------------------------------------------------------------------------

// Names what somebody else owns.
template <class T>
static std::shared_ptr<T> Borrow(T* object) {
  // The empty deleter lets the object stand in a record without being freed with it. The object
  // has to outlive the pointers made here.
  return {object, [](T*) {}};
}

ZavDefeatureInputs ZavDefeatureImpl::GetInputs() const {
  ZavDefeatureInputs inputs{
      GetRequest().faces, stoppingFaces, GetDefeatureContext().IsRecognizeOnly(), Borrow(_Options), {},
      workArea,           workAreaFrozen};
  for (ZavPJexDefeatureSelectionFilter* filter : _Filters) inputs.filters.push_back({Borrow(filter)});
  return inputs;
}

void ZavDefeatureImpl::SetInputs(ZavDefeatureInputs inputs) {
  // Has to come first: _Options and the filters appended below are plain pointers into _Kept,
  // which keeps those objects alive.
  _Kept = std::move(inputs);
  _Options = _Kept.options.get();
  GetRequest().faces = _Kept.faces, stoppingFaces = _Kept.stoppingFaces;
  workArea = _Kept.workArea, workAreaFrozen = _Kept.workAreaFrozen;
  GetRequest().recognizeOnly = _Kept.recognizeOnly;
  for (const ZavDefeatureInputs::Filter& each : _Kept.filters) AppendFilter(each.filter.get());
  ColorizeCells(GetInputBody());
  ZavfynUtilDebug::PutColorOnList(_Kept.faces, 15, 15, 15);
  // Painted after the picked faces, so a face in both lists shows the stopping colour.
  ZavfynUtilDebug::PutColorOnList(stoppingFaces, 15, 8, 0);
}

void ZavDefeatureImpl::DeleteRunOptionsByDestructor(bool on) {
  if (_Kept.options.get() == _Options) return;  // read from a record: its own anyhow
  // Lets go without deleting. A second call with the same options would otherwise destroy them in
  // reset while _Options still points to them.
  _OptionsToDelete.release();
  if (on) _OptionsToDelete.reset(_Options);
}

void ZavDefeatureImpl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavPersistentExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void ZavDefeatureImpl::WriteInput(ZavMathStream& stream) {
  ZavPersistentExtTopOperator::WriteInput(stream);
  ZavWriteInputs(stream, GetInputs());
}

// The statistics are computed from the context at the time of the call, so the values describe a
// run only once it is over.
ZavDefeatureOutputs ZavDefeatureImpl::GetOutputs() const {
  const ZavfynDefeatureContext& context = GetDefeatureContext();
  return {context.GetPropagatedFaces(), context.GetUnremovableFaces(), ZavfynDftrStatistics::Compute(context),
          GetDefeatureContext().GetBehaviourManager().GetChosenIndustry()};
}

// --- Run --------------------------------------------------------------------------------------------------------

int ZavDefeatureImpl::RunPersistentOperator() {
  FYNTraceLevel1or2(TraceNumber, 2);
  // Applies the behaviours for the length of the run. The destructor restores them even when a
  // step throws, as TakeResult does without a defeatured body.
  struct Behaviour {
    ZavfynDftrDRepBehaviourManager& manager;
    explicit Behaviour(ZavfynDftrDRepBehaviourManager& its) : manager(its) { manager.Apply(); }
    ~Behaviour() { manager.Restore(); }
  } const behaviour(GetDefeatureContext().GetBehaviourManager());
  // The first round asks the cleaning to work without bubbles. If TakeResult then fails to put
  // them back, it returns false and everything is prepared again with them left in; otherwise the
  // second round is skipped.
  for (const bool withoutBubbles : {true, false}) {
    Prepare(withoutBubbles);
    for (ZavfynDftrDefeatureEngine* engine : GetDefeatureContext().GetAll<ZavfynDftrDefeatureEngine>()) engine->Run();
    if (TakeResult()) break;
  }
  // Both reports read the statuses left in the context by the last round, so they come after the
  // loop.
  ReportUnremovedFaces();
  WriteReport();
  FYNTraceLevel1or2(TraceNumber, 3);
  return 0;
}

void ZavDefeatureImpl::Prepare(bool withoutBubbles) {
  ZavfynDefeatureContext& context = GetDefeatureContext();
  // Drops the work bodies, engines and faces of an earlier round. TakeResult relies on this, as it
  // takes the first work body in the context for the one prepared in this round.
  context.DeleteAllElements();
  context.SetProgress(0);
  // A copy, because AddFiltersOfEnvironment may switch on draft options, which should hold for
  // this run and not change the caller's options.
  GetRequest().options = *_Options;
  // Overwrites the request's plain pointers before the next line destroys the filters that the
  // previous round owned.
  GetRequest().filters = _Filters;
  _FiltersOfRun.clear();
  AddFiltersOfOptions();
  AddFiltersOfEnvironment();
  // Works on a copy: nulls, duplicates and faces outside the zone drop out here, while the request
  // keeps the list as it was given.
  ZavListPtrZavFace picked = GetRequest().faces;
  picked.RemoveNulls();
  picked.RemoveDuplicates();
  ZavListPtrZavCell foreign;
  for (ZavFace* face : picked)
    if (!GetInputBodyWithCheck()->Contains(face)) foreign.Append(face);
  // The faces are collected first so that the refusal can name them together and not just the
  // first.
  if (!foreign.IsEmpty()) RefuseForeignCells(foreign);
  FindFacesOfZone(picked);

  ZavPersistentBody* cleaned = nullptr;
  if (context.GetSettings()[Settings::RemoveBubbles])
    cleaned = ZavfynDftrHealingUtil::CleanInputBody(context, GetInputPersistentBody(), picked, withoutBubbles);
  // Needs the secondary domains, so it follows the cleaning, and it adds to the stopping faces, so
  // it must also follow FindFacesOfZone, which empties that list.
  FreezeVoids();
  context.PutName(cleaned, "DFTR::INPUT_CLEANED");
  ZavPersistentBody* start = cleaned ? cleaned : GetInputPersistentBody();
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  // Simplifying is optional: without an operator or without a result from it, start stays the
  // cleaned body or the input.
  if (const auto simplify = ZavCreateTopSimpleForms(context.GetFactory(), &data, start->GetBody()))
    if (ZavPersistentBody* simple = infra.RunTopOperatorRethrowingError(simplify.get(), {start}, &context))
      start = simple;
  ZavPersistentBody* live = ZavfynDftrDRepUtil::CreateDRep(context, start);
  context.PutName(live, "DFTR::INPUT_LIVE");
  context.SetProgress(10);
  auto* body = new ZavfynDftrWorkBody(context, live, ZavfynDftrWorkBody::Initial);  // the chain owns it
  ZavListPtrZavPersistentFace identities;
  ZavListPtrZavFace there;
  // The picked faces belong to the input body, so they are followed through their persistent faces
  // to the live body. There they are extended by their neighbours on the same surfaces, and each
  // persistent face found gets its entry to remove.
  infra.GetListOfPersistentFacesInContainer(picked, GetInputPersistentBody(), identities);
  infra.GetListOfPersistentFacesRepresentation(identities, live, there);
  infra.GetListOfPersistentFacesInContainer(WithTheirSurfaces(there, *live), live, identities);
  for (ZavPersistentFace* face : identities) FaceToRemove::FindOrCreate(context, face, true);
  // Created last, when the work body and the faces to remove are ready for the run.
  new ZavfynDftrDefeatureEngine(*body);
}

// Together with the faces that continue them, as the other half of a hole does, and the tips and domes in which they
// end.
ZavListPtrZavFace ZavDefeatureImpl::WithTheirSurfaces(const ZavListPtrZavFace& picked, ZavPersistentBody& live) const {
  const ZavListPtrZavFace stopping = GetDefeatureContext().GetStoppingFacesIn(&live);
  ZavListPtrZavFace all = picked;
  // Goes through the picked faces and not through the growing list. Stopping faces are taken out
  // of what is added, but a picked face stays in the result even if it is one.
  for (const ZavFace* face : picked)
    if (const ZavCellManifold* whole = live.GetBody()->GetLiveBody()->GetCellManifold(face)) {
      ZavListPtrZavFace faces;
      whole->GetFaces(faces);
      all.AppendIfAbsent(faces.Difference(stopping));
    }
  // Starts from the extended list, so that ends next to a continuing face are found as well as
  // those next to a picked one.
  all.AppendIfAbsent(ZavRoundEndsOf(live.GetBody(), all, false).Difference(stopping));
  return all;
}

// Picked faces outside the zone stay like all others there.
void ZavDefeatureImpl::FindFacesOfZone(ZavListPtrZavFace& picked) {
  ZavListPtrZavFace stopping = stoppingFaces;
  // The work area counts only if the environment variable is set to a value other than 0.
  if (!workArea.IsEmpty() && ZavGetEnvInteger("ZavDefeature_EnableWorkArea")) {
    ZavListPtrZavFace all;
    GetInputBody()->GetAllFaces(all);
    // For a body with faces A to D and a work area of A and B, outside is A and B if the area is
    // frozen, otherwise C and D. With A and C picked, C remains in the first case and A in the
    // second.
    const ZavListPtrZavFace outside = workAreaFrozen ? all.Intersection(workArea) : all.Difference(workArea);
    picked.Remove(outside);
    stopping.AppendIfAbsent(outside);
  }
  // A second round comes through here again, so the list must not keep the entries of the first.
  GetRequest().stopping.RemoveAll();
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(stopping, GetInputPersistentBody(),
                                                                GetRequest().stopping);
}

// Inner skins stay as they are, with the rounds and holes on them.
void ZavDefeatureImpl::FreezeVoids() {
  ZavListPtrZavCell faces;
  // Bubbles are left out, as the cleaning and RestoreBubbles deal with them.
  for (const ZavfynDftrSecondaryDomain* each : GetDefeatureContext().GetAll<ZavfynDftrSecondaryDomain>())
    if (!each->IsBubble()) each->GetShell()->GetCells(faces, 2);
  ZavListPtrZavFace frozen;
  for (ZavCell* face : faces) frozen.Append(face->GetAsFace());
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(frozen, GetInputPersistentBody(),
                                                                GetRequest().stopping);
}

void ZavDefeatureImpl::AppendFilter(ZavPJexDefeatureSelectionFilter* filter) {
  if (!filter) return;
  // Dump calls through the result of Of without a check, so a filter without such a form must not
  // get into the list.
  if (!ZavDefeatureFilterForms::Of(filter)) return ZavHoxnull();  // made by somebody else
  _Filters.Append(filter);
}

void ZavDefeatureImpl::AddFilter(std::unique_ptr<ZavPJexDefeatureSelectionFilter> filter) {
  // The request gets the plain pointer and _FiltersOfRun the ownership. The pointer has to be read
  // before the move empties the unique_ptr.
  GetRequest().filters.Append(filter.get());
  _FiltersOfRun.push_back(std::move(filter));
}

void ZavDefeatureImpl::AddFiltersOfOptions() {
  if (_Options->holeRadius.IsOn()) {
    auto filter = std::make_unique<ZavDefeatureHoleSelectionFilter>();
    filter->radius = _Options->holeRadius;
    AddFilter(std::move(filter));
  }
  // One active interval is enough for a fillet filter. All three are copied, so those that are off
  // go along as they are.
  if (_Options->filletRadius.IsOn() || _Options->filletLength.IsOn() || _Options->filletAngle.IsOn()) {
    auto filter = std::make_unique<ZavDefeatureFilletSelectionFilter>();
    filter->radius = _Options->filletRadius;
    filter->length = _Options->filletLength;
    filter->angle = _Options->filletAngle;
    AddFilter(std::move(filter));
  }
}

// Completes the only filter for drafts; without one, drafts are looked for because the environment asks for them.
void ZavDefeatureImpl::AddFiltersOfEnvironment() {
  const ZavListPtrZavPJexDefeatureSelectionFilter drafts = GetRequest().GetFilters(ZavDefeatureFilterForms::Draft);
  // Lists count from 1, so this is the sole entry. With two or more draft filters it is not clear
  // which to complete, and they stay unchanged.
  if (drafts.Size() == 1) ZavApplyDraftVariable(*drafts[1]->GetAsDraftFilter());
  if (!drafts.IsEmpty()) return;
  auto filter = std::make_unique<ZavDefeatureDraftSelectionFilter>();
  // Nothing usable in the variable means that the new filter is dropped and the options stay
  // untouched.
  if (!ZavApplyDraftVariable(*filter)) return;
  AddFilter(std::move(filter));
  GetRequest().options.RecognizeDraft = GetRequest().options.SelectAllFacesFromDraft = true;
}

// --- Outcome ----------------------------------------------------------------------------------------------------

// A body that lost nothing comes back itself, though gaps were closed on the way.
bool ZavDefeatureImpl::TakeResult() {
  ZavfynDefeatureContext& context = GetDefeatureContext();
  const std::vector<ZavfynDftrWorkBody*> bodies = context.GetAll<ZavfynDftrWorkBody>();  // the prepared one first
  const auto found = std::find_if(bodies.begin(), bodies.end(), [](const ZavfynDftrWorkBody* body) {
    return body->GetStatus() == ZavfynDftrWorkBody::Defeatured;
  });
  if (found == bodies.end()) ZAV_THROW(InvalidInternalData);
  // RestoreBubbles may replace defeatured, so the second pointer remembers the body as it was
  // before. If they differ, that one is kept under the name RESULT.OLD.
  ZavfynDftrWorkBody *defeatured = *found, *const withoutBubbles = defeatured;
  const std::vector<FaceToRemove*> faces = context.GetAll<FaceToRemove>();
  const bool isChanged = std::any_of(
      faces.begin(), faces.end(), [](const FaceToRemove* face) { return face->GetStatus() == FaceToRemove::Removed; });
  // Leaves before a result is set, so the next round starts without traces of this one. When
  // nothing was removed, the input is the result and there are no bubbles to restore.
  if (isChanged && !ZavfynDftrHealingUtil::RestoreBubbles(defeatured, *bodies.front())) return false;
  ZavPersistentBody* result = isChanged ? defeatured->GetPersistentBody() : GetInputPersistentBody();
  if (defeatured != withoutBubbles) context.PutName(withoutBubbles->GetPersistentBody(), "DFTR::RESULT.OLD");
  context.PutName(result, "DFTR::RESULT");
  context.CheckInterruption(22309001);
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  // An unchanged body is its own result, and its journal stays empty.
  if (result != GetInputPersistentBody())
    GetPersistentCellInfra()->FillHoxJournal(result, journal.get(), GetInputPersistentBodies());
  SetPersistentBodyResultAndLastJournalResult(result, journal.release());
  context.SetProgress(100);
  return true;
}

// "Hole at (25, 30, 5): The faces around would run through others."
static std::string TellStay(const char* what, const ZavListPtrZavFace& faces, const std::string& reason) {
  std::ostringstream text;
  text << what;
  // Without faces there is no place to name, and the text is just "Hole: " with the reason.
  if (!faces.IsEmpty()) {
    const ZavMathPoint place = faces[1]->GetInnerPoint();
    text << " at (" << place.GetX() << ", " << place.GetY() << ", " << place.GetZ() << ")";
  }
  text << ": " << reason;
  return text.str();
}

static std::vector<std::string> TellWhatStays(const ZavfynDefeatureContext& context, ZavPersistentBody* input) {
  // Indexed by the feature's kind, so the order has to follow the values that GetKind returns.
  static constexpr const char* Names[] = {"Fillet", "Chamfer", "Hole", "Draft", "Lettering", "Slot"};
  std::vector<std::string> all;
  for (const ZavfynDftrRecognizedFeature* feature : context.GetAll<ZavfynDftrRecognizedFeature>())
    if (feature->GetStatus() != ZavfynDftrRecognizedFeature::Removed)
      all.push_back(
          TellStay(Names[static_cast<int>(feature->GetKind())], feature->GetFaces(input, false), feature->GetReason()));
  for (const FaceToRemove* face : context.GetAll<FaceToRemove>()) {
    // Faces of a feature are covered by the feature's own line above; a line for each would tell
    // the same thing again.
    if (face->HasFeature() || face->GetStatus() == FaceToRemove::Removed) continue;
    ZavListPtrZavFace own;
    face->GetFaces(input, own);
    all.push_back(TellStay("Face", own, face->GetReason()));
  }
  return all;
}

// On the result, when all rounds or all chamfers were asked for: each with its name.
static std::vector<std::pair<const char*, ZavFace*>> FindUnknownRibbons(const ZavfynDefeatureContext& context) {
  const std::vector<ZavfynDftrWorkBody*> bodies = context.GetAll<ZavfynDftrWorkBody>();
  // Picks the first defeatured body, like TakeResult. Without one, or in a run that only
  // recognises, the list stays empty.
  const auto last = std::ranges::find(bodies, ZavfynDftrWorkBody::Defeatured, &ZavfynDftrWorkBody::GetStatus);
  const ZavDefeatureRunOptions& options = context.GetRunOptions();
  std::vector<std::pair<const char*, ZavFace*>> found;
  if (last == bodies.end() || context.IsRecognizeOnly()) return found;
  // Recognising alone is not enough: a round left on the result is worth telling only if all of
  // them were selected for removal.
  if (options.RecognizeFillets && options.SelectAllFilletFaces)
    for (ZavFace* face : ZavfynDftrUnknownRounds::Find(**last)) found.emplace_back("Fillet", face);
  if (options.RecognizeChamfers && options.SelectAllChamferFaces)
    for (ZavFace* face : ZavfynDftrUnknownRounds::FindChamfers(**last)) found.emplace_back("Chamfer", face);
  return found;
}

std::string ZavDefeatureImpl::GetReason(const ZavFace* face) const {
  for (const FaceToRemove* each : GetDefeatureContext().GetAll<FaceToRemove>()) {
    ZavListPtrZavFace own;
    // For a removed face the list stays empty, so the test below fails and the search goes on. A
    // face that no entry holds gets an empty reason.
    if (each->GetStatus() != FaceToRemove::Removed) each->GetFaces(GetInputPersistentBody(), own);
    if (own.Contains(face)) return each->GetReason();
  }
  return "";
}

// A warning that shows the faces that should have gone, tells why they stayed, and shows the voids that a run leaves
// alone.
void ZavDefeatureImpl::ReportUnremovedFaces() {
  const ZavfynDefeatureContext& context = GetDefeatureContext();
  const int level = context.GetSettings()[Settings::Warnings];
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  // Clears the warning of an earlier run. Level 1 stops after this, level 2 and above builds a new
  // one, and level 0 leaves the old one in place.
  if (level >= 1) infra.SetLastWarning(std::unique_ptr<ZavError>());
  if (level < 2) return;
  ZavListPtrZavCell left;
  // When only recognising, no face was due to go, so none is listed as left.
  if (!context.IsRecognizeOnly())
    left = ZavListPtrZavCell(FaceToRemove::GetFaces(context, GetResultPersistentBody(), [](const auto& face) {
      return face.GetStatus() != FaceToRemove::Removed;
    }));
  std::vector<std::string> stays;
  if (!left.IsEmpty()) stays = TellWhatStays(context, GetInputPersistentBody());
  for (const auto& [name, face] : FindUnknownRibbons(context))
    if (!left.Contains(face)) {
      left.Append(face);
      stays.push_back(TellStay(name, {face}, "It is not recognised as one that could come off."));
    }
  auto warning = std::make_unique<ZavTopOpInError>("TopOpInDefeature_ERR_9101");
  const SharedPtr<ZavHoxDiagnosis> voids = ZavfynDftrSecondaryDomain::CreateUntouchedDomainsDiagnosis(context);
  if (voids.get()) stays.push_back(voids->GetRequest());  // alone, it is all that the warning says
  // Either diagnosis can be null, when there are no untouched voids or no faces to show, and is
  // then skipped.
  for (const SharedPtr<ZavHoxDiagnosis>& diagnosis : {voids, context.Diagnose("TopOpInDefeature_ERR_9102", left)})
    if (diagnosis.get()) warning->AppendDiagnosis(diagnosis);
  for (const std::string& stay : stays) warning->AddParameter(stay);
  // A warning without a diagnosis has nothing to show and is dropped here.
  if (!warning->GetDiagnoses().empty()) infra.SetLastWarning(std::move(warning), left);
}

void ZavDefeatureImpl::WriteReport() const {
  // The report is written only during a test, and only if the settings ask for it.
  const ZavHoxIsUnderXJW::Test* test = ZavHoxIsUnderXJW::GetTest();
  if (test && GetDefeatureContext().GetSettings()[Settings::HtmlReport])
    ZavfynDftrHtmlReport::Write(*test, ZavfynDftrStatistics::Compute(GetDefeatureContext()),
                                expectedCounts ? &*expectedCounts : nullptr);
}
