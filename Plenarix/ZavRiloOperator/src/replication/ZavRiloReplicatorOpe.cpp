/*
 * Carries the inputs of a face edit, and later their changed values, over to mirrored places,
 * pattern instances and wall skins. Three functions build the navigators, one function for each
 * kind, and Replicator sends the inputs of its owner through them on each run. Inputs added on the
 * way are visited in the same run. UpdateManifoldParameterList reuses the navigators of the latest
 * run, so without a run before it nothing is updated. The public class forwards to the Replicator
 * inside it, which holds its owner by reference and must not outlive it.
 */
#include "ZavRiloReplicatorOpe.h"

#include <algorithm>
#include <cstring>
#include <unordered_set>

#include "OperatorIdentifiers.h"
#include "ZavDRepNavigator.h"
#include "ZavManifoldParameter.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavWumBaseServices.h"
#include "ZavfynInputs.h"

namespace {

using Owner = ZavRiloShapeModifyFaceImpl;

using Navigators = std::vector<ZavRiloShapeHyperNavigator>;

// On every run each parameter goes through each navigator; those of the first two runs serve the later ones, too.
class Replicator : public ZavRiloShapeExtTopOperator {
 public:
  // Copied into each Replicator, but the identifier is a reference and the title a bare pointer,
  // so both must outlive the operator.
  struct About {
    const ZavString& identifier;
    Navigators (*createNavigators)(Owner&, bool hasImages);  // of another kind already, which may have images in turn
    const char* title;
  };
  Replicator(ZavGeoFactory* factory, ZavPersistentBody* body, const ZavTopData& data, ZavRiloInfra& infra, Owner& owner,
             const About& about)
      : ZavRiloShapeExtTopOperator(factory, ZavListPtrZavPersistentBody{body}, data.GetSoftwareConfiguration(), infra),
        _Owner(owner),
        _About(about) {}

  const ZavString* GetOperatorId() const override { return &_About.identifier; }
  void Dump(ZavHoxOutput& output) override {
    ZavDumpBanner(output, static_cast<int>(std::strlen(_About.title)) - 2, _About.title);
    output << "\n";
    ZavRiloShapeExtTopOperator::Dump(output);
  }

  int RunPersistentOperator() override {
    // Reset here, so the answer concerns the latest run only.
    hasReplicated = false;
    // The second run builds the list afresh with hasImages set, because by then replicators of
    // other kinds may have put images where no picked face lies. From the third run on the list
    // stays as it is.
    if (GetNumberOfRun() <= 2) _Navigators = _About.createNavigators(_Owner, GetNumberOfRun() == 2);
    // Images may have images in turn, but for instances of one pattern: all of them are images of the first one.
    std::vector<const ZavRiloShapeHyperNavigator*> ledTo(size_t(_Owner.GetNbInput()), nullptr);
    // The size is read anew on each turn, as replicating appends inputs that need a visit
    // themselves.
    for (size_t i = 0; i < ledTo.size(); ++i)
      for (ZavRiloShapeHyperNavigator& navigator : _Navigators) {
        // If input 1 gets images on the other instances of a pattern, sending these through the
        // same pattern would only produce the same places again. A mirror or another pattern still
        // applies to them.
        if (ledTo[i] && navigator.IsOfSamePattern(*ledTo[i])) continue;
        // Inputs count from 1. The operator |= does not short-circuit, so later navigators run
        // even after one has succeeded.
        hasReplicated |= _Owner.ReplicateParam(navigator, static_cast<int>(i) + 1);
        // Marks just the entries added by this call; older ones keep their origin.
        ledTo.resize(size_t(_Owner.GetNbInput()), &navigator);
      }
    return 0;
  }

  // Each value goes through each navigator once; the latest ones of the caller first.
  bool UpdateManifoldParameterList(const ZavListPtrZavManifoldParameter& parameters,
                                   const ZavListPtrZavManifoldParameter& given) const {
    // Changed by the caller directly, and not in the wake of a similar parameter or of the system.
    const auto isCallers = [](const ZavManifoldParameter* each) {
      return each->GetHasChanged() && !each->GetHasChangedSimilar() && !each->GetHasChangedSystem();
    };
    std::vector<ZavManifoldParameter*> sources;
    std::copy_if(parameters.begin(), parameters.end(), std::back_inserter(sources),
                 [](const ZavManifoldParameter* each) { return each->GetHasChanged(); });
    // Order decides conflicts: a source that has been handled is in done and can no longer be
    // overwritten, so values of the caller win over derived ones. Being stable, the partition
    // keeps the given order within both groups.
    std::stable_partition(sources.begin(), sources.end(), isCallers);
    std::unordered_set<const ZavManifoldParameter*> done;
    bool any = false;
    for (size_t i = 0; i < sources.size(); ++i) {
      // An image can be queued by several sources, but passes on its value once.
      if (!done.insert(sources[i]).second) continue;
      for (const ZavRiloShapeHyperNavigator& navigator : _Navigators) {
        ZavManifoldParameter* image = navigator.ReplicateParameter(*sources[i], parameters);
        // Skips what has no counterpart, what cannot be edited, what has served as a source
        // already, and what the caller has set explicitly.
        if (!image || !image->GetEditable() || done.contains(image) || (isCallers(image) && given.Contains(image)))
          continue;
        any |= navigator.UpdateManifoldParameter(*sources[i], *image, parameters);
        // An image normally becomes a source itself, so that a value reaches the mirror image of a
        // pattern instance, for example. If the navigator forbids this, the image is marked as
        // done and neither passes its value on nor receives another. Appending while looping works
        // because the loop goes by index.
        navigator.ForbidReplicateForDuplication() ? void(done.insert(image)) : sources.push_back(image);
      }
    }
    return any;
  }

  bool hasReplicated = false;

 private:
  Owner& _Owner;
  About _About;
  Navigators _Navigators;
};

// The faces that an edit is about, and those beside its edges.
ZavListPtrZavFace GetTouchedFaces(const Owner& owner) {
  ZavListPtrZavFace faces = owner.GetFacesToModify();
  ZavListPtrZavBody bodies;
  owner.GetRefInputBodies(bodies);
  for (const ZavEdge* edge : owner.GetInputEdgesToModify())
    for (const ZavBody* body : bodies) body->GetBnddFaces(edge, faces);
  return faces;
}

// Leaves out bodies without a live body, which the callers hand on to ZavDRepNavigator unchecked.
ZavListPtrZavBody BodiesOf(const Owner& owner) {
  ZavListPtrZavBody bodies, described;
  owner.GetRefInputBodies(bodies);
  for (ZavBody* body : bodies)
    if (body->GetLiveBody()) described.Append(body);
  return described;
}

Navigators NavigateMirrors(Owner& owner, bool) {
  Navigators navigators;
  for (const ZavMathPlane* plane : owner.GetWumBaseServices()->GetMirrorPlanes())
    navigators.emplace_back(owner.GetMirrorUtil(), *plane);
  return navigators;
}

// Some edits change one instance of a pattern, and the others follow by themselves.
Navigators NavigatePatterns(Owner& owner, bool hasImages) {
  Navigators navigators;
  const ZavListPtrZavFace faces = GetTouchedFaces(owner);
  for (const ZavBody* body : BodiesOf(owner))
    for (auto& each : ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators()) {
      // Shared, because each instance gets a navigator that refers to the same pattern.
      const std::shared_ptr<const ZavCellManifoldPatternNavigator> pattern = std::move(each);
      if (pattern->GetPatternBuildingType() != ZavPatternBuilding_Iso && !owner.NeedPatternReplicator()) continue;
      const auto isTouched = [&](const ZavFace* face) {
        return ZavRiloPatternUtilities::GetInstanceOf(*pattern, *face) >= 0;
      };
      // On the first run a pattern matters only if an instance of it holds a touched face. Once
      // images may exist, that test would miss patterns reached only through them.
      if (!hasImages && std::none_of(faces.begin(), faces.end(), isTouched)) continue;
      // Inactive instances get no navigator: a pattern of 5 with one switched off yields 4,
      // including the one that the edit lies in.
      for (short instance = 0; instance < pattern->GetNumberOfInstances(); ++instance)
        if (pattern->IsActive(instance)) navigators.emplace_back(pattern, instance);
    }
  return navigators;
}

Navigators NavigateOffsets(Owner& owner, bool) {
  Navigators navigators;
  for (const ZavBody* body : BodiesOf(owner))
    for (auto& each : ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldOffsetNavigators()) {
      const std::shared_ptr<const ZavCellManifoldOffsetNavigator> offset = std::move(each);
      // One navigator for each skin, counted from 0, all sharing the description of the wall.
      for (short skin = 0; skin < offset->GetNumberOfSkins(); ++skin) navigators.emplace_back(offset, skin);
    }
  return navigators;
}

}  // namespace

bool ZavRiloReplicatorOpe::HasReplicated() const {
  // The cast holds because the functions generated below always put a Replicator inside.
  return static_cast<const Replicator*>(RequireExtensible())->hasReplicated;
}

bool ZavRiloReplicatorOpe::UpdateManifoldParameterList(const ZavListPtrZavManifoldParameter& parameters,
                                                       const ZavListPtrZavManifoldParameter& given) {
  return static_cast<const Replicator*>(RequireExtensible())->UpdateManifoldParameterList(parameters, given);
}

ZavExtHoxReplay* ZavRiloReplicatorOpe::IsRecordable(short& first, short& second) {
  first = 1;
  second = 2;
  return nullptr;
}

// Kind becomes part of the function name: Mirror defines ZavCreateRiloMirrorReplicatorOpe. The
// three functions differ just in their navigators, identifier and title.
#define ZAV_REPLICATOR(Kind, Navigate, identifier, title)                                                           \
  std::unique_ptr<ZavRiloReplicatorOpe> ZavCreateRilo##Kind##ReplicatorOpe(                                         \
      ZavGeoFactory* factory, ZavPersistentBody* body, const ZavTopData& data, ZavRiloInfra& infra, Owner& owner) { \
    return std::make_unique<ZavRiloReplicatorOpe>(                                                                  \
        factory, data,                                                                                              \
        std::make_unique<Replicator>(factory, body, data, infra, owner,                                             \
                                     Replicator::About{OperatorIdentifiers::identifier, &Navigate, title}));        \
  }
ZAV_REPLICATOR(Mirror, NavigateMirrors, RiloReplicator, "#     Mirror Replicator           ")
ZAV_REPLICATOR(Pattern, NavigatePatterns, RiloPatternReplicator, "#     Pattern Replicator           ")
ZAV_REPLICATOR(Offset, NavigateOffsets, RiloOffsetReplicator, "#      Offset Replicator           ")
#undef ZAV_REPLICATOR
