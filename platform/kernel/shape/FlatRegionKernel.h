#pragma once
#include <BRepAdaptor_Surface.hxx>
#include <Bnd_Box2d.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Pln.hxx>
#include <optional>
#include <vector>

inline namespace kernel {

// A piece of a border, roughly.
struct BorderLine {
  std::vector<gp_Pnt2d> points;
  double sag = 0;  // how far the edge lies from it
};

// A flat face, prepared once for many questions about where points lie. Polylines tell most of them: rough ones, and
// finer ones for those pieces that a point lies close to. Belongs to one thread.
class FlatRegion {
 public:
  explicit FlatRegion(const TopoDS_Face& face);
  int Locate(const gp_Pnt& point) const;  // seen along its normal: -1 inside, 0 on its border, 1 outside

 private:
  struct Border {
    TopoDS_Edge edge;
    BorderLine line;
    Bnd_Box2d box;                                        // of all that is near
    mutable std::vector<std::optional<BorderLine>> fine;  // of each piece of the line, once it was needed
  };
  gp_Pnt2d Flat(const gp_Pnt& point) const;
  BorderLine LineOf(const TopoDS_Edge& edge, int steps, double from = 0, double to = 1) const;
  const BorderLine& FineLineOf(const Border& border, std::size_t piece) const;

  const TopoDS_Face _Face;
  const gp_Pln _Plane;
  std::vector<Border> _Borders;
};

// The same for round and free-form faces, by the parameters of their surface. Close to the border it leaves the answer
// to the kernel, which looks at the whole border anew for most points.
class BentRegion {
 public:
  BentRegion(const TopoDS_Face& face, const BRepAdaptor_Surface& surface);
  int Locate(gp_Pnt2d parameters) const;  // -1 inside, 0 close to the border, 1 outside

 private:
  struct Border {
    BorderLine line;
    Bnd_Box2d box;  // of all that is near
  };
  bool Close();

  double _Tolerance;  // of its edges, in parameters
  gp_XY _Period, _Middle;
  std::vector<Border> _Borders;
  bool _IsClosed;
};

}  // namespace kernel
