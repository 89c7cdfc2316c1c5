/*
 * Gathers the faces around the named edges and vertices and hands them to ReplaceSurfaces, each
 * with the surface it already has, so that borders are worked out anew on unchanged surfaces.
 */
#include "ZavTopHealOperator.h"

#include <BRep_Tool.hxx>

#include "OperatorKernel.h"
#include "ReintersectKernel.h"

ZavBody* ZavTopHealOperator::Compute() {
  // A copy, so that edges found around vertices do not stay in _Edges for a later run.
  ZavListPtrZavEdge edges = _Edges;
  for (const ZavVertex* vertex : _Vertices) {
    ZavListPtrZavEdge around;
    _Body->GetEdgesAround(vertex, around);
    edges.AppendIfAbsent(around);
  }
  ZavListPtrZavFace faces;
  for (const ZavEdge* edge : edges) _Body->GetBnddFaces(edge, faces);
  // A face that borders two of the edges is collected twice but must be replaced once.
  faces.RemoveDuplicates();
  if (faces.IsEmpty()) return nullptr;
  return ZavRunAlgorithm(*this, {_Body}, "Heal", "TopOpIntBadTopology", [&] {
    std::vector<SurfaceChange> changes;
    for (const TopoDS_Face& face : ZavFacesOf(*_Body, faces)) changes.push_back({face, BRep_Tool::Surface(face)});
    return ReplaceSurfaces(ZavShapeOf(*_Body), changes, true);
  });
}
