#pragma once
#include <Geom_Surface.hxx>

inline namespace kernel {

// A copy of a free-form surface that is a plane, cylinder, cone, sphere or torus in truth, with each point moved along
// its normal: a free form again, with the same parameters, and exact however often it is done. Null for all others.
Handle(Geom_Surface) GrownPlainForm(const Handle(Geom_Surface) & surface, double growth);

}  // namespace kernel
