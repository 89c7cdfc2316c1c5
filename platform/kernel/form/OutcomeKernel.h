#pragma once
// How every algorithm of this folder ends: its outcome, with a complete history, in normal form.

#include <TopTools_ListOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Face.hxx>
#include <functional>

#include "ResultKernel.h"
#include "SoundKernel.h"  // what every outcome is judged by

class BRepBuilderAPI_MakeShape;
class BRepTools_ReShape;

inline namespace kernel {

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

// Cells of one kind that were there before, and what stands in their place: all others in the result are new.
TopTools_MapOfShape OldCells(const TopoDS_Shape& before, TopAbs_ShapeEnum kind, const BRepTools_History& history);
// The others among its faces: they stand for no old one.
std::vector<TopoDS_Face> NewFacesOf(const TopoDS_Shape& before, const KernelResult& result);

// The solid in a shape that holds exactly one; null otherwise.
TopoDS_Shape OnlySolidOf(const TopoDS_Shape& shape);

}  // namespace kernel
