#pragma once
// Cuts skins, finds their borders and what of them lies inside a solid, and makes simple ones to cut with.

#include <Bnd_Box.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Ax3.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// The part of a skin on one side of what cuts it. A skin cuts in two sides: the one that its normals point to is
// outside. Closed wires on the skin cut out what they surround, which is inside, but for what a further wire surrounds
// in there; an open wire leaves the part with the skin's first face outside. Null when nothing lies on that side.
// `nbDropped`: faces on the other one.
enum class CutSide { Outside, Inside };
KernelResult CutSkin(const TopoDS_Shape& skin, const TopoDS_Shape& cutter, CutSide side, int* nbDropped = nullptr);

// All pieces that skins cut a skin into, as shells, and how each lies to them: 1 where a cutter's normals point to, -1
// behind it, 0 when it is not bounded by it.
struct SkinPieces {
  KernelResult result;
  std::vector<TopoDS_Shape> pieces;
  std::vector<std::vector<int>> sides;  // of each piece, to each cutter
};
SkinPieces CutSkinInPieces(const TopoDS_Shape& skin, const std::vector<TopoDS_Shape>& cutters);

// The pieces of a skin that hold these points, or all others, of those that solids, other skins or edges on it cut it
// into.
KernelResult CutSkinAround(const TopoDS_Shape& skin, const std::vector<TopoDS_Shape>& cutters,
                           const std::vector<gp_Pnt>& points, bool others = false);

// Free edges as wires in running order. Null for a closed skin.
KernelResult FreeBorder(const TopoDS_Shape& skin);

// The same faces with their normals turned round.
KernelResult TurnRound(const TopoDS_Shape& skin);

// Skins in normal form that reach beyond the box on every side.
TopoDS_Shape PlaneThrough(const gp_Ax3& frame, const Bnd_Box& box);
TopoDS_Shape CylinderThrough(const gp_Ax3& frame, double radius, const Bnd_Box& box);
// A face over the circle around the frame's axis, which it meets this high above the circle's plane: a part of a
// sphere, or flat for no height. Refused from half a sphere on. `rim`: the circle, where it is there already.
TopoDS_Face CapOver(const gp_Ax3& frame, double radius, double height, const TopoDS_Wire& rim = {});
TopoDS_Shape SolidOf(const Bnd_Box& box);

// The part of a skin that lies inside a solid, and where it ends.
struct InnerSkin {
  KernelResult result;  // a compound of faces; a null shape when nothing lies inside
  // Every border edge of it with the faces of the solid that it lies on: none where the skin ends within the material.
  std::vector<std::pair<TopoDS_Edge, std::vector<TopoDS_Face>>> border;
};

// What lies on the faces of the solid is not inside.
InnerSkin SkinInside(const TopoDS_Shape& skin, const TopoDS_Shape& solid);

}  // namespace kernel
