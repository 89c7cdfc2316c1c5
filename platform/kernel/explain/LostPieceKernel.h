#pragma once
#include <memory>

#include "RaysKernel.h"
#include "ShapeQueriesKernel.h"
#include "StockKernel.h"

inline namespace kernel {

// A solid as it was cut from its stock.
struct CutSolid {
  CutSolid(const TopoDS_Shape& solid, const Stock& stock, std::vector<gp_Dir> directions)
      : solid(solid), volume(MeasureVolume(solid).amount), stock(stock), _Directions(std::move(directions)) {}
  // What cuts may leave beside the solid before other ways are tried. Rounded edges shall not count.
  double Enough() const { return 0.05 * volume; }
  // What can be cut away right through, along any of the directions. Found when somebody asks for it.
  const std::vector<Prism>& Gaps() const;
  Rays& Through() const {  // the solid
    if (!_Rays) _Rays = RaysThrough(solid);
    return *_Rays;
  }

  const TopoDS_Shape& solid;
  const double volume;
  const Stock& stock;
  std::vector<gp_Pnt> core;  // points in all faces and on all edges that no pad has
  std::vector<Prism> pads;   // that stand on it: they are put on after the cuts

 private:
  std::vector<gp_Dir> _Directions;
  mutable std::optional<std::vector<Prism>> _Gaps;
  mutable std::shared_ptr<Rays> _Rays;
};

// A whole piece as one prism between two of its faces, as it would be milled from the stock. Nothing for others.
std::optional<Prism> WholePrismOf(const TopoDS_Shape& piece, const Stock& stock);

// Explains a piece that the solid lost as prisms that touch nothing of the solid but its pads: one where that will do,
// else as few as reach the `sides`, which are points inside those faces of the solid that are to be explained. What is
// rounded may remain.
struct CutPrisms {
  std::vector<Prism> prisms;
  double left = 0;  // volume of the piece that none of them has
};
CutPrisms PrismsOf(const TopoDS_Shape& piece, const std::vector<gp_Pnt>& sides, const CutSolid& from);

}  // namespace kernel
