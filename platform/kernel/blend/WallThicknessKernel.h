#pragma once
// Tells whether a solid has the walls that it should have.

#include <TopoDS_Face.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// Walls without material behind their middle, though the solid has some there, and those that an inner side of the
// outcome comes too close to.
std::vector<TopoDS_Face> FaultyWalls(const TopoDS_Shape& outcome, const TopoDS_Shape& solid,
                                     const std::vector<TopoDS_Face>& walls, const std::vector<TopoDS_Face>& openings,
                                     double thickness);

// Whether the openings are open and the walls as thick as they should be, but where the solid is thinner than that
// itself: behind the middle of each, and at places all over the solid. The wall of a hole that reaches into the room
// can be forgotten, or all of a room.
bool IsHollowedRight(const TopoDS_Shape& outcome, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls,
                     const std::vector<TopoDS_Face>& openings, double thickness);

// Whether walls of this thickness may leave any room. Where they don't, each builder searches for long.
bool HasRoomWithin(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls, double thickness);

// Whether a solid is so thin that its walls fill it.
bool IsAllWall(const TopoDS_Shape& solid, double thickness);

}  // namespace kernel
