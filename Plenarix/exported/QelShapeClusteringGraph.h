#pragma once
#include <functional>
#include <map>
#include <set>

#include "QelGraphDistanceInterface.h"

// A graph for joining elements of a shape into ever larger clusters, nearest neighbours first. Nodes and edges have
// numbers that the caller chooses; merged ones keep the smallest. An unknown number throws std::out_of_range.
//
//   QelShapeClusteringGraph graph;
//   graph.buildGraph({{0, node}, {1, otherNode}}, {{7, between}}, {{0, {{1, 7}}}, {1, {{0, 7}}}}, {{7, {}}});
//   graph.setDistanceFunction(distance);
//   while (!graph.getSortedEdges().empty() && graph.getSmallestDistance() < limit)
//     graph.collapseEdge(graph.getSmallestEdge(), true);
class QelShapeClusteringGraph {
 public:
  using NodePtr = std::shared_ptr<QelGeometricNodeInterface>;
  using EdgePtr = std::shared_ptr<QelGeometricEdgeInterface>;
  using NodeMap = std::map<unsigned, NodePtr>;
  using EdgeMap = std::map<unsigned, EdgePtr>;
  using AdjacencyList =
      std::map<unsigned, std::map<unsigned, unsigned>>;          // of a node: its neighbours, each with the edge
  using EdgeAdjacency = std::map<unsigned, std::set<unsigned>>;  // of an edge: those that share a node with it
  using EdgeDistance = std::pair<unsigned, double>;
  struct edgesSortFunctor {  // nearest first, then by number
    bool operator()(const EdgeDistance& a, const EdgeDistance& b) const {
      return a.second != b.second ? a.second < b.second : a.first < b.first;
    }
  };
  using SortedEdges = std::set<EdgeDistance, edgesSortFunctor>;

  // Replaces the graph. Throws std::runtime_error when an edge joins different pairs of nodes.
  void buildGraph(NodeMap nodes, EdgeMap edges, AdjacencyList adjacencyList, EdgeAdjacency edgeAdjacency);
  // Null throws std::logic_error where there are edges to measure.
  void setDistanceFunction(std::shared_ptr<const QelGraphDistanceInterface> distance);

  // The nearest neighbours. Without distances these throw std::runtime_error.
  unsigned getSmallestEdge() const { return smallest(__func__).first; }
  double getSmallestDistance() const { return smallest(__func__).second; }

  // Merges the nodes of an edge and answers the number of the merged node. With `check` a locked node or edge throws
  // std::runtime_error.
  unsigned collapseEdge(unsigned edge, bool check);
  void removeNode(unsigned node);  // and its edges
  // Merges every cluster as far as it hangs together. Answers the merged nodes of each, which are locked or not as
  // `lock` says.
  std::vector<std::set<unsigned>> clusterKnownNodeClusters(const std::vector<std::set<unsigned>>& clusters, bool lock);

  // From the elementary items to their nodes, or to numbers from 0 given to the nodes that the predicate chooses, with
  // how many there are.
  std::map<unsigned, unsigned> computeIndexToNodeMapping() const;
  std::pair<std::map<unsigned, unsigned>, unsigned> computeIndexToClusterMapping(
      const std::function<bool(const QelGeometricNodeInterface&)>& predicate) const;

  std::shared_ptr<QelShapeClusteringGraph> copyGraphShallow() const;  // shares nodes, edges and the distance
  // Replaces every node, every edge or both by what the functions make of them. Without any function it throws
  // std::runtime_error.
  void castGraphTypes(const std::function<NodePtr(const QelGeometricNodeInterface&)>& castNode,
                      const std::function<EdgePtr(const QelGeometricEdgeInterface&)>& castEdge);

  const NodeMap& getNodes() const { return _Nodes; }
  const EdgeMap& getEdges() const { return _Edges; }
  const SortedEdges& getSortedEdges() const { return _SortedEdges; }  // empty until there is a distance function
  const AdjacencyList& getAdjacencyList() const { return _AdjacencyList; }
  const std::map<unsigned, std::pair<unsigned, unsigned>>& getEdgesToNodes() const {
    return _EdgesToNodes;
  }  // smaller first
  const EdgeAdjacency& getEdgeAdjacency() const { return _EdgeAdjacency; }

 private:
  const EdgeDistance& smallest(const char* function) const;
  void updateDistance(unsigned edge);
  void eraseDistance(unsigned edge);
  void addEdge(unsigned edge, EdgePtr object, unsigned a, unsigned b);
  EdgePtr removeEdge(unsigned edge);
  std::set<unsigned> getConnectedClusterComponent(const std::set<unsigned>& cluster) const;
  unsigned mergeNodes(const std::set<unsigned>& component, bool keepsSmallestEdge);

  NodeMap _Nodes;
  EdgeMap _Edges;
  std::map<unsigned, double> _Distances;
  SortedEdges _SortedEdges;
  AdjacencyList _AdjacencyList;
  std::map<unsigned, std::pair<unsigned, unsigned>> _EdgesToNodes;
  EdgeAdjacency _EdgeAdjacency;
  std::shared_ptr<const QelGraphDistanceInterface> _DistanceFunction;
};
