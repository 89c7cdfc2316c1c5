/*
 * Runs recognisers over a body and returns a live body that carries the features they find. The
 * public operator is a thin shell: its setters store agents, a creator and a behaviour in the
 * extension object, and RunOperator reads them when the run starts, so they must be set before it.
 * A run makes the live body, lets the manager apply the agents to it, carries over earlier
 * manifolds and then records the options.
 */
#include "ZavBRepToDRepOperator.h"

#include "WorkOnce.h"
#include "ZavCellManifoldsManager.h"
#include "ZavDRepBehavior.h"
#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavRecognizerContext.h"
#include "ZavRecognizers.h"
#include "ZavfynBodyUtil.h"

class ZavExtBRepToDRepOperator : public ZavExtTopOperator {
 public:
  ZavExtBRepToDRepOperator(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body)
      : ZavExtTopOperator(factory, configuration), _Body(body) {}

  int RunOperator() override {
    const WorkOnce once;                                     // all recognisers ask about the same surfaces
    const bool isOwn = _Body->GetFactory() == GetFactory();  // else its cells are others here
    // Filled just when the body is duplicated; it then tells the second manager below which copy
    // stands for which original cell.
    ZavHoxJournalList copies(GetSoftwareConfiguration());
    ZavListPtrZavDomain domains;
    _Body->GetDomains(0, 3, domains);
    ZavBody* live = isOwn ? ZavfynBodyUtil::CreateBodyWithDomains(domains, GetFactory())
                          : ZavfynBodyUtil::DuplicateBody(_Body, GetFactory(), &copies);
    ZavCellManifoldsManager manager(live, {});
    // Lives on the stack of this run. Agents that bring their own context keep it, and the others
    // borrow this one.
    ZavRecognizerContext limits(GetSoftwareConfiguration(), {GetSoftwareConfiguration(), GetFactory()});
    if (GetDRepBehavior()) limits.InitWithDeclarativeContext(GetDRepBehavior()->GetDeclarativeContext());
    for (auto& agent : CreateAgents()) {
      if (!agent->GetRecognizerContext()) agent->SetRecognizerContext(&limits);
      manager.AddAgent(std::move(agent));
    }
    // The new body already belongs to the factory, so a failed run has to remove it there or it
    // would stay behind without being anyone's result.
    if (manager.CreateImageManifolds() == E_FAIL) {
      GetFactory()->Remove(live);
      return E_FAIL;
    }
    // What was declared or named before stays.
    if (_Body->GetLiveBody())
      ZavCellManifoldsManager(live, {_Body}, isOwn ? nullptr : &copies).CreateImageManifoldGroups();
    if (const ZavDRepBehavior* behavior = GetDRepBehavior()) {
      const ZavDeclarativeContext* context = behavior->GetDeclarativeContext();
      // Without a declarative context the industry is still set, to none, so the body and its
      // options agree.
      const int industry = context ? context->GetIndustry() : ZavIndustry_None;
      live->GetLiveBody()->SetIndustry(industry);
      live->GetLiveBody()->SetDRepOptions(ZavLiveBody::Options{behavior->GetDeclarativeApplication(),
                                                               behavior->GetDeclarativeOriginModeler(), industry});
    }
    SetResult(live);
    return 0;
  }

  using Agents = std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>>;
  Agents agents;
  ZavBRepToDRepOperator::AgentCreator creator;
  std::unique_ptr<ZavDRepBehavior> ownBehavior;

 private:
  // The creator's agents come first, then clones of the added ones. The manager takes ownership of
  // what it gets, so handing over clones leaves the stored agents for another run. The base agents
  // step in when both sources give nothing. The move is needed since the conditional would
  // otherwise copy a vector of unique pointers.
  Agents CreateAgents() const {
    Agents all;
    if (creator) all = creator(GetSoftwareConfiguration());
    for (const auto& agent : agents) all.push_back(agent->Clone());
    return all.empty() ? ZavCreateBaseAgents() : std::move(all);
  }

  ZavBody* _Body;
};

ZavBRepToDRepOperator::ZavBRepToDRepOperator(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body)
    : ZavTopOperator(factory, data,
                     std::make_unique<ZavExtBRepToDRepOperator>(factory, data.GetSoftwareConfiguration(), body)) {}

// The cast holds because the constructor installs this very extension type.
ZavExtBRepToDRepOperator& ZavBRepToDRepOperator::Implementation() const {
  return static_cast<ZavExtBRepToDRepOperator&>(*RequireExtensible());
}

// The pointer must be passed on before the move empties behavior. The extension then owns it.
void ZavBRepToDRepOperator::SetOwnDRepBehavior(std::unique_ptr<ZavDRepBehavior> behavior) {
  SetDRepBehavior(behavior.get());
  Implementation().ownBehavior = std::move(behavior);
}

HRESULT ZavBRepToDRepOperator::AddDeclarativeManifoldAgent(std::unique_ptr<ZavDeclarativeManifoldAgent> agent) {
  if (!agent) return E_FAIL;
  Implementation().agents.push_back(std::move(agent));
  return S_OK;
}

void ZavBRepToDRepOperator::SetAgentCreator(AgentCreator creator) {
  Implementation().creator = std::move(creator);
}

ZavBRepToDRepOperator* ZavCreateBRepToDRepOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return new ZavBRepToDRepOperator(factory, *data, body);
}

// A null from the first overload passes through, and no behaviour is made for it.
ZavBRepToDRepOperator* ZavCreateBRepToDRepOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                   int application, ZavDeclarativeContext* context, int originModeler) {
  ZavBRepToDRepOperator* op = ZavCreateBRepToDRepOperator(factory, data, body);
  if (op) op->SetOwnDRepBehavior(ZavPJexCreateDRepBehavior(context, application, originModeler));
  return op;
}
