#pragma once
// Where surfaces and curves meet beyond the borders of their faces and edges. Lines and conics stay exact.

#include <Bnd_Box.hxx>
#include <Geom_Curve.hxx>
#include <Geom_Surface.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Pnt.hxx>
#include <optional>
#include <vector>

inline namespace kernel {

// What a face or an edge lies on, without the limits that a trimmed surface or curve puts on it.
Handle(Geom_Surface) WholeSurfaceOf(const TopoDS_Face& face);
Handle(Geom_Curve) WholeCurveOf(const TopoDS_Edge& edge);
Handle(Geom_Curve) Untrimmed(Handle(Geom_Curve) curve);
// The line or circle that a free-form edge is, with other parameters than its own; null when it is neither.
Handle(Geom_Curve) SimpleCurveOf(const TopoDS_Edge& edge);
bool IsFree(const Handle(Geom_Curve) & curve);  // neither a line nor a conic

// Between two curved surfaces, only within `region`: endless cones can keep the kernel busy for minutes.
std::vector<Handle(Geom_Curve)> CrossingsOf(const Handle(Geom_Surface) & a, const Handle(Geom_Surface) & b,
                                            const Bnd_Box& region);
std::vector<double> CrossingsOf(const Handle(Geom_Curve) & curve, const Handle(Geom_Surface) & surface);

// The parameter of the point on the curve; nothing when it lies off it.
std::optional<double> ParameterOn(const Handle(Geom_Curve) & curve, const gp_Pnt& point, double tolerance);

// A closed free-form curve begins and ends somewhere on the way: the same one, begun far from the parameter. Others
// stay.
Handle(Geom_Curve) BegunOpposite(const Handle(Geom_Curve) & curve, double t);
// A round surface begins somewhere, and a ball has poles: the same one with these far from a point. Others stay.
Handle(Geom_Surface) BegunOpposite(const Handle(Geom_Surface) & surface, const gp_Pnt& point);
// A closed free-form curve that goes on round and round, with the same parameters. Others stay.
Handle(Geom_Curve) GoingRound(const Handle(Geom_Curve) & curve);
// A free-form curve without what lies beyond two parameters, which can spoil the measures of faces. Others stay whole.
Handle(Geom_Curve) PartOf(const Handle(Geom_Curve) & curve, double from, double to);

double PeriodOf(const Handle(Geom_Curve) & curve);  // 0 when it does not come back to its start
double LengthBetween(const Handle(Geom_Curve) & curve, double from, double to);

}  // namespace kernel
