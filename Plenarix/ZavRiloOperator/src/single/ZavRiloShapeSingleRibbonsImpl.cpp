/*
 * Builds fillet and chamfer ribbons on edges of a body, starting from what is left of it after the
 * remove step. Ribbons gathered by Append are turned into jobs, which hold the edges found again
 * in that body, the supports and a bone that describes the feature. One operator builds the jobs
 * together; the new faces are then declared as features, and _Matches ties these to the ribbons
 * that were asked for. The current way decides whether ribbons that came off are built in the same
 * run, and a failed run may name neighbours to take off next time.
 */
#include "ZavRiloShapeSingleRibbonsImpl.h"

#include <algorithm>

#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxVersionLevel.h"
#include "ZavHoxnull.h"
#include "ZavPersistentUtilities.h"
#include "ZavRibbonsReorderTracker.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopOpInError.h"
#include "ZavTopOperator.h"
#include "ZavfynJournalUtil.h"
#include "ZavfynLiveContext.h"

using Impl = ZavRiloShapeSingleRibbonsImpl;

Impl::ZavRiloShapeSingleRibbonsImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                    ZavSoftwareConfiguration* configuration, const ZavListPtrZavEdge& edges)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration) {
  SetInputEdgesToModify(edges);
}

Impl::ZavRiloShapeSingleRibbonsImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                    ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                                    const ZavListPtrZavEdge& edges)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra) {
  SetInputEdgesToModify(edges);
}

bool Impl::Append(ZavDynFilletRibbon* ribbon, const ZavListPtrZavEdge& edges, ZavRiloShapeExtTopOperator* owner) {
  // The context is created with the first ribbon and shared by later ones. A ribbon it turns down
  // leaves the edges to modify as they were.
  if (!_RibbonContext) _RibbonContext = std::make_unique<ZavfynRibbonContext>(*GetInputBodyWithCheck(), this);
  if (!_RibbonContext->AppendRibbon(ribbon, owner ? owner : this)) return false;
  // Difference leaves out edges that an earlier ribbon has already brought in.
  AddInputEdgesToModify(edges.Difference(GetInputEdgesToModify()));
  return true;
}

// Returns true when the value is refused, with the last error set. Both ends of the range belong
// to it, widened by a relative tolerance and the resolution.
bool Impl::RefuseOutside(const ZavDeclarativeContext::Range& range, double value, double resolution) {
  if (GetHoxLevel(GetSoftwareConfiguration(), "ForbidRibbonIfInvalid") < ZavHoxVersionLevel_RiloShapeLevelM)
    return false;  // older models may hold such ribbons
  const auto isBelow = [&](double a, double b) {
    // With a relative tolerance of 0.001 and a resolution of 0.001, the margin at a low end of 10
    // is 0.011: 9.98 is below by 0.02 and refused, while 9.995 is short by 0.005 and passes.
    return b - a > std::max(std::abs(a), std::abs(b)) * ZavGetDefaultTolerance().GetRelative() + resolution;
  };
  if (!isBelow(value, range.low) && !isBelow(range.high, value)) return false;
  GetPersistentCellInfra()->SetLastError("TopOpInExceedIndustryContext_ERR_8416");
  return true;
}

// --- Patterns ---------------------------------------------------------------------------------------------------

void Impl::TreatmentBeforeRemoveFeature() {
  // A redo must not start another removal of features, so it is switched off before the remove
  // step looks at it.
  if (_RedoFeatureMode) return SetAllowRemoveRedoFeature(false);
}

// Ribbons repeat themselves, so that no pattern has to come off for them.
void Impl::ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator&, ZavListPtrZavCell&, std::vector<short>&) {}

static ZavListPtrZavFace GetSupports(const ZavDynFilletRibbon& ribbon) {
  // Only chamfers have supports here; the empty list for other types keeps CreateJob from swapping
  // their sides.
  if (ribbon.GetType() != ZavDynFilletRibbon::Chamfer) return {};
  return static_cast<const ZavDynChamferRibbon&>(ribbon).GetSupport();
}

// Carries the ribbons of one touched pattern instance over to the reference body. Edges and
// supports that belong to other instances are left out, and the rest are translated through the
// pattern and the journal before Repeat builds on them.
void Impl::ComputeTheNewReference(ZavPersistentBody* reference, ZavHoxJournalList* oldToNewReference,
                                  ZavCellManifoldPatternNavigator& pattern, int touchedInstance, bool,
                                  std::unique_ptr<ZavRiloShapeOperator>& op, const ZavTopData& data, int,
                                  const ZavListPtrZavCellManifold&, short) {
  if (!reference) ZAV_THROW(InvalidInternalData);
  for (const ZavDynFilletRibbon* ribbon : GetRibbons()) {
    ZavListPtrZavEdge edges;
    ZavListPtrZavFace supports;
    for (const ZavEdge* edge : ribbon->GetInputEdges())
      if (pattern.GetInstanceOf(edge) == touchedInstance)
        if (ZavEdge* same = ZavRiloPatternUtilities::GetReferenceEdgeFromEdge(pattern, edge, oldToNewReference))
          edges.AppendIfAbsent(same);
    // A ribbon without an edge in the touched instance has nothing to repeat on the reference.
    if (edges.IsEmpty()) continue;
    if (ribbon->GetType() == ZavDynFilletRibbon::Chamfer)
      for (const ZavFace* face : static_cast<const ZavDynChamferRibbon*>(ribbon)->GetSupport())
        if (pattern.GetInstanceOf(face) == touchedInstance)
          ZavRiloPatternUtilities::GetReferenceFaces(pattern, face, oldToNewReference, supports);
    Repeat(*ribbon, edges, supports, {*reference, data, op});
  }
}

std::vector<EditWay> Impl::GetWays() const {
  std::vector<EditWay> ways = ZavRiloShapeSingleModifyFaceImpl::GetWays();
  // The two further ways are offered only outside redo, on a live body, and while the base class
  // knows a single way. They come after that one in the list.
  if (!_RedoFeatureMode && ways.size() == 1 && GetInputBody()->GetLiveBody())
    ways.insert(ways.end(), {&EditWays::BuildTogether, &EditWays::StayInPlace});
  return ways;
}

// --- The run ----------------------------------------------------------------------------------------------------

// The faces on both sides of a chain of edges, as they are known in the body.
static std::pair<ZavListPtrZavCellManifold, ZavListPtrZavCellManifold> GetSides(const ZavLiveBody& live,
                                                                                const ZavListPtrZavEdge& edges) {
  ZavListPtrZavCellManifold first, second;
  for (const ZavEdge* edge : edges) {
    ZavListPtrZavFace faces;
    live.GetBody()->GetBnddFaces(edge, faces);
    // An edge without exactly two faces has no pair of sides to sort.
    if (faces.Size() != 2) continue;
    ZavCellManifold *one = live.GetCellManifold(faces[1]), *other = live.GetCellManifold(faces[2]);
    // Keeps each face on the side where it was met before. If the first edge gives A and B, and
    // the second lists B and C, B is already in second, so the pair is swapped: first becomes A, C
    // and second stays B.
    if (first.Contains(other) || second.Contains(one)) std::swap(one, other);
    first.AppendIfAbsent(one);
    second.AppendIfAbsent(other);
  }
  return {first, second};
}

// Prepares one ribbon for the given body. The job comes back without a bone when no edge is left
// or the body is not live, so callers have to check the edges before they use it.
Impl::Job Impl::CreateJob(ZavDynFilletRibbon* given, const std::shared_ptr<ZavDynFilletRibbon>& ribbon,
                          ZavPersistentBody& body) {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  const ZavLiveBody* live = body.GetBody()->GetLiveBody();
  Job job{given, ribbon, {}, GetSupports(*ribbon), nullptr};
  ZavListPtrZavPersistentEdge identities;
  // The edges belong to the input body, while the work is done on the one left after removal. They
  // are named by their persistent identities in the first and looked up again in the second, where
  // some may be gone.
  infra.GetListOfPersistentEdgesInContainer(ribbon->GetInputEdges(), GetInputPersistentBody(), identities);
  infra.GetListOfPersistentEdgesRepresentation(identities, &body, job.edges);
  if (job.edges.IsEmpty() || !live) return job;
  Sides sides = GetSides(*live, job.edges);
  ZavListPtrZavFace supports;
  ZavListPtrZavCellManifold measured;
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(job.supports, GetInputPersistentBody(), &body, supports);
  live->GetCellManifolds(ZavListPtrZavCell(supports), measured);
  // The first length of a chamfer lies on its supports.
  if (sides.first.Intersection(measured).IsEmpty() && !sides.second.Intersection(measured).IsEmpty())
    std::swap(sides.first, sides.second);
  job.bone = CreateBone(*ribbon, sides);
  return job;
}

Impl::Jobs Impl::CreateJobs(ZavPersistentBody& body) {
  Jobs jobs;
  for (ZavDynFilletRibbon* given : GetRibbons())
    for (const auto& piece : GetPieces(given))
      if (Job job = CreateJob(given, piece, body); !job.edges.IsEmpty()) jobs.push_back(std::move(job));
  return jobs;
}

// What came off, as if it was new. Empty where one of them cannot be built together with others.
Impl::Jobs Impl::TakeReturningJobs(ZavPersistentBody& body) {
  ZavListPtrZavRiloContextualFeatureFollower waiting;
  GetLiveInfra().GetAllFollowerList(GetNumOperatorId(), waiting);
  const ZavLiveBody* live = body.GetBody()->GetLiveBody();
  Jobs jobs;
  for (ZavRiloContextualFeatureFollower* each : waiting) {
    const ZavRiloBoneFollower* follower = each->GetAsBoneFollower();
    // One follower that is no bone, or one ribbon that cannot be recreated, gives up the whole
    // list. The followers stay registered then, since they are cleaned only after the loop has
    // gone through.
    if (!live || !follower) return {};
    ZavListPtrZavEdge edges;
    GetLiveInfra().GetListOfPersistentEdgesRepresentation(follower->GetEdgesToFillet(), &body, edges);
    const std::shared_ptr<ZavDynFilletRibbon> ribbon =
        edges.IsEmpty() ? nullptr : CreateRibbonOf(*follower->GetBoneManifold(), edges);
    if (!ribbon) return {};
    // The null in place of the given ribbon marks a job that nobody asked for in this operation;
    // DescribeRibbons enters no match for it.
    jobs.push_back({nullptr, ribbon, edges, {}, CreateBone(*ribbon, GetSides(*live, edges))});
  }
  GetFollowerStructure().CleanFollowerList(waiting);
  return jobs;
}

// Where a ribbon was asked for, and no edge is left: the ribbon beside it came off.
ZavListPtrZavEdge Impl::GetEdgesWithoutJob(const Jobs& jobs) const {
  ZavListPtrZavEdge edges;
  for (const ZavDynFilletRibbon* ribbon : GetRibbons())
    if (std::none_of(jobs.begin(), jobs.end(), [&](const Job& job) { return job.given == ribbon; }))
      edges.AppendIfAbsent(ribbon->GetInputEdges());
  return edges;
}

int Impl::RunAllPassZavRiloShapeOperator() {
  // Matches of an earlier run point to features of an earlier result, so they go first.
  _Matches.clear();
  ZavPersistentBody* body = GetInputPersistentBodyAfterRemove();
  // If the best result is required and removal left no body, the run goes on with the input as it
  // was.
  if (!body && GetPersistentContext()->IsBestResultRequired()) body = GetInputPersistentBody();
  if (!body || !body->GetBody()) return ZavHoxnull(), 1;
  for (const ZavDynFilletRibbon* ribbon : GetRibbons())
    if (!CheckRibbon(*ribbon)) return 1;

  Jobs jobs = CreateJobs(*body);
  // In redo mode a ribbon may lose its edges without an error; otherwise the run stops and names
  // them.
  if (const ZavListPtrZavEdge gone = _RedoFeatureMode ? ZavListPtrZavEdge() : GetEdgesWithoutJob(jobs);
      !gone.IsEmpty()) {
    GetPersistentCellInfra()->SetLastError("TopOpInRemoveFeatureErrorLiveOpe_ERR_8418", ZavListPtrZavCell(gone));
    return 1;
  }
  if (IsOnWay(&EditWays::BuildTogether)) {
    Jobs returning = TakeReturningJobs(*body);
    // This way makes sense only with something to bring back. An empty list ends the run as
    // failed, after the ribbons at the ends have been looked for.
    if (returning.empty()) return AskForRibbonsAtEnds(jobs, *body), 1;
    // The returning jobs go behind the asked ones. This order matters later, as faces are matched
    // to jobs by index.
    std::ranges::move(returning, std::back_inserter(jobs));
  }
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  ZavRibbonsReorderTracker tracker(GetSoftwareConfiguration());
  const auto op = CreateRibbonOperator(ZavTopData(GetSoftwareConfiguration(), &journal), *body, jobs, tracker);
  // Without an operator there is nothing to build, and the body passes through unchanged as a
  // successful result.
  ZavPersistentBody* result = op ? RunRibbons(*op, *body) : body;
  if (result && op) {
    // Bones exist only where the body was live when the jobs were created, so features are
    // described under the same condition.
    if (body->GetBody()->GetLiveBody()) DescribeRibbons(*body, result, jobs, tracker.GetRibbons());
    if (_RedoFeatureMode) FollowCreatedCells(journal, *result);
  }
  SetResultBeforeRedoFeature(result);
  if (!result && !_RedoFeatureMode) AskForRibbonsAtEnds(jobs, *body);
  return result ? 0 : 1;
}

// A wide ribbon runs out on narrow ones that meet at the end of its edge. These come off and return around it. Where
// only one side has such, nobody knows how far it is to go on.
void Impl::AskForRibbonsAtEnds(const Jobs& jobs, ZavPersistentBody& body) {
  const ZavLiveBody* live = body.GetBody()->GetLiveBody();
  if (!live) return;
  const auto isRibbon = [&](const ZavFace* face) {
    return ZavRiloBoneUtilities::IsRibbon(live->GetDeclarativeManifold(face));
  };
  ZavListPtrZavFace ribbons;
  for (const Job& job : jobs)
    for (const ZavEdge* edge : job.edges)
      for (const ZavVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        ZavListPtrZavEdge edges;
        ZavListPtrZavFace sides, around;
        body.GetBody()->GetEdgesAround(end, edges);
        for (const ZavEdge* each : edges) body.GetBody()->GetBnddFaces(each, around);
        body.GetBody()->GetBnddFaces(edge, sides);
        around.Remove(sides);
        const auto count = std::count_if(around.begin(), around.end(), isRibbon);
        // Leaves the whole search, not just this end, when the ribbons there are fewer than two or
        // share the place with other faces. Two ribbons and nothing else are taken; one ribbon
        // beside a plain face stops it with no request made; an end without ribbons is passed
        // over.
        if (count > 0 && (count < 2 || count < around.Size())) return;
        if (count > 0) ribbons.AppendIfAbsent(around);
      }
  if (ribbons.IsEmpty()) return;
  ZavListPtrZavPersistentFace identities;
  // The faces are handed on by identity, because the next removal cannot rely on faces of this
  // body.
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(ribbons, &body, identities);
  SetPersistentFacesForNextRemoveFeature(identities);
}

// Null when they cannot be built; the last error names the edges then.
ZavPersistentBody* Impl::RunRibbons(ZavTopOperator& op, ZavPersistentBody& body) {
  ZavRiloInfra& infra = GetLiveInfra();
  try {
    return infra.RunTopOperatorRethrowingError(&op, {&body}, GetPersistentContext());
  } catch (const ZavError& error) {
    // An interruption is also noted in the context, as the exception itself ends here and the
    // caller sees just null.
    if (error.IsInterruption()) GetPersistentContext()->SetInterruptionRequested(true);
    const auto* named = dynamic_cast<const ZavTopOpInError*>(&error);
    // The caught error lives no longer than this handler, so a clone is stored. Cells are known
    // only for errors of the topological operators.
    infra.SetLastError(error.Clone(), named ? named->GetCells() : ZavListPtrZavCell());
    return nullptr;
  }
}

// Declares the new faces as features and links them to their ribbons. The list at index i of faces
// has to belong to jobs[i], and there must be at least as many lists as jobs.
void Impl::DescribeRibbons(ZavPersistentBody& body, ZavPersistentBody*& result, const Jobs& jobs,
                           const std::vector<ZavListPtrZavFace>& faces) {
  ZavRiloInfra& infra = GetLiveInfra();
  std::vector<std::unique_ptr<ZavRiloBoneFollower>> followers;
  for (size_t i = 0; i < jobs.size(); ++i) {
    ZavListPtrZavPersistentEdge edges;
    ZavListPtrZavPersistentFace made;
    infra.GetListOfPersistentEdgesInContainer(jobs[i].edges, &body, edges);
    infra.GetListOfPersistentFacesInContainer(faces[i], result, made);
    followers.push_back(std::make_unique<ZavRiloBoneFollower>(jobs[i].bone.get(), &body, &infra, edges, &body));
    followers.back()->SetFilletedPFaces(made);
  }
  ZavListPtr<ZavRiloContextualFeatureFollower> all;
  // The list holds plain pointers; the vector above owns the followers and is still needed for the
  // second loop.
  for (const auto& follower : followers) all.Append(follower.get());
  infra.AddAgent(CreateAgent(all));
  if (infra.CreateManifolds(result, nullptr, GetPersistentContext(), ZavRiloInfra::Bodies{&body}) == E_FAIL)
    ZAV_THROW(InvalidInternalData);

  const ZavLiveBody* live = result->GetBody()->GetLiveBody();
  if (!live) ZAV_THROW(InvalidInternalData);
  for (size_t i = 0; i < jobs.size(); ++i) {
    ZavListPtrZavFace now;
    ZavListPtrZavDeclarativeManifold bones;
    // Read again through the persistent faces once the manifolds are made, so that the features
    // found are those of the body now in result.
    infra.GetListOfPersistentFacesRepresentation(followers[i]->GetFilletedPFaces(), result, now);
    for (const ZavFace* face : now)
      if (ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(face))
        if (feature->GetType() == jobs[i].bone->GetType()) bones.AppendIfAbsent(feature);
    if (!jobs[i].given) continue;
    // A ribbon may have several entries here, one for each feature that its pieces became.
    for (ZavDeclarativeManifold* bone : bones) _Matches.emplace_back(bone, jobs[i].given);
  }
}

// Whoever declares the features that came back looks at these.
void Impl::FollowCreatedCells(const ZavHoxJournalList& journal, ZavPersistentBody& result) {
  ZavListPtrZavCell created;
  ZavfynJournalUtil::ResultCellListFromCreation(&journal, -1, created);
  // Created faces are registered first, then created edges; cells of other dimensions are not
  // followed.
  for (const int dimension : {2, 1}) {
    ZavListPtrZavCell cells;
    ZavListPtrZavPersistentCell identities;
    for (ZavCell* cell : created)
      if (cell->GetDimension() == dimension) cells.Append(cell);
    GetPersistentCellInfra()->GetListOfPersistentCellsInContainer(cells, &result, identities);
    GetFollowerStructure().AppendFollowedPersistentCells(identities);
  }
}
