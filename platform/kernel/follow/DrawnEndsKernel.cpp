#include "DrawnEndsKernel.h"

#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Lin.hxx>
#include <gp_Quaternion.hxx>
#include <numbers>

#include "CrossingKernel.h"
#include "GainKernel.h"

inline namespace kernel {

namespace {

struct RoundEnd {
  std::vector<int> pieces;
  int side = -1, foot = -1;  // the one that stays, and the edge in which it runs into that
};

// All that leads on smoothly from a piece, up to the other side; nothing where more than an outline is round.
std::optional<RoundEnd> RoundEndWith(FaceChanges& changes, int first, int moved, const gp_Dir& along) {
  RoundEnd end{{first}};
  for (size_t i = 0; i < end.pieces.size(); i++) {
    const int piece = end.pieces[i];
    if (changes.Of(piece)) return {};
    const std::vector<gp_Dir> ways = StraightWaysOf(changes.OldSheetOf(piece));
    if (ways.size() != 1 || !ways[0].IsParallel(along, SmoothAngle)) return {};
    for (const int link : changes.graph.LinksOf(piece)) {
      const int next = changes.graph.Across(link, piece);
      if (next == moved || !(changes.IsSmooth(link) || changes.IsNearlySmooth(link))) continue;
      if (next < 0) return {};
      if (changes.OldSheetOf(next).Type() != GeomAbs_Plane) {
        if (std::ranges::find(end.pieces, next) == end.pieces.end()) end.pieces.push_back(next);
      } else if (end.side >= 0) {
        return {};
      } else {
        end.side = next, end.foot = link;
      }
    }
  }
  return end.side >= 0 ? std::optional(end) : std::nullopt;
}

// Grows all across a direction, away from a point, or shifts it.
struct Growth {
  gp_Pnt from;
  gp_Dir along;
  double share = 1;
  gp_Vec shift = {};

  gp_Pnt operator()(const gp_Pnt& point) const {
    const gp_Vec way(from, point), kept = gp_Vec(along) * way.Dot(along);
    return from.Translated(kept + (way - kept) * share + shift);
  }
};

// With the parameters that it had.
Handle(Geom_Surface) Grown(const Sheet& old, const Growth& growth) {
  if (const auto swept = Handle(Geom_SurfaceOfLinearExtrusion)::DownCast(old.Surface())) {
    const Handle(Geom_Curve) outline = Untrimmed(swept->BasisCurve());
    if (!outline->IsKind(STANDARD_TYPE(Geom_BSplineCurve)) && !outline->IsKind(STANDARD_TYPE(Geom_BezierCurve)))
      return {};
    const auto next = Handle(Geom_BSplineCurve)::DownCast(GeomConvert::CurveToBSplineCurve(outline)->Copy());
    for (int i = 1; i <= next->NbPoles(); i++) next->SetPole(i, growth(next->Pole(i)));
    return new Geom_SurfaceOfLinearExtrusion(next, swept->Direction());
  }
  if (!old.Surface()->IsKind(STANDARD_TYPE(Geom_BSplineSurface))) return {};
  const auto next = Handle(Geom_BSplineSurface)::DownCast(old.Surface()->Copy());
  for (int u = 1; u <= next->NbUPoles(); u++)
    for (int v = 1; v <= next->NbVPoles(); v++) next->SetPole(u, v, growth(next->Pole(u, v)));
  return Handle(Geom_Surface)(next);
}

// Whether its pieces lie around one axis, touching its side.
bool IsRound(FaceChanges& changes, const RoundEnd& end, const gp_Pnt& centre, const gp_Dir& along, double radius) {
  constexpr double Rough = 0.02;
  return std::ranges::all_of(end.pieces, [&](int piece) {
    const TopoDS_Face& face = changes.graph.Face(piece);
    return std::abs(gp_Lin(centre, along).Distance(PointAt(face, InnerParameter(face))) - radius) < Rough * radius;
  });
}

// The end that begins beside a side which has moved by `way` along its normal. False where it is none, or would hardly
// be the same one.
bool GrowEnd(FaceChanges& changes, int moved, int first, double way) {
  constexpr double Least = 0.1, Opposite = 5 * std::numbers::pi / 6;  // else it is a fillet, which keeps its radius
  const gp_Pln side = PlaneNear(changes.graph.Face(moved));
  const gp_Dir normal = side.Axis().Direction();
  const std::vector<gp_Dir> along = StraightWaysOf(changes.OldSheetOf(first));
  if (along.size() != 1 || !along[0].IsNormal(normal, SmoothAngle)) return false;
  const std::optional<RoundEnd> end = RoundEndWith(changes, first, moved, along[0]);
  if (!end || changes.Of(end->side)) return false;
  const gp_Dir other = PlaneNear(changes.graph.Face(end->side)).Axis().Direction();
  Growth growth{changes.OldPoint(end->foot, 0.5), along[0]};
  const double width = gp_Vec(growth.from, side.Location()).Dot(normal);  // of a slot, it is negative
  if (std::abs(width) < LengthTolerance) return false;
  if (other.Angle(normal) > Opposite) {
    growth.share = 1 + way / width;
    if (growth.share < Least) return false;
  } else {
    const gp_Vec outwards = gp_Vec(normal) - gp_Vec(other) * normal.Dot(other);
    const double radius = width / (1 - normal.Dot(other));
    const gp_Pnt centre = growth.from.Translated(gp_Vec(other) * -radius);
    if (outwards.Magnitude() < Least || !IsRound(changes, *end, centre, along[0], std::abs(radius))) return false;
    growth.shift = outwards * (way / outwards.SquareMagnitude());
  }
  std::map<int, Handle(Geom_Surface)> grown;
  for (const int piece : end->pieces)
    if ((grown[piece] = Grown(changes.OldSheetOf(piece), growth)).IsNull()) return false;
  for (const auto& [piece, surface] : grown) changes.Set(piece, {{surface, {}}, growth, true, {}});
  return true;
}

}  // namespace

bool GrowRoundEnds(FaceChanges& changes) {
  bool any = false;
  for (const auto& [face, change] : std::map(changes.All())) {
    if (!change.motion || !change.motion->GetRotation().IsEqual(gp_Quaternion()) ||
        changes.OldSheetOf(face).Type() != GeomAbs_Plane)
      continue;
    const gp_Vec normal(PlaneNear(changes.graph.Face(face)).Axis().Direction());
    const double way = normal.Dot(change.motion->TranslationPart());
    for (const int link : changes.graph.LinksOf(face)) {
      const int next = changes.graph.Across(link, face);
      if (next >= 0 && changes.IsSmooth(link) && !changes.Of(next)) any |= GrowEnd(changes, face, next, way);
    }
  }
  return any;
}

}  // namespace kernel
