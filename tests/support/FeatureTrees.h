#pragma once
// How near a feature tree comes to the solid that it was made for.

#include <memory>
#include <string>
#include <vector>

#include "Solids.h"
#include "ZavRefeatureOpe.h"

struct TreeMatch {
  std::string features;  // in order: "extrude+", "extrude-", "drafted+", "revolve-", "hole", "split", "fillet"
  int count = 0;
  double missing = 0, excess = 0;  // volumes: of the solid but not of the tree, and the other way round
  double error = 0;                // both, as a part of the solid's volume
  int uncovered = 0, twice = 0;    // faces named in the warnings
  bool isOther = false;            // a warning says that the tree makes another solid
};

// Runs the operator on the solid. A feature that cannot be rebuilt fails the test.
TreeMatch MatchTree(Scene& scene, ZavBody* solid);
// After a run:
TreeMatch Compare(const ZavBody* solid, const ZavRefeatureOpe& op);
std::vector<ZavIPJexFeature*> FeaturesOf(const ZavRefeatureOpe& op);  // none without a tree
