/*
 * Makes the kernel of a body change a SolidChange, constructors included.
 */
#pragma once
#include "GainKernel.h"
#include "ZavBodyChange.h"

struct ZavBodyChange::Kernel : SolidChange {
  using SolidChange::SolidChange;
};
