#pragma once
// Finds what stands on the bevels and rounds beside some faces, or is cut into them, and would be in their way.

#include <Bnd_Box.hxx>

#include "FaceGraph.h"
#include "KernelBasics.h"
#include "ReintersectKernel.h"

inline namespace kernel {

struct FormsOnStrips {
  std::vector<std::vector<TopoDS_Face>> forms;
  std::vector<Bnd_Box> places;  // where the bevels and rounds are, and where they get to
  bool hasStrips = false;       // hidden corners have places, too
};

// `moving` are the numbers of the faces, `way` is theirs. A form whose middle the solid hides there counts as well,
// such as a fin that leans on the wall and comes out of the top again. `boresAlone`: without what they lead to, as the
// hollow of a housing.
FormsOnStrips FindFormsOnStrips(const TopoDS_Shape& solid, const FaceGraph& graph, const std::set<int>& moving,
                                const std::vector<BevelToKeep>& bevels, const gp_Vec& way, bool boresAlone);

// Whether there is any place for such forms: soon told.
bool HasStripsBeside(const FaceGraph& graph, const std::set<int>& moving, const std::vector<BevelToKeep>& bevels);

}  // namespace kernel
