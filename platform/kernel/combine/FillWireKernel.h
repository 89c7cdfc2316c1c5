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
// The faces beside a rim within a solid that go on across it: of a drilled shaft the wall, not that of the hole. None
// where neither side does.
std::vector<FillingContact> WallAround(const TopoDS_Shape& solid, const TopoDS_Wire& rim);

// A bent sheet that is open at its ends and along its length gets flat ends, and a flat side between them. None for
// other wires, and where it is open to doubt which edges belong to one end.
std::vector<TopoDS_Face> EndsAndSideOfSheet(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts);

// A face over a closed wire, which may have to pass through further edges. A hole in the faces around it is filled with
// what is missing of them; a flat wire with a plane where nothing else is asked, a circle that the faces around meet
// smoothly at one angle with part of a ball.
KernelResult FillWire(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts = {},
                      const std::vector<FillingContact>& through = {});

}  // namespace kernel
