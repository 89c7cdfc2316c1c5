#pragma once
#include "QelFeatureTreeInference.h"
#include "QelMesh.h"
#include "ZavExtTopOperator.h"
#include "ZavFeatureTree.h"
#include "ZavRefeatureRecognition.h"

// From a solid to its feature tree: a mesh of the solid, candidates for its features, the best sequence of them. Keeps
// everything that the tree refers to.
class ZavHoxRefeatureImpl : public ZavExtTopOperator {
 public:
  ZavHoxRefeatureImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body);
  int RunOperator() override;

  // Which one to keep where an extrusion and a revolution explain the same faces. Default: the extrusion.
  void PreferRevolveThanExtrude(bool prefer) { _PreferExtrude = !prefer; }

  // Of the last run; empty or null before one.
  ZavFeatureTree* GetFeatureTree() const { return _FeatureTree.get(); }
  const QelCADFeatureTree* GetQelFeatureTree() const { return _CADFeatureTree.get(); }
  const QelFeatureSequence& GetBestSequence() const { return _BestSequence; }
  const std::vector<QelFeatureDomains>& GetFeaturesDomains() const;
  const QelMeshPartition& GetPartition() const;
  const QelMesh* GetQelMesh() const { return _Mesh.get(); }

 private:
  std::unique_ptr<QelMesh> CreateMesh();
  void CreateFeatureTree();
  void CheckCoverage();
  void WarnOf(const char* key, const ZavListPtrZavFace& faces);

  ZavBody* _Body;
  bool _PreferExtrude = true;
  double _SmallestExtrudeLength = -1;  // unset
  std::unique_ptr<QelMesh> _Mesh;
  ZavRefeatureRecognition::Triangles _TrianglesOf;
  std::unique_ptr<ZavRefeatureRecognition> _Recognition;
  std::unique_ptr<QelFeatureTreeInference> _Inference;
  QelFeatureSequence _BestSequence;
  std::shared_ptr<QelCADFeatureTree> _CADFeatureTree;
  std::unique_ptr<ZavFeatureTree> _FeatureTree;
};
