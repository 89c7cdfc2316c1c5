#pragma once
#include <Geom_Surface.hxx>
#include <TopoDS_Face.hxx>
#include <functional>

#include "ResultKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

struct SurfaceChange {
  TopoDS_Face face;
  Handle(Geom_Surface) surface;  // its direction does not matter
  bool keepsParameters = false;  // it is the old one, stretched or shifted: points go where their parameters are
  // Where points of the old one go, for smooth neighbours to meet there; to the nearest ones when it is empty.
  std::function<gp_Pnt(const gp_Pnt&)> carry = {};
};

// Puts surfaces under faces and leaves the edges where they are, with tolerances that reach both sides; no farther than
// allowed, or half as far again as before. Names the face that would lie farther off. Whether the outcome
// is sound is left to the caller.
KernelResult PutUnder(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, double allowed);

// How far the image of a curve lies from it, measured at many places.
double GapOf(const CurvePiece& curve, const Handle(Geom2d_Curve) & image, const Handle(Geom_Surface) & surface);

// Whether an edge of the face stands for a pole of its surface.
bool HasPole(const TopoDS_Face& face);

// The surface of a round form begins where the face does, which so does not lie across its seam; nor does its other
// half.
gp_Ax3 FrameBeside(const SurfaceForm& form, const TopoDS_Face& face);
Handle(Geom_Surface) SurfaceOf(const SurfaceForm& form, const gp_Ax3& frame);  // null for free forms

}  // namespace kernel
