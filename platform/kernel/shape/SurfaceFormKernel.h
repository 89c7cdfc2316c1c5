#pragma once
// What faces and edges are made of: planes, cylinders, lines, circles and the like.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Ax2.hxx>
#include <gp_Ax3.hxx>

#include "TolerancesKernel.h"

inline namespace kernel {

enum class SurfaceKind { Plane, Cylinder, Cone, Sphere, Torus, Free };

struct SurfaceForm {
  SurfaceKind kind = SurfaceKind::Free;
  gp_Ax3 frame;            // main direction: the normal of a plane, else the axis; a sphere has its centre as origin
  double radius = 0;       // of a cone at the frame's origin; of a torus that of the circle its tube runs along
  double minorRadius = 0;  // of the torus' tube
  double halfAngle = 0;    // of a cone; its radius grows along the axis when positive
};

// Sees through free-form surfaces that are one of the simple kinds within the tolerance, as other systems export them.
SurfaceForm FormOf(const TopoDS_Face& face, double tolerance = LengthTolerance);
bool SameSurface(const SurfaceForm& a, const SurfaceForm& b, double tolerance = LengthTolerance);
// Also true for two faces on one free-form surface.
bool OnSameSurface(const TopoDS_Face& a, const TopoDS_Face& b, double tolerance = LengthTolerance);

enum class CurveKind { Line, Circle, Ellipse, Free };

struct CurveForm {
  CurveKind kind = CurveKind::Free;
  gp_Ax2 frame;  // of a line: direction and a point; else the axis and the centre
  double radius = 0, minorRadius = 0;
};

CurveForm FormOf(const TopoDS_Edge& edge, double tolerance = LengthTolerance);

}  // namespace kernel
