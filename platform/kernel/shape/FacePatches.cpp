/*
 * Shows that two faces stay apart by cutting them into ever smaller patches of their parameter
 * range. Patch 0 spans the whole face; halves are added when a search needs them and kept for
 * later ones. Two patches are compared by their boxes, then along their normals, then by whether
 * one lies beyond the borders of its face, and if nothing separates them the larger is halved. A
 * limit on tests ends the search, so a negative answer may just mean that nothing was proved in
 * time.
 */
#include "FacePatches.h"

#include <BndLib_Add2dCurve.hxx>
#include <BndLib_AddSurface.hxx>
#include <Geom2dAdaptor_Curve.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <gp.hxx>

#include "ShapeBasics.h"
#include "SheetKernel.h"

inline namespace kernel {

namespace {

// Where pieces of a free-form surface meet, without its ends.
std::vector<double> InnerKnots(const BRepAdaptor_Surface& surface, int side) {
  // Planes, cylinders, cones, spheres and tori come before this type in the enumeration and have
  // no inner knots.
  if (surface.GetType() < GeomAbs_BezierSurface) return {};
  const int pieces = side ? surface.NbVIntervals(GeomAbs_C2) : surface.NbUIntervals(GeomAbs_C2);
  TColStd_Array1OfReal knots(1, pieces + 1);
  side ? surface.VIntervals(knots, GeomAbs_C2) : surface.UIntervals(knots, GeomAbs_C2);
  // Leaves out the first and last bound: three pieces have four bounds and give the middle two, a
  // single piece gives none.
  return {knots.begin() + 1, knots.begin() + pieces};
}

// How far points reach along a direction.
std::pair<double, double> RangeOf(const std::vector<gp_XYZ>& points, const gp_XYZ& direction) {
  // Starts inside out, so that the first point sets both ends. Without points it stays that way,
  // and callers must rule that out.
  std::pair range(1e100, -1e100);
  for (const gp_XYZ& point : points) {
    const double height = point * direction;
    range = {std::min(range.first, height), std::max(range.second, height)};
  }
  return range;
}

}  // namespace

// The knots are read from the surface, so `_Surface` must be initialised before `_Knots`, and both
// before the first patch is added.
FacePatches::FacePatches(const TopoDS_Face& face)
    : _Face(face), _Surface(face), _Knots{InnerKnots(_Surface, 0), InnerKnots(_Surface, 1)} {
  Add({_Surface.FirstUParameter(), _Surface.FirstVParameter()}, {_Surface.LastUParameter(), _Surface.LastVParameter()});
}

// The one nearest to the middle of a piece; its beginning when none lies within.
double FacePatches::KnotIn(const Patch& patch, int side) const {
  const double middle = (patch.from[side] + patch.to[side]) / 2;
  // The beginning is half a width from the middle, farther than any knot within. For a piece from
  // 0 to 10 with knots 2, 6 and 9 the distance falls from 5 to 3 to 1, and 6 is returned.
  double nearest = patch.from[side];
  for (const double knot : _Knots[side])
    if (knot > patch.from[side] && knot < patch.to[side] && std::abs(knot - middle) < std::abs(nearest - middle))
      nearest = knot;
  return nearest;
}

int FacePatches::Add(const double (&from)[2], const double (&to)[2]) {
  Patch patch;
  for (const int side : {0, 1}) patch.from[side] = from[side], patch.to[side] = to[side];
  // A few samples could miss what happens between knots, so such a patch gets only a box. It has
  // no points until halving has freed it of knots.
  if (KnotIn(patch, 0) > from[0] || KnotIn(patch, 1) > from[1])
    BndLib_AddSurface::Add(_Surface, from[0], to[0], from[1], to[1], Precision::Confusion(), patch.box);
  else
    Sample(patch);
  _Patches.push_back(patch);
  return int(_Patches.size()) - 1;
}

// Between its points a piece reaches out a quarter as far as they lie off their chords.
void FacePatches::Sample(Patch& patch) const {
  const int steps = _Surface.GetType() == GeomAbs_Plane ? 2 : 4;
  patch.points.resize((steps + 1) * (steps + 1));
  const auto at = [&](int i, int k) -> gp_XYZ& { return patch.points[i * (steps + 1) + k]; };
  const auto heed = [&](const gp_XYZ& first, const gp_XYZ& middle, const gp_XYZ& last) {
    // On an arc of radius 10 with points 10 degrees apart, the middle one lies 0.152 off the chord
    // of its neighbours, while the arc leaves the chord between two points by only 0.038. Taking
    // the full offset leaves a margin.
    patch.bulge = std::max(patch.bulge, (middle - (first + last) / 2).Modulus());
  };
  for (int i = 0; i <= steps; i++)
    for (int k = 0; k <= steps; k++) {
      at(i, k) = _Surface
                     .Value(patch.from[0] + (patch.to[0] - patch.from[0]) * i / steps,
                            patch.from[1] + (patch.to[1] - patch.from[1]) * k / steps)
                     .XYZ();
      patch.box.Add(gp_Pnt(at(i, k)));
      if (i > 1) heed(at(i - 2, k), at(i - 1, k), at(i, k));
      if (k > 1) heed(at(i, k - 2), at(i, k - 1), at(i, k));
    }
  // Keeps the bulge above zero even on a plane, so that patches which just touch are not told
  // apart.
  patch.bulge += Precision::Confusion();
  patch.box.Enlarge(patch.bulge);
  // The normal is the cross product of the two diagonals. If they vanish or are parallel it stays
  // next to zero, all heights along it are about equal, and it separates nothing.
  patch.normal = (at(steps, steps) - at(0, 0)) ^ (at(0, steps) - at(steps, 0));
  if (const double size = patch.normal.Modulus(); size > gp::Resolution()) patch.normal /= size;
}

// Seen along the normal of one of them: so walls that run side by side are told apart, however long they are.
bool FacePatches::LieOnTwoSides(const PatchPoints& one, const PatchPoints& other) {
  // Patches with knots inside have no points, and nothing can be claimed about them.
  if (one.points.empty() || other.points.empty()) return false;
  return std::ranges::any_of(std::array{one.normal, other.normal}, [&](const gp_XYZ& normal) {
    const auto [low, high] = RangeOf(one.points, normal);
    const auto [otherLow, otherHigh] = RangeOf(other.points, normal);
    // At most one of the differences is positive, and it is the gap. Flat walls at heights 0 and 2
    // give 2, far more than both bulges together.
    return std::max(low - otherHigh, otherLow - high) > one.bulge + other.bulge;
  });
}

int FacePatches::HalvesOf(int index) {
  // The whole face has number 0 and is nobody's half, so 0 can stand for not yet halved.
  if (_Patches[index].halves) return _Patches[index].halves;
  // A copy, because `Add` appends to the list that holds the original.
  const Patch whole = _Patches[index];
  const auto at = [&](double u, double v) {
    return _Surface.Value(whole.from[0] + u * (whole.to[0] - whole.from[0]),
                          whole.from[1] + v * (whole.to[1] - whole.from[1]));
  };
  const gp_Pnt middle = at(0.5, 0.5);
  const double lengths[] = {at(0, 0.5).Distance(middle) + middle.Distance(at(1, 0.5)),
                            at(0.5, 0).Distance(middle) + middle.Distance(at(0.5, 1))};
  // Lengths are measured in space across the middle, since the two parameters may have quite
  // different scales. The longer direction is cut.
  int side = lengths[0] < lengths[1] ? 1 : 0;
  // A direction with knots goes first if the other has none, so that patches soon become free of
  // knots and can be sampled.
  if (KnotIn(whole, 1 - side) > whole.from[1 - side] && KnotIn(whole, side) == whole.from[side]) side = 1 - side;
  const double knot = KnotIn(whole, side);
  Patch low = whole, high = whole;
  low.to[side] = high.from[side] = knot > whole.from[side] ? knot : (whole.from[side] + whole.to[side]) / 2;
  // The halves get consecutive numbers, and callers reach the second one as the first plus one.
  const int first = Add(low.from, low.to);
  Add(high.from, high.to);
  for (const int half : {first, first + 1}) _Patches[half].whole = index;
  return _Patches[index].halves = first;
}

void FacePatches::FindBorders() {
  constexpr int PIECES = 16;  // of an edge
  for (const TopoDS_Edge& edge : EachEdge(_Face)) {
    const auto [image, first, last] = ImageOn(_Face, edge);
    if (image.IsNull()) continue;
    const Geom2dAdaptor_Curve curve(image, first, last);
    const bool isStraight = curve.GetType() == GeomAbs_Line;
    // A straight image is its own chord and needs no cutting; others are cut so that chords and
    // boxes follow them closely.
    const int pieces = isStraight ? 1 : PIECES;
    for (int i = 0; i < pieces; i++) {
      const double from = first + (last - first) * i / pieces, to = first + (last - first) * (i + 1) / pieces;
      _Borders.push_back({curve.Value(from), curve.Value(to), {}, isStraight});
      BndLib_Add2dCurve::Add(curve, from, to, Precision::PConfusion(), _Borders.back().box);
    }
  }
}

// Seen along one of the parameters. Where no piece of a border is near, its chord passes on the same side as itself.
bool FacePatches::IsWithin(const gp_Pnt2d& place, int side) const {
  bool isOdd = false;
  for (const BorderPiece& piece : _Borders) {
    const double at = place.Coord(side), from = piece.first.Coord(side), to = piece.last.Coord(side);
    // Counts a piece only if exactly one end lies above. A corner shared by two pieces is thus not
    // counted twice in passing, and pieces with equal ends are left out before the division.
    if ((from > at) == (to > at)) continue;
    const double share = (at - from) / (to - from);
    // Seen along the first parameter, a piece from (0,4) to (8,8) has share 0.25 at 2 and height 5
    // there, so it passes above the place (2,3) and flips the answer.
    if (piece.first.Coord(3 - side) * (1 - share) + piece.last.Coord(3 - side) * share > place.Coord(3 - side))
      isOdd = !isOdd;
  }
  return isOdd;
}

// What lies beyond the borders of a face touches nothing: a flat one may lead around others.
bool FacePatches::IsOutside(int index) {
  Patch& patch = _Patches[index];
  if (patch.place != Patch::Unknown) return patch.place == Patch::Outside;
  const bool isWhole = patch.whole < 0;
  if (isWhole && _Borders.empty()) FindBorders();
  if (!isWhole) {
    // Called for what it leaves in the larger patch: its place and the borders that cross it. Only
    // a crossed patch has halves that can differ from it.
    IsOutside(patch.whole);
    patch.place = _Patches[patch.whole].place;
    if (patch.place != Patch::Crossed) return patch.place == Patch::Outside;
  }
  Bnd_Box2d range;
  range.Update(patch.from[0], patch.from[1], patch.to[0], patch.to[1]);
  range.Enlarge(Precision::PConfusion());
  const auto heed = [&](int index) {
    const BorderPiece& piece = _Borders[index];
    const bool isBeside =
        piece.isStraight && range.IsOut(piece.first, piece.last);  // the box of a slanting one is large
    if (!isBeside && !range.IsOut(piece.box)) patch.crossing.push_back(index);
  };
  if (isWhole)
    for (int piece = 0; piece < int(_Borders.size()); piece++) heed(piece);
  else
    std::ranges::for_each(_Patches[patch.whole].crossing, heed);
  // Half a patch only looks at the borders that cross the whole one, so the lists shrink with each
  // halving.
  patch.place = Patch::Crossed;
  if (!patch.crossing.empty()) return false;
  // No border passes through, so the middle speaks for the entire patch.
  const gp_Pnt2d middle((patch.from[0] + patch.to[0]) / 2, (patch.from[1] + patch.to[1]) / 2);
  const bool isWithin = IsWithin(middle, 1);
  // Both directions must agree. If they do not, the patch stays crossed, which never counts as
  // outside.
  if (IsWithin(middle, 2) == isWithin) patch.place = isWithin ? Patch::Inside : Patch::Outside;  // else they are open
  return patch.place == Patch::Outside;
}

bool FacePatches::IsApart(int patch, FacePatches& other, int otherPatch, int& tests, bool heedsBorders,
                          const Bnd_Box* region) {
  const Bnd_Box &own = _Patches[patch].box, &its = other._Patches[otherPatch].box;
  if (own.IsOut(its) || (region && (own.IsOut(*region) || its.IsOut(*region)))) return true;
  // Pairs with separate boxes cost nothing. All branches draw on the same count, and for faces
  // that touch it is what ends the recursion.
  if (--tests < 0) return false;
  if (LieOnTwoSides(_Patches[patch], other._Patches[otherPatch])) return true;
  if (heedsBorders && (IsOutside(patch) || other.IsOutside(otherPatch))) return true;
  // Swaps the roles, so that the larger patch is always the one halved here.
  if (own.SquareExtent() < its.SquareExtent())
    return other.IsApart(otherPatch, *this, patch, tests, heedsBorders, region);
  const int halves = HalvesOf(patch);
  // Both halves have to be apart; the first that is not shown to be ends the search.
  return IsApart(halves, other, otherPatch, tests, heedsBorders, region) &&
         IsApart(halves + 1, other, otherPatch, tests, heedsBorders, region);
}

bool FacePatches::IsApartFrom(FacePatches& other, int tests) {
  int few = 100;  // enough for most
  // The first try does without borders, which take time to find. The second starts again from the
  // whole faces but reuses the halves already made.
  return IsApart(0, other, 0, few, false) || IsApart(0, other, 0, tests, true);
}

bool FacePatches::IsApartWithin(const Bnd_Box& region, FacePatches& other, int tests) {
  return IsApart(0, other, 0, tests, true, &region);
}

std::vector<int> FacePatches::Near(const PatchPoints& part, std::vector<int> patches, int& tests) {
  std::vector<int> near;
  const double size = part.box.SquareExtent();
  while (!patches.empty() && --tests > 0) {
    const int patch = patches.back();
    patches.pop_back();
    // Drops a patch with all that lies in it once its box, its normal or the borders rule it out.
    if (_Patches[patch].box.IsOut(part.box) || LieOnTwoSides(_Patches[patch], part) || IsOutside(patch)) continue;
    // Patches no larger than the part are fine enough and are not halved further.
    if (_Patches[patch].box.SquareExtent() <= size) {
      near.push_back(patch);
      continue;
    }
    const int halves = HalvesOf(patch);
    patches.insert(patches.end(), {halves, halves + 1});
  }
  // When the tests run out, the rest is added unexamined: the answer may then hold too many
  // patches, but leaves out none that is still undecided.
  near.insert(near.end(), patches.begin(), patches.end());  // once there were too many
  return near;
}

}  // namespace kernel
