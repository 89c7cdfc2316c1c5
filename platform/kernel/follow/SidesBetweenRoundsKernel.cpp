/*
 * Tilts flat faces that run smoothly into two parallel cylinders, so that they touch both again
 * after a cylinder has changed. From each changed cylinder the search crosses smooth links to
 * planes that have not changed, gathers all pieces of such a plane with its two rounds, and works
 * out one rigid motion for them. Changes are set only once every side has its motion, so a single
 * side without a solution leaves all of them alone.
 */
#include "SidesBetweenRoundsKernel.h"

#include "KernelBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

struct Side {
  std::vector<int> pieces;  // of one plane
  std::vector<int> rounds;  // that it touches, one for each axis
};

// Nothing where it touches more or less than two parallel cylinders, or where a piece has gone elsewhere already.
std::optional<Side> SideWith(FaceChanges& changes, int face) {
  Side side;
  for (int piece = 0; piece < changes.graph.NbFaces(); piece++) {
    if (changes.OldSheetOf(piece).Type() != GeomAbs_Plane ||
        !OnSameSurface(changes.graph.Face(piece), changes.graph.Face(face)))
      continue;
    if (changes.Of(piece)) return {};
    side.pieces.push_back(piece);
    for (const int link : changes.graph.LinksOf(piece)) {
      if (!changes.IsSmooth(link)) continue;
      const int next = changes.graph.Across(link, piece);
      if (changes.OldSheetOf(next).Type() == GeomAbs_Plane) continue;
      if (changes.OldSheetOf(next).Type() != GeomAbs_Cylinder) return {};
      // Faces on the same cylinder count once, so a round end that is split into pieces is still
      // one round.
      if (std::ranges::none_of(side.rounds, [&](int known) {
            return OnSameSurface(changes.graph.Face(known), changes.graph.Face(next));
          }))
        side.rounds.push_back(next);
    }
  }
  const auto axisOf = [&](int i) { return changes.SheetOf(side.rounds[i]).Adaptor().Cylinder().Axis(); };
  const auto isCylinder = [&](int round) { return changes.SheetOf(round).Type() == GeomAbs_Cylinder; };
  // The order of the tests matters: axisOf reads entries 0 and 1 as cylinders, which the first two
  // tests make sure of.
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
    // The sign tells on which side of the axis the plane lies, so one that passes between the two
    // axes does so again.
    reaches[i] = std::copysign(next.Radius(), distance);
    centres[i] = next.Location();
  }
  const gp_Vec way(centres[0], centres[1]), apart = way - along * way.Dot(along);
  // The new normal must cover the difference of the reaches on its way from one axis to the other;
  // share is the cosine this takes. With axes 50 apart and reaches 10 and 5 it is 0.1, which
  // leaves about 0.995 across.
  const double share = (reaches[0] - reaches[1]) / std::max(apart.Magnitude(), LengthTolerance);
  if (std::abs(share) > 1 - SmoothAngle) return {};
  const gp_Vec across = along.Crossed(apart).Normalized();
  // Either sign of the root gives a plane that touches both; the old normal picks the one that
  // faces its way.
  const gp_Vec next =
      apart.Normalized() * share + across * std::copysign(std::sqrt(1 - share * share), across.Dot(normal));
  gp_Trsf turn;
  turn.SetDisplacement(gp_Ax3(foot, normal, along), gp_Ax3(centres[0].Translated(next * reaches[0]), next, along));
  return turn;
}

}  // namespace

void LeanSidesBetweenRounds(FaceChanges& changes) {
  std::vector<std::pair<Side, gp_Trsf>> sides;
  for (const auto& [round, change] : changes.All()) {
    if (changes.OldSheetOf(round).Type() != GeomAbs_Cylinder) continue;
    for (const int link : changes.graph.LinksOf(round)) {
      const int next = changes.graph.Across(link, round);
      const auto isKnown = [&](const auto& each) { return std::ranges::count(each.first.pieces, next) > 0; };
      if (!changes.IsSmooth(link) || changes.OldSheetOf(next).Type() != GeomAbs_Plane || changes.Of(next) ||
          std::ranges::any_of(sides, isKnown))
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
    // Pieces with the same support share one moved surface, but only within a side, as each side
    // has its own motion.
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
