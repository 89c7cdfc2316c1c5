#pragma once
#include "ZavDefeatureRunOptions.h"
#include "ZavDefeatureSelectionFilter.h"
#include "ZavPersistentCell.h"

// What the engine is asked for.
struct ZavfynDftrRequest {
  ZavDefeatureRunOptions options;                     // with what the environment adds
  ZavListPtrZavPJexDefeatureSelectionFilter filters;  // somebody else's
  ZavListPtrZavFace faces;                            // those that the caller picked
  // What must stay, by the caller's wish or because it lies outside the work area.
  ZavListPtrZavPersistentFace stopping;
  bool recognizeOnly = false;

  ZavListPtrZavPJexDefeatureSelectionFilter GetFilters(int kind) const {  // see ZavDefeatureFilterForms::Kind
    ZavListPtrZavPJexDefeatureSelectionFilter ofKind;
    for (ZavPJexDefeatureSelectionFilter* filter : filters)
      if (ZavDefeatureFilterForms::Of(filter)->GetKind() == kind) ofKind.Append(filter);
    return ofKind;
  }
};
