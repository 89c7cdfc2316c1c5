/*
 * Drags free edges of a skin along a way or around an axis and sews the walls that they leave
 * behind onto the skin. SweepBorder checks the input and runs Sweep under Guarded; Sweep makes a
 * wall per edge, with its mirror image where a plane is given, sews everything together and lets
 * the far ends go on up to a target if there is one. One history runs through sewing and
 * extending, and at the end it links the edges with what became of their walls.
 */
#include "SweepBorderKernel.h"

#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>

#include "ExtendKernel.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "KernelBasics.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"

inline namespace kernel {

namespace {

struct Wall {
  TopoDS_Edge from;
  TopoDS_Shape face, end;
};

template <class Sweep>
Wall WallOf(const TopoDS_Edge& edge, Sweep&& sweep) {
  return {edge, sweep.Shape(), sweep.LastShape(edge)};
}

Wall MirrorImage(const Wall& wall, const gp_Pln& plane) {
  gp_Trsf mirror;
  mirror.SetMirror(plane.Position().Ax2());
  BRepBuilderAPI_Transform transform(wall.face, mirror, true);
  return {wall.from, transform.Shape(), transform.ModifiedShape(wall.end)};
}

// An edge that the graph does not know gives a negative link and is refused like one between two
// faces.
bool IsFree(const FaceGraph& graph, const TopoDS_Edge& edge) {
  const int link = graph.FindLink(edge);
  return link >= 0 && graph.Links()[link].second < 0;
}

KernelResult Sweep(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& edges, const FaceSweep& sweep) {
  const bool hasTarget = !sweep.upTo.IsNull();
  gp_Vec along = sweep.along;
  if (hasTarget && along.Magnitude() < LengthTolerance) return ExtendSkinUpTo(skin, edges, sweep.upTo);
  std::vector<Wall> walls;
  for (const TopoDS_Edge& edge : edges) {
    if (sweep.angle) {
      walls.push_back(WallOf(edge, BRepPrimAPI_MakeRevol(edge, sweep.axis, sweep.angle)));
    } else {
      // A short wall shows the way to the target.
      if (hasTarget)
        along = along.Normalized() * std::max(NearestPoints(edge, sweep.upTo).distance / 2, LengthTolerance);
      // Half the nearest distance keeps the wall short of the target: an edge 10 away gets a wall
      // of 5.
      walls.push_back(WallOf(edge, BRepPrimAPI_MakePrism(edge, along)));
    }
    if (sweep.mirror) walls.push_back(MirrorImage(walls.back(), *sweep.mirror));
  }
  std::vector<TopoDS_Shape> parts{skin};
  for (const Wall& wall : walls) parts.push_back(wall.face);
  KernelResult result = Sew(parts);
  if (hasTarget) {
    // Sewing may replace the far edges, so they have to be looked up in its history before they
    // can be extended.
    std::vector<TopoDS_Edge> ends;
    for (const Wall& wall : walls) ends.push_back(TopoDS::Edge(ImageOf(wall.end, *result.history)));
    result.Then(ExtendSkinUpTo(result.shape, ends, sweep.upTo, {.propagates = false}));
  }
  // This comes last, so that the edges are linked with the walls as they are after the extension.
  for (const Wall& wall : walls)
    for (const TopoDS_Shape& made : {wall.face, wall.end})
      if (const TopoDS_Shape image = ImageOf(made, *result.history); !image.IsNull())
        result.history->AddGenerated(wall.from, image);
  return result;
}

}  // namespace

KernelResult SweepBorder(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& edges, const FaceSweep& sweep) {
  const std::vector<TopoDS_Shape> given(edges.begin(), edges.end());
  if (!IsSkin(skin)) throw KernelFailure("only edges of skins can leave walls behind", given);
  const FaceGraph graph(skin);
  if (!std::ranges::all_of(edges, [&](const TopoDS_Edge& edge) { return IsFree(graph, edge); }))
    throw KernelFailure("an edge has faces on both sides", given);
  if (sweep.draft) throw KernelFailure("walls behind edges cannot lean", given);
  return Guarded("the way of the edges makes no wall", given, [&] { return Sweep(skin, edges, sweep); });
}

}  // namespace kernel
