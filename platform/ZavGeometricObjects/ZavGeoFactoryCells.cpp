// Cells made by hand.

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <ShapeFix_Edge.hxx>
#include <TopoDS.hxx>

#include "ZavBodyKernel.h"
#include "ZavCellKernel.h"
#include "ZavEdgeChain.h"
#include "ZavError.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"

// Builds vertices, edges, faces and volumes from parts that the caller already has: it assembles a
// kernel shape and passes it to CellOf, whose cell is returned. The methods build on each other,
// edges on vertices, faces on closed loops of edges and volumes on closed shells. Parts that fail
// a check end in InvalidInputData before CellOf is reached. Loops and shells may come either way
// round, since their orientation is worked out here.
ZavVertex* ZavGeoFactory::CreateVertex(const ZavMathPoint& point) {
  return static_cast<ZavVertex*>(_Kernel->CellOf(BRepBuilderAPI_MakeVertex(KernelPoint(point)).Vertex()));
}

ZavEdge* ZavGeoFactory::CreateEdge(const ZavCurve* curve, const ZavVertex* start, const ZavVertex* end) {
  if (!curve || !start || !end || start == end) ZAV_THROW(InvalidInputData);
  // A kernel edge holds its first vertex forward and its last one reversed, hence the turned end.
  BRepBuilderAPI_MakeEdge maker(curve->GetKernel().curve, TopoDS::Vertex(ZavShapeOf(*start)),
                                TopoDS::Vertex(ZavShapeOf(*end).Reversed()));
  if (!maker.IsDone()) ZAV_THROW(InvalidInputData);  // an end off the curve
  return static_cast<ZavEdge*>(_Kernel->CellOf(maker.Edge()));
}

ZavFace* ZavGeoFactory::CreateFace(const ZavSurface* surface, const std::vector<ZavListPtrZavEdge>& loops) {
  if (!surface || loops.empty()) ZAV_THROW(InvalidInputData);
  const Handle(Geom_Surface)& geometry = surface->GetKernel().surface;
  std::vector<TopoDS_Wire> wires;
  for (const ZavListPtrZavEdge& loop : loops) {
    const ZavEdgeChain chain(loop);
    // A chain that still has a start is open, and an open loop bounds nothing.
    if (!chain.IsChain() || chain.GetStart()) ZAV_THROW(InvalidInputData);
    TopoDS_Wire wire;
    BRep_Builder().MakeWire(wire);
    for (int i = 1; i <= loop.Size(); ++i) {
      const TopoDS_Edge edge = ZavEdgeOf(*chain.GetEdges()[i]);
      // Gives the edge its curve in the parameters of this surface, by which the kernel places a
      // loop on it.
      ShapeFix_Edge().FixAddPCurve(edge, geometry, TopLoc_Location(), false);
      BRep_Builder().Add(wire, edge.Oriented(chain.GetOrientation(i) == 1 ? TopAbs_FORWARD : TopAbs_REVERSED));
    }
    wire.Closed(true);
    wires.push_back(wire);
  }
  // Each loop alone tells which way round it holds the face.
  const auto holdsInside = [&](const TopoDS_Wire& wire) {
    // With the last argument true the kernel turns the wire if it would enclose the unbounded
    // side, so an unchanged orientation means that the wire already holds the inside.
    BRepBuilderAPI_MakeFace alone(geometry, wire, true);
    return alone.IsDone() && TopoDS_Iterator(alone.Face()).Value().Orientation() == wire.Orientation();
  };
  TopoDS_Face face;
  BRep_Builder().MakeFace(face, geometry, Precision::Confusion());
  // The first loop must hold the inside and the others must not: a hole that holds it gives true
  // == false and is reversed.
  for (size_t i = 0; i < wires.size(); ++i)
    BRep_Builder().Add(face, holdsInside(wires[i]) == (i == 0) ? wires[i] : TopoDS::Wire(wires[i].Reversed()));
  if (!BRepCheck_Analyzer(face).IsValid()) ZAV_THROW(InvalidInputData);
  return static_cast<ZavFace*>(_Kernel->CellOf(face));
}

ZavVolume* ZavGeoFactory::CreateVolume(const ZavListPtrZavDomain& shells) {
  if (shells.IsEmpty()) ZAV_THROW(InvalidInputData);
  TopoDS_Solid solid;
  BRep_Builder().MakeSolid(solid);
  for (const ZavDomain* shell : shells) {
    if (!shell || !shell->IsShell() || !shell->IsClosed()) ZAV_THROW(InvalidInputData);
    const TopoDS_Shape shape = ZavShapeOf(*shell);
    // Whatever side the shell was built on: the first one bounds the material from outside.
    TopoDS_Solid alone;
    BRep_Builder().MakeSolid(alone);
    BRep_Builder().Add(alone, shape);
    BRepClass3d_SolidClassifier far(alone);
    far.PerformInfinitePoint(Precision::Confusion());
    // If the infinite point is outside, the shell alone encloses finite material. That suits the
    // first shell; a later one is then reversed and becomes a cavity.
    const bool outer = far.State() == TopAbs_OUT;
    BRep_Builder().Add(solid, outer == (shell == shells[1]) ? shape : shape.Reversed());
  }
  return static_cast<ZavVolume*>(_Kernel->CellOf(solid));
}
