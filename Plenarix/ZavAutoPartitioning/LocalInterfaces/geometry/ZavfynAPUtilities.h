#pragma once
#include "ZavMathConstants.h"
#include "ZavPersistentCell.h"
#include "ZavfynSweepableElementSideStoppingZone.h"

class ZavHoxOutput;
class ZavMathTransformation;
class ZavSoftwareConfiguration;

// Geometry that the operators of automatic partitioning share. Angles in radians.
class ZavfynAPUtilities {
 public:
  // --- Corners, in three measures -------------------------------------------------------------------------------
  // Between two edges that end at a vertex: 0 to pi, without side.
  static double ComputeAngleBetweenEdges(const ZavVertex* vertex, const ZavEdge* first, const ZavEdge* second);
  // What the face fills between them: pi/2 at the corner of a rectangle, 3 pi/2 at a re-entrant one.
  static double ComputeCornerAngleInFace(const ZavVertex* vertex, const ZavEdge* first, const ZavEdge* second,
                                         const ZavFace* face);
  // How far the border turns at the end of an edge, counted against the inside of the face: 3 pi/2 at the corner of a
  // rectangle, pi/2 at a re-entrant one, 0 where it runs straight on. The second edge follows the first in the loop.
  static double ComputeOrientedAngleInLoop(const ZavVertex* vertex, const ZavEdge* first, const ZavEdge* second,
                                           const ZavFace* face);

  static constexpr double Flat = 15.1 * ZavDegreeToRadian;  // a border that turns less has no corner there

  // The outer border between such corners, in running order. A face without corner has no sides.
  static std::vector<ZavListPtrZavEdge> GetSidesOfFace(const ZavFace* face);

  // --- Faces ----------------------------------------------------------------------------------------------------
  // The mean of the normals at both ends of each edge, not oriented by the body.
  static ZavMathVector ComputeAverageNormalAlongEdges(const ZavFace* face, const ZavListPtrZavEdge& edges);
  // Outer edges that bend by no more than 45 degrees, as chamfers do; all of them.
  static bool AreSlightlyConvex(const ZavListPtrZavEdge& edges, const ZavBody* body);
  // Takes out the edges between two faces that stand square to each other.
  static void RemoveOrthogonalEdges(ZavListPtrZavEdge& edges, const ZavBody* body);
  // What stands for the faces on another body of the same infrastructure, where it still lies on the same surface.
  static ZavfynFaceImages GetFaceImagesOnSameSurface(const ZavListPtrZavFace& faces, ZavPersistentBody* from,
                                                     ZavPersistentBody* to);
  // What became of all faces of a body, with what grew out of them.
  static ZavListPtrZavFace GetCurrentFacesOfPersistentBody(ZavPersistentBody* body, ZavPersistentBody* now);
  static double ComputeBoundingBoxesVolume(const ZavListPtrZavPersistentBody& bodies);

  // --- Stability check, for developers: the same run on a body that was moved -----------------------------------
  // Asked for with the debug variables "ZavAlgoStabilityCheck_…". Null when it is not active.
  static bool IsAlgoStabilityCheckActive();
  static ZavPersistentBody* ApplyAlgoStabilityTransformation(ZavPersistentBody* body,
                                                             ZavHoxJournalList* journal = nullptr);
  static ZavPersistentBody* ApplyInverseAlgoStabilityTransformation(ZavPersistentBody* body,
                                                                    ZavHoxJournalList* journal = nullptr);
  static void DumpAlgoStabilityTransformation(ZavHoxOutput& output);
};
