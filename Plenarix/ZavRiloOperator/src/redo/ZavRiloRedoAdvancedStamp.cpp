#include "ZavRiloRedoAdvancedStamp.h"

#include "ZavError.h"
#include "ZavJexAdvancedStampFollower.h"
#include "ZavLiveBody.h"
#include "ZavRiloRemoveGroup.h"

ZavRiloRedoAdvancedStamp::ZavRiloRedoAdvancedStamp(const ZavTopData& data, ZavPersistentBody* body,
                                                   Structure* structure, ZavRiloInfra& infra, int numOperatorId,
                                                   ZavfynAgentInputDataCarrier* carrier)
    : ZavRiloRedoSpecificFeature(data, body, structure, infra, numOperatorId, carrier) {
  Followers followers;
  if (structure) structure->GetListOfContextualFollower(numOperatorId, followers);
  SetContextualFollowers(followers);
}

int ZavRiloRedoAdvancedStamp::RunPersistentOperator() {
  ZavPersistentBody* current = GetInputPersistentBodyWithCheck();
  for (ZavRiloContextualFeatureFollower* each : GetContextualFollowers()) {
    const ZavJexAdvancedStampFollower* follower = each->GetAsAdvancedStampFollower();
    if (!follower) ZAV_THROW(InvalidInternalData);
    ZavPersistentBody* before = each->GetInitialPersistentBodyWithContextualFeature();
    if (!each->GetInitialPersistentBodyWithoutContextualFeature()) continue;  // never came off
    const ZavLiveBody& live = *before->GetBody()->GetLiveBody();
    current = RestoreFaces(current, before, ZavRiloRemoveGroup::GetFacesOfGroups(live, {follower->GetGroup()}), true);
    if (!current) return 1;
  }
  SetPersistentResultBody(current);
  return 0;
}
