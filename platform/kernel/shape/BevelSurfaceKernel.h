#pragma once
// The surface of a bevel between two sides, so that it keeps its widths.

#include <TopoDS_Face.hxx>
#include <array>

#include "SheetKernel.h"

inline namespace kernel {

// A bevel cut across: the lost edge where its sides meet, and where it ends on them.
struct BevelSection {
  gp_Pnt ridge, ends[2];
  gp_Dir along, normals[2];  // of the ridge, and of the sides there
};

// Near a point. None where the sides do not meet, or the bevel does not reach them.
std::optional<BevelSection> SectionOf(const SheetNear& bevel, const SheetNear (&sides)[2], const gp_Pnt& near);
// How far its ends lie from the ridge, in the middle of a face.
std::optional<std::array<double, 2>> WidthsBetween(const TopoDS_Face& bevel, const TopoDS_Face& side,
                                                   const TopoDS_Face& other);
// The same bevel between other sides: with both widths, or the first one and its angle there.
std::optional<BevelSection> SectionBetween(const SheetNear (&sides)[2], const gp_Pnt& near, const BevelSection& like,
                                           bool keepsAngle);

// The plane through a section, or the cone about the axis of a side. Null when there is none, or for another bevel.
Handle(Geom_Surface) PlaneOfBevel(const Sheet& old, const BevelSection& before, const BevelSection& now);
Handle(Geom_Surface)
    ConeOfBevel(const Sheet& old, const BevelSection& before, const BevelSection& now, const SheetNear (&sides)[2]);
gp_Trsf TurnOf(const gp_Dir& from, const gp_Dir& to);

}  // namespace kernel
