#pragma once
// How an engineer cuts solids with many holes, steps, pockets and bosses for sweep meshing: feature by feature.

#include "SkinColumnsKernel.h"

inline namespace kernel {

enum class Floors {
  Flat,     // flat floors go on
  AllSkins  // each piece is cut into columns between its skins, whose walls may lean
};

// Planes part what leads different ways, as the plates of a bracket. Most of each part leads one way; what leads
// another way is cut out within a box that goes through along it. Bevels and rounds along borders lead nowhere. Then
// each piece is made of layers, and the floors of its features go on through it as columns, which all can be swept.
// None of that cuts what lies beside it, so that hundreds of features take no more than their sum.
std::vector<CutSurface> FindLayers(const TopoDS_Shape& solid, Floors floors, ColumnWalls which = ColumnWalls::All);

// The same with columns between skins, where several ways, boxes and planes are compared by what they leave unswept.
std::vector<CutSurface> FindBestLayers(const TopoDS_Shape& solid);

// Along the way that most of it leads: see `SkinColumnsKernel`.
std::vector<CutSurface> FindSkinColumns(const TopoDS_Shape& solid, ColumnWalls which = ColumnWalls::All);

}  // namespace kernel
