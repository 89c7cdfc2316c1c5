#pragma once
#include <string>

#include "ZavBodyKernel.h"

// Solids in files and built-in ones, for the programs beside this folder. Each call throws what it says to users.

// From a .step, .stp or .brep file.
ZavBody* ReadSolid(ZavGeoFactory& factory, const std::string& file);
void WriteSolid(const ZavBody& body, const std::string& file);

// Whether the name ends like one of these. Throws when it does not.
void CheckSolidFile(const std::string& file);

// Rounds the upright edge there.
TopoDS_Shape WithRoundEdge(const TopoDS_Shape& solid, double x, double y, double radius);

// 100 x 60 x 40 with a hole of radius 8 along its height; the upright edge at x = 100, y = 0 is rounded at 5.
ZavBody* BuiltInSolid(ZavGeoFactory& factory);
