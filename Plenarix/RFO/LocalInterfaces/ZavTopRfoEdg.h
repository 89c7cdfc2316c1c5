#pragma once
#include "ZavRfoLists.h"
#include "ZavTopRibEdg.h"
