#pragma once
#include "ZavRfoLists.h"
#include "ZavTopRibVtx.h"
