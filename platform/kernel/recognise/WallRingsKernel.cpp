/*
 * Finds pads and pockets that end in rounds or bevels instead of flat faces, by the walls that
 * stand around them. Faces running along the direction are grouped where they touch, and each
 * group is described as an extrusion: the walls give a section at half height, and their
 * neighbours give the full depth. The prism made of both then decides whether material is added
 * and which flat faces lie at its two ends.
 */
#include "WallRingsKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "GroupsKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

class Ring {
 public:
  // Direction and walls are kept by reference, so both must outlive the ring.
  Ring(const FaceGraph& graph, const gp_Dir& direction, const std::vector<int>& walls)
      : _Graph(graph), _Direction(direction), _Walls(walls) {}

  std::optional<Extrusion> Describe() const {
    const auto [low, high] = ExtentOf(_Walls);
    Extrusion ring;
    ring.direction = _Direction;
    for (int wall : _Walls) ring.walls.push_back(_Graph.Face(wall));
    const std::vector<int> all = WithBlends();
    const auto [start, end] = ExtentOf(all);
    // WithBlends puts the walls first, so whatever follows them is a blend.
    for (size_t blend = _Walls.size(); blend < all.size(); ++blend) ring.blends.push_back(_Graph.Face(all[blend]));
    ring.depth = end - start;
    // Walls from 2 to 8 with a round up to 10 give a depth of 8 against 6, so the ring is kept.
    // Without that surplus nothing is returned.
    if (high - low <= LengthTolerance || ring.depth - (high - low) <= LengthTolerance)
      return {};  // told by a flat face
    // Half way up the walls the section is clear of the blends; it is asked for at `start`, where
    // the prism begins.
    ring.profile = SectionOf(ring.walls, _Direction, (low + high) / 2, start);
    const Prism prism{FlatFaceIn(ring.profile), _Direction, ring.depth};
    if (prism.profile.IsNull()) return {};
    // A little way out of the material lies beyond the ring of a pad, and within that of a pocket.
    const gp_Pnt2d at = InnerParameter(ring.walls[0]);
    const gp_Pnt beside = PointAt(ring.walls[0], at).Translated(gp_Vec(OutwardNormal(ring.walls[0], at)) * 0.01);
    ring.adds = !prism.Holds(beside);
    AddEnds(prism, ring);
    return ring;
  }

 private:
  // Only edges are measured. The places between their ends catch arcs that rise above both ends.
  std::pair<double, double> ExtentOf(const std::vector<int>& faces) const {
    double low = 1e100, high = -1e100;
    for (int face : faces)
      for (TopExp_Explorer edge(_Graph.Face(face), TopAbs_EDGE); edge.More(); edge.Next())
        for (double fraction : {0.0, 0.25, 0.5, 0.75, 1.0}) {
          const TopoDS_Edge& at = TopoDS::Edge(edge.Current());
          const double height = Along(BRepAdaptor_Curve(at).Value(ParameterAt(at, fraction)), _Direction);
          low = std::min(low, height), high = std::max(high, height);
        }
    return {low, high};
  }
  bool IsAcross(int face) const {
    const SurfaceForm form = FormOf(_Graph.Face(face));
    return form.kind == SurfaceKind::Plane && form.frame.Direction().IsParallel(_Direction, SmoothAngle);
  }
  // Direct neighbours of the walls only. Flat faces across the direction are left to AddEnds.
  std::vector<int> WithBlends() const {
    std::vector<int> faces = _Walls;
    for (int wall : _Walls)
      for (int link : _Graph.LinksOf(wall))
        if (const int other = _Graph.Across(link, wall); other >= 0 && !IsAcross(other)) AddOnce(faces, other);
    return faces;
  }
  // At the beginning a pad takes faces looking down as supports, and a pocket those looking up as
  // its floor. At the far end it is the other way round: up for the exits of a pad, down for the
  // end of a pocket.
  void AddEnds(const Prism& prism, Extrusion& ring) const {
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (!IsAcross(face)) continue;
      const Prism::Place place = prism.Locate(PointAt(_Graph.Face(face), InnerParameter(_Graph.Face(face))));
      const bool facesUp = OutwardNormal(_Graph.Face(face), InnerParameter(_Graph.Face(face))).Dot(_Direction) > 0;
      if (place == Prism::Begin && facesUp != ring.adds)
        (ring.adds ? ring.supports : ring.ends).push_back(_Graph.Face(face));
      if (place == Prism::End && facesUp == ring.adds)
        (ring.adds ? ring.exits : ring.ends).push_back(_Graph.Face(face));
    }
  }

  const FaceGraph& _Graph;
  const gp_Dir& _Direction;
  const std::vector<int>& _Walls;
};

}  // namespace

std::vector<Extrusion> WallRings(const FaceGraph& graph, const gp_Dir& direction) {
  std::vector<bool> isWall(graph.NbFaces());
  for (int face = 0; face < graph.NbFaces(); ++face) isWall[face] = RunsAlong(graph.Face(face), direction);
  Groups groups(graph.NbFaces());
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second >= 0 && isWall[link.first] && isWall[link.second]) groups.Join(link.first, link.second);
  std::vector<Extrusion> rings;
  // Only walls are joined, so the first member of a group tells for all of them; other faces stay
  // alone and are skipped.
  for (const std::vector<int>& walls : groups.Members())
    if (isWall[walls[0]])
      if (std::optional<Extrusion> ring = Ring(graph, direction, walls).Describe()) rings.push_back(std::move(*ring));
  return rings;
}

}  // namespace kernel
