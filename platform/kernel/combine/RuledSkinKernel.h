#pragma once
// Skins of straight lines: square on faces, or from one wire to another.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>

#include "ResultKernel.h"

// An edge with the face that the skin through it stands on.
struct EdgeOnFace {
  TopoDS_Edge edge;
  TopoDS_Face face;
};

// A ruled skin through edges that hang together, which reaches this far to both sides of the faces. Where the normals
// of a round face meet it ends before, or runs on as the plane that they lie in.
KernelResult SquareSkin(const std::vector<EdgeOnFace>& edges, double length);

// From one wire to another; both are closed, or both are open.
KernelResult SkinBetween(const TopoDS_Wire& from, const TopoDS_Wire& to);
