/*
 * Declares drafts on the output body from two sources. Domains name faces from before the draft,
 * and SetCreationJournal traces them to the present ones, so it has to come before
 * CreateImageManifolds. Followers bring a former draft, whose faces are traced through the
 * persistent bodies. Both ways end in Declare, which sorts out the faces, clears meanings that no
 * longer hold and adds one draft for the rest.
 */
#include "ZavDraftManifoldCreatorInfraContext.h"

#include <algorithm>
#include <cmath>

#include "ZavCellManifoldsManagerKernel.h"
#include "ZavHoxJournalList.h"
#include "ZavMathConstants.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloDraftFollower.h"
#include "ZavRiloDraftUtilities.h"
#include "ZavRiloShapeUtilities.h"

void ZavDraftManifoldCreatorInfraContext::SetCreationJournal(const ZavHoxJournalList* journal,
                                                             const std::vector<FYNDraftDomain>& domains) {
  const auto now = [&](const ZavListPtrZavFace& faces) {
    ZavListPtrZavFace lasts;
    ZavRiloShapeUtilities::GetLastFaces(faces, journal, lasts);
    return lasts;
  };
  // Copied before the journal is looked at, so that without one the domains stand as they were
  // given.
  _Domains = domains;
  if (!journal) return;
  for (FYNDraftDomain& domain : _Domains) {
    domain.neutralFaces = now(domain.neutralFaces);
    for (FYNDraftRibbon& ribbon : domain.ribbons) ribbon.faces = now(ribbon.faces);
  }
}

// A draft whose angle changed by little still seems to fit its faces, but tells the old value.
static bool IsOutdated(const ZavDeclarativeManifold* meaning, const ZavMathDirection& pulling, double angle) {
  constexpr double SameAngle = 1e-9;  // radians
  // A meaning that is no draft is never outdated. A draft of 3 degrees that now has 3.1 differs by
  // about 0.0017 radians and is.
  const auto* draft = ZavCast<ZavDraftManifold>(meaning);
  return draft && (std::abs(draft->GetDraftAngle() - angle) > SameAngle ||
                   !draft->GetPullingDirection().IsParallel(pulling, SameAngle));
}

// Leaned faces are new to the body. One that the draft left as it was is shared with the body before and keeps its
// meaning. Upright faces are no draft.
static void Declare(ZavCellManifoldsManager& manager, const ZavListPtrZavFace& faces,
                    const ZavListPtrZavFace& neutralFaces, const std::optional<ZavMathPlane>& neutralPlane,
                    const ZavMathDirection& pulling, double angle) {
  ZavLiveBody& live = *manager.GetOutputLiveBody();
  ZavListPtrZavCellManifold drafted, neutral;
  live.GetCellManifolds(faces, drafted);
  live.GetCellManifolds(neutralFaces, neutral);
  drafted = drafted.Intersection(manager.GetNewCellManifolds());
  const auto leans = [&](const ZavCellManifold* manifold) {
    ZavListPtrZavFace own;
    manifold->GetFaces(own);
    return ZavLeanBy(*live.GetBody(), own, pulling, angle);
  };
  // Upright ones are dropped only if at least one manifold leans. With two of three leaning, the
  // third goes; with none leaning, all three stay.
  if (std::any_of(drafted.begin(), drafted.end(), leans))  // what lies beyond a limit stayed upright
    for (int i = drafted.Size(); i > 0; --i)
      if (!leans(drafted[i])) drafted.RemoveAt(i);
  // Runs backwards because RemoveAt moves up those behind. A contextual meaning that still holds
  // keeps its manifold out of the new draft; any other is removed first to make room.
  for (int i = drafted.Size(); i > 0; --i) {
    ZavDeclarativeManifold* meaning = drafted[i]->GetDeclarativeManifold();
    if (meaning && meaning->IsContextual() && !IsOutdated(meaning, pulling, angle))
      drafted.RemoveAt(i);
    else if (meaning)
      live.RemoveDeclarativeManifold(meaning);
  }
  // An angle of 0 is turned away only here, after the loop, so that faces set upright still lose
  // the draft they had.
  if (drafted.IsEmpty() || angle == 0) return;
  auto draft = std::make_shared<ZavDraftManifold>(live.GetBody()->GetFactory(), 0, drafted, neutral, pulling, angle);
  // The plane counts only where no neutral face is found on this body.
  if (neutral.IsEmpty()) draft->SetNeutralPlane(neutralPlane);
  live.AddDeclarativeManifold(std::move(draft));
}

HRESULT ZavDraftManifoldCreatorInfraContext::CreateImageManifolds() {
  // Ribbons have degrees, while Declare and the manifolds work in radians: 3 degrees go in as
  // about 0.0524.
  for (const FYNDraftDomain& domain : _Domains)
    for (const FYNDraftRibbon& ribbon : domain.ribbons)
      Declare(*GetManager(), ribbon.faces, domain.neutralFaces, domain.neutralPlane, domain.pulling,
              ribbon.angle * ZavDegreeToRadian);

  ZavPersistentBody* output = GetManager()->GetOutputPersistentBody();
  for (ZavRiloContextualFeatureFollower* each : _Followers) {
    ZavRiloDraftFollower* follower = each ? each->GetAsDraftFollower() : nullptr;
    // Without a persistent output body no image can be found. The domains above do not need one.
    if (!follower || !output) continue;
    const ZavDraftManifold& draft = *follower->GetDraftManifold();
    const ZavPersistentCellInfra& infra = *follower->GetPersistentInfra();
    // Goes by cells, since one face may have several images after an edit. Images that are not
    // faces are left out.
    const auto now = [&](const ZavListPtrZavCellManifold& manifolds) {
      ZavListPtrZavCell images;
      for (const ZavCellManifold* manifold : manifolds)
        for (ZavCell* cell : manifold->GetCells())
          infra.GetCellImages(cell, follower->GetInitialPersistentBodyWithContextualFeature(), output, images);
      ZavListPtrZavFace faces;
      for (ZavCell* image : images)
        if (ZavFace* face = image->GetAsFace()) faces.Append(face);
      return faces;
    };
    // The former values are the starting point, and the specification may put new ones in their
    // place. The faces are then tested against the values asked for now, not against those of the
    // old draft.
    ZavMathDirection pulling = draft.GetPullingDirection();
    double angle = draft.GetDraftAngle();
    ZavRiloDraftUtilities::GetTargetDraftValues(&draft, pulling, angle, follower->GetNumOperatorIdForFollowers(),
                                                infra.GetSpecInfra());
    const ZavListPtrZavFace drafted = now(draft.GetCellManifolds());
    if (ZavLeanBy(*GetManager()->GetOutputBody(), drafted, pulling, angle))  // else it was not put back
      Declare(*GetManager(), drafted, now(draft.GetNeutralCellManifolds()), draft.GetNeutralPlane(), pulling, angle);
  }
  return S_OK;
}
