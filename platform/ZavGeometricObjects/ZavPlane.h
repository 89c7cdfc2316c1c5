#pragma once
#include "ZavSurface.h"

using ZavPlane = ZavSurface;  // surfaces of all kinds are of one class; GetType tells them apart
