#pragma once
// Guesses the faces that are missing in an open skin from its free borders.

#include <Geom_Surface.hxx>
#include <TopoDS_Wire.hxx>

#include "FaceGraph.h"

inline namespace kernel {

// A surface through a free edge that cuts its face off there, so that the border stays on it when the face changes. It
// cuts off the next border edges too where it can, as the missing face would.
Handle(Geom_Surface) WallOn(const FaceGraph& graph, int link);

// What is missing of the faces around a window: they go on until they meet, free forms as they end. Empty where nothing
// tells how they do, as over a round corner.
std::vector<TopoDS_Face> ContinuedFaces(const FaceGraph& graph, const TopoDS_Wire& border);

// Faces that fill a closed free border which no plane holds: up to three planes that meet, or one round face. Empty
// where the border needs more.
std::vector<TopoDS_Face> MissingFaces(const FaceGraph& graph, const TopoDS_Wire& border);

}  // namespace kernel
