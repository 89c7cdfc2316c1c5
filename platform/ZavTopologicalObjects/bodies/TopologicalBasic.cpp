/*
 * Answers how cells meet: which faces an edge bounds, how sharply they join there, and which faces
 * run smoothly into each other. The sharpness questions come down to SharpnessBetween, which
 * orients both faces and lets KindOfEdge judge the bend. IsSmoothEdge and GetSmoothSkins build on
 * its result. No state is kept between calls.
 */
#include "TopologicalBasic.h"

#include <cmath>

#include "FaceGraph.h"
#include "ZavBodyKernel.h"
#include "ZavCellKernel.h"
#include "ZavHashTable.h"

namespace {

// As a solid holds the face, with its normal out of the material.
TopoDS_Face OrientedFace(const ZavFace* face, const ZavShell* shell) {
  // The shell knows how it uses the face; without one, the side stored with the face decides. Side
  // 1 calls for a reversal, other values leave the face as it is.
  const short side = shell ? shell->GetOrientation(face) : static_cast<const ZavCell*>(face)->GetKernel().side;
  TopoDS_Face shape = ZavFaceOf(*face);
  if (side == 1) shape.Reverse();
  return shape;
}

// An orientation of 2 is taken to mean that the edge does not bound the face.
bool BoundsBoth(const ZavEdge* edge, const ZavFace* face1, const ZavFace* face2) {
  return edge && face1 && face2 && edge->GetOrientationOn(face1) != 2 && edge->GetOrientationOn(face2) != 2;
}

}  // namespace

void TopologicalBasic::GetBnddFaces(const ZavEdge* edge, const ZavBody* body, ZavListPtrZavFace& faces) {
  if (body) body->GetBnddFaces(edge, faces);
}

void TopologicalBasic::GetBnddCells(const ZavCell* cell, const ZavBody* body, ZavListPtrZavCell& cells) {
  if (body) body->GetBoundedCells(cell, cells);
}

void TopologicalBasic::GetCommonBorderCells(const ZavCell* a, const ZavCell* b, ZavListPtrZavCell& cells) {
  if (!a || !b) return;
  ZavListPtrZavCell ofA, ofB;
  // Both are asked for the same dimension: two faces yield their shared edges, two edges their
  // shared vertices.
  a->GetCells(a->GetDimension() - 1, ofA);
  b->GetCells(a->GetDimension() - 1, ofB);
  cells.Append(ofA.Intersection(ofB));
}

// Whether two faces of a skin, whose sides no solid tells, lie with opposite ones up: then both run the same way along
// their common edge.
static bool FaceOppositeWays(const ZavEdge* edge, const ZavFace* face1, const ZavFace* face2) {
  const auto isUnknown = [](const ZavCell* face) { return face->GetKernel().side == 0; };
  return isUnknown(face1) && isUnknown(face2) && edge->GetOrientationOn(face1) == edge->GetOrientationOn(face2);
}

// Between faces that are known to meet there: large ones take long to search for an edge.
static ZavTopSharpness SharpnessBetween(const ZavEdge* edge, const ZavFace* face1, const ZavFace* face2,
                                        const ZavShell* shell, double angle) {
  TopoDS_Face second = OrientedFace(face2, shell);
  // Neighbours with matching normals run along their common edge in opposite directions. With both
  // sides unknown, orientations 1 and 1 turn the second face over, 1 and -1 leave it.
  if (!shell && FaceOppositeWays(edge, face1, face2)) second.Reverse();
  switch (KindOfEdge(ZavEdgeOf(*edge), OrientedFace(face1, shell), second, angle)) {
    case EdgeKind::Smooth:
      return {ZavTopSharpness::Smooth, 0};
    case EdgeKind::Convex:
      return {ZavTopSharpness::Sharp, 1};
    case EdgeKind::Concave:
      return {ZavTopSharpness::Sharp, -1};
    case EdgeKind::Mixed:
      break;
  }
  // A mixed edge counts as sharp without a sign, where 1 is convex and -1 concave.
  return {ZavTopSharpness::Sharp, 0};
}

ZavTopSharpness TopologicalBasic::GetGlobalSharpness(const ZavEdge* edge, const ZavFace* face1, const ZavFace* face2,
                                                     const ZavShell* shell, double angle) {
  return BoundsBoth(edge, face1, face2) ? SharpnessBetween(edge, face1, face2, shell, angle) : ZavTopSharpness();
}

ZavTopSharpness TopologicalBasic::GetGlobalSharpness(const ZavEdge* edge, const ZavBody* body, double angle) {
  ZavListPtrZavFace faces;
  GetBnddFaces(edge, body, faces);
  // Exactly two faces are needed: a free border has one, and where three meet there is no single
  // answer. They were found through the edge, so the search in BoundsBoth is spared.
  return faces.Size() == 2 ? SharpnessBetween(edge, faces[1], faces[2], body->GetShell(faces[1]), angle)
                           : ZavTopSharpness();
}

bool TopologicalBasic::GetAngle(const ZavEdge* edge, const ZavFace* face1, const ZavFace* face2, double curveParameter,
                                double& angle, const ZavShell* shell) {
  if (!BoundsBoth(edge, face1, face2)) return false;
  // The sign is dropped, so convex and concave edges that bend equally give the same angle.
  angle = std::abs(BendAt(ZavEdgeOf(*edge), OrientedFace(face1, shell), OrientedFace(face2, shell), curveParameter));
  return true;
}

bool TopologicalBasic::IsSmoothEdge(const ZavSoftwareConfiguration*, const ZavEdge* edge, const ZavFace* face,
                                    const ZavBody* body) {
  const ZavFace* across = edge && body ? body->GetAdjacentFace(face, edge) : nullptr;
  return across && GetGlobalSharpness(edge, face, across, body->GetShell(face)).IsSmooth();
}

int TopologicalBasic::CheckTangencyContinuity(const ZavEdge* edge1, const ZavEdge* edge2, const ZavVertex* vertex,
                                              double angle) {
  if (!edge1 || !edge2 || !vertex) return 0;
  const auto away = [&](const ZavEdge* edge, ZavMathVector& direction) {
    if (vertex != edge->GetStartVertex() && vertex != edge->GetEndVertex()) return false;
    if (!edge->GetTangentAtVertex(vertex, direction)) return false;
    // Turned round at the end vertex, so that both directions lead from the vertex into their
    // edge.
    if (vertex == edge->GetEndVertex()) direction = -direction;
    return true;
  };
  ZavMathVector direction1, direction2;
  if (!away(edge1, direction1) || !away(edge2, direction2)) return 0;
  // Edges that continue each other leave the vertex in opposite directions. For (0,0) to (1,0) and
  // on to (2,0) these are (-1,0) and (1,0); negating the second gives angle 0 and result 2. A
  // corner beyond the tolerance gives 1, and 0 means that nothing could be compared.
  return direction1.GetAngleTo(-direction2) <= angle ? 2 : 1;
}

void TopologicalBasic::GetSmoothSkins(const ZavListPtrZavFace& faces, const ZavBody* body,
                                      std::vector<ZavListPtrZavFace>& skins) {
  if (!body) return;
  const ZavFaceHashTable allowed(faces);
  ZavFaceHashTable done;
  for (ZavFace* seed : faces) {
    if (!done.Insert(seed)) continue;
    ZavListPtrZavFace skin{seed};
    // The skin grows while it is walked, so smoothness passes on: if A runs into B and B into C,
    // all three share a skin even where A and C do not touch.
    for (int i = 1; i <= skin.Size(); ++i) {
      ZavFace* face = skin[i];
      ZavListPtrZavCell edges;
      face->GetCells(1, edges);
      for (ZavCell* edge : edges) {
        ZavFace* across = body->GetAdjacentFace(face, edge->GetAsEdge());
        // Faces outside the list stop the walk. These lookups come before the sharpness test,
        // which has to work on geometry.
        if (!across || !allowed.Contains(across) || done.Contains(across)) continue;
        if (!GetGlobalSharpness(edge->GetAsEdge(), face, across, body->GetShell(face)).IsSmooth()) continue;
        // Marked as soon as it is found, so that a face reached over several edges is added once.
        done.Insert(across);
        skin.Append(across);
      }
    }
    skins.push_back(skin);
  }
}

double TopologicalBasic::GetGeometryOn(const ZavVertex* vertex, const ZavEdge* edge) {
  // Without an edge the answer is 0, which can also be a real parameter.
  return edge ? edge->GetParamOfVertex(vertex) : 0;
}
