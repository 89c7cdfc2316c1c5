/*
 * Works out which mesh faces the candidates explain as cover or interior, and expresses that in
 * numbered regions shared by all of them. Vertices and faces near a candidate are looked up first,
 * through octrees if these were built, and then classified by the tolerances. The resulting face
 * sets cut the current regions, which remember the domains that will list them. Numbers are handed
 * out after the last cut, since a cut can reorder the regions.
 */
#include "QelFeatureDomainsComputation.h"

#include <algorithm>
#include <iterator>
#include <numeric>

#include "QelMesh.h"

using Domains = QelFeatureDomains;

namespace {

constexpr double StrictTolerance = 0.01;

// The mesh, cut into ever smaller regions that no candidate so far tells apart.
class Regions {
 public:
  // Domains that will list a region.
  struct Listing {
    // Not owned: the vector has to outlive the regions and is reached by index once the numbers
    // are known.
    std::vector<QelFeatureDomains>* domains;
    std::size_t index;
    std::vector<Domains::RegionType> types;
  };
  struct Region {
    std::shared_ptr<QelMeshRegion> faces;
    std::vector<Listing> listings;
  };

  // Starts with one region of all faces, so _RegionOf is zero throughout. A mesh without faces
  // still yields this one region, empty.
  explicit Regions(std::size_t faces) : _RegionOf(faces), _IsIn(faces) {
    std::vector<unsigned> all(faces);
    std::iota(all.begin(), all.end(), 0);
    _Regions.push_back({std::make_shared<QelMeshRegion>(std::move(all)), {}});
  }
  std::vector<Region> Get() const {
    std::vector<Region> all;
    for (const std::size_t region : _Order) all.push_back(_Regions[region]);
    return all;
  }

  // Cuts every region in two where only some of its faces are given. That part comes first and gets the listing. Looks
  // at nothing but the faces of these regions.
  void Split(const std::vector<unsigned>& faces, const Listing& listing) {
    std::vector<char> isMet(_Regions.size());
    for (const unsigned face : faces) _IsIn.at(face) = isMet[_RegionOf[face]] = true;
    std::vector<std::size_t> order;
    for (const std::size_t region : _Order) {
      if (!isMet[region]) {
        order.push_back(region);
        continue;
      }
      // Example: region 0 holds {0, 1, 2, 3} and {1, 2} is given. Region 1 is made of {1, 2},
      // region 0 keeps {0, 3}, and the order becomes 1, 0.
      const auto [inside, outside] = QelMeshRegion::computeLogicalSubRegions(
          _Regions[region].faces, [&](unsigned face) { return _IsIn[face] != 0; });
      // The inside part gets a new index and the rest keeps the old one, so _RegionOf has to
      // change just for the inside faces. A region that lies wholly inside keeps its index.
      const std::size_t own = outside ? _Regions.size() : region;
      if (outside) {
        // The new part inherits the earlier listings, as its faces were already explained by those
        // candidates.
        _Regions.push_back({inside, _Regions[region].listings});
        _Regions[region].faces = outside;
        for (const unsigned face : inside->getFaceIndices()) _RegionOf[face] = own;
      }
      _Regions[own].listings.push_back(listing);
      order.push_back(own);
      if (outside) order.push_back(region);
    }
    _Order = std::move(order);
    // Resets just the given marks: the vector serves the next split, and clearing it whole would
    // cost time for the entire mesh.
    for (const unsigned face : faces) _IsIn[face] = false;
  }

 private:
  std::vector<Region> _Regions;
  std::vector<std::size_t> _Order{0};  // of the regions
  std::vector<std::size_t> _RegionOf;  // of each face
  std::vector<char> _IsIn;             // for each face, while regions are split
};

// Both lists have to be sorted ascending, as set_difference requires; the result is sorted too.
std::vector<unsigned> Without(const std::vector<unsigned>& some, const std::vector<unsigned>& others) {
  std::vector<unsigned> left;
  std::ranges::set_difference(some, others, std::back_inserter(left));
  return left;
}

// Lets a split count as a solid for a while.
class AsSolid {
 public:
  explicit AsSolid(QelDigitizationProfileShape& split) : _Split(split) {
    _Split.setActionType(QelDigitizationProfileShape::Add);
  }
  // Runs on exceptions as well. The type becomes Surface whatever it was before.
  ~AsSolid() { _Split.setActionType(QelDigitizationProfileShape::Surface); }

 private:
  QelDigitizationProfileShape& _Split;
};

}  // namespace

QelFeatureDomainsComputation::QelFeatureDomainsComputation(const QelMesh& mesh, double boundaryTolerance,
                                                           double interiorTolerance, bool useOctrees,
                                                           double octreeRatio)
    : _Mesh(mesh), _BoundaryTolerance(boundaryTolerance), _InteriorTolerance(interiorTolerance) {
  if (!useOctrees) return;
  const auto [low, high] = mesh.computeBoundingBox();
  const auto build = [&, low = low, high = high](const std::vector<Eigen::Vector3d>& points) {
    // The ratio limits the depth: with a ratio of 8, cells are halved at most three times, from
    // half size 1 down to 1/8.
    auto octree = std::make_unique<QelOctree>((low + high) / 2, (high - low) / 2, (high - low) / 2 / octreeRatio);
    for (unsigned i = 0; i < points.size(); ++i) octree->addElement(i, points[i]);
    return octree;
  };
  _VertexOctree = build(mesh.getVertices());
  _FaceOctree = build(mesh.getFaceBarycenters());
}

std::vector<unsigned> QelFeatureDomainsComputation::findInBox(const std::vector<Eigen::Vector3d>& points,
                                                              const std::unique_ptr<QelOctree>& octree,
                                                              const QelOctree::OrientedBoundingBox& box) const {
  // The octree returns indices cell by cell, not ascending as the loop below does; a caller that
  // needs an order must sort.
  if (octree) return octree->getElementsInsideBox(box, QelOctree::getAxisAlignedBoundingBox(box));
  std::vector<unsigned> inside;
  for (unsigned i = 0; i < points.size(); ++i) {
    if (QelOctree::isPointInsideBox(points[i], box)) inside.push_back(i);
  }
  return inside;
}

QelFeatureDomainsComputation::Explained QelFeatureDomainsComputation::classifyFaces(
    const QelDigitizationProfileShape& candidate, const QelOctree::OrientedBoundingBox& box) const {
  const double strictTolerance = std::min(_BoundaryTolerance, StrictTolerance);
  struct Vertex {
    bool cover = false, contain = false, strict = false;
  };
  // Vertices outside the box keep false in all three fields, so a face with such a corner cannot
  // pass a test that needs all corners covered or contained.
  std::vector<Vertex> vertices(_Mesh.getVertices().size());
  for (const unsigned vertex : findInBox(_Mesh.getVertices(), _VertexOctree, box)) {
    const auto [coversStrictly, containsStrictly, covers, contains] = candidate.coversOrContainsPoint(
        _Mesh.getVertices()[vertex], strictTolerance, _BoundaryTolerance, _InteriorTolerance);
    vertices[vertex] = {covers, contains, coversStrictly || containsStrictly};
  }

  Explained explained;
  std::vector<unsigned> faces = findInBox(_Mesh.getFaceBarycenters(), _FaceOctree, box);
  // Without needs sorted lists, and cover and interior are filled in this order.
  std::ranges::sort(faces);
  for (const unsigned face : faces) {
    const auto all = [&](auto holds) {
      return std::all_of(_Mesh.getFaces()[face].begin(), _Mesh.getFaces()[face].end(),
                         [&](unsigned vertex) { return holds(vertices[vertex]); });
    };
    const Eigen::Vector3d &place = _Mesh.getFaceBarycenter(face), &normal = _Mesh.getFaceNormal(face);
    const bool onSide = all([](const Vertex& vertex) { return vertex.cover; }) &&
                        candidate.coversPoint(place, normal, _BoundaryTolerance);
    if (onSide || candidate.isLimitFace(place, normal, _BoundaryTolerance)) explained.cover.push_back(face);
    // At least one corner has to hold strictly; a face whose corners all pass just by the wider
    // tolerances is left out. Cover faces can pass here too, which is why the cover is subtracted
    // later.
    if (all([](const Vertex& vertex) { return vertex.cover || vertex.contain; }) &&
        !all([](const Vertex& vertex) { return !vertex.strict; }))
      explained.interior.push_back(face);
  }
  return explained;
}

std::tuple<std::vector<QelFeatureDomains>, std::vector<QelFeatureDomains>, std::vector<QelFeatureDomains>,
           QelMeshPartition>
QelFeatureDomainsComputation::computeFeatureDomains(const QelCandidateList& features, const QelCandidateList& splits,
                                                    const QelFilletList& fillets) const {
  std::vector<QelFeatureDomains> featureDomains(features.size()), splitDomains(features.size()),
      filletDomains(fillets.size());
  Regions regions(_Mesh.getFaces().size());

  const auto [low, high] = _Mesh.computeBoundingBox();
  const QelOctree::AxisAlignedBoundingBox meshBox{low, high};
  for (std::size_t i = 0; i < features.size(); ++i) {
    const auto classify = [&] {
      return classifyFaces(*features[i], features[i]->computeBoundingBox(meshBox, _BoundaryTolerance));
    };
    const auto key = std::pair(features[i], _BoundaryTolerance);
    // With a cache present, a candidate already classified at this boundary tolerance is not
    // classified again.
    if (_Known && !_Known->contains(key)) _Known->emplace(key, classify());
    const Explained explained = _Known ? _Known->at(key) : classify();
    const bool adds = features[i]->getActionType() == QelDigitizationProfileShape::Add;
    regions.Split(explained.cover,
                  {&featureDomains, i, {adds ? Domains::PositiveCover : Domains::NegativeCover, Domains::Cover}});
    // Faces on the cover are taken out, so that a feature does not list one region as both cover
    // and interior.
    regions.Split(
        Without(explained.interior, explained.cover),
        {&featureDomains, i, {adds ? Domains::PositiveInterior : Domains::NegativeInterior, Domains::Interior}});
  }
  std::vector<unsigned> all(_Mesh.getFaces().size());
  std::iota(all.begin(), all.end(), 0);
  for (std::size_t i = 0; i < splits.size(); ++i) {
    // A missing split adds nothing, but the ones after it keep their index.
    if (!splits[i]) continue;
    const AsSolid solid(*splits[i]);
    const Explained explained = classifyFaces(*splits[i], splits[i]->computeBoundingBox(_BoundaryTolerance));
    regions.Split(explained.cover, {&splitDomains, i, {Domains::NegativeCover, Domains::Cover}});
    // A split removes what is not inside it.
    regions.Split(Without(Without(all, explained.interior), explained.cover),
                  {&splitDomains, i, {Domains::NegativeInterior, Domains::Interior}});
  }
  for (std::size_t i = 0; i < fillets.size(); ++i) {
    // A fillet has no sign here, so its faces count as cover of both.
    regions.Split(fillets[i]->getFilletElements(),
                  {&filletDomains, i, {Domains::PositiveCover, Domains::NegativeCover, Domains::Cover}});
  }

  QelMeshPartition partition;
  for (const Regions::Region& region : regions.Get()) {
    // The position in the partition is the region number that the domains store.
    const auto number = static_cast<unsigned>(partition.size());
    region.faces->computeArea(_Mesh);
    partition.push_back(region.faces);
    for (const Regions::Listing& listing : region.listings) {
      for (const Domains::RegionType type : listing.types)
        listing.domains->at(listing.index).addRegionToDomain(type, number);
    }
  }
  return {std::move(featureDomains), std::move(splitDomains), std::move(filletDomains), std::move(partition)};
}
