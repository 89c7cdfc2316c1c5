#pragma once
#include <optional>

#include "ZavDefeatureRecord.h"
#include "ZavHoxDebug.h"
#include "ZavPJexDefeatureSelectionFilter.h"
#include "ZavPersistentExtTopOperator.h"

class ZavfynDefeatureContext;
struct ZavfynDftrRequest;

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
  ZavfynDftrRequest& GetRequest() const;  // what the engine sees of them
  ZavListPtrZavFace stoppingFaces, workArea;
  bool workAreaFrozen = false;

  // --- Outcome --------------------------------------------------------------------------------------------------
  ZavfynDefeatureContext& GetDefeatureContext() const;
  std::optional<ZavDefeatureRunCounts> expectedCounts;  // of an earlier run, to compare with
  ZavDefeatureOutputs GetOutputs() const;
  std::string GetReason(const ZavFace* face) const;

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
  void FreezeVoids();
  ZavListPtrZavFace WithTheirSurfaces(const ZavListPtrZavFace& picked, ZavPersistentBody& live) const;
  void AddFilter(std::unique_ptr<ZavPJexDefeatureSelectionFilter> filter);  // of this run
  void AddFiltersOfOptions();
  void AddFiltersOfEnvironment();
  bool TakeResult();  // false when it runs through a void that was put aside
  void ReportUnremovedFaces();
  void WriteReport() const;
  void Colorize(const ZavListPtrZavFace& faces, ZavPersistentBody* body, const ZavHoxDebug::Color (&colors)[3]) const;

  ZavDefeatureRunOptions* _Options;  // the caller's, unless it handed them over
  std::unique_ptr<ZavDefeatureRunOptions> _OptionsToDelete;
  ZavDefeatureInputs _Kept;
  ZavListPtrZavPJexDefeatureSelectionFilter _Filters;
  std::vector<std::unique_ptr<ZavPJexDefeatureSelectionFilter>> _FiltersOfRun;  // from the options and the environment
};
