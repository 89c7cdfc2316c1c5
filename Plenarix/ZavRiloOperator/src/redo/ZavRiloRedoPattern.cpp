/*
 * Puts lost faces of pattern instances back onto a body, one pattern at a time. Followers are
 * first gathered by pattern group and by the body that still had the feature, so that instances
 * which came off together return together. Each restore then works on the body that the one before
 * it left.
 */
#include "ZavRiloRedoPattern.h"

#include <algorithm>

#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloRemoveGroup.h"

std::vector<ZavRiloRedoPattern::Pattern> ZavRiloRedoPattern::GroupPatternFollowers() const {
  std::vector<Pattern> patterns;
  for (ZavRiloContextualFeatureFollower* each : GetContextualFollowers()) {
    const ZavRiloPatternFollower* follower = each->GetAsPatternFollower();
    if (!follower) ZAV_THROW(InvalidInternalData);
    if (!each->GetInitialPersistentBodyWithoutContextualFeature()) continue;  // never came off
    ZavPersistentBody* before = each->GetInitialPersistentBodyWithContextualFeature();
    const auto same = std::find_if(patterns.begin(), patterns.end(), [&](const Pattern& pattern) {
      return pattern.group == follower->GetPatternGroup() && pattern.before == before;
    });
    // This reference lasts only until the next emplace_back, so it is used within the same turn.
    Pattern& pattern =
        same == patterns.end() ? patterns.emplace_back(Pattern{follower->GetPatternGroup(), before, {}}) : *same;
    pattern.instances.Append(follower->GetInstanceGroup());
  }
  return patterns;
}

int ZavRiloRedoPattern::RunPersistentOperator() {
  ZavPersistentBody* current = GetInputPersistentBodyWithCheck();
  for (const Pattern& pattern : GroupPatternFollowers()) {
    const ZavLiveBody& live = *pattern.before->GetBody()->GetLiveBody();
    current =
        RestoreFaces(current, pattern.before, ZavRiloRemoveGroup::GetFacesOfGroups(live, pattern.instances), true);
    // A null body or a failed update returns 1 before any result is set, so later patterns are not
    // tried.
    if (!current || ZavRiloPatternUtilities::UpdatePatternReferences(current->GetBody()) == E_FAIL) return 1;
  }
  SetPersistentResultBody(current);
  return 0;
}
