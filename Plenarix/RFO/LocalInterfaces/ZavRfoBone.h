#pragma once
#include "ZavRfoLists.h"
#include "ZavRibBone.h"
