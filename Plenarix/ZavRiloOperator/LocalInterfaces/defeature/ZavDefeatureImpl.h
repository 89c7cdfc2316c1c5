#pragma once
#include <optional>

#include "ZavDefeatureRecord.h"
#include "ZavHoxDebug.h"
#include "ZavPJexDefeatureSelectionFilter.h"
#include "ZavPersistentExtTopOperator.h"

class ZavfynDefeatureContext;

// Prepares a run of the defeature engine, and gives its outcome to the caller.
class ZavDefeatureImpl : public ZavPersistentExtTopOperator {
 public:
  ZavDefeatureImpl(ZavGeoFactory* factory, ZavBody* body, ZavSoftwareConfiguration* configuration,
                   ZavDefeatureRunOptions& options);
  ~ZavDefeatureImpl() override;

  int RunPersistentOperator() override;
  const ZavString* GetOperatorId() const override;

  // --- Inputs ---------------------------------------------------------------------------------------------------
  void AppendFilter(ZavPJexDefeatureSelectionFilter* filter);  // stays the caller's; null is passed over
  ZavDefeatureInputs GetInputs() const;
  void SetInputs(ZavDefeatureInputs inputs);  // from a record; keeps what they hold
  void DeleteRunOptionsByDestructor(bool on);
  void WriteInput(ZavMathStream& stream) override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  ZavListPtrZavFace inputFaces, stoppingFaces, workArea;
  bool workAreaFrozen = false;

  // --- What the engine asks -------------------------------------------------------------------------------------
  const ZavDefeatureRunOptions& GetRunOptions() const { return _OptionsOfRun; }
  bool IsRecognizeOnly() const;
  void SetRecognizeOnly(bool only) { _RecognizeOnly = only; }
  ZavListPtrZavPJexDefeatureSelectionFilter GetFilters(int kind) const;  // see ZavDefeatureFilterForms::Kind
  // What must stay, by the caller's wish or because it lies outside the work area.
  ZavListPtrZavFace GetStoppingFacesIn(ZavPersistentBody* body) const;

  // --- Outcome --------------------------------------------------------------------------------------------------
  ZavListPtrZavFace GetPropagatedFaces() const;
  ZavListPtrZavFace GetUnremovableFaces() const;
  ZavfynDefeatureContext& GetDefeatureContext() const;
  std::optional<ZavDefeatureRunCounts> expectedCounts;  // of an earlier run, to compare with
  ZavDefeatureOutputs GetOutputs() const;

  // --- Dumps ----------------------------------------------------------------------------------------------------
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;
  void DumpRecordedOutput(ZavMathStream& recorded,
                          ZavHoxOutput& output);  // from now on it is what a run is compared with
  void ColorizeCells(const ZavBody* body) const;  // while somebody watches the run
  HRESULT ColorizeInputBody() const;
  HRESULT ColorizeResultBody() const;

 private:
  void Prepare(bool withoutBubbles);
  void FindFacesOfZone(ZavListPtrZavFace& picked);
  ZavListPtrZavFace WithTheirSurfaces(const ZavListPtrZavFace& picked, ZavPersistentBody& live) const;
  void AddFiltersOfOptions();
  void AddFiltersOfEnvironment();
  bool TakeResult();  // false when it runs through a void that was put aside
  void ReportUnremovedFaces();
  void WriteReport() const;
  void Colorize(const ZavListPtrZavFace& faces, ZavPersistentBody* body, const ZavHoxDebug::Color (&colors)[3]) const;

  ZavDefeatureRunOptions* _Options;  // the caller's, unless it handed them over
  std::unique_ptr<ZavDefeatureRunOptions> _OptionsToDelete;
  ZavDefeatureRunOptions _OptionsOfRun;  // with what the environment adds
  bool _RecognizeOnly = false;
  ZavDefeatureInputs _Kept;
  ZavListPtrZavPJexDefeatureSelectionFilter _Filters;
  std::vector<std::unique_ptr<ZavPJexDefeatureSelectionFilter>> _FiltersOfRun;  // from the options and the environment
  ZavListPtrZavPersistentFace _Stopping;
};
