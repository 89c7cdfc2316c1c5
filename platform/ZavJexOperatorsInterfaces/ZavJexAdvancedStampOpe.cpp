/*
 * Makes a stamp from a flat top by sweeping it down into a solid with drafted walls, then rounds
 * the rim if a radius is given. The top has to be flat throughout, else the operation fails.
 */
#include "ZavJexAdvancedStampOpe.h"

#include <TopoDS.hxx>
#include <algorithm>

#include "BlendKernel.h"
#include "FaceGraph.h"
#include "OneSurface.h"
#include "OperatorKernel.h"
#include "SurfaceFormKernel.h"
#include "SweepFacesKernel.h"
#include "ZavMathKernel.h"

// Edges between the top and the walls.
static std::vector<TopoDS_Edge> RimOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& top) {
  const FaceGraph graph(solid);
  // Goes by the surface, so that the top is recognised among the faces of the swept solid.
  const auto isTop = [&](int face) { return HasSurfaceOf(top, graph.Face(face)); };
  std::vector<TopoDS_Edge> rim;
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second >= 0 && isTop(link.first) != isTop(link.second)) rim.push_back(link.edge);
  return rim;
}

ZavBody* ZavJexAdvancedStampOpe::Compute() {
  return ZavRunAlgorithm(*this, {_Top}, "AdvancedStamp", "TopOpIntBadTopology", [&] {
    ZavListPtrZavFace faces;
    _Top->GetAllFaces(faces);
    const std::vector<TopoDS_Face> top = ZavFacesOf(*_Top, faces);
    for (const TopoDS_Face& face : top)
      if (FormOf(face).kind != SurfaceKind::Plane) throw KernelFailure("the top of the stamp is not flat", {face});
    FaceSweep down;
    // The direction points out of the stamp: for z and a height of 10, the sweep is (0, 0, -10).
    down.along = KernelVector(ZavMathVector(_Parameters.direction)) * -_Parameters.height;
    down.draft = -_Parameters.draftAngle;
    down.solidFromSkin = true;
    KernelResult stamp = SweepFaces(ZavShapeOf(*_Top), top, down);
    if (_Parameters.filletRadius > 0)
      stamp.Then(Fillet(stamp.shape, {{RimOf(stamp.shape, top), _Parameters.filletRadius}}));
    return stamp;
  });
}
