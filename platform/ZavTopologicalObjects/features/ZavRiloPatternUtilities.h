#pragma once
#include <vector>

#include "HRESULT.h"
#include "SharedPtr.h"
#include "ZavCellManifoldPatternNavigator.h"
#include "ZavPatternManifoldAttribute.h"

class ZavHoxJournalList;
class ZavManifoldParameter;

// Making patterns, keeping them true, and from an element of one instance to its counterparts in the others.
class ZavRiloPatternUtilities {
 public:
  // Declares that some sets of faces of a live body repeat the first one, at the places that the attribute names.
  // Groups them element by element and keeps a copy of the first set as the reference. Null, and nothing changed, when
  // an instance lacks an element. Sets may be empty: an instance that is missing.
  static ZavCellManifoldGroup* DeclarePattern(ZavLiveBody& live, const std::vector<ZavListPtrZavFace>& instances,
                                              const SharedPtr<ZavPatternManifoldSpecificationAttribute>& specification);
  // After an edit: patterns whose first instance has changed take it as their new reference; those whose instances no
  // longer repeat it are dissolved. S_OK also without patterns; E_FAIL when all instances fell apart.
  static HRESULT UpdatePatternReferences(ZavBody* body);

  static ZavCellManifoldGroup* GetPatternGroup(const ZavLiveBody& live,
                                               const ZavCellManifold* manifold);  // null outside
  static bool AtLeastOneFaceBelongToPattern(const ZavListPtrZavFace& faces, const ZavLiveBody* live);
  // Patterns of another body that hold what became of a pattern's cells. Without journal cells are matched by identity.
  static void FindImagePatternGroup(const ZavCellManifoldGroup* pattern, const ZavHoxJournalList* cellJournal,
                                    const ZavLiveBody* live, ZavListPtrZavCellManifoldGroup& images);

  // --- Counterparts in another instance -------------------------------------------------------------------------
  // Also of a ribbon around the foot or the rim of one instance, which the pattern itself may not hold; -1 for others.
  static short GetInstanceOf(const ZavCellManifoldPatternNavigator& pattern, const ZavFace& face);
  // Faces of an instance with the fillets and chamfers that rest on them.
  static ZavListPtrZavFace GetFacesWithRibbons(const ZavCellManifoldPatternNavigator& pattern, short instance);
  // What an instance has in the place of faces of others, appended; with one of these others, or -1 for none.
  static short GetImageFacesFromFaces(const ZavCellManifoldPatternNavigator& pattern, const ZavListPtrZavFace& faces,
                                      short instance, ZavListPtrZavFace& images);
  // The same in all other instances.
  static ZavListPtrZavFace GetImageFacesEverywhere(const ZavCellManifoldPatternNavigator& pattern,
                                                   const ZavListPtrZavFace& faces);
  static void GetImageEdgesFromEdge(const ZavCellManifoldPatternNavigator& pattern, const ZavEdge* edge, short instance,
                                    ZavListPtrZavEdge& images);
  // Edges of faces that run through a point. A turned circle is split elsewhere: one edge finds the other by a point.
  static void GetEdgesThrough(const ZavMathPoint& point, const ZavListPtrZavFace& faces, double tolerance,
                              ZavListPtrZavEdge& edges);
  // The edge that stands for one of the pattern's body in a reference that was put on its instance; null when there is
  // none. The journal leads there from the manifolds of the pattern's reference, and from those around the instance.
  static ZavEdge* GetReferenceEdgeFromEdge(const ZavCellManifoldPatternNavigator& pattern, const ZavEdge* edge,
                                           const ZavHoxJournalList* oldToNewReference);
  // The same for a face: its pieces.
  static void GetReferenceFaces(const ZavCellManifoldPatternNavigator& pattern, const ZavFace* face,
                                const ZavHoxJournalList* oldToNewReference, ZavListPtrZavFace& faces);
  // The body moved as the face's instance would have to be, to lie on the other one.
  static ZavBody* GetPatternBodyImage(const ZavCellManifoldPatternNavigator& pattern, short instance,
                                      const ZavFace* face, const ZavBody* body);
  // The same move as it looks from the other instance.
  static bool GetPatternTransfoImage(const ZavCellManifoldPatternNavigator& pattern, short instance,
                                     const ZavMathTransformation& transformation, const ZavFace* face,
                                     ZavMathTransformation& image);
  // Whether the second feature stands in the instance for the first one.
  static bool AreSimilar(const ZavCellManifoldPatternNavigator& pattern, short instance,
                         const ZavDeclarativeManifold* a, const ZavDeclarativeManifold* b);
  static bool AreSimilarBoneFillets(const ZavCellManifoldPatternNavigator& pattern, short instance,
                                    const ZavBoneFillet* a, const ZavBoneFillet* b) {
    return AreSimilar(pattern, instance, a, b);
  }
  static bool AreSimilarBoneChamfers(const ZavCellManifoldPatternNavigator& pattern, short instance,
                                     const ZavBoneChamfer* a, const ZavBoneChamfer* b) {
    return AreSimilar(pattern, instance, a, b);
  }
  static bool AreSimilarDraftManifolds(const ZavCellManifoldPatternNavigator& pattern, short instance,
                                       const ZavDraftManifold* a, const ZavDraftManifold* b) {
    return AreSimilar(pattern, instance, a, b);
  }
  // Gives the changed value of a feature to its counterpart; true when that changed.
  static bool UpdateManifoldParameter(const ZavCellManifoldPatternNavigator& pattern, short instance,
                                      const ZavManifoldParameter* source, ZavManifoldParameter* target);

  // The angle of one step with the sign that turns around the axis' own direction; between -pi and pi.
  static double GetCorrectedAngle(const ZavMathTransformation& step, const ZavMathLine& axis);
};
