#include "CrossingSearchKernel.h"

#include <BOPDS_DS.hxx>
#include <BOPDS_Iterator.hxx>
#include <BOPDS_Tools.hxx>
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRep_Tool.hxx>
#include <Geom_BSplineCurve.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "EdgeClearance.h"
#include "EditEffort.h"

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

// One pair of faces after the other.
class PairByPair : public OtherPairs {
 public:
  PairByPair(const BOPDS_Iterator& all, const CrossingSearch::Pair& isLeftOut)
      : OtherPairs(all, isLeftOut), _Pairs(Faces()) {}
  int Size() const { return _Pairs.Length(); }
  void Show(int pair) {
    Faces().Clear();
    Faces().Append(_Pairs(pair));
  }

 private:
  BOPDS_VectorOfPair& Faces() { return myLists(BOPDS_Tools::TypeToInteger(TopAbs_FACE, TopAbs_FACE)); }
  const BOPDS_VectorOfPair _Pairs;
};

// Where free forms nearly lie on each other, the kernel follows their crossing for seconds, in very small steps. How
// many it needed shows in the curves.
double CostOfCurves(const BOPDS_InterfFF& crossing) {
  constexpr int Usual = 150;  // poles
  constexpr double PerPole = 4e-3, Most = 2;
  int poles = 0;
  for (const BOPDS_Curve& curve : crossing.Curves())
    if (const auto spline = Handle(Geom_BSplineCurve)::DownCast(curve.Curve().Curve()); !spline.IsNull())
      poles += spline->NbPoles();
  return std::clamp(PerPole * (poles - Usual), 0., Most);
}

// The kernel looks at each piece of a free-form edge beside each piece of a free-form face. Where both have hundreds,
// as parallels to rough ones do, a single pair takes it seconds, in which nobody can stop it.
double CostOfPair(const TopoDS_Shape& edge, const TopoDS_Shape& face) {
  constexpr double Usual = 5e4;  // poles of one times poles of the other
  constexpr double PerPoles = 7e-6;
  const BRepAdaptor_Surface surface(TopoDS::Face(face), false);
  if (surface.GetType() != GeomAbs_BSplineSurface || BRep_Tool::Degenerated(TopoDS::Edge(edge))) return 0;
  const BRepAdaptor_Curve curve(TopoDS::Edge(edge));
  if (curve.GetType() != GeomAbs_BSplineCurve) return 0;
  const double poles = double(curve.NbPoles()) * surface.NbUPoles() * surface.NbVPoles();
  return PerPoles * std::max(0., poles - Usual);
}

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

void CrossingSearch::PerformEF(const Message_ProgressRange& range) {
  for (myIterator->Initialize(TopAbs_EDGE, TopAbs_FACE); myIterator->More(); myIterator->Next()) {
    int edge = 0, face = 0;
    myIterator->Value(edge, face);
    EditEffort::Spend(CostOfPair(myDS->Shape(edge), myDS->Shape(face)));
  }
  BOPAlgo_PaveFiller::PerformEF(range);
}

// Where whole curves run on cones takes the kernel long to find out, and most of each is cut away: the edges that stay
// are told afterwards. For other faces that takes longer than to note it at once.
void CrossingSearch::PerformFF(const Message_ProgressRange& range) {
  const auto formOf = [](const TopoDS_Shape& cell) {
    return cell.ShapeType() == TopAbs_FACE ? BRepAdaptor_Surface(TopoDS::Face(cell), false).GetType()
                                           : GeomAbs_OtherSurface;
  };
  const auto areFree = [&](const TopoDS_Shape& a, const TopoDS_Shape& b) {
    return formOf(a) == GeomAbs_BSplineSurface && formOf(b) == GeomAbs_BSplineSurface;
  };
  struct Every {
    ~Every() { place = pairs; }
    BOPDS_PIterator& place;
    const BOPDS_PIterator pairs;
  } const every{myIterator, myIterator};
  Message_ProgressScope steps(range, nullptr, 3);
  for (const bool withCones : {false, true}) {
    OtherPairs these(*every.pairs, [&](const auto& a, const auto& b) {
      return (formOf(a) == GeomAbs_Cone || formOf(b) == GeomAbs_Cone) != withCones || areFree(a, b);
    });
    myIterator = &these;
    if (withCones) SetSectionAttribute({true, false, false});
    BOPAlgo_PaveFiller::PerformFF(steps.Next());
  }
  SetSectionAttribute({});
  PairByPair free(*every.pairs, [&](const auto& a, const auto& b) { return !areFree(a, b); });
  myIterator = &free;
  Message_ProgressScope pairs(steps.Next(), nullptr, std::max(1, free.Size()));
  for (int pair = 0; pair < free.Size() && !HasErrors(); pair++) {
    const int known = myDS->InterfFF().Length();
    free.Show(pair);
    BOPAlgo_PaveFiller::PerformFF(pairs.Next());
    for (int i = known; i < myDS->InterfFF().Length(); i++) EditEffort::Spend(CostOfCurves(myDS->InterfFF()(i)));
  }
  HeedAllFaces();
}

void SpendForCurves(BOPAlgo_PaveFiller* search) {
  constexpr double PerCurve = 5e-3;  // lines and arcs take nearly nothing
  if (!search || !search->PDS()) return;
  int curves = 0;
  for (const BOPDS_InterfFF& crossing : search->PDS()->InterfFF())
    for (const BOPDS_Curve& curve : crossing.Curves())
      curves += curve.Curve().Curve()->IsKind(STANDARD_TYPE(Geom_BSplineCurve));
  EditEffort::Spend(PerCurve * curves);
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
