/*
 * Moves flat faces that are tied by rounds to others on the same plane, which are to stay.
 * MoveBesideOthers collects those others and looks for walls whose planes part them from the
 * moving faces. It then moves all of them together, so that the rounds go along whole, and puts
 * the given solid back beyond each plane. The result is empty where this does not apply, where a
 * step fails or where the outcome is not sound; the given solid is not replaced in any of these
 * cases.
 */
#include "SharedRoundsKernel.h"

#include <BRepPrimAPI_MakeBox.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Pln.hxx>
#include <set>

#include "CombineKernel.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "PartedSolidKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

bool IsFlat(const TopoDS_Face& face) {
  return FormOf(face).kind == SurfaceKind::Plane;  // also if it is stored as a spline
}

// Other faces on the plane of the given ones that share a round with them, or with each other.
std::set<int> OthersOnTheirRounds(const FaceGraph& graph, const std::set<int>& moving) {
  // Spreads from face to round to face: if A moves and shares a round with B, and B shares another
  // with C, both B and C are found. A face is opened only when it is new to the set, so the search
  // ends even where rounds form a ring.
  std::set<int> others;
  std::vector<int> open(moving.begin(), moving.end());
  const auto smoothlyBeside = [&](int face) {
    std::vector<int> beside;
    for (int link : graph.LinksOf(face))
      if (const int other = graph.Across(link, face); other >= 0 && KindOfEdge(graph, link) == EdgeKind::Smooth)
        beside.push_back(other);
    return beside;
  };
  while (!open.empty()) {
    const int face = open.back();
    open.pop_back();
    for (int round : smoothlyBeside(face)) {
      if (IsFlat(graph.Face(round))) continue;
      for (int other : smoothlyBeside(round))
        if (!moving.contains(other) && IsFlat(graph.Face(other)) &&
            OnSameSurface(graph.Face(other), graph.Face(face)) && others.insert(other).second)
          open.push_back(other);
    }
  }
  return others;
}

// Whether all corners of a face lie on one side of a plane: 1 above, -1 below.
bool LiesBeside(const TopoDS_Face& face, const gp_Pln& plane, int side) {
  // Corners within the tolerance of the plane pass for either side, so a face that ends right at
  // the wall still counts as beside it.
  for (TopExp_Explorer it(face, TopAbs_VERTEX); it.More(); it.Next()) {
    const gp_Vec to(plane.Location(), BRep_Tool::Pnt(TopoDS::Vertex(it.Current())));
    if (side * to.Dot(plane.Axis().Direction()) < -LengthTolerance) return false;
  }
  return true;
}

// Planes of walls beside the moving faces; each looks towards some of the others. Empty when one of these lies behind
// none of them.
std::vector<gp_Pln> PartingPlanes(const FaceGraph& graph, const std::set<int>& moving, const std::set<int>& others) {
  std::vector<gp_Pln> planes;
  std::set<int> parted;
  for (int face : moving)
    for (int link : graph.LinksOf(face)) {
      const int wall = graph.Across(link, face);
      if (wall < 0 || moving.contains(wall) || others.contains(wall) || !IsFlat(graph.Face(wall))) continue;
      const gp_Pnt2d inside = InnerParameter(graph.Face(wall));
      const gp_Pln plane(PointAt(graph.Face(wall), inside), OutwardNormal(graph.Face(wall), inside));
      const auto isBelow = [&](int each) { return LiesBeside(graph.Face(each), plane, -1); };
      // The plane must have all moving faces behind it, since everything in front of it is put
      // back later.
      if (!std::ranges::all_of(moving, isBelow)) continue;
      // A plane is kept only if it parts a face that no earlier one did. If the first wall parts
      // two of three others, a second that parts the same two is left out, and one that parts the
      // third is added.
      const size_t before = parted.size();
      for (int other : others)
        if (LiesBeside(graph.Face(other), plane, 1)) parted.insert(other);
      if (parted.size() > before) planes.push_back(plane);
    }
  return parted.size() == others.size() ? planes : std::vector<gp_Pln>();
}

KernelResult MovedInPart(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const FaceGraph& graph,
                         const std::set<int>& others, const std::vector<gp_Pln>& planes, const gp_Trsf& motion) {
  std::vector<TopoDS_Face> all = faces;
  for (int other : others) all.push_back(graph.Face(other));
  KernelResult result = MoveFaces(solid, all, motion, true);
  for (const gp_Pln& plane : planes) {
    const TopoDS_Shape beyond = SpaceAbove(plane, solid);
    // Taken from the given solid and not from the moved one, so this part has its faces where they
    // were.
    KernelResult stays = Boolean(BooleanKind::Intersection, solid, beyond);
    result.Then(Boolean(BooleanKind::Difference, result.shape, beyond));
    const KernelResult both = Boolean(BooleanKind::Union, result.shape, stays.shape);
    // Both halves have to be followed through the union before their histories are merged; then a
    // face of the given solid leads to what became of it on either side of the plane.
    result.Then(both), stays.Then(both);
    result.history = HistoryOfBoth(solid, result, stays);
  }
  return result;
}

}  // namespace

std::optional<KernelResult> MoveBesideOthers(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                             const gp_Trsf& motion) {
  if (motion.Form() != gp_Translation || !std::all_of(faces.begin(), faces.end(), IsFlat)) return {};
  const FaceGraph graph(solid);
  std::set<int> moving;
  for (const TopoDS_Face& face : faces) moving.insert(graph.FindFace(face));
  // A face that is not in the solid has the index -1.
  if (moving.contains(-1)) return {};
  const std::set<int> others = OthersOnTheirRounds(graph, moving);
  if (others.empty()) return {};
  const std::vector<gp_Pln> planes = PartingPlanes(graph, moving, others);
  if (planes.empty()) return {};

  try {
    KernelResult result = MovedInPart(solid, faces, graph, others, planes, motion);
    // The steps can succeed and still leave a bad solid, so the outcome is compared with the given
    // one before it is handed out.
    if (ChangeIsSound(solid, result.shape)) return result;
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  return {};
}

}  // namespace kernel
