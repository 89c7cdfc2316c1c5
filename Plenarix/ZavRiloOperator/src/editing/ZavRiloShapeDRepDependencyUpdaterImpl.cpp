/*
 * Takes features off the input body at the given faces, lets the caller edit what is left, and
 * builds the features again on the edited body. Without an edit, a run returns a copy of the bared
 * body; after AppendIntermediateBody, a run goes through RunRedo. _Bared is kept between runs,
 * since the edit may have begun on its cells. For a record, the removal and such an edit are put
 * into one journal that begins on the input.
 */
#include "ZavRiloShapeDRepDependencyUpdaterImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynInputs.h"
#include "ZavfynLiveContext.h"
#include "ZavfynRemoveFeatureSettings.h"

using Impl = ZavRiloShapeDRepDependencyUpdaterImpl;

Impl::ZavRiloShapeDRepDependencyUpdaterImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                            ZavSoftwareConfiguration* configuration,
                                            const ZavListPtrZavFace& movingFaces)
    : ZavRiloShapeExtTopOperator(factory, bodies, configuration) {
  SetInputFacesToModify(movingFaces);
}

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeDRepDependencyUpdater;
}

void Impl::AppendIntermediateBody(ZavBody* body, const ZavHoxJournalList* journal) {
  // The journal is copied, so the caller's may go away after this call. Without one, the journal
  // of an earlier edit is still dropped. The set of inputs has changed, so its definition no
  // longer counts as complete.
  _Intermediate = body;
  _Journal.RemoveAll();
  if (journal) journal->Duplicate(&_Journal);
  SetFullyDefinedForInputAndOutputObjects(false);
}

int Impl::RunPersistentOperator() {
  // The removal is done once and then reused. If an edit was given before the first run, as the
  // replay loader does, removal and rebuilding both take place in this run.
  if (!_Bared && !RunRemove()) return 1;
  // A copy with the same cells goes out, while _Bared stays as the base for a later RunRedo.
  ZavPersistentBody* result = _Intermediate ? RunRedo() : GetLiveInfra().CreatePersistentBodyWithSameCells(_Bared);
  if (result && !GetLiveInfra().IsPersistentBodyAlreadyLive(result) &&
      GetLiveInfra().CreateManifolds(result, nullptr, GetPersistentContext(), {GetInputPersistentBody()}) == E_FAIL)
    return 1;
  if (result) SetResultWithJournal(result);
  return result ? 0 : 1;
}

bool Impl::RunRemove() {
  CheckSelectedCells();
  ComputeDRepForInputBodies();
  ZavListPtrZavPersistentFace faces;
  GetLiveInfra().GetListOfPersistentFacesInContainer(GetInputFacesToModify(), GetInputPersistentBody(), faces);
  ZavfynRemoveFeatureSettings settings(GetNumOperatorId(), GetPersistentContext());
  settings.SetMainOptions(false, false, true, _AllowRemovePattern);
  _Bared = GetLiveInfra().RemoveFeature(GetInputPersistentBody(), faces, settings);
  return _Bared != nullptr;
}

// A journal from the input leads past the bared body, on which the features are to be built again.
std::unique_ptr<ZavHoxJournalList> Impl::GetJournalFromBared() const {
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  for (const ZavHoxJournalItem* item = _Journal.Next(nullptr); item; item = _Journal.Next(item)) {
    ZavListPtrZavGeometry firsts;
    for (ZavGeometry* first : item->GetFirstObjs()) {
      // If the edit says that F1 became G1, but the removal had turned F1 into B1, the item is
      // rewritten as B1 became G1. An object is kept as it is when it is no cell, when the bared
      // body has it, or when no image is found.
      ZavCell* cell = ZavCast<ZavCell>(first);
      ZavListPtrZavCell images;
      if (cell && !_Bared->GetBody()->Contains(cell))
        GetLiveInfra().GetCellImages(cell, GetInputPersistentBody(), _Bared, images);
      // F1 and F2 may both have become B1, which should then appear only once.
      images.IsEmpty() ? void(firsts.Append(first)) : firsts.AppendIfAbsent(ZavListPtrZavGeometry(images));
    }
    journal->Report(item->GetType(), firsts, item->GetLastObjs(), item->GetInfo());
  }
  return journal;
}

ZavPersistentBody* Impl::RunRedo() {
  ZavRiloInfra& infra = GetLiveInfra();
  // The journal is a temporary that lasts until the end of this statement, so its pointer is good
  // for this call alone.
  ZavPersistentBody* edited = infra.CreatePersistentBodyFromJournal(_Intermediate, {_Bared, GetInputPersistentBody()},
                                                                    GetJournalFromBared().get());
  return infra.RedoFeature(edited, GetNumOperatorId(), {GetInputPersistentBody()}, {}, GetRunOptions(), nullptr,
                           GetPersistentContext());
}

void Impl::SetResultWithJournal(ZavPersistentBody* result) {
  auto cells = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  // The reported journal leads from the input, not from _Bared, even though the features were
  // rebuilt on the latter.
  GetLiveInfra().FillHoxJournal(result, cells.get(), {GetInputPersistentBody()});
  SetPersistentBodyResultAndLastJournalResult(result, cells.release());
}

void Impl::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  // RunRedo still needs this body after the run that made it.
  if (_Bared) bodies.AppendIfAbsent(_Bared);
  GetLiveInfra().GetPersistentBodiesFromFollowersForOperator(GetNumOperatorId(), bodies);
  ZavRiloShapeExtTopOperator::GetPersistentBodiesNecessaryForNextRun(bodies);
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  AddInputBody(_Intermediate, 34);
  ZavRiloShapeExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.CountedObjects(faces, "NbMovingFaces", "FaceToModifyTag");
  if (record.Since(2)) record.Flag(allowRemovePattern, "");
  // A count of 0 ends the record here, with neither body nor journal. Otherwise the body comes
  // before its journal, in writing as in reading.
  if (record.Count(intermediate ? 1 : 0, "nbIntermediateBody") == 0) return;
  record.Object(intermediate);
  if (!record.IsReading()) return ZavfynBodyUtil::StreamJournal(record.GetStream(), journal.get());
  journal = ZavfynBodyUtil::UnStreamJournal(record.GetStream(), record.GetFactory(), nullptr);
}

// Whether the caller's edit began there: it names cells that the input does not have, or has left some as they were.
bool Impl::BeganOnBared() const {
  if (!_Bared || !_Intermediate) return false;
  // Null, as from the cast of an object that is no cell, does not count as new.
  const auto isNew = [&](const ZavCell* cell) { return cell && !GetInputBody()->Contains(cell); };
  for (const ZavHoxJournalItem* item = _Journal.Next(nullptr); item; item = _Journal.Next(item))
    for (const ZavGeometry* first : item->GetFirstObjs())
      if (isNew(ZavCast<ZavCell>(first))) return true;
  // The journal may be silent about faces the edit did not touch. A face made by the removal shows
  // it too: it is in both _Bared and the intermediate body, but not in the input.
  ZavListPtrZavFace faces;
  _Intermediate->GetAllFaces(faces);
  return std::ranges::any_of(faces, [&](const ZavFace* face) { return isNew(face) && _Bared->Contains(face); });
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeExtTopOperator::WriteInput(stream);
  auto journal = std::make_shared<ZavHoxJournalList>(GetSoftwareConfiguration());
  // Whoever reads the record bares the body anew, and knows nothing of this one.
  const bool fromBared = BeganOnBared();
  // The order matters: first the items from the input to the bared body, then those of the edit,
  // which begin where the first ones end. An edit that began on the input goes in alone.
  if (fromBared) GetLiveInfra().FillHoxJournal(_Bared, journal.get(), {GetInputPersistentBody()});
  _Journal.Duplicate(journal.get());
  if (fromBared) journal->Tass();
  ZavWriteLiveInputs(stream, Inputs{_InputFacesForReplay, _AllowRemovePattern, _Intermediate, std::move(journal)},
                     *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeExtTopOperator::Dump(output);
  ZavDumpBanner(output, 29, "#     DRepDepedencyUpdater     ");
  const ZavListPtrZavFace& faces = GetInputFacesToModify();
  output << "\n  _InputFacesToModify.Size = " << faces.Size() << "\n# -----------------------------\n";
  for (int i = 1; i <= faces.Size(); ++i)
    output << "  _InputFacesToModify[" << i << "] = " << faces[i]->GetTag() << "\n";
  output << "\n  _AllowRemovePattern = " << (_AllowRemovePattern ? "TRUE" : "FALSE") << "\n";
  if (!_Intermediate) return;
  output << "  intermediateBody = " << _Intermediate->GetTag() << "\n  intermediateJournal = \n";
  _Journal.Dump(output);
}
