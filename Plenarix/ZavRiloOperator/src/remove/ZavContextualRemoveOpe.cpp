#include "ZavContextualRemoveOpe.h"

#include <algorithm>

#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavHoxDiagnosis.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRecognizers.h"
#include "ZavRemoveFeatureResultData.h"
#include "ZavRiloInfra.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynRemoveFeatureSettings.h"

namespace {

class ContextualFeatureFollower : public ZavIPJexContextualFeatureFollower {
 public:
  explicit ContextualFeatureFollower(ZavRiloContextualFeatureFollower* live) : _Live(live) {}
  bool GetLiveFollower(ZavRiloContextualFeatureFollower*& follower) const override {
    return (follower = _Live) != nullptr;
  }

 private:
  ZavRiloContextualFeatureFollower* _Live;
};

bool IsPlainFillet(const ZavBoneFillet& fillet) {
  const ZavBoneFillet::Definition& is = fillet.GetDefinition();
  return is.kind == 1 && is.radiusType == 0 && is.sectionType == 0 && fillet.IsConstant() &&
         !is.firstSupports.IsEmpty() && !is.secondSupports.IsEmpty();
}

bool IsPlainChamfer(const ZavBoneChamfer& chamfer) {
  const ZavBoneChamfer::Definition& is = chamfer.GetDefinition();
  return (is.type == 0 || is.type == 2) && !is.firstSupports.IsEmpty() && !is.secondSupports.IsEmpty();
}

bool HasHoles(const ZavListPtrZavFace& faces) {
  return std::any_of(faces.begin(), faces.end(), [](const ZavFace* face) { return face->GetNbLoops() > 1; });
}

}  // namespace

ZavContextualRemoveOpe::ZavContextualRemoveOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
    : ZavBodyOperator(factory, data), _Input(body) {}

ZavContextualRemoveOpe::~ZavContextualRemoveOpe() = default;

void ZavContextualRemoveOpe::GetContextualFeatureFollowers(Followers& followers) const {
  followers.clear();
  for (const auto& follower : _Followers) followers.push_back(follower.get());
}

// Drafts too, where the rules for some kind of part are to be followed: all of these know drafts.
ZavBody* ZavContextualRemoveOpe::Recognise() const {
  ZavTopData data(GetSoftwareConfiguration());
  ZavDeclarativeManifoldAgents drafts;
  if (ZavGetEnvInteger("K3R_Drop2_CONTEXT_DEFEATURING") != 0) {
    auto agent = std::make_unique<ZavDraftAdvancedRecognizer>();
    agent->SetAllowRemoteNeutral(true);
    drafts.push_back(std::move(agent));
  }
  const auto op = ZavCreateAdvancedBRepToDRepOperator(GetFactory(), &data, _Input, ZavDRepBehavior::Defeaturing,
                                                      nullptr, 0, &drafts);
  return op && op->Run() == 0 ? op->GetResult() : nullptr;
}

// Features that cannot be handled at all are named; those of other sizes are none of the caller's business.
void ZavContextualRemoveOpe::SelectFaces(const ZavBody& body, ZavListPtrZavFace (&selected)[2]) {
  ZavListPtrZavFace kept;
  ZavListPtrZavDeclarativeManifold features;
  body.GetLiveBody()->GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features) {
    const ZavBoneFillet* fillet = feature->GetAsBoneFillet();
    const ZavBoneChamfer* chamfer = feature->GetAsBoneChamfer();
    if (!fillet && !chamfer && !feature->GetAsDraftManifold()) continue;
    ZavListPtrZavFace faces;
    feature->GetFaces(faces);
    const bool isPlain = fillet ? IsPlainFillet(*fillet) : chamfer && IsPlainChamfer(*chamfer);
    if (!isPlain || HasHoles(faces)) {
      kept.Append(faces);
      continue;
    }
    const bool fits =
        fillet ? _Radii.Contains(fillet->GetRadius())
               : _Lengths.Contains(chamfer->GetDefinition().firstValue) &&
                     (chamfer->GetDefinition().type == 2 || _Lengths.Contains(chamfer->GetDefinition().secondValue));
    if (fits) selected[fillet ? 0 : 1].AppendIfAbsent(faces);
  }
  if (!kept.IsEmpty()) WarnOfKept(kept);
}

void ZavContextualRemoveOpe::WarnOfKept(const ZavListPtrZavFace& faces) {
  constexpr int Silent = 702;
  if (GetWarningMode() == Silent) return;
  const auto warning = SharedPtr<ZavHoxDiagnosis>::Take(new ZavHoxDiagnosis("TopOpIntInvalidInput"));
  warning->SetLocation(
      {ZavPersistentUtilities(GetFactory(), GetSoftwareConfiguration()).CreateBodyFromCellPack(faces)});
  RequireExtensible()->AppendWarning(warning.get());
}

ZavBody* ZavContextualRemoveOpe::Compute() {
  _Result = nullptr;
  _Followers.clear();
  for (int kind : {0, 1}) _Removed[kind].RemoveAll(), _Unremoved[kind].RemoveAll();
  ZavBody* recognised = Recognise();
  if (!recognised) return ZavHoxnull(), nullptr;
  ZavListPtrZavFace selected[2];
  SelectFaces(*recognised, selected);
  ZavListPtrZavFace all = selected[0];
  all.Append(selected[1]);
  if (all.IsEmpty()) return nullptr;

  ZavDRepBehavior defeaturing(nullptr, ZavDRepBehavior::Defeaturing);
  _Infra = std::make_unique<ZavRiloInfra>(*GetFactory(), GetSoftwareConfiguration());
  ZavPersistentBody* input = _Infra->AppendInputBody(recognised);
  _Infra->SetMorvanexMode(true);  // keeps every follower
  _Infra->SetDRepBehavior(&defeaturing);
  ZavListPtrZavPersistentFace faces;
  _Infra->GetListOfPersistentFacesInContainer(all, input, faces);
  ZavfynRemoveFeatureSettings settings(1);
  settings.SetMainOptions(true, false, true, false);
  ZavRemoveFeatureResultData outcome;
  _Result = recognised;
  try {
    const ZavPersistentBody* bared = _Infra->RemoveFeature(input, faces, settings, nullptr, &outcome);
    if (bared && bared->GetBody()) _Result = bared->GetBody();
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
  }
  _Infra->SetDRepBehavior(nullptr);
  ZavListPtrZavFace gone, left;
  outcome.GetInputBodyRemovedSuccessFaceList(gone);
  outcome.GetInputBodyRemovedFailureFaceList(left);
  for (int kind : {0, 1}) {
    _Removed[kind] = selected[kind].Intersection(gone);
    _Unremoved[kind] = outcome.IsComputed() ? selected[kind].Intersection(left) : selected[kind];
  }
  ZavRiloInfra::Followers followers;
  _Infra->GetContextualFeatureFollowers(followers);
  followers.Reverse();
  for (ZavRiloContextualFeatureFollower* follower : followers)
    _Followers.push_back(std::make_unique<ContextualFeatureFollower>(follower));
  return _Result;
}

std::unique_ptr<ZavContextualRemoveOpe> ZavCreateContextualRemoveOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavBody* body) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavContextualRemoveOpe>(factory, data, body);
}
