#pragma once
#include <vector>

#include "ZavBody.h"
#include "ZavHashTable.h"
#include "ZavHoxHashTableWithAssoc.h"
#include "ZavHoxJournalList.h"
#include "ZavManifold.h"

class ZavCellManifoldGroup;
class ZavLiveBody;
class ZavMathBox;
class ZavMathCircle;
class ZavMathLine;

// What operators ask about sets of faces, edges and vertices. Results are appended, each object once and in a stable
// order; null objects in the input are passed over. "Adjacent" means over an edge, "connected" over an edge or a
// vertex.
//
//   ZavListPtrZavEdge rim;
//   ZavRiloShapeUtilities::GetBorders(holeFaces, rim);
//   ZavRiloShapeUtilities::GetAdjacentFaces(rim, body, around);
class ZavRiloShapeUtilities {
 public:
  // --- Lists ----------------------------------------------------------------------------------------------------
  // Cells among the objects, and those that manifolds and their groups stand for.
  static void GetFaces(const ZavListPtrZavGeometry& objects, ZavListPtrZavFace& faces);
  static void GetEdges(const ZavListPtrZavGeometry& objects, ZavListPtrZavEdge& edges);
  static void GetVertices(const ZavListPtrZavGeometry& objects, ZavListPtrZavVertex& vertices);
  static void GetCells(const ZavListPtrZavGeometry& objects, ZavListPtrZavCell& cells);
  static void GetEdgesFromFaces(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges);
  static void GetVerticesFromEdges(const ZavListPtrZavEdge& edges, ZavListPtrZavVertex& vertices);
  static void GetVerticesFromFace(const ZavFace* face, ZavListPtrZavVertex& vertices);
  static void GetEdgeFromOuterLoop(const ZavFace* face, ZavListPtrZavEdge& edges);

  // The same members, in whatever order.
  template <class T>
  static bool AreSameLists(const ZavListPtr<T>& a, const ZavListPtr<T>& b) {
    return a.Size() == b.Size() && a.IsSameSet(b);
  }
  template <class T>
  static bool HaveCommonElements(const ZavListPtr<T>& a, const ZavListPtr<T>& b) {
    return !a.Intersection(b).IsEmpty();
  }
  static bool AreAllEdgesContainedInList(const ZavListPtrZavEdge& edges, const ZavListPtrZavEdge& list);
  static bool IsInside(const ZavListPtrZavCell& cells, const ZavBody* body);
  static void SelectFacesFromBody(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavFace& inBody);

  // --- Around cells of a body, without the given ones -----------------------------------------------------------
  static void GetAdjacentFaces(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavFace& faces);
  static void GetAdjacentFaces(const ZavCell* cell, const ZavBody* body, ZavListPtrZavFace& faces);
  static void GetAdjacentEdges(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavEdge& edges);
  static void GetAdjacentEdges(const ZavCell* cell, const ZavBody* body, ZavListPtrZavEdge& edges);
  static void GetConnectedFaces(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavFace& connected);
  static void GetCellsEntireNBH(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavCell& around);
  // Neighbours over edges that are sharp (1) or smooth (2); the second form goes on from neighbour to neighbour.
  static void GetConnectedFacesProvidedSharpness(const ZavListPtrZavFace& faces, const ZavBody* body, short sharpness,
                                                 ZavListPtrZavFace& connected);
  static void GetAllConnectedFacesProvidedSharpness(const ZavListPtrZavFace& faces, const ZavBody* body,
                                                    short sharpness, ZavListPtrZavFace& connected);
  static void GetSmoothAdjacentFaces(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavFace& adjacent) {
    GetConnectedFacesProvidedSharpness(faces, body, 2, adjacent);
  }

  // --- Borders of a set of faces --------------------------------------------------------------------------------
  // Edges that bound exactly one face of the set, and that face in a parallel list. One face: in loop order.
  static void GetBorders(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges,
                         ZavListPtrZavFace* faceOfEdge = nullptr);
  static void GetSharpBorders(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges);
  // Edges between faces of the set.
  static void GetInternalEdges(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges);
  static void GetInternalSharpEdges(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges);
  static void GetInternalSmoothEdges(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges);
  // What bounds a face of each set, with those faces in parallel lists.
  static void GetCommonBoundingEdges(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, ZavListPtrZavEdge& edges,
                                     ZavListPtrZavFace* facesOfA = nullptr, ZavListPtrZavFace* facesOfB = nullptr);
  static void GetCommonEdges(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, ZavListPtrZavEdge& edges) {
    GetCommonBoundingEdges(a, b, edges);
  }
  static void GetCommonVertices(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, ZavListPtrZavVertex& vertices);

  // --- Free borders of a skin -----------------------------------------------------------------------------------
  static bool IsBorderEdge(const ZavEdge* edge, const ZavBody* body);  // bounds one face only
  static bool IsBorderVertex(const ZavVertex* vertex, const ZavBody* body);
  static void GetFreeBorderEdges(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges);
  static void GetFreeBorderEdges(const ZavListPtrZavEdge& among, const ZavBody* body, ZavListPtrZavEdge& edges);
  static void GetBorderEdgeList(const ZavBody* body, ZavListPtrZavEdge& edges);
  static bool IsFreeBorderFaces(const ZavListPtrZavFace& faces, const ZavBody* body);  // one of them has a free border
  static bool IsClosedSkin(const ZavBody* body);

  // --- Connected sets, in the order of their first members ------------------------------------------------------
  static bool AreConnected(const ZavCell* a,
                           const ZavCell* b);  // they share an edge or a vertex, or one bounds the other
  static bool AreConnected(const ZavFace* face, const ZavListPtrZavFace& faces);  // over an edge
  static void GetGroupsOfConnexFaces(const ZavListPtrZavFace& faces, std::vector<ZavListPtrZavFace>& groups);
  static void GetGroupsOfConnexEdges(const ZavListPtrZavEdge& edges, std::vector<ZavListPtrZavEdge>& groups);
  static bool AreAllEdgesConnected(const ZavListPtrZavEdge& edges);
  // What can be reached from the seeds without leaving the set or crossing a barrier; seeds included.
  static void PropagateFacesAmongFaces(const ZavListPtrZavFace& seeds, const ZavListPtrZavFace& among,
                                       ZavListPtrZavFace& reached, const ZavListPtrZavEdge& barriers = {});
  static void PropagateEdgesAmongEdges(const ZavListPtrZavEdge& seeds, const ZavListPtrZavEdge& among,
                                       ZavListPtrZavEdge& reached);

  // --- Chains of edges ------------------------------------------------------------------------------------------
  // In walking order from one end to the other; a loop keeps its first edge and has no ends. False for a set that
  // branches or has gaps, whose order stays as it was.
  static bool OrderPseudoWireEdges(const ZavListPtrZavEdge& edges, ZavListPtrZavEdge& ordered,
                                   ZavVertex** first = nullptr, ZavVertex** last = nullptr);
  // Vertices that only one edge of the set ends at, and those edges in a parallel list.
  static void GetExtremities(const ZavListPtrZavEdge& edges, ZavListPtrZavVertex& vertices,
                             ZavListPtrZavEdge* endEdges = nullptr);
  // The edges with all sharp edges that continue them without a corner; it stops at the limits.
  static void PropagateEdge(const ZavListPtrZavEdge& edges, const ZavBody* body, ZavListPtrZavEdge& chain,
                            const ZavListPtrZavEdge& limits = {});
  // 2 smooth, 1 sharp, 0 when they do not meet: of an edge of a body, and of the border between two sets of faces.
  static int GetEdgeContinuity(const ZavEdge* edge, const ZavBody* body);
  static int GetFrontierContinuity(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, const ZavBody* body);

  // --- Geometry -------------------------------------------------------------------------------------------------
  static ZavSurface* RetrieveUnderlyingSurface(const ZavFace* face);
  static void GetFacesFromSurface(const ZavSurface* surface, const ZavBody* body, ZavListPtrZavFace& faces);
  static void GroupFacesBySurface(const ZavListPtrZavFace& faces, std::vector<ZavListPtrZavFace>& groups);
  static bool OnlyOnOnePlaneBody(const ZavBody* body);
  static bool GetCircle(const ZavEdge* edge, ZavMathCircle& circle);
  // Out of the material, weighted by area. False when the normals cancel out.
  static bool EvalAverageNormal(const ZavListPtrZavFace& faces, const ZavBody* body, ZavMathVector& normal,
                                ZavMathPoint& point);
  static ZavMathPoint EstimateBodyCenterThroughFaceCenter(const ZavBody* body);
  static void GetImpactedByBBFaceList(const ZavBody* body, const ZavMathBox& box, ZavListPtrZavFace& faces);
  // Extent of the faces along the line; `low` is its lower end, on the line.
  static double CalculateLengthOfFeatureAlongAnAxis(const ZavListPtrZavFace& faces, const ZavMathLine& line,
                                                    ZavMathPoint& low);

  // --- What faces mean ------------------------------------------------------------------------------------------
  // Features that the cells or cell manifolds are a part of, and among these the ones that rest on neighbours.
  static void GetDeclManifolds(const ZavListPtrZavGeometry& objects, const ZavLiveBody* liveBody,
                               ZavListPtrZavDeclarativeManifold& features);
  static void GetContManifolds(const ZavListPtrZavCellManifold& manifolds, ZavListPtrZavDeclarativeManifold& features);
  // Features that refer to the manifolds: fillets on these supports, corners of these ribbons.
  static void GetDependencies(const ZavListPtrZavCellManifold& manifolds, const ZavLiveBody* liveBody,
                              ZavListPtrZavDeclarativeManifold& features);
  // Splits a mixed list by kind.
  static void SortManifolds(const ZavListPtrZavManifold& manifolds, ZavListPtrZavDeclarativeManifold& features,
                            ZavListPtr<ZavCellManifoldGroup>& groups);
  static void GetFilletsManifold(const ZavListPtrZavManifold& manifolds, ZavListPtrZavDeclarativeManifold& fillets);
  static void GetChamfersManifold(const ZavListPtrZavManifold& manifolds, ZavListPtrZavDeclarativeManifold& chamfers);
  static void GetDraftsManifold(const ZavListPtrZavManifold& manifolds, ZavListPtrZavDeclarativeManifold& drafts);
  static void GetGroupsOfConnexCellManifolds(const ZavListPtrZavCellManifold& manifolds,
                                             std::vector<ZavListPtrZavCellManifold>& groups);
  // The faces with the rest of every feature that they are a part of.
  static void ExtendTroughDeclarativeManifolds(const ZavListPtrZavFace& faces, const ZavLiveBody* liveBody,
                                               ZavListPtrZavFace& extended);
  // Neighbours of the faces as they would be without fillets and chamfers, and the ribbons that are stepped over.
  static void GetNeighboorFaceListThrowRibbons(const ZavListPtrZavFace& faces, const ZavLiveBody* liveBody,
                                               ZavListPtrZavFace& neighbours, ZavListPtrZavFace* ribbons = nullptr);
  // What lies between two sets of faces: those that touch both, as they would without fillets and chamfers.
  static void GetPathFaceListThrowRibbons(const ZavListPtrZavFace& from, const ZavListPtrZavFace& to,
                                          const ZavLiveBody* liveBody, ZavListPtrZavFace& path);

  // Through journals of cell manifolds: the only image, null for none or several; the features on the images.
  static ZavCellManifold* GetImageCellManifold(ZavCellManifold* manifold, const ZavHoxJournalList* journal);
  static void FollowDeclarativeManifolds(const ZavListPtrZavDeclarativeManifold& features, const ZavLiveBody* to,
                                         const ZavHoxJournalList* journal, ZavListPtrZavDeclarativeManifold& images);
  static void CreateJournalOfCellManifoldsFromJournalOfCells(const ZavHoxJournalList* cellJournal,
                                                             const ZavListPtrZavBody& from, const ZavBody* to,
                                                             ZavHoxJournalList* manifoldJournal);
  static void CreateJournalOfCellsFromJournalOfCellManifolds(const ZavHoxJournalList* manifoldJournal,
                                                             ZavHoxJournalList* cellJournal);

  // --- Domains and bodies ---------------------------------------------------------------------------------------
  static ZavDomain* GetLumpDomainFromVolume(const ZavVolume* volume, const ZavBody* body);
  // Bodies of existing domains, with what their faces mean; no boolean. Null without domains.
  static ZavBody* CreateNewBodyByMergingBodyList(const ZavListPtrZavBody& bodies);
  static ZavBody* CreateNewBodyWithDomainList(const ZavListPtrZavDomain& domains, const ZavListPtrZavBody& from);
  static void GetLyingOnFacesFromWire(const ZavWire* wire, const ZavBody* body, ZavListPtrZavFace& faces);

  // --- Journals -------------------------------------------------------------------------------------------------
  static bool IsAJournalOfCells(const ZavHoxJournalList* journal);
  // What faces became; those that the journal does not name stay as they are.
  static void GetLastFaces(const ZavListPtrZavFace& faces, const ZavHoxJournalList* journal, ZavListPtrZavFace& lasts);
};
