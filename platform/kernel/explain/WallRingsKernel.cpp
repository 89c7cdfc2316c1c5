/*
 * Recognises pads and pockets by the walls that run around them. Faces that stand along a
 * direction, or lean from it by one slope, are marked as walls and joined into groups across
 * shared edges. Each group is then described as an extrusion with its profile, depth, blends and,
 * where walls lean, its draft; groups with neither blends nor rounded corners yield nothing. For
 * drafted parts, likely directions and slopes are first gathered from the normals of flat faces,
 * and the same search then runs for each of them.
 */
#include "WallRingsKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <GC_MakeArcOfCircle.hxx>

#include "GroupsKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

class Ring {
 public:
  // Graph, direction and walls are held by reference, so a ring must not outlive them; it is meant
  // to be described at once and dropped.
  Ring(const FaceGraph& graph, const gp_Dir& direction, double slope, const std::vector<int>& walls)
      : _Graph(graph), _Direction(direction), _Slope(slope), _Walls(walls) {}

  std::optional<Extrusion> Describe() const {
    Extrusion ring;
    ring.direction = _Direction;
    ring.walls = FacesOf(_Graph, _Walls), ring.blends = Blends();
    const auto [low, high] = ExtentOf(ring.walls, gp::Origin(), _Direction);
    auto [start, end] = ExtentOf(ring.blends, gp::Origin(), _Direction);
    // Walls from 2 to 8 with blends from 1 to 9 give a depth of 8, two more than the walls have,
    // and that surplus shows that there are blends.
    start = std::min(start, low), end = std::max(end, high);
    ring.depth = end - start;
    // A cone around its end leaves walls that reach it here and there.
    const bool hasBlends = ring.depth - (high - low) > LengthTolerance ||
                           std::ranges::any_of(ring.blends, [&](const TopoDS_Face& blend) { return IsTurned(blend); });
    // Walls without height have no middle at which a section could be cut.
    if (high - low <= LengthTolerance || (!hasBlends && !HasRoundedCorners())) return {};  // told by a flat face
    const double middle = (low + high) / 2;
    ring.profile = SectionOf(ring.walls, _Direction, middle, start);
    Prism prism{FlatFaceIn(ring.profile), _Direction, ring.depth};
    if (prism.profile.IsNull()) return {};
    if (_Slope != 0) {
      // A second section, at three quarters of the wall height, shows whether the outline shrinks
      // or grows along the direction.
      const TopoDS_Face above = FlatFaceIn(SectionOf(ring.walls, _Direction, (middle + high) / 2, start));
      if (above.IsNull()) return {};
      // With a positive slope the walls face partly along the direction: around a pad the outline
      // then shrinks, around a pocket it grows. The draft comes out positive wherever the outline
      // shrinks, whichever of the two it is.
      ring.adds = (MeasureArea(above).amount < MeasureArea(prism.profile).amount) == (_Slope > 0);
      ring.draft = ring.adds ? _Slope : -_Slope;
      // The section was cut at the middle but has to hold at the start. With the start 5 below the
      // middle and a draft of 0.1, the offset is -5 * tan(0.1), about -0.5, so the profile grows
      // by 0.5.
      ring.profile = MovedInwards(WithRoundCorners(ring.profile), (start - middle) * std::tan(ring.draft));
      prism.profile = FlatFaceIn(ring.profile);
      if (prism.profile.IsNull()) return {};
    } else {
      // A little way out of the material lies beyond the ring of a pad, and within that of a pocket.
      const gp_Pnt2d at = InnerParameter(ring.walls[0]);
      const gp_Pnt beside = PointAt(ring.walls[0], at).Translated(gp_Vec(OutwardNormal(ring.walls[0], at)) * 0.01);
      ring.adds = !prism.Holds(beside);
      // Blends that leave the outline are dropped from the ring, and the depth ends at the walls
      // again on that side. The start may have changed by this, so the profile is cut anew below.
      if (ring.adds && RunsOnInBend(prism, middle, -1, ring.blends)) start = low;
      if (ring.adds && RunsOnInBend(prism, middle, 1, ring.blends)) end = high;
      ring.depth = end - start;
      ring.profile = SectionOf(ring.walls, _Direction, middle, start);
      prism = {FlatFaceIn(ring.profile), _Direction, ring.depth};
    }
    AddEnds(prism, ring);
    return ring;
  }

 private:
  // Whether the faces beyond the walls, on one side of the middle, leave the outline: then these are not its ends, but
  // those of a rod that bends. They go.
  static bool RunsOnInBend(const Prism& outline, double middle, int way, std::vector<TopoDS_Face>& blends) {
    const auto isBeyond = [&](const TopoDS_Face& blend) {
      return (Along(InnerPoint(blend), outline.direction) - middle) * way > 0;
    };
    const auto leaves = [&](const TopoDS_Face& blend) {
      return isBeyond(blend) && outline.Region().Locate(InnerPoint(blend)) > 0;
    };
    // One blend outside the outline is enough to drop all those on its side; where none leaves it,
    // the list stays untouched.
    return std::ranges::any_of(blends, leaves) && std::erase_if(blends, isBeyond) > 0;
  }

  // Rounds of constant radius between sloping walls.
  bool HasRoundedCorners() const {
    // Walls without a slope of their own are the cylinders that AddRoundedCorners has let in.
    return _Slope != 0 &&
           std::ranges::any_of(_Walls, [&](int wall) { return !SlopeAlong(_Graph.Face(wall), _Direction); });
  }
  // Sections of such corners are no circles. In the middle, where they are taken, circles are as large.
  static TopoDS_Wire WithRoundCorners(const TopoDS_Wire& section) {
    std::vector<TopoDS_Edge> edges;
    for (const TopoDS_Edge& edge : EachEdge(section)) {
      edges.push_back(edge);
      if (const CurveKind kind = FormOf(edge).kind; kind == CurveKind::Line || kind == CurveKind::Circle) continue;
      TopoDS_Vertex from, to;
      TopExp::Vertices(edge, from, to, true);
      // The corners are taken in the order of the wire, but a fraction runs along the curve, so a
      // reversed edge begins at 1.
      const double start = edge.Orientation() == TopAbs_REVERSED ? 1 : 0;
      const GC_MakeArcOfCircle arc(BRep_Tool::Pnt(from), TangentAt(edge, ParameterAt(edge, start)), BRep_Tool::Pnt(to));
      // Where no arc can be made, the edge already stored stays, and the wire remains complete.
      if (arc.IsDone()) edges.back() = BRepBuilderAPI_MakeEdge(arc.Value(), from, to);
    }
    return ClosedWireOf(edges);
  }
  bool IsTurned(const TopoDS_Face& blend) const {
    const SurfaceForm form = FormOf(blend);
    return (form.kind == SurfaceKind::Cone || form.kind == SurfaceKind::Torus) &&
           form.frame.Direction().IsParallel(_Direction, SmoothAngle);
  }
  // Neighbours of the walls that are neither walls themselves nor flat across the direction. One
  // that touches several walls is listed once.
  std::vector<TopoDS_Face> Blends() const {
    std::vector<TopoDS_Face> blends;
    for (int wall : _Walls)
      for (const auto [link, other] : _Graph.Around(wall))
        if (other >= 0 && std::ranges::count(_Walls, other) == 0 && !IsAcross(FormOf(_Graph.Face(other)), _Direction))
          AddOnce(blends, _Graph.Face(other));
    return blends;
  }
  void AddEnds(const Prism& prism, Extrusion& ring) const {
    for (int i = 0; i < _Graph.NbFaces(); ++i) {
      const TopoDS_Face& face = _Graph.Face(i);
      if (!IsAcross(FormOf(face), _Direction)) continue;
      const Prism::Place place = prism.Locate(InnerPoint(face));
      // A plane has the same normal everywhere, so any parameters will do.
      const bool facesUp = OutwardNormal(face, gp_Pnt2d()).Dot(_Direction) > 0;
      // Around a pad, the face that closes the beginning looks down and the one at the end looks
      // up. In a pocket it is the other way round: both look into the hollow, and both are its
      // ends.
      if (place == Prism::Begin && facesUp != ring.adds) (ring.adds ? ring.supports : ring.ends).push_back(face);
      if (place == Prism::End && facesUp == ring.adds) (ring.adds ? ring.exits : ring.ends).push_back(face);
    }
  }

  const FaceGraph& _Graph;
  const gp_Dir& _Direction;
  const double _Slope;
  const std::vector<int>& _Walls;
};

}  // namespace

// Cylinders that run on smoothly from two walls.
static void AddRoundedCorners(const FaceGraph& graph, std::vector<bool>& isWall) {
  // Asking the walls as they were before keeps a corner just found from vouching for the next one,
  // so the order of the faces does not matter.
  const std::vector<bool> known = isWall;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    if (known[face] || FormOf(graph.Face(face)).kind != SurfaceKind::Cylinder) continue;
    const auto isSide = [&](int link) {
      const int other = graph.Across(link, face);
      return other >= 0 && known[other] && std::abs(BendAt(graph, link)) <= SmoothAngle;
    };
    isWall[face] = std::ranges::count_if(graph.LinksOf(face), isSide) > 1;
  }
}

std::vector<Extrusion> WallRings(const FaceGraph& graph, const gp_Dir& direction, double slope) {
  std::vector<bool> isWall(graph.NbFaces());
  const auto slopes = [&](const TopoDS_Face& face) {
    // A face without a single slope counts as leaning by pi, far beyond any draft, and so matches
    // none.
    return std::abs(SlopeAlong(face, direction).value_or(ZavMathPI) - slope) <= NearlySameDirection;
  };
  for (int face = 0; face < graph.NbFaces(); ++face)
    isWall[face] = slope == 0 ? RunsAlong(graph.Face(face), direction) : slopes(graph.Face(face));
  if (slope != 0) AddRoundedCorners(graph, isWall);
  // Only walls are joined, so every other face stays alone in its group, and looking at the first
  // member tells what a group is.
  Groups groups(graph.NbFaces());
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second >= 0 && isWall[link.first] && isWall[link.second]) groups.Join(link.first, link.second);
  std::vector<Extrusion> rings;
  for (const std::vector<int>& walls : groups.Members())
    if (isWall[walls[0]])
      if (std::optional<Extrusion> ring = Ring(graph, direction, slope, walls).Describe())
        rings.push_back(std::move(*ring));
  return rings;
}

std::vector<Extrusion> DraftedRings(const FaceGraph& graph) {
  constexpr std::size_t Most = 8, MostNormals = 200;  // of a mesh, where all differ, nothing was pulled
  std::vector<gp_Dir> normals;                        // each once
  for (int face = 0; face < graph.NbFaces(); ++face) {
    if (FormOf(graph.Face(face)).kind != SurfaceKind::Plane) continue;
    // Outward normals are compared, so opposite sides of a block count as two, while parallel
    // faces that look the same way count once.
    const gp_Dir normal = OutwardNormal(graph.Face(face), gp_Pnt2d(0, 0));
    if (std::ranges::none_of(normals, [&](const gp_Dir& other) { return other.IsEqual(normal, NearlySameDirection); }))
      normals.push_back(normal);
    if (normals.size() > MostNormals) return {};
  }
  struct Pull {
    gp_Dir direction;
    double slope;
    // Counts different normals, not faces.
    int walls = 0;
  };
  std::vector<Pull> pulls;
  for (const gp_Dir& direction : normals) {
    const auto isKnown = [&](const Pull& pull) { return pull.direction.IsParallel(direction, NearlySameDirection); };
    // The opposite direction would find the same walls with slopes of the other sign.
    if (std::ranges::any_of(pulls, isKnown)) continue;
    const std::size_t known = pulls.size();
    for (const gp_Dir& wall : normals) {
      // Four walls that lean by 2 degrees around a top face each give asin(0.0349), about 0.0349,
      // and so one pull with 4 walls. Rounding may push the product past 1, where asin has no
      // value, hence the clamp.
      const double slope = std::asin(std::clamp(wall.Dot(direction), -1., 1.));
      if (std::abs(slope) <= NearlySameDirection || std::abs(slope) > MostDraft) continue;
      // The search begins at the pulls of this direction: the same slope along another one is a
      // different pull.
      const auto same = std::find_if(pulls.begin() + static_cast<long>(known), pulls.end(), [&](const Pull& pull) {
        return std::abs(pull.slope - slope) <= NearlySameDirection;
      });
      if (same == pulls.end())
        pulls.push_back({direction, slope, 1});
      else
        ++same->walls;
    }
  }
  // A single leaning face is no sign of a mould.
  std::erase_if(pulls, [](const Pull& pull) { return pull.walls < 2; });
  std::ranges::stable_sort(pulls, std::greater(), &Pull::walls);
  // The list is sorted by now, so those with the most walls stay. It can only shrink here, and the
  // fill value goes unused.
  if (pulls.size() > Most) pulls.resize(Most, pulls[0]);
  std::vector<Extrusion> rings;
  for (const Pull& pull : pulls)
    std::ranges::move(WallRings(graph, pull.direction, pull.slope), std::back_inserter(rings));
  return rings;
}

}  // namespace kernel
