/*
 * Checks how candidate features are matched to a triangle mesh, picked into a sequence and turned
 * into a feature tree. Several tests share one mesh, a block with a pocket, whose areas can be
 * worked out by hand, so expected covers are sums of rectangles. Candidates first go through the
 * domain computation, which divides the mesh into regions; the search and the cleaning up after it
 * then work with the indices of those regions. The fixture catches standard output while a test
 * runs and sets the logger's verbosity again afterwards.
 */
#include <gmock/gmock.h>

#include <Eigen/Geometry>
#include <iostream>
#include <sstream>

#include "Candidates.h"
#include "QelCADFeatureTree.h"
#include "QelFeatureDomainsComputation.h"
#include "QelFeatureTreeInference.h"
#include "VopLoggerInterface.h"
#include "ZavfynProjectPilot.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Domains = QelFeatureDomains;
constexpr auto Add = QelDigitizationProfileShape::Add;
constexpr auto Remove = QelDigitizationProfileShape::Remove;
constexpr auto Surface = QelDigitizationProfileShape::Surface;

// Triangles of about the same size over rectangles, whose normals are those of u x v.
class MeshMaker {
 public:
  void Rectangle(const Eigen::Vector3d& corner, const Eigen::Vector3d& u, const Eigen::Vector3d& v) {
    // A side of 100 gets 20 cells and one of 12 would get 3, so no cell is longer than 5 in either
    // direction.
    const auto cellsU = unsigned(std::ceil(u.norm() / 5)), cellsV = unsigned(std::ceil(v.norm() / 5));
    // Corners are not shared with earlier rectangles, so the indices start at the current end of
    // the list.
    const auto first = unsigned(_Vertices.size()), row = cellsU + 1;
    for (unsigned j = 0; j <= cellsV; ++j) {
      for (unsigned i = 0; i <= cellsU; ++i) _Vertices.push_back(corner + u * i / cellsU + v * j / cellsV);
    }
    for (unsigned j = 0; j < cellsV; ++j) {
      for (unsigned i = 0; i < cellsU; ++i) {
        const unsigned a = first + j * row + i;
        // Both triangles turn from u towards v. Swapping two corners of one would flip its normal.
        _Faces.push_back({a, a + 1, a + row + 1});
        _Faces.push_back({a, a + row + 1, a + row});
      }
    }
  }
  QelMesh Make() const {
    QelMesh mesh(_Vertices, _Faces);
    mesh.computeFaceBarycenters();
    mesh.computeFaceNormalsAndAreas(1e-8);
    return mesh;
  }

 private:
  std::vector<Eigen::Vector3d> _Vertices;
  std::vector<QelMesh::Face> _Faces;
};

// A block of 100 x 60 x 40 with a pocket of 40 x 20 x 10 in the middle of its top.
QelMesh PocketedBlock() {
  MeshMaker maker;
  const Eigen::Vector3d x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The sides are ordered so that their cross product points out of the material: y before x gives
  // -z for the bottom. The walls of the pocket therefore face into the pocket.
  maker.Rectangle({0, 0, 0}, 60 * y, 100 * x);
  maker.Rectangle({0, 0, 0}, 100 * x, 40 * z);
  maker.Rectangle({0, 60, 0}, 40 * z, 100 * x);
  maker.Rectangle({0, 0, 0}, 40 * z, 60 * y);
  maker.Rectangle({100, 0, 0}, 60 * y, 40 * z);
  // Four strips frame the opening of 40 x 20; one rectangle for the whole top would close the
  // pocket.
  maker.Rectangle({0, 0, 40}, 100 * x, 20 * y);
  maker.Rectangle({0, 40, 40}, 100 * x, 20 * y);
  maker.Rectangle({0, 20, 40}, 30 * x, 20 * y);
  maker.Rectangle({70, 20, 40}, 30 * x, 20 * y);
  maker.Rectangle({30, 20, 30}, 40 * x, 20 * y);
  maker.Rectangle({30, 20, 30}, 10 * z, 40 * x);
  maker.Rectangle({30, 40, 30}, 40 * x, 10 * z);
  maker.Rectangle({30, 20, 30}, 20 * y, 10 * z);
  maker.Rectangle({70, 20, 30}, 10 * z, 20 * y);
  return maker.Make();
}
// BlockArea is 24800 with an unbroken top. The floor of the pocket makes up for the piece missing
// there, so the mesh has 24800 + 1200 = 26000 in all.
constexpr double BlockArea = 2 * (100 * 60 + 100 * 40 + 60 * 40), WallArea = 2 * (40 + 20) * 10, FloorArea = 40 * 20;

class Inference : public testing::Test {
 protected:
  // Members are initialized in the order of their declaration, so _Said must stay above _Standard:
  // its buffer has to exist here.
  Inference() : _Standard(std::cout.rdbuf(_Said.rdbuf())) {}
  ~Inference() override {
    // Has to happen before _Said is destroyed, or std::cout would be left with a dead buffer.
    std::cout.rdbuf(_Standard);
    VopLoggerInterface::setVerbosity(-1);
  }
  const QelMesh mesh = PocketedBlock();
  const std::shared_ptr<QelDigitizationExtrude> block = Extrusion(Add, {0, 0}, {100, 60}, 0, 40);
  const std::shared_ptr<QelDigitizationExtrude> pocket = Extrusion(Remove, {30, 20}, {70, 40}, 30, 40);

 private:
  std::ostringstream _Said;
  std::streambuf* _Standard;
};

TEST_F(Inference, CutsTheMeshWhereCandidatesDiffer) {
  ASSERT_NEAR(mesh.computeMeshArea(), BlockArea + WallArea, 1e-6);
  const auto compute = [&](bool octrees) {
    return QelFeatureDomainsComputation(mesh, 0.1, 0.1, octrees, 8).computeFeatureDomains({block, pocket}, {}, {});
  };
  const auto [domains, splitDomains, filletDomains, partition] = compute(false);
  // The init captures give the structured bindings ordinary references, as not every compiler lets
  // a lambda capture the bindings themselves.
  const auto area = [&, &domains = domains, &partition = partition](unsigned candidate, Domains::RegionType type) {
    return domains.at(candidate).getDomain(type).computeArea(partition);
  };
  // Of the mesh, 24800 - 800 = 24000 lies on the outside of the block. The other 2000 lies within
  // the block and is just what the pocket covers.
  EXPECT_NEAR(area(0, Domains::PositiveCover), BlockArea - FloorArea, 1e-6);
  EXPECT_NEAR(area(0, Domains::PositiveInterior), WallArea + FloorArea, 1e-6);
  EXPECT_NEAR(area(1, Domains::NegativeCover), WallArea + FloorArea, 1e-6);
  EXPECT_EQ(area(1, Domains::Interior), 0);
  EXPECT_EQ(partition.size(), 2);
  // No splits were passed, yet there is one entry for each of the two candidates.
  EXPECT_EQ(splitDomains.size(), 2);

  // Octrees must give the same regions in the same order, since region indices are used to refer
  // to them.
  const auto withOctrees = compute(true);
  for (std::size_t i = 0; i < partition.size(); ++i)
    EXPECT_EQ(std::get<3>(withOctrees).at(i)->getFaceIndices(), partition[i]->getFaceIndices());
}

// The middle of such a mesh is rounded, and one of its sides lies beyond half its width.
TEST_F(Inference, SurfacesCoverAlsoTheBorderOfTheMesh) {
  for (const double x : {0.1, 0.3, 0.7, 1.3}) {
    MeshMaker maker;
    const Eigen::Vector3d y(0, 60, 0), z(0, 0, 40);
    maker.Rectangle({x, 0, 0}, z, y);
    // The two walls are all there is of this mesh, so the sheet must cover 2 * 60 * 40 = 4800
    // whichever way x is rounded.
    maker.Rectangle({x + 58.1, 0, 0}, y, z);
    const QelMesh walls = maker.Make();
    const auto sheet = Extrusion(Add, {x, 0}, {x + 58.1, 60}, 0, 40);
    sheet->setActionType(Surface);
    const auto [domains, splitDomains, filletDomains, partition] =
        QelFeatureDomainsComputation(walls, 0.1, 0.1, false, 2).computeFeatureDomains({sheet}, {}, {});
    EXPECT_NEAR(domains[0].getDomain(Domains::Cover).computeArea(partition), 2 * 60 * 40, 1e-6) << x;
  }
}

TEST_F(Inference, SplitsRemoveWhatIsNotInsideThem) {
  // Reaches 1 beyond the block except at x = 50, its middle. Cell borders run there as well, so no
  // triangle is crossed and exactly 13000 is left outside.
  const auto half = Extrusion(Add, {-1, -1}, {50, 61}, -1, 41);
  half->setActionType(Surface);
  QelDigitizationFillet fillet;
  fillet.setFilletElements({0, 1});
  const auto [domains, splitDomains, filletDomains, partition] =
      QelFeatureDomainsComputation(mesh, 0.1, 0.1, false, 2)
          .computeFeatureDomains({block, pocket}, {nullptr, half}, {std::make_shared<QelDigitizationFillet>(fillet)});
  // A null split stands for no split and keeps its place, so that entry 1 still belongs to half.
  EXPECT_TRUE(splitDomains[0].getDomain(Domains::Interior).isEmpty());
  EXPECT_NEAR(splitDomains[1].getDomain(Domains::NegativeInterior).computeArea(partition), (BlockArea + WallArea) / 2,
              1e-6);
  // The caller's split must come back with the action type it had.
  EXPECT_EQ(half->getActionType(), Surface);
  ASSERT_EQ(filletDomains[0].getDomainRegions(Domains::Cover).size(), 1);
  EXPECT_THAT(partition[filletDomains[0].getDomainRegions(Domains::Cover)[0]]->getFaceIndices(), ElementsAre(0, 1));
}

TEST_F(Inference, BuildsTheTreeOfAPocketedBlock) {
  const auto lower = Extrusion(Add, {0, 0}, {100, 60}, 0, 30);  // to the floor of the pocket
  const auto island = Extrusion(Add, {30, 20}, {70, 40}, 0, 30);
  QelFeatureTreeInference inference(mesh, QelFeatureTreeInferenceParameters::getParametersFromCategory("Uniform"));
  // The block comes last among the candidates but first in the result: the pocket can only be
  // taken from something that is already there.
  const QelFeatureSequence sequence = inference.optimizeFeatureTree({lower, pocket, island, block}, {});
  EXPECT_THAT(sequence.getSequenceFeatures(), ElementsAre(block, pocket));
  EXPECT_NEAR(sequence.computeCurrentCoverArea(inference.getPartition()), mesh.computeMeshArea(), 1e-6);

  const auto tree = inference.generateFeatureTree(sequence.getSequenceFeatures(), {});
  ASSERT_EQ(tree->getFeatures().size(), 2);
  // The cast gives the address of the base part, so that both pointers compare as the same type.
  // The tree must hold the pocket itself and no copy.
  EXPECT_EQ(tree->getProfileSurfaceFeatures().at(1).get(), static_cast<QelCADProfileSurface*>(pocket.get()));
  EXPECT_EQ(inference.optimizeKFeatureTrees({block, pocket}, {}, 2).size(), 2);
}

TEST_F(Inference, LimitsFollowSurfacesThatAreThere) {
  // Face 0 is on the bottom of the block, which exists before the pocket does. The last face
  // belongs to the rectangle at x = 70, which only the pocket creates, so that limit has to go.
  pocket->setSupUpToFaces({0});
  pocket->setInfUpToFaces({static_cast<unsigned>(mesh.getFaces().size()) - 1});  // its own wall
  QelFeatureTreeInference inference(mesh, {});
  const auto domains = std::get<0>(inference.computeFeatureDomains({block, pocket}, {}, {}, {}));
  inference.setFeatureConstraints({block, pocket}, domains);
  EXPECT_EQ(pocket->getUpToSurfaceModes(), std::pair(false, true));
}

TEST_F(Inference, SplitsBySegmentsCutAlongTheMesh) {
  QelFeatureTreeInference inference(mesh, {});
  // All four sides of the block lie on the mesh and cut nothing; those of the pocket would cut away the block beside
  // them.
  EXPECT_EQ(inference.generateElementarySplits({block}).size(), 4);
  EXPECT_THAT(inference.generateElementarySplits({pocket}), IsEmpty());
  const QelCandidateList splits = inference.generateElementarySplits({block});
  EXPECT_THAT(inference.generateElementarySplits(splits), IsEmpty());
  const QelCandidateList closed = inference.generateClosedProfileSplits({pocket, block});
  // A candidate without a usable split gets a null entry, which keeps the list in step with the
  // candidates.
  EXPECT_EQ(closed[0], nullptr);
  EXPECT_EQ(closed[1]->getActionType(), Surface);
  // The block starts at 0 and is 40 high; its split has to start more than that height below it.
  EXPECT_LT(closed[1]->getLimitValues().first, -40);
}

TEST(InferenceParameters, GiveNoisyMeshesMoreRoom) {
  // Names are compared with their case, and unknown or empty ones get the smaller tolerance.
  for (const auto& [category, tolerance] : std::map<std::string, double>{
           {"Scan", 0.008}, {"ArtificialNoise", 0.008}, {"Uniform", 0.002}, {"scan", 0.002}, {"", 0.002}})
    EXPECT_EQ(QelFeatureTreeInferenceParameters::getParametersFromCategory(category).optimization.tolerance, tolerance);
}

// Two candidates add nothing to the block. One of the splits cuts into it, where region 1 comes to light.
TEST(PostProcessing, DropsWhatAddsNothingAndAddsSplitsThatDo) {
  const QelMeshPartition partition = Regions({90, 10});
  const auto block = Extrusion(Add, {0, 0}, {1, 1}, 0, 1), split = Extrusion(Surface, {0, 0}, {1, 1}, 0, 1);
  QelFeatureSequence sequence;
  sequence.addFeatureToSequence(block, 4, Touches(Add, {0}, {1}), partition);
  sequence.addFeatureToSequence(nullptr, 5, {}, partition);  // left out by the search
  sequence.addFeatureToSequence(block, 6, Touches(Add, {}, {1}), partition);
  // The second pass takes the result of the first, which must neither grow by another split nor
  // lose anything.
  for (const char* time : {"once", "again"}) {
    SCOPED_TRACE(time);
    sequence = QelFeatureTreeOptimizationPostProcessing::postProcessSequence(
        sequence, {split, split}, {Touches(Surface, {0}, {}), Touches(Surface, {1}, {})}, partition);
    EXPECT_THAT(sequence.getSequenceFeatures(), ElementsAre(block, split));
    // Only the block has a candidate index; the added split brings none.
    EXPECT_THAT(sequence.getSequenceFeaturesIdx(), ElementsAre(4));
  }
}

}  // namespace
