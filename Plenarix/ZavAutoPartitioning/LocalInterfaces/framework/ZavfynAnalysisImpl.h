#pragma once
#include "ZavPersistentExtTopOperator.h"
#include "ZavTolerance.h"

// Implementation base of operators that look at a body and change nothing: on a plain body, or on one of a larger run.
class ZavfynAnalysisImpl : public ZavPersistentExtTopOperator {
 public:
  ZavfynAnalysisImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body);
  ZavfynAnalysisImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavPersistentBody& body,
                     ZavPersistentCellInfra& infra);

 protected:
  bool IsStopped() const;  // by the caller
  const ZavTolerance& GetTolerance() const;
};

// The body of every creator: an implementation on its inputs, and the front that owns it.
template <class Front, class Implementation, class... Inputs>
std::unique_ptr<Front> CreateAnalysis(ZavGeoFactory* factory, const ZavTopData& data, Inputs&... inputs) {
  return std::make_unique<Front>(factory, data, std::make_unique<Implementation>(factory, data, inputs...));
}
