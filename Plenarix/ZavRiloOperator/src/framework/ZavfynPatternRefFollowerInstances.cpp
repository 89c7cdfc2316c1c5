// What the instances of a pattern learn of the edit of their reference.

#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloPatternRepeater.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTolerance.h"
#include "ZavfynPatternRefFollower.h"

using Follower = ZavfynPatternRefFollower;

// --- From the old reference to the new one ----------------------------------------------------------------------

// What stands for an edge of the stored reference, which is a body of its own.
ZavListPtrZavCell Follower::FollowReferenceEdge(const ZavEdge& edge, ZavPersistentBody* body) const {
  // The stored reference lies apart from the input body, so its edge is found again by position.
  // The middle point is placed on the model instance, and the edges of that instance's faces which
  // pass through it within the resolution are taken. The result is their images in the new body,
  // and it is empty when no edge is found there or none has an image.
  ZavMathTransformation place;
  if (_Navigator.GetInstanceTransformation(_ModelInstance, place) != S_OK) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavEdge same;
  ZavRiloPatternUtilities::GetEdgesThrough(place * edge.GetMiddlePoint(), GetInstanceFaces(_ModelInstance),
                                           ZavGetDefaultTolerance().GetResolution(), same);
  ZavListPtrZavCell images;
  for (ZavEdge* each : same) GetInfra().GetCellImages(each, _Input, body, images);
  return images;
}

// Faces are followed backwards, from the manifolds of the new body to the input faces behind them,
// and edges forwards, from the reference to their images. The list of gone elements starts with
// the whole set of reference manifolds and shrinks as successors turn up, so what is left at the
// end has none.
void Follower::ComputeReferenceJournal(ZavPersistentBody* body, ZavHoxJournalList& journal) const {
  const ZavLiveBody& input = *_Navigator.GetLiveBody();
  ZavLiveBody& live = *body->GetBody()->GetLiveBody();
  ZavHoxJournalList::Images images;
  ZavListPtrZavGeometry added;
  ZavListPtrZavCellManifold manifolds, gone, edges;
  live.GetCellManifolds(2, manifolds);
  _Navigator.GetReferenceCellManifolds(gone);
  for (ZavCellManifold* manifold : manifolds) {
    ZavListPtrZavFace faces, before;
    manifold->GetFaces(faces);
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, body, _Input, before);
    ZavListPtrZavCellManifold olds;
    input.GetCellManifolds(before, olds);
    for (ZavCellManifold* old : olds) {
      // An old manifold on the model instance is named by its counterpart in the reference, which
      // is what the followers know. One that lies elsewhere in the input body stands for itself.
      ZavCellManifold* reference =
          _Navigator.GetInstanceOf(old) == _ModelInstance ? _Navigator.GetReferenceCellManifold(old) : nullptr;
      // Splits and merges become several pairs: an old manifold with two new ones gives two pairs
      // with the same first member, and a new one with two old ones behind it gives two with the
      // same second.
      images.push_back({reference ? reference : old, manifold});
      gone.Remove(reference);
    }
    if (olds.IsEmpty()) added.Append(manifold);
  }
  _Navigator.GetReferenceEdgeManifolds(edges);
  for (ZavCellManifold* edge : edges) {
    ZavListPtrZavCell now;
    for (ZavCell* cell : edge->GetCells()) now.AppendIfAbsent(FollowReferenceEdge(*cell->GetAsEdge(), body));
    for (ZavCell* cell : now) images.push_back({edge, live.RequireCellManifold(cell)});
    if (now.IsEmpty()) gone.Append(edge);
  }
  // A null second member says that the old element has no successor. This has to wait until faces
  // and edges are both done, because either loop can still change the list.
  for (ZavCellManifold* old : gone) images.push_back({old, nullptr});
  journal.ReportImages(images);
  for (ZavGeometry* manifold : added) journal.ReportCreation({manifold});
}

// What the follower's own pattern calls an element of our pattern's reference. Null when it has none such.
ZavCellManifold* Follower::GetOwnReference(ZavCellManifold* reference, const ZavRiloPatternFollower& follower) const {
  ZavPersistentBody* initial = follower.GetInitialPersistentBodyWithContextualFeature();
  ZavListPtrZavCellManifold repeated;
  _Navigator.GetReferenceCellManifoldImages(reference, -1, repeated);
  // The images of the reference manifold are tried in turn, because one of them may lead to
  // nothing that the follower's navigator knows. The first that does lead to a reference manifold
  // decides.
  for (const ZavCellManifold* manifold : repeated) {
    ZavListPtrZavFace faces, now;
    manifold->GetFaces(faces);
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, _Input, initial, now);
    for (const ZavFace* face : now)
      if (ZavCellManifold* own = follower.GetPatternNavigator()->GetReferenceCellManifold(
              initial->GetBody()->GetLiveBody()->GetCellManifold(face)))
        return own;
  }
  return nullptr;
}

// Rewrites the first objects of the items in the follower's terms. The last objects stay as they
// are, since they belong to the new reference. When both patterns start from the same body there
// is nothing to translate and a plain copy will do.
void Follower::MapJournalToPatternFollower(const ZavHoxJournalList& journal, const ZavRiloPatternFollower& follower,
                                           ZavHoxJournalList& own) const {
  if (follower.GetInitialPersistentBodyWithContextualFeature() == _Input) return journal.Duplicate(&own);
  for (const ZavHoxJournalItem* item = journal.Next(nullptr); item; item = journal.Next(item)) {
    ZavListPtrZavGeometry firsts;
    for (ZavGeometry* first : item->GetFirstObjs())
      if (ZavCellManifold* reference = GetOwnReference(ZavCast<ZavCellManifold>(first), follower))
        firsts.AppendIfAbsent(reference);
    // An item whose first objects have no translation is dropped, but one that had none to begin
    // with is a creation and must be kept. With two first objects of which one is translated, the
    // item goes on with that one.
    if (!firsts.IsEmpty() || item->GetFirstObjs().IsEmpty())
      own.Report(item->GetType(), firsts, item->GetLastObjs(), item->GetInfo());
  }
}

// --- Instances that are built from the reference ----------------------------------------------------------------

bool Follower::IsFollowerOfPattern(const ZavRiloPatternFollower& follower) const {
  ZavPersistentBody* initial = follower.GetInitialPersistentBodyWithContextualFeature();
  if (initial == _Input) return follower.GetPatternGroup() == GetPatternKey();
  ZavHoxJournalList journal(_Operator->GetSoftwareConfiguration());
  GetInfra().FillHoxJournal(initial, &journal, {_Input});
  ZavListPtrZavCellManifoldGroup images;
  ZavRiloPatternUtilities::FindImagePatternGroup(GetPatternKey(), &journal, initial->GetBody()->GetLiveBody(), images);
  // A pattern that has become two groups in the follower's body is not recognised, as there would
  // be no single group to compare.
  return images.Size() == 1 && images[1] == follower.GetPatternGroup();
}

// One body for each domain; the body itself when it has one only.
std::vector<ZavPersistentBody*> Follower::ComputeDomainBodies(ZavPersistentBody* body) const {
  if (!body) return {};
  if (body->GetBody()->GetNbDomains() == 1) return {body};
  std::vector<ZavPersistentBody*> parts;
  // Domains count from 1 and the vector from 0, so domain 3 becomes parts[2]. The caller relies on
  // this order to pair two lists of parts.
  for (int i = 1; i <= body->GetBody()->GetNbDomains(); ++i) {
    ZavPersistentBody* part = GetInfra().CreateNewPersistentBodyWithDomainList({body->GetBody()->GetDomain(i)}, {body});
    if (!part || GetInfra().CreateManifolds(part, nullptr, GetSingleModifyFaceContext(), {body}) == E_FAIL)
      ZAV_THROW(InvalidInternalData);
    parts.push_back(part);
  }
  return parts;
}

bool Follower::UpdatePatternFollowers() {
  // Emptied before the early return, so that followers made by an earlier run do not linger.
  _Created.RemoveAll();
  if (!_NewReference) return false;
  ZavRiloInfra& infra = GetInfra();
  const std::vector<ZavPersistentBody*> parts = ComputeDomainBodies(_NewReference),
                                        bare = ComputeDomainBodies(_WithoutFeatures);
  // The two lists are paired by index, hence their sizes must agree unless there is no body
  // without features.
  if (!bare.empty() && bare.size() != parts.size()) ZAV_THROW(InvalidInternalData);
  // Just these operations hand further domains to followers of their own. Otherwise the existing
  // follower gets the first domain and the others are not passed on.
  const bool allParts = _Operator->IsSingleSplitImpl() || _Operator->IsSingleBooleanImpl() ||
                        (_Operator->CastSingleTransformFaceImpl() && !_Operator->GetDuplicateMode());
  const auto update = [&](ZavRiloPatternFollower& follower, size_t part) {
    ZavHoxJournalList journal(infra.GetSoftwareConfiguration()), own(infra.GetSoftwareConfiguration());
    ComputeReferenceJournal(parts[part], journal);
    MapJournalToPatternFollower(journal, follower, own);
    follower.newReference = parts[part];
    if (!bare.empty()) follower.referenceWithoutFeatures = bare[part];
    follower.SetOldRefNewRefJournal(&own);
    if (parts.size() > 1) follower.singleDomain = false;
    follower.mode = ZavRiloShapeUtilities::IsClosedSkin(parts[part]->GetBody()) ? 3 : _SelectionMode;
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
    for (size_t part = 1; allParts && part < parts.size(); ++part) {
      // The copy starts from the follower as updated for the first part, and the update then
      // replaces what depends on the part. With three parts one follower becomes three.
      auto further = std::make_unique<ZavRiloPatternFollower>(*follower);
      update(*further, part);
      _Created.Append(further.get());
      made.push_back(std::move(further));
    }
  }
  // Ownership of the new followers goes to the infrastructure here, while _Created keeps plain
  // pointers to them.
  infra.AddContextualFeatureFollowers(std::move(made));
  return isHeard;
}

// --- Instances that are copied ----------------------------------------------------------------------------------

ZavPersistentBody* Follower::RepeatOnOtherInstances(ZavPersistentBody* result) const {
  ZavRiloPatternRepeater repeater(_Navigator, _Input, short(_TouchedInstance), GetSingleModifyFaceContext());
  ZavRiloPatternRepeater::Places places;
  // Instances count from 0. Of four instances with number 1 touched and number 3 without a group,
  // 0 and 2 are places, each with the way that leads there from the touched one.
  for (short instance = 0; instance < _Navigator.GetNumberOfInstances(); ++instance)
    if (instance != _TouchedInstance && _Navigator.GetInstanceGroup(instance))
      places.push_back({instance, _Navigator.GetTransformation(short(_TouchedInstance), instance)});
  // The other instances must be taken away before the copies are put in their places. If that
  // fails nothing is repeated and the result is null.
  return repeater.RemoveOthers(result) ? repeater.Repeat(places) : nullptr;
}
