/*
 * Widens the cylinder between two nearly opposite flat sides when one of these shifts.
 * GrowKinkedEnds goes through the shifted planes and hands their edges to Grow, which looks for a
 * cylinder across the edge, asks SidesOf for the flats along it and works out one factor for its
 * radius and distances. The result goes into the same FaceChanges, so a cylinder that has a change
 * is passed over from then on.
 */
#include "KinkedEndsKernel.h"

#include <Geom_CylindricalSurface.hxx>
#include <algorithm>
#include <gp_Quaternion.hxx>
#include <numbers>
#include <vector>

#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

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
    // An open edge gives no sides at all, and Grow then refuses, as it wants exactly two.
    if (next < 0) return {};
    const gp_Pnt place = changes.OldPoint(link, 0.5);
    const gp_Vec outwards = OutwardNormal(changes.graph.Face(next), changes.OldParameter(link, next, 0.5));
    // A side along the round has its normal square to the axis; caps at the ends are passed over.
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

bool Grow(FaceChanges& changes, int link, int moved, const gp_Vec& way) {
  constexpr double SLIGHT = 6 * std::numbers::pi / 180, OPPOSITE = 5 * std::numbers::pi / 6, LEAST = 0.1;
  const int round = changes.graph.Across(link, moved);
  if (round < 0 || changes.Of(round) || changes.OldSheetOf(round).Type() != GeomAbs_Cylinder) return false;
  std::vector<FlatSide> sides = SidesOf(changes, round);
  if (sides.size() != 2 || sides[0].outwards.Angle(sides[1].outwards) < OPPOSITE) return false;
  if (sides[0].link != link) std::swap(sides[0], sides[1]);
  // An edge at a cap is in neither place, even after the swap. The other side has to be at rest,
  // as the sum below keeps its distance from the old axis.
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
  // With normals exactly opposite, first is 1 and second -1. If both sides are 10 from the axis
  // and one moves out by 4, share is 1 + -4 / -20 = 1.2 and the shift 10 * -0.2 / -1 = 2. The
  // moved side is then 14 - 2 = 12 from the axis, the other 10 + 2 = 12.
  const double share = 1 + farther * second / (sides[0].distance * second - sides[1].distance * first);
  // Written this way round, it also refuses a share that is not a number.
  if (!(share > LEAST)) return false;
  const gp_Vec shift = across * (sides[1].distance * (1 - share) / second);
  const gp_Pnt from = old.Location();
  gp_Ax3 place = old.Position();
  place.Translate(shift);
  // Scales what is square to the axis and keeps what runs along it: the round gets wider, not
  // longer.
  const auto carry = [from, shift, share, along = gp_Vec(old.Axis().Direction())](const gp_Pnt& point) {
    const gp_Vec out(from, point), kept = along * out.Dot(along);
    return from.Translated(shift + kept + (out - kept) * share);
  };
  changes.Set(round, {{new Geom_CylindricalSurface(place, old.Radius() * share), {}}, carry, true, {}});
  return true;
}

}  // namespace

bool GrowKinkedEnds(FaceChanges& changes) {
  bool any = false;
  // Goes through a copy, as Grow adds changes meanwhile.
  for (const auto& [face, change] : std::map(changes.All())) {
    if (!change.motion || !change.motion->GetRotation().IsEqual(gp_Quaternion()) ||
        changes.OldSheetOf(face).Type() != GeomAbs_Plane)
      continue;
    for (const int link : changes.graph.LinksOf(face))
      any |= Grow(changes, link, face, change.motion->TranslationPart());
  }
  return any;
}

}  // namespace kernel
