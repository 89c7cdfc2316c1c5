#pragma once
#include "ZavRfoLists.h"
#include "ZavRibMeeting.h"
