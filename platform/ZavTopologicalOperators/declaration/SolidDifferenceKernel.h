#pragma once
// How far a rebuilt solid is from the one that it should be.

#include <GProp_GProps.hxx>
#include <TopoDS_Shape.hxx>

inline namespace kernel {

int NbSolidsIn(const TopoDS_Shape& shape);

// In volume, centre and inertia, as parts of them: the largest of these differences.
double MeasuredDifference(const GProp_GProps& one, const GProp_GProps& other);

// By a ten thousandth of the volume, or its centre by as much of the solid's size: what whoever measures both sees.
bool IsVisiblyOff(const TopoDS_Shape& solid, const TopoDS_Shape& rebuilt);

// Whether one has a corner or a face away from those of the other: a piece too much or too little, however small.
bool HasBorderBeside(const TopoDS_Shape& one, const TopoDS_Shape& other);

// The measured one, unless a closer look tells that both are the same, up to `same`, or that they are not.
double DifferenceBetween(const TopoDS_Shape& solid, const TopoDS_Shape& rebuilt, double same);

}  // namespace kernel
