#pragma once
#include "ZavRfoLists.h"
#include "ZavRibLnkr.h"
