/*
 * Keeps the instances of a pattern alike while faces are moved. Before the move,
 * RepeatMovesOnPatterns looks at the patterns of the input body: MoveApart notes in _MovedPatterns
 * those whose instances go whole to new places, and for the others the move of one instance is
 * repeated on the rest. After the redo, CleanAfterRedoFeature finds the noted faces in the result
 * and declares their patterns anew. RunCreatePattern serves duplication instead and turns the
 * copies into a new pattern; whether that worked is kept in copiesArePattern, which the later
 * warning reads.
 */
#include "EditedReferences.h"
#include "ZavCellManifoldGroupUtilities.h"
#include "ZavCellManifoldSimplePatternCreator.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavPersistentCellCellFollower.h"
#include "ZavPersistentCellsBasedCellManifoldsManager.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeSingleTransformFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynProjectPilot.h"

using FaceList = ZavfynTransformFaceInputFaceList;
using CellList = ZavfynTransformFaceInputCellList;
using Specification = ZavPatternManifoldSpecificationAttribute;

// The pattern whose instances stand at other places, relative to the first one. Null where these are in no equal steps.
static SharedPtr<Specification> Placed(const Specification& old, const std::vector<ZavMathTransformation>& places) {
  // The caller passes at least two places, one for each instance, with the identity first;
  // places[1] is read without a test.
  const short count = old.GetNumberOfInstances();
  bool isRow = true;
  // A row means that place i is i times the first step. Places 0, 10, 20 are a row of step 10;
  // with 0, 10, 25 the third fails, as 2 * 10 is not 25.
  for (short i = 0; i < count; ++i) isRow &= places[i].IsSameAs(ZavMathTransformation(places[1].GetTranslation() * i));
  const int building = old.GetPatternBuildingType();
  auto placed = SharedPtr<Specification>::Take(isRow ? new Specification(count, places[1].GetTranslation(), building)
                                                     : new Specification(count, places[1], building));
  // A row is fully told by its step. Otherwise the instances get their places singly, and the
  // specification counts only if it then has a grid.
  for (short i = 0; !isRow && i < count; ++i) placed->SetInstanceTransformation(i, places[i]);
  placed->SetExplicitType(old.GetExplicitType());
  return isRow || placed->GetGrid() ? placed : SharedPtr<Specification>();
}

// Whether every instance moves as a whole, and not as the pattern would have it: a mirror may ask for that, or the
// caller. They stay equal, in other places.
bool ZavRiloShapeSingleTransformFaceImpl::MoveApart(const ZavCellManifoldPatternNavigator& pattern) {
  // Gives false as soon as one instance does not fit, and the caller then repeats the moves in the
  // usual way. _MovedPatterns changes only on success.
  const short count = pattern.GetNumberOfInstances();
  MovedPattern moved;
  std::vector<ZavMathTransformation> places;
  bool isAsPatternHasIt = true;
  for (short i = 0; i < count; ++i) {
    const ZavCellManifoldGroup* group = pattern.GetInstanceGroup(i);
    if (!group) return false;
    group->GetFaces(moved.instances.emplace_back());
    // One list must hold the whole instance; where several do, the last counts. Only plain
    // translations without a filling qualify.
    const FaceList* mover = nullptr;
    for (const FaceList& list : _Context->GetFaceLists())
      if (list.kind == FaceList::Transformation && !list.repeats &&  // not what an attempt before has repeated
          moved.instances.back().Difference(list.faces).IsEmpty())
        mover = &list;
    if (!mover || !mover->transformation.IsTranslation() || mover->revolPrism.IsOn()) return false;
    // Where instance i ends up, seen from the old place of instance 0: first the step of the
    // pattern, then the move.
    places.push_back(mover->transformation * pattern.GetTransformation(0, i));
    ZavMathTransformation back;
    if (places.front().GetInverse(back) != S_OK) return false;
    // Where the instance would be if it simply followed the first one. With a step of 10, the
    // first moved by 1 and the second by -1, the second stands at 9 and not at 11, so the pattern
    // no longer describes them.
    const ZavMathTransformation asBefore = pattern.GetTransformation(0, i) * places.front();
    isAsPatternHasIt &= places.back().IsSameAs(asBefore);
  }
  // Where the instances only follow the first one the old specification still holds, and nothing
  // has to be declared anew.
  if (count < 2 || isAsPatternHasIt) return false;
  ZavMathTransformation back;
  // The result needs no test here: the loop ran at least twice and returned where this inverse
  // failed.
  places.front().GetInverse(back);
  // Makes the places relative to the first instance, which becomes the identity. Places 1 and 9
  // become 0 and 8.
  for (ZavMathTransformation& place : places) place = place * back;
  moved.specification = Placed(pattern.GetSpecification(), places);
  if (!moved.specification) return false;
  _MovedPatterns.push_back(moved);
  return true;
}

void ZavRiloShapeSingleTransformFaceImpl::CleanAfterRedoFeature() {
  ZavPersistentBody* result = GetResultPersistentBody();
  // Without a live body in the result there is nothing to warn about and no pattern to declare;
  // the loop below then stops at once.
  ZavLiveBody* live = result && result->GetBody() ? result->GetBody()->GetLiveBody() : nullptr;
  if (live && _Context->options.copiesArePattern) WarnOfMissingCopies(*live);
  if (live && !_Context->options.CopyFaces()) EditedReferences(*this).NameThoseLeftBehind(_FacesToModify);
  EditedReferences(*this).NameLostInstances();
  for (MovedPattern& pattern : _MovedPatterns) {
    if (!live) break;
    std::vector<ZavListPtrZavFace> instances;
    for (const ZavListPtrZavFace& faces : pattern.instances) {
      // The faces were noted on the input body, so they are followed to their images in the
      // result. The lists keep the order of the instances, which is that of the places in the
      // specification.
      ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, GetInputPersistentBody(), result,
                                                                  instances.emplace_back());
      // The old groups go first, so that the faces are free of them when the new pattern is
      // declared. The group is looked up again for each face, since a removal may have changed the
      // answer.
      for (const ZavFace* face : instances.back())
        if (ZavCellManifoldGroup* old = ZavRiloPatternUtilities::GetPatternGroup(*live, live->GetCellManifold(face)))
          ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(*live, old);
    }
    ZavRiloPatternUtilities::DeclarePattern(*live, instances, pattern.specification);
  }
}

// Instances of a pattern stay equal: what happens to one of them happens to all, each at its own place. Nothing more is
// to do where the caller picked them all.
void ZavRiloShapeSingleTransformFaceImpl::RepeatMovesOnPatterns() {
  // Patterns noted by an earlier attempt must not be declared twice.
  _MovedPatterns.clear();
  ZavLiveBody* live = GetInputBodyWithCheck()->GetLiveBody();
  if (!live) return;
  ZavListPtrZavFace moved, bent;  // bent where an edge or a corner moves; whoever moves these does so in all instances
  // Holds the faces that already have a move. It grows with the repeated ones below, so that no
  // face gets a second move.
  _Context->GetAllInputFacesList(moved);
  for (const auto& lists : {_Context->GetEdgeLists(), _Context->GetVertexLists()})
    for (const CellList& list : lists) ZavRiloShapeUtilities::GetAdjacentFaces(list.cells, GetInputBody(), bent);
  if (ZavRiloPatternUtilities::AtLeastOneFaceBelongToPattern(bent, live))
    GetRemoveFeatureSettings().SetAllowPatternRemoveRedo(false);
  for (const auto& pattern : ZavDRepNavigator(live).GetCellManifoldPatternNavigators()) {
    if (pattern->GetPatternBuildingType() == ZavPatternBuilding_Iso) continue;
    // Tried before the repetition, which would refuse moves that differ from those of the pattern.
    if (MoveApart(*pattern)) {
      GetRemoveFeatureSettings().SetAllowPatternRemoveRedo(false);
      continue;
    }
    // The lists are gathered first, because RepeatFaces changes the context while they are walked.
    // Their addresses must stay valid during that.
    ZavListPtr<const FaceList> lists;
    for (const FaceList& list : _Context->GetFaceLists())
      if (list.kind == FaceList::Transformation && !list.repeats) lists.Append(&list);
    for (const FaceList* list : lists) {
      // Tubes around holes go with these.
      const bool movesWalls =
          !ZavRiloOffsetUtilities::GetOppositeFaces(*live, list->faces).Intersection(list->faces).IsEmpty();
      for (short instance = 0; instance < pattern->GetNumberOfInstances(); ++instance) {
        ZavListPtrZavFace images;
        const short from = ZavRiloPatternUtilities::GetImageFacesFromFaces(*pattern, list->faces, instance, images);
        // A negative index means that the faces give no images in this pattern.
        if (from < 0) continue;
        GetRemoveFeatureSettings().SetAllowPatternRemoveRedo(false);  // they would return to their old places
        // Must come before the faces in moved are taken out, since a conflict lies just in images
        // that have a move of their own.
        RefuseOtherMoves(images, *list, pattern->GetTransformation(from, instance));
        if (movesWalls) images.AppendIfAbsent(ZavRiloOffsetUtilities::GetOppositeFaces(*live, images));
        images.Remove(moved);
        // Nothing is left where the images were picked by the caller or reached through another
        // list.
        if (images.IsEmpty()) continue;
        _Context->RepeatFaces(images, *list, pattern->GetTransformation(from, instance));
        moved.Append(images);
      }
    }
  }
}

// A mirror may ask something else of an instance than its pattern does.
void ZavRiloShapeSingleTransformFaceImpl::RefuseOtherMoves(const ZavListPtrZavFace& images, const FaceList& like,
                                                           const ZavMathTransformation& place) const {
  // The move as seen from the other instance: back to the first place, move, and out again. If
  // place turns by 90 degrees about z, a move of 5 along x is wanted as 5 along y.
  ZavMathTransformation back;
  if (place.GetInverse(back) != S_OK) ZAV_THROW(InvalidInternalData);
  const ZavMathTransformation wanted = place * like.transformation * back;
  for (const FaceList& list : _Context->GetFaceLists()) {
    const ZavListPtrZavFace both = list.faces.Intersection(images);
    // Two answers are accepted for a face that has its own move: the one turned with the pattern,
    // and the very same move as the first list. In the example above both 5 along y and 5 along x
    // pass, while 5 along z is refused.
    if (&list == &like || list.repeats || both.IsEmpty() || list.kind != FaceList::Transformation ||
        list.transformation.IsSameAs(wanted) || list.transformation.IsSameAs(like.transformation))
      continue;
    GetPersistentCellInfra()->SetLastError("TopOpInLivePatternDirectEditOpe_ERR_8809", ZavListPtrZavCell(both));
    ZAV_THROW(InternalOperator);
  }
}

void ZavRiloShapeSingleTransformFaceImpl::WarnOfMissingCopies(ZavLiveBody& live) {
  // The originals are looked up in the result, as the patterns walked below are those of the
  // result.
  ZavListPtrZavFace originals;
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(_FacesToModify, GetInputPersistentBody(),
                                                              GetResultPersistentBody(), originals);
  ZavListPtrZavCell repeated;
  for (const auto& pattern : ZavDRepNavigator(&live).GetCellManifoldPatternNavigators()) {
    const short count = pattern->GetNumberOfInstances();
    bool isWhole = true;
    // One inactive instance is enough to make the pattern incomplete. Only originals that belong
    // to such a pattern are reported.
    for (short i = 0; i < count; ++i) isWhole &= pattern->IsActive(i);
    for (ZavFace* face : originals)
      if (!isWhole && pattern->GetInstanceOf(face) >= 0) repeated.Append(face);
  }
  if (!repeated.IsEmpty()) GetLiveInfra().SetLastWarning("TopOpInWarningPatternInstancesLost", repeated);
}

// The copies join no pattern: neither that of their originals nor a new one.
void ZavRiloShapeSingleTransformFaceImpl::WarnOfCopiedInstances() {
  const ZavLiveBody* live = GetLiveBodyHox();
  ZavListPtrZavCell copied;
  if (live)
    for (const FaceList& list : _Context->GetFaceLists())
      if (list.kind == FaceList::Transformation &&
          ZavRiloPatternUtilities::AtLeastOneFaceBelongToPattern(list.faces, live))
        copied.Append(list.faces);
  if (!copied.IsEmpty()) GetLiveInfra().SetLastWarning("TopOpInWarningPatternCreationLiveOpe_WNG_8803", copied);
}

// All instances are edited at once, so that no reference has to be.
void ZavRiloShapeSingleTransformFaceImpl::ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator&,
                                                                 ZavListPtrZavCell&, std::vector<short>& instances) {
  // Only the instances are emptied; the list of cells stays as the caller gave it.
  instances.clear();
}

bool ZavRiloShapeSingleTransformFaceImpl::RunCreatePattern(ZavPersistentBody*& result) {
  const auto& options = _Context->options;
  ZavPersistentBody* input = GetInputPersistentBody();
  const ZavLiveBody* live = ZavLiveBody::GetLiveBody(GetInputBody());
  // Only for copies within the body, not for pasting, and only where a pattern was asked for and
  // the result has been made.
  if (!result || !live || !options.duplicateMode || options.pasteMode || !options.drepPattern ||
      GetJexCellManifoldPattern() == 0)
    return false;

  ZavRiloInfra& infra = GetLiveInfra();
  ZavListPtrZavPersistentBody objects;
  ZavListPtrZavMathTransformation steps;
  ZavListPtrZavFace ofOtherPatterns;  // these stay alone, and so do their copies
  for (FaceList& list : _Context->GetFaceLists()) {
    // A copy that does not move would lie on its original, so it gives no step.
    if (list.kind != FaceList::Transformation || list.transformation.IsIdentity()) continue;
    if (ZavRiloPatternUtilities::AtLeastOneFaceBelongToPattern(list.faces, live)) {
      ofOtherPatterns.Append(list.faces);
      continue;
    }
    ZavPersistentBody* object = infra.CreateExtractPersistentBody(input, ZavListPtrZavCell(list.faces));
    // One object that cannot be prepared ends the attempt with a warning. The creator has not been
    // handed over yet, so no half pattern is left.
    if (!object || ZavPersistentCellsBasedCellManifoldsManager(&infra, {input}, object).CreateImageManifolds() != S_OK)
      return infra.SetLastWarning("TopOpInWarningPatternCreationLiveOpe_WNG_8434", ZavListPtrZavCell(list.faces)),
             false;
    objects.Append(object);
    // Objects and steps run in parallel: entry n of one belongs to entry n of the other. The step
    // is the address of the transformation in the list, not a copy.
    steps.Append(&list.transformation);
  }
  if (objects.IsEmpty()) return false;
  auto creator = std::make_unique<ZavCellManifoldSimplePatternCreator>(&infra);
  creator->SetInstanceObjects(objects);
  creator->SetInstanceTransformations(steps);
  // The original counts as an instance: 3 copies make a pattern of 4.
  creator->SetInstanceNumbers(std::vector<short>(objects.Size(), static_cast<short>(options.nbInstances + 1)));
  creator->SetMissingHaveNoPlace();
  creator->AppendNoPatternFaces(ofOtherPatterns);
  creator->SetCellFollower(
      std::make_unique<ZavPersistentCellCellFollower>(&infra, ZavListPtrZavPersistentBody{input}, result));
  const auto* held = infra.GetCellManifoldPatternCreator();
  // The infra has one creator at a time, so one that is there is replaced. The success is both
  // stored for CleanAfterRedoFeature and returned.
  return _Context->options.copiesArePattern =
             (held ? infra.ReplaceAgent(held, std::move(creator)) : infra.AddAgent(std::move(creator))) == S_OK;
}
