#include "CrossingSearchKernel.h"

#include <BOPAlgo_Alerts.hxx>
#include <BOPDS_DS.hxx>
#include <BOPDS_Iterator.hxx>
#include <BOPDS_Tools.hxx>
#include <BRep_TEdge.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <IntPatch_Intersection.hxx>
#include <IntSurf_ListOfPntOn2S.hxx>
#include <IntTools_TopolTool.hxx>
#include <map>

#include "BordersOnPlanes.h"
#include "CompoundKernel.h"
#include "EachCell.h"
#include "EdgeClearance.h"
#include "EditEffort.h"
#include "LinesOnRods.h"
#include "LoopsOnBalls.h"
#include "Patience.h"
#include "ShapeBasics.h"
#include "SheetKernel.h"
#include "TolerancesKernel.h"
#include "WorkTask.h"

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
  std::pair<int, int> Show(int pair) {
    Faces().Clear();
    Faces().Append(_Pairs(pair));
    std::pair<int, int> faces;
    _Pairs(pair).Indices(faces.first, faces.second);
    return faces;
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

// It also looks at all pieces of a free-form face beside each other, however small the other face is.
double CostOfPieces(const TopoDS_Shape& face) {
  constexpr double PerPoles = 3.6e-7;
  const BRepAdaptor_Surface surface(TopoDS::Face(face), false);
  if (surface.GetType() != GeomAbs_BSplineSurface) return 0;
  return PerPoles * std::pow(double(surface.NbUPoles()) * surface.NbVPoles(), 2);
}

// A surface that somebody may look at only so often.
class GuardedSurface : public GeomAdaptor_Surface {
 public:
  struct LookedAtTooOften {};

  GuardedSurface(const TopoDS_Face& face, int& looksLeft) : _LooksLeft(looksLeft) {
    double left = 0, right = 0, below = 0, above = 0;
    BRepTools::UVBounds(face, left, right, below, above);
    Load(BRep_Tool::Surface(face), left, right, below, above);
  }
  gp_Pnt Value(double u, double v) const override { return Count(), GeomAdaptor_Surface::Value(u, v); }
  void D0(double u, double v, gp_Pnt& point) const override { Count(), GeomAdaptor_Surface::D0(u, v, point); }
  void D1(double u, double v, gp_Pnt& point, gp_Vec& alongU, gp_Vec& alongV) const override {
    Count(), GeomAdaptor_Surface::D1(u, v, point, alongU, alongV);
  }

 private:
  void Count() const {
    if (--_LooksLeft < 0) throw LookedAtTooOften();
  }
  int& _LooksLeft;
};

// The kernel takes cones that are nearly flat, or nearly cylinders, for free forms beside all that is not flat.
bool AreConesLikeFreeForms(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  constexpr double Steep = 0.02, Flat = 1.55;  // half angles, as the kernel has them
  bool isAny = false;
  for (const TopoDS_Shape& cell : {one, other}) {
    if (cell.ShapeType() != TopAbs_FACE) return false;
    const BRepAdaptor_Surface surface(TopoDS::Face(cell), false);
    if (surface.GetType() == GeomAbs_Plane || surface.GetType() > GeomAbs_Torus) return false;
    if (surface.GetType() != GeomAbs_Cone) continue;
    const double angle = std::abs(surface.Cone().SemiAngle());
    isAny = isAny || angle < Steep || angle > Flat;
  }
  return isAny;
}

// Free forms may nearly lie on each other along a strip. In there the kernel can follow their crossing in steps of
// nothing, for minutes, in which nobody can stop it. So this goes the same way first, on surfaces that end it.
bool HasNoEnd(const TopoDS_Face& one, const TopoDS_Face& other, IntSurf_ListOfPntOn2S& points, double fuzzy) {
  // A second; others take some ten thousand looks. Cones are quick to look at, but not what the kernel makes of it.
  const int most = AreConesLikeFreeForms(one, other) ? 1'000'000 : 10'000'000;
  constexpr double PerLook = 1e-7, Step = 0.1;
  int looksLeft = most;
  const Handle(GeomAdaptor_Surface)
      surfaces[2] = {new GuardedSurface(one, looksLeft), new GuardedSurface(other, looksLeft)};
  try {
    const Handle(IntTools_TopolTool)
        grids[2] = {new IntTools_TopolTool(surfaces[0]), new IntTools_TopolTool(surfaces[1])};
    const double near = BRep_Tool::Tolerance(one) + BRep_Tool::Tolerance(other) + fuzzy;
    IntPatch_Intersection crossing;
    crossing.SetTolerances(near, near,
                           IntPatch_Intersection::DefineUVMaxStep(surfaces[0], grids[0], surfaces[1], grids[1]), Step);
    crossing.Perform(surfaces[0], grids[0], surfaces[1], grids[1], near, near, points);
  } catch (const GuardedSurface::LookedAtTooOften&) {
  } catch (const Standard_Failure&) {  // so will the search, and tell of it
  }
  const bool hasNoEnd = looksLeft < 0;
  if (hasNoEnd) EditEffort::Spend(PerLook * most);
  return hasNoEnd;
}

// Where a wide round surface grazes a narrow one, the kernel may take the chord for their crossing, and tells only how
// far that is off. The exact curve runs on as far: it has to reach the borders where the rough one ended nearby.
void RenewRoughCurves(BOPDS_DS& found) {
  constexpr double Rough = 1e-5;
  for (BOPDS_InterfFF& crossing : found.InterfFF()) {
    int faces[2];
    crossing.Indices(faces[0], faces[1]);
    for (BOPDS_Curve& rough : crossing.ChangeCurves()) {
      const Handle(Geom_Curve) old = rough.Curve().Curve();
      if (rough.Tolerance() < Rough || !old->IsKind(STANDARD_TYPE(Geom_BSplineCurve))) continue;
      const Sheet one(BRep_Tool::Surface(TopoDS::Face(found.Shape(faces[0])))),
          other(BRep_Tool::Surface(TopoDS::Face(found.Shape(faces[1]))));
      if (one.Type() > GeomAbs_Torus || other.Type() > GeomAbs_Torus) continue;
      const gp_Pnt start = old->Value(old->FirstParameter()), end = old->Value(old->LastParameter());
      const double range = old->LastParameter() - old->FirstParameter(), chord = start.Distance(end),
                   beyond = chord < 10 * rough.Tolerance() ? 0 : 2 * rough.Tolerance() / chord * range,
                   first = old->FirstParameter() - beyond, length = range + 2 * beyond;
      double off = 0;
      const CurvePiece exact = CurveThrough([&](double share) {
        const gp_Pnt from = old->Value(first + share * length);
        const auto there = MeetingPoint(from, {{&one, {}}, {&other, {}}}, {}, 2 * rough.Tolerance());
        if (!there) off = HUGE_VAL;
        return there.value_or(from);
      });
      constexpr int Places = 37;
      for (int i = 1; i < Places; i++)
        for (const Sheet* sheet : {&one, &other}) {
          const gp_Pnt point = exact.curve->Value(exact.first + (exact.last - exact.first) * i / Places);
          off = std::max(off, std::abs(sheet->FootOf(point, {}).distance));
        }
      if (off > rough.Tolerance() / 2) continue;
      rough.SetCurve(IntTools_Curve(new Geom_TrimmedCurve(exact.curve, exact.first, exact.last), {}, {},
                                    std::max(Precision::Confusion(), off), rough.TangentialTolerance()));
      rough.SetTolerance(rough.Curve().Tolerance());
    }
  }
}

// What the kernel gets wrong where faces cross.
void MendCurves(BOPDS_DS& found) {
  UseLoopsOnBalls(found);
  UseLinesOnRods(found);
  RenewRoughCurves(found);
}

}  // namespace

void ExactSearch::PerformFF(const Message_ProgressRange& range) {
  for (myIterator->Initialize(TopAbs_FACE, TopAbs_FACE); myIterator->More(); myIterator->Next()) {
    int one = 0, other = 0;
    myIterator->Value(one, other);
    const TopoDS_Shape &first = myDS->Shape(one), &second = myDS->Shape(other);
    if (!AreConesLikeFreeForms(first, second)) continue;
    IntSurf_ListOfPntOn2S points;
    GetEFPnts(one, other, points);
    if (HasNoEnd(TopoDS::Face(first), TopoDS::Face(second), points, myFuzzyValue))
      return AddError(new BOPAlgo_AlertIntersectionFailed);
  }
  BOPAlgo_PaveFiller::PerformFF(range);
  MendCurves(*myDS);
}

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
  const auto isFree = [&](const TopoDS_Shape& cell) {
    const GeomAbs_SurfaceType form = formOf(cell);
    return form > GeomAbs_Torus && form < GeomAbs_OtherSurface;
  };
  const auto areFree = [&](const TopoDS_Shape& a, const TopoDS_Shape& b) {
    return (isFree(a) && isFree(b)) || AreConesLikeFreeForms(a, b);
  };
  struct Every {
    ~Every() { place = pairs; }
    BOPDS_PIterator& place;
    const BOPDS_PIterator pairs;
  } const every{myIterator, myIterator};
  Message_ProgressScope steps(range, nullptr, 3);
  for (const bool onCones : {false, true}) {
    OtherPairs these(*every.pairs, [&](const auto& a, const auto& b) {
      const GeomAbs_SurfaceType one = formOf(a), other = formOf(b);
      const bool areConeAndPlane = std::min(one, other) == GeomAbs_Plane && std::max(one, other) == GeomAbs_Cone;
      return areConeAndPlane != onCones || areFree(a, b);
    });
    myIterator = &these;
    if (onCones) SetSectionAttribute({true, false, false});
    BOPAlgo_PaveFiller::PerformFF(steps.Next());
  }
  SetSectionAttribute({});
  PairByPair free(*every.pairs, [&](const auto& a, const auto& b) { return !areFree(a, b); });
  myIterator = &free;
  Message_ProgressScope pairs(steps.Next(), nullptr, std::max(1, free.Size()));
  for (int pair = 0; pair < free.Size() && !HasErrors(); pair++) {
    const int known = myDS->InterfFF().Length();
    const auto [one, other] = free.Show(pair);
    EditEffort::Spend(CostOfPieces(myDS->Shape(one)) + CostOfPieces(myDS->Shape(other)));
    IntSurf_ListOfPntOn2S points;
    GetEFPnts(one, other, points);
    if (HasNoEnd(TopoDS::Face(myDS->Shape(one)), TopoDS::Face(myDS->Shape(other)), points, myFuzzyValue)) {
      AddError(new BOPAlgo_AlertIntersectionFailed);
      return;
    }
    BOPAlgo_PaveFiller::PerformFF(pairs.Next());
    for (int i = known; i < myDS->InterfFF().Length(); i++) EditEffort::Spend(CostOfCurves(myDS->InterfFF()(i)));
  }
  MendCurves(*myDS);
  HeedAllFaces();
}

// Faces know the curves on them, but for flat ones.
static bool LiesOn(const TopoDS_Face& face, const TopoDS_Edge& edge) {
  const BRepAdaptor_Surface surface(face, false);
  if (surface.GetType() != GeomAbs_Plane) {
    double first = 0, last = 0;
    return !BRep_Tool::CurveOnSurface(edge, face, first, last).IsNull();
  }
  return std::ranges::all_of(std::array{0., 0.3, 0.6, 1.}, [&](double part) {
    return surface.Plane().Distance(PointAt(edge, part)) < LengthTolerance;
  });
}

// Its border tells: the box of a free-form face has room for all of its surface.
static double ReachOf(int face, const BOPDS_DS& shapes) {
  Bnd_Box box;
  for (const int border : shapes.ShapeInfo(face).SubShapes()) box.Add(shapes.ShapeInfo(border).Box());
  return std::sqrt(box.SquareExtent());
}

void FineSearch::Init(const Message_ProgressRange& range) {
  BOPAlgo_PaveFiller::Init(range);
  EndIfHopeless();
}

// For each pair the kernel asks at least so often whether to go on, and once more than that for what it then makes of
// the faces that cross.
void FineSearch::EndIfHopeless() {
  constexpr TopAbs_ShapeEnum V = TopAbs_VERTEX, E = TopAbs_EDGE, F = TopAbs_FACE;
  constexpr std::tuple<TopAbs_ShapeEnum, TopAbs_ShapeEnum, double> Questions[] = {{V, V, 4}, {V, E, 1}, {V, F, 1},
                                                                                  {E, E, 4}, {E, F, 4}, {F, F, 10}};
  if (!myIterator) return;
  double least = 0;
  for (const auto& [one, other, perPair] : Questions) {
    myIterator->Initialize(one, other);
    least += perPair * myIterator->ExpectedLength();
  }
  constexpr double Endless = 1e6;
  if (const double left = EditEffort::Left(Endless); least * CostOfStep(myArguments) > left) EditEffort::Spend(left);
}

void FineSearch::PerformEF(const Message_ProgressRange& range) {
  constexpr double Fine = 0.01 * LengthTolerance, Rough = 0.003;  // as a part of the face
  std::map<int, TopoDS_Shape> rough;
  for (myIterator->Initialize(TopAbs_EDGE, TopAbs_FACE); myIterator->More(); myIterator->Next()) {
    int number = 0, face = 0;
    myIterator->Value(number, face);
    const TopoDS_Shape edge = myDS->Shape(number), forward = edge.Oriented(TopAbs_FORWARD);
    const double tolerance = BRep_Tool::Tolerance(TopoDS::Edge(edge));
    if (tolerance <= Fine || tolerance <= Rough * ReachOf(face, *myDS) ||
        BRepAdaptor_Surface(TopoDS::Face(myDS->Shape(face)), false).GetType() != GeomAbs_BSplineSurface)
      continue;
    TopoDS_Shape fine = forward.EmptyCopied();
    for (const TopoDS_Shape& end : EachPart(forward)) BRep_Builder().Add(fine, end);
    Handle(BRep_TEdge)::DownCast(fine.TShape())->Tolerance(Fine);
    myDS->ChangeShapeInfo(number).SetShape(fine.Oriented(edge.Orientation()));
    rough.emplace(number, edge);
  }
  BOPAlgo_PaveFiller::PerformEF(range);
  for (const auto& [number, edge] : rough) myDS->ChangeShapeInfo(number).SetShape(edge);
}

void WallSearch::Init(const Message_ProgressRange& range) {
  BOPAlgo_PaveFiller::Init(range);
  if (!myIterator) return;
  TopTools_IndexedMapOfShape walls;
  for (const TopoDS_Shape& shape : myArguments)
    if (!shape.IsSame(myArguments.First())) TopExp::MapShapes(shape, TopAbs_FACE, walls);
  const BOPDS_PIterator all = myIterator;
  myIterator = new OtherPairs(*all, [&](const TopoDS_Shape& one, const TopoDS_Shape& other) {
    const bool isEdge = one.ShapeType() == TopAbs_EDGE;
    const TopoDS_Shape &edge = isEdge ? one : other, &face = isEdge ? other : one;
    return edge.ShapeType() == TopAbs_EDGE && face.ShapeType() == TopAbs_FACE &&
           (walls.Contains(face) || !LiesOn(TopoDS::Face(face), TopoDS::Edge(edge)));
  });
  delete all;
  EndIfHopeless();
}

void NearSearch::Init(const Message_ProgressRange& range) {
  BOPAlgo_PaveFiller::Init(range);
  if (!myIterator) return;
  const BOPDS_PIterator all = myIterator;
  EdgeClearance clearance;
  const auto isFree = [](const TopoDS_Shape& cell) {  // the kernel is quick beside others
    return cell.ShapeType() == TopAbs_FACE && BRepAdaptor_Surface(TopoDS::Face(cell), false).GetType() > GeomAbs_Torus;
  };
  myIterator = new OtherPairs(
      *all, [&](const auto& a, const auto& b) { return isFree(a) != isFree(b) && clearance.MeetInCorners(a, b); });
  delete all;
}

void NearBoolean::Build(const Message_ProgressRange& range) {
  Message_ProgressScope steps(range, nullptr, 2);
  TopTools_ListOfShape all = Arguments();
  for (const TopoDS_Shape& tool : Tools()) all.Append(tool);
  search.SetArguments(all);
  search.SetGlue(Glue()), search.SetFuzzyValue(FuzzyValue());
  search.SetNonDestructive(NonDestructive()), search.SetRunParallel(false);
  search.Perform(steps.Next());
  if (search.HasErrors()) return AddError(new BOPAlgo_AlertIntersectionFailed);
  BRepAlgoAPI_BooleanOperation::Build(steps.Next());
}

template <class Search>
void SplitterBy<Search>::Build(const Message_ProgressRange& range) {
  Message_ProgressScope steps(range, nullptr, 2);
  Search& search = CrossingsBy<Search>::search;
  TopTools_ListOfShape all = Arguments();
  for (const TopoDS_Shape& tool : Tools()) all.Append(tool);
  search.SetArguments(all);
  search.SetNonDestructive(NonDestructive());
  search.SetFuzzyValue(FuzzyValue());
  search.Perform(steps.Next());
  BRepAlgoAPI_Splitter::Build(steps.Next());
}
template class SplitterBy<FineSearch>;
template class SplitterBy<WallSearch>;

bool WallSplitter::DoAllPart() {
  TopTools_IndexedDataMapOfShapeListOfShape solidsAt;
  TopExp::MapShapesAndAncestors(Shape(), TopAbs_FACE, TopAbs_SOLID, solidsAt);
  const auto doesPart = [&](const TopoDS_Shape& wall) {
    const TopTools_ListOfShape* solids = solidsAt.Seek(wall);
    return solids && solids->Extent() == 2;
  };
  for (const TopoDS_Shape& tool : Tools())
    for (const TopoDS_Face& wall : EachFace(tool)) {
      const TopTools_ListOfShape& pieces = Modified(wall);
      if (pieces.IsEmpty() ? !doesPart(wall) : !std::ranges::all_of(pieces, doesPart)) return false;
    }
  return true;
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

TopTools_ListOfShape SheetsOf(const TopoDS_Shape& skin) {
  TopTools_ListOfShape sheets;
  for (const TopoDS_Shape& shell : EachShell(skin)) sheets.Append(shell);
  for (TopExp_Explorer loose(skin, TopAbs_FACE, TopAbs_SHELL); loose.More(); loose.Next())
    sheets.Append(loose.Current());
  return sheets;
}

std::shared_ptr<BOPAlgo_PaveFiller> CrossingsOf(const TopoDS_Shape& solid, const TopoDS_Shape& sheet) {
  const WorkTask task = WorkTask("CrossingsOf") << solid << sheet;
  if (const auto known = std::static_pointer_cast<BOPAlgo_PaveFiller>(task.Kept())) return known;
  EditEffort::RefuseWhenSpent();
  const TopTools_ListOfShape both = ListOf({solid, sheet});
  const auto crossings = std::make_shared<ExactSearch>();
  crossings->SetArguments(both);
  crossings->SetNonDestructive(true);
  crossings->SetRunParallel(false);
  {
    const BordersOnPlanes stored({solid, sheet});
    const Handle(Patience) patience = new Patience(30, both);
    crossings->Perform(patience->Start());
  }
  if (crossings->HasErrors()) {
    EditEffort::RefuseWhenSpent();
    throw KernelFailure("the bodies cannot be compared", {solid, sheet});
  }
  task.Keep(crossings);
  return crossings;
}

}  // namespace kernel
