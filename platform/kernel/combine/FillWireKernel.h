#pragma once
// Faces over closed wires.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// The face in the plane of a wire. Null where it lies in none.
TopoDS_Face PlanarFace(const TopoDS_Wire& wire);

// How a filling meets the face beside an edge of its border. An edge without face is only touched.
struct FillingContact {
  TopoDS_Edge edge;
  TopoDS_Face face = {};
  int continuity = 0;  // 0 contact, 1 tangency, 2 curvature
};
// A face over a closed wire, which may have to pass through further edges: planar where the wire is and nothing else is
// asked, part of a ball over a circle that the faces around meet smoothly at one angle. With `exact`, or
// where curvature is to be kept, a hole in one plane, cylinder or the like is filled with that surface.
KernelResult FillWire(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts = {},
                      const std::vector<FillingContact>& through = {}, bool exact = false);

}  // namespace kernel
