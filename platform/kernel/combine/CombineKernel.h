#pragma once
// Puts bodies together, cuts them apart, and tells where they meet.

#include "ResultKernel.h"

inline namespace kernel {

enum class BooleanKind { Union, Difference, Intersection };

// Works on solids, skins and wires. `mergeSeams` makes one face again of faces that continue each other on one surface.
// A difference or intersection with nothing left gives an empty compound.
KernelResult Boolean(BooleanKind kind, const TopoDS_Shape& a, const TopoDS_Shape& b, bool mergeSeams = true);

// All pieces that the shapes cut each other into; common faces, edges and vertices are shared. With `keepsCells`, what
// nothing cuts stays the same object wherever that can be.
KernelResult GeneralFuse(const std::vector<TopoDS_Shape>& shapes, bool keepsCells = false);

// The solid cut by a skin. `above` are the pieces on the side that the skin's normals point to. A skin that does not
// cut right through leaves one piece.
struct SplitPieces {
  KernelResult result;  // a compound of all pieces
  std::vector<TopoDS_Shape> above, below;
  std::vector<TopoDS_Shape> apart;  // of several solids, those that the skin does not bound
};
SplitPieces SplitBySkin(const TopoDS_Shape& solids, const TopoDS_Shape& skin);

// The same pieces, whatever their side, also where the skin ends on faces between two solids. Solids that it does not
// reach stay the same objects. A wire divides the faces that it lies on.
KernelResult CutBySkin(const TopoDS_Shape& solids, const TopoDS_Shape& skin);
// The same, much sooner, for a skin that consists of walls in the inside of the solids and ends on their faces.
KernelResult CutByWalls(const TopoDS_Shape& solids, const TopoDS_Shape& walls);

// One body out of solids that touch or cross, without walls and seams between them. Faces up to `apart` from each other
// touch.
KernelResult Join(const std::vector<TopoDS_Shape>& solids, double apart = 0);

// Their common volumes; without any the faces in which they touch; else the edges, else the points. Null when they do
// not meet. The history leads from faces, edges and vertices of both shapes to their parts in the result, and generates
// new ones from the faces and edges that they lie on.
KernelResult CommonPart(const TopoDS_Shape& a, const TopoDS_Shape& b);

}  // namespace kernel
