#include "CrossingSearchKernel.h"

#include <BOPDS_DS.hxx>
#include <BOPDS_Iterator.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <TopoDS.hxx>
#include <algorithm>

inline namespace kernel {

namespace {

class UnknownPairs : public BOPDS_Iterator {
 public:
  UnknownPairs(const BOPDS_Iterator& all, const CrossingSearch::Pair& isKnown) : BOPDS_Iterator(all) {
    for (BOPDS_VectorOfPair& pairs : myLists) {
      const BOPDS_VectorOfPair every = pairs;
      pairs.Clear();
      for (const BOPDS_Pair& pair : every) {
        int first = 0, second = 0;
        pair.Indices(first, second);
        if (!isKnown(myDS->Shape(first), myDS->Shape(second))) pairs.Append(pair);
      }
    }
  }
};

}  // namespace

void CrossingSearch::Init(const Message_ProgressRange& range) {
  BOPAlgo_PaveFiller::Init(range);
  if (!myIterator) return;
  const BOPDS_PIterator all = myIterator;
  myIterator = new UnknownPairs(*all, _IsKnown);
  delete all;
}

// Where whole curves run on cones takes the kernel long to find out, and most of each is cut away: the edges that stay
// are told afterwards.
void CrossingSearch::PerformFF(const Message_ProgressRange& range) {
  const auto isCone = [](const TopoDS_Shape& patch) {
    return BRepAdaptor_Surface(TopoDS::Face(patch), false).GetType() == GeomAbs_Cone;
  };
  if (std::any_of(myArguments.begin(), myArguments.end(), isCone)) SetSectionAttribute({true, false, false});
  BOPAlgo_PaveFiller::PerformFF(range);
  SetSectionAttribute({});
}

}  // namespace kernel
