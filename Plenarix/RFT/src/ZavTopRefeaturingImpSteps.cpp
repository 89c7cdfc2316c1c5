#include "ZavDefeatureOpe.h"
#include "ZavHoxFeatSpecFilletCst.h"
#include "ZavHoxnull.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRefeatureSeed.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRefeaturingImp.h"
#include "ZavTopRftChecker.h"

#define THROW(Kind) throw ZavTopOpIntError(ZavTopOpIntError::Kind, __FILE__, __LINE__)

using Imp = ZavTopRefeaturingImp;

int Imp::InitInteractiveRefeaturing() {
  Start();
  if (!Guard(_RecognitionTime, [&] { Recognize(_Root); })) THROW(BadTopology);
  if (!Guard(_GraphTime, [&] { BuildGraph(false); })) THROW(BadTopology);
  return 0;
}

void Imp::InitInteractiveRefeaturing_Inc() {
  Start();
}

int Imp::RecognizeInc() {
  if (!_Container) return ZavHoxnull(), 0;
  return Guard(_RecognitionTime, [&] { Recognize(GetCurrentBody()); }) ? 0 : 1;
}

int Imp::BuildGraphInc() {
  if (!_Container) return ZavHoxnull(), 0;
  return Guard(_GraphTime, [&] { BuildGraph(true); }) ? 0 : 1;
}

int Imp::GetNbRekFeatures() const {
  if (_Status != UnderWay) THROW(InvalidInput);
  return _Container->GetNbPersistentSpecs();
}

// --- Off --------------------------------------------------------------------------------------------------------

// Null when it cannot come off.
ZavPersistentBody* Imp::Defeature(ZavPstFeatSpec& spec, ZavPersistentBody* body) {
  ZavListPtrZavPersistentFace identities;
  spec.GetFeatureFaces(identities);
  ZavListPtrZavFace faces, left;
  _Infra->GetListOfPersistentFacesRepresentation(identities, body, faces);
  if (faces.IsEmpty()) return nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto options = ZavCreateDefeatureRunOptions();
  const auto op = ZavCreateDefeatureOpe(GetFactory(), &data, body->GetBody(), options.get());
  op->SetInputFaceList(faces);
  ZavPersistentBody* result = _Infra->RunTopOperator(op.get(), {body});
  if (!result) return nullptr;
  op->GetUnremovableFaceList(left);
  return left.IsEmpty() ? result : nullptr;
}

// Whether the feature can be put back as it was.
bool Imp::Refeature(ZavPstFeatSpec& spec, ZavPersistentBody* before, ZavPersistentBody* without) {
  ZavPersistentBody* again = spec.GetResult(without);
  return ZavTopRftChecker(*_Container, before->GetBody(), without->GetBody()).Check(again->GetBody());
}

// Errors of the seed are the caller's.
void Imp::RefeatureBySeed(ZavPstFeatSpec& spec, ZavPersistentBody* without) {
  ZavHoxFeatSpec* onBody = spec.GetSpec(without);
  if (!_SeedFactory || !onBody->IsATypeOf(ZavRftFeatType_FilletCst)) return;
  ZavRefeatureSeed* seed = _SeedFactory->CreateSeed(static_cast<const ZavHoxFeatSpecFilletCst&>(*onBody));
  if (!seed) return;
  seed->SetDefeaturedBody(without->GetBody());
  _SeedFactory->ReceiveSeed(*seed);
  seed->Compute();
  if (!seed->GetResBody()) return;
  if (!seed->GetResJournal()) THROW(InvalidInput);
  _Infra->CreatePersistentBodyFromJournal(seed->GetResBody(), {without}, seed->GetResJournal());
}

// Null when it cannot come off, or could not be put back.
ZavPersistentBody* Imp::TakeOff(ZavPstFeatSpec& spec, ZavPersistentBody* body) {
  ZavPersistentBody* result = nullptr;
  Guard(_DefeatureTime, [&] { result = Defeature(spec, body); });
  if (!result) return nullptr;
  bool comesBack = false;
  Guard(_RefeatureTime, [&] { comesBack = _OnSeed ? spec.GetSpec(result) != nullptr : Refeature(spec, body, result); });
  return comesBack ? result : nullptr;
}

// A feature that stays leaves the body as it is for the next one.
void Imp::DefeatureNext() {
  ZavPstFeatSpec& spec = _Container->GetPersistentSpec(static_cast<int>(_Defeatured.size()) + 1);
  ZavPersistentBody* const body = GetCurrentBody();
  ZavPersistentBody* result = spec.IsProcessed() ? nullptr : TakeOff(spec, body);
  if (!result && _Mode == ZavRftModeType_Strict) THROW(BadTopology);
  const auto comesOff = [&](ZavPstFeatSpec& piece) { return TakeOff(piece, body) != nullptr; };
  if (!result && !spec.IsProcessed() && spec.KeepPieces(comesOff)) result = TakeOff(spec, body);
  if (result && _OnSeed) RefeatureBySeed(spec, result);
  if (!result) spec.MarkProcessed();
  _Defeatured.push_back(result ? result : body);
}

void Imp::DefeatureAll() {
  if (_Status != UnderWay || !_Defeatured.empty()) THROW(InvalidInput);
  while (static_cast<int>(_Defeatured.size()) < _Container->GetNbPersistentSpecs()) DefeatureNext();
}

// --- And how to put them back -----------------------------------------------------------------------------------

void Imp::GetRootDftBodyAndSpec(int index, ZavRftStatusType& status, ZavHoxFeatSpec*& spec) {
  spec = nullptr;
  status = ZavRftStatusType_Available;
  if (!_Container || index < 1 || index > _Container->GetNbPersistentSpecs()) return;
  while (static_cast<int>(_Defeatured.size()) < index) DefeatureNext();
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
  ZavPersistentBody* known = _Infra->GetPersistentBodyFromBody(body);
  if (!known) return ZavHoxnull();
  spec = feature.GetSpec(known);
}

void Imp::SetFeatureResult(int index, ZavBody* body, ZavBody* result, ZavHoxJournalList* journal) {
  if (!_Container || index < 1 || index > _Container->GetNbPersistentSpecs()) THROW(InvalidInput);
  ZavPersistentBody* known = _Infra->GetPersistentBodyFromBody(body);
  if (!known || !result || !journal) return ZavHoxnull();
  _Infra->CreatePersistentBodyFromJournal(result, {known}, journal);
}
