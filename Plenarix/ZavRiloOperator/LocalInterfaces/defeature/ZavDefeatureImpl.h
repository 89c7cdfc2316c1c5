#pragma once
#include "ZavDefeatureRunOptions.h"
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
  ZavListPtrZavFace inputFaces, stoppingFaces, workArea;
  bool workAreaFrozen = false;

  // --- What the engine asks -------------------------------------------------------------------------------------
  const ZavDefeatureRunOptions& GetRunOptions() const { return *_Options; }
  bool IsRecognizeOnly() const;
  void SetRecognizeOnly(bool only) { _RecognizeOnly = only; }
  ZavListPtrZavPJexDefeatureSelectionFilter GetFilters(int kind) const;  // see ZavDefeatureFilterForms::Kind
  // What must stay, by the caller's wish or because it lies outside the work area.
  ZavListPtrZavFace GetStoppingFacesIn(ZavPersistentBody* body) const;

  // --- Outcome --------------------------------------------------------------------------------------------------
  ZavListPtrZavFace GetPropagatedFaces() const;
  ZavListPtrZavFace GetUnremovableFaces() const;
  ZavfynDefeatureContext& GetDefeatureContext() const;

 private:
  void Prepare();
  void FindFacesOfZone(ZavListPtrZavFace& picked);
  void AddFiltersOfOptions();
  void TakeResult();
  void ReportUnremovedFaces();

  ZavDefeatureRunOptions* _Options;
  bool _RecognizeOnly = false;
  ZavListPtrZavPJexDefeatureSelectionFilter _Filters;
  std::vector<std::unique_ptr<ZavPJexDefeatureSelectionFilter>> _FiltersOfRun;  // from the options' intervals
  ZavListPtrZavPersistentFace _Stopping;
};
