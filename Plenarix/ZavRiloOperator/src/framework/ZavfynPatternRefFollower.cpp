/*
 * Carries an edit made on one instance of a pattern over to the pattern's reference, and from
 * there to the other instances. CreateRefOnTouchedArea picks a model instance and puts a body
 * built from it where the touched instance lies. RunOnNewReference then runs the operator on that
 * body, keeps the faces that come from the model and moves them back as the new reference. From
 * there the change goes on through UpdatePatternFollowers, which hands the new reference to the
 * registered pattern followers with a journal from old to new, or through RepeatOnOtherInstances,
 * which copies a result. The steps share _ModelInstance, _OnTouchedArea and _EditOnReference, so
 * their order matters.
 */
#include "ZavfynPatternRefFollower.h"

#include <tuple>

#include "ZavCellManifoldGroupUtilities.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloPatternRepeater.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeDeclarativePatternUtilities.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTolerance.h"
#include "ZavfynModifyFaceUtil.h"

using Follower = ZavfynPatternRefFollower;

// The operator is dereferenced while the members are built, since the journal needs its software
// configuration, so it must not be null. A negative touched instance is accepted:
// CreateRefOnTouchedArea and RunOnNewReference then return without doing anything.
Follower::ZavfynPatternRefFollower(const ZavCellManifoldPatternNavigator& navigator, int touchedInstance,
                                   ZavPersistentBody* input, ZavRiloShapeSingleModifyFaceImpl* op,
                                   ZavfynSingleModifyFaceContext* context)
    : ZavfynSingleModifyFaceAlgoElt(context, context->GetPatternFollowers()),
      _Navigator(navigator),
      _TouchedInstance(touchedInstance),
      _Input(input),
      _Operator(op),
      _EditJournal(op->GetSoftwareConfiguration()) {
  _Navigator.SetEditionMode(false);
}

ZavRiloInfra& Follower::GetInfra() const {
  return _Operator->GetLiveInfra();
}

// An instance without a group gives an empty list, not an error. ChooseModelInstance relies on
// this to pass over such instances.
ZavListPtrZavFace Follower::GetInstanceFaces(short instance) const {
  ZavListPtrZavFace faces;
  if (const ZavCellManifoldGroup* group = _Navigator.GetInstanceGroup(instance)) group->GetFaces(faces);
  return faces;
}

// --- The reference on the touched instance ----------------------------------------------------------------------

short Follower::ChooseModelInstance() const {
  struct Candidate {
    short instance;
    int features, vertices, borders;
  };
  const auto isBetter = [](const Candidate& a, const Candidate& b) {
    // The feature counts are swapped between the two sides, so more features win while fewer
    // vertices and borders win. With (features, vertices, borders), (2,6,1) beats (2,8,1), and
    // both beat (1,4,1).
    return std::tie(b.features, a.vertices, a.borders) < std::tie(a.features, b.vertices, b.borders);
  };
  std::vector<Candidate> best;
  for (short instance = 0; instance < _Navigator.GetNumberOfInstances(); ++instance) {
    const ZavListPtrZavFace faces = GetInstanceFaces(instance);
    if (faces.IsEmpty()) continue;
    ZavListPtrZavDeclarativeManifold features;
    ZavRiloShapeUtilities::GetDeclManifolds(faces, _Navigator.GetLiveBody(), features);
    ZavListPtrZavEdge edges, borders;
    ZavListPtrZavVertex vertices;
    ZavRiloShapeUtilities::GetEdgesFromFaces(faces, edges);
    ZavRiloShapeUtilities::GetVerticesFromEdges(edges, vertices);
    ZavRiloShapeUtilities::GetBorders(faces, borders);
    const Candidate candidate{instance, features.Size(), vertices.Size(), borders.Size()};
    // The entries of best are equal under isBetter, so best[0] can speak for the whole list. For
    // (2,8,1), (1,4,1), (2,6,1), (2,6,1) the first is stored, the second is rejected, the third
    // clears the list and the fourth joins it, which leaves instances 2 and 3 to be compared by
    // area.
    if (!best.empty() && isBetter(candidate, best[0])) best.clear();
    if (best.empty() || !isBetter(best[0], candidate)) best.push_back(candidate);
  }
  if (best.empty()) return -1;

  const ZavTolerance& tolerance = *GetInfra().GetFactory()->GetTolerance();
  const auto areaOf = [&](short instance) {
    double area = 0;
    for (const ZavFace* face : GetInstanceFaces(instance)) area += face->GetArea();
    return area;
  };
  short smallest = best[0].instance;
  // Areas that are equal within the tolerance keep the earlier instance, so numerical noise does
  // not change the choice.
  for (size_t i = 1; i < best.size(); ++i)
    if (tolerance.IsGreater(areaOf(smallest), areaOf(best[i].instance))) smallest = best[i].instance;
  return smallest;
}

// Decides whether the operator gets the model with its surroundings or the whole input body. The
// order of the tests counts: a compatible operator takes the whole body even when the pattern has
// base ribbons, and drafts are looked for only when the earlier tests have not decided.
Follower::MoveMode Follower::ComputeMoveMode() const {
  if (_Operator->IsSingleFilletImpl() || _Operator->IsSingleDraftFaceImpl()) return MoveMode::Neighbourhood;
  if (_Operator->CastToLiveSingleCompatibleImpl()) return MoveMode::WholeBody;
  ZavListPtrZavCellManifold ribbons;
  _Navigator.GetBaseRibbonCellManifolds(ribbons);
  if (!ribbons.IsEmpty()) return MoveMode::Neighbourhood;
  if (_Navigator.GetExplicitType() != 1) return MoveMode::WholeBody;
  ZavListPtrZavDeclarativeManifold features;
  ZavRiloShapeUtilities::GetDeclManifolds(_Operator->GetFacesToModify(), _Navigator.GetLiveBody(), features);
  ZavListPtrZavDeclarativeManifold drafts;
  ZavRiloShapeUtilities::GetDraftsManifold(features, drafts);
  return drafts.IsEmpty() ? MoveMode::WholeBody : MoveMode::Neighbourhood;
}

// The model with the faces around it.
ZavPersistentBody* Follower::ExtractNeighbourhood(const ZavListPtrZavFace& model) const {
  ZavListPtrZavFace faces = model, around;
  ZavRiloShapeUtilities::GetConnectedFaces(model, _Input->GetBody(), around);
  ZavListPtrZavCellManifold manifolds;
  _Navigator.GetLiveBody()->GetCellManifolds(around, manifolds);
  // Whole manifolds are added, not just the connected faces, so that no manifold around the model
  // is cut. They can overlap each other or the model, hence the removal of duplicates.
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  faces.RemoveDuplicates();
  return ExtractLiveBody(_Input, faces);
}

// The extracted body gets its manifolds here, with the source body as its origin, because later
// steps look up cell manifolds on its live body. Throws when either step fails, so callers need
// not test for null.
ZavPersistentBody* Follower::ExtractLiveBody(ZavPersistentBody* from, const ZavListPtrZavFace& faces) const {
  ZavPersistentBody* part = GetInfra().CreateExtractPersistentBody(from, ZavListPtrZavCell(faces));
  if (!part || GetInfra().CreateManifolds(part, nullptr, GetSingleModifyFaceContext(), {from}) == E_FAIL)
    ZAV_THROW(InvalidInternalData);
  return part;
}

// It knows nothing of the pattern, so that an edit of the model stays there.
ZavPersistentBody* Follower::BuildReferenceBody() {
  _ModelInstance = ChooseModelInstance();
  if (_ModelInstance < 0) return nullptr;
  const ZavListPtrZavFace model = GetInstanceFaces(_ModelInstance);
  const int kind = ZavRiloShapeDeclarativePatternUtilities::ClassifyFaces(model, nullptr, &GetInfra(), _Input);
  // A classification of 0 is replaced by 2; other values are kept as they are.
  _SelectionMode = kind == 0 ? 2 : kind;
  ZavPersistentBody* part = ComputeMoveMode() == MoveMode::Neighbourhood ? ExtractNeighbourhood(model) : _Input;
  ZavPersistentBody* reference = Moved(part, _ModelInstance, true);
  // The groups are taken off after the move, on the moved body, so the pattern of _Input, which
  // the navigator still needs, is left alone.
  ZavCellManifoldGroupUtilities::RemoveGroups(*reference->GetBody()->GetLiveBody(),
                                              ZavCellManifoldGroupLayerCatalog::GetCellManifoldPatternLayer());
  return reference;
}

// From the place of the reference to that of an instance, or back.
ZavPersistentBody* Follower::Moved(ZavPersistentBody* body, int instance, bool back) const {
  ZavMathTransformation place, inverse;
  if (_Navigator.GetInstanceTransformation(short(instance), place) != S_OK || place.GetInverse(inverse) != S_OK)
    ZAV_THROW(InvalidInternalData);
  ZavPersistentBody* moved =
      GetInfra().CreatePersistentLiveBodyFromTransfo(body, back ? inverse : place, GetSingleModifyFaceContext());
  if (!moved) ZAV_THROW(InvalidInternalData);
  return moved;
}

// Must come before RunOnNewReference. With keep set, a body from an earlier call is used again;
// without it the model is chosen and built anew. If no model is found, _OnTouchedArea keeps its
// former value.
void Follower::CreateRefOnTouchedArea(bool keep) {
  if (_TouchedInstance < 0 || (keep && _OnTouchedArea)) return;
  if (ZavPersistentBody* reference = BuildReferenceBody()) _OnTouchedArea = MoveReferenceToTouchedInstance(reference);
}

// --- The edit on the reference ----------------------------------------------------------------------------------

void Follower::RunOnNewReference() {
  if (_TouchedInstance < 0) return;
  if (!_OnTouchedArea) ZAV_THROW(InvalidInternalData);
  _NewReference = _WithoutFeatures = nullptr;
  _Edited = RunOperatorOnReference();
  ZavPersistentBody* own = _Edited ? EraseAddedFaces(_Edited) : nullptr;
  if (!own) return;
  _NewReference = MoveBackToReference(own);
  // The variant without features is an extra that costs another feature removal, so it is skipped
  // once an interruption has been requested. _NewReference is already set by then.
  if (!GetSingleModifyFaceContext()->GetInterruptionRequested())
    _WithoutFeatures = ComputeReferenceWithoutFeatures(_Edited);
}

// Lets _Operator set up a second operator for the body on the touched area and runs it. Returns
// null when no such operator was made, and throws when it was made but gave no result.
ZavPersistentBody* Follower::RunOperatorOnReference() {
  ZavRiloInfra& infra = GetInfra();
  ZavHoxJournalList toTouchedArea(infra.GetSoftwareConfiguration());
  // This journal leads from the stored reference to the body on the touched area, so that the
  // operator can find there what it knows as elements of the reference.
  ComputeReferenceJournal(_OnTouchedArea, toTouchedArea);
  ZavListPtrZavFace own, faces;
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(GetInstanceFaces(_ModelInstance), _Input, _OnTouchedArea,
                                                              own);
  _OnTouchedArea->GetBody()->GetAllFaces(faces);
  ZavListPtrZavCellManifold around;
  // What is not an image of the model's faces counts as surroundings. In neighbourhood mode these
  // are the manifolds next to the model, in whole body mode the rest of the body.
  _OnTouchedArea->GetBody()->GetLiveBody()->GetCellManifolds(faces.Difference(own), around);

  // The journal is a member that is filled again by each run, so the entries of the previous one
  // have to go first.
  _EditJournal.RemoveAll();
  const ZavTopData data(infra.GetSoftwareConfiguration(), &_EditJournal);
  _Operator->ComputeTheNewReference(_OnTouchedArea, &toTouchedArea, _Navigator, _TouchedInstance, true,
                                    _EditOnReference, data, _SelectionMode, around, _ModelInstance);
  if (!_EditOnReference) return nullptr;
  ZavPersistentBody* result = nullptr;
  int status = E_FAIL;
  try {
    status = infra.RunSameInfraOperator(_EditOnReference.get(), result, GetSingleModifyFaceContext());
  } catch (const ZavError& error) {
    // An interruption must reach the caller. Other errors end here with status still E_FAIL, so
    // that they take the same path as a failing return value and can be reported as a pattern
    // error.
    if (error.IsInterruption()) throw;
  }
  if (status == 0 && result) return result;
  ReportInvalidPatternError();
  ZAV_THROW(InvalidInternalData);
}

// What cannot be erased from the reference would have to stay on every instance.
void Follower::ReportInvalidPatternError() const {
  for (const char* erase : {"TopOpInDirectEditEraseOpe_ERR_8805", "TopOpInDirectEditEraseOpe_ERR_8425"})
    if (GetInfra().LastErrorContains(erase)) GetInfra().SetLastError("TopOpInDirectEditOpeInvalidPattern_ERR_8806");
}

// Leaves the faces of the reference, with what the edit built on them. Null when there are none.
ZavPersistentBody* Follower::EraseAddedFaces(ZavPersistentBody* edited) const {
  const ZavListPtrZavFace model = GetInstanceFaces(_ModelInstance);
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetEdgesFromFaces(model, edges);  // ribbons come from these
  // Edges go in beside the faces because a face created from an edge, such as a ribbon, has no
  // model face as its origin and would be lost. The persistent cells are taken in _Input and
  // followed into the edited body by modification and creation; of what is found there, only the
  // faces are kept.
  ZavListPtrZavCell cells = model, now;
  cells.Append(edges);
  ZavListPtrZavPersistentCell reference;
  GetInfra().GetListOfPersistentCellsInContainer(cells, _Input, reference);
  GetInfra().GetListOfPersistentCellsRepresentationByModificationAndCreation(reference, edited, now);
  ZavListPtrZavFace own;
  ZavRiloShapeUtilities::GetFaces(now, own);
  return own.IsEmpty() ? nullptr : CheckResultOrientation(ExtractLiveBody(edited, own));
}

// The edit may have turned a skin round. It would be taken for its opposite.
ZavPersistentBody* Follower::CheckResultOrientation(ZavPersistentBody* skin) const {
  bool isTurned = false;
  ZavListPtrZavFace faces;
  skin->GetBody()->GetAllFaces(faces);
  for (ZavFace* face : faces) {
    ZavListPtrZavFace before;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, skin, _OnTouchedArea, before);
    // A face on another surface says nothing about the direction, so it is passed over. The list
    // counts from 1, so before[1] is the first image.
    if (before.IsEmpty() || !face->GetSurface()->IsSameAs(before[1]->GetSurface())) continue;
    // Both normals are taken at the same point, the inner point of the new face. That works
    // because the surfaces have just been found to be the same, though the point may have other
    // parameters on each.
    const auto normal = [at = face->GetInnerPoint()](ZavFace* of, const ZavPersistentBody* in) {
      ZavSurParam place;
      of->GetSurface()->GetParamOfPoint(at, place);
      return ZavfynModifyFaceUtil::ComputeNormalVsShell(of, in->GetBody(), &place);
    };
    // Normals of 1 and 1 give 1 and end the search; 1 and -1 give -1, which marks the skin as
    // turned and lets the next face be tried.
    if (normal(face, skin) * normal(before[1], _OnTouchedArea) > 0) return skin;
    isTurned = true;
  }
  return isTurned ? CreateInvertedCopy(skin) : skin;
}

ZavPersistentBody* Follower::CreateInvertedCopy(ZavPersistentBody* skin) const {
  ZavPersistentBody* copy = ZavfynModifyFaceUtil::CallInvertShellOrientation(skin, GetSingleModifyFaceContext());
  if (!copy || GetInfra().CreateManifolds(copy, nullptr, GetSingleModifyFaceContext(), {skin}) == E_FAIL)
    ZAV_THROW(InvalidInternalData);
  return copy;
}

// The same without the fillets and chamfers that the edit added: the instances are joined first and rounded then.
ZavPersistentBody* Follower::ComputeReferenceWithoutFeatures(ZavPersistentBody* edited) const {
  ZavRiloInfra& infra = GetInfra();
  ZavListPtrZavFace faces;
  edited->GetBody()->GetAllFaces(faces);
  ZavListPtrZavPersistentFace added;
  for (ZavFace* face : faces) {
    ZavListPtrZavFace before;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, edited, _OnTouchedArea, before);
    // A face without an image in the body before the edit was added by it. The test needs
    // _OnTouchedArea to be the body on which the edit ran.
    if (before.IsEmpty()) infra.GetListOfPersistentFacesInContainer({face}, edited, added);
  }
  if (added.IsEmpty()) return nullptr;
  ZavfynRemoveFeatureSettings settings(0, GetSingleModifyFaceContext());
  settings.SetMainOptions(true, false, true, true);
  settings.SetFollowersCreation(false);
  ZavPersistentBody* bared = infra.RemoveFeature(edited, added, settings);
  // The removal can give null or the same body back; neither yields a separate variant, so the
  // result is null and the followers get no reference without features.
  ZavPersistentBody* own = bared && bared != edited ? EraseAddedFaces(bared) : nullptr;
  return own ? MoveBackToReference(own) : nullptr;
}

int Follower::GetInterruptLevel() const {
  return _EditOnReference ? _EditOnReference->GetInterruptLevel() : _Operator->GetInterruptLevel();
}

// The best result of the persistent context comes first. If it has a journal but no body, null is
// returned with the journal set, so callers have to look at both. Failing that, the operator's own
// journal and result are used, but only when its interrupt level is neither None nor NoBestResult.
// Without an operator the journal argument is not touched.
ZavPersistentBody* Follower::GetResultOnReference(const ZavHoxJournalList*& journal) const {
  if (!_EditOnReference) return nullptr;
  const ZavfynPersistentContext* context = _EditOnReference->GetPersistentOperatorImpl()->GetPersistentContext();
  if (!context) ZAV_THROW(InvalidInternalData);
  journal = context->GetJournalForBestResult();
  if (context->GetBestResultPersistentBody() || journal) return context->GetBestResultPersistentBody();
  const int level = _EditOnReference->GetInterruptLevel();
  if (level == ZavRiloShapeInterruptLevel_None || level == ZavRiloShapeInterruptLevel_NoBestResult) return nullptr;
  journal = _EditOnReference->GetJournal();
  return _EditOnReference->GetResultPersistentBody();
}

void Follower::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  // One body can be held in several of these members, or be in the list already, so each is added
  // only if absent.
  for (ZavPersistentBody* body : {_Input, _NewReference, _WithoutFeatures, _OnTouchedArea, _Edited})
    if (body) bodies.AppendIfAbsent(body);
  if (_EditOnReference) _EditOnReference->GetPersistentOperatorImpl()->GetPersistentBodiesNecessaryForNextRun(bodies);
}

void Follower::DumpObj(ZavHoxOutput& output) const {
  output << "IndexOfTouchedInstance = " << _TouchedInstance << "\n";
}

// --- From the old reference to the new one ----------------------------------------------------------------------

// What stands for an edge of the stored reference, which is a body of its own.
ZavListPtrZavCell Follower::FollowReferenceEdge(const ZavEdge& edge, ZavPersistentBody* body) const {
  ZavMathTransformation place;
  if (_Navigator.GetInstanceTransformation(_ModelInstance, place) != S_OK) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavEdge same;
  ZavRiloPatternUtilities::GetEdgesThrough(place * edge.GetMiddlePoint(), GetInstanceFaces(_ModelInstance),
                                           ZavGetDefaultTolerance().GetResolution(), same);
  ZavListPtrZavCell images;
  for (ZavEdge* each : same) GetInfra().GetCellImages(each, _Input, body, images);
  return images;
}

// Describes how the stored reference, with what surrounds the model, became the given body. If R1
// was split into A and B, R2 has vanished and C is new, the pairs are (R1,A), (R1,B) and
// (R2,null), and C is reported as a creation. RunOperatorOnReference uses it for the body before
// the edit, UpdatePatternFollowers for the new reference.
void Follower::ComputeReferenceJournal(ZavPersistentBody* body, ZavHoxJournalList& journal) const {
  const ZavLiveBody& input = *_Navigator.GetLiveBody();
  ZavLiveBody& live = *body->GetBody()->GetLiveBody();
  ZavHoxJournalList::Images images;
  ZavListPtrZavGeometry added;
  ZavListPtrZavCellManifold manifolds, gone, edges;
  live.GetCellManifolds(2, manifolds);
  // Starts with the manifolds of the whole reference; those for which an image turns up are taken
  // out below, and the rest are reported as gone.
  _Navigator.GetReferenceCellManifolds(gone);
  for (ZavCellManifold* manifold : manifolds) {
    ZavListPtrZavFace faces, before;
    manifold->GetFaces(faces);
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, body, _Input, before);
    ZavListPtrZavCellManifold olds;
    input.GetCellManifolds(before, olds);
    for (ZavCellManifold* old : olds) {
      // Only manifolds of the model instance are named by their reference manifold. One from
      // another instance or from outside the pattern stands for itself, since the edit concerned
      // the model alone.
      ZavCellManifold* reference =
          _Navigator.GetInstanceOf(old) == _ModelInstance ? _Navigator.GetReferenceCellManifold(old) : nullptr;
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
  for (ZavCellManifold* old : gone) images.push_back({old, nullptr});
  journal.ReportImages(images);
  for (ZavGeometry* manifold : added) journal.ReportCreation({manifold});
}

// What the follower's own pattern calls an element of our pattern's reference. Null when it has none such.
ZavCellManifold* Follower::GetOwnReference(ZavCellManifold* reference, const ZavRiloPatternFollower& follower) const {
  ZavPersistentBody* initial = follower.GetInitialPersistentBodyWithContextualFeature();
  ZavListPtrZavCellManifold repeated;
  _Navigator.GetReferenceCellManifoldImages(reference, -1, repeated);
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

void Follower::MapJournalToPatternFollower(const ZavHoxJournalList& journal, const ZavRiloPatternFollower& follower,
                                           ZavHoxJournalList& own) const {
  // When the follower started from the same body, both sides use the same reference manifolds and
  // a plain copy will do.
  if (follower.GetInitialPersistentBodyWithContextualFeature() == _Input) return journal.Duplicate(&own);
  for (const ZavHoxJournalItem* item = journal.Next(nullptr); item; item = journal.Next(item)) {
    ZavListPtrZavGeometry firsts;
    for (ZavGeometry* first : item->GetFirstObjs())
      if (ZavCellManifold* reference = GetOwnReference(ZavCast<ZavCellManifold>(first), follower))
        firsts.AppendIfAbsent(reference);
    // An item whose first objects all lack a counterpart is dropped, since it would otherwise read
    // as a creation. Items that had no first objects are creations and are kept. An item from R1
    // and R2 to A, where only R1 has a counterpart S1, becomes one from S1 to A.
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
  return images.Size() == 1 && images[1] == follower.GetPatternGroup();
}

// One body for each domain; the body itself when it has one only.
std::vector<ZavPersistentBody*> Follower::ComputeDomainBodies(ZavPersistentBody* body) const {
  if (!body) return {};
  if (body->GetBody()->GetNbDomains() == 1) return {body};
  std::vector<ZavPersistentBody*> parts;
  for (int i = 1; i <= body->GetBody()->GetNbDomains(); ++i) {
    ZavPersistentBody* part = GetInfra().CreateNewPersistentBodyWithDomainList({body->GetBody()->GetDomain(i)}, {body});
    if (!part || GetInfra().CreateManifolds(part, nullptr, GetSingleModifyFaceContext(), {body}) == E_FAIL)
      ZAV_THROW(InvalidInternalData);
    parts.push_back(part);
  }
  return parts;
}

// Gives the new reference to the edited followers of this pattern and returns whether there was
// one. Needs RunOnNewReference to have been called before.
bool Follower::UpdatePatternFollowers() {
  _Created.RemoveAll();
  if (!_NewReference) return false;
  ZavRiloInfra& infra = GetInfra();
  const std::vector<ZavPersistentBody*> parts = ComputeDomainBodies(_NewReference),
                                        bare = ComputeDomainBodies(_WithoutFeatures);
  // Parts and bare parts are paired by index below, so a different number of domains leaves no
  // valid pairing.
  if (!bare.empty() && bare.size() != parts.size()) ZAV_THROW(InvalidInternalData);
  // For these operators every domain of the new reference is passed on; for others only the first
  // one is.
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
    // A closed part gets mode 3 whatever the selection mode of the model was.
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
    // The existing follower takes part 0 and a copy is made for each further part, so three parts
    // give two copies. A copy starts with the values of part 0, which update then replaces by its
    // own.
    for (size_t part = 1; allParts && part < parts.size(); ++part) {
      auto further = std::make_unique<ZavRiloPatternFollower>(*follower);
      update(*further, part);
      // _Created keeps plain pointers, while ownership passes to made and then to the infra. The
      // pointer has to be taken before the move, which leaves further empty.
      _Created.Append(further.get());
      made.push_back(std::move(further));
    }
  }
  infra.AddContextualFeatureFollowers(std::move(made));
  return isHeard;
}

// --- Instances that are copied ----------------------------------------------------------------------------------

ZavPersistentBody* Follower::RepeatOnOtherInstances(ZavPersistentBody* result) const {
  ZavRiloPatternRepeater repeater(_Navigator, _Input, short(_TouchedInstance), GetSingleModifyFaceContext());
  ZavRiloPatternRepeater::Places places;
  for (short instance = 0; instance < _Navigator.GetNumberOfInstances(); ++instance)
    if (instance != _TouchedInstance && _Navigator.GetInstanceGroup(instance))
      places.push_back({instance, _Navigator.GetTransformation(short(_TouchedInstance), instance)});
  return repeater.RemoveOthers(result) ? repeater.Repeat(places) : nullptr;
}
