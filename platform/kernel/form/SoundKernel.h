#pragma once
// Whether a changed shape is sound. Looks at what changed alone; the limits stand in CheckLimits.h.

#include <TopoDS_Face.hxx>
#include <functional>

inline namespace kernel {

struct FacesOfTwo;
struct SolidChange;

// True when every face of `after` that `before` does not hold is sound and, of solids, no edge is left open.
bool ChangeIsSound(const TopoDS_Shape& before, const TopoDS_Shape& after);
bool NewFacesAreSound(const TopoDS_Shape& before, const TopoDS_Shape& after);  // the same for open skins
bool NewFacesAreSound(const FacesOfTwo& exchanged);
// The same after a whole edit, as far as that does not take long to tell.
bool FewAreSound(const SolidChange& change);

// The kernel's check of one face. Of a face with very many borders only the outer and the new ones are looked at.
bool IsSound(const TopoDS_Face& face, const std::function<bool(const TopoDS_Shape&)>& isOldWire);

// Whether a void was left behind where the solid around it is gone: in a rib, or in the round of an inner corner.
bool HasVoidOutside(const TopoDS_Shape& solid);

// Whether a hollow grew through the walls around it: the solid lost more than it had.
bool IsInsideOut(const SolidChange& change);

}  // namespace kernel
