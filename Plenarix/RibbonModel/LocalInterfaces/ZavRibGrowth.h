#pragma once
#include "ZavRibLists.h"

// Lets the bundles of a model grow over the corners between ribbons. Corners where three equal ribbons meet do not tell
// who goes on through them: bundles that share a face there are merged.
class ZavRibGrowth {
 public:
  explicit ZavRibGrowth(ZavRibContainer& container) : _Container(container) {}
  void Run();

 private:
  bool MergeAtBifurcations(int nbBundles, ZavListPtrZavRibBFil& selected, bool& progressed);
  ZavListPtrZavRibBFil SelectBifurcationBundles(bool& onFace);

  ZavRibContainer& _Container;
};
