// What bevels leave between them where they meet.

#include <Eigen/Dense>
#include <Geom_Plane.hxx>

#include "Bevels.h"
#include "KernelBasics.h"
#include "ZavMathConstants.h"

inline namespace kernel {

// What bevels leave between them where they meet: it touches nothing else, and none of them rests on it. Between bevels
// of different widths it is a free form, which may touch their sides as well. A cone up to its tip is one where all
// moves the same way; else it follows the strips as rounds do.
bool Bevels::IsCorner(int face) {
  // `others` are the neighbours that are no strips, with a negative number where there is no face;
  // `sides` are the faces that the strips beside this one run along.
  std::set<int> strips, sides, others;
  for (int beside : _Changes.graph.NeighboursOf(face)) {
    const auto found = _StripOf.find(beside);
    if (found == _StripOf.end()) {
      others.insert(beside);
      continue;
    }
    strips.insert(beside);
    for (const std::set<int>& side : _Strips[found->second].sides) sides.insert(side.begin(), side.end());
  }
  if (_Tips.contains(face)) return !others.contains(-1) && ShiftOfAllAround({face});
  const auto isConvex = [&](int link) { return KindOfEdge(_Changes.graph, link) == EdgeKind::Convex; };  // no post's
  // A flat face between just two strips counts only if its further neighbours are real faces and
  // no sides of these strips.
  if (IsFlat(face) && strips.size() == 2 && !others.empty())
    return std::ranges::none_of(others, [&](int other) { return other < 0 || sides.contains(other); }) &&
           std::ranges::all_of(_Changes.graph.LinksOf(face), isConvex) && ShiftOfAllAround({face});
  // Three strips or more with nothing else around are enough, even if they have no common shift:
  // PlaceCorner deals with that. Fewer than three never are.
  if (strips.size() < 3 || others.empty()) return strips.size() > 2;
  const bool isWall = IsFlat(face) || _Changes.OldSheetOf(face).Type() == GeomAbs_Cylinder;  // as around a screw
  // Sets are sorted, as std::includes needs them. The shift comes last, as it has to be solved
  // for.
  return std::includes(sides.begin(), sides.end(), others.begin(), others.end()) && !isWall && ShiftOfAllAround({face});
}

std::set<int> Bevels::CornersBesideChanges() {
  std::set<int> corners, sides;
  for (const Strip& strip : _Strips)
    for (const std::set<int>& side : strip.sides) sides.insert(side.begin(), side.end());
  for (const Strip& strip : _Strips) {
    // Only strips that have changed lead to corners; what lies between the others stays as it is.
    if (!_Changes.Of(strip.face)) continue;
    for (int beside : _Changes.graph.NeighboursOf(strip.face))
      if (beside >= 0 && !sides.contains(beside) && !corners.contains(beside) && !_StripOf.contains(beside) &&
          !IsGiven(beside) && IsCorner(beside))
        corners.insert(beside);
  }
  return corners;
}

// Whether a flat face leads from one of its neighbours to another one as the bevel of their edge does.
bool Bevels::BreaksEdgeBetween(int face, const std::vector<int>& neighbours) {
  constexpr double Along = 5e-3;
  if (!IsFlat(face)) return false;
  std::vector<gp_Vec> normals;
  // A plane has the same normal everywhere, so any parameter will do.
  for (const int beside : neighbours)
    if (IsFlat(beside)) normals.emplace_back(OutwardNormal(_Changes.graph.Face(beside), gp_Pnt2d()));
  const gp_Vec own(OutwardNormal(_Changes.graph.Face(face), gp_Pnt2d()));
  for (const gp_Vec& one : normals)
    for (const gp_Vec& other : normals) {
      const gp_Vec edge = one.Crossed(other);
      // The face has to run along the edge, and its normal has to lie between the two others. With
      // normals X and Y the edge is Z: a normal halfway between them passes both products, while
      // one halfway between -X and Y fails the second. Nearly parallel neighbours have no edge to
      // break and drop out first.
      if (edge.Magnitude() > SmoothAngle && std::abs(own * edge) < Along * edge.Magnitude() &&
          one.Crossed(own) * edge > 0 && own.Crossed(other) * edge > 0)
        return true;
    }
  return false;
}

// Where bevels were broken against each other afterwards, facets lie between them, several at a corner. They may run on
// to the sides.
std::vector<std::set<int>> Bevels::FacetsBesideChanges(const std::set<int>& corners) {
  std::set<int> sides, strips = corners, facets;
  for (const Strip& strip : _Strips) {
    strips.insert(strip.face);
    for (const std::set<int>& side : strip.sides) sides.insert(side.begin(), side.end());
  }
  // Reads `facets` while it grows: a face that fails now may pass once more of its neighbours are
  // known as facets.
  const auto isFacet = [&](int face) {
    constexpr double Steepest = 75 * ZavDegreeToRadian;  // the end of a bevelled bar turns away from its strips
    std::vector<int> within;
    const std::vector<int>& links = _Changes.graph.LinksOf(face);
    for (const int link : links) {
      const int beside = _Changes.graph.Across(link, face);
      const bool isWithin = strips.contains(beside) || facets.contains(beside);
      const double bend = BendAt(_Changes.graph, link);
      // Each border has to be convex by more than a smooth passage, also those to faces that are
      // neither strips nor facets.
      if (bend < SmoothAngle || (isWithin && bend > Steepest)) return false;
      if (isWithin) within.push_back(beside);
    }
    // Enclosed by strips and facets, a face needs no further proof. Otherwise it has to break an
    // edge between two flat ones of them.
    return within.size() == links.size() || BreaksEdgeBetween(face, within);
  };
  std::vector<std::set<int>> found;
  // Goes outwards in waves from strips and corners: each new facet has its own neighbours looked
  // at in the next wave, until one finds nothing.
  for (std::vector<int> last(strips.begin(), strips.end()), next; !last.empty(); std::swap(last, next), next.clear())
    for (const int known : last)
      for (const int face : _Changes.graph.NeighboursOf(known)) {
        if (face < 0 || strips.contains(face) || facets.contains(face) || sides.contains(face) || IsGiven(face) ||
            !(IsFlat(face) || IsFreeForm(face)) || !isFacet(face))
          continue;
        facets.insert(face);
        next.push_back(face);
      }
  if (facets.empty()) return found;
  std::vector<bool> areFacets(_Changes.graph.NbFaces());
  for (const int facet : facets) areFacets[facet] = true;
  // `strips` holds the corners too, so one that was placed before counts as moved.
  const auto isMoved = [&](int face) { return strips.contains(face) && _Changes.Of(face); };
  const auto isBesideChange = [&](int facet) {
    return std::ranges::any_of(_Changes.graph.NeighboursOf(facet), isMoved);
  };
  // Facets that touch each other form one group and move together, even if only one of them lies
  // beside a change.
  for (const std::vector<int>& group : PiecesAmong(_Changes.graph, areFacets))
    if (std::ranges::any_of(group, isBesideChange)) found.emplace_back(group.begin(), group.end());
  return found;
}

// As a rule all that meets at a corner moves the same way.
std::optional<gp_Vec> Bevels::ShiftOfAllAround(const std::set<int>& faces) {
  // Borders between the faces themselves are left out, since both sides of them move alike.
  std::vector<std::pair<int, int>> links;
  for (const int face : faces)
    for (const auto [link, beside] : _Changes.Around(face))
      if (!faces.contains(beside)) links.emplace_back(link, beside);
  return ShiftWith(links);
}

// Of a face with borders, each with the face beside it there.
std::optional<gp_Vec> Bevels::ShiftWith(const std::vector<std::pair<int, int>>& links) {
  constexpr int MOST_TURNS = 4;  // flat faces tell at once, round ones lead there from where they went themselves
  const std::array<double, 3> places{0, 0.5, 1};
  // One row for each of three points on each border: four borders give 12 equations for the three
  // unknowns of the shift. There has to be at least one border, as Eigen takes no maximum of
  // nothing.
  Eigen::MatrixX3d normals(places.size() * links.size(), 3);
  Eigen::VectorXd gaps(normals.rows());
  const auto measure = [&](const gp_Vec& shift) {
    int row = 0;
    for (const auto& [link, beside] : links)
      for (double fraction : places) {
        const gp_Pnt point = _Changes.OldPoint(link, fraction);
        const double before =
            _Changes.OldSheetOf(beside).FootOf(point, _Changes.OldParameter(link, beside, fraction)).distance;
        const Sheet::Foot foot =
            _Changes.SheetOf(beside).FootOf(point.Translated(shift), _Changes.HintFor(link, beside, fraction));
        normals.row(row) << foot.normal.X(), foot.normal.Y(), foot.normal.Z();
        // The distance from before is the aim, not zero, as a border need not lie exactly on its
        // neighbour. If a flat neighbour at distance 0 moves by 2 along its normal, the point is
        // at -2 and the gap is 2.
        gaps(row++) = before - foot.distance;
      }
  };
  // Flat neighbours alone can start from zero. Otherwise the last one that is not flat gives the
  // start, by the way that the middle of its border went.
  gp_Vec shift;
  for (const auto& [link, beside] : links)
    if (!IsFlat(beside)) shift = gp_Vec(_Changes.OldPoint(link, 0.5), _Changes.CarriedPoint(link, beside, 0.5));
  measure(shift);
  for (int turn = 0; turn < MOST_TURNS && gaps.cwiseAbs().maxCoeff() > SETTLED; turn++) {
    // Least squares with the shortest solution: where the neighbours leave a direction open, as a
    // single plane does, nothing moves along it.
    const Eigen::Vector3d move = normals.completeOrthogonalDecomposition().solve(gaps);
    shift += gp_Vec(move.x(), move.y(), move.z());
    measure(shift);
  }
  // The turns aim at SETTLED, but what they reach is judged by FITS. No result means that the
  // neighbours have no shift in common.
  if (gaps.cwiseAbs().maxCoeff() > FITS) return {};
  return shift;
}

// Where the other faces at each of its vertices meet now.
std::vector<gp_Pnt> Bevels::VerticesOf(int face) {
  std::vector<gp_Pnt> vertices;
  for (int link : _Changes.graph.LinksOf(face))
    for (const TopoDS_Vertex& vertex : _Changes.EndsOf(link)) {
      std::vector<SheetNear> sheets;
      for (int side : _Changes.graph.FacesAt(vertex))
        if (side != face) sheets.push_back({&_Changes.SheetOf(side), _Changes.HintAt(side, vertex)});
      const auto point = MeetingPoint(BRep_Tool::Pnt(vertex), sheets, {});
      // A single vertex without a meeting point empties the whole list, which PlaceCorner takes as
      // a refusal.
      if (sheets.size() < 3 || !point) return {};
      const auto isSame = [&](const gp_Pnt& known) { return known.Distance(*point) < FITS; };
      // Borders that follow each other share an end, so each vertex comes up more than once.
      if (std::ranges::none_of(vertices, isSame)) vertices.push_back(*point);
    }
  return vertices;
}

void Bevels::Shift(int face, const gp_Vec& by) {
  // Too small a shift takes back any change of the face, so that it counts as unmoved.
  if (by.Magnitude() < SETTLED) return _Changes.Drop(face);
  _Changes.Set(face, Shifted(face, by));
}

void Bevels::PlaceCorner(int face) {
  const Sheet old = _Changes.OldSheetOf(face);
  if (const std::optional<gp_Vec> shift = ShiftOfAllAround({face})) return Shift(face, *shift);

  const KernelFailure refusal("The corner between bevels cannot follow them.", {_Changes.graph.Face(face)});
  const std::vector<gp_Pnt> vertices = VerticesOf(face);
  // Without a common shift only a flat corner can be laid anew, through the places where its
  // neighbours meet now.
  if (old.Type() != GeomAbs_Plane || vertices.size() < 3) throw refusal;
  const gp_Vec across = gp_Vec(vertices[0], vertices[1]).Crossed(gp_Vec(vertices[0], vertices[2]));
  // The first three vertices lie on one line and give no plane.
  if (across.Magnitude() < 1e-9) throw refusal;
  const gp_Ax3 frame = old.Adaptor().Plane().Position();
  // The normal is flipped to the side of the old one where needed, so that the frame never turns
  // by more than a right angle and the face keeps its outer side.
  gp_Ax3 next = frame.Transformed(TurnOf(frame.Direction(), across.Dot(frame.Direction()) < 0 ? -across : across));
  next.SetLocation(vertices[0]);
  const Sheet plane(new Geom_Plane(next));
  // Three vertices fix the plane; any further ones have to lie on it as well.
  for (const gp_Pnt& vertex : vertices)
    if (std::abs(plane.FootOf(vertex, {}).distance) > FITS) throw refusal;
  // Holds its own copy of the plane, as it is called after this method has ended.
  const auto carry = [plane](const gp_Pnt& point) { return plane.FootOf(point, {}).point; };
  _Changes.Set(face, {{plane.Surface(), {}}, carry, false, {}});
}

void Bevels::PlaceWhatLiesBetween() {
  // Corners come first, because the facets further down find their shift from where the corners
  // are by then.
  const std::set<int> corners = CornersBesideChanges();
  for (const int corner : corners) {
    _Changes.bevels.insert(corner);
    PlaceCorner(corner);
  }
  for (const auto& [ledge, neighbours] : _Ledges) {
    std::vector<std::pair<int, int>> links;
    for (const auto [link, beside] : _Changes.Around(ledge))
      if (std::ranges::find(neighbours, beside) != neighbours.end()) links.emplace_back(link, beside);
    const std::optional<gp_Vec> shift = ShiftWith(links);
    if (!shift) throw KernelFailure("The ledge below a bevel cannot follow it.", {_Changes.graph.Face(ledge)});
    _Changes.bevels.insert(ledge);
    Shift(ledge, *shift);
  }
  for (const std::set<int>& facets : FacetsBesideChanges(corners)) {
    // Solved once for the whole group before any of it moves, so that all its facets get the same
    // shift.
    const std::optional<gp_Vec> shift = ShiftOfAllAround(facets);
    if (!shift)
      throw KernelFailure("The facets between bevels cannot follow them.", {_Changes.graph.Face(*facets.begin())});
    for (const int facet : facets) {
      _Changes.bevels.insert(facet);
      Shift(facet, *shift);
    }
  }
}

}  // namespace kernel
