/*
 * Offsets chosen faces of a body by given values, or turns the whole body into a shell or a thick
 * surface. Inputs gather in _Offsets and _Options; the steps before the run sort them into moves
 * and changes of size, add faces of pattern instances and settle whether features may come off.
 * RunAllPassZavRiloShapeOperator then picks one kind of run, may put a skin in place of the offset
 * faces, and stores the result from which the features are redone. Faces are chosen on the input
 * body, so they have to be followed to the body that a step edits.
 */
#include "ZavRiloShapeSingleThicknessFaceImpl.h"

#include <algorithm>

#include "ChangeReport.h"
#include "OperatorIdentifiers.h"
#include "Same.h"
#include "ZavCellManifoldOffsetCreator.h"
#include "ZavDRepNavigator.h"
#include "ZavDynTrimSew.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavShellOperator.h"
#include "ZavThick.h"
#include "ZavThickSurface.h"
#include "ZavfynInputs.h"
#include "ZavfynLiveContext.h"
#include "ZavfynManifoldEditorUtilities.h"
#include "ZavfynProjectPilot.h"

using Impl = ZavRiloShapeSingleThicknessFaceImpl;

// The base class has to be constructed first, since _Offsets is built on the input body that it
// holds.
Impl::ZavRiloShapeSingleThicknessFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                          ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration), _Offsets(*GetInputBodyWithCheck(), this) {
  SetKeepAllSelectedFeatures(true);
}

Impl::ZavRiloShapeSingleThicknessFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                          ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra),
      _Offsets(*GetInputBodyWithCheck(), this) {
  SetKeepAllSelectedFeatures(true);
}

void Impl::AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value) {
  _Offsets.ResetValueSetFlags();  // the last one wins
  _Offsets.AppendThicknessFaceInputData(faces, value, false);
  // Difference leaves out faces that were selected before, so a face given twice is not entered
  // twice. Its newer value has already gone to _Offsets.
  AddInputFacesToModify(faces.Difference(GetInputFacesToModify()));
  _FacesToModify.AppendIfAbsent(faces);
}

// What changes the whole domain leaves its features on.
void Impl::SetOptions(const ZavRiloShapeThicknessOptions& options) {
  const bool changesWhole = options.ChangesWholeDomain();
  // The setting is touched only when the answer changes. Going from a plain offset to a shell
  // forbids taking features off, and going back allows it again; two shells in a row leave it
  // alone.
  if (changesWhole != _Options.ChangesWholeDomain()) SetAllowRemoveRedoFeature(!changesWhole);
  _Options = options;
}

// --- Before the run ---------------------------------------------------------------------------------------------

// Whether an input is about fillets and chamfers by themselves: they change their values, not their place. The round
// back of a wall has none: it is as wide as the wall.
bool Impl::GivesSizes(int input) const {
  // One face that is no ribbon makes the whole input a move, and so does an empty list or a body
  // without live data. The empty list needs its own test, because all_of is true for it.
  ZavListPtrZavFace faces;
  _Offsets.GetInputFaces(input, faces);
  const ZavLiveBody* live = GetInputBody()->GetLiveBody();
  return live && !faces.IsEmpty() && std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
           ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(face);
           const ZavBoneFillet* fillet = feature ? feature->GetAsBoneFillet() : nullptr;
           return ZavRiloBoneUtilities::IsRibbon(feature) && !(fillet && ZavRiloFilletUtilities::IsBackOfWall(fillet));
         });
}

void Impl::CheckBeforeRun() {
  // Both flags start afresh and both may end up set. With 2 on a fillet, 0 on one wall and 3 on
  // another, the fillet sets _GivesSizes, the zero sets nothing and the last wall sets
  // _MovesFaces. RunAllPassZavRiloShapeOperator chooses its way by these two, and
  // MayLeaveFeaturesInPlace reads the first.
  _GivesSizes = _MovesFaces = false;
  for (int i = 1; i <= _Offsets.GetNbInputs() && !_Options.ChangesWholeDomain(); ++i)
    (GivesSizes(i) ? _GivesSizes : _MovesFaces) |= _Offsets.GetInputValue(i) != 0;
  // The fillets and chamfers are themselves what is to be changed here, so they have to stay on
  // the body.
  if (_GivesSizes) SetAllowRemoveRedoFeature(false);
}

// Instances of a pattern stay equal: what is offset on one of them is offset on all, unless another input names it.
ZavListPtrZavFace Impl::GetFacesToOffset(int input) const {
  // The list named holds the faces of all inputs, and images found in it are not added. If input 1
  // names A, whose images are B and C, and input 2 names C, then input 1 yields A and B, while C
  // keeps the value of input 2. Patterns of the Iso building type add nothing.
  ZavListPtrZavFace faces, named;
  _Offsets.GetInputFaces(input, faces);
  _Offsets.GetAllInputFaces(named);
  ZavLiveBody* live = GetInputBody()->GetLiveBody();
  if (!live) return faces;
  ZavListPtrZavFace images;
  for (const auto& pattern : ZavDRepNavigator(live).GetCellManifoldPatternNavigators())
    if (pattern->GetPatternBuildingType() != ZavPatternBuilding_Iso)
      images.AppendIfAbsent(ZavRiloPatternUtilities::GetImageFacesEverywhere(*pattern, faces));
  faces.AppendIfAbsent(images.Difference(named));
  return faces;
}

void Impl::TreatmentBeforeRemoveFeature() {
  if (_Options.ChangesWholeDomain()) return;
  for (int i = 1; i <= _Offsets.GetNbInputs(); ++i) {
    const ZavListPtrZavFace faces = GetFacesToOffset(i);
    // Images found through patterns count as modified faces as well, though the caller did not
    // name them.
    _FacesToModify.AppendIfAbsent(faces);
    if (const ZavLiveBody* live = GetLiveBodyHox();
        live && ZavRiloPatternUtilities::AtLeastOneFaceBelongToPattern(faces, live))
      GetRemoveFeatureSettings().SetAllowPatternRemoveRedo(false);  // they would return as they were
  }
}

void Impl::CheckBeforeRemoveFeature() {
  ZavLiveBody* live = GetLiveBodyHox();
  if (!live) return;
  if (_Options.shell && ZavRiloPatternUtilities::AtLeastOneFaceBelongToPattern(GetInputFacesToModify(), live))
    ZAV_THROW(InvalidInternalData);  // an opening that the other instances would need, too
}

// Thin walls and small parts leave little room for fillets and chamfers to come off and return.
bool Impl::MayLeaveFeaturesInPlace() const {
  // Relies on _GivesSizes, so the answer holds only after CheckBeforeRun. GetWays, GetExpectation
  // and JudgeFurther all ask here, which keeps the ways that are tried in step with what is
  // expected of them.
  return !_Options.ChangesWholeDomain() && !_Options.upToSurface && !_GivesSizes;
}

std::vector<EditWay> Impl::GetWays() const {
  std::vector<EditWay> ways = ZavRiloShapeSingleModifyFaceImpl::GetWays();
  // Added at the end, behind the ways of the base class.
  if (MayLeaveFeaturesInPlace()) ways.push_back(&EditWays::StayInPlace);  // as for moves
  return ways;
}

// Flat faces go where a move along their normals would lead them.
Expectation Impl::GetExpectation() const {
  // The weaker answer: sizes may change, but nothing is claimed about where faces go.
  const Expectation roundOnes{.resizes = true};
  if (!MayLeaveFeaturesInPlace()) return roundOnes;
  Expectation expected{.knowsAll = true, .resizes = true};
  const ZavBody& body = *GetInputBody();
  for (int i = 1; i <= _Offsets.GetNbInputs(); ++i)
    for (ZavFace* face : GetFacesToOffset(i)) {
      ZavMathVector normal;
      // A single face that is not flat, or has no outward normal, drops all moves gathered so far.
      // With knowsAll set, a list that lacks one face would be a false promise.
      if (!face->GetSurface()->IsPlane() || !body.GetOutwardNormal(face, face->GetInnerParam(), normal))
        return roundOnes;
      // A value of 3 on a face with the unit normal (0, 0, 1) is expected as a move by (0, 0, 3);
      // a value of -3 leads the other way, into the material.
      expected.moves.push_back({{face}, ZavMathTransformation(normal * _Offsets.GetInputValue(i))});
    }
  return expected;
}

// Rounds that came off for the edit return as wide as before, though they were to be offset as well.
void Impl::JudgeFurther(ZavPersistentBody&, const ChangeReport& change, EditFaults& faults) {
  if (!MayLeaveFeaturesInPlace()) return;
  // Faces whose surface gives no radius, such as flat ones, never count as being as wide as
  // before.
  const auto isAsWide = [](const ZavFace* face, const ZavFace* now) {
    double before = 0, after = 0;
    return face->GetSurface()->GetRadius(before) && now->GetSurface()->GetRadius(after) && IsSameSize(before, after);
  };
  // Inputs of value 0 are replaced by an empty list, since an unchanged radius is right for them.
  // For the others, one image of the old width is enough to report the face.
  for (int i = 1; i <= _Offsets.GetNbInputs(); ++i)
    for (ZavFace* face : _Offsets.GetInputValue(i) == 0 ? ZavListPtrZavFace() : GetFacesToOffset(i))
      if (std::ranges::any_of(change.ImagesOf(face), [&](const ZavFace* now) { return isAsWide(face, now); }))
        faults.resized.AppendIfAbsent(face);
}

// --- The run ----------------------------------------------------------------------------------------------------

int Impl::RunAllPassZavRiloShapeOperator() {
  // Works on the body from which features may already have been taken off. Returns 0 with a result
  // and 1 without.
  ZavPersistentBody* body = GetInputPersistentBodyAfterRemove();
  if (!body || !body->GetBody()) return ZavHoxnull(), 1;
  _UpToSurfaceSuccess = false;
  ZavPersistentBody* result = nullptr;
  // The order decides when several options are set: a shell goes before a thick surface, and both
  // go before offsets and sizes.
  if (_Options.shell)
    result = RunShell(body);
  else if (_Options.thickSurface)
    result = RunThickSurface(body);
  else if (_GivesSizes)
    result = _MovesFaces ? RunSizesAndMoves(body) : GiveSizes(body);
  else
    result = RunThickness(body);
  // The skin is put on the body that the offset has left. PutSkin gives that body back when it
  // fails, so this step cannot turn a good offset into a failed run; GetUpToSurfaceSuccess tells
  // the difference.
  if (result && _Options.upToSurface && !_Options.ChangesWholeDomain()) result = RunUpToSurface(result);
  _Offsets.ResetValueSetFlags();
  SetResultBeforeRedoFeature(result);
  return result ? 0 : 1;
}

ZavListPtrZavFace Impl::GetFacesToOffset(int input, ZavPersistentBody* body) const {
  // Patterns are searched on the input body, and only then are the faces followed. Faces that have
  // no image in the other body drop out, so the list may be empty.
  return ZavPersistentUtilities::FollowFaces(GetFacesToOffset(input), GetInputPersistentBody(), body);
}

ZavPersistentBody* Impl::RunThickness(ZavPersistentBody* body) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  // All inputs go into one ZavThick and run together, each group of faces with its own value.
  ZavThick thick(GetFactory(), &data, body->GetBody());
  thick.SetBevelsFollow(FollowsInPlace());
  bool changes = false;
  for (int i = 1; i <= _Offsets.GetNbInputs(); ++i) {
    const ZavListPtrZavFace faces = GetFacesToOffset(i, body);
    if (faces.IsEmpty() || _Offsets.GetInputValue(i) == 0) continue;
    thick.Append(faces, _Offsets.GetInputValue(i));
    changes = true;
  }
  // Without anything to offset, the body itself is the result, so that values of 0 count as
  // success and not as a failed run.
  return changes ? GetLiveInfra().RunTopOperator(&thick, {body}, GetPersistentContext()) : body;
}

// So that later edits of one side of the wall reach the other one. Fillets of changing radius have no counterpart that
// could follow, unless they are the cones between leaning sides.
void Impl::RecordOffset(ZavPersistentBody* solid, double from, double to) {
  const ZavBody& body = *solid->GetBody();
  if (!body.GetLiveBody()) return;
  ZavListPtrZavFace kept;
  body.GetAllFaces(kept);
  // What remains are the walls: openings are followed to the new solid and taken out.
  kept.Remove(ZavPersistentUtilities::FollowFaces(GetFacesToModify(), GetInputPersistentBody(), solid));
  const auto varies = [&](const ZavFace* face) {
    ZavDeclarativeManifold* feature = body.GetLiveBody()->GetDeclarativeManifold(face);
    const ZavBoneFillet* fillet = feature ? feature->GetAsBoneFillet() : nullptr;
    return fillet && !fillet->IsConstant() && face->GetSurface()->GetCanonicalType() != ZavTypeId_Cone;
  };
  // Leaves the solid as it is, just without a record of the offset.
  if (kept.IsEmpty() || std::any_of(kept.begin(), kept.end(), varies)) return;
  ZavRiloInfra& infra = GetLiveInfra();
  // The walls are extracted into a body of their own, and the agent links to that. It needs its
  // manifolds before it is linked, hence the throw when they cannot be made.
  ZavPersistentBody* reference = infra.CreateExtractPersistentBody(solid, ZavListPtrZavCell(kept));
  if (infra.CreateManifolds(reference, nullptr, nullptr, ZavRiloInfra::Bodies{solid}) == E_FAIL)
    ZAV_THROW(InvalidInternalData);
  auto agent = std::make_unique<ZavCellManifoldOffsetCreator>(std::vector<double>{from, to}, &infra);
  agent->SetLinkedObject(reference);
  agent->mode = ZavCellManifoldOffsetCreator::Shell;
  SetOptionalDMAgent(std::move(agent));
}

ZavPersistentBody* Impl::RunShell(ZavPersistentBody* body) {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  // Sorts the two distances, so the caller may give them in either order: 3 and -1 become from =
  // -1 and to = 3.
  const auto [from, to] = std::minmax(_Options.offset1, _Options.offset2);
  ZavShellOperator shell(GetFactory(), &data, body->GetBody(), from, to);
  const ZavListPtrZavFace openings =
      ZavPersistentUtilities::FollowFaces(GetFacesToModify(), GetInputPersistentBody(), body);
  shell.SetOpenings(openings);
  ZavPersistentBody* hollow = infra.RunTopOperator(&shell, {body}, GetPersistentContext());
  // With from = 0 the faces outside the openings should all be found again in the hollow body.
  // Those that are not get a warning, but the result stands.
  if (hollow && from == 0) {  // the outside stays, but for what an opening alone has held
    ZavListPtrZavFace others, gone;
    body->GetBody()->GetAllFaces(others);
    for (ZavFace* face : others.Difference(openings))
      if (ZavPersistentUtilities::FollowFaces({face}, body, hollow).IsEmpty()) gone.Append(face);
    if (!gone.IsEmpty()) infra.SetLastWarning("TopOpInWarningFacesWithoutRoom", ZavListPtrZavCell(gone));
  }
  if (hollow && GetFYNProjectStatus(53)) RecordOffset(body, from, to);
  return hollow;
}

ZavPersistentBody* Impl::RunThickSurface(ZavPersistentBody* body) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto [from, to] = std::minmax(_Options.offset1, _Options.offset2);
  // Takes the whole body and the two distances; the selected faces play no part.
  ZavThickSurface thick(GetFactory(), &data, body->GetBody(), from, to);
  return GetLiveInfra().RunTopOperator(&thick, {body}, GetPersistentContext());
}

ZavPersistentBody* Impl::RunUpToSurface(ZavPersistentBody* body) {
  // Starts as true and is cleared by PutSkin at any failure. No later success sets it again, so
  // one skin out of three that fails makes the answer false, even if the other two are in place.
  _UpToSurfaceSuccess = true;
  ZavListPtrZavFace faces = GetFacesToModify();
  for (const auto& image : _Options.imagesOfSkin) {
    // Faces that have a skin of their own are served first and then taken off the list, so that
    // none is replaced twice. The rest get the common skin.
    const ZavListPtrZavFace own = faces.Intersection(image.faces);
    if (own.IsEmpty()) continue;
    body = PutSkin(body, own, image.skin);
    faces.Remove(own);
  }
  return faces.IsEmpty() ? body : PutSkin(body, faces, _Options.upToSurface);
}

// Where the skin cannot take the place of the faces, they stay as the offset has left them.
ZavPersistentBody* Impl::PutSkin(ZavPersistentBody* body, const ZavListPtrZavFace& replaced, ZavBody* skin) {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto sew = ZavCreateDynTrimSew(GetFactory(), &data, body->GetBody());
  // The body may come from the offset or from an earlier skin, so the faces are followed from the
  // input each time.
  const ZavListPtrZavFace faces = ZavPersistentUtilities::FollowFaces(replaced, GetInputPersistentBody(), body);
  sew->SetReplacement(faces, skin);
  ZavPersistentBody* result = infra.RunTopOperator(sew.get(), {body}, GetPersistentContext());
  // Reads result without a check, so it may be called only behind the test for null in the next
  // line.
  const auto stays = [&](const ZavFace* face) { return result->GetBody()->Contains(face); };
  // A face that is still in the body was not replaced. Such a half-done result is removed from the
  // infrastructure before the pointer to it is dropped.
  if (result && std::any_of(faces.begin(), faces.end(), stays)) infra.RemoveBody(result), result = nullptr;
  if (result) return result;
  _UpToSurfaceSuccess = false;
  // The failure has been dealt with by falling back, and its error must not stay behind as that of
  // the whole run.
  infra.CleanLastError();
  return body;
}

// A stopped preview shows the faces alone where they will be.
void Impl::RunOnlyMovingFacesForBestResult() {
  ZavfynLiveContext& context = GetLiveContextWithCheck();
  // A result that lacks only the redone features is closer to the end than loose faces, so it is
  // shown first.
  if (GetResultBeforeRedoFeature()) {
    context.SetBestResultPersistentBody(GetResultBeforeRedoFeature(), nullptr);
    return SetInterruptLevel(ZavRiloShapeInterruptLevel_StepSkipped);
  }
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavListPtrZavPersistentBody skins;
  // Each input is extracted from the untouched input body and offset by itself, without its
  // neighbours. Options that change the whole domain skip the loop and end with NoBestResult.
  for (int i = 1; i <= _Offsets.GetNbInputs() && !_Options.ChangesWholeDomain(); ++i) {
    ZavPersistentBody* skin =
        infra.CreateExtractPersistentBody(GetInputPersistentBody(), ZavListPtrZavCell(GetFacesToOffset(i)));
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const ZavTopData data(GetSoftwareConfiguration(), &journal);
    ZavThick thick(GetFactory(), &data, skin->GetBody());
    thick.SetDefaultOffsetValue(_Offsets.GetInputValue(i));
    if (ZavPersistentBody* moved = infra.RunTopOperator(&thick, {skin}, &context)) skins.Append(moved);
  }
  _Offsets.ResetValueSetFlags();
  if (skins.IsEmpty()) return SetInterruptLevel(ZavRiloShapeInterruptLevel_NoBestResult);
  // Lists count from 1, so skins[1] is the only one there is; several are merged, because the
  // context takes one body.
  context.SetBestResultPersistentBody(
      skins.Size() == 1 ? skins[1] : infra.CreateNewPersistentBodyByMergingPersistentBodyList(skins), nullptr);
  SetInterruptLevel(ZavRiloShapeInterruptLevel_AllMovingFaces);
}

// Values that programs gave names to are theirs: no offset may change them.
void Impl::CheckKnowledgeConsistencyWithNaming(const ZavListPtrZavBody& inputs, ZavLiveBody* result) {
  if (GetGlobalDRepModification()) return;  // wishes for values
  const ZavJexDRepLabelUtilities labels(GetSoftwareConfiguration());
  // Gives an empty pointer when the feature has no parameter with this key.
  const auto valueOf = [](ZavManifold* feature, int key) {
    for (const auto& parameter :
         ZavfynManifoldEditorUtilities::CreateParameters(ZavCast<ZavDeclarativeManifold>(feature)))
      if (parameter->GetKey() == key) return parameter;
    return SharedPtr<ZavManifoldParameter>();
  };
  for (const ZavBody* input : inputs) {
    ZavListPtrZavManifold named;
    if (input->GetLiveBody()) labels.GetPublishedManifoldList(input->GetLiveBody(), named);
    for (ZavManifold* feature : named) {
      std::vector<int> keys;
      labels.IsPublishedManifold(input->GetLiveBody(), feature, &keys);
      ZavManifold* now = labels.GetManifold(labels.GetDRepName(input->GetLiveBody(), feature), {result->GetBody()});
      for (const int key : keys) {
        const auto before = valueOf(feature, key), after = valueOf(now, key);
        // A value that was not there before cannot be broken. One that is missing from the result
        // counts as broken, just like one for which ReplicateValue returns true.
        if (!before || (after && !after->ReplicateValue(*before))) continue;
        ZavListPtrZavFace faces;
        ZavRiloShapeUtilities::GetFaces({feature}, faces);
        GetLiveInfra().SetLastError("TopOpInDirectEditApplicativeKnowledgeCst_ERR_8818", faces);
        ZAV_THROW(InternalOperator);
      }
    }
  }
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleThicknessFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  // The skin is an input as well, though it is not the body being edited.
  if (_Options.upToSurface) AddInputBody(_Options.upToSurface, 33);
  ZavRiloShapeSingleModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

// The order of the calls is the layout of the record, and the version tests keep older ones
// readable. Before version 6 there was one value for all faces: faces A and B with the value 2
// become the single offset {{A, B}, 2}, so that the loader finds offsets in either case.
void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  options.ExchangeFaces(record, faces);
  if (record.Before(6)) record.Length(value, "ThicknessValue");
  if (record.Since(2)) record.Object(options.upToSurface, "UpToSurfaceBodyTag");
  options.Exchange(record, 4);
  if (record.Since(6))
    record.Section(1, [&] { record.Items(offsets, "NbThicknessfaceInputData"); });
  else
    offsets = {{faces, value}};
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
  // The values stand in the member order of Inputs. The single value is 0, because the offsets
  // carry their own.
  ZavWriteLiveInputs(stream, Inputs{GetInputFacesToModify(), 0, _Options, _Offsets.GetInputsToRecord()}, *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleModifyFaceImpl::Dump(output);
  ZavDumpBanner(output, 29, "#     ThicknessFace            ");
  output << "\n";
  _Options.Dump(output);
  ZavDumpSelectedFaces(output, GetInputFacesToModify());
  _Offsets.Dump(output);
  output << "\n";
}
