#pragma once
#include "ZavRfoLists.h"
#include "ZavTopRibSki.h"
