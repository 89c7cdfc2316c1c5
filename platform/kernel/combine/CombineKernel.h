#pragma once
// Puts bodies together, cuts them apart, closes, fills and thickens them.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>

#include "ResultKernel.h"

inline namespace kernel {

enum class BooleanKind { Union, Difference, Intersection };

// Works on solids, skins and wires. `mergeSeams` makes one face again of faces that continue each other on one surface.
// A difference or intersection with nothing left gives an empty compound.
KernelResult Boolean(BooleanKind kind, const TopoDS_Shape& a, const TopoDS_Shape& b, bool mergeSeams = true);

// All pieces that the shapes cut each other into; common faces, edges and vertices are shared.
KernelResult GeneralFuse(const std::vector<TopoDS_Shape>& shapes);

// The solid cut by a skin. `above` are the pieces on the side that the skin's normals point to. A skin that does not
// cut right through leaves one piece.
struct SplitPieces {
  KernelResult result;  // a compound of all pieces
  std::vector<TopoDS_Shape> above, below;
  std::vector<TopoDS_Shape> apart;  // of several solids, those that the skin does not bound
};
SplitPieces SplitBySkin(const TopoDS_Shape& solids, const TopoDS_Shape& skin);

// The same pieces, whatever their side, also where the skin ends on faces between two solids. Solids that it does not
// reach stay the same objects.
KernelResult CutBySkin(const TopoDS_Shape& solids, const TopoDS_Shape& skin);

// Joins faces and skins along coincident borders; a closed outcome becomes a solid.
KernelResult Sew(const std::vector<TopoDS_Shape>& skins, double tolerance = 1e-3);

// Shells of faces that share their edges already, as skins or as the borders of one solid. The faces stay the same
// objects.
KernelResult JoinNeighbours(const std::vector<std::vector<TopoDS_Shape>>& shells, bool solid);

// One body out of solids that touch or cross, without walls and seams between them.
KernelResult Join(const std::vector<TopoDS_Shape>& solids);

// Fills the free borders of a skin and makes it a solid.
KernelResult CloseShell(const TopoDS_Shape& skin);

// How a filling meets the face beside an edge of its border. An edge without face is only touched.
struct FillingContact {
  TopoDS_Edge edge;
  TopoDS_Face face = {};
  int continuity = 0;  // 0 contact, 1 tangency, 2 curvature
};
// A face over a closed wire, which may have to pass through further edges: planar where the wire is and nothing else is
// asked. With `exact`, a hole in one plane, cylinder or the like is filled with that surface.
KernelResult FillWire(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts = {},
                      const std::vector<FillingContact>& through = {}, bool exact = false);

// The skin at a distance along its normals. Its faces grow out of the old ones, which stay.
KernelResult OffsetSkin(const TopoDS_Shape& skin, double distance);

// The solid between two offsets of a skin along its normals.
KernelResult Thicken(const TopoDS_Shape& skin, double from, double to);

// Hollows a solid with walls of this thickness, inwards when positive; the given faces become openings. Without any, a
// void remains inside.
KernelResult Hollow(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double thickness);

// Merges neighbouring faces on one surface and edges on one curve. `tolerance` is the distance up to which two surfaces
// count as one. With edges and vertices, only what these separate merges; the ends of such edges may go too.
KernelResult Simplify(const TopoDS_Shape& shape, double tolerance = 1e-5, const std::vector<TopoDS_Shape>& across = {});

}  // namespace kernel
