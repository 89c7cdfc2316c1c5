#pragma once
// Skins of straight lines: square on faces, from one wire to another, or across thin walls.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Dir.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// An edge with the face that the skin through it stands on.
struct EdgeOnFace {
  TopoDS_Edge edge;
  TopoDS_Face face;
};

// A ruled skin through edges that hang together, which reaches this far to both sides of the faces. Where the normals
// meet it ends before. A circle around a turned face gives the whole plane or cone that the normals make there; refused
// are other curves on round faces whose normals turn along them.
KernelResult SquareSkin(const std::vector<EdgeOnFace>& edges, double length);

// From one wire to another; both are closed, or both are open.
KernelResult SkinBetween(const TopoDS_Wire& from, const TopoDS_Wire& to);

// A ruled skin from one side of a wall to the other, half way up: it follows the wall where that bends, rises or falls.
// Each side is made of faces that hang together and whose surfaces have lines along the wall, as drafted ones do.
KernelResult NeutralSkin(const std::vector<TopoDS_Face>& side, const std::vector<TopoDS_Face>& otherSide,
                         const gp_Dir& pull);

}  // namespace kernel
