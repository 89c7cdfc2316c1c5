#pragma once
// Tells where the free border of a skin runs when its faces change.

#include <Geom_Surface.hxx>

#include "ShapeQueriesKernel.h"

// A surface through a free edge that cuts its face off there, so that the border stays on it. It cuts off the next
// border edges too where it can, as the face that is missing in the skin would.
Handle(Geom_Surface) WallOn(const FaceGraph& graph, int link);
