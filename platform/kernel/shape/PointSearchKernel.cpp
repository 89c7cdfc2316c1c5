/*
 * Finds the parameters of a point near a spline surface by trying only the parts that can reach
 * it. The constructor cuts the surface at its knots and gives each piece a box around its poles
 * and some starting parameters. Find drops the pieces whose box is too far away, sorts the
 * remaining starts by distance, and lets FindFrom refine them until one lands close enough.
 */
#include "PointSearchKernel.h"

#include <algorithm>

inline namespace kernel {

namespace {

// A closed one that begins and ends at its seam.
Handle(Geom_BSplineSurface) Opened(const Handle(Geom_BSplineSurface) & surface) {
  if (!surface->IsUPeriodic() && !surface->IsVPeriodic()) return surface;
  // Opening changes the surface, so a periodic one is copied first and the caller's stays as it
  // was.
  const auto opened = Handle(Geom_BSplineSurface)::DownCast(surface->Copy());
  if (opened->IsUPeriodic()) opened->SetUNotPeriodic();
  if (opened->IsVPeriodic()) opened->SetVNotPeriodic();
  return opened;
}

struct Span {
  double from, to;
  int firstPole, lastPole;  // all that shape it
};

// Between those knots from `first` to `last`, where the surface begins and ends.
std::vector<Span> SpansOf(const TColStd_Array1OfReal& knots, const TColStd_Array1OfInteger& multiplicities, int degree,
                          int first, int last) {
  std::vector<Span> spans;
  int passed = 0;
  // Counting begins at the lowest knot even if `first` comes later, since earlier multiplicities
  // shift the poles too. With degree 3 and multiplicities 4, 1, 4 the spans get poles 1 to 4 and 2
  // to 5.
  for (int i = knots.Lower(); i < last; i++) {
    passed += multiplicities(i);
    if (i >= first) spans.push_back({knots(i), knots(i + 1), passed - degree, passed});
  }
  return spans;
}

}  // namespace

PointSearch::PointSearch(const Handle(Geom_BSplineSurface) & surface) : _Surface(Opened(surface)), _Sheet(_Surface) {
  constexpr size_t Few = 16;
  const Geom_BSplineSurface& spline = *_Surface;
  const std::vector<Span> alongU = SpansOf(spline.UKnots(), spline.UMultiplicities(), spline.UDegree(),
                                           spline.FirstUKnotIndex(), spline.LastUKnotIndex()),
                          alongV = SpansOf(spline.VKnots(), spline.VMultiplicities(), spline.VDegree(),
                                           spline.FirstVKnotIndex(), spline.LastVKnotIndex());
  // 12 pieces get 9 starts each, at 1/6, 1/2 and 5/6 of both ranges; 16 pieces get only their
  // middles.
  const int steps = alongU.size() * alongV.size() < Few ? 3 : 1;  // long pieces may bend a lot
  for (const Span& u : alongU)
    for (const Span& v : alongV) {
      Piece& piece = _Pieces.emplace_back();
      for (int i = u.firstPole; i <= u.lastPole; i++)
        for (int j = v.firstPole; j <= v.lastPole; j++) piece.box.Add(spline.Pole(i, j));
      for (int i = 0; i < steps; i++)
        for (int j = 0; j < steps; j++)
          piece.starts.emplace_back(u.from + (u.to - u.from) * (i + 0.5) / steps,
                                    v.from + (v.to - v.from) * (j + 0.5) / steps);
    }
}

std::optional<gp_Pnt2d> PointSearch::FindFrom(const gp_Pnt2d& start, const gp_Pnt& point, double within) const {
  double u1, u2, v1, v2;
  _Surface->Bounds(u1, u2, v1, v2);
  const gp_Pnt2d foot = _Sheet.FootNear(point, start).parameter;
  // The foot may lie beyond the bounds. Distance is measured after clamping, so an accepted answer
  // is on the surface and within reach.
  const gp_Pnt2d inside(std::clamp(foot.X(), u1, u2), std::clamp(foot.Y(), v1, v2));
  return _Surface->Value(inside.X(), inside.Y()).Distance(point) <= within ? std::optional(inside) : std::nullopt;
}

std::optional<gp_Pnt2d> PointSearch::Find(const gp_Pnt& point, double within) const {
  Bnd_Box near;
  near.Add(point);
  near.Enlarge(within);
  std::vector<std::pair<double, gp_Pnt2d>> starts;
  for (const Piece& piece : _Pieces)
    if (!piece.box.IsOut(near))  // it lies between its poles
      for (const gp_Pnt2d& start : piece.starts)
        starts.emplace_back(_Surface->Value(start.X(), start.Y()).SquareDistance(point), start);
  std::ranges::sort(starts, {}, [](const auto& start) { return start.first; });
  // The first start that succeeds ends the search, so where the surface passes the point twice,
  // the answer need not be the nearest place.
  for (const auto& [distance, start] : starts)
    if (const auto found = FindFrom(start, point, within)) return found;
  return {};
}

}  // namespace kernel
