#pragma once
// Finds the parameters of points that lie on a spline surface. The kernel would sample the whole of it first, which
// takes up to a tenth of a second for each surface.

#include <Bnd_Box.hxx>
#include <Geom_BSplineSurface.hxx>
#include <optional>
#include <vector>

#include "SheetKernel.h"

inline namespace kernel {

class PointSearch {
 public:
  explicit PointSearch(const Handle(Geom_BSplineSurface) & surface);
  // Nothing for a point that lies farther from the surface than `within`.
  std::optional<gp_Pnt2d> Find(const gp_Pnt& point, double within) const;

 private:
  // Between knots that follow each other.
  struct Piece {
    Bnd_Box box;
    std::vector<gp_Pnt2d> starts;
  };
  std::optional<gp_Pnt2d> FindFrom(const gp_Pnt2d& start, const gp_Pnt& point, double within) const;

  Handle(Geom_BSplineSurface) _Surface;
  Sheet _Sheet;
  std::vector<Piece> _Pieces;
};

}  // namespace kernel
