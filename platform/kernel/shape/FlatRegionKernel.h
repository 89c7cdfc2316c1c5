#pragma once
#include <Bnd_Box.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Pln.hxx>
#include <memory>
#include <vector>

class BRepTopAdaptor_FClass2d;

inline namespace kernel {

// A flat face, prepared once for many questions about where points lie.
class FlatRegion {
 public:
  explicit FlatRegion(const TopoDS_Face& face);
  ~FlatRegion();
  int Locate(const gp_Pnt& point) const;  // seen along its normal: -1 inside, 0 on its border, 1 outside

 private:
  struct Border {
    TopoDS_Edge edge;
    Bnd_Box box;  // with the length tolerance around it
  };
  const TopoDS_Face _Face;
  gp_Pln _Plane;
  std::vector<Border> _Borders;
  std::unique_ptr<BRepTopAdaptor_FClass2d> _Inside;  // null where the surface is no plane by name
};

}  // namespace kernel
