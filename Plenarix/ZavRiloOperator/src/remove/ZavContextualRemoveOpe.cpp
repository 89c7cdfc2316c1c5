/*
 * Takes plain fillets and chamfers of the requested sizes off a body and keeps the followers with
 * which they can be put back. Compute recognises the features, lets SelectFaces split their faces
 * into those to remove and those to keep, and warns of the latter. The selection is then adjusted:
 * rounds that carry others are held back, corners are added and blunt facets added or dropped.
 * Remove runs the infra on what is left, and the outcome is sorted into _Removed and _Unremoved.
 * KeepFollowers wraps followers that come from _Infra, so _Infra has to live as long as they are
 * used.
 */
#include "ZavContextualRemoveOpe.h"

#include <algorithm>

#include "RibbonCorners.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepBehavior.h"
#include "ZavDeclarativeContext.h"
#include "ZavError.h"
#include "ZavHoxDiagnosis.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRecognizers.h"
#include "ZavRemoveFeatureResultData.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynRemoveFeatureSettings.h"

namespace {

// Borrows the live follower and does not own it; the pointer is good only while the infra it came
// from exists.
class ContextualFeatureFollower : public ZavIPJexContextualFeatureFollower {
 public:
  explicit ContextualFeatureFollower(ZavRiloContextualFeatureFollower* live) : _Live(live) {}
  bool GetLiveFollower(ZavRiloContextualFeatureFollower*& follower) const override {
    return (follower = _Live) != nullptr;
  }

 private:
  ZavRiloContextualFeatureFollower* _Live;
};

// A fillet that fails one of these tests ends up in toKeep and is warned of, whatever its radius.
bool IsPlainFillet(const ZavBoneFillet& fillet) {
  const ZavBoneFillet::Definition& is = fillet.GetDefinition();
  return is.kind == 1 && is.radiusType == 0 && is.sectionType == 0 && fillet.IsConstant() &&
         !is.firstSupports.IsEmpty() && !is.secondSupports.IsEmpty();
}

bool IsPlainChamfer(const ZavBoneChamfer& chamfer) {
  const ZavBoneChamfer::Definition& is = chamfer.GetDefinition();
  return (is.type == 0 || is.type == 2) && !is.firstSupports.IsEmpty() && !is.secondSupports.IsEmpty();
}

// One such face is enough for SelectFaces to keep the whole feature.
bool HasHoles(const ZavListPtrZavFace& faces) {
  return std::any_of(faces.begin(), faces.end(), [](const ZavFace* face) { return face->GetNbLoops() > 1; });
}

// Rounds that lean on nothing but each other, like those around the socket of a star screw: they are its wall, and
// without them the socket would be gone.
ZavListPtrZavDeclarativeManifold GetRoundsWithoutWalls(const ZavListPtrZavDeclarativeManifold& features) {
  ZavListPtrZavDeclarativeManifold rounds;
  for (ZavDeclarativeManifold* feature : features)
    if (feature->GetAsBoneFillet()) rounds.Append(feature);
  const auto leansOnWall = [&](const ZavDeclarativeManifold* round) {
    ZavListPtrZavCellManifold supports, others;
    ZavRiloBoneUtilities::GetSupports(round, supports, others);
    supports.Append(others);
    return std::any_of(supports.begin(), supports.end(), [&](const ZavCellManifold* support) {
      return !rounds.Contains(support->GetDeclarativeManifold());
    });
  };
  // Each pass drops the rounds that lean on something outside the list, which can expose others,
  // until a pass drops none. If B leans on A and A on a plane, the order B, A keeps B in the first
  // pass and drops A, the second drops B, and the third finds nothing. Starting from -1 makes the
  // first pass run.
  for (int before = -1; before != rounds.Size();) {
    before = rounds.Size();
    // Iterates over a copy, since rounds shrinks within the loop.
    for (ZavDeclarativeManifold* round : ZavListPtrZavDeclarativeManifold(rounds))
      if (leansOnWall(round)) rounds.Remove(round);
  }
  return rounds;
}

// Rounds that others lie on which stay and would have no way around the sharp corner.
ZavListPtrZavFace GetHeldByOthers(const ZavLiveBody& live, const ZavListPtrZavFace& selected) {
  ZavListPtrZavFace held;
  RibbonCorners::VisitRibbonsOn(selected, live, [&](const ZavFace* piece, ZavFace* carrier) {
    if (RibbonCorners::TurnsOnTheSpot(live, *piece, *carrier)) held.AppendIfAbsent(carrier);
  });
  // Holding a ribbon in part would leave the rest of it to be removed, so the held faces are
  // widened to whole ribbons.
  return RibbonCorners::WithWholeRibbons(live, held);
}

// Corners that go with two of their rounds at least: a smaller third one runs on from there.
ZavListPtrZavFace GetCornersBetween(const ZavLiveBody& live, const ZavListPtrZavFace& selected) {
  ZavListPtrZavDeclarativeManifold going;
  ZavListPtrZavJointFillet joints;
  ZavListPtrZavFace corners;
  ZavRiloShapeUtilities::GetDeclManifolds(selected, &live, going);
  for (ZavDeclarativeManifold* feature : going)
    if (const ZavBoneFillet* bone = feature->GetAsBoneFillet())
      ZavRiloFilletUtilities::GetJoints(bone, &live, joints, joints);
  for (const ZavJointFillet* joint : joints) {
    ZavListPtrZavBoneFillet bones;
    ZavRiloFilletUtilities::GetBones(joint, &live, bones);
    // A corner between three rounds is taken when two of them go and left when only one does.
    if (ZavListPtrZavDeclarativeManifold(bones).Intersection(going).Size() > 1) joint->GetFaces(corners);
  }
  return corners;
}

// The facet between three bevels goes with any of them, whatever its own size.
void ChooseBluntFacets(const ZavLiveBody& live, ZavListPtrZavFace& selected) {
  // candidates also takes the neighbours of the picked bevels, so that a facet of another size is
  // found.
  ZavListPtrZavFace bevels, candidates = selected, facets;
  for (ZavFace* face : selected)
    if (ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face); feature && feature->GetAsBoneChamfer())
      bevels.Append(face);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(bevels), live.GetBody(), candidates);
  for (ZavFace* face : candidates)
    if (RibbonCorners::IsBluntFacet(live, face)) facets.AppendIfAbsent(face);
  // Facets leave both lists first and come back only beside a picked bevel. Once out of bevels,
  // they cannot vouch for each other; a facet picked for its size alone, with none of its bevels
  // picked, stays out.
  selected.Remove(facets), bevels.Remove(facets);
  for (ZavFace* facet : facets) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(facet, live.GetBody(), around);
    if (!around.Intersection(bevels).IsEmpty()) selected.Append(facet);
  }
}

}  // namespace

ZavContextualRemoveOpe::ZavContextualRemoveOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
    : ZavBodyOperator(factory, data), _Input(body) {}

ZavContextualRemoveOpe::~ZavContextualRemoveOpe() = default;

// The caller gets plain pointers owned by _Followers; the next Compute destroys what they point
// to.
void ZavContextualRemoveOpe::GetContextualFeatureFollowers(Followers& followers) const {
  followers.clear();
  for (const auto& follower : _Followers) followers.push_back(follower.get());
}

// As a part that is to be simplified, which may have drafts, unless that is switched off. Other kinds of parts are not
// tried: none has limits within which more would be found.
ZavBody* ZavContextualRemoveOpe::Recognise() const {
  ZavTopData data(GetSoftwareConfiguration());
  // drafts and context are handed over by address and must outlive the run of op. With the setting
  // at 0 both stay empty and the recognition runs without them.
  ZavDeclarativeManifoldAgents drafts;
  SharedPtr<ZavDeclarativeContext> context;
  ZavHoxOutput::GetOut() << " :IndustryContext: ";
  if (ZavGetEnvInteger("K3R_Drop2_CONTEXT_DEFEATURING") != 0) {
    ZavHoxOutput::GetOut() << " ZavDeclarativeContextDefeaturing \n";
    context = SharedPtr<ZavDeclarativeContext>::Take(ZavDeclarativeContext::ZavCreateDeclarativeContext(
        ZavIndustry_Default, data.GetSoftwareConfiguration(), GetFactory()));
    auto agent = std::make_unique<ZavDraftAdvancedRecognizer>();
    agent->SetAllowRemoteNeutral(true);
    drafts.push_back(std::move(agent));
  }
  const auto op = ZavCreateAdvancedBRepToDRepOperator(GetFactory(), &data, _Input, ZavDRepBehavior::Defeaturing,
                                                      context.get(), 0, &drafts);
  // A failed run gives null, which makes Compute return null before anything is selected.
  return op && op->Run() == 0 ? op->GetResult() : nullptr;
}

// Faces by the kind of their feature: of fillets, of chamfers, of drafts.
struct ZavContextualRemoveOpe::Selection {
  // toRemove has no third list because SelectFaces puts drafts in toKeep. corners serves the trace
  // alone; Compute finds the corners to remove with GetCornersBetween.
  ZavListPtrZavFace toRemove[2], toKeep[3], corners;

  void Trace(ZavHoxOutput& output) const {
    static constexpr const char* Kinds[] = {"Fillet", "Chamfer", "Draft"};
    const auto list = [&](const char* kind, const char* which, const ZavListPtrZavFace& faces) {
      output << " :Recog" << kind << "Faces" << which << ": ";
      for (const ZavFace* face : faces) output << face->GetTag() << " ";
    };
    for (const int kind : {0, 1, 2}) list(Kinds[kind], "NOT_ToRemove", toKeep[kind]);
    ZavListPtrZavFace rounds = toRemove[0];
    rounds.Append(corners);
    list(Kinds[0], "ToRemove", rounds), list(Kinds[1], "ToRemove", toRemove[1]);
  }
  void TraceCounts(ZavHoxOutput& output, int nbFilletFollowers, int nbChamferFollowers) const {
    output << " :NbFilletsRecog: " << toRemove[0].Size() << " :NbChamfersRecog: " << toRemove[1].Size()
           << " :NbDraftsRecog: 0  :NbFilletFollowers: " << nbFilletFollowers
           << " :NbChamferFollowers: " << nbChamferFollowers << "\n";
  }
};

// Features that cannot be handled at all are kept; those of other sizes are none of the caller's business.
ZavContextualRemoveOpe::Selection ZavContextualRemoveOpe::SelectFaces(const ZavBody& body) const {
  Selection selection;
  ZavListPtrZavDeclarativeManifold features;
  body.GetLiveBody()->GetDeclarativeManifolds(features);
  // Found over the whole body before the loop, since whether a round leans on a wall depends on
  // the other rounds.
  const ZavListPtrZavDeclarativeManifold withoutWalls = GetRoundsWithoutWalls(features);
  for (ZavDeclarativeManifold* feature : features) {
    const ZavBoneFillet* fillet = feature->GetAsBoneFillet();
    const ZavBoneChamfer* chamfer = feature->GetAsBoneChamfer();
    if (feature->GetAsJointFillet()) feature->GetFaces(selection.corners);
    if (!fillet && !chamfer && !feature->GetAsDraftManifold()) continue;
    const int kind = fillet ? 0 : chamfer ? 1 : 2;
    ZavListPtrZavFace faces;
    feature->GetFaces(faces);
    // False for a draft, which is therefore kept.
    const bool isPlain = fillet ? IsPlainFillet(*fillet) : chamfer && IsPlainChamfer(*chamfer);
    if (!isPlain || HasHoles(faces) || withoutWalls.Contains(feature)) {
      selection.toKeep[kind].AppendIfAbsent(faces);
      continue;
    }
    // A chamfer of type 2 is judged by its first value alone, one of type 0 needs both: with
    // _Lengths of 1 and 2, values 1 and 2 fit, while 1 and 3 do not.
    const bool fits =
        fillet ? _Radii.Contains(fillet->GetRadius())
               : _Lengths.Contains(chamfer->GetDefinition().firstValue) &&
                     (chamfer->GetDefinition().type == 2 || _Lengths.Contains(chamfer->GetDefinition().secondValue));
    if (fits) selection.toRemove[kind].AppendIfAbsent(faces);
  }
  // Faces that look like chamfers of a requested length but belong to no recognised ribbon are not
  // removed; they go to toKeep, so that the caller hears of them.
  for (const auto& [face, length, width] : ZavRiloChamferUtilities::FindLikely(body))
    if (_Lengths.Contains(length) && !ZavRiloBoneUtilities::IsRibbon(body.GetLiveBody()->GetDeclarativeManifold(face)))
      selection.toKeep[1].AppendIfAbsent(face);
  return selection;
}

void ZavContextualRemoveOpe::WarnOfKept(const ZavListPtrZavFace& faces) {
  if (GetWarningMode() == ZavExtTopOperator::NoWarnings) return;
  const auto warning = SharedPtr<ZavHoxDiagnosis>::Take(new ZavHoxDiagnosis("TopOpIntInvalidInput"));
  warning->SetLocation(
      {ZavPersistentUtilities(GetFactory(), GetSoftwareConfiguration()).CreateBodyFromCellPack(faces)});
  RequireExtensible()->AppendWarning(warning.get());
}

// The body itself where nothing comes off.
ZavBody* ZavContextualRemoveOpe::Remove(ZavBody* recognised, const ZavListPtrZavFace& all,
                                        ZavRemoveFeatureResultData& outcome) {
  ZavHoxOutput& output = ZavHoxOutput::GetOut();
  ZavDRepBehavior defeaturing(nullptr, ZavDRepBehavior::Defeaturing);
  // Replaces the infra of an earlier run, to whose followers the old wrappers pointed; Compute has
  // cleared those by now.
  _Infra = std::make_unique<ZavRiloInfra>(*GetFactory(), GetSoftwareConfiguration());
  ZavPersistentBody* input = _Infra->AppendInputBody(recognised);
  _Infra->SetMorvanexMode(true);  // keeps every follower
  _Infra->SetDRepBehavior(&defeaturing);
  ZavListPtrZavPersistentFace faces;
  _Infra->GetListOfPersistentFacesInContainer(all, input, faces);
  ZavfynRemoveFeatureSettings settings(1);
  settings.SetMainOptions(true, false, true, false);
  settings.SetStraightRemoval(true);  // ribbons that lean on these stay
  // Stays the answer if the removal gives null, gives a null body or throws an error other than an
  // interruption.
  ZavBody* result = recognised;
  try {
    // With no faces left the input goes straight through, outcome stays uncomputed and the journal
    // gets nothing.
    ZavPersistentBody* bared =
        faces.IsEmpty() ? input : _Infra->RemoveFeature(input, faces, settings, nullptr, &outcome);
    if (!bared) output << "Remove Fillet & Chamfer Failed\n";
    if (bared == input) output << "Nothing changed in Remove Filet & Chamfer\n";
    if (bared && bared->GetBody()) result = bared->GetBody();
    if (bared && bared != input && GetJournal()) _Infra->FillHoxJournal(bared, GetJournal(), {input});
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
  }
  // defeaturing is local while _Infra outlives this call, so the pointer is taken back.
  _Infra->SetDRepBehavior(nullptr);
  return result;
}

// How many fillets and chamfers they put back.
std::pair<int, int> ZavContextualRemoveOpe::KeepFollowers() {
  ZavRiloInfra::Followers followers;
  _Infra->GetContextualFeatureFollowers(followers);
  // The infra's last follower comes first, which reverses the order for whoever puts the features
  // back.
  followers.Reverse();
  int nbFillets = 0, nbChamfers = 0;
  for (ZavRiloContextualFeatureFollower* follower : followers) {
    _Followers.push_back(std::make_unique<ContextualFeatureFollower>(follower));
    const ZavRiloBoneFollower* ribbon = follower->GetAsBoneFollower();
    if (ribbon && ribbon->GetBoneManifold()) ++(ribbon->GetBoneManifold()->GetAsBoneFillet() ? nbFillets : nbChamfers);
  }
  return {nbFillets, nbChamfers};
}

ZavBody* ZavContextualRemoveOpe::Compute() {
  _Result = nullptr;
  _Followers.clear();
  for (int kind : {0, 1}) _Removed[kind].RemoveAll(), _Unremoved[kind].RemoveAll();
  ZavBody* recognised = Recognise();
  if (!recognised) return ZavHoxnull(), nullptr;
  ZavHoxOutput& output = ZavHoxOutput::GetOut();
  const Selection selection = SelectFaces(*recognised);
  selection.Trace(output);
  ZavListPtrZavFace all, kept;
  for (const ZavListPtrZavFace& faces : selection.toRemove) all.Append(faces);
  for (const ZavListPtrZavFace& faces : selection.toKeep) kept.AppendIfAbsent(faces);
  if (!kept.IsEmpty()) WarnOfKept(kept);
  // _Result stays null here, unlike after Remove, which gives the recognised body when nothing
  // comes off.
  if (all.IsEmpty()) return selection.TraceCounts(output, 0, 0), nullptr;
  // The order matters: held rounds leave first, so that GetCornersBetween counts only rounds still
  // to go, and the facets are settled last, on the final bevels.
  const ZavListPtrZavFace held = GetHeldByOthers(*recognised->GetLiveBody(), all);
  all.Remove(held);
  all.AppendIfAbsent(GetCornersBetween(*recognised->GetLiveBody(), all));
  ChooseBluntFacets(*recognised->GetLiveBody(), all);

  ZavRemoveFeatureResultData outcome;
  _Result = Remove(recognised, all, outcome);
  ZavListPtrZavFace gone, left, corners;
  outcome.GetInputBodyRemovedSuccessFaceList(gone);
  outcome.GetInputBodyRemovedFailureFaceList(left);
  outcome.GetInputBodyAdditionalRemovedFaceList(corners);
  for (int kind : {0, 1}) {
    const ZavListPtrZavFace& selected = selection.toRemove[kind];
    _Removed[kind] = selected.Intersection(gone);
    // If the removal did not get to report, the whole selection counts as unremoved. Otherwise,
    // with a gone, b left and c held, _Removed gets a and _Unremoved gets b and c.
    _Unremoved[kind] = outcome.IsComputed() ? selected.Intersection(left) : selected;
    _Unremoved[kind].AppendIfAbsent(selected.Intersection(held));
  }
  // Corners were not selected by size; they are booked under fillets.
  _Removed[0].AppendIfAbsent(corners);
  const auto [nbFillets, nbChamfers] = KeepFollowers();
  selection.TraceCounts(output, nbFillets, nbChamfers);
  return _Result;
}

std::unique_ptr<ZavContextualRemoveOpe> ZavCreateContextualRemoveOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavBody* body) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavContextualRemoveOpe>(factory, data, body);
}
