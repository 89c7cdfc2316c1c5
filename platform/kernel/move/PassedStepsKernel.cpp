/*
 * Finds the hole walls that a widening bore would run past, and by how much they must grow to keep
 * level with it. All moving faces are registered first, because the search from each bore treats
 * moving and staying faces differently. From a bore the search crosses to a flat step beside it,
 * and from there to the walls around that step.
 */
#include "PassedStepsKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <algorithm>
#include <gp_Lin.hxx>
#include <set>

#include "FaceGraph.h"
#include "GainKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

bool IsRound(const TopoDS_Face& face) {
  return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Cylinder;
}

class Steps {
 public:
  explicit Steps(const TopoDS_Shape& solid) : _Graph(solid) {}

  void SetMoving(const std::vector<TopoDS_Face>& faces) {
    for (const TopoDS_Face& face : faces) _Moving.insert(_Graph.FindFace(face));
  }

  // The wall that stands around the bore on a flat step, all around it.
  void FindAround(const TopoDS_Face& given, double distance) {
    const int bore = _Graph.FindFace(given);
    gp_Ax1 axis;
    // A negative distance widens a hole: radius 3 with distance -2 wants 5.
    const double radius = bore < 0 ? 0 : RadiusOfHole(bore, axis), wanted = radius - distance;
    if (radius == 0 || distance >= 0) return;
    for (const int link : _Graph.LinksOf(bore)) {
      const int step = _Graph.Across(link, bore);
      if (!StaysAt(step) || !IsFlat(_Graph.Face(step)) || KindOfEdge(_Graph, link) != EdgeKind::Convex) continue;
      std::set<int> walls;
      double widest = 0;
      // The bore itself borders the step and passes here as a moving face. Any other border must
      // be a wider hole on the same axis that rises from the step, or the step is no closed ring.
      const bool isRing = std::ranges::all_of(_Graph.LinksOf(step), [&](int border) {
        const int wall = _Graph.Across(border, step);
        gp_Ax1 own;
        if (_Moving.contains(wall)) return true;
        const double around = wall < 0 ? 0 : RadiusOfHole(wall, own);
        if (around <= radius || !own.IsParallel(axis, SameDirection) ||
            gp_Lin(axis).Distance(own.Location()) > LengthTolerance)
          return false;
        walls.insert(wall), widest = std::max(widest, around);
        return KindOfEdge(_Graph, border) == EdgeKind::Concave;
      });
      // A wall that the bore would just reach, within tolerance, stays as it is.
      if (!isRing || walls.empty() || widest > wanted - LengthTolerance) continue;
      // With a wall of radius 4 and 5 wanted, the offset is -1, which brings both to the same
      // radius. A wall reached from several bore faces is given once, with the first offset found.
      for (const int wall : walls)
        if (_Seen.insert(wall).second) found.push_back({{_Graph.Face(wall)}, widest - wanted});
    }
  }

  std::vector<FacesToOffset> found;

 private:
  bool StaysAt(int face) const { return face >= 0 && !_Moving.contains(face); }

  // The radius of a hole; 0 for other faces.
  double RadiusOfHole(int face, gp_Ax1& axis) const {
    const TopoDS_Face& round = _Graph.Face(face);
    const SurfaceForm form = FormOf(round);
    if (form.kind != SurfaceKind::Cylinder) return 0;
    axis = gp_Ax1(form.frame.Location(), form.frame.Direction());
    const gp_Pnt2d at = InnerParameter(round);
    // The part of this vector along the axis does not count, as the normal of a cylinder is square
    // to it. A negative product means that the normal points to the axis, so material lies
    // outside.
    const gp_Vec outwards(gp_Pnt(form.frame.Location()), PointAt(round, at));
    return outwards * gp_Vec(OutwardNormal(round, at)) < 0 ? form.radius : 0;
  }

  FaceGraph _Graph;
  std::set<int> _Moving, _Seen;
};

}  // namespace

std::vector<FacesToOffset> StepsPassed(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets) {
  const auto mayPass = [](const FacesToOffset& offset) { return std::ranges::any_of(offset.faces, IsRound); };
  if (std::ranges::none_of(offsets, mayPass)) return {};  // nobody has to look at the whole solid
  Steps steps(solid);
  for (const FacesToOffset& offset : offsets) steps.SetMoving(offset.faces);
  // Needs the moving faces of all offsets, not just its own.
  for (const FacesToOffset& offset : offsets)
    for (const TopoDS_Face& face : offset.faces) steps.FindAround(face, offset.distance);
  return steps.found;
}

}  // namespace kernel
