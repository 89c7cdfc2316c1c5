#pragma once
// Where the border of a skin gets when it moves on the surfaces of its faces.

#include <Bnd_Box.hxx>
#include <Geom_Curve.hxx>
#include <map>

#include "CrossingKernel.h"
#include "ExtendKernel.h"
#include "FaceGraph.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

// A free edge that moves outwards on its face.
struct Advance {
  gp_Pnt reached;             // where the edge's middle goes
  Handle(Geom_Curve) border;  // the new edge lies on it
};

// The surface of a face; a free form, which ends somewhere, is longer by so much on all sides that it has.
Handle(Geom_Surface) SurfaceAround(const TopoDS_Face& face, double length, int continuity);

class BorderGrowth {
 public:
  BorderGrowth(const FaceGraph& graph, const SkinGrowth& growth)
      : _Graph(graph), _Growth(growth), _Length(growth.length) {}

  // Free-form surfaces end somewhere; they grow first, so that what is found on them does not end there, too.
  const TopoDS_Face& GroundOf(int face);
  Advance AdvanceOf(const TopoDS_Edge& edge, int face, double length);
  // The point so far from `from`, on the surface.
  static gp_Pnt Walked(const SurfaceForm& form, const Sheet& sheet, const gp_Pnt& from, const gp_Vec& out,
                       double length);
  // A piece of a curve that goes on beyond its ends, on the surface of a face. Null where the surface bends away too
  // far along it, or ends.
  Handle(Geom_Curve) GoneOn(const CurvePiece& piece, const TopoDS_Face& ground) const;
  // The curve that runs through all points; null without one.
  static Handle(Geom_Curve) CurveOver(const std::vector<gp_Pnt>& points, const std::vector<Handle(Geom_Curve)>& curves);
  Bnd_Box RegionAround(const std::vector<gp_Pnt>& points) const;

 private:
  // A free-form curve that goes on straight beyond its ends, far enough for corners; others go on by themselves.
  Handle(Geom_Curve) Lengthened(const Handle(Geom_Curve) & curve, double first, double last) const;
  // All points of the edge go on by the length, each across the edge.
  CurvePiece Beside(const TopoDS_Edge& edge, int face, const SurfaceForm& form, double length);
  // A circle across a cylinder, cone or torus: its own axis is theirs.
  static bool IsAround(const CurveForm& curve, const SurfaceForm& form);
  // A circle where the bend of a pipe ends. That goes on around the bend, by the length along the pipe's middle.
  static bool IsAcrossBend(const CurveForm& curve, const SurfaceForm& form);
  static Handle(Geom_Curve)
      NearestCurve(const std::vector<Handle(Geom_Curve)>& curves, const gp_Pnt& point, const TopoDS_Edge& culprit);

  const FaceGraph& _Graph;
  const SkinGrowth _Growth;
  const double _Length;
  std::map<int, TopoDS_Face> _Grounds;
};

}  // namespace kernel
