/*
 * Checks a clustering graph on one small example whose results can be worked out by hand, since
 * distances come from the item numbers. Triangle() builds the nodes and edges, setting the
 * distance function ranks the edges, and the tests then collapse, remove, lock or cluster and look
 * at what is left. Digitization hands out copies of the same graph, so the layer above it can be
 * tested on known clusters.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <limits>

#include "QelDigitizationInterface.h"

namespace {

using testing::ElementsAre;
using testing::Key;
using testing::Pair;

// Holds the items of all that were merged.
template <class Element>
struct Group : Element {
  using Element::Element;
  // The result is a Group again and can be merged once more. Items keep the order of the elements,
  // and repeated ones stay.
  std::shared_ptr<Element> merge(const typename Element::ElementList& elements) const override {
    std::vector<unsigned> all;
    for (const auto& element : elements)
      all.insert(all.end(), element->getIndices().begin(), element->getIndices().end());
    return std::make_shared<Group>(all);
  }
};
using Node = Group<QelGeometricNodeInterface>;
using Edge = Group<QelGeometricEdgeInterface>;

// Between the sums of the items.
struct Distance : QelGraphDistanceInterface {
  static double Sum(const std::vector<unsigned>& items) {
    double sum = 0;
    for (const unsigned item : items) sum += item;
    return sum;
  }
  double computeDistance(const QelGeometricNodeInterface& first, const QelGeometricNodeInterface& second,
                         const QelGeometricEdgeInterface& edge) const override {
    const double distance = std::abs(Sum(first.getIndices()) - Sum(second.getIndices()));
    // An edge without items gives NaN, which lets the last test show that computeGraphDistance()
    // throws on it.
    return edge.getIndices().empty() ? std::nan("") : distance;
  }
};

// 1, 2 and 4 form a triangle, from which 8 hangs at 4. Edges carry the sum of their ends.
QelShapeClusteringGraph Triangle() {
  QelShapeClusteringGraph::NodeMap nodes;
  // Powers of two give every pair a different sum, so an edge id also tells its ends: 12 can only
  // be 4 and 8.
  for (const unsigned id : {1, 2, 4, 8}) nodes[id] = std::make_shared<Node>(std::vector<unsigned>{id});
  QelShapeClusteringGraph::EdgeMap edges;
  QelShapeClusteringGraph::AdjacencyList adjacency;
  for (const auto& [a, b] : {std::pair(1u, 2u), {1u, 4u}, {2u, 4u}, {4u, 8u}}) {
    edges[a + b] = std::make_shared<Edge>(std::vector<unsigned>{a + b});
    adjacency[a][b] = adjacency[b][a] = a + b;
  }
  QelShapeClusteringGraph graph;
  // The last argument lists the edges that share a node with an edge: 3 meets 5 at node 1 and 6 at
  // node 2, but not 12.
  graph.buildGraph(nodes, edges, adjacency, {{3, {5, 6}}, {5, {3, 6, 12}}, {6, {3, 5, 12}}, {12, {5, 6}}});
  return graph;
}

TEST(ClusteringGraph, CollapsesTheNearestNeighboursFirst) {
  QelShapeClusteringGraph graph = Triangle();
  EXPECT_THROW(graph.getSmallestEdge(), std::runtime_error);
  EXPECT_THROW(graph.setDistanceFunction(nullptr), std::logic_error);
  graph.setDistanceFunction(std::make_shared<Distance>());
  EXPECT_EQ(graph.getSmallestEdge(), 3);
  EXPECT_EQ(graph.getSmallestDistance(), 1);

  // Node 1 now holds items 1 and 2. Edges 5 and 6 both lead from it to 4 and merge into 5, whose
  // distance falls from 3 to |3 - 4| = 1.
  EXPECT_EQ(graph.collapseEdge(3, true), 1);
  EXPECT_THAT(graph.getNodes().at(1)->getIndices(), ElementsAre(1, 2));
  EXPECT_THAT(graph.getEdges(), ElementsAre(Key(5), Key(12)));
  EXPECT_THAT(graph.getEdges().at(5)->getIndices(), ElementsAre(5, 6));
  EXPECT_THAT(graph.getSortedEdges(), ElementsAre(Pair(5, 1), Pair(12, 4)));
  EXPECT_THAT(graph.getEdgeAdjacency(), ElementsAre(Pair(5, ElementsAre(12)), Pair(12, ElementsAre(5))));
  EXPECT_THAT(graph.getAdjacencyList().at(4), ElementsAre(Pair(1, 5), Pair(8, 12)));
  EXPECT_THAT(graph.computeIndexToNodeMapping(), ElementsAre(Pair(1, 1), Pair(2, 1), Pair(4, 4), Pair(8, 8)));

  // Both remaining edges end at 4 and go with it; 8 stays as a node without neighbours.
  graph.removeNode(4);
  EXPECT_TRUE(graph.getSortedEdges().empty());
  EXPECT_TRUE(graph.getAdjacencyList().at(8).empty());
  EXPECT_THROW(graph.removeNode(4), std::out_of_range);
}

TEST(ClusteringGraph, LeavesLockedElementsAlone) {
  QelShapeClusteringGraph graph = Triangle();
  // With node 1 locked, edges 3 and 5 get the largest double as distance, which leaves 6 in front
  // with |2 - 4| = 2.
  graph.getNodes().at(1)->setLocked(true);
  graph.setDistanceFunction(std::make_shared<Distance>());
  EXPECT_EQ(graph.getSmallestEdge(), 6);
  EXPECT_EQ(graph.getSortedEdges().rbegin()->second, std::numeric_limits<double>::max());
  EXPECT_THROW(graph.collapseEdge(3, true), std::runtime_error);
  EXPECT_EQ(graph.collapseEdge(3, false), 1);
}

TEST(ClusteringGraph, MergesClustersAsFarAsTheyHangTogether) {
  QelShapeClusteringGraph graph = Triangle();
  graph.setDistanceFunction(std::make_shared<Distance>());
  const auto copy = graph.copyGraphShallow();
  // 1 and 2 share edge 3 and merge. 8 reaches them only through 4, which is not in the cluster, so
  // it stays apart. The empty cluster keeps its place.
  EXPECT_THAT(graph.clusterKnownNodeClusters({{1, 2, 8}, {}}, true), ElementsAre(ElementsAre(1, 8), ElementsAre()));
  EXPECT_THAT(graph.getNodes(), ElementsAre(Key(1), Key(4), Key(8)));
  EXPECT_TRUE(graph.getNodes().at(8)->isLocked());
  EXPECT_EQ(graph.getSmallestDistance(), std::numeric_limits<double>::max());
  EXPECT_EQ(copy->getNodes().size(), 4);
  const auto [numbers, count] = graph.computeIndexToClusterMapping([](const auto& node) { return node.isLocked(); });
  // Nodes that pass the test are numbered from 0. Node 1 brings items 1 and 2, and the unlocked 4
  // is left out.
  EXPECT_THAT(numbers, ElementsAre(Pair(1, 0), Pair(2, 0), Pair(8, 1)));
  EXPECT_EQ(count, 2);
}

TEST(ClusteringGraph, RefusesAnEdgeWithDifferentEnds) {
  QelShapeClusteringGraph graph = Triangle();
  // Edge 7 would join 1 to 2 and also 3 to 4.
  EXPECT_THROW(graph.buildGraph({}, {}, {{1, {{2, 7}}}, {3, {{4, 7}}}}, {}), std::runtime_error);
  EXPECT_EQ(graph.getNodes().size(), 4);
}

struct Digitization : QelDigitizationInterface {
  GraphPtr instanciateShapeGraph(const Clusters&, bool) const override { return Triangle().copyGraphShallow(); }
};

TEST(Digitization, MakesGraphsOfItsOwnElements) {
  Digitization digitization;
  const auto [graph, clusters] = digitization.instanciateShapeGraphFromClusters({{2, 4}}, true);
  EXPECT_THAT(clusters, ElementsAre(ElementsAre(2)));
  EXPECT_THROW(digitization.castShapeGraphTypes(*graph, nullptr, nullptr), std::runtime_error);
  const auto edge = graph->getEdges().at(3);
  // Node 2 holds items 2 and 4, so a node is made for each and the two are merged, keeping the
  // lock. Without an edge function the edges stay the same objects.
  digitization.castShapeGraphTypes(
      *graph, [](const auto&, unsigned item) { return std::make_shared<Node>(std::vector<unsigned>{item * 10}); },
      nullptr);
  EXPECT_THAT(graph->getNodes().at(2)->getIndices(), ElementsAre(20, 40));
  EXPECT_TRUE(graph->getNodes().at(2)->isLocked());
  EXPECT_EQ(graph->getEdges().at(3), edge);

  digitization.setCurvatures({{1, 2}, {3, 4}});
  digitization.setCurvatureDirections({{1, 0, 0}, {0, 1, 0}});
  digitization.scaleCurvatures(2);
  const auto [curvatures, directions] = digitization.extractCurvaturesAndDirections({1});
  EXPECT_EQ(curvatures.at(0), Eigen::Vector2d(6, 8));
  EXPECT_EQ(directions.at(0), Eigen::Vector3d(0, 1, 0));
  digitization.clearDigitizationInterface();
  EXPECT_TRUE(digitization.getCurvatures().empty());
  EXPECT_EQ(digitization.getCurvatureDirections().size(), 2);
}

TEST(GraphDistance, IsANumber) {
  EXPECT_THROW(Distance().computeGraphDistance(Node({1}), Node({2}), Edge()), std::invalid_argument);
}

}  // namespace
