#pragma once
#include "ZavDeclarativeAgentCreatorUtil.h"

class ZavDRepBehavior;

// The agents that recognise the features of a plain body, chosen for what it is wanted for.
class ZavDeclarativeAdvancedAgentCreatorUtil {
 public:
  // Appends the usual agents, and for application 10 (see ZavDRepBehavior) one that finds patterns. E_FAIL without
  // configuration or context, for application -1, and when an agent cannot be made; those before it stay in the list.
  static HRESULT GenerateAgents(ZavSoftwareConfiguration* configuration, ZavDeclarativeContext* context,
                                int application, int originModeler, ZavDeclarativeManifoldAgents& agents);
  static HRESULT GenerateAgents(ZavSoftwareConfiguration* configuration, const ZavDRepBehavior* behavior,
                                ZavDeclarativeManifoldAgents& agents);
};
