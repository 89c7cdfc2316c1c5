/*
 * Finds a move, mirrored if need be, that lays one piece onto another of the same shape, and can
 * carry a prism along with it. Unlike counts or volumes end the search early. Otherwise a frame
 * through the centre and two corners of the piece is matched with pairs of corners that lie alike
 * in the other, and a move counts only once all landmarks land on some landmark there.
 */
#include "EqualPiecesKernel.h"

#include <BRepBuilderAPI_Transform.hxx>

#include "ShapeBasics.h"

inline namespace kernel {

namespace {

constexpr double Same = 1e-5;  // mm

// Corners first, then the middles of all edges.
struct Landmarks {
  explicit Landmarks(const TopoDS_Shape& piece) : measure(MeasureVolume(piece)) {
    for (const TopoDS_Vertex& corner : EachVertex(piece)) places.push_back(BRep_Tool::Pnt(corner));
    corners = places.size();
    for (const TopoDS_Edge& edge : EachEdge(piece)) places.push_back(MiddlePoint(edge));
  }
  double FromCentre(const gp_Pnt& place) const { return measure.centre.Distance(place); }

  Measure measure;
  std::vector<gp_Pnt> places;
  std::size_t corners = 0;
};

// With the centre in its origin, one corner on its first axis, and another one beside that.
std::optional<gp_Ax3> FrameOf(const Landmarks& piece, const gp_Pnt& first, const gp_Pnt& second) {
  const gp_Vec along(piece.measure.centre, first), beside(piece.measure.centre, second);
  const gp_Vec across = along.Crossed(beside);
  // Nearly in line with the centre, the corners would fix no plane. With arms of 10 and 5 at 30
  // degrees the product is 25 against a limit of 10; at 5 degrees it is 4.4, too little.
  if (across.Magnitude() < 0.1 * along.SquareMagnitude()) return {};
  return gp_Ax3(piece.measure.centre, across, along);
}

bool LiesOn(const Landmarks& piece, const gp_Trsf& move, const Landmarks& other) {
  return std::ranges::all_of(piece.places, [&](const gp_Pnt& place) {
    const gp_Pnt there = place.Transformed(move);
    return std::ranges::any_of(other.places, [&](const gp_Pnt& one) { return one.Distance(there) <= Same; });
  });
}

}  // namespace

std::optional<gp_Trsf> MoveOnto(const TopoDS_Shape& piece, const TopoDS_Shape& other) {
  const Landmarks from(piece), to(other);
  if (from.corners != to.corners || from.places.size() != to.places.size() ||
      std::abs(from.measure.amount - to.measure.amount) > 1e-4 * to.measure.amount)
    return {};
  const std::vector<gp_Pnt> corners(from.places.begin(), from.places.begin() + long(from.corners));
  // The longest arm gives the steadiest frame. Without corners the loop below never runs, so this
  // is not read.
  const auto first = std::ranges::max_element(corners, {}, [&](const gp_Pnt& place) { return from.FromCentre(place); });
  for (const gp_Pnt& second : corners) {
    const std::optional<gp_Ax3> own = FrameOf(from, *first, second);
    if (!own) continue;
    gp_Trsf mirror;  // the centre and both corners stay where they are
    mirror.SetMirror(gp_Ax2(own->Location(), own->Direction()));
    const auto isLike = [&](const gp_Pnt& place, const gp_Pnt& there) {
      return std::abs(from.FromCentre(place) - to.FromCentre(there)) <= Same;
    };
    for (std::size_t a = 0; a < to.corners; ++a)
      for (std::size_t b = 0; b < to.corners && isLike(*first, to.places[a]); ++b) {
        if (!isLike(second, to.places[b]) ||
            std::abs(first->Distance(second) - to.places[a].Distance(to.places[b])) > Same)
          continue;
        const std::optional<gp_Ax3> theirs = FrameOf(to, to.places[a], to.places[b]);
        if (!theirs) continue;
        gp_Trsf move;
        move.SetDisplacement(*own, *theirs);
        if (LiesOn(from, move, to)) return move;
        // Centre and two corners leave open which side of their plane is which; the mirror acts
        // first, then the move.
        if (LiesOn(from, move * mirror, to)) return move * mirror;
      }
    // One usable second corner is enough: in an equal piece its counterpart was among the pairs
    // just tried.
    return {};
  }
  return {};
}

// The depth stays as it is, which suits moves that keep lengths, as those of MoveOnto do.
Prism Moved(const Prism& prism, const gp_Trsf& move) {
  const TopoDS_Shape profile = BRepBuilderAPI_Transform(prism.profile, move, true).Shape();
  return {TopoDS::Face(profile), prism.direction.Transformed(move), prism.depth};
}

}  // namespace kernel
