#include "BodyWithoutBevels.h"

#include "EditEffort.h"
#include "ZavDefeatureOpe.h"
#include "ZavError.h"

ZavBody* MakeBodyWithoutBevels(ZavfynAnalysisImpl& run, ZavBody& body) {
  constexpr double Enough = 1, AnyWidth = 1e4;
  const auto options = ZavCreateDefeatureRunOptions();
  const auto bevels = ZavCreateDefeatureChamferSelectionFilter();
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  bevels->SetChordLengthInterval(0, AnyWidth);
  const EditEffort limit(Enough);
  try {
    const auto removal = ZavCreateDefeatureOpe(*run.GetFactory(), run.GetOwnTopData(), body, *options);
    removal->AppendSelectionFilter(bevels.get());
    if (removal->Run() != 0 || removal->GetResult() == &body) return nullptr;
    return removal->GetResult();
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    return nullptr;
  }
}
