#include "SelfIntersectionKernel.h"

#include <BOPAlgo_CheckerSI.hxx>
#include <BOPDS_DS.hxx>
#include <BOPDS_Interf.hxx>
#include <BOPDS_IteratorSI.hxx>
#include <BRepBndLib.hxx>
#include <BndLib_Add3dCurve.hxx>
#include <Bnd_Box.hxx>
#include <NCollection_DataMap.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <TopoDS_Compound.hxx>
#include <iterator>

#include "BordersOnPlanes.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "CrossingKernel.h"
#include "EdgeClearance.h"
#include "EditEffort.h"
#include "FaceNetsKernel.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "LoopsOnBalls.h"
#include "Patience.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

// Of each new face, where it is not as before.
using Changes = NCollection_DataMap<TopoDS_Shape, std::vector<Bnd_Box>, TopTools_ShapeMapHasher>;

bool IsNear(const std::vector<Bnd_Box>& changes, const Bnd_Box& box) {
  return std::ranges::any_of(changes, [&](const Bnd_Box& change) { return !change.IsOut(box); });
}

// What the kernel takes for a pair on average, by what is compared.
double CostOfPair(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  if (one.ShapeType() == TopAbs_EDGE && other.ShapeType() == TopAbs_EDGE) return 1.5e-4;
  if (one.ShapeType() != TopAbs_FACE || other.ShapeType() != TopAbs_FACE) return 1e-5;
  const auto [simple, most] = std::minmax({BRepAdaptor_Surface(TopoDS::Face(one), false).GetType(),
                                           BRepAdaptor_Surface(TopoDS::Face(other), false).GetType()});
  if (most > GeomAbs_Torus) return 4e-3;
  return most == GeomAbs_Plane ? 1e-5 : simple == GeomAbs_Plane && most < GeomAbs_Torus ? 2e-4 : 1e-3;
}

double NbPolesOf(const TopoDS_Shape& cell) {
  if (cell.ShapeType() == TopAbs_FACE) {
    const BRepAdaptor_Surface surface(TopoDS::Face(cell), false);
    return surface.GetType() == GeomAbs_BSplineSurface ? double(surface.NbUPoles()) * surface.NbVPoles() : 0;
  }
  if (cell.ShapeType() != TopAbs_EDGE || BRep_Tool::Degenerated(TopoDS::Edge(cell))) return 0;
  const BRepAdaptor_Curve curve(TopoDS::Edge(cell));
  return curve.GetType() == GeomAbs_BSplineCurve ? curve.NbPoles() : 0;
}

// Two long threads take the kernel seconds, and their edges minutes.
bool HaveManyPoles(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  constexpr double Many = 2e4;
  if (one.ShapeType() != TopAbs_FACE && other.ShapeType() != TopAbs_FACE) return false;
  return NbPolesOf(one) * NbPolesOf(other) > Many;
}

using Pairs = std::vector<std::pair<TopoDS_Shape, TopoDS_Shape>>;

// Leaves out what was there before on both sides: most of the time would go into pairs that are known to be sound.
class NewPairs : public BOPDS_IteratorSI {
 public:
  NewPairs(const BOPDS_PDS& shapes, const TopTools_IndexedMapOfShape& old, const Changes& changes, Pairs& large) {
    SetDS(shapes);
    Prepare();
    EdgeClearance clearance;
    // A new face is as before but for its changes; what else is new has to be looked at as a whole.
    const auto isNew = [&](int cell, int beside) {
      const std::vector<Bnd_Box>* own = changes.Seek(shapes->Shape(cell));
      return own ? IsNear(*own, shapes->ShapeInfo(beside).Box()) : !old.Contains(shapes->Shape(cell));
    };
    const auto isKnown = [&](int first, int second) {
      const TopoDS_Shape &one = shapes->Shape(first), &other = shapes->Shape(second);
      return (!isNew(first, second) && !isNew(second, first)) || clearance.MeetInCorners(one, other) ||
             clearance.MeetInEdges(one, other);
    };
    for (int kind = 0; kind < myLists.Length(); kind++) {
      const BOPDS_VectorOfPair all = myLists(kind);
      myLists(kind).Clear();
      for (const BOPDS_Pair& pair : all) {
        int first = 0, second = 0;
        pair.Indices(first, second);
        if (isKnown(first, second)) continue;
        const TopoDS_Shape &one = shapes->Shape(first), &other = shapes->Shape(second);
        if (HaveManyPoles(one, other)) {  // edges cross a face where their own faces do
          if (one.ShapeType() == other.ShapeType()) large.emplace_back(one, other);
          continue;
        }
        EditEffort::Spend(CostOfPair(one, other));
        myLists(kind).Append(pair);
      }
    }
  }
};

std::vector<TopoDS_Edge> SharedEdges(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  const TopTools_IndexedMapOfShape own = CellsIn(one, TopAbs_EDGE);
  std::vector<TopoDS_Edge> shared;
  for (const TopoDS_Edge& edge : EachEdge(other))
    if (own.Contains(edge)) shared.push_back(edge);
  return shared;
}

class Checker : public BOPAlgo_CheckerSI {
 public:
  Checker(const TopoDS_Shape& shape, const TopTools_IndexedMapOfShape& old, const Changes& changes)
      : _Old(old), _Changes(changes) {
    AddArgument(shape);
    SetNonDestructive(Standard_True);
  }
  bool FindsCrossing(double seconds) {
    const Handle(Patience) patience = new Patience(seconds, 1e-6);  // pairs have their own costs
    Perform(patience->Start());
    if (HasErrors()) return true;
    for (const auto& [one, other] : _Large)
      if (RunThroughEachOther(TopoDS::Face(one), TopoDS::Face(other))) return true;
    for (const TopoDS_Face& face : EachFace(Arguments().First()))
      if (!_Old.Contains(face) && CrossesItself(face)) return true;
    for (BOPDS_MapOfPair::Iterator it(PDS()->Interferences()); it.More(); it.Next()) {
      int first = 0, second = 0;
      it.Value().Indices(first, second);
      if (PDS()->IsNewShape(first) || PDS()->IsNewShape(second)) continue;
      if (_Old.Contains(PDS()->Shape(first)) && _Old.Contains(PDS()->Shape(second))) continue;
      if (TouchAtOldEnd(PDS()->Shape(first), PDS()->Shape(second))) continue;
      if (!MeetInBorders(first, second)) return true;
    }
    return false;
  }

 private:
  // Without looking whether faces cross themselves, which takes long for free forms: old ones do not.
  void Perform(const Message_ProgressRange& range) override {
    BOPAlgo_PaveFiller::Perform(range);
    if (HasErrors()) return;
    const_cast<BOPDS_MapOfPair&>(PDS()->Interferences()).Clear();  // PostTreat finds again what counts
    PostTreat();
  }
  // Whether an old face reaches over all that this one has of their surface.
  bool IsPartOfOld(const TopoDS_Face& face) const {
    TopLoc_Location place, other;
    const Handle(Geom_Surface)& surface = BRep_Tool::Surface(face, place);
    double u1 = 0, u2 = 0, v1 = 0, v2 = 0, from1 = 0, to1 = 0, from2 = 0, to2 = 0;
    BRepTools::UVBounds(face, u1, u2, v1, v2);
    for (int i = 1; i <= _Old.Extent(); i++) {
      if (_Old(i).ShapeType() != TopAbs_FACE || BRep_Tool::Surface(TopoDS::Face(_Old(i)), other) != surface) continue;
      BRepTools::UVBounds(TopoDS::Face(_Old(i)), from1, to1, from2, to2);
      constexpr double Slack = 1e-9;
      if (from1 <= u1 + Slack && u2 <= to1 + Slack && from2 <= v1 + Slack && v2 <= to2 + Slack) return true;
    }
    return false;
  }
  bool CrossesItself(const TopoDS_Face& face) const {
    const GeomAbs_SurfaceType type = BRepAdaptor_Surface(face, Standard_False).GetType();
    if (type < GeomAbs_Torus || IsPartOfOld(face)) return false;
    constexpr int OnlyBorders = 2, Everything = 5;
    EditEffort::Spend(type == GeomAbs_Torus ? 3e-4 : 1e-3);
    BOPAlgo_CheckerSI checker;
    checker.SetLevelOfCheck(type == GeomAbs_Torus ? Everything : OnlyBorders);  // it may never end for free forms
    checker.AddArgument(face);
    checker.SetNonDestructive(Standard_True);
    checker.Perform();
    if (checker.HasErrors() || !checker.DS().Interferences().IsEmpty()) return true;
    return type != GeomAbs_Torus && RunsThroughItself(face);
  }

  void PerformFF(const Message_ProgressRange& range) override {
    BOPAlgo_CheckerSI::PerformFF(range);
    UseLoopsOnBalls(*myDS);
  }

  void Init(const Message_ProgressRange& range) override {
    BOPAlgo_CheckerSI::Init(range);
    delete myIterator;
    myIterator = nullptr;
    myIterator = new NewPairs(myDS, _Old, _Changes, _Large);
  }

  // Whether a corner only touches the edge near its end, another old corner: rough solids have edges that are as short
  // as their corners are wide.
  bool TouchAtOldEnd(const TopoDS_Shape& one, const TopoDS_Shape& other) const {
    if (one.ShapeType() == TopAbs_EDGE && other.ShapeType() == TopAbs_VERTEX) return TouchAtOldEnd(other, one);
    if (one.ShapeType() != TopAbs_VERTEX || other.ShapeType() != TopAbs_EDGE || !_Old.Contains(one)) return false;
    const TopoDS_Vertex& corner = TopoDS::Vertex(one);
    const double near = 2 * BRep_Tool::Tolerance(corner);
    return std::ranges::any_of(EachVertex(other), [&](const TopoDS_Vertex& end) {
      return _Old.Contains(end) && BRep_Tool::Pnt(end).Distance(BRep_Tool::Pnt(corner)) < near;
    });
  }

  // Where two faces touch smoothly, the kernel may not know the border that they share for what it has found.
  bool MeetInBorders(int first, int second) {
    const BOPDS_VectorOfInterfFF& meetings = PDS()->InterfFF();
    for (int i = 0; i < meetings.Length(); i++) {
      const BOPDS_InterfFF& meeting = meetings(i);
      if (!meeting.Contains(first) || !meeting.Contains(second)) continue;
      const std::vector<TopoDS_Edge> shared = SharedEdges(PDS()->Shape(first), PDS()->Shape(second));
      const auto isShared = [&](const gp_Pnt& point) {
        return std::ranges::any_of(
            shared, [&](const TopoDS_Edge& edge) { return ProjectOnEdge(edge, point).distance < LengthTolerance; });
      };
      if (!meeting.Points().IsEmpty()) return false;
      for (int k = 0; k < meeting.Curves().Length(); k++)
        for (const Handle(BOPDS_PaveBlock) & part : meeting.Curves()(k).PaveBlocks()) {
          double from = 0, to = 0;
          part->Range(from, to);
          for (const double share : {0.1, 0.5, 0.9})
            if (!isShared(meeting.Curves()(k).Curve().Curve()->Value(from + share * (to - from)))) return false;
        }
      return !shared.empty();
    }
    return false;
  }

  const TopTools_IndexedMapOfShape& _Old;
  const Changes& _Changes;
  Pairs _Large;  // for which nets do
};

}  // namespace

// Edges by their curves, on which they get longer or shorter at their ends.
class Stretches {
 public:
  explicit Stretches(const TopTools_IndexedMapOfShape& edges) {
    for (int i = 1; i <= edges.Extent(); i++)
      if (const TopoDS_Edge& edge = TopoDS::Edge(edges(i)); !BRep_Tool::Degenerated(edge)) {
        auto& [from, to] = _Ranges[WholeCurveOf(edge)];
        BRep_Tool::Range(edge, from, to);
      }
  }
  // Around what another edge has beyond the one on its curve, if there is one.
  Bnd_Box Beyond(const TopoDS_Edge& edge) const {
    Bnd_Box box;
    const auto known = BRep_Tool::Degenerated(edge) ? _Ranges.end() : _Ranges.find(WholeCurveOf(edge));
    if (known == _Ranges.end() || IsFree(known->first)) return BRepBndLib::Add(edge, box, Standard_False), box;
    const BRepAdaptor_Curve curve(edge);
    const auto add = [&](double from, double to) {
      if (to > from) BndLib_Add3dCurve::Add(curve, from, to, BRep_Tool::Tolerance(edge), box);
    };
    add(curve.FirstParameter(), std::min(curve.LastParameter(), known->second.first));
    add(std::max(curve.FirstParameter(), known->second.second), curve.LastParameter());
    return box;
  }

 private:
  std::map<Handle(Geom_Curve), std::pair<double, double>> _Ranges;
};

// Where one side has borders that the other lacks: those that are wholly gone or new, each by itself, and what has
// changed of all others, which only together runs around a place.
static void AddChangesOf(const TopoDS_Face& face, const TopTools_IndexedMapOfShape& others,
                         std::vector<Bnd_Box>& changes, Bnd_Box& rest) {
  const Stretches known(others);
  for (const TopoDS_Shape& wire : EachPart(face)) {
    Bnd_Box box;
    bool isWhole = true;
    for (const TopoDS_Edge& edge : EachEdge(wire))
      if (others.Contains(edge))
        isWhole = false;
      else
        box.Add(known.Beyond(edge));
    if (isWhole && !box.IsVoid())
      changes.push_back(box);
    else
      rest.Add(box);
  }
}

// What is new of a face that grew out of old ones lies within the borders that only one side has: a large face in which
// small holes were closed is not compared with all around it. Where no lines run through it, what is new may bulge out
// between them, by as much as half their size where it is the smaller part.
static std::vector<Bnd_Box> ChangesOf(const TopoDS_Face& face, const Bnd_Box& whole,
                                      const std::vector<TopoDS_Face>& gone) {
  const bool isBulging = BRepAdaptor_Surface(face, Standard_False).GetType() > GeomAbs_Cone;
  std::vector<TopoDS_Face> origins;
  double before = 0;
  for (const TopoDS_Face& old : gone) {
    if (isBulging ? BRep_Tool::Surface(old) != BRep_Tool::Surface(face) : !OnSameSurface(old, face)) continue;
    origins.push_back(old);
    if (isBulging) before += RoughAreaOf(old);
  }
  if (isBulging && before < RoughAreaOf(face) / 2) return {whole};
  TopTools_IndexedMapOfShape now, then;
  TopExp::MapShapes(face, TopAbs_EDGE, now);
  for (const TopoDS_Face& old : origins) TopExp::MapShapes(old, TopAbs_EDGE, then);
  if (then.IsEmpty()) return {whole};
  std::vector<Bnd_Box> changes;
  Bnd_Box rest;
  AddChangesOf(face, then, changes, rest);
  for (const TopoDS_Face& old : origins) AddChangesOf(old, now, changes, rest);
  if (!rest.IsVoid()) changes.push_back(rest);
  if (isBulging)
    for (Bnd_Box& box : changes) box.Enlarge(std::sqrt(box.SquareExtent()) / 2);
  return changes.empty() ? std::vector{whole} : changes;
}

static std::vector<Bnd_Box> BoxesOf(const TopTools_IndexedMapOfShape& faces) {
  std::vector<Bnd_Box> boxes;
  for (int i = 1; i <= faces.Extent(); i++) boxes.push_back(WideBoxOf(faces(i)));
  return boxes;
}

// Compares what lies near the changes, but for pairs of cells that are known.
static bool CrossNear(const Changes& changes, const TopTools_IndexedMapOfShape& faces,
                      const std::vector<Bnd_Box>& boxes, const TopTools_IndexedMapOfShape& known, double seconds) {
  if (changes.IsEmpty()) return false;
  TopoDS_Compound suspects = CompoundOf({});
  WorkTask task("FindsCrossing");  // each step of an edit is judged, and so is the whole
  task << seconds;
  for (int i = 1; i <= faces.Extent(); i++) {
    if (std::none_of(changes.begin(), changes.end(), [&](const auto& of) { return IsNear(of, boxes[i - 1]); }))
      continue;
    BRep_Builder().Add(suspects, faces(i));
    task << Handle(Standard_Transient)(faces(i).TShape()) << known.Contains(faces(i));
    if (const std::vector<Bnd_Box>* own = changes.Seek(faces(i)))
      for (const Bnd_Box& box : *own)
        for (const gp_Pnt& corner : {box.CornerMin(), box.CornerMax()}) task << corner.X() << corner.Y() << corner.Z();
    for (TopExp_Explorer edge(faces(i), TopAbs_EDGE); edge.More() && !known.Contains(faces(i)); edge.Next())
      task << known.Contains(edge.Current());
  }
  if (const auto answer = std::static_pointer_cast<bool>(task.Kept())) return *answer;
  try {
    OCC_CATCH_SIGNALS
    const BordersOnPlanes stored({suspects});
    const bool isCrossing = Checker(suspects, known, changes).FindsCrossing(seconds);
    if (!EditEffort::IsSpent()) task.Keep(std::make_shared<bool>(isCrossing));
    return isCrossing;
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    return true;  // what cannot be compared is not known to be sound
  }
}

bool IntersectsItself(const TopoDS_Shape& shape, const TopoDS_Shape& before) {
  TopTools_IndexedMapOfShape faces, old, known;
  TopExp::MapShapes(shape, TopAbs_FACE, faces);
  if (!before.IsNull()) TopExp::MapShapes(before, TopAbs_FACE, old), TopExp::MapShapes(before, known);
  std::vector<TopoDS_Face> gone;
  for (int i = 1; i <= old.Extent(); i++)
    if (!faces.Contains(old(i))) gone.push_back(TopoDS::Face(old(i)));
  const std::vector<Bnd_Box> boxes = BoxesOf(faces);
  Changes changes;
  for (int i = 1; i <= faces.Extent(); i++)
    if (!old.Contains(faces(i))) changes.Bind(faces(i), ChangesOf(TopoDS::Face(faces(i)), boxes[i - 1], gone));
  constexpr double Endless = 1e9;
  return CrossNear(changes, faces, boxes, known, Endless);
}

bool CrossOthers(const std::vector<TopoDS_Face>& these, const TopoDS_Shape& shape) {
  TopTools_IndexedMapOfShape faces, all, own, known;
  TopExp::MapShapes(shape, TopAbs_FACE, faces), TopExp::MapShapes(shape, all);
  Changes changes;
  for (const TopoDS_Face& face : these) {
    TopExp::MapShapes(face, own);
    changes.Bind(face, {WideBoxOf(face)});
  }
  for (int i = 1; i <= all.Extent(); i++)
    if (!own.Contains(all(i))) known.Add(all(i));
  constexpr double Patient = 3;  // seconds: many cuts are tried, and what takes longer is no good one
  return CrossNear(changes, faces, BoxesOf(faces), known, Patient);
}

}  // namespace kernel
