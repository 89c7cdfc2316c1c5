#pragma once
#include <TopoDS_Shape.hxx>
#include <string>
#include <vector>

#include "ZavIPJexFeatureTree.h"

// Rebuilds a feature tree with nothing but the bare kernel, from what callers can read of it.
struct ReplayedTree {
  TopoDS_Shape shape;                 // null for an empty tree
  std::vector<std::string> features;  // "extrude+", "extrude-", "revolve+", "revolve-", "hole"; "?" for any other
  bool isComplete = true;             // every feature could be rebuilt
};
ReplayedTree Replay(const ZavIPJexFeatureTree& tree);
