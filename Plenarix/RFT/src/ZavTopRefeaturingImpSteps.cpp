/*
 * Takes the recognized features off one after another and tells a caller how to put them back.
 * Each spec in the container gets its turn by number, and _Defeatured receives one body per turn,
 * so entry i - 1 is the body after spec i. A feature counts as gone only if it can be specified
 * again on the body without it and, unless a seed does that work, rebuilt there and checked. The
 * interactive calls run from an Init method through DefeatureAll or GetRootDftBodyAndSpec to
 * SetFeatureResult.
 */
#include "ZavDefeatureOpe.h"
#include "ZavHoxFeatSpecFilletCst.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRefeatureSeed.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRefeaturingImp.h"
#include "ZavTopRftChecker.h"

#define THROW(Kind) throw ZavTopOpIntError(ZavTopOpIntError::Kind, __FILE__, __LINE__)

using Imp = ZavTopRefeaturingImp;

int Imp::InitInteractiveRefeaturing() {
  Start(false);
  if (!Guard(_RecognitionTime, [&] { Recognize(_Root); })) THROW(BadTopology);
  if (!Guard(_GraphTime, [&] { BuildGraph(false); })) THROW(BadTopology);
  return 0;
}

// Only starts. The caller then alternates RecognizeInc and BuildGraphInc, in that order, since the
// graph is built from the builders that recognition leaves.
void Imp::InitInteractiveRefeaturing_Inc() {
  Start(true);
}

int Imp::RecognizeInc() {
  if (!_Container) return ZavHoxnull(), 0;
  // Failure is returned as 1 and not thrown, unlike in InitInteractiveRefeaturing.
  return Guard(_RecognitionTime, [&] { Recognize(GetCurrentBody()); }) ? 0 : 1;
}

int Imp::BuildGraphInc() {
  if (!_Container) return ZavHoxnull(), 0;
  return Guard(_GraphTime, [&] { BuildGraph(true); }) ? 0 : 1;
}

// The number can grow while features come off, because fillets that stay or get another turn are
// given new specs.
int Imp::GetNbRekFeatures() const {
  if (_Status != UnderWay) THROW(InvalidInput);
  return _Container->GetNbPersistentSpecs();
}

// --- Off --------------------------------------------------------------------------------------------------------

void Imp::Trace(const char* what, const ZavPersistentBody* body) {
  if (IsDebugMode())
    ZavHoxOutput::GetOut() << "\nZavTopRefeaturingImp::" << what << " = " << body->GetBody()->GetTag() << "\n";
}

// What became of the body's cells while a feature went and came back.
void Imp::DumpJournal(ZavPersistentBody* before, ZavPersistentBody* without, ZavPersistentBody* again) const {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  _Infra->FillHoxJournal(without, &journal, {before});
  _Infra->FillHoxJournal(again, &journal, {without});
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "\nConcatJournal avant Tass\n";
  journal.Dump(out);
  journal.Tass();
  out << "\nConcatJournal apres Tass\n";
  journal.Dump(out);
}

// Null when it cannot come off.
ZavPersistentBody* Imp::Defeature(ZavPstFeatSpec& spec, ZavPersistentBody* body) {
  Trace("Defeature : InputBody", body);
  ZavListPtrZavPersistentFace identities;
  spec.GetFeatureFaces(identities);
  ZavListPtrZavFace faces, left;
  _Infra->GetListOfPersistentFacesRepresentation(identities, body, faces);
  // None of the feature's faces is left on this body, so there is nothing to take off.
  if (faces.IsEmpty()) return nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto options = ZavCreateDefeatureRunOptions();
  (spec.GetSpecType() == ZavRftFeatType_FilletCst) ? options->SetRecognizeFillets(true)
                                                   : options->SetRecognizeHoles(true);
  const auto op = ZavCreateDefeatureOpe(GetFactory(), &data, body->GetBody(), options.get());
  op->SetInputFaceList(faces);
  op->SetWorkArea(faces, false);
  ZavPersistentBody* result = _Infra->RunTopOperator(op.get(), {body});
  if (!result) return nullptr;
  op->GetUnremovableFaceList(left);
  // A feature that goes only in part counts as one that stays, and the body made so far isn't
  // used.
  if (!left.IsEmpty()) return nullptr;
  Trace("Defeature : ResBody", result);
  return result;
}

// What a caller has made of a body without the feature, in however many steps.
void Imp::AcceptResult(const ZavPstFeatSpec& spec, ZavPersistentBody* before, ZavPersistentBody* without,
                       ZavBody* result, const ZavHoxJournalList* journal) {
  // The work is done on a copy, so Tass doesn't touch the caller's journal.
  ZavHoxJournalList whole(GetSoftwareConfiguration());
  journal->Duplicate(&whole);
  whole.Tass();
  ZavPersistentBody* again = _Infra->CreatePersistentBodyFromJournal(result, {without}, &whole);
  ZavTopRftChecker(*_Container, before, without, again).Identify(spec);
}

// Errors of the seed are the caller's.
void Imp::RefeatureBySeed(ZavPstFeatSpec& spec, ZavPersistentBody* before, ZavPersistentBody* without) {
  ZavHoxFeatSpec* onBody = spec.GetSpec(without);
  // Seeds are made for fillets only; holes pass through without one.
  if (!_SeedFactory || !onBody->IsATypeOf(ZavRftFeatType_FilletCst)) return;
  ZavRefeatureSeed* seed = _SeedFactory->CreateSeed(static_cast<const ZavHoxFeatSpecFilletCst&>(*onBody));
  if (!seed) return;
  seed->SetDefeaturedBody(without->GetBody());
  _SeedFactory->ReceiveSeed(*seed);
  seed->Compute();
  // A seed without a spec or body has declined, and nothing is recorded. With both it must also
  // bring a journal, for without that the new cells can't be traced to the old ones.
  if (!seed->GetSpec() || !seed->GetResBody()) return;
  if (!seed->GetResJournal()) THROW(InvalidInput);
  AcceptResult(spec, before, without, seed->GetResBody(), seed->GetResJournal());
}

// Null when it cannot come off, or could not be put back as it was.
ZavPersistentBody* Imp::TakeOff(ZavPstFeatSpec& spec, ZavPersistentBody* body) {
  ZavPersistentBody *without = nullptr, *again = nullptr;
  Guard(_DefeatureTime, [&] { without = Defeature(spec, body); });
  if (!without) return nullptr;
  // With seeds the caller rebuilds the feature, so it is enough that a spec can be made on the
  // body without it.
  if (_OnSeed) return Guard(_RefeatureTime, [&] { spec.GetSpec(without); }) ? without : nullptr;
  Guard(_RefeatureTime, [&] { again = spec.GetResult(without); });
  if (!again) return nullptr;
  Trace("Refeature : ResBody", again);
  if (_IsRun) DumpJournal(body, without, again);
  const ZavTopRftChecker checker(*_Container, body, without, again);
  bool isAsBefore = false;
  Guard(_CheckTime, [&] { isAsBefore = checker.Check(); });
  // The rebuilt body serves for the check alone; work goes on with the one without the feature.
  return isAsBefore ? without : nullptr;
}

// What stays leaves the body as it is for the next one. Where others follow, it may come off after them.
void Imp::DefeatureNext(bool othersFollow) {
  ZavPstFeatSpec& spec = _Container->GetPersistentSpec(static_cast<int>(_Defeatured.size()) + 1);
  ZavPersistentBody *const body = GetCurrentBody(), *left = body;
  // Pieces add up: each is taken from the body that the one before it left. A piece that fails
  // leaves that body as it was for the next.
  const auto comesOff = [&](ZavPstFeatSpec& piece) {
    ZavPersistentBody* without = TakeOff(piece, left);
    if (without) left = without;
    return without != nullptr;
  };
  const bool mayStay = othersFollow || _Mode == ZavRftModeType_Lenient;
  if (!spec.IsProcessed() && !spec.TakeOff(body, comesOff, mayStay)) {
    // Only a strict caller asking for a single feature gets here, since DefeatureAll and the full
    // run let it stay for now and judge at the end.
    if (!mayStay) THROW(BadTopology);
    spec.MarkProcessed();
  }
  if (!spec.IsProcessed() && _OnSeed) RefeatureBySeed(spec, body, left);
  // A feature that stays gets an entry too, with the unchanged body, or numbers and bodies would
  // no longer match.
  _Defeatured.push_back(left);
  if (!spec.IsProcessed()) TryNeighborsAgain(spec);
}

// Rounds that stayed may come off once those that ran over them in their corners are gone.
void Imp::TryNeighborsAgain(const ZavPstFeatSpec& off) {
  ZavListPtrZavPersistentFace gone, faces;
  off.GetFeatureFaces(gone);
  // Counting down from the number at the start skips the specs that TryAgain adds at the end.
  // TakeAllOff reads the number afresh on each turn and so still reaches them.
  for (int i = _Container->GetNbPersistentSpecs(); i > 0; --i) {
    ZavPstFeatSpec& staying = _Container->GetPersistentSpec(i);
    if (!staying.IsProcessed()) continue;
    staying.GetFeatureFaces(faces);
    if (!faces.Intersection(gone).IsEmpty()) staying.TryAgain();
  }
}

void Imp::DefeatureAll() {
  // Everything has to be still on the body: after GetRootDftBodyAndSpec has taken one feature off,
  // this call is refused.
  if (_Status != UnderWay || !_Defeatured.empty()) THROW(InvalidInput);
  TakeAllOff();
  RefuseToLeaveSome();
}

void Imp::TakeAllOff() {
  while (static_cast<int>(_Defeatured.size()) < _Container->GetNbPersistentSpecs()) DefeatureNext(true);
}

void Imp::RefuseToLeaveSome() const {
  // Judged only after all turns are over, since a fillet that stayed at first may have gone later.
  // Its old spec is still marked but empty, and so raises no error.
  for (int i = 1; _Mode == ZavRftModeType_Strict && i <= _Container->GetNbPersistentSpecs(); ++i) {
    const ZavPstFeatSpec& spec = _Container->GetPersistentSpec(i);
    ZavListPtrZavPersistentFace staying;  // nothing of one that got another turn
    if (spec.IsProcessed()) spec.GetFeatureFaces(staying);
    if (!staying.IsEmpty()) THROW(BadTopology);
  }
}

// --- And how to put them back -----------------------------------------------------------------------------------

void Imp::GetRootDftBodyAndSpec(int index, ZavRftStatusType& status, ZavHoxFeatSpec*& spec) {
  spec = nullptr;
  status = ZavRftStatusType_Available;
  // A wrong number gives no spec and no error here. For a valid one, all features before it go
  // first: asking for 3 when one is off takes off 2 and then 3.
  if (!_Container || index < 1 || index > _Container->GetNbPersistentSpecs()) return;
  while (static_cast<int>(_Defeatured.size()) < index) DefeatureNext(false);
  ZavPstFeatSpec& feature = _Container->GetPersistentSpec(index);
  if (feature.IsProcessed())
    status = ZavRftStatusType_Kept;
  else
    spec = feature.GetSpec(_Defeatured[static_cast<std::size_t>(index) - 1]);
}

void Imp::GetUpdatedSpec(int index, ZavBody* body, ZavRftStatusType& status, ZavHoxFeatSpec*& spec) {
  spec = nullptr;
  status = ZavRftStatusType_Available;
  if (!_Container || index < 1 || index > _Container->GetNbPersistentSpecs()) THROW(InvalidInput);
  ZavPstFeatSpec& feature = _Container->GetPersistentSpec(index);
  if (feature.IsProcessed()) {
    status = ZavRftStatusType_Kept;
    return;
  }
  // The spec is wanted on a body that the caller has reached by putting other features back, so
  // that body must be known to the infrastructure.
  ZavPersistentBody* known = _Infra->GetPersistentBodyFromBody(body);
  if (!known) return ZavHoxnull();
  spec = feature.GetSpec(known);
}

void Imp::SetFeatureResult(int index, ZavBody* body, ZavBody* result, ZavHoxJournalList* journal) {
  ZavHoxOutput::GetOut() << "\n Dump avant SetFeatureResult\n";
  // The feature must have had its turn already, hence the bound by _Defeatured and not by the
  // number of specs.
  if (!_Container || index < 1 || index > static_cast<int>(_Defeatured.size())) THROW(InvalidInput);
  ZavPersistentBody* known = _Infra->GetPersistentBodyFromBody(body);
  if (!known || !result || !journal) return ZavHoxnull();
  AcceptResult(_Container->GetPersistentSpec(index), GetBodyBefore(index), known, result, journal);
  ZavHoxOutput::GetOut() << "\n Dump apres SetFeatureResult\n";
}
