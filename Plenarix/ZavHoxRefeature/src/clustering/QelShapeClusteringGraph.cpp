/*
 * Keeps a graph of shapes that shrinks by merging nodes. Edges are recorded by number, by their
 * pair of nodes, by the edges they touch and by distance, and these records have to stay in step,
 * so merges go through adding and removing single edges. A merge builds the combined objects,
 * removes the old nodes and attaches the new one under the smallest old number. Distances exist
 * once a distance function is set, and are computed again for the edges at a merged node.
 */
#include "QelShapeClusteringGraph.h"

#include <algorithm>
#include <stdexcept>

#include "QelErrorMessage.h"

namespace {

template <class Element>
std::shared_ptr<Element> Merge(const std::vector<std::shared_ptr<const Element>>& elements) {
  return elements.front()->merge(elements);
}

}  // namespace

void QelShapeClusteringGraph::buildGraph(NodeMap nodes, EdgeMap edges, AdjacencyList adjacencyList,
                                         EdgeAdjacency edgeAdjacency) {
  std::map<unsigned, std::pair<unsigned, unsigned>> edgesToNodes;
  for (const auto& [node, neighbours] : adjacencyList) {
    for (const auto& [neighbour, edge] : neighbours) {
      // Both directions of an edge give the same pair, smaller node first, so an edge listed twice
      // is accepted.
      const std::pair<unsigned, unsigned> pair = std::minmax(node, neighbour);
      if (edgesToNodes.emplace(edge, pair).first->second != pair)
        QEL_THROW("The shape graph is invalid, at least one edge refers to different pairs of nodes.");
    }
  }
  // Taken over after the check, so that an invalid list leaves the graph as it was.
  _Nodes = std::move(nodes);
  _Edges = std::move(edges);
  _AdjacencyList = std::move(adjacencyList);
  _EdgeAdjacency = std::move(edgeAdjacency);
  _EdgesToNodes = std::move(edgesToNodes);
  if (_DistanceFunction) setDistanceFunction(_DistanceFunction);
}

void QelShapeClusteringGraph::setDistanceFunction(std::shared_ptr<const QelGraphDistanceInterface> distance) {
  _DistanceFunction = std::move(distance);
  _Distances.clear();
  _SortedEdges.clear();
  // A null function is accepted just for a graph without edges.
  if (!_DistanceFunction && !_EdgesToNodes.empty())
    throw std::logic_error(
        formatErrorMessage("The distance function is not initialized.", "computeDistance", __FILE__, __LINE__));
  for (const auto& [edge, nodes] : _EdgesToNodes) updateDistance(edge);
}

void QelShapeClusteringGraph::eraseDistance(unsigned edge) {
  const auto found = _Distances.find(edge);
  if (found == _Distances.end()) return;
  // The sorted set finds its entry by edge and distance, so the old distance has to be looked up
  // before it is dropped or replaced.
  _SortedEdges.erase(*found);
  _Distances.erase(found);
}

void QelShapeClusteringGraph::updateDistance(unsigned edge) {
  if (!_DistanceFunction) return;
  eraseDistance(edge);
  const auto [first, second] = _EdgesToNodes.at(edge);
  const double distance =
      _DistanceFunction->computeGraphDistance(*_Nodes.at(first), *_Nodes.at(second), *_Edges.at(edge));
  _Distances[edge] = distance;
  _SortedEdges.emplace(edge, distance);
}

const QelShapeClusteringGraph::EdgeDistance& QelShapeClusteringGraph::smallest(const char* function) const {
  if (_SortedEdges.empty())
    throw std::runtime_error(formatErrorMessage("There is no edge in the graph.", function, __FILE__, __LINE__));
  return *_SortedEdges.begin();
}

void QelShapeClusteringGraph::addEdge(unsigned edge, EdgePtr object, unsigned a, unsigned b) {
  _Edges[edge] = std::move(object);
  _EdgesToNodes[edge] = std::minmax(a, b);
  std::set<unsigned>& adjacent = _EdgeAdjacency[edge];
  // Collected before the edge enters the adjacency list, or it would become its own neighbour. The
  // link is written both ways.
  for (const unsigned node : {a, b}) {
    for (const auto& [neighbour, other] : _AdjacencyList[node]) {
      adjacent.insert(other);
      _EdgeAdjacency[other].insert(edge);
    }
  }
  _AdjacencyList[a][b] = _AdjacencyList[b][a] = edge;
  updateDistance(edge);
}

QelShapeClusteringGraph::EdgePtr QelShapeClusteringGraph::removeEdge(unsigned edge) {
  // A copy, since the entry is erased further down.
  const auto [a, b] = _EdgesToNodes.at(edge);
  eraseDistance(edge);
  const std::set<unsigned> adjacent = std::move(_EdgeAdjacency[edge]);
  for (const unsigned other : adjacent) _EdgeAdjacency[other].erase(edge);
  _EdgeAdjacency.erase(edge);
  _AdjacencyList[a].erase(b);
  _AdjacencyList[b].erase(a);
  _EdgesToNodes.erase(edge);
  EdgePtr object = std::move(_Edges.at(edge));
  _Edges.erase(edge);
  return object;
}

void QelShapeClusteringGraph::removeNode(unsigned node) {
  // Throws for an unknown node before the next line would create an entry for it.
  _Nodes.at(node);
  // Copied, as removing an edge changes the list being walked.
  const std::map<unsigned, unsigned> neighbours = _AdjacencyList[node];
  for (const auto& [neighbour, edge] : neighbours) removeEdge(edge);
  _AdjacencyList.erase(node);
  _Nodes.erase(node);
}

unsigned QelShapeClusteringGraph::collapseEdge(unsigned edge, bool check) {
  const auto [a, b] = _EdgesToNodes.at(edge);
  if (check && (_Nodes.at(a)->isLocked() || _Nodes.at(b)->isLocked() || _Edges.at(edge)->isLocked()))
    throw std::runtime_error(
        formatErrorMessage("The edge is not collapsible.", "checkIsCollapsible", __FILE__, __LINE__));
  return mergeNodes({a, b}, false);
}

// Makes one node of all, and one edge to each node around them. Such an edge keeps the smallest number, or that of the
// edge at the first node.
unsigned QelShapeClusteringGraph::mergeNodes(const std::set<unsigned>& component, bool keepsSmallestEdge) {
  // The set is sorted, so this is the smallest number; the component must not be empty.
  const unsigned merged = *component.begin();
  std::vector<std::shared_ptr<const QelGeometricNodeInterface>> nodes;
  std::map<unsigned, std::vector<unsigned>> around;  // edges by the node that they lead to
  for (const unsigned node : component) {
    nodes.push_back(_Nodes.at(node));
    for (const auto& [neighbour, edge] : _AdjacencyList[node]) {
      if (!component.contains(neighbour)) around[neighbour].push_back(edge);
    }
  }
  // Merged before the removal, which takes the old edges out of _Edges.
  const NodePtr node = Merge(nodes);
  std::map<unsigned, EdgePtr> edges;  // the same, merged
  for (const auto& [neighbour, joining] : around) {
    std::vector<std::shared_ptr<const QelGeometricEdgeInterface>> objects;
    for (const unsigned edge : joining) objects.push_back(_Edges.at(edge));
    edges[neighbour] = joining.size() == 1 ? _Edges.at(joining.front()) : Merge(objects);
  }

  for (const unsigned old : component) removeNode(old);
  _Nodes[merged] = node;
  _AdjacencyList[merged];
  for (const auto& [neighbour, joining] : around) {
    // Say nodes 2 and 5 merge and both reach node 7, by edges 9 and 4. The smallest number is 4,
    // while the edge at the first node, 2, is 9.
    const unsigned kept = keepsSmallestEdge ? *std::min_element(joining.begin(), joining.end()) : joining.front();
    addEdge(kept, edges[neighbour], merged, neighbour);
  }
  return merged;
}

// What hangs together with the first node inside the cluster.
std::set<unsigned> QelShapeClusteringGraph::getConnectedClusterComponent(const std::set<unsigned>& cluster) const {
  std::set<unsigned> component{*cluster.begin()};
  std::vector<unsigned> open{*cluster.begin()};
  while (!open.empty()) {
    const unsigned node = open.back();
    open.pop_back();
    const auto found = _AdjacencyList.find(node);
    if (found == _AdjacencyList.end()) continue;
    for (const auto& [neighbour, edge] : found->second) {
      // A node is opened just when it is new to the component, so cycles come to an end.
      if (cluster.contains(neighbour) && component.insert(neighbour).second) open.push_back(neighbour);
    }
  }
  return component;
}

std::vector<std::set<unsigned>> QelShapeClusteringGraph::clusterKnownNodeClusters(
    const std::vector<std::set<unsigned>>& clusters, bool lock) {
  std::vector<std::set<unsigned>> merged;
  // A copy that shrinks. Take {1, 2, 5} where 1 and 2 are joined and 5 is apart: the result is {1,
  // 5}. Clusters should not overlap, as looking up a node that was merged away throws. An empty
  // cluster yields an empty set, so the results match the input by position.
  for (std::set<unsigned> rest : clusters) {
    std::set<unsigned>& nodes = merged.emplace_back();
    while (!rest.empty()) {
      const std::set<unsigned> component = getConnectedClusterComponent(rest);
      const unsigned node = mergeNodes(component, true);
      _Nodes[node]->setLocked(lock);
      // The merge measured these edges before the lock was set, and a lock changes the distance.
      for (const auto& [neighbour, edge] : _AdjacencyList[node]) updateDistance(edge);
      nodes.insert(node);
      std::erase_if(rest, [&](unsigned used) { return component.contains(used); });
    }
  }
  return merged;
}

std::map<unsigned, unsigned> QelShapeClusteringGraph::computeIndexToNodeMapping() const {
  std::map<unsigned, unsigned> mapping;
  for (const auto& [id, node] : _Nodes) {
    for (const unsigned index : node->getIndices()) mapping[index] = id;
  }
  return mapping;
}

std::pair<std::map<unsigned, unsigned>, unsigned> QelShapeClusteringGraph::computeIndexToClusterMapping(
    const std::function<bool(const QelGeometricNodeInterface&)>& predicate) const {
  std::pair<std::map<unsigned, unsigned>, unsigned> mapping;
  for (const auto& [id, node] : _Nodes) {
    // Rejected nodes use up no number, and their indices are missing from the map: with nodes 3, 8
    // and 9 and 8 rejected, 3 gets 0, 9 gets 1 and the count is 2.
    if (!predicate(*node)) continue;
    for (const unsigned index : node->getIndices()) mapping.first[index] = mapping.second;
    ++mapping.second;
  }
  return mapping;
}

std::shared_ptr<QelShapeClusteringGraph> QelShapeClusteringGraph::copyGraphShallow() const {
  // Copies the tables but shares the node and edge objects, so a lock set in one graph shows in
  // the other.
  return std::make_shared<QelShapeClusteringGraph>(*this);
}

void QelShapeClusteringGraph::castGraphTypes(const std::function<NodePtr(const QelGeometricNodeInterface&)>& castNode,
                                             const std::function<EdgePtr(const QelGeometricEdgeInterface&)>& castEdge) {
  if (!castNode && !castEdge) QEL_THROW("The arguments castNode and castEdge are empty.");
  // Replaces the objects in place; numbers, adjacency and stored distances stay as they are.
  for (auto& [id, node] : _Nodes) {
    if (castNode) node = castNode(*node);
  }
  for (auto& [id, edge] : _Edges) {
    if (castEdge) edge = castEdge(*edge);
  }
}
