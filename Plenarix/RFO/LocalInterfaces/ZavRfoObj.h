#pragma once
#include "ZavRfoLists.h"
#include "ZavRibObj.h"
