#pragma once
// What work takes on an ordinary machine, in seconds: the average over some thousand edits, by what it is given. Limits
// of some tenths of a second are met within a factor of two or so, which is all they need. Whatever may take long
// counts itself:
//
//   EditEffort::Spend(CostOfCrossing(curve, surface));

#include <Geom_Curve.hxx>
#include <Geom_Surface.hxx>
#include <TopTools_ListOfShape.hxx>

inline namespace kernel {

// Between two questions of a builder whether to go on: those that combine faces ask for every pair that they look at.
// See `Patience`.
double CostOfStep(const TopTools_ListOfShape& given);

double CostOfCrossing(const Handle(Geom_Curve) & curve, const Handle(Geom_Surface) & surface);
double CostOfCrossing(const Handle(Geom_Surface) & one, const Handle(Geom_Surface) & other);
double CostOfPassing(const Handle(Geom_Curve) & one, const Handle(Geom_Curve) & other);  // where they are nearest
double CostOfCheck(const TopoDS_Shape& face);                                            // of one face, by the kernel
double CostOfRibbons(const TopoDS_Shape& solid);  // fillets or chamfers, built at once

}  // namespace kernel
