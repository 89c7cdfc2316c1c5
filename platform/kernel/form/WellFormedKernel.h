#pragma once
#include <Geom_Curve.hxx>
#include <Geom_Surface.hxx>
#include <TopoDS_Shape.hxx>
#include <functional>

inline namespace kernel {

// Whether a shape from a file can be walked over at all: parts lie in wholes of a higher kind, have an orientation that
// there is, and faces, edges and corners have their geometry, which lies somewhere. The kernel's reader builds whatever
// the file says, and its algorithms follow it. Says nothing about whether the shape is sound.
bool IsWellFormed(const TopoDS_Shape& shape);

// The same for what enters as a body, where faces have borders, too, that close. Tells what is wrong, and null when
// nothing is. Parts that `isKnown` are not looked at again.
const char* FindFlaw(const TopoDS_Shape& shape, const std::function<bool(const TopoDS_Shape& part)>& isKnown = {});

bool LiesSomewhere(const Handle(Geom_Surface) & surface);
bool LiesSomewhere(const Handle(Geom_Curve) & curve);

}  // namespace kernel
