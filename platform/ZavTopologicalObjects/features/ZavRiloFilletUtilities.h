#pragma once
#include <vector>

#include "HRESULT.h"
#include "SharedPtr.h"
#include "ZavListPtrTypes.h"
#include "ZavManifold.h"

class ZavDistanceHVertex;
class ZavHEdge;
class ZavHVertex;
class ZavJexSpecInfra;
class ZavManifoldLocalRadius;
class ZavPersistentBody;
class ZavPersistentCellInfra;
class ZavRatioHVertex;
class ZavSoftwareConfiguration;

using ZavListPtrZavJointFillet = ZavListPtr<ZavJointFillet>;

// What operators ask of the fillets of a live body: ribbons (bones) that run between two sides, the corner patches
// (joints) where they meet, and places along them. Lists are appended to, each object once.
class ZavRiloFilletUtilities {
 public:
  // --- Ribbons --------------------------------------------------------------------------------------------------
  static void GetBoneFillets(const ZavListPtrZavDeclarativeManifold& features, ZavListPtrZavBoneFillet& bones);
  static void GetJointFillets(const ZavListPtrZavDeclarativeManifold& features, ZavListPtrZavJointFillet& joints);
  // Whether it is the round back of a wall. The sides meet far away or never, so it follows them instead of coming off.
  static bool IsBackOfWall(const ZavBoneFillet* bone);
  static bool IsBackOfTaperedWall(const ZavBoneFillet* bone);  // it cannot slide between the sides either
  static bool IsFilletBoneConstant(const ZavBoneFillet* bone) { return bone && bone->IsConstant(); }
  // 0 when it has one radius, which both receive; otherwise the least and the greatest one.
  static int GetRadius(const ZavBoneFillet* bone, double& least, double& greatest, int& radiusType, int& sectionType,
                       double& sectionValue);
  // The radius that an edit asks for, else the one it has.
  static double GetTargetRadius(const ZavBoneFillet* bone, int numOperatorId, const ZavJexSpecInfra* specInfra);
  // Whether a ball of this radius could have rolled all along the face, which may be a free form, up to a share of it.
  static bool IsRolled(const ZavFace& face, double radius, double off = 0.03);
  // Whether its sections as a whole are arcs of about this radius. Rough free forms wave here and there.
  static bool HasArcsOf(const ZavFace& face, double radius);
  // Whether these faces of a body form one round, and its radii change along it as those of another one do.
  static bool HasRadiiOf(const ZavListPtrZavFace& faces, const ZavBody& body, const ZavBoneFillet& other);
  // 1 a rounded outer edge, -1 a filled inner corner, 0 undecided.
  static short GetFilletBoneConvexity(const ZavBoneFillet* bone, const ZavBody* = nullptr);
  static short GetFilletFaceConvexity(const ZavFace* face, const ZavBody* body);
  static double ComputeLength(const ZavBoneFillet* bone);
  // Whether two cylinders or tori have the same axis, as the rounds on both sides of a bent wall.
  static bool TurnAroundOneAxis(const ZavSurface& one, const ZavSurface& other);

  // --- Corners --------------------------------------------------------------------------------------------------
  static void GetJoints(const ZavBoneFillet* bone, const ZavLiveBody* liveBody, ZavListPtrZavJointFillet& atFirstEnd,
                        ZavListPtrZavJointFillet& atSecondEnd);
  static void GetBones(const ZavJointFillet* joint, const ZavLiveBody* liveBody, ZavListPtrZavBoneFillet& bones);
  static void GetCommonJoints(const ZavListPtrZavBoneFillet& bones, const ZavLiveBody* liveBody,
                              ZavListPtrZavJointFillet& joints);
  // Ribbons that continue each other through a corner, as they were built in one go: equal radius and convexity.
  static void GetGroupsOfBones(const ZavJointFillet* joint, const ZavLiveBody* liveBody,
                               std::vector<ZavListPtrZavBoneFillet>& groups);

  // --- Surroundings ---------------------------------------------------------------------------------------------
  static void GetFilletBoneAdjacentCellManifolds(const ZavBoneFillet* bone, const ZavLiveBody* liveBody,
                                                 ZavListPtrZavCellManifold& adjacent);
  // Everything that its definition names.
  static void GetAllHGeometryContexts(const ZavDeclarativeManifold* ribbon, ZavListPtrZavCellManifold& context);
  // What cuts it off at its ends. E_FAIL when nothing is known of it.
  static HRESULT GetFilletBoneRelimitingCellManifolds(const ZavLiveBody* liveBody, const ZavBoneFillet* bone,
                                                      ZavListPtrZavCellManifold& relimiting);
  static HRESULT GetFilletJointRelimitingCellManifolds(const ZavLiveBody* liveBody, const ZavJointFillet* joint,
                                                       ZavListPtrZavCellManifold& relimiting);
  static HRESULT GetJointParentSupports(const ZavJointFillet* joint, const ZavLiveBody* liveBody,
                                        ZavListPtrZavCellManifold& supports);
  // The faces that must go with a ribbon; and those that can only be cut out of their skin, which ends on one side of
  // them.
  static HRESULT GetElementsToRemoveInRibbonDM(const ZavLiveBody* liveBody, const ZavDeclarativeManifold* ribbon,
                                               ZavListPtrZavFace& facesToRemove, ZavListPtrZavFace& shellFaces);

  // --- Places along a ribbon ------------------------------------------------------------------------------------
  // Each null when it cannot be made; the caller holds one count.
  static SharedPtr<ZavHEdge> CreateHEdge(const ZavLiveBody* liveBody, const ZavListPtrZavCellManifold& firstSide,
                                         const ZavListPtrZavCellManifold& secondSide,
                                         const ZavListPtrZavCellManifold& relimiting);
  static SharedPtr<ZavRatioHVertex> CreateRatioHVertex(const ZavLiveBody* liveBody, ZavHEdge* along, double ratio,
                                                       int direction, ZavHVertex* reference = nullptr);
  static SharedPtr<ZavDistanceHVertex> CreateDistanceHVertex(const ZavLiveBody* liveBody, ZavHEdge* along,
                                                             double distance, int direction,
                                                             ZavHVertex* reference = nullptr);
  static SharedPtr<ZavHVertex> CreateIntersectionHVertex(const ZavLiveBody* liveBody,
                                                         const std::vector<ZavListPtrZavCellManifold>& meeting);
  // The radii of a fillet that varies, from one end to the other; none for a constant one.
  static std::vector<SharedPtr<ZavManifoldLocalRadius>> GetLocalRadii(const ZavBoneFillet* bone);
  // A share of the length of a chain, counted from the end that is nearer to `from`.
  static ZavMathPoint GetPointAlong(const ZavListPtrZavEdge& edges, const ZavMathPoint& from, double share);
  // Where a place is on a chain of edges: an edge and the share along it from its start; or a vertex, with 0 or 1 at
  // the ends of the chain.
  static HRESULT SolveHVertexOnEdges(const ZavHVertex* place, const ZavBody* body, const ZavListPtrZavEdge& edges,
                                     ZavCell*& cell, double& ratio);
  // 1 when it lies at an end of the ribbon, 0 elsewhere on it.
  static HRESULT CheckBoundingStatus(const ZavLiveBody* liveBody, const ZavHVertex* place, const ZavBoneFillet* bone,
                                     int& situation);
  // The same place once the bodies have changed: manifolds that it names are followed. Null when they are gone.
  static SharedPtr<ZavHVertex> Project(ZavPersistentCellInfra* infra, ZavPersistentBody* from, ZavPersistentBody* to,
                                       const ZavHVertex* place);
};
