#include "SwallowedParallels.h"

#include "EditEffort.h"
#include "FaceRange.h"
#include "MeshKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

SwallowedParallels::SwallowedParallels(const TopoDS_Shape& solid, const ParallelFaces& parallels, double depth)
    : _Depth(depth) {
  constexpr double Step = 0.4, Sag = 0.04;  // of the depth
  constexpr double Most = 3e4;              // places, about
  constexpr double PerPlace = 5e-6;         // what the mesh takes
  const double step = std::max(Step * depth, std::sqrt(MeasureArea(solid).amount / Most));
  const std::vector<FaceMesh> meshes = MeshOf(solid, Sag * depth, step);
  for (int face = 0; face < int(meshes.size()); face++)
    for (const gp_Pnt& point : meshes[face].points)
      (parallels.IsOpen(face) ? _OnOpenings : _OnWalls).push_back(point.XYZ());
  for (Places* places : {&_OnWalls, &_OnOpenings}) std::ranges::sort(*places, {}, &gp_XYZ::X);
  EditEffort::Spend(PerPlace * double(_OnWalls.size() + _OnOpenings.size()));
}

bool SwallowedParallels::HasNear(const Places& places, const gp_XYZ& point, double most) {
  if (most <= 0) return false;
  for (auto it = std::ranges::lower_bound(places, point.X() - most, {}, &gp_XYZ::X);
       it != places.end() && it->X() < point.X() + most; ++it)
    if ((*it - point).SquareModulus() < most * most) return true;
  return false;
}

// Halves the face until each piece is as near to some place as it has to be, or one is too small for that. Beside an
// opening the room goes out past the ends of the walls, so that these do not count there.
bool SwallowedParallels::Contain(const TopoDS_Face& parallel) const {
  constexpr int Soon = 500;         // looks
  constexpr double PerLook = 1e-5;  // what one takes
  constexpr double Small = 0.1;     // of the depth
  constexpr double Bulge = 1.1;     // between the corners of a bent piece
  struct Piece {
    double u, v, half;
  };
  const FaceRange range(parallel);
  std::vector<Piece> pieces;
  for (const double u : {1. / 6, 1. / 2, 5. / 6})
    for (const double v : {1. / 6, 1. / 2, 5. / 6}) pieces.push_back({u, v, 1. / 6});
  for (int looks = 0; !pieces.empty(); looks++) {
    if (looks > Soon) return false;
    EditEffort::Spend(PerLook);
    const auto [u, v, half] = pieces.back();
    pieces.pop_back();
    const gp_Pnt middle = PointAt(parallel, range.At(u, v));
    double reach = 0;
    for (const double du : {-half, half})
      for (const double dv : {-half, half})
        reach = std::max(reach, Bulge * middle.Distance(PointAt(parallel, range.At(u + du, v + dv))));
    if (HasNear(_OnWalls, middle.XYZ(), _Depth - reach) && !HasNear(_OnOpenings, middle.XYZ(), _Depth + reach))
      continue;
    if (reach > Small * _Depth) {
      for (const double du : {-half / 2, half / 2})
        for (const double dv : {-half / 2, half / 2}) pieces.push_back({u + du, v + dv, half / 2});
    } else if (LocateInFace(parallel, range.At(u, v)) <= 0) {
      return false;
    }
  }
  return true;
}

}  // namespace kernel
