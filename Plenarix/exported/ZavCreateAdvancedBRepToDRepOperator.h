#pragma once
#include "ZavBRepToDRepOperator.h"
#include "ZavDeclarativeAgentCreatorUtil.h"

// An operator that recognises the features of a plain body with everything that an application asks for. Null when
// something is missing. Extra agents go to the operator; their list is empty afterwards.
//
//   const auto op = ZavCreateAdvancedBRepToDRepOperator(&factory, &topData, body, ZavDRepBehavior::Patterns);
//   if (op->Run() != 0) return;
//   ZavDRepNavigator(op->GetResult()->GetLiveBody()).GetCellManifoldPatternNavigators();  // see ZavDRepNavigator.h
std::unique_ptr<ZavBRepToDRepOperator> ZavCreateAdvancedBRepToDRepOperator(
    ZavGeoFactory* factory, ZavTopData* data, ZavBody* body, int application, ZavDeclarativeContext* context = nullptr,
    int originModeler = 0, ZavDeclarativeManifoldAgents* extraAgents = nullptr);
