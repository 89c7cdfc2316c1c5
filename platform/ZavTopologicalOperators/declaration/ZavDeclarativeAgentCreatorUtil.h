#pragma once
#include <memory>
#include <vector>

#include "HRESULT.h"
#include "ZavDeclarativeManifoldAgent.h"

class ZavDeclarativeContext;
class ZavSoftwareConfiguration;

using ZavDeclarativeManifoldAgents = std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>>;

// The agents that every recognition begins with. Their limits come from the operator that runs them.
class ZavDeclarativeAgentCreatorUtil {
 public:
  static HRESULT GenerateAgents(ZavSoftwareConfiguration* configuration, ZavDeclarativeContext* context,
                                int application, int originModeler, ZavDeclarativeManifoldAgents& agents);
};
