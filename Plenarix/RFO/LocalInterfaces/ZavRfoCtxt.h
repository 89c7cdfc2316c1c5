#pragma once
#include "ZavRfoLists.h"
#include "ZavRibCtxt.h"
