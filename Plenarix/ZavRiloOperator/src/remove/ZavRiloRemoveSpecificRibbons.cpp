/*
 * Removes fillet and chamfer ribbons from a body and notes which sharp edges took their place, so
 * that the ribbons can be put back later. PrepareRibbonsToRemove sorts the faces into those cut
 * out of a skin and those whose gap is closed by the neighbours; RemoveDeclarativeManifolds
 * performs the two steps in that order, the second on the result of the first. If followers are
 * wanted, CreateRibbonFollowers then compares the input body with the result, using the journal of
 * the closing step, and may merge followers that belong to one feature.
 */
#include "ZavRiloRemoveSpecificRibbons.h"

#include <algorithm>
#include <cmath>

#include "LibrarySwitches.h"
#include "RibbonCorners.h"
#include "TopologicalBasic.h"
#include "TraceNumbers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRemoveFacesInShell.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynLiveContext.h"
#include "ZavfynTrace.h"

static constexpr int TraceNumber = TraceNumbers::RemoveFeature;

int ZavRiloRemoveSpecificRibbons::RunPersistentOperator() {
  // Followers and failures of an earlier run go first, so that they do not mix with those of this
  // one.
  DeleteFeatureFollowers();
  SetListOfManifoldsFailedToRemove({});
  SetPersistentResultBody(_Ribbons.IsEmpty() ? GetInputPersistentBodyWithCheck() : RemoveDeclarativeManifolds());
  return 0;
}

bool ZavRiloRemoveSpecificRibbons::IsInterruptedAt(int checkpoint) const {
  return GetPersistentContext()->IsInterrupted(false, checkpoint, "ZavRiloRemoveSpecificRibbons");
}

// Returns null for a simulation, an interruption, a failed cut or when there was nothing to remove
// or close.
ZavPersistentBody* ZavRiloRemoveSpecificRibbons::RemoveDeclarativeManifolds() {
  ZavPersistentBody* input = GetInputPersistentBodyWithCheck();
  const Faces faces = PrepareRibbonsToRemove(*GetInputLiveBodyWithCheck());
  // Set before the simulation exit, so the faces are known even if no removal takes place.
  _PropagatedFaces = faces.toClose;
  if (GetSimulationMode() || IsInterruptedAt(7003001)) return nullptr;
  FYNTraceLevelN(TraceNumber, 1, TagsOf("Input", *input));

  ZavPersistentBody* result = nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  // Cutting comes first, and its failure ends the whole removal before any gap is closed.
  if (!faces.toCutOut.IsEmpty()) {
    result = CutOutOfSkin(input, faces.toCutOut);
    if (!result) return nullptr;
  }
  if (!faces.toClose.IsEmpty()) {
    ZavListPtrZavFace going = faces.toClose;
    // Cap faces go along only when no followers are wanted. The copy keeps faces.toClose as it
    // was, so the sizes can be compared below.
    if (!GetFollowersCreation())
      for (const ZavDeclarativeManifold* ribbon : _Ribbons)
        ZavRiloBoneUtilities::GetCapFaces(*GetInputLiveBodyWithCheck(), ribbon, faces.toClose, going);
    // More faces than before means that caps were found. Lists count from 1, so this looks at the
    // first ribbon.
    if (going.Size() > faces.toClose.Size() && _Ribbons[1]->GetAsBoneChamfer())
      ZavHoxOutput::GetOut() << "PIV_ChamferRemove_CapFaceDetected\n";
    ZavPersistentBody* closed = RemoveAndClose(result ? result : input, going, journal);
    if (IsInterruptedAt(7003004)) return nullptr;
    // If closing yields nothing, a body from the cutting step remains the result; without such a
    // step the result stays null.
    if (closed) result = closed;
  }
  // The journal holds only the closing step, since CutOutOfSkin keeps one of its own.
  if (result && GetFollowersCreation()) CreateRibbonFollowers(result, journal);
  FYNTraceLevelN(TraceNumber, 1, result ? TagsOf("Result", *result) : "Result KO");
  return result;
}

// Extends the faces to remove by patches lying between them, then by flat pieces that a corner
// separated from their side.
static void AddPatches(const ZavLiveBody& live, const ZavListPtrZavDeclarativeManifold& ribbons,
                       ZavListPtrZavFace& faces) {
  ZavListPtrZavFace patches, between;
  ZavRiloBoneUtilities::GetPatches(live, ribbons, patches);
  for (ZavFace* patch : patches) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(patch, live.GetBody(), around);
    // A patch that touches two of the faces would lose its hold and goes with them; one that
    // touches a single face stays.
    if (around.Intersection(faces).Size() > 1) between.Append(patch);
  }
  // Where the corner cut off a piece of a flat side, that side grows over it again.
  ZavListPtrZavFace pieces, beside, corners = between;
  for (ZavFace* face : faces)
    if (face->GetSurface()->GetCanonicalType() == 0) corners.Append(face);
  faces.AppendIfAbsent(between);
  if (!corners.IsEmpty()) ZavRiloShapeUtilities::GetAdjacentFaces(corners, live.GetBody(), beside);
  // A piece has exactly one neighbour that is neither going nor a ribbon. Two such neighbours
  // would make it a side in its own right, so it stays.
  for (ZavFace* face : beside.Difference(faces)) {
    ZavListPtrZavFace around, others;
    ZavListPtrZavEdge common;
    ZavRiloShapeUtilities::GetAdjacentFaces(face, live.GetBody(), around);
    for (ZavFace* other : around.Difference(faces))
      if (!ZavRiloBoneUtilities::IsRibbon(live.GetDeclarativeManifold(other))) others.Append(other);
    if (others.Size() == 1) ZavRiloShapeUtilities::GetCommonEdges({face}, others, common);
    // Common edges are looked up only for a single neighbour, so others[1] exists here. Both faces
    // must be planes and join with continuity 2 at the first common edge.
    if (!common.IsEmpty() && ZavRiloShapeUtilities::GetEdgeContinuity(common[1], live.GetBody()) == 2 &&
        others[1]->GetSurface()->IsPlane() && face->GetSurface()->GetCanonicalType() == ZavTypeId_Plane)
      pieces.Append(face);
  }
  // Appended after the loop, so that one piece found does not change the test for the next.
  faces.Append(pieces);
}

ZavRiloRemoveSpecificRibbons::Faces ZavRiloRemoveSpecificRibbons::PrepareRibbonsToRemove(const ZavLiveBody& live) {
  ZavListPtrZavFace all;
  Faces faces;
  for (const ZavDeclarativeManifold* ribbon : _Ribbons) {
    ribbon->GetFaces(all);
    // One ribbon that cannot be sorted stops everything: with both lists empty the caller neither
    // cuts nor closes and ends with null.
    if (ZavRiloFilletUtilities::GetElementsToRemoveInRibbonDM(&live, ribbon, faces.toClose, faces.toCutOut) != S_OK)
      return {};
  }
  all.RemoveDuplicates();
  AddPatches(live, _Ribbons, faces.toClose);
  bool carryOthers = false;  // that stay
  // Corners are searched only if some other ribbon sits on the faces that go.
  RibbonCorners::VisitRibbonsOn(all, live, [&](const ZavFace*, const ZavFace*) { carryOthers = true; });
  if (ZavListPtrZavFace corners; carryOthers && RibbonCorners::Find(live, all, corners))
    faces.toClose.AppendIfAbsent(corners);
  // The full set is taken before the cut faces leave toClose, so it covers both ways of removal.
  all.AppendIfAbsent(faces.toClose);
  SetAllFacesToRemove(all);
  // A face in both lists is only cut out. With f1 and f2 to close and f2 to cut out, f1 alone is
  // left to close.
  faces.toClose.Remove(faces.toCutOut);
  return faces;
}

// --- Removal ----------------------------------------------------------------------------------------------------

ZavPersistentBody* ZavRiloRemoveSpecificRibbons::CutOutOfSkin(ZavPersistentBody* from, const ZavListPtrZavFace& faces) {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  try {
    const auto cut = ZavCreateRemoveFacesInShell(infra.GetFactory(), &data, from->GetBody(), faces);
    ZavPersistentBody* result = infra.RunTopOperatorRethrowingError(cut.get(), {from}, GetPersistentContext());
    if (result) Describe(result, from);
    return result;
  } catch (const ZavError& error) {
    // Only an interruption goes further; any other error becomes null, which the caller takes as a
    // failed cut.
    if (error.IsInterruption()) throw;
    return nullptr;
  }
}

ZavPersistentBody* ZavRiloRemoveSpecificRibbons::RemoveAndClose(ZavPersistentBody* from, const ZavListPtrZavFace& faces,
                                                                ZavHoxJournalList& journal) {
  if (IsInterruptedAt(7003002)) return nullptr;
  ZavListPtrZavFace left;
  // Only fillets can go some now and some later.
  const bool haveFillets = std::any_of(_Ribbons.begin(), _Ribbons.end(),
                                       [](ZavDeclarativeManifold* ribbon) { return !ribbon->GetAsBoneChamfer(); });
  // One ribbon that is not a chamfer is enough to set the last argument.
  ZavPersistentBody* result = RemoveFaces(from, faces, journal, left, _LimitingBodies, haveFillets);
  ZavListPtrZavGeometry there;
  for (ZavFace* face : left) there.Append(face);
  ZavListPtrZavDeclarativeManifold failed;
  ZavRiloShapeUtilities::GetDeclManifolds(there, GetInputLiveBodyWithCheck(), failed);
  // Faces left over may also belong to patches, corners or other features; the intersection
  // reports only ribbons that were asked for.
  SetListOfManifoldsFailedToRemove(failed.Intersection(_Ribbons));
  return result;
}

// --- What the redo must know: the sharp edges that took the place of ribbons ------------------------------------

namespace {

// From the body with the ribbons to the one without.
struct Passage {
  // The infra and the journal are held by reference, so a passage must not outlive the call that
  // made it.
  ZavRiloInfra& infra;
  ZavPersistentBody* before;
  ZavPersistentBody* after;
  const ZavHoxJournalList& journal;  // of the cells

  void GetImages(const ZavListPtrZavCellManifold& manifolds, ZavListPtrZavFace& images) const {
    ZavListPtrZavFace faces;
    for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, before, after, images);
  }
  // Edges that the body with the ribbons did not have.
  void KeepNew(ZavListPtrZavEdge& edges) const {
    // The lookup runs backwards, from after to before: an edge without an origin there is new.
    ZavListPtrZavEdge fresh;
    for (ZavEdge* edge : edges) {
      ZavListPtrZavCell origins;
      infra.GetCellImages(edge, after, before, origins);
      if (origins.IsEmpty()) fresh.Append(edge);
    }
    edges = fresh;
  }
};

// Edges that came back where faces of the ribbon went.
ZavListPtrZavEdge GetEdgesLeftBehind(const Passage& passage, const ZavDeclarativeManifold& bone) {
  ZavListPtrZavFace faces;
  ZavListPtrZavEdge edges;
  bone.GetFaces(faces);
  for (const ZavFace* face : faces) {
    ZavListPtr<ZavHoxJournalItem> items;
    passage.journal.SearchReportsAbout(face, items);
    // Only creations that name the face among their origins count. An edge that a later step
    // consumed is no longer in the final body and is dropped.
    for (const ZavHoxJournalItem* item : items)
      if (item->GetType() == ZavJournal_Creation && item->GetFirstObjs().Contains(face))
        for (ZavGeometry* last : item->GetLastObjs())
          if (ZavEdge* edge = ZavCast<ZavEdge>(last); edge && passage.after->Contains(edge)) edges.AppendIfAbsent(edge);
  }
  return edges;
}

// Where sides meet in several places, a ribbon stood where the faces at its ends are.
void KeepGroupsAtItsEnds(const Passage& passage, const ZavDeclarativeManifold& bone, ZavListPtrZavEdge& edges) {
  std::vector<ZavListPtrZavEdge> groups;
  ZavRiloShapeUtilities::GetGroupsOfConnexEdges(edges, groups);
  // With a single connected group there is nothing to choose from.
  if (groups.size() < 2) return;
  ZavListPtrZavCellManifold relimiting;
  ZavListPtrZavFace ends;
  ZavRiloBoneUtilities::GetRelimitingCellManifolds(passage.before->GetBody()->GetLiveBody(), &bone, relimiting);
  passage.GetImages(relimiting, ends);
  ZavListPtrZavEdge own;
  for (const ZavListPtrZavEdge& group : groups) {
    ZavListPtrZavFace limiting;
    // The same list is passed for both ends, since it does not matter at which end a face limits
    // the group.
    ZavPersistentUtilities::GetLimitingFaces(group, passage.after->GetBody(), limiting, limiting);
    if (ZavRiloShapeUtilities::HaveCommonElements(limiting, ends)) own.Append(group);
  }
  // If no group touches an end face, all of them are kept rather than none. With groups e1 and e2
  // of which only e1 touches one, e1 is the answer.
  if (!own.IsEmpty()) edges = own;
}

// Finds the sharp edges in the new body where a ribbon stood. The best answer is an edge that the
// journal derives from the ribbon and that also lies between the images of its two sides. Failing
// that, the edges between the sides are narrowed down by being new and by their ends.
ZavListPtrZavEdge ComputeBoneEdgesToFillet(const Passage& passage, const ZavDeclarativeManifold& bone) {
  ZavListPtrZavCellManifold supports[2];
  ZavListPtrZavFace sides[2], either;
  ZavRiloBoneUtilities::GetSupports(&bone, supports[0], supports[1]);
  for (int side : {0, 1}) {
    passage.GetImages(supports[side], sides[side]);
    either.AppendIfAbsent(sides[side]);
  }
  ZavListPtrZavEdge between, around;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(sides[0], sides[1], between);
  ZavRiloShapeUtilities::GetEdgesFromFaces(either, around);
  const ZavListPtrZavEdge left = GetEdgesLeftBehind(passage, bone);
  if (const ZavListPtrZavEdge own = left.Intersection(between); !own.IsEmpty()) return own;
  // A single candidate is accepted without asking whether it is new. Several are filtered, and if
  // none is new the empty list leads to the journal below.
  if (between.Size() > 1) passage.KeepNew(between);
  // A side that went with the ribbon leaves only what the journal tells.
  if (between.IsEmpty()) return left.Intersection(around);
  KeepGroupsAtItsEnds(passage, bone, between);
  return between;
}

// A single face with an image in the new body means that the ribbon is still partly there, so it
// does not count as gone.
bool IsGone(const Passage& passage, const ZavDeclarativeManifold& ribbon) {
  ZavListPtrZavFace images;
  passage.GetImages(ribbon.GetCellManifolds(), images);
  return images.IsEmpty();
}

// Whether two ribbons were made in one go: they run into each other, directly or through a corner, and have the same
// values.
bool AreOneFeature(const ZavLiveBody& live, ZavDeclarativeManifold& a, ZavDeclarativeManifold& b) {
  const double resolution = live.GetBody()->GetFactory()->GetResolution();
  const auto same = [&](double x, double y) { return std::abs(x - y) <= resolution; };
  ZavListPtrZavFace facesOfA, facesOfB;
  a.GetFaces(facesOfA);
  b.GetFaces(facesOfB);
  const bool touch = std::any_of(facesOfA.begin(), facesOfA.end(), [&](const ZavFace* face) {
    return ZavRiloShapeUtilities::AreConnected(face, facesOfB);
  });
  const ZavBoneFillet *filletA = a.GetAsBoneFillet(), *filletB = b.GetAsBoneFillet();
  // Fillets need constant, equal radii, but may be linked by a joint instead of touching. A fillet
  // and a chamfer fail both this test and the next, so they never match.
  if (filletA && filletB) {
    if (!filletA->IsConstant() || !filletB->IsConstant() || !same(filletA->GetRadius(), filletB->GetRadius()))
      return false;
    ZavListPtr<ZavJointFillet> joints;
    ZavRiloFilletUtilities::GetCommonJoints({a.GetAsBoneFillet(), b.GetAsBoneFillet()}, &live, joints);
    return touch || !joints.IsEmpty();
  }
  const ZavBoneChamfer *chamferA = a.GetAsBoneChamfer(), *chamferB = b.GetAsBoneChamfer();
  if (!touch || !chamferA || !chamferB) return false;
  const ZavBoneChamfer::Definition &one = chamferA->GetDefinition(), &other = chamferB->GetDefinition();
  // Values are compared in order: 2 and 3 match 2 and 3, but not 3 and 2. A common support must
  // likewise be on the same side of both chamfers.
  const bool samePair = same(one.firstValue, other.firstValue) && same(one.secondValue, other.secondValue) &&
                        (ZavRiloShapeUtilities::HaveCommonElements(one.firstSupports, other.firstSupports) ||
                         ZavRiloShapeUtilities::HaveCommonElements(one.secondSupports, other.secondSupports));
  return one.type == other.type && samePair;
}

std::unique_ptr<ZavRiloBoneFollower> CreateFollower(const Passage& passage, ZavDeclarativeManifold& bone,
                                                    const ZavListPtrZavEdge& edges) {
  const ZavBody* body = passage.after->GetBody();
  ZavListPtrZavPersistentEdge own;
  passage.infra.GetListOfPersistentEdgesInContainer(edges, passage.after, own);
  auto follower = std::make_unique<ZavRiloBoneFollower>(&bone, passage.before, &passage.infra, own, passage.after);

  // If the ribbon left e1 but propagation from it also reaches e2, then e2 had no ribbon, and the
  // follower must not spread to it by itself.
  ZavListPtrZavEdge propagated;
  ZavRiloShapeUtilities::PropagateEdge(edges, body, propagated);
  // Smooth edges that run on beyond the ribbon must stay sharp again.
  follower->SetManualPropagation(!propagated.Difference(edges).IsEmpty());

  std::vector<ZavListPtrZavEdge> groups;
  ZavRiloShapeUtilities::GetGroupsOfConnexEdges(propagated, groups);
  for (const ZavListPtrZavEdge& group : groups) {
    ZavListPtrZavVertex ends;
    ZavRiloShapeUtilities::GetExtremities(group, ends);
    // Connected edges without free ends form a closed loop. A loop made of one edge does not set
    // the flag.
    if (group.Size() > 1 && ends.IsEmpty()) follower->SetFullScar(true);
  }
  return follower;
}

}  // namespace

using BoneFollowers = std::vector<std::unique_ptr<ZavRiloBoneFollower>>;

// One follower for each feature instead of one for each ribbon.
static void MergeFollowers(const ZavLiveBody& live, BoneFollowers& followers) {
  // Features grow by chains. In the order A, C, B, where only B touches both others, C is passed
  // over at first, B joins A, and the restart then finds C through B.
  for (size_t i = 0; i < followers.size(); ++i) {
    ZavListPtrZavDeclarativeManifold bones{followers[i]->GetBoneManifold()};
    for (size_t j = i + 1; j < followers.size();) {
      ZavDeclarativeManifold* next = followers[j]->GetBoneManifold();
      if (std::none_of(bones.begin(), bones.end(),
                       [&](auto* bone) { return bone == next || AreOneFeature(live, *bone, *next); })) {
        ++j;
        continue;
      }
      bones.AppendIfAbsent(next);
      followers[i]->Merge(*followers[j]);
      // Edges that looked like an overrun for one ribbon may belong to another of the same
      // feature, so the flag is cleared after a merge.
      followers[i]->SetManualPropagation(false);
      followers.erase(followers.begin() + static_cast<std::ptrdiff_t>(j));
      j = i + 1;  // the new one may reach those that were passed over
    }
  }
}

// Of ribbons that went without leaving an edge, those that no other one can bring back with it.
static ZavListPtrZavDeclarativeManifold GetLostForGood(ZavListPtrZavDeclarativeManifold traceless,
                                                       const BoneFollowers& followers) {
  ZavListPtrZavFace returning;
  for (const auto& follower : followers) follower->GetBoneManifold()->GetFaces(returning);
  // Repeats until a pass finds nothing more, because a ribbon that returns can bring its
  // neighbour. If A returns, B touches A and C touches B, both B and C leave the list.
  for (bool goesOn = true; goesOn;) {
    goesOn = false;
    // Iterates over a copy, since ribbons are removed from the list inside the loop.
    for (ZavDeclarativeManifold* ribbon : ZavListPtrZavDeclarativeManifold(traceless)) {
      ZavListPtrZavFace faces;
      ribbon->GetFaces(faces);
      if (std::none_of(faces.begin(), faces.end(),
                       [&](ZavFace* face) { return ZavRiloShapeUtilities::AreConnected(face, returning); }))
        continue;
      returning.Append(faces);
      traceless.Remove(ribbon);
      goesOn = true;
    }
  }
  return traceless;
}

// Each ribbon that is gone gets a follower on its edges. Those without an edge are collected
// first, because whether they are lost depends on all the followers that do have one.
void ZavRiloRemoveSpecificRibbons::CreateRibbonFollowers(ZavPersistentBody* result, const ZavHoxJournalList& journal) {
  const Passage passage{GetLiveInfra(), GetInputPersistentBodyWithCheck(), result, journal};
  BoneFollowers followers;
  ZavListPtrZavDeclarativeManifold traceless;
  for (ZavDeclarativeManifold* ribbon : _Ribbons) {
    // Other kinds of ribbon, and those with faces surviving in the result, get no follower.
    if ((!ribbon->GetAsBoneFillet() && !ribbon->GetAsBoneChamfer()) || !IsGone(passage, *ribbon)) continue;
    const ZavListPtrZavEdge edges = ComputeBoneEdgesToFillet(passage, *ribbon);
    if (!edges.IsEmpty())
      followers.push_back(CreateFollower(passage, *ribbon, edges));
    else if (result->GetBody()->IsVolumic())
      traceless.Append(ribbon);
  }
  // Whoever puts ribbons back finds no place for these, and says so.
  for (ZavDeclarativeManifold* ribbon : GetLostForGood(traceless, followers))
    followers.push_back(CreateFollower(passage, *ribbon, {}));
  // Merging waits until the followers without edges have been added, so they can join a feature as
  // well.
  if (GetLiveInfra().IsMorvanexMode() || LibrarySwitches::K3R_ModeInHoxLiveInfra != 0)
    MergeFollowers(*GetInputLiveBodyWithCheck(), followers);
  for (auto& follower : followers) AddFeatureFollower(std::move(follower));
}
