/*
 * Carries an edit made on one instance of a pattern over to the pattern itself.
 * CreateRefOnTouchedArea copies the reference and moves it onto the touched instance,
 * RunOnNewReference runs the edit there and moves the result back, and UpdatePatternFollowers
 * gives the new reference to the followers, with a journal from old to new elements. They must run
 * in this order, as each relies on fields that the one before filled. RepeatOnOtherInstances works
 * differently: it takes a finished result and copies the edited faces to the other instances.
 */
#include "ZavfynPatternRefFollower.h"

#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavTopRepeatFaces.h"

using Follower = ZavfynPatternRefFollower;

Follower::ZavfynPatternRefFollower(const ZavCellManifoldPatternNavigator& navigator, int touchedInstance,
                                   ZavPersistentBody* input, ZavRiloShapeSingleModifyFaceImpl* op,
                                   ZavfynSingleModifyFaceContext* context)
    : ZavfynSingleModifyFaceAlgoElt(context, context->GetPatternFollowers()),
      _Navigator(navigator),
      _TouchedInstance(touchedInstance),
      _Input(input),
      _Operator(op),
      _CopyJournal(op->GetSoftwareConfiguration()),
      _TouchedJournal(op->GetSoftwareConfiguration()),
      _EditJournal(op->GetSoftwareConfiguration()) {
  _Navigator.SetEditionMode(false);
}

ZavRiloInfra& Follower::GetInfra() const {
  return _Operator->GetLiveInfra();
}

// --- The edit on the reference ----------------------------------------------------------------------------------

ZavMathTransformation Follower::GetPlaceOfTouchedInstance() const {
  ZavMathTransformation place;
  if (_Navigator.GetInstanceTransformation(short(_TouchedInstance), place) != S_OK) ZAV_THROW(InvalidInternalData);
  return place;
}

void Follower::CreateRefOnTouchedArea(bool keep) {
  // A negative index means that no instance is touched. With keep set, a reference already placed
  // there is reused; otherwise it is built anew.
  if (_TouchedInstance < 0 || (keep && _OnTouchedArea)) return;
  const ZavLiveBody* stored = _Navigator.GetReferenceLiveBody();
  if (!stored) return;
  ZavRiloInfra& infra = GetInfra();
  ZavBody* copy = nullptr;
  // Both journals describe the copy about to be made, and entries of an earlier copy would lead to
  // elements of a body no longer used.
  _CopyJournal.RemoveAll(), _TouchedJournal.RemoveAll();
  // The edit works on a duplicate of the stored reference. _CopyJournal is kept as a field because
  // ComputeOldToNewReferenceJournal later needs it to get from the copy back to the stored
  // elements.
  if (stored->Duplicate(infra.GetFactory(), infra.GetSoftwareConfiguration(), copy, &_CopyJournal) != S_OK)
    ZAV_THROW(InvalidInternalData);
  _Reference = infra.CreatePersistentBodyWithNoInfo(copy);
  ZavHoxJournalList move(infra.GetSoftwareConfiguration());
  _OnTouchedArea = infra.CreatePersistentLiveBodyFromTransfo(_Reference, GetPlaceOfTouchedInstance(),
                                                             GetSingleModifyFaceContext(), &move);
  if (!_OnTouchedArea) ZAV_THROW(InvalidInternalData);
  // First the copy, then the move: chained in this order, the journal leads from the stored
  // reference straight to the body on the touched area.
  _CopyJournal.Duplicate(&_TouchedJournal);
  move.Duplicate(&_TouchedJournal);
  _TouchedJournal.Tass();
}

ZavPersistentBody* Follower::MoveBackToReference(ZavPersistentBody* body) const {
  ZavMathTransformation back;
  if (GetPlaceOfTouchedInstance().GetInverse(back) != S_OK) ZAV_THROW(InvalidInternalData);
  ZavPersistentBody* moved = GetInfra().CreatePersistentLiveBodyFromTransfo(body, back, GetSingleModifyFaceContext());
  if (!moved) ZAV_THROW(InvalidInternalData);
  return moved;
}

void Follower::RunOnNewReference() {
  if (_TouchedInstance < 0) return;
  // CreateRefOnTouchedArea must have placed the reference before; it leaves none when the
  // navigator has no live reference body.
  if (!_OnTouchedArea) ZAV_THROW(InvalidInternalData);
  // Cleared before the run, so that a run that throws or yields nothing leaves no result of an
  // earlier one for UpdatePatternFollowers to pick up.
  _Edited = _NewReference = _WithoutFeatures = nullptr;
  _Edited = RunOperatorOnReference();
  // Null means that the operator set up no edit for the reference, which is no error; failures of
  // the edit itself throw.
  if (!_Edited) return;
  _NewReference = MoveBackToReference(_Edited);
  // The version without features costs another operator run, so it is skipped once an interruption
  // is requested. The followers then get the new reference alone.
  if (!GetSingleModifyFaceContext()->GetInterruptionRequested())
    _WithoutFeatures = ComputeReferenceWithoutFeatures(_Edited);
}

ZavPersistentBody* Follower::RunOperatorOnReference() {
  ZavRiloInfra& infra = GetInfra();
  _EditJournal.RemoveAll();
  // The edit operator outlives this call in _EditOnReference, so its journal is a field and not a
  // local.
  const ZavTopData data(infra.GetSoftwareConfiguration(), &_EditJournal);
  _Operator->ComputeTheNewReference(_OnTouchedArea, &_TouchedJournal, _Navigator, _TouchedInstance, true,
                                    _EditOnReference, data, 0, {}, -1);
  if (!_EditOnReference) return nullptr;
  ZavPersistentBody* result = nullptr;
  // Starts as a failure, so that an error caught below still ends in the throw after the block.
  // The catch only replaces the last error with one that names the pattern.
  int status = E_FAIL;
  try {
    status = infra.RunSameInfraOperator(_EditOnReference.get(), result, GetSingleModifyFaceContext());
  } catch (const ZavError&) {
    // What cannot be erased from the reference would have to stay on every instance.
    if (infra.LastErrorContains("TopOpInDirectEditEraseOpe_ERR_8805"))
      infra.SetLastError("TopOpInDirectEditOpeInvalidPattern_ERR_8806");
  }
  if (status != 0 || !result) ZAV_THROW(InvalidInternalData);
  return result;
}

// The same without the fillets and chamfers that the edit added: the instances are joined first and rounded then.
ZavPersistentBody* Follower::ComputeReferenceWithoutFeatures(ZavPersistentBody* edited) const {
  ZavRiloInfra& infra = GetInfra();
  ZavListPtrZavFace faces;
  edited->GetBody()->GetAllFaces(faces);
  ZavListPtrZavPersistentFace added;
  for (ZavFace* face : faces) {
    ZavListPtrZavPersistentFace identity;
    ZavListPtrZavFace before;
    infra.GetListOfPersistentFacesInContainer({face}, edited, identity);
    infra.GetListOfPersistentFacesRepresentation(identity, _OnTouchedArea, before);
    // A face whose identity has no representation in the body before the edit was added by it. If
    // 6 of 7 faces are found there, only the seventh is collected for removal.
    if (before.IsEmpty()) added.Append(identity);
  }
  if (added.IsEmpty()) return nullptr;
  ZavfynRemoveFeatureSettings settings(0, GetSingleModifyFaceContext());
  settings.SetMainOptions(true, false, true, true);
  settings.SetFollowersCreation(false);
  ZavPersistentBody* bared = infra.RemoveFeature(edited, added, settings);
  // Getting the same body back means that nothing was removed, and then there is no separate
  // version to offer. Otherwise it is moved back like the new reference, so that both lie in the
  // same place.
  return bared && bared != edited ? MoveBackToReference(bared) : nullptr;
}

int Follower::GetInterruptLevel() const {
  return _EditOnReference ? _EditOnReference->GetInterruptLevel() : _Operator->GetInterruptLevel();
}

ZavPersistentBody* Follower::GetResultOnReference(const ZavHoxJournalList*& journal) const {
  // The journal argument is not touched on this path, so the caller has to initialise it.
  if (!_EditOnReference) return nullptr;
  const ZavfynPersistentContext* context = _EditOnReference->GetPersistentOperatorImpl()->GetPersistentContext();
  if (!context) ZAV_THROW(InvalidInternalData);
  journal = context->GetJournalForBestResult();
  // A journal without a body is also an answer, and the returned body can then be null.
  if (context->GetBestResultPersistentBody() || journal) return context->GetBestResultPersistentBody();
  // With neither body nor journal in the context, the operator's own result counts only if it was
  // interrupted.
  if (_EditOnReference->GetInterruptLevel() == 0) return nullptr;
  journal = _EditOnReference->GetJournal();
  return _EditOnReference->GetResultPersistentBody();
}

// --- What the instances learn -----------------------------------------------------------------------------------

bool Follower::IsFollowerOfPattern(const ZavRiloPatternFollower& follower) const {
  ZavPersistentBody* initial = follower.GetInitialPersistentBodyWithContextualFeature();
  // A follower that started from our input uses the same pattern groups, so comparing the keys is
  // enough.
  if (initial == _Input) return follower.GetPatternGroup() == GetPatternKey();
  ZavHoxJournalList journal(_Operator->GetSoftwareConfiguration());
  // Otherwise our group is traced through a journal from the input to the follower's own initial
  // body. Exactly one image is required: a pattern that maps to two groups there matches neither.
  GetInfra().FillHoxJournal(initial, &journal, {_Input});
  ZavListPtrZavCellManifoldGroup images;
  ZavRiloPatternUtilities::FindImagePatternGroup(GetPatternKey(), &journal, initial->GetBody()->GetLiveBody(), images);
  return images.Size() == 1 && images[1] == follower.GetPatternGroup();
}

// One body for each domain; the body itself when it has one only.
std::vector<ZavPersistentBody*> Follower::GetDomainBodies(ZavPersistentBody* body) const {
  if (!body) return {};
  if (body->GetBody()->GetNbDomains() == 1) return {body};
  std::vector<ZavPersistentBody*> parts;
  for (int i = 1; i <= body->GetBody()->GetNbDomains(); ++i) {
    ZavPersistentBody* part = GetInfra().CreateNewPersistentBodyWithDomainList({body->GetBody()->GetDomain(i)}, {body});
    // The parts need manifolds of their own, since ComputeOldToNewReferenceJournal walks the live
    // body of each. Only E_FAIL and a null part count as failures.
    if (!part || GetInfra().CreateManifolds(part, nullptr, GetSingleModifyFaceContext(), {body}) == E_FAIL)
      ZAV_THROW(InvalidInternalData);
    parts.push_back(part);
  }
  return parts;
}

// What the follower's own pattern calls an element of our pattern's reference. Null when it has none such.
ZavCellManifold* Follower::GetOwnReference(ZavCellManifold* reference, const ZavRiloPatternFollower& follower) const {
  ZavPersistentBody* initial = follower.GetInitialPersistentBodyWithContextualFeature();
  if (initial == _Input) return reference;
  ZavListPtrZavCellManifold repeated;
  _Navigator.GetReferenceCellManifoldImages(reference, -1, repeated);
  // The way leads over the instances: faces of an image in our input, their persistent identities,
  // the faces these have in the follower's body, and from there the reference its navigator knows.
  // The first instance that gets through settles it, so the others may be missing from that body.
  for (const ZavCellManifold* manifold : repeated) {
    ZavListPtrZavFace faces, now;
    manifold->GetFaces(faces);
    ZavListPtrZavPersistentFace identities;
    GetInfra().GetListOfPersistentFacesInContainer(faces, _Input, identities);
    GetInfra().GetListOfPersistentFacesRepresentation(identities, initial, now);
    for (const ZavFace* face : now)
      if (ZavCellManifold* own = follower.GetPatternNavigator()->GetReferenceCellManifold(
              initial->GetBody()->GetLiveBody()->GetCellManifold(face)))
        return own;
  }
  return nullptr;
}

// From the elements of the reference as it was to those of the new one, or of a domain of it.
void Follower::ComputeOldToNewReferenceJournal(ZavPersistentBody* now, const ZavRiloPatternFollower& follower,
                                               ZavHoxJournalList& journal) const {
  ZavRiloInfra& infra = GetInfra();
  ZavHoxJournalList::Images images;
  ZavListPtrZavGeometry added;
  ZavListPtrZavCellManifold manifolds;
  now->GetBody()->GetLiveBody()->GetCellManifolds(2, manifolds);
  for (ZavCellManifold* manifold : manifolds) {
    ZavListPtrZavFace faces, before;
    manifold->GetFaces(faces);
    ZavListPtrZavPersistentFace identities;
    infra.GetListOfPersistentFacesInContainer(faces, now, identities);
    infra.GetListOfPersistentFacesRepresentation(identities, _Reference, before);
    ZavListPtrZavGeometry olds;
    // Persistent faces lead only as far as _Reference, which is a copy; its journal gives the
    // elements of the stored reference that the navigator knows.
    for (const ZavFace* face : before)
      _CopyJournal.FindFirsts(_Reference->GetBody()->GetLiveBody()->GetCellManifold(face), olds);
    // Several faces of one manifold can lead to the same old element. Two faces with one common
    // origin must give one pair, not two.
    olds.RemoveDuplicates();
    for (ZavGeometry* old : olds)
      if (ZavCellManifold* own = GetOwnReference(ZavCast<ZavCellManifold>(old), follower))
        images.push_back({own, manifold});
    // Only a manifold without any old element is reported as created. One that has old elements
    // unknown to the follower appears in neither list.
    if (olds.IsEmpty()) added.Append(manifold);
  }
  journal.ReportImages(images);
  for (ZavGeometry* manifold : added) journal.ReportCreation({manifold});
}

bool Follower::UpdatePatternFollowers(ZavPersistentBody*) {
  _Created.RemoveAll();
  if (!_NewReference) return false;
  ZavRiloInfra& infra = GetInfra();
  const std::vector<ZavPersistentBody*> parts = GetDomainBodies(_NewReference),
                                        bare = GetDomainBodies(_WithoutFeatures);
  // The bodies with and without features are paired by index, domain by domain, so their numbers
  // have to agree.
  if (!bare.empty() && bare.size() != parts.size()) ZAV_THROW(InvalidInternalData);
  // Only these operations hand on every domain of a new reference that falls apart; for the others
  // the followers get the first one.
  const bool allParts = _Operator->IsSingleSplitImpl() || _Operator->IsSingleBooleanImpl() ||
                        (_Operator->CastSingleTransformFaceImpl() && !_Operator->GetDuplicateMode());
  const auto update = [&](ZavRiloPatternFollower& follower, size_t part) {
    ZavHoxJournalList journal(infra.GetSoftwareConfiguration());
    ComputeOldToNewReferenceJournal(parts[part], follower, journal);
    follower.newReference = parts[part];
    if (!bare.empty()) follower.referenceWithoutFeatures = bare[part];
    follower.SetOldRefNewRefJournal(&journal);
    if (parts.size() > 1) follower.singleDomain = false;
    if (ZavRiloShapeUtilities::IsClosedSkin(parts[part]->GetBody())) follower.mode = 3;
  };

  ZavRiloInfra::Followers followers;
  infra.GetListPatternFollowers(_Operator->GetNumOperatorId(), followers);
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> made;
  bool isHeard = false;
  for (ZavRiloContextualFeatureFollower* each : followers) {
    ZavRiloPatternFollower* follower = each->GetAsPatternFollower();
    if (!follower || !follower->edited || !IsFollowerOfPattern(*follower)) continue;
    update(*follower, 0);
    isHeard = true;
    // With 3 domains the existing follower takes the first, and two copies of it take the second
    // and third. Each copy then gets its own reference and journal from update.
    for (size_t part = 1; allParts && part < parts.size(); ++part) {
      auto further = std::make_unique<ZavRiloPatternFollower>(*follower);
      update(*further, part);
      // A plain pointer for later use; ownership goes to the infra with the call after the loop.
      _Created.Append(further.get());
      made.push_back(std::move(further));
    }
  }
  infra.AddContextualFeatureFollowers(std::move(made));
  return isHeard;
}

// --- Instances that are copied ----------------------------------------------------------------------------------

ZavListPtrZavFace Follower::GetInstanceFaces(short instance) const {
  ZavListPtrZavFace faces;
  if (const ZavCellManifoldGroup* group = _Navigator.GetInstanceGroup(instance)) group->GetFaces(faces);
  return faces;
}

// What faces of one body have become in another one, with all that grew out of them.
static ZavListPtrZavFace Follow(const ZavListPtrZavFace& faces, ZavPersistentBody* from, ZavPersistentBody* to) {
  ZavListPtrZavPersistentFace identities;
  ZavListPtrZavFace now;
  from->GetInfra()->GetListOfPersistentFacesInContainer(faces, from, identities);
  from->GetInfra()->GetListOfPersistentFacesRepresentationByModificationAndCreationAncestors(identities, to, now);
  return now;
}

ZavPersistentBody* Follower::RepeatOnOtherInstances(ZavPersistentBody* result) const {
  ZavRiloInfra& infra = GetInfra();
  ZavSoftwareConfiguration* configuration = infra.GetSoftwareConfiguration();
  std::vector<short> others;
  std::vector<ZavMathTransformation> places;
  ZavListPtrZavFace old;
  for (short instance = 0; instance < _Navigator.GetNumberOfInstances(); ++instance) {
    // Instances without a group are skipped, so a position in others is not an instance number.
    // With 4 instances, 1 touched and 2 missing, others holds 0 and 3, and places runs parallel to
    // it.
    if (instance == _TouchedInstance || !_Navigator.GetInstanceGroup(instance)) continue;
    others.push_back(instance);
    places.push_back(_Navigator.GetTransformation(short(_TouchedInstance), instance));
    // One face of the result can stem from several instances, yet may be listed for removal only
    // once.
    old.AppendIfAbsent(Follow(GetInstanceFaces(instance), _Input, result));
  }
  const auto run = [&](ZavPersistentBody* body, ZavHoxJournalList& journal, auto create) {
    const ZavTopData data(configuration, &journal);
    return infra.RunTopOperator(create(&data, body->GetBody()).get(), {body}, GetSingleModifyFaceContext());
  };
  ZavHoxJournalList removal(configuration), repetition(configuration);
  ZavPersistentBody* alone = run(result, removal, [&](const ZavTopData* data, ZavBody* body) {
    return ZavCreateTopRemoveFaceG1G2OpeBridge(infra.GetFactory(), data, body, old);
  });
  if (!alone) return nullptr;
  // Looked up after the removal, because the repetition runs on the body it produced and needs the
  // faces of that one.
  const ZavListPtrZavFace edited = Follow(GetInstanceFaces(short(_TouchedInstance)), _Input, alone);
  ZavPersistentBody* repeated = run(alone, repetition, [&](const ZavTopData* data, ZavBody* body) {
    return ZavCreateTopRepeatFaces(infra.GetFactory(), data, body, edited, places);
  });
  if (repeated) RematchCopies(edited, others, repetition, alone, repeated);
  // Must come after RematchCopies, which still searches this body for faces. It is an intermediate
  // step and goes even when the repetition fails.
  infra.RemoveBody(alone);
  return repeated;
}

// The copies take the places of what the other instances had there, so that the pattern is still known.
void Follower::RematchCopies(const ZavListPtrZavFace& edited, const std::vector<short>& others,
                             const ZavHoxJournalList& repetition, ZavPersistentBody* alone,
                             ZavPersistentBody* repeated) const {
  ZavHoxJournalList inPlace(_Operator->GetSoftwareConfiguration());
  for (const ZavHoxJournalItem* item = repetition.Next(nullptr); item; item = repetition.Next(item)) {
    ZavFace* face = item->HasInfo() ? ZavCast<ZavFace>(item->GetFirstObjs()[1]) : nullptr;
    if (!edited.Contains(face)) continue;
    ZavListPtrZavFace before;
    // The info counts places from 1, hence the subtraction: with others holding 0 and 3, info 2
    // means instance 3. The edited face is first traced back to the input, where the navigator can
    // name its counterpart in that instance.
    ZavRiloPatternUtilities::GetImageFacesFromFaces(_Navigator, Follow({face}, alone, _Input),
                                                    others[item->GetInfo() - 1], before);
    // Reported as a modification, the copy continues the identity of the faces it replaces.
    // Without such a counterpart there is no identity to take over.
    if (!before.IsEmpty()) inPlace.Report(ZavJournal_Modification, before, item->GetLastObjs());
  }
  GetInfra().RematchPersistentCellsInPersistentBody(repeated, &inPlace, {_Input});
}

void Follower::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  // These bodies have to survive between runs: CreateRefOnTouchedArea with keep set reuses the
  // placed reference, and the journals refer to its copy. Steps not yet run leave null entries,
  // which are skipped.
  for (ZavPersistentBody* body : {_Input, _Reference, _OnTouchedArea, _Edited, _NewReference, _WithoutFeatures})
    if (body) bodies.AppendIfAbsent(body);
  if (_EditOnReference) _EditOnReference->GetPersistentOperatorImpl()->GetPersistentBodiesNecessaryForNextRun(bodies);
}

void Follower::DumpObj(ZavHoxOutput& output) const {
  output << "IndexOfTouchedInstance = " << _TouchedInstance << "\n";
}
