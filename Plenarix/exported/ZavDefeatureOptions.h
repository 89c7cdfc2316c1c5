#pragma once
#include <memory>

#include "ZavPJexDefeatureRunOptions.h"
#include "ZavPJexDefeatureSelectionFilter.h"

// What ZavDefeatureOpe takes. Every one starts without a choice or a condition, and stays the caller's.
std::unique_ptr<ZavPJexDefeatureRunOptions> ZavCreateDefeatureRunOptions();
std::unique_ptr<ZavPJexDefeatureFilletSelectionFilter> ZavCreateDefeatureFilletSelectionFilter();
std::unique_ptr<ZavPJexDefeatureChamferSelectionFilter> ZavCreateDefeatureChamferSelectionFilter();
std::unique_ptr<ZavPJexDefeatureHoleSelectionFilter> ZavCreateDefeatureHoleSelectionFilter();
std::unique_ptr<ZavPJexDefeatureDraftSelectionFilter> ZavCreateDefeatureDraftSelectionFilter();
std::unique_ptr<ZavPJexDefeatureLogoSelectionFilter> ZavCreateDefeatureLogoSelectionFilter();
std::unique_ptr<ZavPJexDefeatureSlotSelectionFilter> ZavCreateDefeatureSlotSelectionFilter();
