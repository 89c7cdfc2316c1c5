#pragma once
// Surfaces and curves as a map of space leaves them.

#include <Geom_Curve.hxx>
#include <Geom_Surface.hxx>
#include <functional>

inline namespace kernel {

using SpaceMap = std::function<gp_Pnt(const gp_Pnt&)>;

// Splines whose parameters lead to the same points as before, moved by the map: curves on the surface keep their
// places. `box` is the part of the surface that counts, from u to u and v to v. No step between knots is longer than
// `longest`, a part of the whole; 0: as long as it can be. Null where no spline follows the map so closely.
Handle(Geom_Surface) MappedSurface(const Handle(Geom_Surface) & surface, const SpaceMap& map, double tolerance,
                                   const double (&box)[4], double longest = 0, int mostKnots = 400);
// The same through the points that `at` gives for the parameters of a surface.
Handle(Geom_Surface) SurfaceThrough(const std::function<gp_Pnt(double u, double v)>& at, double tolerance,
                                    const double (&box)[4], double longest = 0, int mostKnots = 400);
// The same where each point only shifts a little. Splines that bend in their own knots, which no smooth one follows,
// keep these: then only the shift has to be followed.
Handle(Geom_Surface)
    ShiftedSurface(const Handle(Geom_Surface) & surface, const std::function<gp_Vec(double u, double v)>& shift,
                   double tolerance, const double (&box)[4], int mostKnots);
Handle(Geom_Curve) MappedCurve(const Handle(Geom_Curve) & curve, const SpaceMap& map, double tolerance, double from,
                               double to, double longest = 0);

}  // namespace kernel
