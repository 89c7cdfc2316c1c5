/*
 * Assembles the agents that recognize features, the usual ones first and the advanced ones after
 * them, and builds the operator that uses them. Both GenerateAgents methods insist on a context,
 * while the operator's agent creator goes to AppendAgents directly and so also works without one.
 * Agents passed in from outside are moved into the operator.
 */
#include "ZavDeclarativeAdvancedAgentCreatorUtil.h"

#include "TraceNumbers.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepBehavior.h"
#include "ZavDeclarativeManifoldAgentFactories.h"
#include "ZavRecognizers.h"
#include "ZavTopData.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

// Without context there are the usual agents.
static HRESULT AppendAgents(ZavSoftwareConfiguration* configuration, ZavDeclarativeContext* context, int application,
                            int originModeler, ZavDeclarativeManifoldAgents& agents) {
  if (!configuration || application == ZavDRepBehavior::None) return E_FAIL;
  if (ZavDeclarativeAgentCreatorUtil::GenerateAgents(configuration, context, application, originModeler, agents) !=
      S_OK)
    return E_FAIL;
  // The advanced agents depend on the application: the pattern recognizer goes with Patterns,
  // draft and stamp go with General, and these two from stamp level 1 on.
  if (application == ZavDRepBehavior::Patterns) agents.push_back(ZavCreatePatternAdvancedRecognizer());
  if (application == ZavDRepBehavior::General && GetAdvancedStampLevel() >= 1) {
    agents.push_back(std::make_unique<ZavDraftAdvancedRecognizer>());
    agents.push_back(ZavCreateStampRecognizer());
  }
  return S_OK;
}

HRESULT ZavDeclarativeAdvancedAgentCreatorUtil::GenerateAgents(ZavSoftwareConfiguration* configuration,
                                                               ZavDeclarativeContext* context, int application,
                                                               int originModeler,
                                                               ZavDeclarativeManifoldAgents& agents) {
  return context ? AppendAgents(configuration, context, application, originModeler, agents) : E_FAIL;
}

HRESULT ZavDeclarativeAdvancedAgentCreatorUtil::GenerateAgents(ZavSoftwareConfiguration* configuration,
                                                               const ZavDRepBehavior* behavior,
                                                               ZavDeclarativeManifoldAgents& agents) {
  if (!behavior) return E_FAIL;
  return GenerateAgents(configuration, behavior->GetDeclarativeContext(), behavior->GetDeclarativeApplication(),
                        behavior->GetDeclarativeOriginModeler(), agents);
}

std::unique_ptr<ZavBRepToDRepOperator> ZavCreateAdvancedBRepToDRepOperator(ZavGeoFactory* factory, ZavTopData* data,
                                                                           ZavBody* body, int application,
                                                                           ZavDeclarativeContext* context,
                                                                           int originModeler,
                                                                           ZavDeclarativeManifoldAgents* extraAgents) {
  constexpr int Trace = TraceNumbers::RecogniserAgents;
  FYNTraceLevel1or2(Trace, 0);
  std::unique_ptr<ZavBRepToDRepOperator> op(
      ZavCreateBRepToDRepOperator(factory, data, body, application, context, originModeler));
  // Without an operator the extra agents stay untouched, and the caller keeps them.
  if (op) {
    // The agents are made when the operator calls this function, not here. The captures are copies
    // of plain pointers, so the context has to live until then.
    op->SetAgentCreator([=](ZavSoftwareConfiguration* configuration) {
      // With the declarative creator switched off, application and context have no influence on
      // these agents.
      if (!GetUseDeclarativeAgentCreator()) return ZavCreateBaseAgents();
      ZavDeclarativeManifoldAgents agents;
      AppendAgents(configuration, context, application, originModeler, agents);
      return agents;
    });
    if (extraAgents)
      for (auto& agent : *extraAgents) op->AddDeclarativeManifoldAgent(std::move(agent));
    // The moved entries are empty now; clearing spares the caller a list of null agents.
    if (extraAgents) extraAgents->clear();
  }
  FYNTraceLevel1or2(Trace, 1);
  return op;
}
