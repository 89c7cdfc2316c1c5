#include "EdgeClearance.h"

#include <TColStd_Array1OfReal.hxx>

#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

constexpr int STEPS = 4;  // between the points of a piece

struct Piece : PatchPoints {
  double from = 0, to = 0;
  std::vector<int> near;  // patches of the face that it may touch
  double Reach() const {  // from its middle
    double reach = 0;
    for (const gp_XYZ& point : points) reach = std::max(reach, (point - points[STEPS / 2]).Modulus());
    return reach + bulge;
  }
};

// Between its points a piece reaches out a quarter as far as they lie off their chords.
Piece PieceOf(const BRepAdaptor_Curve& curve, double from, double to, double slack) {
  Piece piece;
  piece.from = from, piece.to = to;
  for (int i = 0; i <= STEPS; i++) {
    piece.points.push_back(curve.Value(from + (to - from) * i / STEPS).XYZ());
    piece.box.Add(gp_Pnt(piece.points[i]));
    if (i > 1)
      piece.bulge =
          std::max(piece.bulge, (piece.points[i - 1] - (piece.points[i - 2] + piece.points[i]) / 2).Modulus());
  }
  piece.bulge += slack;
  piece.box.Enlarge(piece.bulge);
  return piece;
}

// From knot to knot. None of curves that have no form of their own.
std::vector<Piece> PiecesOf(const BRepAdaptor_Curve& curve, double slack) {
  if (curve.GetType() > GeomAbs_BSplineCurve) return {};
  TColStd_Array1OfReal ends(1, curve.NbIntervals(GeomAbs_CN) + 1);
  curve.Intervals(ends, GeomAbs_CN);
  std::vector<Piece> pieces;
  for (int i = 1; i < ends.Length(); i++) {
    pieces.push_back(PieceOf(curve, ends(i), ends(i + 1), slack));
    pieces.back().near = {0};
  }
  return pieces;
}

// How far a point lies from a whole surface, less than nothing on one side; zero for those that do not tell.
double HeightOver(const BRepAdaptor_Surface& surface, const gp_Pnt& point) {
  const auto beside = [&](const gp_Ax3& frame, double& height) {
    const gp_Vec from(frame.Location(), point);
    height = from.Dot(frame.Direction());
    return std::sqrt(std::max(0., from.SquareMagnitude() - height * height));
  };
  double height = 0;
  switch (surface.GetType()) {
    case GeomAbs_Plane:
      return HeightOver(surface.Plane().Axis(), point);
    case GeomAbs_Cylinder:
      return beside(surface.Cylinder().Position(), height) - surface.Cylinder().Radius();
    case GeomAbs_Sphere:
      return point.Distance(surface.Sphere().Location()) - surface.Sphere().Radius();
    case GeomAbs_Cone: {
      const gp_Cone cone = surface.Cone();
      const double off = beside(cone.Position(), height);
      return (off - std::abs(cone.RefRadius() + height * std::tan(cone.SemiAngle()))) * std::cos(cone.SemiAngle());
    }
    case GeomAbs_Torus: {
      const gp_Torus ring = surface.Torus();
      const double off = beside(ring.Position(), height) - ring.MajorRadius();
      return std::hypot(off, height) - ring.MinorRadius();
    }
    default:
      return 0;
  }
}

// Between its points a piece comes as much nearer.
double BulgeOf(const std::array<double, STEPS + 1>& heights, double slack) {
  double bulge = slack;
  for (int i = 2; i <= STEPS; i++)
    bulge = std::max(bulge, slack + std::abs(heights[i - 1] - (heights[i - 2] + heights[i]) / 2));
  return bulge;
}

// Whether a piece stays on one side of a whole surface.
bool IsBeside(const Piece& piece, const BRepAdaptor_Surface& surface, double slack) {
  if (surface.GetType() > GeomAbs_Torus) return false;
  std::array<double, STEPS + 1> heights;
  for (int i = 0; i <= STEPS; i++) heights[i] = HeightOver(surface, piece.points[i]);
  const double bulge = BulgeOf(heights, slack);
  const auto [lowest, highest] = std::ranges::minmax(heights);
  return lowest > bulge || highest < -bulge;
}

}  // namespace

EdgeClearance::Side& EdgeClearance::Known(const TopoDS_Face& face) {
  if (!_Sides.IsBound(face)) {
    Side side{BRepAdaptor_Surface(face, false), {}, {}, {}, BRep_Tool::Tolerance(face)};
    for (const TopoDS_Vertex& corner : EachVertex(face)) side.corners.Add(corner);
    for (const TopoDS_Edge& edge : EachEdge(face)) side.edges.Add(edge);
    _Sides.Bind(face, side);
  }
  return _Sides.ChangeFind(face);
}

bool EdgeClearance::MeetInCorners(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  if (one.ShapeType() == TopAbs_FACE && other.ShapeType() == TopAbs_EDGE) return MeetInCorners(other, one);
  return one.ShapeType() == TopAbs_EDGE && other.ShapeType() == TopAbs_FACE &&
         IsClear(TopoDS::Edge(one), TopoDS::Face(other));
}

// Halves the edge until no piece of the face is near any of its own.
bool EdgeClearance::IsClear(const TopoDS_Edge& edge, const TopoDS_Face& face) {
  constexpr int Soon = 3000;   // comparisons, which take the time of one search for a crossing
  constexpr double Near = 20;  // how far from a corner an edge may still lie within all tolerances, in these
  if (BRep_Tool::Degenerated(edge)) return false;
  Side& side = Known(face);
  const BRepAdaptor_Curve curve(edge);
  if (side.surface.GetType() <= GeomAbs_Cylinder && curve.GetType() == GeomAbs_Line)
    return false;  // the kernel is quick there
  const double slack = 2 * (BRep_Tool::Tolerance(edge) + side.tolerance) + Precision::Confusion();
  std::vector<std::pair<gp_XYZ, double>> shared;
  for (const TopoDS_Vertex& corner : {TopExp::FirstVertex(edge), TopExp::LastVertex(edge)})
    if (!corner.IsNull() && side.corners.Contains(corner))
      shared.emplace_back(BRep_Tool::Pnt(corner).XYZ(), BRep_Tool::Tolerance(corner) + Near * slack);
  std::vector<Piece> pieces = PiecesOf(curve, slack);
  if (pieces.empty()) return false;
  double shortest = 0;
  for (const Piece& piece : pieces) shortest += piece.Reach() / 1000;
  for (int tests = Soon; !pieces.empty();) {
    const Piece piece = std::move(pieces.back());
    pieces.pop_back();
    const double reach = piece.Reach();
    const auto isNear = [&](const auto& corner, double far) {
      return (piece.points[STEPS / 2] - corner.first).Modulus() < far;
    };
    if (IsBeside(piece, side.surface, slack)) continue;
    if (std::ranges::any_of(shared, [&](const auto& corner) { return isNear(corner, corner.second - reach); }))
      continue;
    if (!side.patches) side.patches = std::make_shared<FacePatches>(face);
    const std::vector<int> near = side.patches->Near(piece, piece.near, tests);
    if (near.empty()) continue;
    const bool isAtCorner = std::ranges::any_of(shared, [&](const auto& corner) { return isNear(corner, 8 * reach); });
    if (tests <= 0 || (reach < shortest && !isAtCorner)) return false;
    const double middle = (piece.from + piece.to) / 2;
    for (const auto& [from, to] : {std::pair(piece.from, middle), std::pair(middle, piece.to)}) {
      pieces.push_back(PieceOf(curve, from, to, slack));
      pieces.back().near = near;
    }
  }
  return true;
}

bool EdgeClearance::MeetInEdges(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  if (one.ShapeType() != TopAbs_FACE || other.ShapeType() != TopAbs_FACE) return false;
  const TopoDS_Face &first = TopoDS::Face(one), &second = TopoDS::Face(other);
  return StandsOn(first, second) || StandsOn(second, first) || AreFreeNeighbours(first, second) ||
         AreApart(first, second);
}

bool EdgeClearance::AreApart(const TopoDS_Face& one, const TopoDS_Face& other) {
  constexpr int Soon = 300;  // comparisons, which take a tenth of the time of a search for crossings
  Side &first = Known(one), &second = Known(other);
  if (std::max(first.surface.GetType(), second.surface.GetType()) <= GeomAbs_Torus ||
      std::ranges::any_of(EachVertex(one), [&](const auto& corner) { return second.corners.Contains(corner); }))
    return false;
  if (!first.patches) first.patches = std::make_shared<FacePatches>(one);
  if (!second.patches) second.patches = std::make_shared<FacePatches>(other);
  return first.patches->IsApartFrom(*second.patches, Soon);
}

// Faces that run through each other beside a common edge do so up to a border of one of them.
bool EdgeClearance::AreFreeNeighbours(const TopoDS_Face& one, const TopoDS_Face& other) {
  const Side &first = Known(one), &second = Known(other);
  if (std::max(first.surface.GetType(), second.surface.GetType()) <= GeomAbs_Torus) return false;
  const auto isClear = [&](const TopoDS_Face& face, const Side& from, const TopoDS_Face& of) {
    return std::ranges::all_of(EachEdge(face),
                               [&](const TopoDS_Edge& edge) { return from.edges.Contains(edge) || IsClear(edge, of); });
  };
  const auto isShared = [&](const TopoDS_Edge& edge) { return second.edges.Contains(edge); };
  return std::ranges::any_of(EachEdge(one), isShared) && isClear(one, second, other) && isClear(other, first, one);
}

// Through each point of a ruled face runs a line to its border: nothing of it is nearer to the plane than that.
static bool IsRuled(const BRepAdaptor_Surface& surface) {
  const GeomAbs_SurfaceType type = surface.GetType();
  return type <= GeomAbs_Cone || type == GeomAbs_SurfaceOfExtrusion ||
         (type == GeomAbs_BSplineSurface && std::min(surface.NbUPoles(), surface.NbVPoles()) == 2);
}

bool EdgeClearance::StandsOn(const TopoDS_Face& wall, const TopoDS_Face& flat) {
  const Side &floor = Known(flat), &side = Known(wall);
  if (floor.surface.GetType() != GeomAbs_Plane || !IsRuled(side.surface)) return false;
  const gp_Ax1 up = floor.surface.Plane().Axis();
  const double slack = 2 * (side.tolerance + floor.tolerance) + Precision::Confusion();
  double lowest = 0, highest = 0;
  for (const TopoDS_Edge& edge : EachEdge(wall)) {
    if (floor.edges.Contains(edge)) continue;
    const BRepAdaptor_Curve curve(edge);
    const std::vector<Piece> pieces = PiecesOf(curve, slack);
    if (pieces.empty()) return false;
    const bool isLine = curve.GetType() == GeomAbs_Line;
    for (const Piece& piece : pieces) {
      std::array<double, STEPS + 1> heights;
      for (int i = 0; i <= STEPS; i++) heights[i] = HeightOver(up, gp_Pnt(piece.points[i]));
      const auto [least, most] = std::ranges::minmax(heights);
      const double bulge = isLine ? 0 : BulgeOf(heights, slack);
      const bool isAway = least - bulge > slack || most + bulge < -slack;
      lowest = std::min(lowest, least), highest = std::max(highest, most);
      if (isAway) continue;
      // Else it may only rise from a corner that both have.
      const bool atStart = std::abs(heights.front()) <= slack;
      const TopoDS_Edge along = TopoDS::Edge(edge.Oriented(TopAbs_FORWARD));
      const TopoDS_Vertex foot = atStart ? TopExp::FirstVertex(along) : TopExp::LastVertex(along);
      if (!isLine || std::max(most, -least) <= slack || !floor.corners.Contains(foot)) return false;
    }
  }
  return lowest >= -slack || highest <= slack;
}

}  // namespace kernel
