/*
 * Keeps the references of offsets and patterns in step with an edit of the body that carries them.
 * For an offset or an Iso pattern, faces of the result become a reference body of its own, and a
 * journal from the old reference's manifolds to the new ones goes with it to the followers.
 * Offsets that the result body itself holds are treated differently: sides that no longer match
 * are dropped first, then the walls with new counterparts are declared again on a copied leading
 * skin. Two more passes change no geometry and only raise warnings about pattern instances. The
 * bodies, journals and followers come from the operator, so its input and result bodies tie the
 * steps together.
 */
#include "EditedReferences.h"

#include <algorithm>
#include <functional>

#include "ZavCellManifoldGroupUtilities.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavOffsetDeclaration.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloShapeDeclarativePatternUtilities.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTypeId.h"

using Repeated = std::function<void(const ZavCellManifold*, ZavListPtrZavCellManifold&)>;

// Works in both directions: NewReference goes back from the reference to the input, the other
// callers go forward from input to result. An empty answer for a non-empty list means that no face
// came through, which callers use as a test.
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
    // Created cells that are not faces give null here. Faces already in the list are passed over,
    // so the caller can append the answer without getting duplicates.
    if (!face || faces.Contains(face)) continue;
    ZavListPtrZavFace around;
    // A described face needs only one of its supporting faces in the list, a plain one needs all
    // its neighbours there. With faces {A, B}, a feature resting on A and C is added, while a
    // plain face next to A, B and C is not, because C is left over.
    if (const ZavDeclarativeManifold* feature = body->GetBody()->GetLiveBody()->GetDeclarativeManifold(face)) {
      ZavListPtrZavCellManifold supports;
      feature->GetContextCellManifolds(supports);
      for (const ZavCellManifold* support : supports) support->GetFaces(around);
      if (!around.Intersection(faces).IsEmpty()) added.Append(face);
    } else {
      ZavRiloShapeUtilities::GetConnectedFaces({face}, body->GetBody(), around);
      // The comparison is with the faces passed in, not with those added so far, so a plain face
      // that also touches another created face stays out and the order of the cells doesn't
      // matter.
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
  // The extract is only a step on the way: it is the source of the duplicate, so it can be removed
  // only after that. The duplicate stays in the infrastructure and is what the caller gets.
  ZavPersistentBody* taken = infra.CreateExtractPersistentBody(result, ZavListPtrZavCell(now));
  ZavPersistentBody* reference = infra.DuplicatePersistentBody(taken);
  infra.RemoveBody(taken);
  ZavRiloInfra::ManifoldCreation how;
  how.references = {result};
  // The manifolds must exist before the live body is asked for them below. Only E_FAIL stops the
  // work here; other return codes pass.
  if (infra.CreateManifolds(reference, nullptr, nullptr, how) == E_FAIL) ZAV_THROW(InvalidInternalData);

  ZavHoxJournalList::Images images;
  ZavListPtrZavCellManifold manifolds;
  reference->GetBody()->GetLiveBody()->GetCellManifolds(2, manifolds);
  for (ZavCellManifold* manifold : manifolds) {
    ZavListPtrZavFace faces;
    manifold->GetFaces(faces);
    ZavListPtrZavCellManifold old;
    // The way back to the old reference has two legs: from the new faces to the input faces they
    // came from, then from the manifold of each input face to what it repeats, which the caller's
    // function knows.
    for (const ZavFace* face : ImagesOf(faces, reference, input))
      repeats(input->GetBody()->GetLiveBody()->GetCellManifold(face), old);
    // Several faces of one manifold often lead to the same old manifold. Two faces that both come
    // from old manifold M would otherwise journal the pair of M and the new manifold twice.
    old.RemoveDuplicates();
    // An old manifold may get several images and a new one may have several origins. A new
    // manifold without any origin gets no entry at all.
    for (ZavCellManifold* each : old) images.push_back({each, manifold});
  }
  oldToNew.ReportImages(images);
  return reference;
}

// A skin that lies on the reference of its offset is the reference after the edit: the other skins will follow it.
void EditedReferences::RunEditDRepOffset() {
  auto offsets = ZavDRepNavigator(_Operator.GetLiveBodyHox()).GetCellManifoldOffsetNavigators();
  if (offsets.empty()) return;
  ZavRiloInfra& infra = _Operator.GetLiveInfra();
  ZavPersistentBody *input = _Operator.GetInputPersistentBody(), *result = _Operator.GetResultPersistentBody();
  ZavListPtrZavPersistentBody inputs;
  _Operator.GetLocalInputPersistentBodyList(inputs);
  ZavHoxJournalList edit(_Operator.GetSoftwareConfiguration());
  // The journal of the edit is raised from cells to manifolds once and serves every offset,
  // whereas oldToNew is made afresh for each, as each has its own reference.
  infra.CreateJournalOfCellManifoldsFromJournalOfCells(_Operator.GetJournalForLastResult(), inputs, result, &edit);
  for (auto& each : offsets) {
    const std::shared_ptr<ZavCellManifoldOffsetNavigator> offset(std::move(each));
    // Counts down from the last skin: with three skins it tests 2, 1 and 0 and stops at the first
    // one found whose offset is null.
    short skin = offset->GetNumberOfSkins();
    while (--skin >= 0 && !offset->IsNullOffset(skin)) continue;
    ZavListPtrZavFace before;
    offset->GetSkinFaces(skin, before);
    ZavHoxJournalList oldToNew(_Operator.GetSoftwareConfiguration());
    ZavPersistentBody* reference = NewReference(
        infra, ImagesOf(before, input, result), input, result,
        [&](const ZavCellManifold* manifold, ZavListPtrZavCellManifold& old) {
          offset->GetReferenceCellManifold(manifold, old);
        },
        oldToNew);
    // If no face of that skin has an image in the result, there is nothing to follow, and the
    // followers of this offset are left as they are.
    if (reference)
      infra.UpdateDRepOffsetFollowers(offset, input, reference, result, &edit, &oldToNew, _Operator.GetNumOperatorId());
  }
  infra.CreateManifoldGroupsAndLabels(result, _Operator.GetNumOperatorId(), inputs);
  ZavRiloInfra::Followers followers;
  infra.GetOffsetFollowerList(_Operator.GetNumOperatorId(), followers);
  for (ZavRiloContextualFeatureFollower* each : followers) {
    each->GetAsOffsetFollower()->CleanOffsetValues();
    // Else a further run of the same edit would move back what it was asked to move.
    ZavListPtrZavPersistentFace selected;
    each->GetSelectedPersistentFaces(selected);
    // A selection that a follower already has is kept; only an empty one is filled.
    if (selected.IsEmpty()) each->SetSelectedPersistentFaces(_Operator.GetPersistentFacesMeant());
  }
}

namespace {

// A copy of one side of a wall, which the others are measured from.
class SkinCopy {
 public:
  // The faces are extracted and described with the given body as reference, then the live body is
  // duplicated. _ToCopy records that duplication, so manifolds can later be traced from the
  // extract to the copy.
  SkinCopy(ZavRiloInfra& infra, ZavPersistentBody* body, const ZavListPtrZavFace& faces)
      : _Infra(infra), _Skin(infra.CreateExtractPersistentBody(body, ZavListPtrZavCell(faces))) {
    ZavBody* copy = nullptr;
    if (infra.CreateManifolds(_Skin, nullptr, nullptr, ZavRiloInfra::Bodies{body}) == E_FAIL ||
        _Skin->GetBody()->GetLiveBody()->Duplicate(infra.GetFactory(), nullptr, copy, &_ToCopy) != S_OK)
      ZAV_THROW(InvalidInternalData);
    _Reference = SharedPtr<ZavOffsetReference>::Take(new ZavOffsetReference(copy));
  }
  // The destructor removes _Skin from the infrastructure, so a second object with the same pointer
  // would remove it twice.
  SkinCopy(const SkinCopy&) = delete;
  ~SkinCopy() { _Infra.RemoveBody(_Skin); }

  const SharedPtr<ZavOffsetReference>& GetReference() const { return _Reference; }
  // Takes manifolds of the body that the skin was extracted from and leads them over in two hops:
  // a cell finds the manifold in the extract, and _ToCopy finds the one in the duplicate. Those
  // that are not part of the skin drop out.
  ZavListPtrZavCellManifold ImagesOf(const ZavListPtrZavCellManifold& manifolds) const {
    const ZavLiveBody& live = *_Skin->GetBody()->GetLiveBody();
    ZavListPtrZavCellManifold images;
    for (const ZavCellManifold* manifold : manifolds)
      if (ZavCellManifold* own = live.GetCellManifold(manifold->GetCells()[1]))
        images.AppendIfAbsent(ZavRiloShapeUtilities::GetImageCellManifold(own, &_ToCopy));
    // A manifold without an image in the journal puts a null into the list, which must not reach
    // the declaration of a wall.
    images.RemoveNulls();
    return images;
  }

 private:
  ZavRiloInfra& _Infra;
  ZavPersistentBody* _Skin;
  SharedPtr<ZavOffsetReference> _Reference;
  // Leads from the manifolds of _Skin to those of the copy inside _Reference, not from the
  // original body.
  ZavHoxJournalList _ToCopy;
};

}  // namespace

// A wall that lost a side is none any more. Unless the edit was about the whole side, that is a fault.
static void ForgetFilledHollows(ZavLiveBody& before, ZavLiveBody& after, const ZavListPtrZavFace& edited) {
  const auto old = ZavDRepNavigator(&before).GetCellManifoldOffsetNavigators();
  // Nothing is forgotten unless the edit covered a whole skin of at least one offset of the old
  // body. Without old offsets, none_of is true and the function ends here as well.
  if (std::none_of(old.begin(), old.end(), [&](const auto& offset) { return offset->HasWholeSkin(edited); })) return;
  for (const auto& offset : ZavDRepNavigator(&after).GetCellManifoldOffsetNavigators()) {
    ZavListPtrZavCellManifoldGroup skins;
    std::vector<short> numbers;
    offset->GetAllSkins(skins, numbers);
    // A wall declared with two skins of which only one group is left gives 1 < 2 and loses its
    // description, children included.
    if (skins.Size() < offset->GetNumberOfSkins())
      ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(after, offset->GetNetworkGroup());
  }
}

// Where two bodies become one, a side of a wall may be cut off or covered: what is opposite it is no wall any more. Nor
// is a round or bevel that got too narrow for the other side.
static void ForgetSingleSides(ZavLiveBody& live, bool mayLoseSides) {
  for (const auto& offset : ZavDRepNavigator(&live).GetCellManifoldOffsetNavigators()) {
    const short skins = offset->GetNumberOfSkins();
    // Collects the members that still are walls while the offset is walked through; it is used
    // only if some stay and others go.
    ZavOffsetDeclaration rest(skins);
    bool hasAll = true, hasAny = false;
    for (short skin = 0; skin < skins; ++skin) {
      ZavListPtrZavCellManifold members;
      offset->GetSkinCellManifolds(skin, members);
      for (ZavCellManifold* member : members) {
        ZavListPtrZavCellManifold references;
        offset->GetReferenceCellManifold(member, references);
        bool isWall = true;
        // Goes from the member to its references and from there to their images on each skin. One
        // skin without an image is enough to question the member.
        for (short other = 0; other < skins; ++other) {
          ZavListPtrZavCellManifold opposite;
          for (const ZavCellManifold* each : references) offset->GetReferenceCellManifoldImages(each, other, opposite);
          // With mayLoseSides, a missing side ends the wall at once. Otherwise the member stays
          // unless EndsWithin holds for the distance between the two skins. Since the results are
          // combined with &=, a later skin can't make good an earlier failure.
          if (opposite.IsEmpty())
            isWall &=
                !mayLoseSides && !ZavRiloOffsetUtilities::EndsWithin(*live.GetBody(), member->GetDeclarativeManifold(),
                                                                     offset->GetDistance(skin, other));
        }
        (isWall ? hasAny : hasAll) = isWall;
        if (isWall) rest.Append(skin, {{member}, references, offset->GetOffsetValue(skin)});
      }
    }
    // An offset whose members all passed stays untouched. Say two skins have three members each
    // and one member fails: hasAll is false, hasAny is true, and the group is replaced by one with
    // the other five. If none passed, or there were no members, the group goes without a
    // replacement.
    if (hasAll && hasAny) continue;
    ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(live, offset->GetNetworkGroup());
    // The remaining members keep their old reference and offset values, so only the membership
    // changes.
    if (hasAny) rest.AddTo(live, offset->GetReferenceOffset());
  }
}

void EditedReferences::CompleteOffsets() {
  ZavPersistentBody* result = _Operator.GetResultPersistentBody();
  if (!result || !_Operator.GetLiveInfra().IsPersistentBodyAlreadyLive(result)) return;
  ZavLiveBody& live = *result->GetBody()->GetLiveBody();
  if (!ZavDRepNavigator(&live).LiveBodyHasOffsets()) return;
  // Both clean-ups come before the search for counterparts, so that no wall is completed that is
  // about to be dropped. The navigators are fetched again below because the groups may have been
  // replaced.
  ForgetSingleSides(live, _Operator.NeverDealWithPatternReference());
  ForgetFilledHollows(*_Operator.GetLiveBodyHox(), live, _Operator.GetFacesToModify());
  for (const auto& offset : ZavDRepNavigator(&live).GetCellManifoldOffsetNavigators()) {
    // Each entry is one place with a manifold for every skin. Skins count from 0 but the list from
    // 1, so skin s is found at s + 1.
    const std::vector<ZavListPtrZavCellManifold> added = ZavRiloOffsetUtilities::FindNewCounterparts(*offset);
    if (added.empty()) continue;
    const short leading = offset->GetLeadingSkin();
    ZavListPtrZavFace faces;
    offset->GetSkinFaces(leading, faces);
    // The new reference has to cover the added places too, or their manifolds would find no image
    // in the copy. With leading skin 0, this takes entry 1 of each place.
    for (const ZavListPtrZavCellManifold& place : added) place[leading + 1]->GetFaces(faces);
    const SkinCopy reference(_Operator.GetLiveInfra(), result, faces);

    ZavOffsetDeclaration wall(offset->GetNumberOfSkins());
    for (short skin = 0; skin < offset->GetNumberOfSkins(); ++skin) {
      const double distance = offset->GetOffsetValue(skin);
      ZavListPtrZavCellManifold members;
      offset->GetSkinCellManifolds(skin, members);
      // The added manifolds are taken out of the skin's members because they are appended below
      // with a reference from their own place; they must not be declared twice.
      for (const ZavListPtrZavCellManifold& place : added) members.Remove(ZavListPtrZavCellManifold{place[skin + 1]});
      for (ZavCellManifold* member : members) {
        ZavListPtrZavCellManifold old, onLeading;
        offset->GetReferenceCellManifold(member, old);
        // The old reference is about to be given up, and the copy knows only the leading skin. So
        // each member is led from its old reference to the leading skin, and from there into the
        // copy.
        for (const ZavCellManifold* each : old) offset->GetReferenceCellManifoldImages(each, leading, onLeading);
        wall.Append(skin, {{member}, reference.ImagesOf(onLeading), distance});
      }
      for (const ZavListPtrZavCellManifold& place : added)
        wall.Append(skin, {{place[skin + 1]}, reference.ImagesOf({place[leading + 1]}), distance});
    }
    // The old group may go only now: the loop above still reads members, references and values
    // from it.
    ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(live, offset->GetNetworkGroup());
    wall.AddTo(live, reference.GetReference());
  }
}

void EditedReferences::NameLostInstances() {
  ZavPersistentBody *input = _Operator.GetInputPersistentBody(), *result = _Operator.GetResultPersistentBody();
  if (!result || !result->GetBody() || !_Operator.GetLiveBodyHox()) return;
  ZavListPtrZavCell lost;
  for (const auto& pattern : ZavDRepNavigator(_Operator.GetLiveBodyHox()).GetCellManifoldPatternNavigators())
    for (short instance = 0; instance < pattern->GetNumberOfInstances(); ++instance) {
      ZavListPtrZavFace faces;
      if (const ZavCellManifoldGroup* group = pattern->GetInstanceGroup(instance)) group->GetFaces(faces);
      // An instance counts as lost only if none of its faces is left: one surviving face out of
      // four keeps it off the list. Instances that had no faces before are not reported. The
      // warning gets faces of the input, as the result has none to show.
      if (!faces.IsEmpty() && ImagesOf(faces, input, result).IsEmpty()) lost.Append(ZavListPtrZavCell(faces));
    }
  if (!lost.IsEmpty()) _Operator.GetLiveInfra().SetLastWarning("TopOpInWarningPatternInstancesLost", lost);
}

// Faces on the surfaces that round faces would have after a step, on the same side of the material.
static ZavListPtrZavFace NextOf(const ZavListPtrZavFace& round, const ZavMathTransformation& step, const ZavBody& body,
                                const ZavListPtrZavFace& candidates) {
  ZavListPtrZavFace next;
  for (const ZavFace* face : round)
    for (ZavFace* other : candidates) {
      ZavSurParam here, there;
      ZavMathVector own, others;
      const ZavMathPoint inside = face->GetInnerPoint();
      // The order matters: both parameters must be found before the normals are taken at them, and
      // any failure means no match. The normals tell a hole from a pin on the same cylinder, where
      // the product is negative. The first normal is not turned by the step, which is right for
      // translations, the only steps passed in.
      if (face->GetSurface()->IsSameAs(other->GetSurface(), step) &&
          face->GetSurface()->GetParamOfPoint(inside, here) &&
          other->GetSurface()->GetParamOfPoint(step * inside, there) && body.GetOutwardNormal(face, here, own) &&
          body.GetOutwardNormal(other, there, others) && own.Dot(others) > 0)
        next.AppendIfAbsent(other);
    }
  return next;
}

void EditedReferences::NameThoseLeftBehind(const ZavListPtrZavFace& edited) {
  const ZavLiveBody* live = _Operator.GetLiveBodyHox();
  if (!live || edited.IsEmpty()) return;
  // Only cylinders count as round here; cones and other surfaces of revolution are left out.
  const auto onlyRound = [](const ZavListPtrZavFace& faces) {
    ZavListPtrZavFace round;
    for (ZavFace* face : faces)
      if (face->GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder) round.Append(face);
    return round;
  };
  ZavListPtrZavCell left;
  for (const auto& pattern : ZavDRepNavigator(_Operator.GetLiveBodyHox()).GetCellManifoldPatternNavigators()) {
    const auto& specification = pattern->GetSpecification();
    ZavListPtrZavFace all, own;
    pattern->GetNetworkGroup()->GetFaces(own);
    if (specification.GetPatternType() != ZavPatternManifoldSpecificationAttribute::Translation ||
        own.Intersection(edited).IsEmpty())
      continue;
    live->GetBody()->GetAllFaces(all);
    // Candidates are cylinders that belong neither to this pattern nor to the edit, so whatever is
    // found was really left out.
    const ZavListPtrZavFace others = onlyRound(all.Difference(own).Difference(edited));
    const short last = specification.GetNumberOfInstances() - 1;
    // Only the two ends are looked at, each one step outwards. With four instances 10 apart,
    // instance 0 is moved by -10 and instance 3 by +10. A match two steps away is not found.
    for (const auto& [end, step] :
         {std::pair(short(0), specification.GetTranslation() * -1.0), std::pair(last, specification.GetTranslation())})
      if (const ZavCellManifoldGroup* group = pattern->GetInstanceGroup(end)) {
        ZavListPtrZavFace faces;
        group->GetFaces(faces);
        // The same face may lie next to the ends of two patterns and should be named once.
        left.AppendIfAbsent(
            ZavListPtrZavCell(NextOf(onlyRound(faces), ZavMathTransformation(step), *live->GetBody(), others)));
      }
  }
  if (!left.IsEmpty()) _Operator.GetLiveInfra().SetLastWarning("TopOpInWarningPatternLeavesOthers", left);
}

// Patterns whose reference is not edited by itself: the first instance, as the edit left it, is what the others will
// repeat.
void EditedReferences::RunEditIsoPattern() {
  ZavRiloInfra& infra = _Operator.GetLiveInfra();
  ZavRiloInfra::Followers followers;
  infra.GetListPatternFollowers(_Operator.GetNumOperatorId(), followers);
  if (followers.IsEmpty()) return;
  ZavPersistentBody *input = _Operator.GetInputPersistentBody(), *result = _Operator.GetResultPersistentBody();
  for (const auto& pattern : ZavDRepNavigator(_Operator.GetLiveBodyHox()).GetCellManifoldPatternNavigators()) {
    if (pattern->GetPatternBuildingType() != ZavPatternBuilding_Iso) continue;
    std::vector<ZavRiloPatternFollower*> own;
    for (auto* each : followers)
      if (each->GetAsPatternFollower()->GetPatternGroup() == pattern->GetNetworkGroup())
        own.push_back(each->GetAsPatternFollower());
    // One marked follower is enough to leave out the whole pattern, since all its followers are to
    // share one reference.
    if (own.empty() || std::any_of(own.begin(), own.end(), [](const auto* each) { return each->IsMarked(); })) continue;

    ZavListPtrZavFace first;
    if (const ZavCellManifoldGroup* instance = pattern->GetInstanceGroup(0)) instance->GetFaces(first);
    ZavHoxJournalList oldToNew(_Operator.GetSoftwareConfiguration());
    const auto repeats = [&](const ZavCellManifold* manifold, ZavListPtrZavCellManifold& old) {
      if (ZavCellManifold* reference = pattern->GetReferenceCellManifold(manifold)) old.Append(reference);
    };
    ZavListPtrZavFace now = ImagesOf(first, input, result);
    // The images must be in the result before this call, because AddedTo compares them with cells
    // created there. Without it, a round that the edit put on the first instance would be missing
    // from the reference.
    now.Append(AddedTo(now, result));
    ZavPersistentBody* reference = NewReference(infra, now, input, result, repeats, oldToNew);
    if (!reference) continue;
    ZavListPtrZavCellManifold olds;
    pattern->GetReferenceCellManifolds(olds);
    for (ZavRiloPatternFollower* follower : own) {
      follower->newReference = reference;
      follower->SetOldRefNewRefJournal(&oldToNew);
      // For every old reference manifold, finds its successor and the faces that repeat it in the
      // follower's own instance, as they are in the result. Old manifolds without a successor are
      // not linked.
      for (ZavCellManifold* old : olds) {
        ZavCellManifold* now = ZavRiloShapeUtilities::GetImageCellManifold(old, &oldToNew);
        ZavListPtrZavCellManifold images;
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
void EditedReferences::UpdatePatternFollower() {
  ZavRiloInfra& infra = _Operator.GetLiveInfra();
  ZavRiloInfra::Followers followers;
  infra.GetListPatternFollowers(_Operator.GetNumOperatorId(), followers);
  ZavListPtrZavCellManifoldGroup seen;
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> made;
  for (auto* each : followers) {
    const ZavRiloPatternFollower& old = *each->GetAsPatternFollower();
    ZavPersistentBody* body = old.GetInitialPersistentBodyWithContextualFeature();
    // A pattern has a follower per instance, but the new ones are made for the whole pattern at
    // once, so the first follower met stands for the group. The group is noted as seen even if
    // that follower's body is not live.
    if (!seen.AppendIfAbsent(old.GetPatternGroup()) || !infra.IsPersistentBodyAlreadyLive(body)) continue;
    const std::shared_ptr<ZavCellManifoldPatternNavigator> pattern =
        ZavDRepNavigator(body->GetBody()->GetLiveBody()).LocatePatternGroup(old.GetPatternGroup());
    if (!pattern) continue;
    for (auto& follower :
         ZavRiloShapeDeclarativePatternUtilities::CreatePatternFollowers(pattern, body, _Operator.GetNumOperatorId())) {
      // The new followers take over the mark and the body without the feature from that first
      // follower.
      follower->SetMarked(old.IsMarked());
      follower->SetInitialBodyWithoutContextualFeature(old.GetInitialPersistentBodyWithoutContextualFeature());
      made.push_back(std::move(follower));
    }
  }
  // Cleaning comes after the loop, which still reads the old followers, and before adding, or it
  // would take the new ones away as well.
  infra.CleanPatternFollowersForOperator(_Operator.GetNumOperatorId());
  infra.AddContextualFeatureFollowers(std::move(made));
}
