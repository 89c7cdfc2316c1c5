#pragma once
#include <optional>

#include "ZavCell.h"
#include "ZavMathAxis.h"
#include "ZavTolerance.h"

// What faces turn around.

// The same line, whatever the senses.
bool AreSameAxis(const ZavMathAxis& a, const ZavMathAxis& b, const ZavTolerance& tolerance);

// The axis of a cylinder, cone, sphere or torus; of a plane that coaxial circles bound, like the end of a turned part.
std::optional<ZavMathAxis> FindRevolutionAxis(const ZavFace& face, const ZavTolerance& tolerance);

// The one axis of all faces; none for faces without one. `areOfRevolution` tells whether each of them turns around it.
std::optional<ZavMathAxis> FindCommonAxis(const ZavListPtrZavFace& faces, const ZavTolerance& tolerance,
                                          bool& areOfRevolution);
