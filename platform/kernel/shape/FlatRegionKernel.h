#pragma once
#include <Bnd_Box2d.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Pln.hxx>
#include <vector>

inline namespace kernel {

// A flat face, prepared once for many questions about where points lie. Polylines tell most of them.
class FlatRegion {
 public:
  explicit FlatRegion(const TopoDS_Face& face);
  int Locate(const gp_Pnt& point) const;  // seen along its normal: -1 inside, 0 on its border, 1 outside

 private:
  struct Border {
    TopoDS_Edge edge;
    std::vector<gp_Pnt2d> line;
    double sag = 0;  // how far the edge lies from the line
    Bnd_Box2d box;   // of all that is near
  };
  gp_Pnt2d Flat(const gp_Pnt& point) const;

  const TopoDS_Face _Face;
  const gp_Pln _Plane;
  std::vector<Border> _Borders;
};

}  // namespace kernel
