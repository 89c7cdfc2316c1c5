#pragma once
#include "ChangeKernel.h"

// Whether a solid gained or lost no more than the changed faces can have swept over. A result with faces on the wrong
// side of the material can pass every other check. Where faces run into others on their way, they may have been as
// large in between as the solid is wide.
bool SweepIsPlausible(const TopoDS_Shape& before, const KernelResult& after, const FaceChanges& changes,
                      bool runIntoOthers);

// The same for a whole edit that moved faces and did more besides, such as taking fillets off and putting them back.
struct Sweep {
  TopoDS_Face face;
  gp_Trsf way;
};
bool SweepIsPlausible(const TopoDS_Shape& before, const TopoDS_Shape& after, const std::vector<Sweep>& sweeps);
// Whether each flat face is where its way leads, with the material on the same side.
bool FlatFacesArrived(const TopoDS_Shape& before, const TopoDS_Shape& after, const std::vector<Sweep>& sweeps);

// The kernel's check of new faces, where it does not take long: those with very many borders are left out, and all when
// there are too many.
bool FewNewFacesAreSound(const TopoDS_Shape& before, const TopoDS_Shape& after);
