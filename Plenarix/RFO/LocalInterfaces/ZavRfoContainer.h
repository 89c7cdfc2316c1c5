#pragma once
#include "ZavRfoLists.h"
#include "ZavRibContainer.h"
