#pragma once
#include <Eigen/Core>

#include "QelShapeClusteringGraph.h"

// Base for working out a shape from data about its elementary items, numbered from 0: curvatures, their directions and
// marks on boundaries. A concrete digitization says how a clustering graph is made of them.
class QelDigitizationInterface {
 public:
  using Clusters = std::vector<std::set<unsigned>>;
  using GraphPtr = std::shared_ptr<QelShapeClusteringGraph>;
  using NodeFactory = std::function<QelShapeClusteringGraph::NodePtr(const QelDigitizationInterface&, unsigned item)>;
  using EdgeFactory = std::function<QelShapeClusteringGraph::EdgePtr(const QelDigitizationInterface&, unsigned item)>;

  virtual ~QelDigitizationInterface() = default;

  virtual GraphPtr instanciateShapeGraph(const Clusters& clusters, bool lock) const = 0;
  // The same with every cluster merged as far as it hangs together, and the merged nodes of each cluster.
  virtual std::pair<GraphPtr, Clusters> instanciateShapeGraphFromClusters(const Clusters& clusters, bool lock) const;

  virtual void setCurvatures(std::vector<Eigen::Vector2d> curvatures) { _Curvatures = std::move(curvatures); }
  virtual void setCurvatureDirections(std::vector<Eigen::Vector3d> directions) {
    _CurvatureDirections = std::move(directions);
  }
  virtual void setBoundaries(std::vector<char> boundaries) { _Boundaries = std::move(boundaries); }
  const std::vector<Eigen::Vector2d>& getCurvatures() const { return _Curvatures; }
  const std::vector<Eigen::Vector3d>& getCurvatureDirections() const { return _CurvatureDirections; }
  const std::vector<char>& getBoundaries() const { return _Boundaries; }
  void clearDigitizationInterface() { _Boundaries.clear(), _Curvatures.clear(); }  // keeps the directions
  void scaleCurvatures(double scale);
  std::pair<std::vector<Eigen::Vector2d>, std::vector<Eigen::Vector3d>> extractCurvaturesAndDirections(
      const std::vector<unsigned>& items) const;

  void setNodeFactory(NodeFactory factory) { _NodeFactory = std::move(factory); }
  void setEdgeFactory(EdgeFactory factory) { _EdgeFactory = std::move(factory); }
  // Makes the nodes, the edges or both anew, each from its items, and keeps the factories. Without any it throws
  // std::runtime_error.
  void castShapeGraphTypes(QelShapeClusteringGraph& graph, NodeFactory nodeFactory, EdgeFactory edgeFactory);

 protected:
  QelShapeClusteringGraph::NodePtr castNode(const QelGeometricNodeInterface& node) const;
  QelShapeClusteringGraph::EdgePtr castEdge(const QelGeometricEdgeInterface& edge) const;

 private:
  std::vector<Eigen::Vector2d> _Curvatures;
  std::vector<Eigen::Vector3d> _CurvatureDirections;
  std::vector<char> _Boundaries;
  NodeFactory _NodeFactory;
  EdgeFactory _EdgeFactory;
};
