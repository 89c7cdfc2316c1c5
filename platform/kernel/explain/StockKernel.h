#pragma once
#include <functional>

#include "PrismKernel.h"
#include "ShapeQueriesKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

// What a solid may have been cut from: a simple solid in which all of it lies.
struct Stock {
  TopoDS_Shape solid;
  std::optional<Prism> block;  // unless a feature of the body makes the stock already

  bool IsOnSurface(const gp_Pnt& point) const { return LocateInSolid(solid, point) == 0; }
};

// The block around the solid, square to its largest flat faces, when each of its sides holds a flat face of the solid.
// Else that block or the pad or shaft of the body that has the most of its surface. Nothing for a solid without flat
// faces.
std::optional<Stock> StockOf(const TopoDS_Shape& solid, const FaceGraph& graph);

// That block around a part of the solid alone.
std::optional<Stock> BlockStockOf(const TopoDS_Shape& part, const FaceGraph& graph);

// The outline of the solid as seen along one of its walls, as high as the solid: the smallest such prism. Nothing when
// that is larger than the given volume.
std::optional<Stock> OutlineStockOf(const TopoDS_Shape& solid, const FaceGraph& graph, double largest);

// Places of a solid, those within its faces first. What holds them all holds the solid: a boolean would take seconds
// where free faces of both nearly coincide.
std::vector<gp_Pnt> PlacesOn(const FaceGraph& solid);
// Where places lie that are seen from a profile turned about an axis: -1 within, 0 on the surface, 1 outside.
std::function<int(const gp_Pnt&)> LocateInTurned(const TopoDS_Face& profile, const gp_Ax1& axis);

}  // namespace kernel
