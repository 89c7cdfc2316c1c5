#include "UprightBallsKernel.h"

#include <Geom_SphericalSurface.hxx>
#include <numbers>

#include "Cells.h"
#include "FaceGraph.h"
#include "JoinPiecesKernel.h"
#include "ShapeBasics.h"

inline namespace kernel {

namespace {

constexpr double NEARLY = 0.01;  // radians, or of a radius

struct BallBorder {
  gp_XYZ across;  // its direction is that of the border, its length what that encloses
  std::vector<gp_Pnt> points;
};

// The borders of pieces on one ball; none where some of them touch.
std::vector<BallBorder> BordersOf(const FaceGraph& graph, const std::set<int>& pieces, const gp_Pnt& center) {
  constexpr int Steps = 16;
  std::map<int, int> leaving;  // from a vertex along a link
  const auto endsOf = [&](int link) {
    const int own = pieces.contains(graph.Links()[link].first) ? graph.Links()[link].first : graph.Links()[link].second;
    const bool isForward = graph.EdgeOn(link, own).Orientation() != TopAbs_REVERSED;
    const FaceGraph::Link& ends = graph.Links()[link];
    return std::tuple(isForward ? ends.start : ends.end, isForward ? ends.end : ends.start, isForward);
  };
  for (const int piece : pieces)
    for (const auto [link, beside] : graph.Around(piece))
      if (!pieces.contains(beside) && !leaving.emplace(std::get<0>(endsOf(link)), link).second) return {};
  std::vector<BallBorder> borders;
  while (!leaving.empty()) {
    BallBorder& border = borders.emplace_back();
    for (auto next = leaving.begin(); next != leaving.end();) {
      const auto [start, end, isForward] = endsOf(next->second);
      for (int i = 0; i < Steps; i++)
        border.points.push_back(PointAt(graph.Edge(next->second), (isForward ? i : Steps - i) / double(Steps)));
      leaving.erase(next);
      next = leaving.find(end);
    }
    for (size_t i = 0; i < border.points.size(); i++) {
      const gp_Pnt& next = border.points[(i + 1) % border.points.size()];
      border.across += (border.points[i].XYZ() - center.XYZ()).Crossed(next.XYZ() - center.XYZ()) / 2;
    }
  }
  return borders;
}

// Whether it is the single border of a ball that no pole lies on, and no circle: as of a piece that was cut out of one.
// There is no way up to see, and a pole in its middle would only be in the way.
bool IsPatch(const std::vector<TopoDS_Face>& pieces, const std::vector<BallBorder>& borders, const gp_Sphere& ball) {
  const auto hasPole = [](const TopoDS_Face& piece) {
    return std::ranges::any_of(EachEdge(piece), BRep_Tool::Degenerated);
  };
  if (borders.size() != 1 || std::ranges::any_of(pieces, hasPole)) return false;
  const gp_XYZ up = borders[0].across.Normalized();
  const auto heightOf = [&](const gp_Pnt& point) { return (point.XYZ() - ball.Location().XYZ()) * up; };
  const auto [low, high] = std::ranges::minmax_element(borders[0].points, {}, heightOf);
  return heightOf(*high) - heightOf(*low) > NEARLY * ball.Radius();
}

// Whether pieces of a ball end at one circle around a direction, and have a pole on it.
bool EndsAtPoles(const FaceGraph& graph, const std::set<int>& pieces, const gp_Sphere& ball, const gp_Dir& around) {
  const double pole = ball.Radius() * std::abs(ball.Position().Direction().Dot(around));
  const auto isAsHigh = [&](const gp_Pnt& point) {
    return std::abs(std::abs(gp_Vec(ball.Location(), point).Dot(around)) - pole) < LengthTolerance;
  };
  return std::ranges::all_of(pieces, [&](int piece) {
    return std::ranges::all_of(graph.Around(piece), [&](const auto& each) {
      const TopoDS_Edge& edge = graph.Edge(each.first);
      return pieces.contains(each.second) || (isAsHigh(PointAt(edge, 0.)) && isAsHigh(PointAt(edge, 0.5)));
    });
  });
}

}  // namespace

std::optional<gp_Dir> PoleAmidBorders(const FaceGraph& solid, const std::vector<TopoDS_Face>& pieces,
                                      const gp_Sphere& ball) {
  std::vector<BallBorder> borders = BordersOf(solid, NumbersOf(solid, pieces), ball.Location());
  std::ranges::stable_sort(borders, std::greater(), [](auto& border) { return border.across.Modulus(); });
  for (const BallBorder& border : borders) {
    if (border.across.Modulus() < LengthTolerance) break;
    const gp_Dir up(border.across);
    const auto isBesidePole = [&](const gp_Pnt& point) {
      return gp_Vec(ball.Location(), point).Crossed(up).Magnitude() < 0.05 * ball.Radius();
    };
    if (std::ranges::none_of(borders, [&](auto& each) { return std::ranges::any_of(each.points, isBesidePole); }))
      return IsPatch(pieces, borders, ball) ? std::nullopt : std::optional(up);
  }
  return {};
}

KernelResult WithUprightBalls(const TopoDS_Shape& solid) {
  KernelResult result{solid};
  const FaceGraph graph(solid);
  std::set<int> known;
  for (int face = 0; face < graph.NbFaces(); face++) {
    const BRepAdaptor_Surface surface(graph.Face(face), false);
    if (surface.GetType() != GeomAbs_Sphere || known.contains(face)) continue;
    const std::vector<TopoDS_Face> pieces = ContinuedFace(graph, graph.Face(face));
    const std::set<int> numbers = NumbersOf(graph, pieces);
    known.insert(numbers.begin(), numbers.end());
    const gp_Sphere ball = surface.Sphere();
    const auto isExact = [&](int piece) {  // rough ones stay
      return std::ranges::all_of(graph.Around(piece), [&](const auto& each) {
        return BRep_Tool::Tolerance(graph.Edge(each.first)) <= LengthTolerance / 10;
      });
    };
    const auto endsSharply = [&](int piece) {
      return std::ranges::all_of(graph.Around(piece), [&](const auto& each) {
        const auto [link, beside] = each;
        return numbers.contains(beside) || (beside >= 0 && KindOfEdge(graph, link) != EdgeKind::Smooth);
      });
    };
    if (!std::ranges::all_of(numbers, isExact)) continue;
    const std::optional<gp_Dir> up = PoleAmidBorders(graph, pieces, ball);
    if (!up || up->IsParallel(ball.Position().Direction(), NEARLY)) continue;
    const bool isInHalves = pieces.size() > 1;  // a single face is as good as it is, unless it ends at its poles
    if (!(isInHalves && std::ranges::all_of(numbers, endsSharply)) && !EndsAtPoles(graph, numbers, ball, *up)) continue;
    const Handle(Geom_Surface) upright = new Geom_SphericalSurface(gp_Ax3(ball.Location(), *up), ball.Radius());
    const std::vector<TopoDS_Face> own = ImagesOf(pieces, *result.history);  // a ball beside it was turned before
    const auto turned = JoinedOn(result.shape, {own, upright}, LengthTolerance);
    if (turned) result.Then(*turned);
  }
  return result;
}

}  // namespace kernel
