#pragma once
#include "ZavfynProjectPilot.h"

// What the environment of the process asks of feature models, read once when the library is loaded. Off unless set.

bool QelIsProfileOriginDisabled();  // profiles are measured from the origin of space instead of the center of their
                                    // plane
bool QelReadsSketchesAsWires();     // sketches that are read become wires and faces of the geometry factory
