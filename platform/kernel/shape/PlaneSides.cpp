/*
 * Decides without any intersection whether two faces can meet only in cells they share, from
 * signed heights of one face's border over the other's plane. MeetInSharedCells takes both
 * outlines from the cache behind Known and tries LiesAside both ways, as either plane may serve.
 * Curved borders are replaced by points whose hull holds them, so a few heights speak for the
 * whole curve. Doubt ends in false, which means undecided rather than crossing.
 */
#include "PlaneSides.h"

#include <Geom_BSplineCurve.hxx>
#include <numbers>

#include "KernelBasics.h"

inline namespace kernel {

namespace {

// Where the tangents at the ends of short pieces meet, and these ends.
std::vector<gp_Pnt> PolesOfArc(const BRepAdaptor_Curve& curve, const gp_Pnt& centre) {
  const double first = curve.FirstParameter(), length = curve.LastParameter() - first;
  // A piece spans at most pi / 4, so its tangents meet close to the arc: a full circle gives 8
  // pieces and 15 poles.
  const int pieces = static_cast<int>(std::ceil(length / (std::numbers::pi / 4)));
  const double half = length / pieces / 2;
  std::vector<gp_Pnt> poles;
  for (int i = 0; i < pieces; i++) {
    if (i > 0) poles.push_back(curve.Value(first + 2 * i * half));
    const gp_Vec outwards(centre, curve.Value(first + (2 * i + 1) * half));
    // Tangents meet on the ray through the middle of the piece, 1 / cos(half) times as far out,
    // about 1.08 for pi / 8. An ellipse is a stretched circle, so the factor holds there too.
    poles.push_back(centre.Translated(outwards / std::cos(half)));
  }
  return poles;
}

std::vector<gp_Pnt> PolesOfSpline(const BRepAdaptor_Curve& curve) {
  const Handle(Geom_BSplineCurve) spline = curve.BSpline();
  const bool isWhole = std::abs(spline->FirstParameter() - curve.FirstParameter()) < Precision::PConfusion() &&
                       std::abs(spline->LastParameter() - curve.LastParameter()) < Precision::PConfusion();
  // An end pole on a shared corner would touch the plane and make LiesAside refuse. A trimmed or
  // periodic curve keeps all its poles.
  const int ends = isWhole && !spline->IsPeriodic() ? 1 : 0;  // they are the edge's own
  std::vector<gp_Pnt> poles;
  for (int i = 1 + ends; i <= spline->NbPoles() - ends; i++) poles.push_back(spline->Pole(i));
  return poles;
}

}  // namespace

std::optional<PlaneSides::Border> PlaneSides::BorderOf(const TopoDS_Edge& edge) {
  Border border{edge, {TopExp::FirstVertex(edge), TopExp::LastVertex(edge)}, {}, {}, BRep_Tool::Tolerance(edge)};
  if (BRep_Tool::Degenerated(edge) || border.corners[0].IsNull() || border.corners[1].IsNull()) return {};
  for (const int end : {0, 1}) {
    border.ends[end] = BRep_Tool::Pnt(border.corners[end]);
    border.slack = std::max(border.slack, BRep_Tool::Tolerance(border.corners[end]));
  }
  const BRepAdaptor_Curve curve(edge);
  switch (curve.GetType()) {
    case GeomAbs_Line:
      return border;
    case GeomAbs_Circle:
      border.poles = PolesOfArc(curve, curve.Circle().Location());
      return border;
    case GeomAbs_Ellipse:
      border.poles = PolesOfArc(curve, curve.Ellipse().Location());
      return border;
    case GeomAbs_BSplineCurve:
      border.poles = PolesOfSpline(curve);
      return border;
    default:
      return {};
  }
}

PlaneSides::Outline PlaneSides::OutlineOf(const TopoDS_Face& face) {
  Outline outline;
  const BRepAdaptor_Surface surface(face, false);
  if (surface.GetType() == GeomAbs_Plane) outline.plane = surface.Plane();
  outline.holdsFace = surface.GetType() <= GeomAbs_Cone;  // each straight line on these ends at a border
  outline.slack = BRep_Tool::Tolerance(face) + Precision::Confusion();
  TopExp::MapShapes(face, outline.parts);
  // The first border that BorderOf refuses ends the loop. The list is then not read, but plane and
  // parts still let this face serve as the flat one.
  for (TopExp_Explorer edge(face, TopAbs_EDGE); outline.holdsFace && edge.More(); edge.Next())
    if (const std::optional<Border> border = BorderOf(TopoDS::Edge(edge.Current())))
      outline.borders.push_back(*border);
    else
      outline.holdsFace = false;
  return outline;
}

bool PlaneSides::LiesAside(const Outline& outline, const Outline& flat) {
  if (!outline.holdsFace || !flat.plane) return false;
  const gp_Dir& normal = flat.plane->Axis().Direction();
  const gp_Pnt& origin = flat.plane->Location();
  bool isAbove = false, isBelow = false;
  const auto touches = [&](const gp_Pnt& point, double slack) {
    const double height = gp_Vec(origin, point).Dot(normal);
    if (std::abs(height) <= slack) return true;
    (height > 0 ? isAbove : isBelow) = true;
    return false;
  };
  for (const Border& border : outline.borders) {
    const double slack = border.slack + outline.slack + flat.slack;
    int touching = 0;
    for (const int end : {0, 1}) {
      if (!touches(border.ends[end], slack)) continue;
      if (!flat.parts.Contains(border.corners[end])) return false;
      touching++;
    }
    if (touching == 2 && flat.parts.Contains(border.edge)) continue;
    // A straight border between two shared corners lies in the plane without being a shared edge,
    // so it may run across the flat face.
    if (touching == 2 && border.poles.empty()) return false;
    if (std::ranges::any_of(border.poles, [&](const gp_Pnt& pole) { return touches(pole, slack); })) return false;
    // The flags last over all borders: heights of 0, 5 and 3 pass, while 5 on one border and -2 on
    // another mean that the plane cuts through.
    if (isAbove && isBelow) return false;
  }
  return isAbove || isBelow;  // else one lies on the other
}

const PlaneSides::Outline& PlaneSides::Known(const TopoDS_Shape& face) {
  // MeetInSharedCells still holds the first outline while the second is bound; the map keeps
  // entries in nodes that stay put when it grows.
  if (!_Outlines.IsBound(face)) _Outlines.Bind(face, OutlineOf(TopoDS::Face(face)));
  return _Outlines.Find(face);
}

bool PlaneSides::MeetInSharedCells(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  if (a.ShapeType() != TopAbs_FACE || b.ShapeType() != TopAbs_FACE) return false;
  const Outline &first = Known(a), &second = Known(b);
  return LiesAside(first, second) || LiesAside(second, first);
}

}  // namespace kernel
