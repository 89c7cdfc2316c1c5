/*
 * Runs an operator's implementation and answers questions about its outcome. Calls go through
 * Forward, which reports a missing implementation and gives a neutral answer instead. Run is the
 * entry that keeps the journal in step: it notes in _Reports which span of the journal belongs to
 * the present result, and GetResult with a journal and BasicCheckJournal rely on that span. A
 * direct call of RunOperator does not update it. LoadInOutput builds the surroundings in which a
 * recorded operator can be made again.
 */
#include "ZavTopOperator.h"

#include <sstream>

#include "HoxTkCompatCtx.h"
#include "OwnErrors.h"
#include "StopRequest.h"
#include "ZavCellManifoldsManager.h"
#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavExtHoxReplay.h"
#include "ZavGeoFactory.h"
#include "ZavHoxCellTracker.h"
#include "ZavHoxDiagnosis.h"
#include "ZavHoxOutput.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavHoxnull.h"
#include "ZavMathStream.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopCheckJournal.h"
#include "ZavTopOpInError.h"

ZavTopOperator::ZavTopOperator(ZavGeoFactory* factory, const ZavTopData& data,
                               std::unique_ptr<ZavExtTopOperator> implementation)
    : _Factory(factory), _TopData(data), _Implementation(std::move(implementation)) {
  // Without an implementation the data is kept in _TopData alone.
  if (!_Implementation) return;
  _Implementation->SetTopData(data);
  // A null behavior is not passed on, so it does not replace one that the implementation may hold.
  if (data.GetDRepBehavior()) _Implementation->SetDRepBehavior(data.GetDRepBehavior());
}

ZavTopOperator::~ZavTopOperator() = default;

ZavHoxVirtualMetaClass& ZavTopOperator::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavTopOperator", &ZavHoxVirtual::StaticMetaClass());
  return metaClass;
}

// Calls the implementation, or reports the null condition and gives the neutral answer.
template <class Answer, class Call>
static Answer Forward(ZavExtTopOperator* implementation, Answer neutral, Call call) {
  if (implementation) return call(*implementation);
  ZavHoxnull();
  return neutral;
}
template <class Call>
static void Forward(ZavExtTopOperator* implementation, Call call) {
  if (implementation)
    call(*implementation);
  else
    ZavHoxnull();
}

// Fronts may ask another one than their implementation, which is why the question is theirs.
static ZavBody* ResultOf(const ZavTopOperator& op) {
  // GetResult is virtual but not const, while the checks that need it are const. The cast lets
  // them reach the override.
  return const_cast<ZavTopOperator&>(op).GetResult();
}

int ZavTopOperator::Run() {
  ZavHoxJournalList* const journal = GetJournal();
  // Without a journal there is nothing to settle. _Reports stays as it is, even if RunOperator
  // takes over a journal from the implementation.
  if (!journal) return RunOperatorOrNoteErrors();
  const std::int64_t start = journal->GetLastNumber();
  // The journal tells of the run whose result is there: the last one, or none after a failure.
  const auto settle = [&](bool succeeded) {
    // The end is read after the run. If the last number was 10 before and is 14 now, the span is
    // {10, 14}.
    const ZavHoxJournalList::Span reports{start, journal->GetLastNumber()};
    if (!succeeded) journal->RemoveReports(reports);
    // A failed run may leave the result of an earlier one in place. The reports of that earlier
    // run are then still right and must stay.
    if (!succeeded && RequireExtensible() && ResultOf(*this)) return;
    // Here the earlier result was replaced or is gone, so its reports go as well.
    journal->RemoveReports(_Reports);
    _Reports = succeeded ? reports : ZavHoxJournalList::Span();
  };
  try {
    const int status = RunOperatorOrNoteErrors();
    settle(status == 0);
    return status;
  } catch (...) {
    // Settled before the error passes on, so that the journal does not keep reports of a run that
    // was broken off.
    settle(false);
    throw;
  }
}

int ZavTopOperator::RunOperatorOrNoteErrors() {
  if (!GetFailsafeMode()) return RunOperator();
  // Emptied first, so that the diagnoses tell of this run alone.
  _FailsafeDiagnoses.clear();
  HoxTkCompatCtx guard;
  // Starts as a failure: if an error ends the guarded call, the assignment is never reached and 1
  // is returned.
  int status = 1;
  const ZavError* reason = nullptr;
  if (!guard.Run([&] { status = RunOperator(); }))
    reason = guard.GetError();
  else if (status != 0)
    HasConsistentResult(reason);
  // For a plain bad status HasConsistentResult was asked for the reason only and its answer
  // ignored. The base gives none, so there is no diagnosis then; ZavPersistentOperator gives its
  // last error.
  if (reason)
    _FailsafeDiagnoses.push_back(
        SharedPtr<ZavHoxDiagnosis>::Take(new ZavHoxDiagnosis(reason->GetKey(), reason->GetCatalogue())));
  return status;
}

int ZavTopOperator::RunOperator() {
  // The neutral answer is -1 rather than 0, so Run treats a missing implementation as a failed
  // run.
  return Forward(RequireExtensible(), -1, [this](auto& implementation) {
    // A named local lives until the run is over; a temporary would be gone before the run starts.
    const StopRequest asked([&] { implementation.StopIfAsked(); });
    const int status = WithOwnErrors([&] { return implementation.RunOperator(); });
    // Some results come with a journal where the caller has none.
    if (!GetJournal()) _TopData.SetJournal(implementation.GetTopData().GetJournal());
    return status;
  });
}

ZavBody* ZavTopOperator::GetResult() {
  return Forward(RequireExtensible(), static_cast<ZavBody*>(nullptr),
                 [](auto& implementation) { return implementation.GetResult(); });
}

void ZavTopOperator::SetDRepBehavior(ZavDRepBehavior* behavior) {
  Forward(RequireExtensible(), [&](auto& implementation) { implementation.SetDRepBehavior(behavior); });
}
ZavDRepBehavior* ZavTopOperator::GetDRepBehavior() const {
  return Forward(RequireExtensible(), static_cast<ZavDRepBehavior*>(nullptr),
                 [](auto& implementation) { return implementation.GetDRepBehavior(); });
}
void ZavTopOperator::SetWarningMode(int mode) {
  Forward(RequireExtensible(), [&](auto& implementation) { implementation.SetWarningMode(mode); });
}
int ZavTopOperator::GetWarningMode() const {
  return Forward(RequireExtensible(), 0, [](auto& implementation) { return implementation.GetWarningMode(); });
}
const ZavString* ZavTopOperator::GetKindIdentifier() const {
  return Forward(RequireExtensible(), static_cast<const ZavString*>(nullptr),
                 [](auto& implementation) { return implementation.GetOperatorId(); });
}
// An operator counts as not recordable unless a subclass says otherwise. The two numbers are left
// untouched.
ZavExtHoxReplay* ZavTopOperator::IsRecordable(short&, short&) {
  return nullptr;
}

void ZavTopOperator::RequireDefinitionOfInputAndOutputObjects() {
  Forward(RequireExtensible(), [](auto& implementation) { implementation.RequireDefinitionOfInputAndOutputObjects(); });
}
void ZavTopOperator::WriteInput(ZavMathStream& stream) {
  Forward(RequireExtensible(), [&](auto& implementation) { implementation.WriteInput(stream); });
}
void ZavTopOperator::Dump(ZavHoxOutput& output) {
  Forward(RequireExtensible(), [&](auto& implementation) { implementation.Dump(output); });
}
void ZavTopOperator::DumpOutput(ZavHoxOutput& output) {
  Forward(RequireExtensible(), [&](auto& implementation) { implementation.DumpOutput(output); });
}
int ZavTopOperator::CheckInput(ZavHoxOutput& output) {
  return Forward(RequireExtensible(), 0, [&](auto& implementation) { return implementation.CheckInput(output); });
}
int ZavTopOperator::CheckOutput(ZavHoxOutput& output) {
  return Forward(RequireExtensible(), 0, [&](auto& implementation) { return implementation.CheckOutput(output); });
}

// Compares the numbers of cells for dimensions 0 to 3 and stops at the first difference. With 12
// recorded cells of dimension 1 and 11 now, it writes "11 instead of 12" and answers false. Two
// missing bodies count as equal; if just one is missing the answer is false without a message.
bool ZavTopOperator::ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output) {
  const ZavBody* reference = recorded ? recorded->GetOutputBody() : nullptr;
  const ZavBody* result = GetResult();
  if (!reference || !result) return reference == result;
  for (int dimension = 0; dimension <= 3; ++dimension) {
    if (reference->GetNbCells(dimension) == result->GetNbCells(dimension)) continue;
    output << "Cells of dimension " << dimension << ": " << result->GetNbCells(dimension) << " instead of "
           << reference->GetNbCells(dimension) << "\n";
    return false;
  }
  return true;
}

void ZavTopOperator::SetHoxXJWScaleManager(ZavHoxXJWScaleManager* manager) {
  // Owns the manager until an implementation takes it. If there is none, release is not called and
  // the manager is deleted here.
  std::unique_ptr<ZavHoxXJWScaleManager> owned(manager);
  Forward(RequireExtensible(), [&](auto& implementation) { implementation.SetHoxXJWScaleManager(owned.release()); });
}

// --- What a program asks of any operator ------------------------------------------------------------------------

void ZavTopOperator::GetFailsafeDiagnosis(ZavListPtrZavHoxDiagnosis& diagnoses) const {
  // The next failsafe run empties _FailsafeDiagnoses, so callers should read the pointers before
  // it.
  for (const auto& diagnosis : _FailsafeDiagnoses) diagnoses.Append(diagnosis.get());
}

ZavExtTopOperator* ZavTopOperator::GetExtensible(bool require) const {
  // With require false a missing implementation simply gives null, without going through
  // RequireExtensible.
  return _Implementation || !require ? _Implementation.get() : RequireExtensible();
}

void ZavTopOperator::EnableInterrupt(InterruptCheck check) {
  Forward(RequireExtensible(), [&](auto& implementation) { implementation.SetInterruptCheck(std::move(check)); });
}

void ZavTopOperator::SetSoftwareConfiguration(ZavSoftwareConfiguration* configuration) {
  // Kept here as well as in the implementation, so the two must be changed together.
  _TopData.SetSoftwareConfiguration(configuration);
  Forward(RequireExtensible(), [&](auto& implementation) { implementation.SetSoftwareConfiguration(configuration); });
}

void ZavTopOperator::GetInputObjectsForJournal(bool& defined, ZavListPtrZavGeometry& objects,
                                               int checkJournalType) const {
  ZavExtTopOperator* implementation = RequireExtensible();
  // Only the flag is set in this case; the list of objects stays as the caller gave it.
  if (!implementation) return ZavHoxnull(), void(defined = false);
  if (!implementation->IsFullyDefinedForInputAndOutputObjects())
    implementation->RequireDefinitionOfInputAndOutputObjects();
  // Asked again, because the request above may not have led to a full definition. The objects are
  // fetched either way, so callers have to look at the flag.
  defined = implementation->IsFullyDefinedForInputAndOutputObjects();
  implementation->GetInputObjects(checkJournalType, objects);
}

// Takes the bodies among the input objects and skips other geometry. A body that was given twice
// is listed once, and the second list is not touched.
void ZavTopOperator::ReadInputBodies(ZavListPtrZavBody& toCopy, ZavListPtrZavBody&) const {
  bool defined = false;
  ZavListPtrZavGeometry objects;
  GetInputObjectsForJournal(defined, objects, 0);
  for (ZavGeometry* object : objects)
    if (ZavBody* body = ZavCast<ZavBody>(object)) toCopy.AppendIfAbsent(body);
}

ZavBody* ZavTopOperator::GetResult(ZavHoxJournalList* journal) {
  ZavBody* result = GetResult();
  // Copies only the span of the last run, and not into the operator's own journal, where the
  // reports would appear twice.
  if (result && journal && GetJournal() && journal != GetJournal()) GetJournal()->Duplicate(journal, _Reports);
  return result;
}

bool ZavTopOperator::GivesValidJournalAsResult(ZavHoxJournalList** journal) const {
  if (journal) *journal = GetJournal();
  return GetJournal() != nullptr;
}

bool ZavTopOperator::HasConsistentResult(const ZavError*& reason) const {
  reason = nullptr;
  // The implementation is tested first, so that asking for the result does not report a null
  // condition. The reason stays null here even when the answer is false.
  return RequireExtensible() && ResultOf(*this) && BasicCheckJournal(nullptr) == 0;
}

// Counts the cells that the last run's reports end in but the result does not contain. If they end
// in cells 5 and 8 and a surface, and the result has only 5, the answer is 1: the surface is no
// cell and is skipped. Without a result or a journal there is nothing to compare and the answer is
// 0.
int ZavTopOperator::BasicCheckJournal(ZavHoxOutput* output) const {
  const ZavBody* result = RequireExtensible() ? ResultOf(*this) : nullptr;
  if (!result || !GetJournal()) return 0;
  ZavListPtrZavGeometry lasts;
  GetJournal()->FindAllLastGeometry(lasts, _Reports);
  int missing = 0;
  for (ZavGeometry* object : lasts) {
    const ZavCell* cell = ZavCast<ZavCell>(object);
    if (!cell || result->Contains(cell)) continue;
    ++missing;
    if (output) *output << "The result lacks the cell " << cell->GetTag() << " of the journal\n";
  }
  return missing;
}

// The first warning gives the message and is also among the diagnoses: warnings A and B give an
// error A with diagnoses A and B. ZavPersistentOperator needs this, since it takes over the
// diagnoses but not the message.
std::unique_ptr<ZavTopOpInError> ZavTopOperator::GetWarning() const {
  const ZavExtTopOperator* implementation = RequireExtensible();
  if (!implementation || implementation->GetWarnings().empty()) return nullptr;
  const ZavHoxDiagnosis& first = *implementation->GetWarnings().front();
  auto warning = std::make_unique<ZavTopOpInError>(first.GetKey(), first.GetCatalogue());
  for (ZavHoxDiagnosis* each : implementation->GetWarnings())
    warning->AppendDiagnosis(SharedPtr<ZavHoxDiagnosis>(each));
  return warning;
}
void ZavTopOperator::AppendWarning(ZavHoxDiagnosis* warning) {
  Forward(RequireExtensible(), [&](auto& implementation) { implementation.AppendWarning(warning); });
}
void ZavTopOperator::RemoveAllWarning() {
  Forward(RequireExtensible(), [](auto& implementation) { implementation.RemoveAllWarnings(); });
}

void ZavTopOperator::CreateManifolds(const ZavListPtrZavBody& origins, ZavBody* body, const ZavHoxJournalList* cells,
                                     ZavHoxJournalList* manifolds) {
  if (!body) return ZavHoxnull();
  ZavCellManifoldsManager manager(body, origins, cells);
  // The manager gets clones, so the operator keeps its agents for further calls.
  for (const auto& agent : _Agents) manager.AddAgent(agent->Clone());
  manager.CreateImageManifolds(manifolds);
}
HRESULT ZavTopOperator::AppendDeclarativeManifoldAgent(std::unique_ptr<ZavDeclarativeManifoldAgent> agent) {
  // Null is refused here because CreateManifolds clones the agents without testing them.
  if (!agent) return E_FAIL;
  _Agents.push_back(std::move(agent));
  return S_OK;
}

std::unique_ptr<ZavHoxCellTracker> ZavTopOperator::CreateCellTracker() {
  // The result is not even asked for when tracking is off.
  const ZavBody* result = _TracksCells ? GetResult() : nullptr;
  if (!result) return nullptr;
  auto tracker = ZavCreateCellTracker(GetSoftwareConfiguration());
  tracker->Init(result, GetJournal());
  return tracker;
}

// --- Replay -----------------------------------------------------------------------------------------------------

ZavBody* ZavTopOperator::Recorded::GetBody(int i) const {
  // Counts from 1 and counts bodies only. For the inputs face, A, B, where A and B are bodies,
  // GetBody(2) passes A with i at 1 and returns B when i reaches 0. An index of 0 or beyond the
  // last body gives null.
  for (ZavGeometry* object : inputs)
    if (ZavBody* body = ZavCast<ZavBody>(object); body && --i == 0) return body;
  return nullptr;
}

namespace {
// The surroundings of a replayed operator.
struct Surroundings : ZavHoxVirtual {
  // Has to stand before the journal, which is given its address: members are made in this order
  // and destroyed in the reverse one.
  ZavSoftwareConfiguration configuration;
  ZavHoxJournalList journal{&configuration};
  ZavGeoFactory factory;
};
}  // namespace

bool ZavTopOperator::LoadInOutput(ZavMathStream& stream, Recorded& recorded, double scale) {
  if (!stream.GetReplay()) return ZavHoxnull(), false;  // nobody would keep what is read
  auto surroundings = std::make_unique<Surroundings>();
  // Within a session its factory and configuration are used, so the operator works on the live
  // objects. The journal comes from the new surroundings in both cases.
  const ZavExtHoxReplay::Session* session = stream.GetReplay()->GetSession();
  ZavGeoFactory* factory = session ? session->factory : &surroundings->factory;
  ZavSoftwareConfiguration* configuration = session ? session->configuration : &surroundings->configuration;
  std::string model;
  stream.OpenReadStreamHeader(1, "Inputs");
  // Read in a session too, since it stands before the objects in the stream, but its text is then
  // not used.
  stream.ReadString(model, "Model");
  std::istringstream text(model);
  // The model must be in the factory before ReadObjects, which is given that factory to find the
  // recorded objects. The scale matters only here.
  if (!session) factory->Read(text, scale);
  stream.ReadObjects(*factory, recorded.inputs, "Objects");
  if (recorded.inputs.Contains(nullptr)) ZAV_THROW(InvalidInputData);  // an object that the model does not have
  std::unique_ptr<ZavHoxVirtual> keeper;
  ZavDRepBehavior* behavior = ZavDRepBehavior::Read(stream, configuration, keeper);
  std::string levels;
  // A session's configuration belongs to the session and is not overwritten by recorded levels.
  // Outside one the levels are optional, hence the look ahead.
  if (!session && stream.IsNext("Configuration") && stream.ReadString(levels, "Configuration"))
    *configuration = ZavSoftwareConfiguration(levels.data(), levels.size());
  stream.CloseReadStreamHeader();

  recorded.factory = factory;
  // The data points into the surroundings, which therefore have to outlive this call.
  recorded.data = ZavTopData(configuration, &surroundings->journal);
  recorded.data.SetDRepBehavior(behavior);
  if (keeper) stream.GetReplay()->AddToolsToDelete(std::move(keeper));
  // The replay takes ownership. Moving the unique_ptr does not move the object itself, so the
  // pointers stored in the record stay valid. If something throws earlier, the surroundings are
  // deleted on the way out.
  stream.GetReplay()->AddToolsToDelete(std::move(surroundings));
  return true;
}

void ZavTopOperator::DefineInputAndOutputObjects(const ZavListPtrZavGeometry& inputs) {
  Forward(RequireExtensible(), [&](auto& implementation) {
    // Stays false while objects are added. If that throws, the definition does not count as
    // complete, and GetInputObjectsForJournal asks the implementation for it.
    implementation.SetFullyDefinedForInputAndOutputObjects(false);
    for (ZavGeometry* object : inputs) implementation.AddInputObject(object);
    implementation.SetFullyDefinedForInputAndOutputObjects(true);
  });
}
