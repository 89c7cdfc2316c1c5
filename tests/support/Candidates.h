#pragma once
#include <algorithm>
#include <numeric>

#include "QelCADSketchLine.h"
#include "QelDigitizationExtrude.h"
#include "QelFeatureDomains.h"
#include "QelFeatureTreeOptimizationMCTS.h"
#include "QelMesh.h"

// A polygon in the plane of x and y, as profile of a candidate.
inline std::shared_ptr<QelDigitizationProfile> Polygon(const std::vector<Eigen::Vector2d>& corners,
                                                       bool closed = true) {
  auto profile = std::make_shared<QelDigitizationProfile>(closed, 0);
  for (std::size_t i = 1; i < corners.size() + closed; ++i)
    profile->addSegment(std::make_shared<QelCADSketchLine>(corners[i - 1], corners[i % corners.size()]));
  return profile;
}

// A rectangle from the plane of x and y up, or down from a height. What removes material runs around it the other way.
inline std::shared_ptr<QelDigitizationExtrude> Extrusion(QelDigitizationProfileShape::ActionType action,
                                                         const Eigen::Vector2d& low, const Eigen::Vector2d& high,
                                                         double bottom, double top) {
  std::vector<Eigen::Vector2d> corners{low, {high.x(), low.y()}, high, {low.x(), high.y()}};
  if (action != QelDigitizationProfileShape::Add) std::reverse(corners.begin(), corners.end());
  auto candidate = std::make_shared<QelDigitizationExtrude>(Polygon(corners), false);
  candidate->setActionType(action);
  candidate->setLimitValues(bottom, top);
  return candidate;
}

// Regions of the given areas, each a triangle of its own.
inline QelMeshPartition Regions(const std::vector<double>& areas) {
  std::vector<Eigen::Vector3d> vertices;
  std::vector<QelMesh::Face> faces;
  for (const double area : areas) {
    const auto first = static_cast<unsigned>(vertices.size());
    vertices.insert(vertices.end(), {{0, 0, 0}, {2 * area, 0, 0}, {0, 1, 0}});
    faces.push_back({first, first + 1, first + 2});
  }
  QelMesh mesh(std::move(vertices), std::move(faces));
  mesh.computeFaceNormalsAndAreas(0);
  QelMeshPartition partition;
  for (unsigned face = 0; face < areas.size(); ++face) {
    partition.push_back(std::make_shared<QelMeshRegion>(std::vector<unsigned>{face}));
    partition.back()->computeArea(mesh);
  }
  return partition;
}

// What a candidate that adds, or one that removes, covers and contains.
inline QelFeatureDomains Touches(QelDigitizationProfileShape::ActionType action, const std::vector<unsigned>& cover,
                                 const std::vector<unsigned>& interior) {
  const bool adds = action == QelDigitizationProfileShape::Add;
  QelFeatureDomains domains;
  for (const unsigned region : cover) {
    domains.addRegionToDomain(QelFeatureDomains::Cover, region);
    domains.addRegionToDomain(adds ? QelFeatureDomains::PositiveCover : QelFeatureDomains::NegativeCover, region);
  }
  for (const unsigned region : interior) {
    domains.addRegionToDomain(QelFeatureDomains::Interior, region);
    domains.addRegionToDomain(adds ? QelFeatureDomains::PositiveInterior : QelFeatureDomains::NegativeInterior, region);
  }
  return domains;
}

// A body known only by the regions of its surface, and candidates known only by what they touch of it.
struct MadeUpBody {
  explicit MadeUpBody(std::vector<double> areasOfRegions = {}) : areas(std::move(areasOfRegions)) {}

  std::vector<double> areas;
  QelCandidateList candidates;
  std::vector<QelFeatureDomains> domains;
  QelFilletList fillets;
  std::vector<QelFeatureDomains> filletsDomains;

  void OfferFillet(double radius, const std::vector<unsigned>& cover, const std::vector<unsigned>& tangent) {
    fillets.push_back(std::make_shared<QelDigitizationFillet>());
    fillets.back()->setRadius(radius);
    fillets.back()->setFilletTangentElements(tangent);
    filletsDomains.push_back(Touches(QelDigitizationProfileShape::Add, cover, {}));
    for (const unsigned region : cover)
      filletsDomains.back().addRegionToDomain(QelFeatureDomains::NegativeCover, region);
  }
  void Offer(QelDigitizationProfileShape::ActionType action, const std::vector<unsigned>& cover,
             const std::vector<unsigned>& interior) {
    candidates.push_back(Extrusion(action, {0, 0}, {1, 1}, 0, 1));
    domains.push_back(Touches(action, cover, interior));
  }
  std::unique_ptr<QelFeatureTreeOptimizationMCTS> Optimization() const {
    return std::make_unique<QelFeatureTreeOptimizationMCTS>(
        std::accumulate(areas.begin(), areas.end(), 0.0), candidates, QelCandidateList(), fillets, domains,
        std::vector<QelFeatureDomains>(candidates.size()), filletsDomains, Regions(areas));
  }
};

// Thirty candidates over 200 regions. Twenty of them, a block with its pockets and bosses, explain all of it; the
// others, each larger than a pocket, explain parts of the same surface and bury or cut away some more. `truth` gets the
// twenty.
inline MadeUpBody BlockAmongDecoys(std::vector<unsigned>& truth) {
  constexpr unsigned outside = 80, pockets = 14, pocketSize = 7, bosses = 5;
  std::mt19937 random(1);
  MadeUpBody body;
  for (unsigned region = 0; region < 200; ++region) body.areas.push_back(1 + random() % 20);
  const auto range = [](unsigned first, unsigned count) {
    std::vector<unsigned> regions(count);
    std::iota(regions.begin(), regions.end(), first);
    return regions;
  };
  constexpr auto add = QelDigitizationProfileShape::Add, remove = QelDigitizationProfileShape::Remove;
  const unsigned firstBoss = outside + pockets * pocketSize;
  for (unsigned i = 0; i < 10; ++i) {  // a decoy before every two that are true
    body.Offer(i % 2 ? add : remove, range(i * 17, 16), range(i * 17 + 16, 8));
    for (unsigned j = 2 * i; j < 2 * i + 2; ++j) {
      truth.push_back(static_cast<unsigned>(body.candidates.size()));
      if (j < pockets)
        body.Offer(remove, range(outside + j * pocketSize, pocketSize), {});
      else if (j < pockets + bosses)
        body.Offer(add, range(firstBoss + (j - pockets) * 4, j + 1 < pockets + bosses ? 4 : 6), {});
      else
        body.Offer(add, range(0, outside), range(outside, pockets * pocketSize));
    }
  }
  return body;
}
