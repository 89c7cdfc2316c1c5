#include "ZavRiloShapeUtilities.h"

#include <algorithm>
#include <limits>

#include "TopologicalBasic.h"
#include "ZavCellManifoldGroup.h"
#include "ZavCellManifoldsManager.h"
#include "ZavEdgeChain.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavfynBodyUtil.h"

using Utilities = ZavRiloShapeUtilities;

namespace {

// Appends objects that the list did not get through this appender yet.
template <class T>
class Appender {
 public:
  explicit Appender(ZavListPtr<T>& list) : _List(list), _Seen(list) {}
  void Ignore(const ZavListPtr<T>& objects) { _Seen.Insert(objects); }
  void operator()(T* object) {
    if (object && _Seen.Insert(object)) _List.Append(object);
  }
  void operator()(const ZavListPtr<T>& objects) {
    for (T* object : objects) (*this)(object);
  }

 private:
  ZavListPtr<T>& _List;
  ZavHashTable<T> _Seen;
};

template <class T>
void AppendOnce(ZavListPtr<T>& list, const ZavListPtr<T>& objects) {
  Appender<T> append(list);
  append(objects);
}

template <class T>
ZavListPtr<T> BoundaryOf(const ZavCell* cell, int dimension) {
  ZavListPtrZavCell cells;
  if (cell) cell->GetCells(dimension, cells);
  ZavListPtr<T> typed;
  for (ZavCell* each : cells) typed.Append(static_cast<T*>(each));
  return typed;
}

ZavListPtrZavEdge EdgesOf(const ZavFace* face) {
  return BoundaryOf<ZavEdge>(face, 1);
}

// Each edge of the faces with those of the faces that it bounds, in the order in which the loops name them.
using EdgeUses = ZavHoxHashTableWithAssoc<ZavEdge, ZavListPtrZavFace>;
EdgeUses UsesOf(const ZavListPtrZavFace& faces) {
  EdgeUses uses;
  ZavFaceHashTable seen;
  for (ZavFace* face : faces)
    if (face && seen.Insert(face))
      for (ZavEdge* edge : EdgesOf(face)) uses[edge].Append(face);
  return uses;
}

using VertexUses = ZavHoxHashTableWithAssoc<ZavVertex, ZavListPtrZavEdge>;
VertexUses UsesOf(const ZavListPtrZavEdge& edges) {
  VertexUses uses;
  ZavEdgeHashTable seen;
  for (ZavEdge* edge : edges) {
    if (!edge || !seen.Insert(edge)) continue;
    for (ZavVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()})
      if (end) uses[end].Append(edge);
  }
  return uses;
}

// Walks from cell to cell over the cells that `around` gives, in the order of discovery.
template <class T, class Around>
ZavListPtr<T> Reach(const ZavListPtr<T>& seeds, Around around) {
  ZavListPtr<T> reached;
  Appender<T> append(reached);
  append(seeds);
  for (int i = 1; i <= reached.Size(); ++i) around(reached[i], append);
  return reached;
}

template <class T>
std::vector<ZavListPtr<T>> GroupsOf(ZavListPtr<T> cells) {
  cells.RemoveNulls();
  cells.RemoveDuplicates();
  std::vector<ZavListPtr<T>> groups;
  for (const std::vector<int>& set : ZavBody::ConnectedSets(cells)) {
    groups.emplace_back();
    for (const int i : set) groups.back().Append(cells[i + 1]);
  }
  return groups;
}

bool HasSharpness(const ZavEdge* edge, const ZavBody* body, short sharpness) {
  return TopologicalBasic::GetGlobalSharpness(edge, body).GetKind() == sharpness;
}

void KeepSharpness(ZavListPtrZavEdge from, const ZavBody* body, short sharpness, ZavListPtrZavEdge& edges) {
  Appender<ZavEdge> append(edges);
  for (ZavEdge* edge : from)
    if (HasSharpness(edge, body, sharpness)) append(edge);
}

}  // namespace

// --- Lists ------------------------------------------------------------------------------------------------------

template <class T>
static void Collect(const ZavListPtrZavGeometry& objects, ZavListPtr<T>& cells) {
  Appender<T> append(cells);
  const auto take = [&](auto& self, ZavGeometry* object) -> void {
    append(ZavCast<T>(object));
    if (const auto* manifold = ZavCast<ZavCellManifold>(object))
      for (ZavCell* cell : manifold->GetCells()) self(self, cell);
    if (const auto* feature = ZavCast<ZavDeclarativeManifold>(object))
      for (ZavCellManifold* manifold : feature->GetCellManifolds()) self(self, manifold);
    if (const auto* group = ZavCast<ZavCellManifoldGroup>(object))
      for (ZavCellManifold* manifold : group->GetCellManifolds()) self(self, manifold);
  };
  for (ZavGeometry* object : objects) take(take, object);
}

void Utilities::GetFaces(const ZavListPtrZavGeometry& objects, ZavListPtrZavFace& faces) {
  Collect(objects, faces);
}
void Utilities::GetEdges(const ZavListPtrZavGeometry& objects, ZavListPtrZavEdge& edges) {
  Collect(objects, edges);
}
void Utilities::GetVertices(const ZavListPtrZavGeometry& objects, ZavListPtrZavVertex& vertices) {
  Collect(objects, vertices);
}
void Utilities::GetCells(const ZavListPtrZavGeometry& objects, ZavListPtrZavCell& cells) {
  Collect(objects, cells);
}

void Utilities::GetEdgesFromFaces(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges) {
  Appender<ZavEdge> append(edges);
  for (const ZavFace* face : faces) append(EdgesOf(face));
}

void Utilities::GetVerticesFromEdges(const ZavListPtrZavEdge& edges, ZavListPtrZavVertex& vertices) {
  Appender<ZavVertex> append(vertices);
  for (const ZavEdge* edge : edges)
    if (edge) append(edge->GetStartVertex()), append(edge->GetEndVertex());
}

void Utilities::GetVerticesFromFace(const ZavFace* face, ZavListPtrZavVertex& vertices) {
  AppendOnce<ZavVertex>(vertices, BoundaryOf<ZavVertex>(face, 0));
}

void Utilities::GetEdgeFromOuterLoop(const ZavFace* face, ZavListPtrZavEdge& edges) {
  if (face) face->GetLoopEdges(1, edges);
}

bool Utilities::AreAllEdgesContainedInList(const ZavListPtrZavEdge& edges, const ZavListPtrZavEdge& list) {
  return edges.Difference(list).IsEmpty();
}

bool Utilities::IsInside(const ZavListPtrZavCell& cells, const ZavBody* body) {
  return body && std::all_of(cells.begin(), cells.end(), [&](const ZavCell* cell) { return body->Contains(cell); });
}

void Utilities::SelectFacesFromBody(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavFace& inBody) {
  Appender<ZavFace> append(inBody);
  for (ZavFace* face : faces)
    if (face && body && body->Contains(face)) append(face);
}

// --- Around cells of a body -------------------------------------------------------------------------------------

void Utilities::GetAdjacentFaces(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavFace& faces) {
  if (!body) return;
  Appender<ZavFace> append(faces);
  ZavListPtrZavFace given;
  GetFaces(cells, given);
  append.Ignore(given);
  for (const ZavCell* cell : cells) {
    if (!cell) continue;
    ZavListPtrZavEdge edges;
    if (cell->GetDimension() == 0) body->GetEdgesAround(static_cast<const ZavVertex*>(cell), edges);
    if (cell->GetDimension() == 1) edges.Append(const_cast<ZavCell*>(cell)->GetAsEdge());
    if (cell->GetDimension() == 2) edges = EdgesOf(static_cast<const ZavFace*>(cell));
    for (const ZavEdge* edge : edges) {
      ZavListPtrZavFace around;
      body->GetBnddFaces(edge, around);
      append(around);
    }
  }
}

void Utilities::GetAdjacentFaces(const ZavCell* cell, const ZavBody* body, ZavListPtrZavFace& faces) {
  GetAdjacentFaces(ZavListPtrZavCell{const_cast<ZavCell*>(cell)}, body, faces);
}

void Utilities::GetAdjacentEdges(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavEdge& edges) {
  if (!body) return;
  Appender<ZavEdge> append(edges);
  ZavListPtrZavEdge given;
  GetEdges(cells, given);
  append.Ignore(given);
  for (ZavCell* cell : cells) {
    ZavListPtrZavVertex vertices = BoundaryOf<ZavVertex>(cell, 0);
    if (ZavVertex* vertex = ZavCast<ZavVertex>(cell)) vertices.Append(vertex);
    for (const ZavVertex* vertex : vertices) {
      ZavListPtrZavEdge around;
      body->GetEdgesAround(vertex, around);
      append(around);
    }
  }
}

void Utilities::GetAdjacentEdges(const ZavCell* cell, const ZavBody* body, ZavListPtrZavEdge& edges) {
  GetAdjacentEdges(ZavListPtrZavCell{const_cast<ZavCell*>(cell)}, body, edges);
}

void Utilities::GetConnectedFaces(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavFace& connected) {
  ZavListPtrZavCell corners;
  for (const ZavFace* face : faces) corners.Append(BoundaryOf<ZavCell>(face, 0));
  corners.RemoveDuplicates();
  ZavListPtrZavFace around;
  GetAdjacentFaces(corners, body, around);
  Appender<ZavFace> append(connected);
  append.Ignore(faces);
  append(around);
}

void Utilities::GetCellsEntireNBH(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavCell& around) {
  if (!body) return;
  ZavListPtrZavFace faces;
  ZavListPtrZavEdge edges;
  GetEdges(cells, edges);
  ZavListPtrZavCell corners;
  GetCells(cells, corners);
  for (const ZavCell* cell : cells) corners.Append(BoundaryOf<ZavCell>(cell, 0));
  GetAdjacentFaces(corners, body, faces);
  GetAdjacentEdges(corners, body, edges);
  Appender<ZavCell> append(around);
  append.Ignore(cells);
  append(faces);
  append(edges);
}

void Utilities::GetConnectedFacesProvidedSharpness(const ZavListPtrZavFace& faces, const ZavBody* body, short sharpness,
                                                   ZavListPtrZavFace& connected) {
  if (!body) return;
  Appender<ZavFace> append(connected);
  append.Ignore(faces);
  for (const ZavFace* face : faces)
    for (const ZavEdge* edge : EdgesOf(face))
      if (HasSharpness(edge, body, sharpness)) append(body->GetAdjacentFace(face, edge));
}

void Utilities::GetAllConnectedFacesProvidedSharpness(const ZavListPtrZavFace& faces, const ZavBody* body,
                                                      short sharpness, ZavListPtrZavFace& connected) {
  const ZavListPtrZavFace all = Reach<ZavFace>(faces, [&](ZavFace* face, auto& append) {
    ZavListPtrZavFace next;
    GetConnectedFacesProvidedSharpness({face}, body, sharpness, next);
    append(next);
  });
  AppendOnce<ZavFace>(connected, all.Difference(faces));
}

// --- Borders of a set of faces ----------------------------------------------------------------------------------

void Utilities::GetBorders(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges, ZavListPtrZavFace* faceOfEdge) {
  for (const auto& [edge, uses] : UsesOf(faces)) {
    if (uses.Size() != 1) continue;
    edges.Append(edge);
    if (faceOfEdge) faceOfEdge->Append(uses[1]);
  }
}

void Utilities::GetSharpBorders(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges) {
  ZavListPtrZavEdge borders;
  GetBorders(faces, borders);
  KeepSharpness(borders, body, ZavTopSharpness::Sharp, edges);
}

void Utilities::GetInternalEdges(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges) {
  for (const auto& [edge, uses] : UsesOf(faces))
    if (uses.Size() > 1) edges.Append(edge);
}

void Utilities::GetInternalSharpEdges(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges) {
  ZavListPtrZavEdge internal;
  GetInternalEdges(faces, internal);
  KeepSharpness(internal, body, ZavTopSharpness::Sharp, edges);
}

void Utilities::GetInternalSmoothEdges(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges) {
  ZavListPtrZavEdge internal;
  GetInternalEdges(faces, internal);
  KeepSharpness(internal, body, ZavTopSharpness::Smooth, edges);
}

void Utilities::GetCommonBoundingEdges(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, ZavListPtrZavEdge& edges,
                                       ZavListPtrZavFace* facesOfA, ZavListPtrZavFace* facesOfB) {
  const EdgeUses usesOfB = UsesOf(b);
  for (const auto& [edge, uses] : UsesOf(a)) {
    const ZavListPtrZavFace* others = usesOfB.Find(edge);
    if (!others) continue;
    edges.Append(edge);
    if (facesOfA) facesOfA->Append(uses[1]);
    // Where the sets overlap, the face on the other side tells more than the same one twice.
    if (facesOfB) facesOfB->Append(others->Size() > 1 && (*others)[1] == uses[1] ? (*others)[2] : (*others)[1]);
  }
}

void Utilities::GetCommonVertices(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b,
                                  ZavListPtrZavVertex& vertices) {
  ZavListPtrZavVertex ofA, ofB;
  for (const ZavFace* face : a) GetVerticesFromFace(face, ofA);
  for (const ZavFace* face : b) GetVerticesFromFace(face, ofB);
  AppendOnce<ZavVertex>(vertices, ofA.Intersection(ofB));
}

// --- Free borders of a skin -------------------------------------------------------------------------------------

bool Utilities::IsBorderEdge(const ZavEdge* edge, const ZavBody* body) {
  ZavListPtrZavFace faces;
  if (body) body->GetBnddFaces(edge, faces);
  return faces.Size() == 1;
}

bool Utilities::IsBorderVertex(const ZavVertex* vertex, const ZavBody* body) {
  ZavListPtrZavEdge edges;
  if (body) body->GetEdgesAround(vertex, edges);
  return std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) { return IsBorderEdge(edge, body); });
}

void Utilities::GetFreeBorderEdges(const ZavListPtrZavEdge& among, const ZavBody* body, ZavListPtrZavEdge& edges) {
  Appender<ZavEdge> append(edges);
  for (ZavEdge* edge : among)
    if (IsBorderEdge(edge, body)) append(edge);
}

void Utilities::GetFreeBorderEdges(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges) {
  ZavListPtrZavEdge all;
  GetEdgesFromFaces(faces, all);
  GetFreeBorderEdges(all, body, edges);
}

void Utilities::GetBorderEdgeList(const ZavBody* body, ZavListPtrZavEdge& edges) {
  if (!body) return;
  ZavListPtrZavEdge all;
  body->GetAllEdges(all);
  GetFreeBorderEdges(all, body, edges);
}

bool Utilities::IsFreeBorderFaces(const ZavListPtrZavFace& faces, const ZavBody* body) {
  ZavListPtrZavEdge edges;
  GetFreeBorderEdges(faces, body, edges);
  return !edges.IsEmpty();
}

bool Utilities::IsClosedSkin(const ZavBody* body) {
  if (!body || !body->IsSurfacic()) return false;
  ZavListPtrZavEdge edges;
  GetBorderEdgeList(body, edges);
  return edges.IsEmpty();
}

// --- Connected sets ---------------------------------------------------------------------------------------------

bool Utilities::AreConnected(const ZavCell* a, const ZavCell* b) {
  if (!a || !b || a == b) return false;
  const auto withBoundary = [](const ZavCell* cell) {
    ZavListPtrZavCell cells{const_cast<ZavCell*>(cell)};
    for (int dimension = cell->GetDimension() - 1; dimension >= 0; --dimension) cell->GetCells(dimension, cells);
    return cells;
  };
  return HaveCommonElements(withBoundary(a), withBoundary(b));
}

bool Utilities::AreConnected(const ZavFace* face, const ZavListPtrZavFace& faces) {
  ZavListPtrZavEdge edges;
  GetCommonBoundingEdges({const_cast<ZavFace*>(face)}, faces.Difference({const_cast<ZavFace*>(face)}), edges);
  return !edges.IsEmpty();
}

void Utilities::PropagateFacesAmongFaces(const ZavListPtrZavFace& seeds, const ZavListPtrZavFace& among,
                                         ZavListPtrZavFace& reached, const ZavListPtrZavEdge& barriers) {
  const EdgeUses uses = UsesOf(among);
  const ZavEdgeHashTable closed(barriers);
  AppendOnce<ZavFace>(reached, Reach<ZavFace>(seeds, [&](ZavFace* face, auto& append) {
                        for (const ZavEdge* edge : EdgesOf(face))
                          if (const ZavListPtrZavFace* next = uses.Find(edge); next && !closed.Contains(edge))
                            append(*next);
                      }));
}

void Utilities::PropagateEdgesAmongEdges(const ZavListPtrZavEdge& seeds, const ZavListPtrZavEdge& among,
                                         ZavListPtrZavEdge& reached) {
  const VertexUses uses = UsesOf(among);
  AppendOnce<ZavEdge>(reached, Reach<ZavEdge>(seeds, [&](ZavEdge* edge, auto& append) {
                        for (const ZavVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()})
                          if (const ZavListPtrZavEdge* next = uses.Find(end)) append(*next);
                      }));
}

void Utilities::GetGroupsOfConnexFaces(const ZavListPtrZavFace& faces, std::vector<ZavListPtrZavFace>& groups) {
  for (auto& group : GroupsOf(faces)) groups.push_back(std::move(group));
}

void Utilities::GetGroupsOfConnexEdges(const ZavListPtrZavEdge& edges, std::vector<ZavListPtrZavEdge>& groups) {
  for (auto& group : GroupsOf(edges)) groups.push_back(std::move(group));
}

bool Utilities::AreAllEdgesConnected(const ZavListPtrZavEdge& edges) {
  return GroupsOf(edges).size() == 1;
}

// --- Chains of edges --------------------------------------------------------------------------------------------

bool Utilities::OrderPseudoWireEdges(const ZavListPtrZavEdge& edges, ZavListPtrZavEdge& ordered, ZavVertex** first,
                                     ZavVertex** last) {
  const ZavEdgeChain chain(edges);
  ordered.Append(chain.GetEdges());
  if (first) *first = chain.GetStart();
  if (last) *last = chain.GetEnd();
  return chain.IsChain();
}

void Utilities::GetExtremities(const ZavListPtrZavEdge& edges, ZavListPtrZavVertex& vertices,
                               ZavListPtrZavEdge* endEdges) {
  for (const auto& [vertex, uses] : UsesOf(edges)) {
    if (uses.Size() != 1) continue;
    vertices.Append(vertex);
    if (endEdges) endEdges->Append(uses[1]);
  }
}

void Utilities::PropagateEdge(const ZavListPtrZavEdge& edges, const ZavBody* body, ZavListPtrZavEdge& chain,
                              const ZavListPtrZavEdge& limits) {
  if (!body) return;
  AppendOnce<ZavEdge>(chain, Reach<ZavEdge>(edges, [&](ZavEdge* edge, auto& append) {
                        for (const ZavVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
                          ZavListPtrZavEdge around;
                          body->GetEdgesAround(end, around);
                          for (ZavEdge* next : around)
                            if (next != edge && !limits.Contains(next) &&
                                TopologicalBasic::CheckTangencyContinuity(edge, next, end) == 2 &&
                                HasSharpness(next, body, ZavTopSharpness::Sharp))
                              append(next);
                        }
                      }));
}

int Utilities::GetEdgeContinuity(const ZavEdge* edge, const ZavBody* body) {
  return TopologicalBasic::GetGlobalSharpness(edge, body).GetKind();
}

int Utilities::GetFrontierContinuity(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, const ZavBody* body) {
  ZavListPtrZavEdge edges;
  GetCommonBoundingEdges(a, b, edges);
  if (edges.IsEmpty()) return 0;
  const bool smooth = std::all_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
    return HasSharpness(edge, body, ZavTopSharpness::Smooth);
  });
  return smooth ? 2 : 1;
}

// --- Geometry ---------------------------------------------------------------------------------------------------

ZavSurface* Utilities::RetrieveUnderlyingSurface(const ZavFace* face) {
  ZavSurface* surface = face ? face->GetSurface() : nullptr;
  return surface ? surface->GetBasicSurface() : nullptr;
}

void Utilities::GetFacesFromSurface(const ZavSurface* surface, const ZavBody* body, ZavListPtrZavFace& faces) {
  if (!surface || !body) return;
  ZavListPtrZavFace all;
  body->GetAllFaces(all);
  Appender<ZavFace> append(faces);
  for (ZavFace* face : all)
    if (face->GetSurface() && face->GetSurface()->IsSameAs(surface)) append(face);
}

void Utilities::GroupFacesBySurface(const ZavListPtrZavFace& faces, std::vector<ZavListPtrZavFace>& groups) {
  std::vector<ZavListPtrZavFace> found;
  for (ZavFace* face : faces) {
    const ZavSurface* surface = RetrieveUnderlyingSurface(face);
    if (!surface) continue;
    const auto group = std::find_if(found.begin(), found.end(), [&](const ZavListPtrZavFace& each) {
      return RetrieveUnderlyingSurface(each[1])->IsSameAs(surface);
    });
    if (group == found.end())
      found.push_back({face});
    else
      group->AppendIfAbsent(face);
  }
  groups.insert(groups.end(), found.begin(), found.end());
}

bool Utilities::OnlyOnOnePlaneBody(const ZavBody* body) {
  if (!body) return false;
  ZavListPtrZavFace faces;
  body->GetAllFaces(faces);
  const ZavSurface* plane = faces.IsEmpty() ? nullptr : faces[1]->GetSurface();
  ZavMathPlane unused;
  return plane && plane->GetPlane(unused) && std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
           return face->GetSurface() && face->GetSurface()->IsSameAs(plane);
         });
}

bool Utilities::GetCircle(const ZavEdge* edge, ZavMathCircle& circle) {
  const ZavCurve* curve = edge ? edge->GetCurve() : nullptr;
  return curve && curve->GetCircle(circle);
}

bool Utilities::EvalAverageNormal(const ZavListPtrZavFace& faces, const ZavBody* body, ZavMathVector& normal,
                                  ZavMathPoint& point) {
  ZavMathVector sum, centre;
  double area = 0;
  for (const ZavFace* face : faces) {
    if (!face || !body) continue;
    const ZavSurParam at = face->GetInnerParam();
    ZavMathVector outward;
    if (!body->GetOutwardNormal(face, at, outward)) continue;
    const double weight = face->GetArea();
    sum += outward * weight;
    centre += (face->GetSurface()->EvalPoint(at) - ZavMathPoint()) * weight;
    area += weight;
  }
  if (area <= 0) return false;
  point = ZavMathPoint() + centre / area;
  if (sum.Norm() < 1e-9 * area) return false;
  normal = sum.Normalized();
  return true;
}

ZavMathPoint Utilities::EstimateBodyCenterThroughFaceCenter(const ZavBody* body) {
  ZavListPtrZavFace faces;
  if (body) body->GetAllFaces(faces);
  ZavMathVector sum;
  for (const ZavFace* face : faces) sum += face->GetInnerPoint() - ZavMathPoint();
  return faces.IsEmpty() ? ZavMathPoint() : ZavMathPoint() + sum / faces.Size();
}

void Utilities::GetImpactedByBBFaceList(const ZavBody* body, const ZavMathBox& box, ZavListPtrZavFace& faces) {
  if (!body) return;
  ZavListPtrZavFace all;
  body->GetAllFaces(all);
  Appender<ZavFace> append(faces);
  for (ZavFace* face : all)
    if (face->GetBoundingBox().IsIntersecting(box)) append(face);
}

double Utilities::CalculateLengthOfFeatureAlongAnAxis(const ZavListPtrZavFace& faces, const ZavMathLine& line,
                                                      ZavMathPoint& low) {
  double from = std::numeric_limits<double>::max(), to = -from;
  for (const ZavFace* face : faces) {
    double faceFrom, faceTo;
    if (!face || !face->GetExtentAlong(line.GetDirection(), faceFrom, faceTo)) continue;
    from = std::min(from, faceFrom);
    to = std::max(to, faceTo);
  }
  if (from > to) return 0;
  const double origin = (line.GetOrigin() - ZavMathPoint()).Dot(line.GetDirection());
  low = line.EvalPoint(from - origin);
  return to - from;
}

// --- What faces mean --------------------------------------------------------------------------------------------

void Utilities::GetDeclManifolds(const ZavListPtrZavGeometry& objects, const ZavLiveBody* liveBody,
                                 ZavListPtrZavDeclarativeManifold& features) {
  Appender<ZavDeclarativeManifold> append(features);
  for (ZavGeometry* object : objects) {
    if (const auto* manifold = ZavCast<ZavCellManifold>(object)) append(manifold->GetDeclarativeManifold());
    if (const auto* cell = ZavCast<ZavCell>(object); cell && liveBody) append(liveBody->GetDeclarativeManifold(cell));
  }
}

void Utilities::GetContManifolds(const ZavListPtrZavCellManifold& manifolds,
                                 ZavListPtrZavDeclarativeManifold& features) {
  ZavListPtrZavDeclarativeManifold all;
  GetDeclManifolds(manifolds, nullptr, all);
  Appender<ZavDeclarativeManifold> append(features);
  for (ZavDeclarativeManifold* feature : all)
    if (feature->IsContextual()) append(feature);
}

void Utilities::GetDependencies(const ZavListPtrZavCellManifold& manifolds, const ZavLiveBody* liveBody,
                                ZavListPtrZavDeclarativeManifold& features) {
  ZavListPtrZavDeclarativeManifold all;
  if (liveBody) liveBody->GetDeclarativeManifolds(all);
  Appender<ZavDeclarativeManifold> append(features);
  for (ZavDeclarativeManifold* feature : all) {
    ZavListPtrZavCellManifold context;
    feature->GetContextCellManifolds(context);
    if (HaveCommonElements(context, manifolds)) append(feature);
  }
}

void Utilities::SortManifolds(const ZavListPtrZavManifold& manifolds, ZavListPtrZavDeclarativeManifold& features,
                              ZavListPtr<ZavCellManifoldGroup>& groups) {
  Appender<ZavDeclarativeManifold> appendFeature(features);
  Appender<ZavCellManifoldGroup> appendGroup(groups);
  for (ZavManifold* manifold : manifolds) {
    appendFeature(ZavCast<ZavDeclarativeManifold>(manifold));
    appendGroup(ZavCast<ZavCellManifoldGroup>(manifold));
  }
}

static void KeepKinds(const ZavListPtrZavManifold& manifolds, std::initializer_list<int> kinds,
                      ZavListPtrZavDeclarativeManifold& features) {
  Appender<ZavDeclarativeManifold> append(features);
  for (ZavManifold* manifold : manifolds)
    for (const int kind : kinds)
      if (manifold && manifold->IsATypeOf(kind)) append(ZavCast<ZavDeclarativeManifold>(manifold));
}

void Utilities::GetFilletsManifold(const ZavListPtrZavManifold& manifolds, ZavListPtrZavDeclarativeManifold& fillets) {
  KeepKinds(manifolds, {ZavTypeId_BoneFillet, ZavTypeId_JointFillet}, fillets);
}
void Utilities::GetChamfersManifold(const ZavListPtrZavManifold& manifolds,
                                    ZavListPtrZavDeclarativeManifold& chamfers) {
  KeepKinds(manifolds, {ZavTypeId_BoneChamfer}, chamfers);
}
void Utilities::GetDraftsManifold(const ZavListPtrZavManifold& manifolds, ZavListPtrZavDeclarativeManifold& drafts) {
  KeepKinds(manifolds, {ZavTypeId_DraftManifold}, drafts);
}

void Utilities::GetGroupsOfConnexCellManifolds(const ZavListPtrZavCellManifold& manifolds,
                                               std::vector<ZavListPtrZavCellManifold>& groups) {
  ZavListPtrZavFace faces;
  GetFaces(manifolds, faces);
  for (const ZavListPtrZavFace& set : GroupsOf(faces)) {
    const ZavFaceHashTable members(set);
    ZavListPtrZavCellManifold group;
    for (ZavCellManifold* manifold : manifolds) {
      ZavListPtrZavFace own;
      GetFaces({manifold}, own);
      // The pieces of one manifold need not touch each other: it goes where its first face is.
      if (!own.IsEmpty() && members.Contains(own[1])) group.AppendIfAbsent(manifold);
    }
    if (!group.IsEmpty()) groups.push_back(group);
  }
}

void Utilities::ExtendTroughDeclarativeManifolds(const ZavListPtrZavFace& faces, const ZavLiveBody* liveBody,
                                                 ZavListPtrZavFace& extended) {
  ZavListPtrZavDeclarativeManifold features;
  GetDeclManifolds(faces, liveBody, features);
  AppendOnce<ZavFace>(extended, faces);
  GetFaces(features, extended);
}

void Utilities::GetNeighboorFaceListThrowRibbons(const ZavListPtrZavFace& faces, const ZavLiveBody* liveBody,
                                                 ZavListPtrZavFace& neighbours, ZavListPtrZavFace* ribbons) {
  if (!liveBody) return;
  const auto ribbonOf = [&](const ZavFace* face) -> const ZavDeclarativeManifold* {
    const ZavDeclarativeManifold* feature = liveBody->GetDeclarativeManifold(face);
    const bool is = feature && (feature->IsATypeOf(ZavTypeId_BoneFillet) || feature->IsATypeOf(ZavTypeId_JointFillet) ||
                                feature->IsATypeOf(ZavTypeId_BoneChamfer));
    return is ? feature : nullptr;
  };
  ZavListPtrZavFace adjacent;
  GetAdjacentFaces(ZavListPtrZavCell(faces), liveBody->GetBody(), adjacent);
  Appender<ZavFace> append(neighbours);
  append.Ignore(faces);
  for (ZavFace* face : adjacent) {
    const ZavDeclarativeManifold* ribbon = ribbonOf(face);
    if (!ribbon) {
      append(face);
      continue;
    }
    if (ribbons) ribbons->AppendIfAbsent(face);
    // What it rests on, on both sides; a corner rests on ribbons only.
    ZavListPtrZavCellManifold context;
    ZavListPtrZavFace supports;
    ribbon->GetContextCellManifolds(context);
    GetFaces(context, supports);
    for (ZavFace* support : supports)
      if (!ribbonOf(support)) append(support);
  }
}

void Utilities::GetPathFaceListThrowRibbons(const ZavListPtrZavFace& from, const ZavListPtrZavFace& to,
                                            const ZavLiveBody* liveBody, ZavListPtrZavFace& path) {
  ZavListPtrZavFace besideFrom, besideTo;
  GetNeighboorFaceListThrowRibbons(from, liveBody, besideFrom);
  GetNeighboorFaceListThrowRibbons(to, liveBody, besideTo);
  path.AppendIfAbsent(besideFrom.Intersection(besideTo));
}

ZavCellManifold* Utilities::GetImageCellManifold(ZavCellManifold* manifold, const ZavHoxJournalList* journal) {
  ZavListPtrZavGeometry images;
  if (manifold && journal) journal->FindLasts(manifold, images);
  return images.Size() == 1 ? ZavCast<ZavCellManifold>(images[1]) : nullptr;
}

void Utilities::FollowDeclarativeManifolds(const ZavListPtrZavDeclarativeManifold& features, const ZavLiveBody* to,
                                           const ZavHoxJournalList* journal, ZavListPtrZavDeclarativeManifold& images) {
  if (!to) return;
  Appender<ZavDeclarativeManifold> append(images);
  for (const ZavDeclarativeManifold* feature : features) {
    if (!feature) continue;
    for (ZavCellManifold* manifold : feature->GetCellManifolds()) {
      ZavListPtrZavGeometry lasts;
      if (journal) journal->FindLasts(manifold, lasts);
      if (lasts.IsEmpty()) lasts.Append(manifold);  // perhaps shared by both
      for (ZavGeometry* last : lasts)
        if (const auto* image = ZavCast<ZavCellManifold>(last); image && to->Contains(image))
          append(image->GetDeclarativeManifold());
    }
  }
}

void Utilities::CreateJournalOfCellManifoldsFromJournalOfCells(const ZavHoxJournalList* cellJournal,
                                                               const ZavListPtrZavBody& from, const ZavBody* to,
                                                               ZavHoxJournalList* manifoldJournal) {
  if (!cellJournal || !manifoldJournal) return;
  const auto manifoldsOf = [](const ZavListPtrZavGeometry& objects, const ZavListPtrZavBody& bodies) {
    ZavListPtrZavGeometry manifolds;
    for (ZavGeometry* object : objects)
      for (const ZavBody* body : bodies) {
        const ZavLiveBody* live = ZavLiveBody::GetLiveBody(body);
        ZavCellManifold* manifold = live ? live->GetCellManifold(ZavCast<ZavCell>(object)) : nullptr;
        if (!manifold) continue;
        manifolds.AppendIfAbsent(manifold);
        break;
      }
    return manifolds;
  };
  for (const ZavHoxJournalItem* item = cellJournal->Next(nullptr); item; item = cellJournal->Next(item)) {
    const ZavListPtrZavGeometry firsts = manifoldsOf(item->GetFirstObjs(), from);
    const ZavListPtrZavGeometry lasts = manifoldsOf(item->GetLastObjs(), {const_cast<ZavBody*>(to)});
    if (firsts.Size() + lasts.Size() > 0 && !(firsts == lasts))
      manifoldJournal->Report(item->GetType(), firsts, lasts, item->GetInfo());
  }
}

void Utilities::CreateJournalOfCellsFromJournalOfCellManifolds(const ZavHoxJournalList* manifoldJournal,
                                                               ZavHoxJournalList* cellJournal) {
  if (!manifoldJournal || !cellJournal) return;
  const auto cellsOf = [](const ZavListPtrZavGeometry& objects) {
    ZavListPtrZavCell cells;
    GetCells(objects, cells);
    return ZavListPtrZavGeometry(cells);
  };
  for (const ZavHoxJournalItem* item = manifoldJournal->Next(nullptr); item; item = manifoldJournal->Next(item))
    cellJournal->Report(item->GetType(), cellsOf(item->GetFirstObjs()), cellsOf(item->GetLastObjs()), item->GetInfo());
}

// --- Domains and bodies -----------------------------------------------------------------------------------------

ZavDomain* Utilities::GetLumpDomainFromVolume(const ZavVolume* volume, const ZavBody* body) {
  for (int i = 1; body && i <= body->GetNbDomains(); ++i)
    if (body->GetDomain(i)->IsLump() && body->GetDomain(i)->Contains(volume)) return body->GetDomain(i);
  return nullptr;
}

ZavBody* Utilities::CreateNewBodyByMergingBodyList(const ZavListPtrZavBody& bodies) {
  ZavListPtrZavDomain domains;
  for (const ZavBody* body : bodies) ZavfynBodyUtil::GetAllDomains(body, domains);
  return CreateNewBodyWithDomainList(domains, bodies);
}

ZavBody* Utilities::CreateNewBodyWithDomainList(const ZavListPtrZavDomain& domains, const ZavListPtrZavBody& from) {
  if (domains.IsEmpty()) return nullptr;
  ZavBody* body = ZavfynBodyUtil::CreateBodyWithDomains(domains, domains[1]->GetFactory());
  if (std::any_of(from.begin(), from.end(), ZavLiveBody::GetLiveBody))
    ZavCellManifoldsManager(body, from).CreateImageManifolds();
  return body;
}

void Utilities::GetLyingOnFacesFromWire(const ZavWire* wire, const ZavBody* body, ZavListPtrZavFace& faces) {
  if (!wire || !body) return;
  ZavListPtrZavFace all;
  body->GetAllFaces(all);
  Appender<ZavFace> append(faces);
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    const ZavEdge* edge = ZavCast<ZavEdge>(wire->GetCell(i));
    if (!edge) continue;
    const ZavMathPoint middle = edge->GetMiddlePoint();
    for (ZavFace* face : all)
      if (face->GetBoundingBox().IsContaining(middle) && face->Locate(middle) <= 0) append(face);
  }
}

// --- Journals ---------------------------------------------------------------------------------------------------

bool Utilities::IsAJournalOfCells(const ZavHoxJournalList* journal) {
  for (const ZavHoxJournalItem* item = journal ? journal->Next(nullptr) : nullptr; item; item = journal->Next(item))
    for (const ZavListPtrZavGeometry& objects : {item->GetFirstObjs(), item->GetLastObjs()})
      if (!objects.IsEmpty()) return ZavCast<ZavCell>(objects[1]) != nullptr;
  return false;
}

void Utilities::GetLastFaces(const ZavListPtrZavFace& faces, const ZavHoxJournalList* journal,
                             ZavListPtrZavFace& lasts) {
  Appender<ZavFace> append(lasts);
  for (ZavFace* face : faces) {
    ZavListPtr<ZavHoxJournalItem> items;
    if (journal) journal->SearchReportsAbout(face, items);
    const bool replaced = std::any_of(items.begin(), items.end(), [&](const ZavHoxJournalItem* item) {
      return item->GetType() != ZavJournal_Creation && item->GetFirstObjs().Contains(face);
    });
    if (!replaced) {
      append(face);
      continue;
    }
    ZavListPtrZavGeometry images;
    journal->FindLasts(face, images);
    for (ZavGeometry* image : images) append(ZavCast<ZavFace>(image));
  }
}
