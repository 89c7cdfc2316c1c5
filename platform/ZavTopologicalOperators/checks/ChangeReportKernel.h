/*
 * Makes the report's kernel a SolidChange, so it passes straight to kernel checks.
 */
#pragma once
#include "ChangeReport.h"
#include "GainKernel.h"

struct ChangeReport::Kernel : SolidChange {
  using SolidChange::SolidChange;
};
