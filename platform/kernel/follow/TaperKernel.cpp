#include "TaperKernel.h"

#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <gp_Quaternion.hxx>
#include <numbers>

#include "DriftKernel.h"
#include "KernelBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

struct RoundEnd {
  std::vector<int> pieces;  // of one cylinder or cone
  std::vector<int> sides;
};

// A cylinder where the angle is none; the radius is that at its origin.
struct RoundForm {
  gp_Ax3 position;
  double angle, radius;
};

// Nothing where anything else runs on smoothly from the face.
std::optional<RoundEnd> RoundEndWith(FaceChanges& changes, int face) {
  RoundEnd end{{face}, {}};
  for (size_t i = 0; i < end.pieces.size(); i++) {
    const int piece = end.pieces[i];
    const GeomAbs_SurfaceType type = changes.OldSheetOf(piece).Type();
    if (changes.Of(piece) || (type != GeomAbs_Cylinder && type != GeomAbs_Cone)) return {};
    for (const int link : changes.graph.LinksOf(piece)) {
      if (!changes.IsSmooth(link)) continue;
      const int next = changes.graph.Across(link, piece);
      if (next < 0) return {};
      std::vector<int>& same = changes.OldSheetOf(next).Type() == GeomAbs_Plane ? end.sides : end.pieces;
      if (&same == &end.pieces && !OnSameSurface(changes.graph.Face(next), changes.graph.Face(face))) return {};
      if (std::ranges::find(same, next) == same.end()) same.push_back(next);
    }
  }
  return end.sides.size() == 2 ? std::optional(end) : std::nullopt;
}

// How far it reaches along its axis, to either side of a place.
double ReachOf(const FaceChanges& changes, const RoundEnd& end, const gp_Ax3& from) {
  double reach = 0;
  for (const int piece : end.pieces)
    for (TopExp_Explorer it(changes.graph.Face(piece), TopAbs_VERTEX); it.More(); it.Next()) {
      const gp_Vec way(from.Location(), BRep_Tool::Pnt(TopoDS::Vertex(it.Current())));
      reach = std::max(reach, std::abs(way.Dot(from.Direction())));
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
  gp_Trsf turn;
  turn.SetRotation(gp_Quaternion(old, axis));
  gp_Ax3 position = before;
  position.Transform(turn);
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
    for (const int link : changes.graph.LinksOf(face)) {
      const int next = changes.graph.Across(link, face);
      if (next < 0 || !changes.IsSmooth(link) || changes.Of(next)) continue;
      const auto isKnown = [&](const RoundEnd& round) { return std::ranges::count(round.pieces, next) > 0; };
      if (std::ranges::any_of(rounds, isKnown)) continue;
      const std::optional<RoundEnd> round = RoundEndWith(changes, next);
      if (!round) return {};
      rounds.push_back(*round);
    }
  return rounds;
}

}  // namespace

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
    const TopoDS_Face& face = changes.graph.Face(end.pieces[0]);
    const Sheet& old = changes.OldSheetOf(end.pieces[0]);
    const bool isCone = old.Type() == GeomAbs_Cone;
    const Tube ball = TubeAt(old, PointAt(face, InnerParameter(face)));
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

}  // namespace kernel
