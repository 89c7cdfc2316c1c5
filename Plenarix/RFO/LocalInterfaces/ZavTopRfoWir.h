#pragma once
#include "ZavRfoLists.h"
#include "ZavTopRibWir.h"
