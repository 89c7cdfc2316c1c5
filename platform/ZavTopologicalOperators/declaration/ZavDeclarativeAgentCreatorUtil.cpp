/*
 * Moves a newly made set of base agents to the end of the caller's list, behind those already
 * there.
 */
#include "ZavDeclarativeAgentCreatorUtil.h"

#include <iterator>

#include "ZavRecognizers.h"

HRESULT ZavDeclarativeAgentCreatorUtil::GenerateAgents(ZavSoftwareConfiguration*, ZavDeclarativeContext*, int, int,
                                                       ZavDeclarativeManifoldAgents& agents) {
  ZavDeclarativeManifoldAgents base = ZavCreateBaseAgents();
  std::move(base.begin(), base.end(), std::back_inserter(agents));
  return S_OK;
}
