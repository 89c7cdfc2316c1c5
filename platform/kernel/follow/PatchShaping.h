#pragma once
#include <Geom_BSplineSurface.hxx>

#include "ChangeKernel.h"
#include "KernelBasics.h"

inline namespace kernel {

// New shapes of free-form patches that touch each other and the faces around them, which have their new surfaces
// already, as well as they did before. Nothing where the patches cannot get smooth.
using Shapes = std::map<int, Handle(Geom_BSplineSurface)>;  // by face
std::optional<Shapes> FittingShapes(FaceChanges& changes, const std::set<int>& patches);

}  // namespace kernel
