/*
 * Removes a small step by first moving the faces around it onto common surfaces, so that they can
 * meet once the step is gone. LevelBeside picks the largest neighbours as leaders and lists which
 * smaller ones go over to a leader's surface; Level applies this list, removes what is left of the
 * step and merges the levelled faces with those that they now continue. The combined history in
 * `steps` links these stages, as each works on faces of the shape before it. RemoveStep hands a
 * skin over as a solid first and turns failures into an empty answer.
 */
#include "LevelKernel.h"

#include "Cells.h"
#include "FaceGraph.h"
#include "KernelBasics.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "ReintersectKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SkinAsSolidKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Whether all of a face lies near the surface of another one, with the material on the same side.
bool NearlyContinues(const FaceGraph& graph, int face, const TopoDS_Face& other, double deviation) {
  // The test samples the face at one inner point and at the middle and start of its edges, so a
  // bulge between these points goes unnoticed.
  const gp_Pnt2d inner = InnerParameter(graph.Face(face));
  std::vector<gp_Pnt> points{PointAt(graph.Face(face), inner)};
  for (int link : graph.LinksOf(face)) {
    points.push_back(MiddlePoint(graph.Edge(link)));
    points.push_back(graph.PointOf(graph.Links()[link].start));
  }
  // The normals are compared only at the inner point: above 0.5 they differ by less than 60
  // degrees, which rules out the opposite side of a thin wall, however close it is.
  return std::ranges::all_of(
             points, [&](const gp_Pnt& point) { return ProjectOnSurface(other, point).distance <= deviation; }) &&
         OutwardNormal(graph.Face(face), inner).Dot(OutwardNormal(other, points.front())) > 0.5;
}

// Whether other walls lead from one level to the other, as around a low pad that loses one end.
bool GoesOnBeside(const FaceGraph& graph, const std::set<int>& removed, int face, int leader) {
  const auto leadsOver = [&](int link) {
    const int wall = graph.Across(link, face);
    if (wall < 0 || wall == leader || removed.contains(wall)) return false;
    // A step between levels has one convex and one concave edge, as a pad's side has at its top
    // and its foot. Two edges of the same kind, as at the sides of a rib, do not count.
    const std::set<EdgeKind> opposite{EdgeKind::Convex, EdgeKind::Concave};
    return std::ranges::any_of(graph.LinksOf(wall), [&](int other) {
      return graph.Across(other, wall) == leader &&
             std::set{KindOfEdge(graph, link), KindOfEdge(graph, other)} == opposite;
    });
  };
  return std::ranges::any_of(graph.LinksOf(face), leadsOver);
}

// Gives the surface changes that bring the staying neighbours of `faces` to common levels, and
// none when no neighbour needs one. Throws when a face is not part of the solid.
std::vector<SurfaceChange> LevelBeside(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces,
                                       double deviation) {
  const std::set<int> removed = NumbersOf(graph, faces);
  if (removed.contains(-1)) throw KernelFailure("the face does not belong to the solid", {faces.begin(), faces.end()});
  std::set<int> beside;
  for (int face : removed)
    for (const int other : graph.NeighboursOf(face))
      if (other >= 0 && !removed.contains(other)) beside.insert(other);
  // Areas are stored negated, so that the ascending sort puts the largest face first and a leader
  // is never smaller than the faces that follow it.
  std::vector<std::pair<double, int>> bySize;
  for (int face : beside) bySize.emplace_back(-MeasureArea(graph.Face(face)).amount, face);
  std::ranges::sort(bySize);

  std::vector<SurfaceChange> changes;
  std::vector<int> leaders;
  // With a deviation of 0.1 and parallel planes at heights 0, 0.05 and 0.3, by falling area, the
  // first leads, the second goes over to it and the third becomes a leader itself.
  for (const auto& [size, face] : bySize) {
    const auto leader = std::find_if(leaders.begin(), leaders.end(), [&, face = face](int other) {
      return NearlyContinues(graph, face, graph.Face(other), deviation);
    });
    if (leader == leaders.end())
      leaders.push_back(face);
    else if (!OnSameSurface(graph.Face(face), graph.Face(*leader)) && !GoesOnBeside(graph, removed, face, *leader))
      changes.push_back({graph.Face(face), BRep_Tool::Surface(graph.Face(*leader))});
  }
  return changes;
}

// The levelled faces become one with those that they continue now.
std::vector<TopoDS_Shape> BordersOf(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes,
                                    const BRepTools_History& steps) {
  const FaceGraph graph(solid);
  std::set<int> levelled;
  for (const SurfaceChange& change : changes)
    if (const TopoDS_Shape now = ImageOf(change.face, steps); !now.IsNull()) levelled.insert(graph.FindFace(now));
  std::vector<TopoDS_Shape> borders;
  // Just one side of the edge may be levelled: borders between two levelled faces, or between two
  // untouched ones, stay as they were.
  for (const FaceGraph::Link& link : graph.Links())
    if (levelled.contains(link.first) != levelled.contains(link.second) && PartsOneSurface(graph, link))
      borders.push_back(link.edge);
  return borders;
}

KernelResult Level(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, double deviation) {
  const std::vector<SurfaceChange> changes = LevelBeside(FaceGraph(solid), faces, deviation);
  if (changes.empty()) throw KernelFailure("the faces around do not continue each other", {faces.begin(), faces.end()});
  KernelResult steps = ReplaceSurfaces(solid, changes);
  // New surfaces can already make some of the faces vanish, so only those that still have an image
  // are removed.
  std::vector<TopoDS_Face> left;
  for (const TopoDS_Face& face : faces)
    if (const TopoDS_Shape now = ImageOf(face, *steps.history); !now.IsNull()) left.push_back(TopoDS::Face(now));
  if (!left.empty()) steps.Then(RemoveFaces(steps.shape, left));
  // This needs the history up to the removal, since `changes` still names faces of the first
  // solid.
  const std::vector<TopoDS_Shape> borders = BordersOf(steps.shape, changes, *steps.history);
  try {
    if (!borders.empty()) steps.Then(Simplify(steps.shape, SameSurfaceGap, borders));
  } catch (const KernelFailure&) {  // they go on as neighbours on one surface
  }
  return steps;
}

}  // namespace

std::optional<KernelResult> RemoveStep(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces,
                                       double deviation) {
  return OrNone([&]() -> std::optional<KernelResult> {
    if (!IsSkin(body)) return Level(body, faces, deviation);
    return WorkAsSolid(body, [&](const TopoDS_Shape& solid, const BRepTools_History& way) {
      return Level(solid, ImagesOf(faces, way), deviation);
    });
  });
}

}  // namespace kernel
