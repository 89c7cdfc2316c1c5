#pragma once
#include "ZavRfoLists.h"
#include "ZavRibJoin.h"
