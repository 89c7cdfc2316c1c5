#pragma once
#include "ZavPersistentExtTopOperator.h"
#include "ZavTolerance.h"

// Implementation base of operators that look at a body and change nothing: on a plain body, or on one of a larger run.
class ZavfynAnalysisImpl : public ZavPersistentExtTopOperator {
 public:
  ZavfynAnalysisImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body);
  ZavfynAnalysisImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavPersistentBody& body,
                     ZavPersistentCellInfra& infra);
  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  bool IsStopped() const;  // by the caller
  const ZavTolerance& GetTolerance() const;
  virtual const char* GetTitle() const = 0;         // for dumps
  virtual int GetTraceNumber() const { return 0; }  // its runs are traced under it, if any
};

// The body of every creator: an implementation on its inputs, and the front that owns it.
template <class Front, class Implementation, class... Inputs>
std::unique_ptr<Front> CreateAnalysis(ZavGeoFactory* factory, const ZavTopData& data, Inputs&... inputs) {
  return std::make_unique<Front>(factory, data, std::make_unique<Implementation>(factory, data, inputs...));
}
