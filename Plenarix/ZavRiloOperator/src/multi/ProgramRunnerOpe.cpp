/*
 * Wraps a program's runner as an operator with persistent bodies. The runner names the inputs and
 * does the work; around its run, the implementation passes on the session settings and then turns
 * one or several results into a single body with a journal. A run without a result ends with an
 * error.
 */
#include "ProgramRunnerOpe.h"

#include "AskFor.h"
#include "ZavIPJexTopMultiResult.h"
#include "ZavIPRiloRunnerOperator.h"
#include "ZavIPRiloVectorialRunnerOperator.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavTopOpInError.h"

namespace {

class ProgramRunnerImpl : public ZavRiloShapeExtTopOperator {
 public:
  // The base class gets an empty list of bodies because the runner itself tells its inputs.
  ProgramRunnerImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration,
                    const SharedPtr<ZavIPJexRunnerOperator>& runner)
      : ZavRiloShapeExtTopOperator(factory, ZavListPtrZavBody(), configuration), _Runner(runner) {}

  void GetInputBodies(ZavListPtrZavBody& replaced, ZavListPtrZavBody& onlyRead) const override {
    _Runner->GetInputBodies(replaced, onlyRead);
  }
  int RunPersistentOperator() override;

 private:
  void Prepare() const;
  ZavPersistentBody* TakeResult();

  SharedPtr<ZavIPJexRunnerOperator> _Runner;
};

void ProgramRunnerImpl::Prepare() const {
  // Both interfaces are optional, and a runner without them runs without these settings.
  if (const auto live = AskFor<ZavIPRiloRunnerOperator>(*_Runner, IID_ZavIPRiloRunnerOperator)) {
    live->SetWumBaseServices(GetWumBaseServices());
    live->SetDRepBehavior(GetDRepBehavior());
  }
  const auto several = AskFor<ZavIPRiloVectorialRunnerOperator>(*_Runner, IID_ZavIPRiloVectorialRunnerOperator);
  if (several && GetBodiesInSession()) several->SetBodiesInSession(*GetBodiesInSession());
}

// Several results become one body.
ZavPersistentBody* ProgramRunnerImpl::TakeResult() {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavListPtrZavBody inputs, onlyRead;
  GetInputBodies(inputs, onlyRead);
  // Bodies that are only read are sources as well, since the journal of a result may refer to
  // them. One that is in both lists counts once.
  inputs.AppendIfAbsent(onlyRead);
  ZavListPtrZavPersistentBody sources, results;
  for (ZavBody* input : inputs) sources.AppendIfAbsent(infra.AppendInputBody(input));
  const auto take = [&](ZavBody* result, const ZavHoxJournalList* journal) {
    if (result) results.Append(infra.CreatePersistentBodyFromJournal(result, sources, journal));
  };
  const auto several = AskFor<ZavIPJexTopMultiResult>(*_Runner, IID_ZavIPJexTopMultiResult);
  if (!several) take(_Runner->GetResult(), _Runner->GetCMJournal());
  if (several) several->BeginningResult();
  // Ends when the announced number is reached or the runner has no next result, whichever comes
  // first. With three announced and NextResult failing after the second, two are taken.
  for (int left = several ? several->GetNumberOfResults() : 0; left > 0; left = several->NextResult() ? left - 1 : 0) {
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    ZavBody* const result = several->GetLiveResult(&journal);
    take(result, &journal);
  }
  if (results.IsEmpty()) return nullptr;
  ZavPersistentBody* whole =
      results.Size() == 1 ? results[1] : infra.CreateNewPersistentBodyByMergingPersistentBodyList(results);
  // The journal is filled anew from the sources to the final body, as the journals of single
  // results do not describe a merged one.
  auto cells = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  infra.FillHoxJournal(whole, cells.get(), sources);
  SetPersistentBodyResultAndLastJournalResult(whole, cells.release());
  return whole;
}

int ProgramRunnerImpl::RunPersistentOperator() {
  Prepare();
  // Results are asked for only after a run that did not fail.
  if (_Runner->Run() >= 0 && TakeResult()) return 0;
  ZavTopOpInError error("TopOpIntInvalidInput");
  error.AddParameter("an operator of the program gives no result");
  GetPersistentCellInfra()->SetLastError(error.Clone());
  return 1;
}

}  // namespace

std::unique_ptr<ProgramRunnerOpe> CreateProgramRunnerOpe(ZavGeoFactory& factory, const ZavTopData& data,
                                                         const SharedPtr<ZavIPJexRunnerOperator>& runner) {
  return std::make_unique<ProgramRunnerOpe>(
      &factory, data, std::make_unique<ProgramRunnerImpl>(&factory, data.GetSoftwareConfiguration(), runner));
}
