#pragma once
// Where a face lies on its surface, and how the surface runs there.

#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <Geom_Surface.hxx>
#include <Precision.hxx>
#include <TopoDS_Face.hxx>
#include <vector>

inline namespace kernel {

struct SurfaceDerivatives {
  gp_Pnt point;
  gp_Vec u, v, uu, vv, uv;
};

inline void Move(const TopLoc_Location& location, SurfaceDerivatives& d) {
  if (location.IsIdentity()) return;
  const gp_Trsf& move = location.Transformation();
  d.point.Transform(move);
  for (gp_Vec* vector : {&d.u, &d.v, &d.uu, &d.vv, &d.uv}) vector->Transform(move);
}

inline SurfaceDerivatives FirstDerivatives(const TopoDS_Face& face, const gp_Pnt2d& at) {
  TopLoc_Location location;
  SurfaceDerivatives d;
  BRep_Tool::Surface(face, location)->D1(at.X(), at.Y(), d.point, d.u, d.v);
  Move(location, d);
  return d;
}

struct FaceRange {
  double u1, u2, v1, v2;
  explicit FaceRange(const TopoDS_Face& face) {
    BRepTools::UVBounds(face, u1, u2, v1, v2);
    Limit(u1, u2), Limit(v1, v2);
  }
  gp_Pnt2d At(double u, double v) const { return {u1 + u * (u2 - u1), v1 + v * (v2 - v1)}; }
  double Turn() const { return u2 - u1; }  // of a round face, about its axis
  // Places all over the range, as many along each side; those beside the face's borders or in its holes, too.
  std::vector<gp_Pnt2d> Spread(int along) const {
    std::vector<double> shares;
    for (int i = 0; i < along; i++) shares.push_back((i + 0.5) / along);
    return Grid(shares);
  }
  std::vector<gp_Pnt2d> Grid(const std::vector<double>& shares) const {  // of both sides
    std::vector<gp_Pnt2d> places;
    for (const double v : shares)
      for (const double u : shares) places.push_back(At(u, v));
    return places;
  }

 private:
  // A part tells enough of a surface that goes on for ever, and beyond it there are no numbers for some.
  static void Limit(double& low, double& high) {
    constexpr double Part = 10;
    if (Precision::IsInfinite(low)) low = Precision::IsInfinite(high) ? -Part : high - 2 * Part;
    if (Precision::IsInfinite(high)) high = low + 2 * Part;
  }
};

}  // namespace kernel
