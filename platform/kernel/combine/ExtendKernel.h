#pragma once
// Makes skins and wires longer than they are.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>

#include "ResultKernel.h"

// Moves free edges of a skin outwards on the surfaces of their faces; without edges, its whole border. The faces stay
// the same faces, edges between them grow along, and corners stay sharp. Edges that are not named only get longer where
// their neighbours leave them. Refused where a surface ends or turns back before that length.
KernelResult ExtendSkin(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& border, double length);

// Extends an open wire beyond one of its end vertices, smoothly; a negative length shortens its last edge.
KernelResult ExtendWire(const TopoDS_Wire& wire, const TopoDS_Vertex& end, double length);
