#pragma once
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavOperatorOutputs.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavTolerance.h"

class ZavPersistentOperator;

// Implementation base of all operators here: on a plain body, or on one of a larger run.
class ZavfynAnalysisImpl : public ZavPersistentExtTopOperator {
 public:
  ZavfynAnalysisImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body);
  ZavfynAnalysisImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavPersistentBody& body,
                     ZavPersistentCellInfra& infra);
  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void Dump(ZavHoxOutput& output) override;

  // What the last run found: written, and compared with what an earlier one wrote. Nothing, unless it is a
  // ZavfynRecordedAnalysis.
  virtual void WriteFindings(ZavMathStream&) const {}
  virtual bool HasFindingsOf(ZavMathStream&, ZavHoxOutput&, int) const { return true; }
  virtual void DumpFindingsOf(ZavMathStream&, ZavHoxOutput&) const {}

  // Runs another operator that was made in the same infrastructure; 0 on success.
  int RunInside(ZavPersistentOperator& op);
  ZavTopData GetOwnTopData() const { return ZavTopData(GetSoftwareConfiguration()); }  // without the caller's journal
  bool IsStopped() const;                                                              // by the caller
  // By developers, with the debug variable "AUTO_PARTITIONING_DEBUG_MODE": they get marks on bodies and files about
  // them. Never by a harness.
  static bool IsWatched();

 protected:
  const ZavTolerance& GetTolerance() const;
  virtual const char* GetTitle() const = 0;         // for dumps
  virtual int GetTraceNumber() const { return 0; }  // its runs are traced under it, if any
};

// Findings are described like inputs, with `Newest` and `Exchange`. They know how to Dump, DumpRecorded as well where
// that reads differently, and IsSameAs: whether those of an earlier run are the same, which is told in the words of
// each operator; at level 0 nothing is compared.
template <class Findings>
class ZavfynRecordedAnalysis : public ZavfynAnalysisImpl {
 public:
  using ZavfynAnalysisImpl::ZavfynAnalysisImpl;
  virtual Findings GetFindings() const = 0;
  virtual Findings CreateFindings() const { return {}; }  // to read into

  void DumpOutput(ZavHoxOutput& output) override { GetFindings().Dump(output); }
  void WriteFindings(ZavMathStream& stream) const override { ZavWriteInputs(stream, GetFindings()); }
  void DumpFindingsOf(ZavMathStream& recorded, ZavHoxOutput& output) const override {
    Findings before = CreateFindings();
    if (ZavReadOutputs(recorded, *GetFactory(), before) >= 0) ZavDumpRecorded(before, output);
  }
  bool HasFindingsOf(ZavMathStream& recorded, ZavHoxOutput& output, int level) const override {
    Findings before = CreateFindings();
    return ZavReadOutputs(recorded, *GetFactory(), before) >= 0 && GetFindings().IsSameAs(before, output, level);
  }
};

// The body of every creator: an implementation on its inputs, and the front that owns it. Null without factory.
template <class Front, class Implementation, class... Inputs>
std::unique_ptr<Front> CreateAnalysis(ZavGeoFactory* factory, const ZavTopData& data, Inputs&... inputs) {
  if (!factory) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(factory, data, std::make_unique<Implementation>(factory, data, inputs...));
}
