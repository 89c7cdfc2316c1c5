#pragma once
#include <memory>
#include <optional>

#include "ZavCellManifoldPatternNavigator.h"
#include "ZavDynChamferRibbon.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavMathPlane.h"

class ZavCellManifoldOffsetNavigator;
class ZavHoxJournalList;
class ZavPersistentBody;
class ZavRiloMirrorUtilities;

// Leads from what an edit is about to what goes with it elsewhere: on the other side of a mirror, on another instance
// of a pattern, or on another skin of an offset.
//
//   ZavListPtrZavFace images;
//   if (!navigator.ReplicateCells(faces, images)) return false;  // not everything is repeated there
//   Append(images, navigator.ReplicateMathVector(direction, faces), navigator.ReplicateThicknessValue(faces[1],
//   value));
class ZavRiloShapeHyperNavigator {
 public:
  ZavRiloShapeHyperNavigator(std::shared_ptr<const ZavRiloMirrorUtilities> utilities, const ZavMathPlane& mirror);
  ZavRiloShapeHyperNavigator(std::shared_ptr<const ZavCellManifoldPatternNavigator> pattern, short instance);
  ZavRiloShapeHyperNavigator(std::shared_ptr<const ZavCellManifoldOffsetNavigator> offset, short skin);

  // Copies of a form are instances of a pattern already.
  bool ForbidReplicateForDuplication() const { return !_Mirrors; }
  bool IsMirror() const { return _Mirrors != nullptr; }
  bool IsOffsetNavigator() const { return _Offset != nullptr; }
  bool IsOfSamePattern(const ZavRiloShapeHyperNavigator& other) const { return _Pattern && _Pattern == other._Pattern; }
  bool HasWholeSkin(const ZavListPtrZavFace& faces) const;  // all of one side of the wall is among them

  // --- Cells and features: appends the images, each once; false when some have none -----------------------------
  // Between the skins of an offset there is nothing that would need one.
  bool ReplicateCells(const ZavListPtrZavCell& cells, ZavListPtrZavCell& images) const;
  bool ReplicateCells(const ZavListPtrZavFace& faces, ZavListPtrZavFace& images) const;
  // With the body of each image, in parallel.
  bool ReplicateCells_MultiBody(const ZavListPtrZavCell& cells, ZavListPtrZavCell& images,
                                ZavListPtrZavBody& bodies) const;
  bool ReplicateCellManifolds(const ZavListPtrZavCellManifold& manifolds, ZavListPtrZavCellManifold& images) const;
  // Null unless its faces have images that are one feature.
  ZavDeclarativeManifold* ReplicateDeclarativeManifold(const ZavDeclarativeManifold* feature) const;
  // The pattern or wall that its members have their images in; null without one, or with several.
  ZavCellManifoldGroup* ReplicateCellManifoldGroup(const ZavCellManifoldGroup* pattern) const;

  // --- Geometry and values that belong to some cells ------------------------------------------------------------
  // The way from the cells to their images; skins of an offset stay where they are.
  ZavMathTransformation GetTransformation(const ZavListPtrZavCell& cells) const;
  ZavMathPoint ReplicateMathPoint(const ZavMathPoint& point, const ZavListPtrZavCell& of) const {
    return GetTransformation(of) * point;
  }
  ZavMathVector ReplicateMathVector(const ZavMathVector& vector, const ZavListPtrZavCell& of) const {
    return GetTransformation(of) * vector;
  }
  ZavMathAxis ReplicateMathAxis(const ZavMathAxis& axis, const ZavListPtrZavCell& of) const {
    return GetTransformation(of) * axis;
  }
  ZavMathPlane ReplicateMathPlane(const ZavMathPlane& plane, const ZavListPtrZavCell& of) const {
    return GetTransformation(of) * plane;
  }
  // Around the image of its axis.
  double ReplicateAngle(double angle) const { return _Mirrors ? -angle : angle; }
  // The same move as it looks from there. False for a scaling of an instance or a skin.
  bool ReplicateTransformation(const ZavMathTransformation& move, const ZavListPtrZavCell& of,
                               ZavMathTransformation& image) const;
  // What the image of a face grows by when the face grows by a value: the skins of a wall keep their distance.
  double ReplicateThicknessValue(ZavFace* face, double value) const;
  // Of a fillet on these edges.
  double ReplicateRadius(double radius, const ZavListPtrZavEdge& at) const;
  // A copy of a tool or a target, moved as its cells are. A skin of an offset shares it.
  ZavPersistentBody* ReplicatePersistentBody(ZavPersistentBody* body, const ZavListPtrZavCell& of,
                                             ZavHoxJournalList* journal = nullptr) const;
  // The same for a skin that takes the place of faces. On the other side of a wall it lies beside the given one.
  ZavPersistentBody* ReplicateSkin(ZavPersistentBody* skin, const ZavListPtrZavFace& replaced,
                                   ZavHoxJournalList* journal = nullptr) const;

  // --- Values of features ---------------------------------------------------------------------------------------
  // The one among the others that stands there for a value; null when there is none.
  ZavManifoldParameter* ReplicateParameter(const ZavManifoldParameter& source,
                                           const ZavListPtrZavManifoldParameter& others) const;
  // Gives it the changed value, as it looks from there; true when that changed anything. Refuses values of a pattern
  // whose instances are in no order that its image could follow.
  // The list holds the other values of both features.
  bool UpdateManifoldParameter(const ZavManifoldParameter& source, ZavManifoldParameter& image,
                               const ZavListPtrZavManifoldParameter& all) const;

  // How a pattern lies that the mirror takes to itself; nothing for others.
  struct OwnImage {
    ZavMathVector normal;    // of the mirror
    short imageOfFirst = 0;  // the instance that has the first one's place there; of rings alone
  };
  std::optional<OwnImage> GetOwnImage(ZavCellManifoldGroup* pattern) const;

  // --- Ribbons: the same one on the images of its edges; null without one for each ------------------------------
  // On the other side of a wall they are as much larger or smaller as the wall is thick. Where nothing is left, a
  // fillet is marked as vanished, for later runs may make it larger; a chamfer is null.
  std::unique_ptr<ZavDynEdgeFilletRibbon> ReplicateEdgeFilletRibbon(const ZavDynEdgeFilletRibbon& ribbon) const;
  std::unique_ptr<ZavDynChamferRibbon> ReplicateChamferRibbon(const ZavDynChamferRibbon& ribbon) const;

 private:
  ZavLiveBody* GetLiveBody(const ZavCell* image) const;
  ZavVertex* ReplicateCorner(ZavVertex* corner) const;  // in a pattern
  bool RunsBackwards(const ZavBoneFillet& fillet, const ZavBoneFillet& image) const;
  short GetInstanceThere(short instance, ZavCellManifoldGroup* pattern, ZavCellManifoldGroup* image,
                         bool* backwards = nullptr) const;
  bool UpdatePatternParameter(const ZavManifoldParameter& source, ZavManifoldParameter& image) const;

  std::shared_ptr<const ZavRiloMirrorUtilities> _Mirrors;
  std::optional<ZavMathPlane> _Mirror;
  std::shared_ptr<const ZavCellManifoldPatternNavigator> _Pattern;
  std::shared_ptr<const ZavCellManifoldOffsetNavigator> _Offset;
  short _Instance = 0;  // or skin
};
