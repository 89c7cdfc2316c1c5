#pragma once
#include "ZavRfoLists.h"
#include "ZavTopRibFac.h"
