/*
 * Connects digitized items with shape graphs: it builds a graph from clusters, hands out curvature
 * data by item, and replaces the graph's nodes and edges by objects of other types. For the last,
 * the given factories are stored first, since the casts that the graph calls back read them from
 * here.
 */
#include "QelDigitizationInterface.h"

#include <stdexcept>

#include "QelErrorMessage.h"

namespace {

template <class Element, class Factory>
std::shared_ptr<Element> MakeAnew(const QelDigitizationInterface& digitization, const Element& element,
                                  const Factory& factory) {
  // Makes one element per item and merges them, the front one included: an element of items 4 and
  // 7 becomes two new ones and then a single one.
  typename Element::ElementList made;
  for (const unsigned item : element.getIndices()) made.push_back(factory(digitization, item));
  if (made.empty()) QEL_THROW("An element without items cannot be converted.");
  return made.front()->merge(made);
}

}  // namespace

std::pair<QelDigitizationInterface::GraphPtr, QelDigitizationInterface::Clusters>
QelDigitizationInterface::instanciateShapeGraphFromClusters(const Clusters& clusters, bool lock) const {
  // Nodes of a cluster that do not hang together stay apart, so a returned cluster can hold
  // several nodes.
  const GraphPtr graph = instanciateShapeGraph(clusters, lock);
  return {graph, graph->clusterKnownNodeClusters(clusters, lock)};
}

void QelDigitizationInterface::scaleCurvatures(double scale) {
  for (Eigen::Vector2d& curvature : _Curvatures) curvature *= scale;
}

std::pair<std::vector<Eigen::Vector2d>, std::vector<Eigen::Vector3d>>
QelDigitizationInterface::extractCurvaturesAndDirections(const std::vector<unsigned>& items) const {
  std::pair<std::vector<Eigen::Vector2d>, std::vector<Eigen::Vector3d>> extracted;
  for (const unsigned item : items) {
    extracted.first.push_back(_Curvatures.at(item));
    extracted.second.push_back(_CurvatureDirections.at(item));
  }
  return extracted;
}

void QelDigitizationInterface::castShapeGraphTypes(QelShapeClusteringGraph& graph, NodeFactory nodeFactory,
                                                   EdgeFactory edgeFactory) {
  if (!nodeFactory && !edgeFactory) QEL_THROW("The arguments castNode and castEdge are empty.");
  std::function<QelShapeClusteringGraph::NodePtr(const QelGeometricNodeInterface&)> nodes;
  std::function<QelShapeClusteringGraph::EdgePtr(const QelGeometricEdgeInterface&)> edges;
  // An empty factory leaves that kind of element as it is in the graph.
  if (nodeFactory) {
    _NodeFactory = std::move(nodeFactory);
    nodes = [this](const QelGeometricNodeInterface& node) { return castNode(node); };
  }
  if (edgeFactory) {
    _EdgeFactory = std::move(edgeFactory);
    edges = [this](const QelGeometricEdgeInterface& edge) { return castEdge(edge); };
  }
  graph.castGraphTypes(nodes, edges);
}

QelShapeClusteringGraph::NodePtr QelDigitizationInterface::castNode(const QelGeometricNodeInterface& node) const {
  const auto made = MakeAnew(*this, node, _NodeFactory);
  // The factory is given items, not the old node, so the lock has to be carried over.
  made->setLocked(node.isLocked());
  return made;
}

QelShapeClusteringGraph::EdgePtr QelDigitizationInterface::castEdge(const QelGeometricEdgeInterface& edge) const {
  return MakeAnew(*this, edge, _EdgeFactory);
}
