#pragma once
#include <gp_Ax3.hxx>
#include <gp_Pnt2d.hxx>

#include "KernelBasics.h"

inline namespace kernel {

// Roughly, which places of a plane a solid covers as seen along its normal: told by triangles, for thousands of places.
class Shade {
 public:
  Shade(const TopoDS_Shape& solid, const gp_Ax3& frame);
  bool Covers(const gp_Pnt& place) const;
  // Whether the solid goes on to either side of a line: then its outline does not run there.
  bool Hides(const TopoDS_Edge& line) const;
  // Whether it lies to one side alone, all along the line: then its outline runs there.
  bool EndsAt(const TopoDS_Edge& line) const;

 private:
  static constexpr int Cells = 100;  // each way
  using Triangle = std::array<gp_Pnt2d, 3>;
  gp_Pnt2d Flat(const gp_Pnt& point) const;
  std::array<int, 3> SidesOf(const TopoDS_Edge& line) const;  // at how many places 0, 1 or 2 sides are covered
  int CellAt(double place, double low, double high) const;

  const gp_Ax3 _Frame;
  double _Size = 0;      // of the solid
  gp_Pnt2d _Low, _High;  // corners of all triangles
  std::vector<Triangle> _Triangles;
  std::vector<std::vector<int>> _In;  // each cell
};

}  // namespace kernel
