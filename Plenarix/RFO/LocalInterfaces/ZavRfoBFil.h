#pragma once
#include "ZavRfoLists.h"
#include "ZavRibBFil.h"
