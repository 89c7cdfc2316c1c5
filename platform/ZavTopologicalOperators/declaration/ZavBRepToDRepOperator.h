#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "ZavTopOperator.h"

class ZavDeclarativeContext;
class ZavDeclarativeManifoldAgent;
class ZavExtBRepToDRepOperator;

// Recognises the features of a plain body. The result shares all its cells and carries the declarative representation.
//
//   std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&factory, &topData, body));
//   op->Run();
//   ZavLiveBody* live = op->GetResult()->GetLiveBody();
class ZavBRepToDRepOperator : public ZavTopOperator {
 public:
  ZAV_META_CLASS(ZavBRepToDRepOperator, ZavTopOperator)

  ZavBRepToDRepOperator(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body);

  // Without agents of the caller's: fillets, chamfers and canonical faces, within the limits of the DRep behaviour.
  HRESULT AddDeclarativeManifoldAgent(std::unique_ptr<ZavDeclarativeManifoldAgent> agent);
  // Makes agents that run before those, when a run starts: they depend on the configuration that it has then.
  using AgentCreator =
      std::function<std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>>(ZavSoftwareConfiguration*)>;
  void SetAgentCreator(AgentCreator creator);
  void SetOwnDRepBehavior(std::unique_ptr<ZavDRepBehavior> behavior);  // lives as long as the operator

 private:
  ZavExtBRepToDRepOperator& Implementation() const;
};

ZavBRepToDRepOperator* ZavCreateBRepToDRepOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body);
// For an application, within the limits of a context that stays the caller's; null for none.
ZavBRepToDRepOperator* ZavCreateBRepToDRepOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                   int application, ZavDeclarativeContext* context,
                                                   int originModeler = 0);
