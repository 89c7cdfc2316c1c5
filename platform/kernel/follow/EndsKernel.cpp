#include "EndsKernel.h"

#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <gp_Lin.hxx>
#include <gp_Quaternion.hxx>
#include <numbers>

#include "CrossingKernel.h"
#include "GainKernel.h"
#include "KernelBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double OPPOSITE = 5 * std::numbers::pi / 6;  // sides that bend less make a fillet, which keeps its radius
constexpr double LEAST = 0.1;                          // of its size: else it would hardly be the same end

// Grows all across a direction, away from a point, and shifts it.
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

// ---- Drawn as free forms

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

// The end that begins at the border of a side which has moved. False where it is none.
bool GrowDrawnEnd(FaceChanges& changes, int link, int moved, const gp_Vec& motion) {
  const int first = changes.graph.Across(link, moved);
  if (first < 0 || !changes.IsSmooth(link) || changes.Of(first)) return false;
  const gp_Pln side = PlaneNear(changes.graph.Face(moved));
  const gp_Dir normal = side.Axis().Direction();
  const double way = motion.Dot(normal);
  const std::vector<gp_Dir> along = StraightWaysOf(changes.OldSheetOf(first));
  if (along.size() != 1 || !along[0].IsNormal(normal, SmoothAngle)) return false;
  const std::optional<RoundEnd> end = RoundEndWith(changes, first, moved, along[0]);
  if (!end || changes.Of(end->side)) return false;
  const gp_Dir other = PlaneNear(changes.graph.Face(end->side)).Axis().Direction();
  Growth growth{changes.OldPoint(end->foot, 0.5), along[0]};
  const double width = gp_Vec(growth.from, side.Location()).Dot(normal);  // of a slot, it is negative
  if (std::abs(width) < LengthTolerance) return false;
  if (other.Angle(normal) > OPPOSITE) {
    growth.share = 1 + way / width;
    if (growth.share < LEAST) return false;
  } else {
    const gp_Vec outwards = gp_Vec(normal) - gp_Vec(other) * normal.Dot(other);
    const double radius = width / (1 - normal.Dot(other));
    const gp_Pnt centre = growth.from.Translated(gp_Vec(other) * -radius);
    if (outwards.Magnitude() < LEAST || !IsRound(changes, *end, centre, along[0], std::abs(radius))) return false;
    growth.shift = outwards * (way / outwards.SquareMagnitude());
  }
  std::map<int, Handle(Geom_Surface)> grown;
  for (const int piece : end->pieces)
    if ((grown[piece] = Grown(changes.OldSheetOf(piece), growth)).IsNull()) return false;
  for (const auto& [piece, surface] : grown) changes.Set(piece, {{surface, {}}, growth, true, {}});
  return true;
}

// ---- At a slight angle to their sides

struct FlatSide {
  int link;
  gp_Vec outwards;
  double distance;  // from the axis, along its normal
};

// The flat sides along a round; none where another face touches it there.
std::vector<FlatSide> SidesOf(FaceChanges& changes, int round) {
  const gp_Ax1 axis = changes.OldSheetOf(round).Adaptor().Cylinder().Axis();
  std::vector<FlatSide> sides;
  for (const int link : changes.graph.LinksOf(round)) {
    const int next = changes.graph.Across(link, round);
    if (next < 0) return {};
    const gp_Pnt place = changes.OldPoint(link, 0.5);
    const gp_Vec outwards = OutwardNormal(changes.graph.Face(next), changes.OldParameter(link, next, 0.5));
    if (!axis.Direction().IsNormal(outwards, SmoothAngle)) continue;
    if (changes.OldSheetOf(next).Type() != GeomAbs_Plane) return {};
    sides.push_back({link, outwards, gp_Vec(axis.Location(), place).Dot(outwards)});
  }
  return sides;
}

// Both pieces of a shaft between two flats lie on one surface: it stays as it is.
bool IsPieceOfShaft(const FaceGraph& graph, int round) {
  for (int face = 0; face < graph.NbFaces(); face++)
    if (face != round && OnSameSurface(graph.Face(face), graph.Face(round))) return true;
  return false;
}

bool GrowKinkedEnd(FaceChanges& changes, int link, int moved, const gp_Vec& way) {
  constexpr double SLIGHT = 6 * std::numbers::pi / 180;
  const int round = changes.graph.Across(link, moved);
  if (round < 0 || changes.Of(round) || changes.OldSheetOf(round).Type() != GeomAbs_Cylinder) return false;
  std::vector<FlatSide> sides = SidesOf(changes, round);
  if (sides.size() != 2 || sides[0].outwards.Angle(sides[1].outwards) < OPPOSITE) return false;
  if (sides[0].link != link) std::swap(sides[0], sides[1]);
  if (sides[0].link != link || changes.Of(changes.graph.Across(sides[1].link, round))) return false;
  const auto isKinked = [&](const FlatSide& side) { return !changes.IsSmooth(side.link); };
  const auto isSlight = [&](const FlatSide& side) { return std::abs(BendAt(changes.graph, side.link)) < SLIGHT; };
  if (std::ranges::none_of(sides, isKinked) || !std::ranges::all_of(sides, isSlight)) return false;

  const gp_Cylinder old = changes.OldSheetOf(round).Adaptor().Cylinder();
  const double farther = way.Dot(sides[0].outwards);
  const bool leaves = std::abs(sides[0].distance + farther) > old.Radius() + LengthTolerance;
  const bool hasToTouch = changes.IsSmooth(link) && changes.IsNearlySmooth(sides[1].link);
  if ((!leaves && !hasToTouch) || IsPieceOfShaft(changes.graph, round)) return false;

  // The axis goes across, and both sides stay as far from it as they were, by the radius.
  const gp_Vec across = (sides[0].outwards - sides[1].outwards).Normalized();
  const double first = across.Dot(sides[0].outwards), second = across.Dot(sides[1].outwards);
  const double share = 1 + farther * second / (sides[0].distance * second - sides[1].distance * first);
  if (!(share > LEAST)) return false;
  const gp_Vec shift = across * (sides[1].distance * (1 - share) / second);
  gp_Ax3 place = old.Position();
  place.Translate(shift);
  const Growth growth{old.Location(), old.Axis().Direction(), share, shift};
  changes.Set(round, {{new Geom_CylindricalSurface(place, old.Radius() * share), {}}, growth, true, {}});
  return true;
}

// Whether any end has grown beside the flat sides that shift.
bool GrowBesideSides(FaceChanges& changes, bool (*grow)(FaceChanges&, int, int, const gp_Vec&)) {
  bool any = false;
  for (const auto& [face, change] : std::map(changes.All())) {
    if (!change.motion || !change.motion->GetRotation().IsEqual(gp_Quaternion()) ||
        changes.OldSheetOf(face).Type() != GeomAbs_Plane)
      continue;
    for (const int link : changes.graph.LinksOf(face))
      any |= grow(changes, link, face, change.motion->TranslationPart());
  }
  return any;
}

}  // namespace

bool GrowRoundEnds(FaceChanges& changes) {
  return GrowBesideSides(changes, GrowDrawnEnd);
}

bool GrowKinkedEnds(FaceChanges& changes) {
  return GrowBesideSides(changes, GrowKinkedEnd);
}

}  // namespace kernel
