// Edits that touch a pattern or an offset: the whole of it has to follow.

#include <algorithm>
#include <functional>
#include <utility>

#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloShapeDeclarativePatternUtilities.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynPatternRefFollower.h"
#include "ZavfynProjectPilot.h"

// The followers whose pattern is edited on its reference.
static std::vector<ZavfynPatternRefFollower*> EditedPatterns(const ZavfynSingleModifyFaceContext& context) {
  std::vector<ZavfynPatternRefFollower*> followers;
  // Next starts from null and returns null after the last follower, which ends the loop. Iso
  // patterns are left out here, as RunEditIsoPattern handles them.
  for (ZavfynPatternRefFollower* each = nullptr; (each = ZavfynAlgoElt::Next(context.GetPatternFollowers(), each));)
    if (each->GetPatternNavigator().GetPatternBuildingType() != ZavPatternBuilding_Iso) followers.push_back(each);
  return followers;
}

void ZavRiloShapeSingleModifyFaceImpl::RunDealWithPatternReference() {
  if (_InADuplicatedOperator || NeverDealWithPatternReference()) return;
  ZavfynLiveContext& context = GetLiveContextWithCheck();
  const bool bestResult = context.IsBestResultRequired();
  for (ZavfynPatternRefFollower* each : EditedPatterns(*_SingleModifyContext)) each->SetRecordBestResult(bestResult);
  // A value of -1 skips one call: that call stores 0 and returns, and the next one finds 0, stores
  // 1 and goes on. The value is 1 after each call that gets past this point.
  if (std::exchange(_DealWithPatternReference, 1) == -1) {
    _DealWithPatternReference = 0;
    return;
  }
  if (NeedToComputePatternFollowers()) {
    ComputePatternRefFollowers();
    for (ZavfynPatternRefFollower* each : EditedPatterns(*_SingleModifyContext))
      each->CreateRefOnTouchedArea(bestResult);
  }
  UpdateComputeArea();
  for (ZavfynPatternRefFollower* each : EditedPatterns(*_SingleModifyContext)) {
    // Set a second time because ComputePatternRefFollowers may have replaced the followers that
    // were given the flag at the top.
    each->SetRecordBestResult(bestResult);
    // Without run options the run counts as the last one, so a reference that is still missing is
    // made now.
    if (!GetRunOptions() || GetRunOptions()->IsLastRun()) each->CreateRefOnTouchedAreaIfMissing();
    // What an interrupted run has got to counts, whether it ends or throws.
    const auto takeOver = [&](int checkpoint) {
      const auto level = static_cast<ZavRiloShapeInterruptLevel>(each->GetInterruptLevel());
      SetInterruptLevel(level);
      // A follower that was not interrupted must not overwrite the best result in the context.
      if (level == ZavRiloShapeInterruptLevel_None) return;
      const ZavHoxJournalList* journal = nullptr;
      ZavPersistentBody* best = each->GetResultOnReference(journal);
      _SingleModifyContext->SetBestResultPersistentBody(best, const_cast<ZavHoxJournalList*>(journal));
      context.SetInterruptionRequested(_SingleModifyContext->IsInterrupted(false, checkpoint));
    };
    try {
      each->RunOnNewReference();
    } catch (const ZavError&) {
      // Taken over before the error goes on, since nothing after the loop body runs once it is
      // thrown again.
      takeOver(7000018);
      throw;
    }
    takeOver(7000019);
  }
  IsInterruptedAt(7000017);
}

// A result in which faces of one instance alone have moved would break the pattern: the others follow it.
void ZavRiloShapeSingleModifyFaceImpl::RunOnlyMovingFacesForBestResultInPatternReferenceEditionMode() {
  ZavfynLiveContext& context = GetLiveContextWithCheck();
  ZavPersistentBody* best = context.GetBestResultPersistentBody();
  // RepeatOnOtherInstances walks this member, so it is filled first. Here it takes in each edited
  // pattern, whereas UpdateSpecificFollowers picks only those whose followers could not be
  // updated.
  _PatternsToRepeat = EditedPatterns(*_SingleModifyContext);
  if (!best || _PatternsToRepeat.empty()) return;
  RepeatOnOtherInstances(best);
  // The body is passed by reference and may have been replaced or set to null by the repetition,
  // so it is stored again, this time without a journal.
  context.SetBestResultPersistentBody(best, nullptr);
  if (!best) SetInterruptLevel(ZavRiloShapeInterruptLevel_NoBestResult);
}

// Iso patterns count too, because they also get a follower in ComputePatternRefFollowers. A true
// answer keeps CanRunInPlace and FeaturesCanStay from leaving features in place.
bool ZavRiloShapeSingleModifyFaceImpl::SomePatternToRedo() const {
  return _SingleModifyContext->GetPatternFollowers()->GetNbElts() > 0;
}

void ZavRiloShapeSingleModifyFaceImpl::ComputePatternRefFollowers() {
  ZavfynChainMaster* followers = _SingleModifyContext->GetPatternFollowers();
  // When a best result is required, followers from an earlier run are kept, and the next line then
  // returns with them. Otherwise they are deleted and made anew from the current faces to modify.
  if (!GetLiveContextWithCheck().IsBestResultRequired()) followers->DeleteAllObjects();
  if (followers->GetNbElts() > 0 || !GetLiveBodyHox()) return;
  for (const auto& pattern : ZavDRepNavigator(GetLiveBodyHox()).GetCellManifoldPatternNavigators()) {
    std::vector<short> touched;
    ZavListPtrZavCell cells;
    ComputeTouchedAreaData(*pattern, cells, touched);
    if (touched.empty()) continue;
    const bool iso = pattern->GetPatternBuildingType() == ZavPatternBuilding_Iso;
    // Edits in two instances leave no single one to serve as reference, unless a replicator is
    // needed. The error shows the cells of the touched instances, and the loop goes on with the
    // next pattern, so this one gets no follower.
    if (!iso && touched.size() > 1 && !NeedPatternReplicator()) {
      for (const short instance : touched) pattern->GetInstanceCells(instance, cells);
      cells.RemoveDuplicates();
      GetLiveInfra().SetLastError("TopOpInLivePatternDirectEditOpe_ERR_8809", cells);
      continue;
    }
    // The instance is that of the first edited face inside the pattern, not the lowest: faces in
    // instances 3, 1 and 3 give touched = {3, 1}, and 3 is used. An iso pattern gets -1, as none
    // of its instances is edited as the reference.
    new ZavfynPatternRefFollower(*pattern, iso ? -1 : touched[0], GetInputPersistentBody(), this,
                                 _SingleModifyContext.get());
    if (iso) continue;
    _ComputeWithReferenceEdition = true;
    // The edited instance has to stay: the others become copies of it.
    _RemoveFeatureSettings.SetAllowPatternRemoveRedo(false);
  }
}

// Adds to both lists without clearing them. A negative instance means that the face lies outside
// the pattern; each instance is listed once, in the order in which the faces reach it.
void ZavRiloShapeSingleModifyFaceImpl::ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern,
                                                              ZavListPtrZavCell& cells, std::vector<short>& instances) {
  for (ZavFace* face : GetFacesToModify()) {
    const short instance = pattern.GetInstanceOf(face);
    if (instance < 0) continue;
    cells.AppendIfAbsent(face);
    if (std::find(instances.begin(), instances.end(), instance) == instances.end()) instances.push_back(instance);
  }
}

void ZavRiloShapeSingleModifyFaceImpl::CheckPatternRebuildLimitation() {
  const ZavBody *body = GetInputBodyWithCheck(), *fixed = GetFixedBodyForRebuildLimitation();
  if (GetFYNProjectLevel(55) == 0 || _InADuplicatedOperator || !body->GetLiveBody()) return;
  // One body that is not surfacic, the input or the fixed one, lifts the limitation. A missing
  // fixed body does not, and the input then decides alone.
  if (!body->IsSurfacic() || (fixed && !fixed->IsSurfacic())) return;
  ZavDRepNavigator navigator(body->GetLiveBody());
  for (const ZavFace* face : GetFacesToModify()) {
    navigator.SetCell(face);
    if (!navigator.BelongsToCellManifoldPattern()) continue;
    ZavHoxOutput::GetOut() << "Error : This operator try to edit a surfacic pattern.\n";
    ZAV_THROW(InvalidInternalData);
  }
}

// An input without a live body is refused as well, since membership in an offset cannot be looked
// up there. The faces tested are those given as input, not the list that GetFacesToModify returns.
void ZavRiloShapeSingleModifyFaceImpl::ThrowIfBelongsToOffsetGroup() {
  if (!GetLiveBodyHox()) ZAV_THROW(InvalidInternalData);
  ZavDRepNavigator navigator(GetLiveBodyHox());
  for (const ZavFace* face : GetInputFacesToModify()) {
    navigator.SetCell(face);
    if (navigator.BelongsToOffsetGroup()) ZAV_THROW(InvalidInternalData);
  }
}

// --- New references ---------------------------------------------------------------------------------------------

using Repeated = std::function<void(const ZavCellManifold*, ZavListPtrZavCellManifold&)>;

// Works in either direction: from the input to the result to see what the edit left, or from a new
// reference back to the input to see where a face came from.
static ZavListPtrZavFace ImagesOf(const ZavListPtrZavFace& faces, ZavPersistentBody* from, ZavPersistentBody* to) {
  ZavListPtrZavFace images;
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, from, to, images);
  return images;
}

// Faces that the edit added to others: features that rest on them, and plain faces with no neighbours but these.
static ZavListPtrZavFace AddedTo(const ZavListPtrZavFace& faces, ZavPersistentBody* body) {
  ZavListPtrZavPersistentCell created;
  ZavListPtrZavCell cells;
  body->GetInfra()->GetAllCreatedCells(created);
  body->GetInfra()->GetListOfPersistentCellsRepresentation(created, body, cells);
  ZavListPtrZavFace added;
  for (ZavCell* cell : cells) {
    ZavFace* face = cell->GetAsFace();
    if (!face || faces.Contains(face)) continue;
    ZavListPtrZavFace around;
    // A feature needs only one support among the given faces, while a plain face needs all of its
    // neighbours there. With faces {A, B}, a fillet on A and C is added, but a plain face between
    // A and C is not. A plain face without neighbours passes.
    if (const ZavDeclarativeManifold* feature = body->GetBody()->GetLiveBody()->GetDeclarativeManifold(face)) {
      ZavListPtrZavCellManifold supports;
      feature->GetContextCellManifolds(supports);
      for (const ZavCellManifold* support : supports) support->GetFaces(around);
      if (!around.Intersection(faces).IsEmpty()) added.Append(face);
    } else {
      ZavRiloShapeUtilities::GetConnectedFaces({face}, body->GetBody(), around);
      if (around.Difference(faces).IsEmpty()) added.Append(face);
    }
  }
  return added;
}

// Faces of the result as a described body of its own. The journal leads there from the manifolds of the old reference.
// Null without faces.
static ZavPersistentBody* NewReference(ZavRiloInfra& infra, const ZavListPtrZavFace& now, ZavPersistentBody* input,
                                       ZavPersistentBody* result, const Repeated& repeats,
                                       ZavHoxJournalList& oldToNew) {
  if (now.IsEmpty()) return nullptr;
  // The extract is only a step on the way: the reference is a duplicate of it, and the extract is
  // removed at once. Manifolds are then created on the duplicate with the result as their model.
  ZavPersistentBody* taken = infra.CreateExtractPersistentBody(result, ZavListPtrZavCell(now));
  ZavPersistentBody* reference = infra.DuplicatePersistentBody(taken);
  infra.RemoveBody(taken);
  ZavRiloInfra::ManifoldCreation how;
  how.references = {result};
  if (infra.CreateManifolds(reference, nullptr, nullptr, how) == E_FAIL) ZAV_THROW(InvalidInternalData);

  ZavHoxJournalList::Images images;
  ZavListPtrZavCellManifold manifolds;
  reference->GetBody()->GetLiveBody()->GetCellManifolds(2, manifolds);
  for (ZavCellManifold* manifold : manifolds) {
    ZavListPtrZavFace faces;
    manifold->GetFaces(faces);
    ZavListPtrZavCellManifold old;
    // Goes backwards for each new manifold: its faces are traced to the input, and repeats turns
    // the manifolds found there into those of the old reference. The pair is then stored the other
    // way round, from old to new.
    for (const ZavFace* face : ImagesOf(faces, reference, input))
      repeats(input->GetBody()->GetLiveBody()->GetCellManifold(face), old);
    // Several faces of one manifold can lead to the same old manifold, which would otherwise be
    // reported once for each face.
    old.RemoveDuplicates();
    for (ZavCellManifold* each : old) images.push_back({each, manifold});
  }
  oldToNew.ReportImages(images);
  return reference;
}

// A skin that lies on the reference of its offset is the reference after the edit: the other skins will follow it.
void ZavRiloShapeSingleModifyFaceImpl::RunEditDRepOffset() {
  auto offsets = ZavDRepNavigator(GetLiveBodyHox()).GetCellManifoldOffsetNavigators();
  if (offsets.empty()) return;
  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentBody *input = GetInputPersistentBody(), *result = GetResultPersistentBody();
  Bodies inputs;
  GetLocalInputPersistentBodyList(inputs);
  ZavHoxJournalList edit(GetSoftwareConfiguration());
  infra.CreateJournalOfCellManifoldsFromJournalOfCells(GetJournalForLastResult(), inputs, result, &edit);
  for (auto& each : offsets) {
    const std::shared_ptr<ZavCellManifoldOffsetNavigator> offset(std::move(each));
    // Searches from the last skin down and stops at the first with a null offset: of 5 skins with
    // null offsets at 1 and 3, it takes 3.
    short skin = offset->GetNumberOfSkins();
    while (--skin >= 0 && !offset->IsNullOffset(skin)) continue;
    ZavListPtrZavFace before;
    offset->GetSkinFaces(skin, before);
    ZavHoxJournalList oldToNew(GetSoftwareConfiguration());
    ZavPersistentBody* reference = NewReference(
        infra, ImagesOf(before, input, result), input, result,
        [&](const ZavCellManifold* manifold, ZavListPtrZavCellManifold& old) {
          offset->GetReferenceCellManifold(manifold, old);
        },
        oldToNew);
    // No reference is made when none of the faces of the skin has an image in the result; the
    // followers of that offset are then not updated here.
    if (reference)
      infra.UpdateDRepOffsetFollowers(offset, input, reference, result, &edit, &oldToNew, GetNumOperatorId());
  }
  infra.CreateManifoldGroupsAndLabels(result, GetNumOperatorId(), inputs);
  ZavRiloInfra::Followers followers;
  infra.GetOffsetFollowerList(GetNumOperatorId(), followers);
  for (ZavRiloContextualFeatureFollower* each : followers) each->GetAsOffsetFollower()->CleanOffsetValues();
}

// Patterns whose reference is not edited by itself: the first instance, as the edit left it, is what the others will
// repeat.
void ZavRiloShapeSingleModifyFaceImpl::RunEditIsoPattern() {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavRiloInfra::Followers followers;
  infra.GetListPatternFollowers(GetNumOperatorId(), followers);
  if (followers.IsEmpty()) return;
  ZavPersistentBody *input = GetInputPersistentBody(), *result = GetResultPersistentBody();
  for (const auto& pattern : ZavDRepNavigator(GetLiveBodyHox()).GetCellManifoldPatternNavigators()) {
    if (pattern->GetPatternBuildingType() != ZavPatternBuilding_Iso) continue;
    std::vector<ZavRiloPatternFollower*> own;
    for (auto* each : followers)
      if (each->GetAsPatternFollower()->GetPatternGroup() == pattern->GetNetworkGroup())
        own.push_back(each->GetAsPatternFollower());
    // One marked follower is enough to leave the whole pattern out, as is a pattern that has no
    // followers for this operator.
    if (own.empty() || std::any_of(own.begin(), own.end(), [](const auto* each) { return each->IsMarked(); })) continue;

    ZavListPtrZavFace first;
    if (const ZavCellManifoldGroup* instance = pattern->GetInstanceGroup(0)) instance->GetFaces(first);
    ZavHoxJournalList oldToNew(GetSoftwareConfiguration());
    const auto repeats = [&](const ZavCellManifold* manifold, ZavListPtrZavCellManifold& old) {
      if (ZavCellManifold* reference = pattern->GetReferenceCellManifold(manifold)) old.Append(reference);
    };
    // The images have to be found first, because AddedTo judges new faces by whether they rest on
    // these or are surrounded by them.
    ZavListPtrZavFace now = ImagesOf(first, input, result);
    now.Append(AddedTo(now, result));
    ZavPersistentBody* reference = NewReference(infra, now, input, result, repeats, oldToNew);
    // The first instance left no faces, so there is nothing to repeat and the followers keep the
    // reference they had.
    if (!reference) continue;
    ZavListPtrZavCellManifold olds;
    pattern->GetReferenceCellManifolds(olds);
    for (ZavRiloPatternFollower* follower : own) {
      follower->newReference = reference;
      follower->SetWorkingBody(result);
      follower->SetOldRefNewRefJournal(&oldToNew);
      for (ZavCellManifold* old : olds) {
        // Inside this loop now is the manifold that replaces old and hides the face list of the
        // same name. It is null when the old one has no successor, and no link is set then.
        ZavCellManifold* now = ZavRiloShapeUtilities::GetImageCellManifold(old, &oldToNew);
        ZavListPtrZavCellManifold images;
        // Finds the copies of the old manifold in the instance of this follower. Their faces are
        // traced from the input to the result and linked with the new reference manifold.
        pattern->GetReferenceCellManifoldImages(old, follower->GetInstance(), images);
        ZavListPtrZavFace faces;
        for (const ZavCellManifold* image : images) image->GetFaces(faces);
        if (now) follower->SetCMReferenceLinkedWithCreatedCells(now, ImagesOf(faces, input, result));
      }
    }
  }
}

// Follows the instances of the patterns that were taken off as they are now; the operator calls it when their number
// changed.
void ZavRiloShapeSingleModifyFaceImpl::UpdatePatternFollower() {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavRiloInfra::Followers followers;
  infra.GetListPatternFollowers(GetNumOperatorId(), followers);
  ZavListPtrZavCellManifoldGroup seen;
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> made;
  for (auto* each : followers) {
    const ZavRiloPatternFollower& old = *each->GetAsPatternFollower();
    ZavPersistentBody* body = old.GetInitialPersistentBodyWithContextualFeature();
    // A group is entered as seen even if its body is no longer live, so its other followers are
    // passed over too. The first follower of a group stands for all of them: its mark and its
    // initial body go to each new one.
    if (!seen.AppendIfAbsent(old.GetPatternGroup()) || !infra.IsPersistentBodyAlreadyLive(body)) continue;
    const std::shared_ptr<ZavCellManifoldPatternNavigator> pattern =
        ZavDRepNavigator(body->GetBody()->GetLiveBody()).LocatePatternGroup(old.GetPatternGroup());
    if (!pattern) continue;
    for (auto& follower :
         ZavRiloShapeDeclarativePatternUtilities::CreatePatternFollowers(pattern, body, GetNumOperatorId())) {
      follower->SetMarked(old.IsMarked());
      follower->SetInitialBodyWithoutContextualFeature(old.GetInitialPersistentBodyWithoutContextualFeature());
      made.push_back(std::move(follower));
    }
  }
  // The old followers are read in the loop above, so they are cleaned only after it, and the new
  // ones are added last so that the cleaning does not take them. A pattern that was skipped has
  // none afterwards.
  infra.CleanPatternFollowersForOperator(GetNumOperatorId());
  infra.AddContextualFeatureFollowers(std::move(made));
}

// Starts the list of patterns to repeat afresh. A pattern whose followers could not be updated
// goes on it, for RepeatOnOtherInstances to copy the edited instance to the others.
void ZavRiloShapeSingleModifyFaceImpl::UpdateSpecificFollowers() {
  _PatternsToRepeat.clear();
  for (ZavfynPatternRefFollower* each : EditedPatterns(*_SingleModifyContext))
    if (!each->UpdatePatternFollowers()) _PatternsToRepeat.push_back(each);
  GetLiveInfra().InputShapeUpdateInAdvancedStampFollowers(this, GetNumOperatorId());
}

void ZavRiloShapeSingleModifyFaceImpl::RepeatOnOtherInstances(ZavPersistentBody*& body) {
  for (ZavfynPatternRefFollower* each : _PatternsToRepeat) {
    // Each pattern works on the body that the one before it returned, so the changes add up. Once
    // one fails the body stays null: with three patterns and a failure in the second, the third is
    // not tried but still sets the error, with the cells of its own touched instance. Callers have
    // to test the body for null.
    ZavPersistentBody* repeated = body ? each->RepeatOnOtherInstances(body) : nullptr;
    if (!repeated) {
      ZavListPtrZavCell cells;
      each->GetPatternNavigator().GetInstanceCells(short(each->GetTouchedInstance()), cells);
      GetLiveInfra().SetLastError("TopOpInDirectEditOpeInvalidPattern_ERR_8806", cells);
    }
    body = repeated;
  }
}
