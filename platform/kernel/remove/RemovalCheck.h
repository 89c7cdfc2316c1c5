#pragma once
// Whether faces came off a solid rightly. What holds for every change is asked in SoundKernel.h.

#include <TopoDS_Face.hxx>
#include <vector>

#include "GainKernel.h"
#include "ResultKernel.h"

inline namespace kernel {

// Those of the faces of which any of these became, also where they were divided.
std::vector<TopoDS_Face> FacesThatBecame(const std::vector<TopoDS_Face>& now, const std::vector<TopoDS_Face>& faces,
                                         const BRepTools_History& steps);

// Whether what closes a gap fills no more than that, and does not just cover the removed faces again. Of the others
// only those around the gap count.
bool FillsGap(const std::vector<TopoDS_Face>& removed, const FacesOfTwo& exchanged);
// Whether a neighbour is elsewhere now: it may give up its middle, as a pin on a bevel that gets a corner, but not all
// of it. A round one closes the gap with the far side of its surface then. A flat one may be a ledge that looks the
// other way now.
bool HasLeftItsPlace(const TopoDS_Face& face, const TopoDS_Face& now);
// For removers that make neighbours longer until they meet somewhere: whether they met far out, took other faces along
// or turned them over. Where what was removed shall return, no other may go.
bool SpoilsOthers(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& removed, const KernelResult& outcome,
                  bool comeBack = false);

// Whether others have gone along, or new corners lie beyond the room of what was removed, as those of a slot that runs
// on through the solid.
bool RemovalStrays(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& removed, const KernelResult& outcome);

// Whether the whole is still a solid whose faces keep their places and do not cross. `forNow` allows the latter.
bool RemovalIsSound(const TopoDS_Shape& before, const KernelResult& outcome, bool forNow);

}  // namespace kernel
