#pragma once
// How every algorithm of this folder ends: its outcome, with a complete history, in normal form.

#include <TopTools_ListOfShape.hxx>
#include <TopoDS_Face.hxx>
#include <functional>

#include "ResultKernel.h"

class BRepBuilderAPI_MakeShape;
class BRepTools_ReShape;

// What an algorithm knows about one sub-shape of its input.
struct KernelImages {
  std::function<TopTools_ListOfShape(const TopoDS_Shape&)> modified;
  std::function<TopTools_ListOfShape(const TopoDS_Shape&)> generated;
};

// The history names only what is in `shape`. Where the algorithm is silent about an edge or vertex, it is followed
// through the images of its faces.
KernelResult OutcomeOf(const std::vector<TopoDS_Shape>& inputs, const TopoDS_Shape& shape, const KernelImages& images);
// The same for a step in between: not yet in normal form.
KernelResult StepOf(const std::vector<TopoDS_Shape>& inputs, const TopoDS_Shape& shape, const KernelImages& images);
KernelResult StepOf(const TopoDS_Shape& shape, BRepTools_ReShape& exchanged);  // with its parts exchanged so
KernelResult OutcomeOf(const std::vector<TopoDS_Shape>& inputs, BRepBuilderAPI_MakeShape& algorithm);
KernelImages ImagesOf(BRepBuilderAPI_MakeShape& algorithm);

// True when every face of `after` that `before` does not hold is sound and, on a closed shape, no edge is left open.
// Costs what changed.
bool ChangeIsSound(const TopoDS_Shape& before, const TopoDS_Shape& after);
bool NewFacesAreSound(const TopoDS_Shape& before, const TopoDS_Shape& after);  // the same for open skins

// The kernel's check of one face. Of a face with very many wires only the outer and the new ones are looked at.
bool IsSound(const TopoDS_Face& face, const std::function<bool(const TopoDS_Shape&)>& isOldWire);

// Whether a void was left behind where the solid around it is gone: in a rib, or in the round of an inner corner.
bool HasVoidOutside(const TopoDS_Shape& solid);

// The solid in a shape that holds exactly one; null otherwise.
TopoDS_Shape OnlySolidOf(const TopoDS_Shape& shape);
