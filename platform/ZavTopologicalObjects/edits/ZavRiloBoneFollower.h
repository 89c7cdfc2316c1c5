#pragma once
#include <memory>
#include <vector>

#include "ZavRiloContextualFeatureFollower.h"

class ZavGeoFactory;
class ZavMathStream;

// Follows one ribbon of a fillet or chamfer: where it was, the sharp edges that it left behind, and where it is again.
class ZavRiloBoneFollower : public ZavRiloContextualFeatureFollower {
 public:
  ZavRiloBoneFollower(ZavDeclarativeManifold* bone, ZavPersistentBody* withFeature, ZavPersistentCellInfra* infra,
                      const ZavListPtrZavPersistentEdge& edgesToFillet, ZavPersistentBody* withoutFeature)
      : ZavRiloContextualFeatureFollower(withFeature, infra, withoutFeature), _Bone(bone), _Edges(edgesToFillet) {}

  ZavRiloBoneFollower* GetAsBoneFollower() override { return this; }
  void Merge(ZavRiloContextualFeatureFollower& other) override;
  void RemovePersistentCell(const ZavPersistentCell* cell) override;
  // Only what is known before the redo. To be read where its bodies are known already.
  void Stream(ZavMathStream& stream) const;
  static std::unique_ptr<ZavRiloBoneFollower> CreateFromStream(ZavMathStream& stream, const ZavGeoFactory& factory,
                                                               ZavPersistentCellInfra& infra);

  // A ZavBoneFillet or ZavBoneChamfer of the body with the feature.
  ZavDeclarativeManifold* GetContextualManifold() const { return _Bone; }
  ZavDeclarativeManifold* GetBoneManifold() const { return _Bone; }
  // With the ribbons that were merged into it.
  void GetDeclarativeManifoldsInInputBody(ZavListPtrZavDeclarativeManifold& bones) const;

  const ZavListPtrZavPersistentEdge& GetEdgesToFillet() const { return _Edges; }
  void GetEdgesToFillet(ZavListPtrZavPersistentEdge& edges) const { edges = _Edges; }

  // When on, the ribbon must not run on along smooth edges.
  bool IsPropagationManual() const { return _ManualPropagation; }
  void SetManualPropagation(bool manual) { _ManualPropagation = manual; }
  // The edges left behind form a closed loop.
  bool HasFullScar() const { return _FullScar; }
  void SetFullScar(bool full) { _FullScar = full; }

  // Sharp edges on the far side of a wall that get a round of their own when the ribbon returns wider than it was.
  struct RoundAcross {
    ZavListPtrZavPersistentEdge edges;
    double radius;
  };
  void AppendRoundAcross(const RoundAcross& round) { _Across.push_back(round); }
  void RemoveRoundsAcross() { _Across.clear(); }
  const std::vector<RoundAcross>& GetRoundsAcross() const { return _Across; }

  // Faces of the ribbon since it was rebuilt.
  void SetFilletedPFaces(const ZavListPtrZavPersistentFace& faces) { _FilletedFaces = faces; }
  const ZavListPtrZavPersistentFace& GetFilletedPFaces() const { return _FilletedFaces; }

 private:
  ZavDeclarativeManifold* _Bone;
  ZavListPtrZavDeclarativeManifold _MergedBones;
  ZavListPtrZavPersistentEdge _Edges;
  ZavListPtrZavPersistentFace _FilletedFaces;
  std::vector<RoundAcross> _Across;
  bool _ManualPropagation = false, _FullScar = false;
};
