#pragma once
#include "ZavPersistentCell.h"
#include "ZavTopSplitShell.h"

class ZavfynPersistentContext;
class ZavMathAxis;
class ZavMathBox;
class ZavMathPlane;

// Single operations on the persistent bodies of an edit. Each gives a new persistent body of the context's
// infrastructure, or null when nothing results or the operation is refused; the reason is then the infrastructure's
// last error. The inputs stay. A journal, where one is given, receives what became of the inputs' cells. A missing
// context or body is broken internal data.
class ZavfynModifyFaceUtil {
 public:
  using Bodies = ZavListPtrZavPersistentBody;

  // --- Combining ------------------------------------------------------------------------------------------------
  // Both bodies cut by each other, with all pieces and common cells where they meet.
  static ZavPersistentBody* CallCompatible(ZavfynPersistentContext* context, ZavPersistentBody* a, ZavPersistentBody* b,
                                           ZavHoxJournalList* journal = nullptr);
  static ZavPersistentBody* CallMultiBodyMerger(const Bodies& bodies, ZavfynPersistentContext* context,
                                                ZavHoxJournalList* journal = nullptr, bool simplify = true);
  static ZavPersistentBody* CallNewBooleanUnion(ZavPersistentBody* a, ZavPersistentBody* b,
                                                ZavfynPersistentContext* context, ZavHoxJournalList* journal = nullptr);
  static ZavPersistentBody* CallNewBooleanDiff(ZavPersistentBody* a, ZavPersistentBody* b,
                                               ZavfynPersistentContext* context, ZavHoxJournalList* journal = nullptr);
  static ZavPersistentBody* CallIntersect(ZavPersistentBody* a, ZavPersistentBody* b, ZavfynPersistentContext* context,
                                          ZavHoxJournalList* journal = nullptr);
  // The part of a body, mostly a skin, that lies inside a volume.
  static ZavPersistentBody* CallRelimitByVolume(ZavPersistentBody* volume, ZavPersistentBody* body,
                                                ZavfynPersistentContext* context, ZavHoxJournalList* journal = nullptr);
  static bool CallClashFound(ZavPersistentBody* a, ZavPersistentBody* b, ZavfynPersistentContext* context);
  static bool CallIsIntersecting(ZavBody* a, ZavBody* b);

  // --- Skins ----------------------------------------------------------------------------------------------------
  static ZavPersistentBody* CallAssembleShell(const Bodies& skins, ZavfynPersistentContext* context,
                                              const double* tolerance = nullptr, ZavHoxJournalList* journal = nullptr);
  static ZavPersistentBody* CallSplitShell(ZavPersistentBody* skin, ZavPersistentBody* cutter, ZavHybSelectionMode mode,
                                           ZavfynPersistentContext* context, ZavHoxJournalList* journal = nullptr);
  static ZavPersistentBody* CallCloseOperator(ZavPersistentBody* skin, ZavfynPersistentContext* context,
                                              ZavHoxJournalList* journal = nullptr);
  static ZavPersistentBody* CallRemoveFacesInShell(ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                                                   ZavfynPersistentContext* context);  // leaves the hole
  // Takes border edges off; the borders beside them run on until they meet. Edges that cannot go are refused, or stay
  // and are appended to `left`.
  static ZavPersistentBody* CallRemoveEdgePlus(ZavPersistentBody* skin, const ZavListPtrZavEdge& edges,
                                               ZavfynPersistentContext* context, ZavListPtrZavEdge& left,
                                               bool allowPartial);
  static ZavPersistentBody* CallInvertShellOrientation(ZavPersistentBody* skin, ZavfynPersistentContext* context);
  static ZavPersistentBody* ComputeBoundingWires(ZavPersistentBody* skin, ZavfynPersistentContext* context);

  // --- Checks: see ZavBodyChecker -------------------------------------------------------------------------------
  static bool CheckResultWithAutoCheck(const ZavPersistentBody* result, const ZavPersistentBody* input);

  // --- Sides ----------------------------------------------------------------------------------------------------
  // 1 when the normal of the face, or of its surface, points into the material, -1 when it points out of it, 2 with
  // material on both sides. On a skin: whether the skin uses it as it is.
  static short ComputeOrientationFaceVsShell(ZavFace* face, const ZavBody* body);
  static short ComputeOrientationSurfaceVsShell(ZavFace* face, const ZavBody* body);
  // Unit normal into the material, at a place or else in the middle of the face.
  static ZavMathVector ComputeNormalVsShell(ZavFace* face, const ZavBody* body, const ZavSurParam* at = nullptr);

  // --- Bodies to cut with, larger than the reference body on every side -----------------------------------------
  static ZavBody* CreateBodyFromMathPlane(const ZavMathPlane& plane, ZavGeoFactory* factory, const ZavBody* reference);
  static ZavBody* CreateBodyCylinder(const ZavMathAxis& axis, double radius, const ZavBody* reference);
  static ZavBody* ComputeBodyFromBoundingBox(const ZavMathBox& box, ZavGeoFactory* factory);  // of just this size
};
