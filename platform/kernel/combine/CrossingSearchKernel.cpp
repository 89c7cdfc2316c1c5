#include "CrossingSearchKernel.h"

#include <BOPDS_DS.hxx>
#include <BOPDS_Iterator.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "EdgeClearance.h"

inline namespace kernel {

namespace {

class OtherPairs : public BOPDS_Iterator {
 public:
  OtherPairs(const BOPDS_Iterator& all, const CrossingSearch::Pair& isLeftOut) : BOPDS_Iterator(all) {
    for (BOPDS_VectorOfPair& pairs : myLists) {
      const BOPDS_VectorOfPair every = pairs;
      pairs.Clear();
      for (const BOPDS_Pair& pair : every) {
        int first = 0, second = 0;
        pair.Indices(first, second);
        if (!isLeftOut(myDS->Shape(first), myDS->Shape(second))) pairs.Append(pair);
      }
    }
  }
};

}  // namespace

void CrossingSearch::Init(const Message_ProgressRange& range) {
  BOPAlgo_PaveFiller::Init(range);
  if (!myIterator) return;
  const BOPDS_PIterator all = myIterator;
  EdgeClearance clearance;
  myIterator = new OtherPairs(
      *all, [&](const auto& a, const auto& b) { return clearance.MeetInCorners(a, b) || _IsKnown(a, b); });
  delete all;
}

// Where whole curves run on cones takes the kernel long to find out, and most of each is cut away: the edges that stay
// are told afterwards. For other faces that takes longer than to note it at once.
void CrossingSearch::PerformFF(const Message_ProgressRange& range) {
  const auto isCone = [](const TopoDS_Shape& cell) {
    return cell.ShapeType() == TopAbs_FACE && BRepAdaptor_Surface(TopoDS::Face(cell), false).GetType() == GeomAbs_Cone;
  };
  struct Every {
    ~Every() { place = pairs; }
    BOPDS_PIterator& place;
    const BOPDS_PIterator pairs;
  } const every{myIterator, myIterator};
  Message_ProgressScope steps(range, nullptr, 2);
  for (const bool withCones : {false, true}) {
    OtherPairs these(*every.pairs, [&](const auto& a, const auto& b) { return (isCone(a) || isCone(b)) != withCones; });
    myIterator = &these;
    if (withCones) SetSectionAttribute({true, false, false});
    BOPAlgo_PaveFiller::PerformFF(steps.Next());
  }
  SetSectionAttribute({});
  HeedAllFaces();
}

// The builders pass over faces that no other one was compared with, though their borders may have been cut.
void CrossingSearch::HeedAllFaces() {
  for (int i = 0; i < myDS->NbSourceShapes(); i++)
    if (myDS->Shape(i).ShapeType() == TopAbs_FACE && !myDS->HasFaceInfo(i)) {
      myDS->ChangeFaceInfo(i);
      myDS->UpdateFaceInfoOn(i);
      myDS->UpdateFaceInfoIn(i);
    }
}

}  // namespace kernel
