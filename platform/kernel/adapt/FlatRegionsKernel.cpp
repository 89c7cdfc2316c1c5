#include "FlatRegionsKernel.h"

#include <Eigen/Dense>
#include <Geom_Plane.hxx>
#include <numeric>

#include "CrossingKernel.h"
#include "GainKernel.h"
#include "JoinPiecesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

using Vector = Eigen::Vector3d;

// The plane under a face, with its normal out of the solid. Corners of rough pieces may lie off it.
gp_Pln PlaneUnder(const TopoDS_Face& face) {
  const gp_Pnt2d anywhere(0, 0);
  return gp_Pln(PointAt(face, anywhere), OutwardNormal(face, anywhere));
}

// Whether numbers were written with so many digits. `unit` gets what the last digit of the largest one stands for.
bool AreWrittenWith(int digits, const std::vector<gp_Pnt>& points, double& unit) {
  constexpr double Exact = 1e-3;  // of the last digit
  unit = 0;
  for (const gp_Pnt& point : points)
    for (const int axis : {1, 2, 3}) {
      const double number = std::abs(point.Coord(axis));
      if (number == 0) continue;
      const double last = std::pow(10, std::floor(std::log10(number)) - digits + 1);
      if (std::abs(std::remainder(number, last)) > Exact * last) return false;
      unit = std::max(unit, last);
    }
  return true;
}

// How far corners can lie off their places because numbers were rounded: to single precision, or to the digits of a
// text. Fewer of them than any program writes are exact.
double RoundingOf(const std::vector<gp_Pnt>& points) {
  constexpr int Fewest = 6, Most = 8;
  constexpr double SinglePrecision = 6e-8;
  double unit = 0, largest = 0;
  for (int digits = Fewest - 1; digits <= Most; digits++)
    if (AreWrittenWith(digits, points, unit)) {
      if (digits >= Fewest) return unit;
      break;
    }
  for (const gp_Pnt& point : points)
    largest = std::max({largest, std::abs(point.X()), std::abs(point.Y()), std::abs(point.Z())});
  return 2 * SinglePrecision * largest;
}

struct PlaneFit {
  Vector centre, normal;
  double squares;  // of the distances, together

  double DistanceOf(const Vector& point) const { return std::abs(normal.dot(point - centre)); }
};

// What has to be known of points to find the plane nearest to them.
class PlaneSums {
 public:
  void Add(const Vector& point) { _Count++, _Sum += point, _Products += point * point.transpose(); }
  PlaneFit Fit() const {
    const Vector centre = _Sum / _Count;
    const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> axes(_Products - _Count * centre * centre.transpose());
    return {centre, axes.eigenvectors().col(0), std::max(0., axes.eigenvalues()(0))};
  }
  int Count() const { return _Count; }

 private:
  int _Count = 0;
  Vector _Sum = Vector::Zero();
  Eigen::Matrix3d _Products = Eigen::Matrix3d::Zero();
};

struct FlatFace {
  std::vector<int> corners;  // in order; none of other faces
  Vector normal, point;      // of its plane, which may lie beside the corners
  double area = 0;
};

class RegionSearch {
 public:
  RegionSearch(const FaceGraph& graph, const std::vector<TopoDS_Face>& among, const PieceTolerance& within)
      : _Graph(graph), _Within(within), _Faces(size_t(graph.NbFaces())) {
    for (const gp_Pnt& point : graph.Points()) _Middle += Vector(point.X(), point.Y(), point.Z());
    _Middle /= double(std::max<size_t>(1, graph.Points().size()));
    for (const gp_Pnt& point : graph.Points()) AddPoint(point);
    for (const TopoDS_Face& face : among)
      if (IsFlat(face)) Describe(graph.FindFace(face));
    // Far from the origin even single precision is rougher than what pieces are allowed.
    const double rounding = std::min(within.distance, RoundingOf(graph.Points()));
    _Precision = std::max(rounding, std::min(within.distance / 5, PrecisionOfSolid(rounding)));
    _IsRough = _Precision > rounding;
  }

  std::vector<FaceRenewal> Run() {
    std::vector<double> areas;
    for (const FlatFace& face : _Faces) areas.push_back(face.area);
    std::vector<std::vector<int>> regions = GrowAll(areas);
    if (_IsRough) {  // a face with a rough corner may have come first: once more, with the largest regions before it
      for (const std::vector<int>& region : regions) {
        double area = 0;
        for (const int face : region) area += _Faces[face].area;
        for (const int face : region) areas[face] = area;
      }
      std::ranges::fill(_SeedOf, -1);
      regions = GrowAll(areas);
    }
    std::vector<FaceRenewal> renewals;
    for (const std::vector<int>& region : regions)
      if (region.size() > 1) renewals.push_back(RenewalOf(region));
    return renewals;
  }

  // Neighbours on two regions that look like one, in a solid whose corners lie off their places: some may be farther
  // off than anybody can tell.
  std::vector<TopoDS_Face> Doubtful() const {
    std::vector<TopoDS_Face> faces;
    for (const FaceGraph::Link& link : _Graph.Links())
      if (_IsRough && DeviationOf(link) && _SeedOf[link.first] != _SeedOf[link.second])
        faces.insert(faces.end(), {_Graph.Face(link.first), _Graph.Face(link.second)});
    return faces;
  }

 private:
  Vector FromMiddle(const gp_Pnt& point) const { return Vector(point.X(), point.Y(), point.Z()) - _Middle; }
  void AddPoint(const gp_Pnt& point) { _Points.push_back(FromMiddle(point)); }
  bool IsFree(int face) const { return !_Faces[face].corners.empty() && _SeedOf[face] < 0; }

  void Describe(int face) {
    FlatFace& flat = _Faces[face];
    for (const int link : _Graph.LinksOf(face)) {
      const FaceGraph::Link& edge = _Graph.Links()[link];
      flat.corners.insert(flat.corners.end(), {edge.start, edge.end});
      if (BRepAdaptor_Curve(edge.edge).GetType() != GeomAbs_Line)
        for (const double share : {0.25, 0.5, 0.75}) {
          flat.corners.push_back(int(_Points.size()));
          AddPoint(PointAt(edge.edge, share));
        }
    }
    std::ranges::sort(flat.corners);
    const auto [from, to] = std::ranges::unique(flat.corners);
    flat.corners.erase(from, to);
    const gp_Pln plane = PlaneUnder(_Graph.Face(face));
    const gp_Dir& normal = plane.Axis().Direction();
    flat.normal = {normal.X(), normal.Y(), normal.Z()};
    flat.point = FromMiddle(plane.Location());
    flat.area = std::abs(AreaOf(_Graph.Face(face)));
  }

  void AddCorners(PlaneSums& sums, int face) const {
    for (const int corner : _Faces[face].corners) sums.Add(_Points[corner]);
  }

  // How far two neighbours are from lying on one plane, by the deviation of each corner; negative on a convex edge.
  std::optional<double> DeviationOf(const FaceGraph::Link& link) const {
    if (link.second < 0 || _Faces[link.first].corners.empty() || _Faces[link.second].corners.empty()) return {};
    const FlatFace &a = _Faces[link.first], &b = _Faces[link.second];
    if (a.normal.dot(b.normal) < std::cos(SmoothAngle)) return {};
    std::vector<int> corners;
    std::ranges::set_union(a.corners, b.corners, std::back_inserter(corners));
    PlaneSums sums;
    for (const int corner : corners) sums.Add(_Points[corner]);
    constexpr int Fixed = 3;  // as many points are always on a plane
    if (sums.Count() <= Fixed) return {};
    double height = 0;
    for (const int corner : b.corners) height += a.normal.dot(_Points[corner] - a.point);
    return std::copysign(std::sqrt(sums.Fit().squares / (sums.Count() - Fixed)), height);
  }

  // How far points lie off a plane that they were meant to lie on: of neighbours that seem to be one and are not
  // exactly so, most are, as long as they lean to both sides. Those of a finely divided ball do not. Where both lie
  // exactly on a plane with others, as the halves of each facet of a ring do, the angle between them was meant, unless
  // it is too small to tell; where most are, the others are rather facets, too.
  double PrecisionOfSolid(double rounding) const {
    std::vector<std::pair<const FaceGraph::Link*, double>> bent;
    std::vector<bool> isExact(_Faces.size());
    for (const FaceGraph::Link& link : _Graph.Links())
      if (const auto deviation = DeviationOf(link)) {
        if (std::abs(*deviation) <= rounding / 2)
          isExact[link.first] = isExact[link.second] = true;
        else
          bent.emplace_back(&link, *deviation);
      }
    constexpr double Told = 2;  // times the rounding
    std::vector<double> deviations;
    double sum = 0, squares = 0;
    size_t nbMeant = 0;
    for (const auto& [link, deviation] : bent) {
      if (isExact[link->first] && isExact[link->second] && std::abs(deviation) > Told * rounding) {
        ++nbMeant;
        continue;
      }
      sum += deviation, squares += deviation * deviation;
      deviations.push_back(deviation);
    }
    if (deviations.empty() || nbMeant > deviations.size()) return rounding;
    constexpr size_t Few = 20;        // may lean to one side by chance, and their middle one tells little
    constexpr double ByChance = 2.5;  // times what is usual; the facets of a rounded foot lean farther
    constexpr double Usual = 1.5, Farthest = 5;
    std::ranges::sort(deviations);
    const bool isMostlyExact = std::ranges::count(isExact, true) > std::ptrdiff_t(2 * deviations.size());
    if (deviations.size() <= Few)
      return isMostlyExact && std::abs(sum) > ByChance * std::sqrt(squares)
                 ? rounding
                 : std::max(rounding, Farthest * std::max(-deviations.front(), deviations.back()));
    // Facets beside rough corners lean farther than these, but all to one side: the other one tells of the corners.
    const auto firstConcave = std::ranges::lower_bound(deviations, 0.);
    double amount = 0;
    for (const double deviation : deviations) amount += std::abs(deviation);
    if (std::abs(sum) > 0.8 * amount) {
      const size_t nbFacets = deviations.size();
      if (sum > 0)
        deviations.erase(firstConcave, deviations.end());
      else
        deviations.erase(deviations.begin(), firstConcave);
      if (deviations.size() < std::max(Few / 2, nbFacets / 10)) return rounding;
    }
    for (double& deviation : deviations) deviation = std::abs(deviation);
    const auto middle = deviations.begin() + int(deviations.size()) / 2;
    std::ranges::nth_element(deviations, middle);
    return std::max(rounding, Farthest * Usual * *middle);
  }

  bool LiesOn(const PlaneFit& plane, int face, double within) const {
    return std::ranges::all_of(_Faces[face].corners,
                               [&](int corner) { return plane.DistanceOf(_Points[corner]) <= within; });
  }
  PlaneFit OwnPlane(int face) const { return {_Faces[face].point, _Faces[face].normal, 0}; }

  // Whether all corners lie on one plane. A face that is hardly wider than the solid is exact may look anywhere.
  bool Fits(int next, const PlaneSums& together, const Vector& normal) const {
    const FlatFace& face = _Faces[next];
    const PlaneFit fit = together.Fit();
    const bool isRough =
        fit.squares > together.Count() * _Precision * _Precision / 4;  // it takes in what makes it better
    if (!LiesOn(fit, next, isRough ? _Precision / 2 : _Precision)) return false;
    double longest = 0;
    for (const int corner : face.corners)
      longest = std::max(longest, (_Points[corner] - _Points[face.corners.front()]).norm());
    return face.normal.dot(normal) > 0.5 || face.area < 4 * _Precision * longest;
  }

  static constexpr double FarthestDent = 2 * LengthTolerance;
  // Whether it is small beside the region, and has corners that lie just farther off than most: of a few rough ones
  // among many exact ones nobody can tell before how far they reach.
  bool IsDentIn(const PlaneSums& region, double area, int next) const {
    constexpr double Small = 0.25;
    const PlaneFit fit = region.Fit();
    return _IsRough && _Faces[next].area < Small * area &&
           std::abs(_Faces[next].normal.dot(fit.normal)) > std::cos(SmoothAngle) && LiesOn(fit, next, FarthestDent);
  }

  // Whether it lies no farther from the first one than their edge reaches.
  bool LiesBeside(int next, int seed, const TopoDS_Edge& edge) const {
    return _Faces[next].normal.dot(_Faces[seed].normal) > std::cos(_Within.angle) &&
           LiesOn(OwnPlane(seed), next, std::min(_Within.distance, BRep_Tool::Tolerance(edge)));
  }

  // The largest first.
  std::vector<std::vector<int>> GrowAll(const std::vector<double>& areas) {
    std::vector<int> seeds(_Faces.size());
    std::iota(seeds.begin(), seeds.end(), 0);
    std::ranges::stable_sort(seeds, std::greater(),
                             [&](int face) { return std::pair(areas[face], _Faces[face].area); });
    std::vector<std::vector<int>> regions;
    for (const int seed : seeds)
      if (IsFree(seed)) regions.push_back(Grow(seed));
    return regions;
  }

  // As long as it takes in more: a plane through few corners says little of what lies far off.
  std::vector<int> Grow(int seed) {
    std::vector<int> region = {seed};
    _SeedOf[seed] = seed;
    PlaneSums sums;
    AddCorners(sums, seed);
    double area = _Faces[seed].area;
    for (size_t before = 0; before < region.size();) {
      before = region.size();
      for (size_t i = 0; i < region.size(); i++)  // it grows on the way
        for (const auto [link, next] : _Graph.Around(region[i])) {
          if (next < 0 || !IsFree(next)) continue;
          PlaneSums together = sums;
          AddCorners(together, next);
          if (Fits(next, together, _Faces[seed].normal))
            sums = together, area += _Faces[next].area;
          else if (!LiesBeside(next, seed, _Graph.Edge(link)) && !IsDentIn(sums, area, next))
            continue;
          _SeedOf[next] = seed;
          region.push_back(next);
        }
    }
    return region;
  }

  // The largest piece keeps its plane where all corners lie on it, and where pieces lie apart.
  FaceRenewal RenewalOf(const std::vector<int>& region) const {
    FaceRenewal renewal;
    PlaneSums sums;
    for (const int face : region) {
      renewal.pieces.push_back(_Graph.Face(face));
      AddCorners(sums, face);
    }
    const PlaneFit fit = sums.Fit(), largest = OwnPlane(region.front());
    const auto isOn = [&](const PlaneFit& plane, double within) {
      return std::ranges::all_of(region, [&](int face) { return LiesOn(plane, face, within); });
    };
    const double farthest = std::max(2 * _Precision, _IsRough ? FarthestDent : 0);
    if (isOn(largest, VertexSize / 2) || !isOn(fit, farthest)) {
      renewal.surface = WholeSurfaceOf(renewal.pieces.front());
    } else {
      const Vector centre = fit.centre + _Middle;
      renewal.surface = new Geom_Plane(gp_Pnt(centre.x(), centre.y(), centre.z()),
                                       gp_Dir(fit.normal.x(), fit.normal.y(), fit.normal.z()));
    }
    return renewal;
  }

  const FaceGraph& _Graph;
  const PieceTolerance _Within;
  Vector _Middle = Vector::Zero();
  std::vector<Vector> _Points;  // as seen from the middle: their squares lose digits
  std::vector<FlatFace> _Faces;
  std::vector<int> _SeedOf = std::vector<int>(_Faces.size(), -1);  // of the region that has taken a face
  double _Precision = 0;
  bool _IsRough = false;
};

// Flat neighbours that would be one, but for a step between them.
void RefuseSteps(const FaceGraph& solid, const std::vector<TopoDS_Face>& among, const PieceTolerance& within) {
  std::vector<bool> isFlat(size_t(solid.NbFaces()));
  for (const TopoDS_Face& face : among) isFlat[solid.FindFace(face)] = IsFlat(face);
  std::vector<TopoDS_Shape> steps;
  for (const FaceGraph::Link& link : solid.Links()) {
    if (link.second < 0 || !isFlat[link.first] || !isFlat[link.second]) continue;
    if (BRep_Tool::Tolerance(link.edge) < within.distance / 2) continue;  // does not reach so far
    const gp_Pln one = PlaneUnder(solid.Face(link.first)), other = PlaneUnder(solid.Face(link.second));
    if (one.Axis().Direction().Angle(other.Axis().Direction()) > within.angle) continue;
    const auto heightOf = [](const gp_Pln& plane, const gp_Pnt& point) { return HeightOver(plane.Axis(), point); };
    const auto isStep = [&](int end) {
      return std::abs(heightOf(one, solid.PointOf(end)) - heightOf(other, solid.PointOf(end))) > within.distance;
    };
    if (isStep(link.start) || isStep(link.end))
      steps.insert(steps.end(), {solid.Face(link.first), solid.Face(link.second)});
  }
  if (!steps.empty()) throw KernelFailure("Flat faces lie side by side, too far apart to be one.", steps);
}

}  // namespace

KernelResult JoinFlatFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& among,
                           const PieceTolerance& within, std::vector<TopoDS_Face>& left) {
  const FaceGraph graph(solid);
  RefuseSteps(graph, among, within);
  RegionSearch search(graph, among, within);
  KernelResult result = JoinPieces(solid, search.Run(), within.distance, left);
  const std::vector<TopoDS_Face> doubtful = search.Doubtful();
  left.insert(left.end(), doubtful.begin(), doubtful.end());
  return result;
}

}  // namespace kernel
