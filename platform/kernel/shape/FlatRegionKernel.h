#pragma once
#include <Bnd_Box2d.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Pln.hxx>
#include <optional>
#include <vector>

inline namespace kernel {

// A flat face, prepared once for many questions about where points lie. Polylines tell most of them: rough ones, and
// finer ones for those pieces that a point lies close to. Belongs to one thread.
class FlatRegion {
 public:
  explicit FlatRegion(const TopoDS_Face& face);
  int Locate(const gp_Pnt& point) const;  // seen along its normal: -1 inside, 0 on its border, 1 outside

 private:
  struct Line {
    std::vector<gp_Pnt2d> points;
    double sag = 0;  // how far the edge lies from it
  };
  struct Border {
    TopoDS_Edge edge;
    Line line;
    Bnd_Box2d box;                                  // of all that is near
    mutable std::vector<std::optional<Line>> fine;  // of each piece of the line, once it was needed
  };
  gp_Pnt2d Flat(const gp_Pnt& point) const;
  Line LineOf(const TopoDS_Edge& edge, int steps, double from = 0, double to = 1) const;
  const Line& FineLineOf(const Border& border, std::size_t piece) const;

  const TopoDS_Face _Face;
  const gp_Pln _Plane;
  std::vector<Border> _Borders;
};

}  // namespace kernel
