/*
 * Leans faces of a body by an angle about a neutral element. Given drafts are stored in _Drafts;
 * before the run, further ones are derived for pattern instances and for rounds between leaning
 * sides. The run then turns each entry into a domain for one draft operator, creates the draft
 * features from its journal, notes how faces leaned before, warns of drafts that merge and may cut
 * the result off at limits. The records at the end also read older layouts that began with a
 * single draft.
 */
#include "ZavRiloShapeSingleDraftFaceImpl.h"

#include <algorithm>
#include <cmath>

#include "OperatorIdentifiers.h"
#include "ZavDRepNavigator.h"
#include "ZavDraftManifoldCreatorInfraContext.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavIPJexDynAdvancedDraft.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavMathTransformation.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloDraftUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynFaceUtil.h"
#include "ZavfynProjectPilot.h"

using Impl = ZavRiloShapeSingleDraftFaceImpl;
using Input = ZavfynDraftInputData;

Impl::ZavRiloShapeSingleDraftFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                      ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration), _Drafts(*GetInputBodyWithCheck(), this) {
  SetRemoveRedoInternalRibbonOfUserSelection(true);
}

Impl::ZavRiloShapeSingleDraftFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                      ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra), _Drafts(*GetInputBodyWithCheck(), this) {
  SetRemoveRedoInternalRibbonOfUserSelection(true);
}

void Impl::AppendInputDomain(const Input::Data& domain) {
  // On any other return value the faces to modify stay as they are. Drafts given from outside are
  // appended with true, those that the run derives itself with false.
  if (_Drafts.AppendDraftInputData(domain, true) != 1) return;
  ZavListPtrZavFace faces;
  // Entries count from 1, so the count is also the index of the draft just appended.
  _Drafts.GetDraftInputData(_Drafts.GetNbDraftInputData())->GetFacesToDraft(faces);
  // Only faces not yet listed are added to the input faces, while _FacesToModify filters
  // duplicates itself.
  AddInputFacesToModify(faces.Difference(GetInputFacesToModify()));
  _FacesToModify.AppendIfAbsent(faces);
}

// --- The run ----------------------------------------------------------------------------------------------------

// A wall stays as thick as it is only when both of its sides lean.
void Impl::CheckBeforeRemoveFeature() {
  if (GetLiveBodyHox())
    RefuseOnOffsets(
        ZavListPtrZavCell(ZavRiloOffsetUtilities::GetSingleSides(*GetLiveBodyHox(), GetInputFacesToModify())));
}

void Impl::TreatmentBeforeRemoveFeature() {
  // Faces that leaned before change all the same, and so do the features around them.
  for (ZavFace* face : GetInputFacesToModify()) {
    const ZavLiveBody* live = GetLiveBodyHox();
    ZavDeclarativeManifold* feature = live ? live->GetDeclarativeManifold(face) : nullptr;
    if (feature && feature->GetAsDraftManifold()) _FacesToModify.AppendIfAbsent(face);
  }
  // Patterns come first: the drafts they append are then among those whose rounds LeanRoundsAlong
  // looks for, so rounds on the other instances lean as well.
  RepeatDraftsOnPatterns();
  LeanRoundsAlong();
}

// Rounds between sides that lean already do so, too, as cones: they get the new angle as their sides do.
void Impl::LeanRoundsAlong() {
  if (!GetLiveBodyHox()) return;
  // The count is taken once, because the loop appends to the same list and would otherwise go over
  // its own round drafts.
  for (int i = 1, given = _Drafts.GetNbDraftInputData(); i <= given; ++i) {
    // A copy, so the rounds take over angle, pulling direction and neutral element from their
    // sides; only the faces are replaced.
    Input::Data draft = _Drafts.GetDraftInputData(i)->GetData();
    ZavListPtrZavFace sides;
    _Drafts.GetDraftInputData(i)->GetFacesToDraft(sides);
    ZavListPtrZavDeclarativeManifold rounds;
    ZavRiloDraftUtilities::GetRoundsLeaningBetween(sides, draft.pullingDirection, GetInputBody(), rounds);
    draft.faces.RemoveAll();
    for (const ZavDeclarativeManifold* round : rounds) round->GetFaces(draft.faces);
    AppendIgnoredManifoldsToRFSettings(ZavListPtrZavManifold(rounds));
    _FacesToModify.AppendIfAbsent(draft.faces);
    // Rounds that were picked already belong to this draft and must not get a second one. They
    // were still added to _FacesToModify above.
    draft.faces.Remove(sides);  // picked ones
    if (!draft.faces.IsEmpty()) _Drafts.AppendDraftInputData(draft, false);
  }
}

// Instances of a pattern stay equal: what leans on one of them leans on all.
void Impl::RepeatDraftsOnPatterns() {
  ZavLiveBody* live = GetLiveBodyHox();
  if (!live) return;
  for (const auto& pattern : ZavDRepNavigator(live).GetCellManifoldPatternNavigators()) {
    if (pattern->GetPatternBuildingType() == ZavPatternBuilding_Iso) continue;
    // The count is fixed within one pattern but read anew for the next, so copies made for one
    // pattern are repeated by another that holds them. With one draft and a first pattern of three
    // instances, the second pattern starts from three drafts.
    for (int i = 1, given = _Drafts.GetNbDraftInputData(); i <= given; ++i)
      for (short instance = 0; instance < pattern->GetNumberOfInstances(); ++instance) {
        Input::Data draft = _Drafts.GetDraftInputData(i)->GetData();
        ZavListPtrZavFace faces, neutralFaces;
        const short from = ZavRiloPatternUtilities::GetImageFacesFromFaces(*pattern, draft.faces, instance, faces);
        // A negative index means that the draft does not touch this pattern.
        if (from < 0) continue;
        GetRemoveFeatureSettings().SetAllowPatternRemoveRedo(false);  // they would return as they were
        // Drops faces that already lean by request, which includes the instance the draft was
        // given on. For a draft on instance 0 of three, instance 0 falls out here and 1 and 2 each
        // get a copy.
        faces.Remove(GetInputFacesToModify());
        if (faces.IsEmpty()) continue;
        ZavRiloPatternUtilities::GetImageFacesFromFaces(*pattern, draft.neutralFaces, instance, neutralFaces);
        ZavListPtrZavEdge neutralWire;
        for (const ZavEdge* edge : draft.neutralWire)
          ZavRiloPatternUtilities::GetImageEdgesFromEdge(*pattern, edge, instance, neutralWire);
        // Leads from the instance that holds the given faces to the current one. Pulling direction
        // and neutral plane have to go through it, or a turned instance would lean the wrong way.
        const ZavMathTransformation move = pattern->GetTransformation(from, instance);
        draft.faces = faces;
        draft.pullingDirection = move * draft.pullingDirection;
        if (!neutralFaces.IsEmpty()) draft.neutralFaces = neutralFaces;  // else all instances stand on the same
        draft.neutralWire = neutralWire;
        if (draft.neutralPlane) draft.neutralPlane = move * *draft.neutralPlane;
        _Drafts.AppendDraftInputData(draft, false);
        AddInputFacesToModify(faces);
        _FacesToModify.AppendIfAbsent(faces);
      }
  }
}

// Leaves both lists as they came; the instances get drafts of their own in RepeatDraftsOnPatterns.
void Impl::ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator&, ZavListPtrZavCell&, std::vector<short>&) {}

// Flat faces that now lie in one plane with an older draft beside them are one with it from here on.
void Impl::WarnOfMergedDrafts(ZavPersistentBody* before, const ZavListPtrZavFace& drafted, ZavPersistentBody* after) {
  // Two flat faces that meet smoothly lie in one plane. So the smooth neighbours of the new flat
  // drafts are gathered on the result, and each flat face of an older draft is traced there to see
  // whether it is among them. The body itself is not changed.
  const ZavLiveBody* live = before->GetBody()->GetLiveBody();
  if (!live) return;
  ZavListPtrZavFace images, flat, beside, all;
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(drafted, before, after, images);
  for (ZavFace* face : images)
    if (face->GetSurface()->IsPlane()) flat.Append(face);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(flat, after->GetBody(), beside);
  before->GetBody()->GetAllFaces(all);
  const bool joins = std::any_of(all.begin(), all.end(), [&](ZavFace* face) {
    ZavDeclarativeManifold* feature = drafted.Contains(face) ? nullptr : live->GetDeclarativeManifold(face);
    if (!feature || !feature->GetAsDraftManifold() || !face->GetSurface()->IsPlane()) return false;
    ZavListPtrZavFace now;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, before, after, now);
    return !now.Intersection(beside).IsEmpty();
  });
  if (joins) GetLiveInfra().SetLastWarning("TopOpInWarningLiveDraftMergedDrafts_WNG_8816", ZavListPtrZavCell());
}

// Faces that leaned before they became a draft: whoever takes it off again gets them back as they were.
void Impl::RememberOldLeans(ZavPersistentBody* before, const FYNDraftDomain& domain, ZavPersistentBody* after) {
  // Needs the features of the result, so it must run after CreateManifolds. The old live body is
  // read without a test; the run calls this only when there is one.
  const ZavLiveBody *old = before->GetBody()->GetLiveBody(), *live = after->GetBody()->GetLiveBody();
  for (const auto& ribbon : domain.ribbons)
    for (ZavFace* face : ribbon.faces) {
      ZavListPtrZavFace now;
      ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, before, after, now);
      ZavDeclarativeManifold* feature = now.IsEmpty() ? nullptr : live->GetDeclarativeManifold(now[1]);
      ZavDraftManifold* draft = feature ? feature->GetAsDraftManifold() : nullptr;
      ZavDeclarativeManifold* former = old->GetDeclarativeManifold(face);
      ZavMathVector normal;
      if (!draft || !face->GetSurface()->IsPlane() ||
          !before->GetBody()->GetOutwardNormal(face, face->GetInnerParam(), normal))
        continue;
      // A face that was a draft before hands on its stored undrafted state, so that taking off the
      // new draft does not stop at the old one. Otherwise the lean is measured: an upright face
      // has a normal square to the pulling direction, product 0, and nothing is stored. At 5
      // degrees the product is about 0.087 and its arcsine gives 0.087 radians. The clamp keeps
      // rounding errors from pushing the value outside what asin accepts.
      if (former && former->GetAsDraftManifold()) {
        draft->SetUndrafted(former->GetAsDraftManifold()->GetUndrafted());
      } else if (const double angle = std::asin(std::clamp(normal * ZavMathVector(domain.pulling), -1.0, 1.0));
                 std::abs(angle) > 1e-6) {
        ZavRiloDraftUtilities::SetRemoveDraftData(draft, domain.pulling, angle);
      }
    }
}

// Chamfers follow leaning faces, but rounds would become cones, picked ones, too.
bool Impl::MayLeaveFeaturesInPlace() const {
  const ZavLiveBody* live = GetInputBody()->GetLiveBody();
  if (!live) return false;
  ZavListPtrZavFace beside;
  ZavRiloShapeUtilities::GetAdjacentFaces(GetFacesToModify(), GetInputBody(), beside);
  beside.Append(GetFacesToModify());
  // A single ribbon other than a chamfer, on the modified faces or right beside them, is enough
  // for a no.
  return std::none_of(beside.begin(), beside.end(), [&](const ZavFace* face) {
    const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(face);
    return ZavRiloBoneUtilities::IsRibbon(feature) && !feature->IsATypeOf(ZavTypeId_BoneChamfer);
  });
}

// The neutral faces; of a wire those beside it that do not lean.
static ZavListPtrZavFace GetHinge(const ZavBody& neutral, const ZavListPtrZavFace& leaning, const ZavBody& body) {
  ZavListPtrZavFace faces;
  ZavListPtrZavEdge wire;
  neutral.GetAllFaces(faces);
  if (!faces.IsEmpty()) return faces;
  neutral.GetAllEdges(wire);
  for (const ZavEdge* edge : wire) body.GetBnddFaces(edge, faces);
  // Neighbouring edges share faces. For the four edges around a flat top, the top is met four
  // times and kept once, while the leaning sides are taken out below.
  faces.RemoveDuplicates();
  return faces.Difference(leaning);
}

// Rounds that have come off lean as the sides between which they return. Without such a side they would stay upright.
static bool LeanWithOthers(const ZavListPtrZavFace& rounds, const ZavListPtrZavFace& leaning, const ZavBody* body) {
  ZavListPtrZavFace beside;
  // The rounds themselves are left out of the result, since several in a row touch each other
  // smoothly and would count as their own sides.
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(rounds, body, beside);
  return !beside.Difference(rounds).Intersection(leaning).IsEmpty();
}

int Impl::RunAllPassZavRiloShapeOperator() {
  // The body from which features have already been removed, so picked faces may no longer be on
  // it.
  ZavPersistentBody* body = GetInputPersistentBodyAfterRemove();
  if (!body || !body->GetBody() || _Drafts.GetNbDraftInputData() == 0) return ZavHoxnull(), 1;
  ZavRiloInfra& infra = GetLiveInfra();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto op = ZavPJexCreateDynAdvancedDraft(GetFactory(), &data, body->GetBody());
  op->SetInitialFacePropagation(options.propagates);
  op->SetBevelsFollow(FollowsInPlace());
  std::vector<FYNDraftDomain> drafted;
  for (int i = 1; i <= _Drafts.GetNbDraftInputData(); ++i) {
    const auto domain = _Drafts.GetDraftInputData(i)->CreateDynDraftDescription(body);
    // One entry without a description stops the whole run; none is skipped.
    if (!domain) ZAV_THROW(InvalidInternalData);
    op->Append(*domain);
    const ZavDynDraftAngle& angle = domain->ribbon.angle;
    ZavListPtrZavFace given;
    _Drafts.GetDraftInputData(i)->GetFacesToDraft(given);
    // No faces left on this body means that the given ones came off with their feature. That is
    // fine if they return between leaning sides, which has to be looked up on the input body, as
    // only there they still exist.
    if (angle.faces.IsEmpty() && !LeanWithOthers(given, _FacesToModify, GetInputBody()))
      return infra.SetLastError("TopOpIntBadTopology", ZavListPtrZavCell(given)), 1;
    ZavListPtrZavFace neutral;
    if (domain->neutralBody) neutral = GetHinge(*domain->neutralBody, angle.faces, *body->GetBody());
    // Dividing by the radian constant turns the angle into degrees for the feature description:
    // 0.0873 / 0.01745 is about 5.
    drafted.push_back(
        {domain->pullingDirection, {{angle.angle / ZavDegreeToRadian, angle.faces}}, neutral, domain->neutralPlane});
  }
  ZavPersistentBody* result = infra.RunTopOperator(op.get(), {body}, GetPersistentContext());
  if (result && body->GetBody()->GetLiveBody()) {
    auto agent = std::make_unique<ZavDraftManifoldCreatorInfraContext>();
    // Has to follow the run, as the journal is filled only then.
    agent->SetCreationJournal(&journal, drafted);
    infra.AddAgent(std::move(agent));
    if (infra.CreateManifolds(result, nullptr, GetPersistentContext(), ZavRiloInfra::Bodies{body}) == E_FAIL)
      ZAV_THROW(InvalidInternalData);
    // Uses the draft features that CreateManifolds has just made.
    for (const FYNDraftDomain& domain : drafted) RememberOldLeans(body, domain, result);
  }
  if (result && GetWeekVersioning("Warning_Draft_Merge"))
    for (const FYNDraftDomain& domain : drafted)
      for (const auto& ribbon : domain.ribbons) WarnOfMergedDrafts(body, ribbon.faces, result);
  // Limits are applied once: here, against the body after removal, or in RepeatOnOtherInstances
  // when EndsAtLast() holds. A null from EndAtLimits makes the run fail.
  if (result && !options.limits.empty() && !EndsAtLast()) result = EndAtLimits(*body, *result);
  SetResultBeforeRedoFeature(result);
  return result ? 0 : 1;
}

ZavPersistentBody* Impl::EndAtLimits(ZavPersistentBody& before, ZavPersistentBody& after) {
  // A journal of its own, so the entries of the draft run do not mix with those of the limiting
  // step.
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  ZavTopEndAtSkins limit(GetFactory(), &data, before.GetBody(), after.GetBody(), options.limits);
  ZavPersistentBody* result = GetLiveInfra().RunTopOperator(&limit, {&before, &after}, GetPersistentContext());
  // The limiting step makes another new body, so the features have to be created once more, this
  // time from the drafted one.
  if (result && after.GetBody()->GetLiveBody() &&
      GetLiveInfra().CreateManifolds(result, nullptr, GetPersistentContext(), ZavRiloInfra::Bodies{&after}) == E_FAIL)
    ZAV_THROW(InvalidInternalData);
  return result;
}

void Impl::RepeatOnOtherInstances(ZavPersistentBody*& body) {
  ZavRiloShapeSingleModifyFaceImpl::RepeatOnOtherInstances(body);
  // Comes after the base class's repetition so that the limits act on what it leaves, and compares
  // with the original input rather than with the body after removal.
  if (!options.limits.empty() && body && EndsAtLast()) body = EndAtLimits(*GetInputPersistentBody(), *body);
}

void Impl::GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas) {
  // One area for each draft, including those derived for patterns and rounds once they have been
  // appended.
  for (int i = 1; i <= _Drafts.GetNbDraftInputData(); ++i)
    areas.push_back(ZavListPtrZavCell(_Drafts.GetDraftInputData(i)->GetData().faces));
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleDraftFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavListPtrZavFace neutral;
  _Drafts.GetInitialNeutralFaces(neutral);
  for (ZavFace* face : neutral) AddInputObject(face);
  ZavRiloShapeSingleModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

void ZavRiloShapeDraftOptions::Exchange(ZavOperatorRecord& record) {
  // The order of the calls is the layout of the record, so new entries may not be put between
  // existing ones.
  record.Option(propagates, "InitialFacePropag", true);
  record.OptionalSection(!limits.empty(), "Limiting", [&] {
    // Passes in the present size and takes on the size it gets back, so the same lines serve for
    // writing and reading.
    limits.resize(record.Count(static_cast<int>(limits.size()), ""));
    for (ZavEditLimit& limit : limits) {
      record.Object(limit.body);
      record.Short(limit.side, "");
      record.Flag(limit.grows, "");
      if (!limit.body) ZAV_THROW(InvalidInputData);
    }
  });
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  // Records from 4 on hold the list of drafts directly; older ones start with a single draft. The
  // options follow in both cases.
  record.Since(4) ? ZavExchangeRunInputs(record, drafts) : ReadFirstDraft(record);
  options.Exchange(record);
}

void Impl::Inputs::ReadFirstDraft(ZavOperatorRecord& record) {
  Input::Data only;  // older records begin with a single draft
  record.CountedObjects(only.faces, "NbFacesToDraft");
  record.Double(only.angle, "Angle");
  // Values that are not used are read all the same, since the following entries can only be found
  // by going past them.
  int isGiven = 0, unused = 0;
  record.Short(isGiven, "");
  if (isGiven) record.Any(only.pullingDirection);
  record.Long(unused, "");
  record.CountedObjects(only.neutralFaces, "");
  // Cleared so that the answer for the direction cannot stand in for that of the plane.
  isGiven = 0;
  record.Short(isGiven, "");
  ZavMathPlane plane;
  if (isGiven) record.Plane(plane);  // of no effect
  if (record.Since(2)) record.Objects(only.neutralWire);
  if (record.Since(3)) {
    // From 3 on the full list follows, and the single draft read so far is dropped. Records before
    // 3 go on below.
    record.Section(1, [&] { record.Items(drafts, "nbDraftInputData"); });
    return;
  }
  if (only.faces.Contains(nullptr) || only.neutralFaces.Contains(nullptr)) ZAV_THROW(InvalidInputData);
  // Neutral faces win over a neutral wire when a record has both. A draft with neither is left out
  // without an error, whereas a null face throws.
  if (!only.neutralFaces.IsEmpty()) only.neutralWire.RemoveAll();
  if (only.HasNeutral()) drafts.push_back(only);
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
  // Stands after the base class's part; Inputs::Exchange decides the layout.
  ZavWriteLiveInputs(stream, Inputs{_Drafts.GetInitialInputs(), options}, *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleModifyFaceImpl::Dump(output);
  ZavDumpBanner(output, 29, "#     Single DraftFace Ope    ");
  output << "\n";
  _Drafts.Dump(output);
  output << "\n";
}
