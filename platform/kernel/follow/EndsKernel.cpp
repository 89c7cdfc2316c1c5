#include "EndsKernel.h"

#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <gp_Lin.hxx>
#include <numbers>

#include "BevelSurfaceKernel.h"
#include "BoxKernel.h"
#include "Cells.h"
#include "CrossingKernel.h"
#include "DriftKernel.h"
#include "GainKernel.h"
#include "GroupsKernel.h"
#include "ShapeBasics.h"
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

struct DrawnEnd {
  std::vector<int> pieces;
  int side = -1, foot = -1;  // the one that stays, and the edge in which it runs into that
};

// All that leads on smoothly from a piece, up to the other side; nothing where more than an outline is round.
std::optional<DrawnEnd> DrawnEndWith(FaceChanges& changes, int first, int moved, const gp_Dir& along) {
  DrawnEnd end{{first}};
  for (size_t i = 0; i < end.pieces.size(); i++) {
    const int piece = end.pieces[i];
    if (changes.Of(piece)) return {};
    const std::vector<gp_Dir> ways = StraightWaysOf(changes.OldSheetOf(piece));
    if (ways.size() != 1 || !ways[0].IsParallel(along, SmoothAngle)) return {};
    for (const auto [link, next] : changes.Around(piece)) {
      if (next == moved || !(changes.IsSmooth(link) || changes.IsNearlySmooth(link))) continue;
      if (next < 0) return {};
      if (!changes.IsFlat(next)) {
        AddOnce(end.pieces, next);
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
bool IsRound(FaceChanges& changes, const DrawnEnd& end, const gp_Pnt& centre, const gp_Dir& along, double radius) {
  constexpr double Rough = 0.02;
  return std::ranges::all_of(end.pieces, [&](int piece) {
    const TopoDS_Face& face = changes.graph.Face(piece);
    return std::abs(gp_Lin(centre, along).Distance(InnerPoint(face)) - radius) < Rough * radius;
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
  const std::optional<DrawnEnd> end = DrawnEndWith(changes, first, moved, along[0]);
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
  for (const auto [link, next] : changes.Around(round)) {
    if (next < 0) return {};
    const gp_Pnt place = changes.OldPoint(link, 0.5);
    const gp_Vec outwards = OutwardNormal(changes.graph.Face(next), changes.OldParameter(link, next, 0.5));
    if (!axis.Direction().IsNormal(outwards, SmoothAngle)) continue;
    if (!changes.IsFlat(next)) return {};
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
    if (!change.IsShift() || !changes.IsFlat(face)) continue;
    for (const int link : changes.graph.LinksOf(face))
      any |= grow(changes, link, face, change.motion->TranslationPart());
  }
  return any;
}

// ---- Between sides that no longer run alongside each other

struct RoundEnd {
  std::set<int> pieces;  // of one cylinder or cone
  std::vector<int> sides;
};

// A cylinder where the angle is none; the radius is that at its origin.
struct RoundForm {
  gp_Ax3 position;
  double angle, radius;
};

// Nothing where anything else runs on smoothly from the face.
std::optional<RoundEnd> RoundEndWith(FaceChanges& changes, int face) {
  const GeomAbs_SurfaceType type = changes.OldSheetOf(face).Type();
  if (type != GeomAbs_Cylinder && type != GeomAbs_Cone) return {};
  RoundEnd end{NumbersOf(changes.graph, ContinuedFace(changes.graph, changes.graph.Face(face))), {}};
  for (const int piece : end.pieces) {
    if (changes.Of(piece)) return {};
    for (const auto [link, next] : changes.Around(piece)) {
      if (!changes.IsSmooth(link) || end.pieces.contains(next)) continue;
      if (!changes.IsFlat(next)) return {};
      AddOnce(end.sides, next);
    }
  }
  return end.sides.size() == 2 ? std::optional(end) : std::nullopt;
}

// How far it reaches along its axis, to either side of a place.
double ReachOf(const FaceChanges& changes, const RoundEnd& end, const gp_Ax3& from) {
  double reach = 0;
  const double place = gp_Vec(from.Location().XYZ()).Dot(from.Direction());
  for (const int piece : end.pieces) {
    const auto [low, high] = CornerReach(changes.graph.Face(piece), from.Direction());
    reach = std::max({reach, place - low, high - place});
  }
  return reach;
}

// What touches two planes and has its axis nearest to the one from before. Nothing where its tip would be within reach.
// `wider`: by how much it gets beyond planes that it nearly touches.
std::optional<RoundForm> RoundBetween(const gp_Pln& one, const gp_Pln& other, const gp_Ax3& before, double reach,
                                      double wider) {
  const gp_Pnt place = before.Location();
  const auto towards = [&](const gp_Pln& plane) {
    const gp_Vec normal(plane.Axis().Direction());
    return gp_Vec(place, plane.Location()).Dot(normal) < 0 ? -normal : normal;
  };
  const gp_Vec first = towards(one), second = towards(other), across = first - second;
  constexpr double Opposite = 5 * std::numbers::pi / 6;  // else it is a fillet, which keeps its radius
  if (first.Angle(second) < Opposite) return {};
  const double toFirst = one.Distance(place), toSecond = other.Distance(place);
  const gp_Vec old(before.Direction()), middle = across.Normalized();
  const gp_Vec axis = (old - middle * old.Dot(middle)).Normalized();
  const double lean = std::asin(-axis.Dot(first)), radius = wider * (toFirst + toSecond) / 2 / std::cos(lean),
               angle = std::atan(wider * std::tan(lean));
  if (radius - reach * std::abs(std::tan(angle)) < LengthTolerance) return {};
  gp_Ax3 position = before.Transformed(TurnOf(old, axis));
  position.SetLocation(place.Translated(across * ((toFirst - toSecond) / 2 / (1 - first.Dot(second)))));
  return RoundForm{position, std::abs(angle) < Precision::Angular() ? 0 : angle, radius};
}

// To the same place around the axis and along it.
gp_Pnt CarriedOnto(const RoundForm& round, const gp_Ax3& before, const gp_Pnt& point) {
  const gp_Vec from(before.Location(), point);
  const double along = from.Dot(before.Direction()), x = from.Dot(before.XDirection()),
               y = from.Dot(before.YDirection());
  const double radius = round.radius + along * std::tan(round.angle);
  const gp_Ax3& now = round.position;
  const gp_Vec away = (gp_Vec(now.XDirection()) * x + gp_Vec(now.YDirection()) * y).Normalized();
  return now.Location().Translated(gp_Vec(now.Direction()) * along + away * radius);
}

// What lies between the changed faces and others, if all that runs on smoothly there are round ends between two flat
// sides.
std::optional<std::vector<RoundEnd>> RoundsBeside(FaceChanges& changes) {
  std::vector<RoundEnd> rounds;
  for (const auto& [face, change] : changes.All())
    for (const auto [link, next] : changes.Around(face)) {
      if (next < 0 || !changes.IsSmooth(link) || changes.Of(next)) continue;
      const auto isKnown = [&](const RoundEnd& round) { return round.pieces.contains(next); };
      if (std::ranges::any_of(rounds, isKnown)) continue;
      const std::optional<RoundEnd> round = RoundEndWith(changes, next);
      if (!round) return {};
      rounds.push_back(*round);
    }
  return rounds;
}

// ---- The sides of a lever

struct Side {
  std::vector<int> pieces;  // of one plane
  std::vector<int> rounds;  // that it touches, one for each axis
};

// Nothing where it touches more or less than two parallel cylinders, or where a piece has gone elsewhere already.
std::optional<Side> SideWith(FaceChanges& changes, int face) {
  Side side;
  for (int piece = 0; piece < changes.graph.NbFaces(); piece++) {
    if (!changes.IsFlat(piece) || !OnSameSurface(changes.graph.Face(piece), changes.graph.Face(face))) continue;
    if (changes.Of(piece)) return {};
    side.pieces.push_back(piece);
    for (const auto [link, next] : changes.Around(piece)) {
      if (!changes.IsSmooth(link) || changes.IsFlat(next)) continue;
      if (changes.OldSheetOf(next).Type() != GeomAbs_Cylinder) return {};
      const auto isSame = [&](int known) { return OnSameSurface(changes.graph.Face(known), changes.graph.Face(next)); };
      if (std::ranges::none_of(side.rounds, isSame)) side.rounds.push_back(next);
    }
  }
  const auto axisOf = [&](int i) { return changes.SheetOf(side.rounds[i]).Adaptor().Cylinder().Axis(); };
  const auto isCylinder = [&](int round) { return changes.SheetOf(round).Type() == GeomAbs_Cylinder; };
  if (side.rounds.size() != 2 || !std::ranges::all_of(side.rounds, isCylinder) ||
      !axisOf(0).IsParallel(axisOf(1), SmoothAngle))
    return {};
  return side;
}

// How the plane gets from the old ends to the new ones. Nothing where one end lies within the other.
std::optional<gp_Trsf> WayOf(FaceChanges& changes, const Side& side) {
  const gp_Ax1 plane = changes.OldSheetOf(side.pieces[0]).Adaptor().Plane().Axis();
  const gp_Vec normal(plane.Direction());
  const gp_Vec along(changes.OldSheetOf(side.rounds[0]).Adaptor().Cylinder().Axis().Direction());
  gp_Pnt centres[2], foot;
  double reaches[2];  // from the axes to the plane
  for (const int i : {0, 1}) {
    const gp_Cylinder old = changes.OldSheetOf(side.rounds[i]).Adaptor().Cylinder(),
                      next = changes.SheetOf(side.rounds[i]).Adaptor().Cylinder();
    const double distance = gp_Vec(old.Location(), plane.Location()).Dot(normal);
    if (i == 0) foot = old.Location().Translated(normal * distance);
    reaches[i] = std::copysign(next.Radius(), distance);
    centres[i] = next.Location();
  }
  const gp_Vec way(centres[0], centres[1]), apart = way - along * way.Dot(along);
  const double share = (reaches[0] - reaches[1]) / std::max(apart.Magnitude(), LengthTolerance);
  if (std::abs(share) > 1 - SmoothAngle) return {};
  const gp_Vec across = along.Crossed(apart).Normalized();
  const gp_Vec next =
      apart.Normalized() * share + across * std::copysign(std::sqrt(1 - share * share), across.Dot(normal));
  gp_Trsf turn;
  turn.SetDisplacement(gp_Ax3(foot, normal, along), gp_Ax3(centres[0].Translated(next * reaches[0]), next, along));
  return turn;
}

}  // namespace

bool GrowRoundEnds(FaceChanges& changes) {
  return GrowBesideSides(changes, GrowDrawnEnd);
}

bool GrowKinkedEnds(FaceChanges& changes) {
  return GrowBesideSides(changes, GrowKinkedEnd);
}

void TaperRoundEnds(FaceChanges& changes) {
  constexpr double SameRatio = 1e-6;
  // A draft takes all walls of a slot along instead.
  if (std::ranges::any_of(changes.All(), [](const auto& each) { return !each.second.motion; })) return;
  const std::optional<std::vector<RoundEnd>> found = RoundsBeside(changes);
  if (!found) return;
  const std::vector<RoundEnd>& ends = *found;
  std::vector<std::pair<gp_Ax3, RoundForm>> forms;
  for (const RoundEnd& end : ends) {
    const Sheet &one = changes.SheetOf(end.sides[0]), &other = changes.SheetOf(end.sides[1]);
    if (one.Type() != GeomAbs_Plane || other.Type() != GeomAbs_Plane) return;
    const TopoDS_Face& face = changes.graph.Face(*end.pieces.begin());
    const Sheet& old = changes.OldSheetOf(*end.pieces.begin());
    const bool isCone = old.Type() == GeomAbs_Cone;
    const Tube ball = TubeAt(old, InnerPoint(face));
    gp_Ax3 before = isCone ? old.Adaptor().Cone().Position() : old.Adaptor().Cylinder().Position();
    before.SetLocation(ball.centre);
    const auto widerThan = [&](int side) {
      return ball.radius / changes.OldSheetOf(side).Adaptor().Plane().Distance(ball.centre);
    };
    const double wider = widerThan(end.sides[0]);
    if (std::abs(wider - widerThan(end.sides[1])) > SameRatio) return;
    const std::optional<RoundForm> form =
        RoundBetween(one.Adaptor().Plane(), other.Adaptor().Plane(), before, ReachOf(changes, end, before), wider);
    if (!form || (!isCone && !form->angle)) return;  // a cylinder would have followed
    forms.emplace_back(before, *form);
  }
  for (size_t i = 0; i < ends.size(); i++) {
    const auto& [before, form] = forms[i];
    const auto carry = [before = before, form = form](const gp_Pnt& point) { return CarriedOnto(form, before, point); };
    NewSurfaces made;
    for (const int piece : ends[i].pieces) {
      Handle(Geom_Surface)& next = made.For(changes.SupportOf(piece));
      if (next.IsNull() && form.angle) next = new Geom_ConicalSurface(form.position, form.angle, form.radius);
      if (next.IsNull()) next = new Geom_CylindricalSurface(form.position, form.radius);
      changes.Set(piece, {{next, {}}, carry, false, {}});
    }
  }
}

void LeanSidesBetweenRounds(FaceChanges& changes) {
  std::vector<std::pair<Side, gp_Trsf>> sides;
  for (const auto& [round, change] : changes.All()) {
    if (changes.OldSheetOf(round).Type() != GeomAbs_Cylinder) continue;
    for (const auto [link, next] : changes.Around(round)) {
      const auto isKnown = [&](const auto& each) { return std::ranges::count(each.first.pieces, next) > 0; };
      if (!changes.IsSmooth(link) || !changes.IsFlat(next) || changes.Of(next) || std::ranges::any_of(sides, isKnown))
        continue;
      const std::optional<Side> side = SideWith(changes, next);
      const std::optional<gp_Trsf> way = side ? WayOf(changes, *side) : std::nullopt;
      if (!way) return;
      sides.emplace_back(*side, *way);
    }
  }
  for (const auto& [side, way] : sides) {
    const auto motion = std::make_shared<const gp_Trsf>(way);
    const auto carry = [motion](const gp_Pnt& point) { return point.Transformed(*motion); };
    NewSurfaces made;
    for (const int piece : side.pieces) {
      Handle(Geom_Surface)& next = made.For(changes.SupportOf(piece));
      if (next.IsNull())
        next = Handle(Geom_Surface)::DownCast(changes.OldSheetOf(piece).Surface()->Transformed(*motion));
      changes.Set(piece, {{next, {}}, carry, true, motion});
    }
  }
}

}  // namespace kernel
