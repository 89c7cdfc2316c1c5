#pragma once
#include <vector>

#include "ZavBody.h"
#include "ZavMathConstants.h"
#include "ZavTopSharpness.h"

class ZavSoftwareConfiguration;

// How cells lie around each other, and how faces meet. Angles in radians; faces that bend by less than half a degree
// are smooth unless another angle is given.
class TopologicalBasic {
 public:
  // Faces around an edge and cells of the next dimension around a cell of a body; appended.
  static void GetBnddFaces(const ZavEdge* edge, const ZavBody* body, ZavListPtrZavFace& faces);
  static void GetBnddCells(const ZavCell* cell, const ZavBody* body, ZavListPtrZavCell& cells);
  // Cells that bound both: vertices of two edges, edges of two faces.
  static void GetCommonBorderCells(const ZavCell* a, const ZavCell* b, ZavListPtrZavCell& cells);

  // Without a shell the sides on which a solid uses the faces count, or else the faces' own normals. Unknown when the
  // edge does not bound both faces.
  static ZavTopSharpness GetGlobalSharpness(const ZavEdge* edge, const ZavFace* face1, const ZavFace* face2,
                                            const ZavShell* shell = nullptr, double angle = ZavSmoothAngle);
  static ZavTopSharpness GetGlobalSharpness(const ZavEdge* edge, const ZavBody* body, double angle = ZavSmoothAngle);
  // How much the faces bend at one place of the edge: 0 where they continue each other, pi/2 on a block, pi when one is
  // folded back onto the other. False when it cannot be told.
  static bool GetAngle(const ZavEdge* edge, const ZavFace* face1, const ZavFace* face2, double curveParameter,
                       double& angle, const ZavShell* shell = nullptr);
  // True when the face continues smoothly across the edge.
  static bool IsSmoothEdge(const ZavSoftwareConfiguration* configuration, const ZavEdge* edge, const ZavFace* face,
                           const ZavBody* body);
  // 2 when the edges continue each other at the vertex without a corner, 1 when they only meet there, 0 when they do
  // not.
  static int CheckTangencyContinuity(const ZavEdge* edge1, const ZavEdge* edge2, const ZavVertex* vertex,
                                     double angle = ZavSmoothAngle);
  // The faces in groups that are joined by smooth edges, in the order of their first faces.
  static void GetSmoothSkins(const ZavListPtrZavFace& faces, const ZavBody* body,
                             std::vector<ZavListPtrZavFace>& skins);

  static double GetGeometryOn(const ZavVertex* vertex, const ZavEdge* edge);  // its parameter there
};
