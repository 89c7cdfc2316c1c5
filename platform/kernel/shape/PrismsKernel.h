#pragma once
// Surfaces that an outline leaves behind on its straight way, as files store the flanks of gears and the sides of cut
// sheets: splines in one direction, straight in the other.

#include <Geom_BSplineCurve.hxx>
#include <Geom_Surface.hxx>
#include <gp_Vec.hxx>
#include <optional>
#include <vector>

inline namespace kernel {

struct Prism {
  Handle(Geom_BSplineCurve) outline;  // where it begins
  gp_Vec way;
  bool isEndless;  // both ways
};

// Nothing for all other surfaces.
std::optional<Prism> PrismOf(const Handle(Geom_Surface) & surface);

// Where a prism meets a plane, or a cylinder along its way: lines, or its outline on that plane. Both
// are exact, and take a hundredth of a search. Nothing where one is needed.
std::vector<Handle(Geom_Curve)> CrossingsOfPrism(const Handle(Geom_Surface) & surface,
                                                 const Handle(Geom_Surface) & other);

}  // namespace kernel
