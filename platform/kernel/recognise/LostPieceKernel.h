#pragma once
#include "StockKernel.h"

// A solid as it was cut from its stock.
struct CutSolid {
  const TopoDS_Shape& solid;
  const Stock& stock;
  std::vector<gp_Pnt> core;  // points in all faces and on all edges that no pad has
  std::vector<Prism> pads;   // that stand on it: they are put on after the cuts
};

// Explains a piece that the solid lost as prisms that touch nothing of the solid but its pads: one where that will do,
// else as few as reach the `sides`, which are points inside those faces of the solid that are to be explained. What is
// rounded may remain.
std::vector<Prism> PrismsOf(const TopoDS_Shape& piece, const std::vector<gp_Pnt>& sides, const CutSolid& from);
