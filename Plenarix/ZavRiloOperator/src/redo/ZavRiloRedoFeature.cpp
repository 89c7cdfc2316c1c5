/*
 * Brings features that were taken off a body back after it has been edited. RunPersistentOperator
 * first runs the stages for offsets, patterns, stamps, drafts and kept tops, each on the body left
 * by the one before, and then the fillets and chamfers in passes. A pass holds ribbons of one kind
 * that came off the same body, and the passes run in the order in which they are taken to have
 * been built. If ribbons are lost, other orders are tried and kept only if they lose fewer edges.
 * Followers carry the rebuilt faces as shared state, so each trial must put them back when it is
 * rejected.
 */
#include "ZavRiloRedoFeature.h"

#include <algorithm>
#include <array>
#include <utility>

#include "EarlierWarning.h"
#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRedoAdvancedStamp.h"
#include "ZavRiloRedoChamfer.h"
#include "ZavRiloRedoDraft.h"
#include "ZavRiloRedoFillet.h"
#include "ZavRiloRedoPattern.h"
#include "ZavRiloRedoSpecificRibbons.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavRiloUpdateKeepTopBehavior.h"
#include "ZavRiloUpdateOffset.h"
#include "ZavfynContext.h"
#include "ZavfynFaceUtil.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

ZavRiloRedoFeature::ZavRiloRedoFeature(const ZavTopData& data, ZavPersistentBody* body, ZavRiloInfra& infra,
                                       const ZavListPtrZavPersistentBody& initialBodies, int numOperatorId,
                                       ZavfynAgentInputDataCarrier* carrier)
    : ZavRiloRemoveRedoOperator(data, body, infra), _InitialBodies(initialBodies), _Carrier(carrier) {
  // The follower lookups below go by this number, so it has to be set before the operator runs.
  SetNumOperatorId(numOperatorId);
}

const ZavString* ZavRiloRedoFeature::GetOperatorId() const {
  return &OperatorIdentifiers::RiloRedoFeature;
}

static constexpr char FeatureLost[] = "TopOpInWarningRedoFeatureLost_WNG_8807";

static ZavListPtrZavPersistentCell AllLost(const RibbonPasses& passes) {
  // An edge lost in several passes is listed once, so the sizes compared between orders count
  // distinct edges.
  ZavListPtrZavPersistentCell lost;
  for (const auto& pass : passes) lost.AppendIfAbsent(pass.lost);
  return lost;
}

// Others follow the edit in place.
static bool CameOff(const ZavRiloContextualFeatureFollower* feature) {
  // A feature that came off has a recorded body without it; one that follows in place has none.
  return feature->GetInitialPersistentBodyWithoutContextualFeature();
}

// What stands for the ribbons of passes, while others are tried.
class RebuiltFaces {
 public:
  // Takes copies of the face lists, because RunPasses clears and refills them on the followers.
  // The followers themselves are only pointed to and must outlive this object.
  explicit RebuiltFaces(const RibbonPasses& passes) {
    for (const RibbonPass& pass : passes)
      for (ZavRiloContextualFeatureFollower* each : pass.followers)
        _Faces.emplace_back(each->GetAsBoneFollower(), each->GetAsBoneFollower()->GetFilletedPFaces());
  }
  void PutBack() const {
    for (const auto& [follower, faces] : _Faces) follower->SetFilletedPFaces(faces);
  }

 private:
  std::vector<std::pair<ZavRiloBoneFollower*, ZavListPtrZavPersistentFace>> _Faces;
};

// Who takes away the wall of a hole means the bevel around its mouth, too. The rounds between its walls need not be
// picked for that.
static bool HasGoneWithItsSide(ZavRiloContextualFeatureFollower& follower, ZavPersistentBody* edited) {
  ZavPersistentCellInfra& infra = *follower.GetPersistentInfra();
  ZavPersistentBody* before = follower.GetInitialPersistentBodyWithContextualFeature();
  const ZavLiveBody* live = before->GetBody()->GetLiveBody();
  // Without live data no face counts as a ribbon, so all faces of a side are then treated as
  // walls.
  const auto isRibbon = [&](const ZavFace* face) {
    return live && ZavRiloBoneUtilities::IsRibbon(live->GetDeclarativeManifold(face));
  };
  ZavListPtrZavPersistentFace selected;
  follower.GetSelectedPersistentFaces(selected);
  ZavListPtrZavCellManifold sides[2];
  ZavRiloBoneUtilities::GetSupports(follower.GetAsBoneFollower()->GetBoneManifold(), sides[0], sides[1]);
  return std::any_of(std::begin(sides), std::end(sides), [&](const ZavListPtrZavCellManifold& side) {
    ZavListPtrZavFace faces, walls, now;
    ZavListPtrZavPersistentFace identities, mustBePicked;
    for (const ZavCellManifold* manifold : side) manifold->GetFaces(faces);
    for (ZavFace* face : faces)
      if (!isRibbon(face)) walls.Append(face);
    infra.GetListOfPersistentFacesInContainer(faces, before, identities);
    // Only the walls have to be picked. A side made up of ribbons alone has no walls, and then all
    // its faces must be.
    infra.GetListOfPersistentFacesInContainer(walls.IsEmpty() ? faces : walls, before, mustBePicked);
    infra.GetListOfPersistentFacesRepresentation(identities, edited, now);
    // The side must have existed before, have nothing left on the edited body, and have been
    // picked by the user. A side that vanished as a mere consequence of the edit does not qualify,
    // so its ribbon is still reported as lost.
    return !identities.IsEmpty() && now.IsEmpty() && mustBePicked.Difference(selected).IsEmpty();
  });
}

// Whether another ribbon runs between its two sides now: both lay on one edge that a groove had cut in two.
static bool IsCoveredByOther(ZavRiloContextualFeatureFollower& follower, ZavPersistentBody* result,
                             const ZavListPtrZavFace& rebuilt) {
  ZavListPtrZavCellManifold sides[2];
  ZavRiloBoneUtilities::GetSupports(follower.GetAsBoneFollower()->GetBoneManifold(), sides[0], sides[1]);
  // Starts with all rebuilt faces and keeps, side by side, those that touch what became of that
  // side. What remains after both sides runs between them.
  ZavListPtrZavFace covered = rebuilt;
  for (const ZavListPtrZavCellManifold& side : sides) {
    ZavListPtrZavFace faces, now, around;
    for (const ZavCellManifold* manifold : side) manifold->GetFaces(faces);
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(
        faces, follower.GetInitialPersistentBodyWithContextualFeature(), result, now);
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(now), result->GetBody(), around);
    covered = covered.Intersection(around);
  }
  return !covered.IsEmpty();
}

// Whether it has become one with a round like it, beyond a wall between them of which nothing is left.
static bool HasJoinedItsLike(ZavRiloContextualFeatureFollower& follower, ZavPersistentBody* result) {
  ZavPersistentBody* before = follower.GetInitialPersistentBodyWithContextualFeature();
  ZavListPtrZavCellManifold sides[2];
  ZavRiloBoneUtilities::GetSupports(follower.GetAsBoneFollower()->GetBoneManifold(), sides[0], sides[1]);
  const auto imagesOf = [&](const ZavListPtrZavFace& faces) {
    ZavListPtrZavFace images;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, before, result, images);
    return images;
  };
  return std::ranges::any_of(std::array{0, 1}, [&](int side) {
    // Each side in turn plays the vanished wall while the other must still have the ribbon running
    // along it. A side with no faces, or with images in the result, cannot be that wall.
    const ZavListPtrZavFace wall = ZavfynFaceUtil::FacesOf(sides[side]);
    if (wall.IsEmpty() || !imagesOf(wall).IsEmpty()) return false;
    ZavListPtrZavFace beyond, around;
    // Takes the faces that ran smoothly into the wall before and checks whether one of them now
    // runs smoothly into the remaining side. For a round between walls A and B, with B gone, that
    // is the round at the far end of B now touching A.
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(wall, before->GetBody(), beyond);
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(imagesOf(ZavfynFaceUtil::FacesOf(sides[1 - side])), result->GetBody(),
                                                  around);
    return !imagesOf(beyond).Intersection(around).IsEmpty();
  });
}

// --- Run --------------------------------------------------------------------------------------------------------

int ZavRiloRedoFeature::RunPersistentOperator() {
  ZavPersistentBody* const input = GetInputPersistentBody();
  if (!input) return 1;

  ZavRiloInfra& infra = GetLiveInfra();
  // Taken before the stages run, because finding the order may itself build the ribbons on trial.
  RibbonPasses passes = GetPassesInOrder();
  ZavPersistentBody* edited = input;
  // Only a body that knows its features can get new ones.
  Followers waiting;
  infra.GetAllFollowerList(GetNumOperatorId(), waiting);
  // CreateManifolds can replace edited, so from here on it may differ from input. Features that
  // follow in place do not call for this step.
  if (std::any_of(waiting.begin(), waiting.end(), CameOff) && !infra.IsPersistentBodyAlreadyLive(input) &&
      (infra.CreateManifolds(edited, nullptr, GetPersistentContext()) != S_OK || !edited))
    return ZavHoxnull(), 1;
  const EarlierWarning earlier(infra);
  edited = RunFeatureStages(edited);
  if (!edited) return 1;
  // Remembered now, since the ribbon passes can set and clear the same warning key afterwards.
  const bool hasLostOthers = infra.GetLastWarning() && infra.GetLastWarning()->GetKey() == FeatureLost;
  ZavPersistentBody* result = RunPasses(passes, edited);
  ZavPersistentBody* better = nullptr;
  // Whether anything was lost is asked first: GetLostAnyway may have to run trial builds, which a
  // run without losses should not pay for.
  if (!AllLost(passes).IsEmpty() && !GetLostAnyway().IsEmpty()) better = RunPassesInRightOrder(passes, edited);
  // Another order is of use only if the losses come from the edit. Edges that would be lost even
  // without it end in the error below instead.
  if (!better && !AreLostAnyway(passes)) better = RunPassesInOtherOrder(passes, edited);
  if (better) result = better;
  if (AreLostAnyway(passes)) {
    infra.SetLastError("TopOpInRemoveFeatureErrorLiveOpe_ERR_8418", infra.GetLastWarningCells());
    return 1;
  }
  // If a feature stage has warned and no ribbon is lost, its warning must survive; WarnOfLost
  // would clear it.
  if (!hasLostOthers || !AllLost(passes).IsEmpty()) WarnOfLost(AllLost(passes), result);
  const auto rebuiltFor = [&](ZavRiloContextualFeatureFollower* follower) {
    ZavListPtrZavFace faces;
    infra.GetListOfPersistentFacesRepresentation(follower->GetAsBoneFollower()->GetFilletedPFaces(), result, faces);
    return faces;
  };
  // All passes are gathered before any ribbon is judged, because IsCoveredByOther has to see the
  // ribbons of later passes as well.
  ZavListPtrZavFace gone, rebuilt;  // with their edges
  for (const RibbonPass& pass : passes)
    for (ZavRiloContextualFeatureFollower* follower : pass.followers) rebuilt.Append(rebuiltFor(follower));
  for (const RibbonPass& pass : passes)
    for (ZavRiloContextualFeatureFollower* follower : pass.followers) {
      const bool hasReturned = !rebuiltFor(follower).IsEmpty();
      if (follower->IsMarked()) follower->SetRedoStatus(hasReturned);
      // A ribbon without faces is not reported if its side was deliberately removed, if another
      // ribbon covers its place, or if it merged with a similar round. The remaining ones hand
      // over the faces they had.
      if (!hasReturned && !HasGoneWithItsSide(*follower, edited) && !IsCoveredByOther(*follower, result, rebuilt) &&
          !HasJoinedItsLike(*follower, result))
        follower->GetAsBoneFollower()->GetBoneManifold()->GetFaces(gone);
    }
  // This is the last resort: a warning already set says more about the cause and is not
  // overwritten.
  if (!gone.IsEmpty() && !GetInterruptionRequested() && !infra.GetLastWarning())
    infra.SetLastWarning(FeatureLost, ZavListPtrZavCell(gone));
  earlier.Join(infra);

  SetPersistentResultBody(result);
  // Nothing changed, so there is no journal to fill and no new body to check.
  if (result == input) return 0;
  if (ZavHoxJournalList* journal = GetTopData().GetJournal()) infra.FillHoxJournal(result, journal, {input});
  return PassesCheck(result) ? 0 : 1;
}

// In place of the warnings of single stages, which may be outdated.
void ZavRiloRedoFeature::WarnOfLost(const ZavListPtrZavPersistentCell& lost, ZavPersistentBody* result) const {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavListPtrZavCell edges;
  infra.GetListOfPersistentCellsRepresentation(lost, result, edges);
  // The edges are shown as they appear in the result. With nothing lost, only a leftover warning
  // of this same key is cleared; others stay.
  if (!lost.IsEmpty())
    infra.SetLastWarning(FeatureLost, edges);
  else if (infra.GetLastWarning() && infra.GetLastWarning()->GetKey() == FeatureLost)
    infra.SetLastWarning(std::unique_ptr<ZavError>());
}

static void LoseAll(RibbonPass& pass) {
  // Marks all edges of the pass as lost, for a pass that threw or was never reached.
  for (ZavRiloContextualFeatureFollower* follower : pass.followers)
    for (ZavPersistentEdge* edge : follower->GetAsBoneFollower()->GetEdgesToFillet()) pass.lost.AppendIfAbsent(edge);
}

ZavPersistentBody* ZavRiloRedoFeature::RunPasses(RibbonPasses& passes, ZavPersistentBody* body, bool asTheyWere) {
  for (RibbonPass& pass : passes) {
    // Faces from an earlier trial must go first, or a ribbon that fails now would still look
    // rebuilt.
    for (ZavRiloContextualFeatureFollower* follower : pass.followers)
      follower->GetAsBoneFollower()->SetFilletedPFaces({});
    ZavPersistentBody* result = RunStage(pass, body, asTheyWere);
    if (GetInterruptionRequested()) break;
    // Not the order in which they were built, or they cannot return at all.
    if (!pass.lost.IsEmpty() && (asTheyWere || (_LostAnyway && AreLostAnyway({pass})))) {
      // The passes lie in one vector, so comparing addresses picks out the later ones. If the
      // second of three passes fails, the third is marked as lost without being run, and
      // comparisons between orders stay fair.
      for (RibbonPass& other : passes)
        if (&other > &pass) LoseAll(other);
      break;
    }
    // A pass that yields no body leaves the next one to work on the body so far.
    if (result) body = result;
  }
  return body;
}

// Those of one kind in one go: over edges that are sharp now, they can only return with each other.
static RibbonPasses Joined(const RibbonPasses& passes) {
  RibbonPasses joined;
  // Only neighbours in the order are joined: fillet, fillet, chamfer, fillet gives three passes,
  // the first with the followers of both fillets. Joining across the chamfer would change what it
  // is built on.
  for (const RibbonPass& pass : passes)
    if (!joined.empty() && joined.back().structure == pass.structure)
      joined.back().followers.Append(pass.followers);
    else
      joined.push_back({pass.withRibbons, pass.structure, pass.followers, {}});
  return joined;
}

// What did not find its place may find it before the others, or together with them. Null, and nothing changed, when
// that loses as much.
ZavPersistentBody* ZavRiloRedoFeature::RunPassesInOtherOrder(RibbonPasses& passes, ZavPersistentBody* body) {
  const int lost = AllLost(passes).Size();
  if (lost == 0 || passes.size() < 2 || GetInterruptionRequested()) return nullptr;
  const RebuiltFaces rebuilt(passes);
  RibbonPasses lostFirst = passes;
  // Stable, so that apart from the move the order is kept: of passes A, B, C with losses only in
  // B, the trial runs B, A, C.
  std::stable_partition(lostFirst.begin(), lostFirst.end(),
                        [](const RibbonPass& pass) { return !pass.lost.IsEmpty(); });
  // Each candidate is a copy, because RunPasses writes its losses into it. The caller's passes
  // change only when a candidate wins.
  for (RibbonPasses order : {lostFirst, Joined(passes)}) {
    ZavPersistentBody* result = RunPasses(order, body);
    if (AllLost(order).Size() < lost) {
      passes = order;
      return result;
    }
    // The next candidate, or the caller if none wins, must find the faces of the original result
    // on the followers.
    rebuilt.PutBack();
  }
  return nullptr;
}

// Where the order that the removal told would lose ribbons even without the edit, another one was the right one.
ZavPersistentBody* ZavRiloRedoFeature::RunPassesInRightOrder(RibbonPasses& passes, ZavPersistentBody* body) {
  // Set when the search for an order has already ended with losses, so searching again would be
  // wasted time.
  if (_HasNoRightOrder) return nullptr;
  const RebuiltFaces rebuilt(passes);
  RibbonPasses reordered = GetPasses();
  if (GetOrder().FindOther(reordered)) {
    // An empty list that is present makes GetLostAnyway answer at once, so RunPasses does not stop
    // at edges that only the former order would lose. It stays empty if this order wins and is
    // restored otherwise.
    const auto lostAnyway = std::exchange(_LostAnyway, ZavListPtrZavPersistentCell());  // in this order, nothing
    RemoveErased(reordered);
    ZavPersistentBody* result = RunPasses(reordered, body);
    if (AllLost(reordered).Size() < AllLost(passes).Size()) {
      passes = reordered;
      return result;
    }
    _LostAnyway = lostAnyway;
  }
  rebuilt.PutBack();
  return nullptr;
}

// Walls get their thickness back. Then the features that ribbons run over return before these, each family on the body
// that the one before it left. Null when one is lost that must return.
ZavPersistentBody* ZavRiloRedoFeature::RunFeatureStages(ZavPersistentBody* body) {
  ZavRiloFollowerStructures& structures = GetLiveInfra().GetFollowerStructures();
  // The flag tells whether a stage must succeed. After a required stage fails, body is null and
  // the remaining stages hand it through untouched.
  body = RunFeatureStage<ZavRiloUpdateOffset>(structures.offset, body, false);
  body = RunFeatureStage<ZavRiloRedoPattern>(structures.pattern, body, true);
  body = RunFeatureStage<ZavRiloRedoAdvancedStamp>(structures.advancedStamp, body, true);
  body = RunFeatureStage<ZavRiloRedoDraft>(structures.draft, body, false);
  body = RunFeatureStage<ZavRiloUpdateKeepTopBehavior>(structures.keepTop, body, true);
  _OutputIsOk = body != nullptr;
  return body;
}

template <class Stage>
ZavPersistentBody* ZavRiloRedoFeature::RunFeatureStage(ZavBoneFollowerPersistentFaceStructure& structure,
                                                       ZavPersistentBody* body, bool mustReturn) {
  Followers waiting;
  structure.GetListOfContextualFollower(GetNumOperatorId(), waiting);
  const bool staysOn = &structure == &GetLiveInfra().GetFollowerStructures().offset;
  // Offsets are run even when none of them came off, since they may follow the edit in place. The
  // other families are skipped unless at least one feature came off.
  if (!body || waiting.IsEmpty() || (!staysOn && std::none_of(waiting.begin(), waiting.end(), CameOff))) return body;
  Stage stage(ZavTopData(GetSoftwareConfiguration()), body, &structure, GetLiveInfra(), GetNumOperatorId(), _Carrier);
  stage.SetPersistentFacesToKeep(facesToKeep);
  stage.SetSelectedPersistentFaces(selectedFaces);
  stage.SetRunOptions(GetRunOptions());
  // The stage has a context of its own. Sharing the callback lets the user interrupt it, and the
  // transfer after the run tells this operator about it, even after an error.
  stage.GetPersistentContext()->SetInterruptCallback(GetPersistentContext()->GetInterruptCallback());
  ZavPersistentBody* result = nullptr;
  try {
    if (stage.RunOperator() == 0) result = stage.GetResultPersistentBody();
  } catch (const ZavError& error) {
    GetLiveInfra().SetLastError(error.Clone());
  }
  stage.TransfertInterruptionToOtherContext(GetPersistentContext());
  // A family that need not return falls back to the body it was given; for one that must, null
  // reports the failure.
  return result || mustReturn ? result : body;
}

// What came off last was built first.
RibbonPasses ZavRiloRedoFeature::GetPasses() const {
  RibbonPasses passes;
  ZavRiloInfra& infra = GetLiveInfra();
  Followers erased;
  infra.GetErasedRibbons(GetNumOperatorId(), erased);
  // Erased ribbons are added to those that wait, because the order can depend on them.
  // GetPassesInOrder removes them again once it is settled.
  for (auto* structure : {infra.GetFilletStructure(), infra.GetChamferStructure()}) {
    Followers followers;
    structure->GetListOfContextualFollower(GetNumOperatorId(), followers);
    for (ZavRiloContextualFeatureFollower* each : erased)
      if (infra.GetRibbonStructure(*each) == structure) followers.Append(each);
    for (ZavRiloContextualFeatureFollower* follower : followers) {
      ZavPersistentBody* body = follower->GetInitialPersistentBodyWithContextualFeature();
      if (!body || !follower->GetAsBoneFollower()) ZAV_THROW(InvalidInternalData);
      // One pass per body and kind: two fillets that came off body P share a pass, while a chamfer
      // that came off P gets its own. Both branches below yield the element inside passes, so the
      // follower is added to the stored pass and not to a copy.
      const auto found = std::find_if(passes.begin(), passes.end(), [&](const RibbonPass& pass) {
        return pass.withRibbons == body && pass.structure == structure;
      });
      (found == passes.end() ? passes.emplace_back(RibbonPass{body, structure, {}, {}}) : *found)
          .followers.Append(follower);
    }
  }
  // Tags stand for the order in which the bodies came about: with tags 40 and 55, the pass of 55
  // runs first. For equal tags the fillets stay ahead of the chamfers, since they were collected
  // first and the sort is stable.
  std::stable_sort(passes.begin(), passes.end(), [](const RibbonPass& a, const RibbonPass& b) {
    return a.withRibbons->GetTag() > b.withRibbons->GetTag();
  });
  // Chamfers come off first whatever they met. One that stopped where its edge runs on smoothly now was there before
  // whatever made the edge so.
  std::stable_partition(passes.begin(), passes.end(), [&](const RibbonPass& pass) {
    return pass.structure == infra.GetChamferStructure() &&
           std::any_of(pass.followers.begin(), pass.followers.end(),
                       [](auto* follower) { return follower->GetAsBoneFollower()->IsPropagationManual(); });
  });
  return passes;
}

RibbonOrder ZavRiloRedoFeature::GetOrder() {
  // Trial builds run as they were, so they stop at the first pass with a loss.
  const auto build = [this](RibbonPasses& order, ZavPersistentBody* body) { return RunPasses(order, body, true); };
  return {GetLiveInfra(), build, [this] { return GetInterruptionRequested(); }};
}

// Edges whose ribbons could not return without the edit either, in the order that is known.
const ZavListPtrZavPersistentCell& ZavRiloRedoFeature::GetLostAnyway() {
  // Found once and then kept, since it can mean rebuilding all passes.
  if (_LostAnyway) return *_LostAnyway;
  const RibbonPasses passes = GetPasses();
  const RebuiltFaces rebuilt(passes);
  const ZavListPtrZavPersistentCell lost =
      GetInterruptionRequested() ? ZavListPtrZavPersistentCell() : GetOrder().FindLost(passes);
  // This can be called from the middle of a running pass, whose followers must not be left with
  // the faces of the trial.
  rebuilt.PutBack();
  return _LostAnyway.emplace(lost);
}

bool ZavRiloRedoFeature::AreLostAnyway(const RibbonPasses& passes) {
  const ZavListPtrZavPersistentCell lost = AllLost(passes);
  // A single shared edge is enough. GetLostAnyway is only asked when something was lost.
  return !lost.IsEmpty() && !lost.Intersection(GetLostAnyway()).IsEmpty();
}

// What was erased has a say in the order, but does not return.
RibbonPasses ZavRiloRedoFeature::GetPassesInOrder() {
  RibbonPasses passes = GetPasses();
  if (GetOrder().Find(passes)) {
    // The losses have to be read before RemoveErased, which empties them. If even the order found
    // loses something, RunPassesInRightOrder need not look for another.
    _LostAnyway = AllLost(passes);
    _HasNoRightOrder = !_LostAnyway->IsEmpty();
  }
  RemoveErased(passes);
  return passes;
}

void ZavRiloRedoFeature::RemoveErased(RibbonPasses& passes) const {
  Followers erased;
  GetLiveInfra().GetErasedRibbons(GetNumOperatorId(), erased);
  // Passes left without followers are dropped, as they would have nothing to build.
  for (RibbonPass& pass : passes) pass.followers.Remove(erased), pass.lost.RemoveAll();
  std::erase_if(passes, [](const RibbonPass& pass) { return pass.followers.IsEmpty(); });
}

std::unique_ptr<ZavRiloRedoSpecificRibbons> ZavRiloRedoFeature::CreateStage(const RibbonPass& pass,
                                                                            ZavPersistentBody* body) const {
  ZavRiloInfra& infra = GetLiveInfra();
  // The stage gets no journal; RunPersistentOperator fills one for the whole run at the end.
  const ZavTopData data(GetSoftwareConfiguration());
  std::unique_ptr<ZavRiloRedoSpecificRibbons> stage;
  if (pass.structure == infra.GetFilletStructure())
    stage = std::make_unique<ZavRiloRedoFillet>(data, body, pass.structure, infra, GetNumOperatorId(), _Carrier);
  else
    stage = std::make_unique<ZavRiloRedoChamfer>(data, body, pass.structure, infra, GetNumOperatorId(), _Carrier);
  stage->SetContextualFollowers(pass.followers);
  stage->SetPersistentFacesToKeep(facesToKeep);
  stage->SetSelectedPersistentFaces(selectedFaces);
  stage->SetRunOptions(GetRunOptions());
  stage->GetPersistentContext()->SetInterruptCallback(GetPersistentContext()->GetInterruptCallback());
  return stage;
}

// Null when all ribbons of the pass are lost.
ZavPersistentBody* ZavRiloRedoFeature::RunStage(RibbonPass& pass, ZavPersistentBody* body, bool asTheyWere) {
  const auto stage = CreateStage(pass, body);
  stage->SetAsTheyWere(asTheyWere);
  // Trial builds get no callback: it may ask GetLostAnyway, which could itself be waiting for such
  // a build.
  if (!asTheyWere)
    stage->SetEndsAll([this](const ZavRiloBoneFollower& refused, bool byItself) {
      if (!byItself && !_LostAnyway) return false;  // it takes long to find out
      return !ZavListPtrZavPersistentCell(refused.GetEdgesToFillet()).Intersection(GetLostAnyway()).IsEmpty();
    });
  ZavPersistentBody* result = nullptr;
  // Losses of an earlier run of the same pass must not count towards this one.
  pass.lost.RemoveAll(), pass.refused.RemoveAll();
  try {
    if (stage->RunOperator() == 0) result = stage->GetResultPersistentBody();
    // The stage reports plain cells, valid only on its own input. Stored as persistent cells, they
    // can still be found on later bodies and compared between passes.
    GetLiveInfra().GetListOfPersistentCellsInContainer(stage->GetLostCells(), body, pass.lost);
    GetLiveInfra().GetListOfPersistentCellsInContainer(stage->GetRefusedCells(), body, pass.refused);
  } catch (const ZavError& error) {
    GetLiveInfra().SetLastError(error.Clone());
    // After an error it is unknown how far the stage got, so the whole pass counts as lost.
    LoseAll(pass);
  }
  stage->TransfertInterruptionToOtherContext(GetPersistentContext());
  return result;
}

bool ZavRiloRedoFeature::PassesCheck(const ZavPersistentBody* result) const {
  ZavRiloInfra& infra = GetLiveInfra();
  const ZavLiveBody* live = result->GetBody()->GetLiveBody();
  // A body without live data has nothing to check, and a check result below 1 counts as passed.
  if (!live || infra.CheckLiveBodyIfRequested(live) < 1) return true;
  // Depending on the version in force, a failed check either fails the operator or only leaves a
  // warning with the result.
  if (!GetWeekVersioning("LiveCheckerNoImpact")) return false;
  infra.SetLastWarning("TopOpInWarningNonManifoldResultLiveOpe_WNG_8433");
  return true;
}

// --- For the next run, and for readers --------------------------------------------------------------------------

void ZavRiloRedoFeature::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  const ZavRiloFollowerStructures& structures = GetLiveInfra().GetFollowerStructures();
  const auto append = [&](ZavPersistentBody* body) {
    // Features that follow in place have no body without them, so null is normal here. Bodies
    // shared by several features are listed once.
    if (body) bodies.AppendIfAbsent(body);
  };
  for (const auto* structure : {&structures.fillet, &structures.pattern, &structures.chamfer, &structures.offset,
                                &structures.advancedStamp, &structures.draft}) {
    Followers followers;
    structure->GetListOfContextualFollower(GetNumOperatorId(), followers);
    for (const ZavRiloContextualFeatureFollower* follower : followers) {
      append(follower->GetInitialPersistentBodyWithContextualFeature());
      append(follower->GetInitialPersistentBodyWithoutContextualFeature());
    }
  }
  ZavRiloRemoveRedoOperator::GetPersistentBodiesNecessaryForNextRun(bodies);
}

static void DumpTitle(ZavHoxOutput& output, int width, const std::string& title) {
  const std::string rule = "# " + std::string(width, '-') + "\n";
  // The padding makes the title line as long as the rules. For width 29 and the 14 letters of
  // Selected Faces it is 11 blanks: 6 + 14 + 11 = 31, the same as 2 + 29. A title may have at most
  // width minus 4 characters, since the count is unsigned.
  output << rule << "#     " << title << std::string(width - 4 - title.size(), ' ') << "\n" << rule;
}

void ZavRiloRedoFeature::Dump(ZavHoxOutput& output) {
  ZavRiloRemoveRedoOperator::Dump(output);
  const ZavRiloInfra& infra = GetLiveInfra();
  const auto dump = [&](const ZavListPtrZavPersistentFace& persistentFaces, const char* title) {
    ZavListPtrZavFace faces;
    // Faces are printed by their tags on the input body; a selected face with no representation
    // there does not show up.
    infra.GetListOfPersistentFacesRepresentation(persistentFaces, GetInputPersistentBody(), faces);
    DumpTitle(output, 29, title);
    for (const ZavFace* face : faces) output << face->GetTag() << "\n";
  };
  dump(selectedFaces, "Selected Faces");
  dump(facesToKeep, "FacesToKeep");
  if (GetRunOptions()) GetRunOptions()->Dump(output);
  DumpTitle(output, 64, "Journal between Initial Body and RedoInputBody");
  // A separate journal, filled for the dump alone, so the operator's own one stays as it is.
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  infra.FillHoxJournal(GetInputPersistentBody(), &journal, _InitialBodies);
  journal.Dump(output);
  output << "NumOperatorIDForFollower : " << GetNumOperatorId() << "\n\n";
}
