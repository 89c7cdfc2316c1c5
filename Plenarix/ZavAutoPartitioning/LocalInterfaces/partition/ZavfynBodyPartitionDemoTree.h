#pragma once
#include <map>

#include "ZavfynBodyPartitionAdvancedTree.h"

// Shows how a solid was cut, as frames of a short film. Level by level, pieces slide apart and take the colour that
// tells whether they can be swept; volumes that were joined slide together; in the end all go back to their places.
class ZavfynBodyPartitionDemoTree {
 public:
  using Node = ZavfynBodyPartitionAdvancedTree::Node;
  using Frames = std::vector<ZavListPtrZavBody>;

  explicit ZavfynBodyPartitionDemoTree(const Node& root);
  Frames GetDemoBodies(ZavGeoFactory& factory) const;  // all bodies are new

 private:
  struct Actor {
    std::vector<const Node*> parents;
    int depth = 0;
    ZavMathVector own, inherited;  // how far it moves at its own level, and with its parents before
    ZavMathVector GetPlace() const { return own + inherited; }
  };
  void SetDepth(const Node& node, int depth);
  void Explode(const Node& node);
  void CountPaths(const Node& node, std::map<const Node*, int>& counts) const;
  void Push(const Node& node, const ZavMathVector& way, const std::map<const Node*, int>& counts);
  void CollectAt(const Node& node, int level, std::vector<const Node*>& nodes) const;
  void Show(const Node& node, const ZavMathVector& at, const Node& colours, double share, ZavGeoFactory& factory,
            ZavListPtrZavBody& frame) const;

  const Node& _Root;
  std::map<const Node*, Actor> _Actors;
  int _Depth = 0;
};
