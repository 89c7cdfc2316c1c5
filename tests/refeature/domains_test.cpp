/*
 * Checks the pieces from which features are judged: a mesh, the regions that group its faces, the
 * domains that list regions, and a basket of candidate features. Square() and MakeDomains() supply
 * inputs small enough to follow by hand. Areas pass upwards from faces to regions to domains,
 * while combining domains works on region numbers alone and needs no mesh.
 */
#include <gmock/gmock.h>

#include "QelFeatureBasket.h"
#include "QelMesh.h"

namespace {

using testing::ElementsAre;
using Domains = QelFeatureDomains;

QelFeatureDomains MakeDomains(std::map<Domains::RegionType, std::vector<unsigned>> regions) {
  QelFeatureDomains domains;
  for (const auto& [type, list] : regions) {
    for (const unsigned region : list) domains.addRegionToDomain(type, region);
  }
  return domains;
}

// A square of 2 x 2 at height 1, cut along its diagonal.
QelMesh Square() {
  QelMesh mesh({{0, 0, 1}, {2, 0, 1}, {2, 2, 1}, {0, 2, 1}}, {{0, 1, 2}, {0, 2, 3}});
  mesh.computeFaceBarycenters();
  mesh.computeFaceNormalsAndAreas(1e-8);
  return mesh;
}

TEST(Mesh, MeasuresItsFaces) {
  const QelMesh mesh = Square();
  EXPECT_DOUBLE_EQ(mesh.computeMeshArea(), 4);
  EXPECT_DOUBLE_EQ(mesh.computeSubMeshArea({1}), 2);
  EXPECT_EQ(mesh.getFaceNormal(0), Eigen::Vector3d(0, 0, 1));
  // The mean of corners (0, 0), (2, 0) and (2, 2) is (4/3, 2/3).
  EXPECT_TRUE(mesh.getFaceBarycenter(0).isApprox(Eigen::Vector3d(4. / 3, 2. / 3, 1)));
  EXPECT_EQ(mesh.computeBoundingBox().second, Eigen::Vector3d(2, 2, 1));
  EXPECT_DOUBLE_EQ(mesh.computeBoundingSphere().second, std::sqrt(2.));
  // The face uses vertex 0 twice and also vertex 1, although there is just one vertex.
  EXPECT_THROW(QelMesh({{0, 0, 0}}, {{0, 0, 1}}), std::invalid_argument);
}

TEST(MeshRegion, SplitsOnlyWhereFacesDiffer) {
  const auto region = std::make_shared<QelMeshRegion>(std::vector<unsigned>{4, 7, 9});
  const auto [odd, even] = QelMeshRegion::computeLogicalSubRegions(region, [](unsigned face) { return face % 2 == 1; });
  EXPECT_THAT(odd->getFaceIndices(), ElementsAre(7, 9));
  EXPECT_THAT(even->getFaceIndices(), ElementsAre(4));
  // When the test does not divide the region, the same object comes back on its side and the other
  // side is null. The comparison is between pointers, so a copy would fail.
  const auto all = QelMeshRegion::computeLogicalSubRegions(region, [](unsigned) { return true; });
  EXPECT_EQ(all, std::make_pair(region, std::shared_ptr<QelMeshRegion>()));
  const auto none = QelMeshRegion::computeLogicalSubRegions(region, [](unsigned) { return false; });
  EXPECT_EQ(none, std::make_pair(std::shared_ptr<QelMeshRegion>(), region));
}

TEST(FeatureDomain, CombinesInTheOrderOfTheFirst) {
  const QelFeatureDomain a({5, 1, 3}), b({3, 8, 5, 8});
  // Regions 5 and 3 keep the order they have in a, not that of b. The union appends what a lacks,
  // and 8 is taken once although b was given it twice.
  EXPECT_THAT(intersectDomains(a, b).getMeshRegions(), ElementsAre(5, 3));
  EXPECT_THAT(subtractDomains(a, b).getMeshRegions(), ElementsAre(1));
  EXPECT_THAT(uniteDomains(a, b).getMeshRegions(), ElementsAre(5, 1, 3, 8));
  EXPECT_THAT(subtractDomains(a, {}).getMeshRegions(), ElementsAre(5, 1, 3));
  EXPECT_TRUE(intersectDomains(a, {}).isEmpty());
}

TEST(FeatureDomain, CountsARegionAsOftenAsItIsListed) {
  const QelMesh mesh = Square();
  const QelMeshPartition partition{std::make_shared<QelMeshRegion>(std::vector<unsigned>{0, 1})};
  // The domain is later handed the partition but no mesh, so the region must have measured itself
  // beforehand.
  partition[0]->computeArea(mesh);
  QelFeatureDomain domain;
  domain.addRegion(0);
  // The second addRegion() changes nothing, so the area stays 4. Adding without the check lists
  // the region twice, and its area counts twice: 4 + 4 = 8.
  domain.addRegion(0);
  EXPECT_DOUBLE_EQ(domain.computeArea(partition), 4);
  domain.addRegionWithoutChecking(0);
  EXPECT_DOUBLE_EQ(domain.computeArea(partition), 8);
}

// A block whose top is region 0 and whose inside holds the walls of a pocket, region 1. The pocket swallows region 2 of
// the block's surface.
TEST(FeatureDomains, APocketShowsWhereItCutsIntoMaterial) {
  const auto block = MakeDomains({{Domains::Cover, {0, 2}},
                                  {Domains::PositiveCover, {0, 2}},
                                  {Domains::Interior, {1}},
                                  {Domains::PositiveInterior, {1}}});
  const auto pocket = MakeDomains({{Domains::Cover, {1}},
                                   {Domains::NegativeCover, {1}},
                                   {Domains::Interior, {2}},
                                   {Domains::NegativeInterior, {2}}});
  const QelFeatureDomains blockFirst = combineSequenceDomains(combineSequenceDomains({}, block), pocket);
  // Region 2 leaves the surface because it lies inside the pocket. Region 1 lay inside the block,
  // so cutting there exposes it: it joins the positive cover and leaves the positive interior.
  EXPECT_THAT(blockFirst.getDomainRegions(Domains::PositiveCover), ElementsAre(0, 1));
  EXPECT_THAT(blockFirst.getDomainRegions(Domains::NegativeCover), ElementsAre(1));
  EXPECT_THAT(blockFirst.getDomainRegions(Domains::PositiveInterior), ElementsAre());
  EXPECT_THAT(blockFirst.getDomainRegions(Domains::NegativeInterior), ElementsAre(2));
  // The other way round the block buries the pocket, and region 2 also lies in a volume that was removed before.
  const QelFeatureDomains pocketFirst = combineSequenceDomains(combineSequenceDomains({}, pocket), block);
  EXPECT_THAT(pocketFirst.getDomainRegions(Domains::PositiveCover), ElementsAre(0, 2));
  EXPECT_THAT(pocketFirst.getDomainRegions(Domains::NegativeCover), ElementsAre(2));
  // A default object has what combining needs, as the calls above show, but one made from an empty
  // map lacks the entries and is refused.
  EXPECT_THROW(combineSequenceDomains({}, QelFeatureDomains(std::map<Domains::RegionType, QelFeatureDomain>())),
               std::out_of_range);
}

TEST(FeatureBasket, KnowsWhatCandidatesCanStillMake) {
  // Two that add share region 0; one that removes covers region 1, inside the first; region 2 only it covers.
  const std::vector<QelFeatureDomains> domains{
      MakeDomains({{Domains::PositiveCover, {0}}, {Domains::PositiveInterior, {1}}}),
      MakeDomains({{Domains::PositiveCover, {0}}}), MakeDomains({{Domains::NegativeCover, {1, 2}}})};
  QelFeatureBasket basket(domains, 3);
  // Region 0 comes from the candidates that add. Region 1 counts only because the third candidate
  // can cut it out of the first one's interior; region 2 lies in no such interior.
  EXPECT_THAT(basket.computeExteriorPotentialCover().getMeshRegions(), ElementsAre(0, 1));
  EXPECT_THAT(basket.computeInteriorPotentialCover().getMeshRegions(), ElementsAre(1, 2));
  // The first argument is looked up in the map, whose list names the candidates to drop. Key 5 is
  // missing there.
  EXPECT_THROW(basket.remove(5, {{0, {0}}}, domains), std::out_of_range);
  basket.remove(0, {{0, {0}}}, domains);
  basket.remove(0, {{0, {0}}}, domains);  // gone already
  EXPECT_THAT(basket.getAvailableFeatures(), ElementsAre(1, 2));
  // Region 0 can still come from candidate 1, but with candidate 0 gone there is no material left
  // around region 1.
  EXPECT_THAT(basket.computeExteriorPotentialCover().getMeshRegions(), ElementsAre(0));
  basket.remove(7, {{7, {1, 2}}}, domains);
  EXPECT_TRUE(basket.computeExteriorPotentialCover().isEmpty());
  EXPECT_TRUE(basket.computeInteriorPotentialCover().isEmpty());
}

}  // namespace
