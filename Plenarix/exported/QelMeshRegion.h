#pragma once
#include <functional>
#include <memory>
#include <utility>
#include <vector>

class QelMesh;

// A set of mesh faces that no candidate tells apart. A list of regions that holds every face once is a partition; the
// place in it is the number of a region.
class QelMeshRegion {
 public:
  explicit QelMeshRegion(std::vector<unsigned> faceIndices) : _FaceIndices(std::move(faceIndices)) {}

  const std::vector<unsigned>& getFaceIndices() const { return _FaceIndices; }
  bool isEmpty() const { return _FaceIndices.empty(); }
  double getArea() const { return _Area; }  // 0 until computed
  void computeArea(const QelMesh& mesh);

  // The faces for which the predicate holds, and the others. When one of the two is everything it is the same region
  // again, and the other one is null.
  using RegionPtr = std::shared_ptr<QelMeshRegion>;
  static std::pair<RegionPtr, RegionPtr> computeLogicalSubRegions(const RegionPtr& region,
                                                                  const std::function<bool(unsigned face)>& predicate);

 private:
  std::vector<unsigned> _FaceIndices;
  double _Area = 0;
};

using QelMeshPartition = std::vector<std::shared_ptr<QelMeshRegion>>;
