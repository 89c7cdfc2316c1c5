#include "NormalFormKernel.h"

#include <BRepCheck_Analyzer.hxx>
#include <BRepGProp.hxx>
#include <BRepTools_ReShape.hxx>
#include <GProp_GProps.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <ShapeUpgrade_FaceDivide.hxx>
#include <ShapeUpgrade_ShapeDivideAngle.hxx>
#include <ShapeUpgrade_SplitSurfaceAngle.hxx>
#include <TColStd_HSequenceOfReal.hxx>
#include <TopTools_MapOfShape.hxx>
#include <numbers>

#include "Cells.h"
#include "CheckLimits.h"
#include "DivideClosedKernel.h"
#include "EditEffort.h"
#include "EnclosureKernel.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "FileFaultsKernel.h"
#include "GainKernel.h"
#include "GroupsKernel.h"
#include "InputGuard.h"
#include "MergeableFaces.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "PinchedFacesKernel.h"
#include "PlacementKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "SurfaceMerger.h"
#include "SurfaceReachKernel.h"
#include "ToleranceGuard.h"
#include "WellFormedKernel.h"
#include "WorkCosts.h"

inline namespace kernel {

namespace {

constexpr double NARROW_SLIT = 1e-3;             // radians: halves that do not quite meet are not one face with a slit
constexpr double SPECK = LengthTolerance / 100;  // an edge that short is none

bool SameRoundSurface(const TopoDS_Face& a, const TopoDS_Face& b) {
  TopLoc_Location placeA, placeB;
  const Handle(Geom_Surface)& first = BRep_Tool::Surface(a, placeA), &second = BRep_Tool::Surface(b, placeB);
  return (first == second && placeA == placeB) ||
         (first->DynamicType() == second->DynamicType() && OnSameSurface(a, b, 1e-6));
}

// The parameter of a closed surface that changes across an edge where such surfaces are divided: at its beginning and
// half way round. 0 or 1, and -1 for any other edge.
int ParameterAcross(const TopoDS_Edge& edge, const TopoDS_Face& face) {
  const BRepAdaptor_Surface surface(face, false);
  const auto [image, first, last] = ImageOn(face, edge);
  if (image.IsNull()) return -1;
  const gp_Vec2d run(image->Value(first), image->Value(last)),
      half(image->Value(first), image->Value((first + last) / 2));
  const auto divides = [](double at) { return std::abs(std::remainder(at, std::numbers::pi)) < 1e-6; };
  if (surface.IsUPeriodic() && std::abs(run.X()) + std::abs(half.X()) < 1e-7 && divides(image->Value(first).X()))
    return 0;
  if (surface.IsVPeriodic() && std::abs(run.Y()) + std::abs(half.Y()) < 1e-7 && divides(image->Value(first).Y()))
    return 1;
  return -1;
}

// Whether an edge ends at a pole of a ball or at another such point of a face. The kernel's merger would follow a
// border through it for ever.
bool EndsAtPole(const TopoDS_Edge& edge, const TopoDS_Face& face) {
  const BRepAdaptor_Surface surface(face, false);
  const auto [image, first, last] = ImageOn(face, edge);
  return std::ranges::any_of(std::array{first, last}, [&](double end) {
    const gp_Pnt2d at = image->Value(end);
    gp_Pnt point;
    gp_Vec around, along;
    surface.D1(at.X(), at.Y(), point, around, along);
    return around.Magnitude() < LengthTolerance;
  });
}

double ExtentOf(const TopoDS_Face& face, int parameter) {
  double low[2], high[2];
  BRepTools::UVBounds(face, low[0], high[0], low[1], high[1]);
  return high[parameter] - low[parameter];
}

// A narrow face that runs out into a point, unless it is a mere chip.
bool IsSplinter(const TopoDS_Face& face, int parameter) {
  constexpr double Narrow = 0.01, Chip = 0.1;
  int edges = 0;
  double longest = 0;
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next(), edges++)
    longest = std::max(longest, MeasureLength(edge.Current()).amount);
  return edges <= 3 && longest > Chip && ExtentOf(face, parameter) < Narrow;
}

// Two descriptions of one surface that fit only roughly: the kernel would follow the border of both together for ever.
bool MeetRoughly(const TopoDS_Face& a, const TopoDS_Face& b, const TopoDS_Edge& seam) {
  constexpr double Rough = 1e-5;
  return BRep_Tool::Surface(a) != BRep_Tool::Surface(b) && BRep_Tool::Tolerance(seam) > Rough;
}

// Edges that part two pieces of one round surface although both together would not close on themselves: what is left
// where a closed surface had been divided and then cut.
std::vector<TopoDS_Edge> NeedlessSeams(const TopoDS_Shape& shape, const TopTools_MapOfShape& edgesToKeep) {
  std::vector<TopoDS_Face> faces;
  NCollection_DataMap<TopoDS_Shape, int, TopTools_ShapeMapHasher> owner;
  std::map<std::pair<int, int>, std::vector<TopoDS_Edge>> seams;
  for (const TopoDS_Face& face : EachFace(shape)) {
    TopLoc_Location place;
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
    if (!surface->IsUPeriodic()) continue;
    const int index = int(faces.size());
    faces.push_back(face);
    for (const TopoDS_Edge& edge : EachEdge(face)) {
      if (edgesToKeep.Contains(edge)) continue;
      if (const int* other = owner.Seek(edge))
        seams[{*other, index}].push_back(edge);
      else
        owner.Bind(edge, index);
    }
  }
  Groups groups(faces.size());
  std::map<std::pair<int, int>, double> extents;  // of a group, by parameter
  const auto extentOf = [&](int face, int parameter) {
    const auto [found, isNew] = extents.try_emplace({groups.Find(face), parameter});
    return isNew ? found->second = ExtentOf(faces[face], parameter) : found->second;
  };
  std::vector<TopoDS_Edge> needless;
  for (const auto& [pair, edges] : seams) {
    const auto [a, b] = pair;
    if (edges.size() != 1 || groups.Find(a) == groups.Find(b) || !SameRoundSurface(faces[a], faces[b])) continue;
    const int across = ParameterAcross(edges.front(), faces[b]);
    if (across < 0 || MeetRoughly(faces[a], faces[b], edges.front()) || EndsAtPole(edges.front(), faces[b])) continue;
    const double together = extentOf(a, across) + extentOf(b, across);
    if (together > 2 * std::numbers::pi - NARROW_SLIT) continue;
    if (IsSplinter(faces[a], across) || IsSplinter(faces[b], across) || !BRepCheck_Analyzer(faces[a]).IsValid() ||
        !BRepCheck_Analyzer(faces[b]).IsValid())
      continue;  // merging might never end
    groups.Join(a, b);
    extents[{groups.Find(a), across}] = together;
    needless.push_back(edges.front());
  }
  return needless;
}

// Whether all edges at one end of a seam lead to its other end, as where a plane cuts a piece off a ball: without these
// corners they would be one edge that closes on itself, which the kernel joins at a wrong place.
bool DividesRing(const TopoDS_Edge& seam, const TopTools_IndexedDataMapOfShapeListOfShape& edgesAt) {
  const TopoDS_Vertex end = TopExp::LastVertex(seam);
  const TopTools_ListOfShape& edges = edgesAt.FindFromKey(TopExp::FirstVertex(seam));
  return std::all_of(edges.begin(), edges.end(), [&](const TopoDS_Shape& edge) {
    return end.IsSame(TopExp::FirstVertex(TopoDS::Edge(edge))) || end.IsSame(TopExp::LastVertex(TopoDS::Edge(edge)));
  });
}

// With `redraws`, also pieces whose surfaces begin or run otherwise.
KernelResult MergeAcross(const TopoDS_Shape& shape, const std::vector<TopoDS_Edge>& seams, bool redraws) {
  TopTools_IndexedDataMapOfShapeListOfShape edgesAt;
  TopExp::MapShapesAndAncestors(shape, TopAbs_VERTEX, TopAbs_EDGE, edgesAt);
  TopTools_MapOfShape open;
  for (const TopoDS_Edge& seam : seams) {
    open.Add(seam);
    if (!DividesRing(seam, edgesAt))
      for (const TopoDS_Shape& end : EachPart(seam)) open.Add(end);
  }
  TopTools_MapOfShape kept;
  for (TopAbs_ShapeEnum type : {TopAbs_EDGE, TopAbs_VERTEX})
    for (TopExp_Explorer it(shape, type); it.More(); it.Next())
      if (!open.Contains(it.Current())) kept.Add(it.Current());
  KernelResult result = redraws ? OnCommonSurfaces(shape, kept) : KernelResult{shape};
  KeepWhatMakesNoFace(result.shape, kept);
  SurfaceMerger unify(result.shape);
  unify.KeepShapes(kept);
  unify.Build();
  UntrimSurfaces(result.shape, unify.Shape());
  result.Then({unify.Shape(), unify.History()});
  return result;
}

// The kernel's own check is stricter than ours where borders touch, as those of a hole that is as wide as its groove.
// It takes too long where there are many.
bool IsValid(const TopoDS_Face& face) {
  constexpr int MANY_BORDERS = 30;
  EditEffort::Spend(CostOfCheck(face));
  return face.NbChildren() > MANY_BORDERS || BRepCheck_Analyzer(face).IsValid();
}

// The kernel's merger may lose its way for ever between pairs that touch and reach far around one surface together:
// each gets a turn of its own.
std::vector<std::vector<TopoDS_Edge>> InTurns(const TopoDS_Shape& shape, const std::vector<TopoDS_Edge>& seams) {
  if (seams.size() < 2) return {seams};
  constexpr double NEARLY_ALL = 2 * std::numbers::pi - 0.25;
  using Faces = NCollection_DataMap<TopoDS_Shape, std::vector<TopoDS_Face>, TopTools_ShapeMapHasher>;
  Faces beside;
  for (const TopoDS_Edge& seam : seams) beside.Bind(seam, {});
  for (const TopoDS_Face& face : EachFace(shape))
    for (const TopoDS_Edge& edge : EachEdge(face))
      if (std::vector<TopoDS_Face>* faces = beside.ChangeSeek(edge)) faces->push_back(face);

  std::vector<std::vector<TopoDS_Edge>> turns;
  std::vector<Faces> atCorners;
  for (const TopoDS_Edge& seam : seams) {
    const std::vector<TopoDS_Face>& own = beside.Find(seam);
    const int across = std::max(ParameterAcross(seam, own.front()), 0);
    const auto closesRing = [&](const Faces& others) {
      double around = 0;
      bool touches = false;
      TopTools_MapOfShape known;
      for (const TopoDS_Face& face : own)
        if (known.Add(face)) around += ExtentOf(face, across);
      for (const TopoDS_Face& face : own)
        for (const TopoDS_Vertex& corner : EachVertex(face))
          if (const std::vector<TopoDS_Face>* at = others.Seek(corner))
            for (const TopoDS_Face& other : *at)
              if (!known.Contains(other) && SameRoundSurface(face, other) && known.Add(other))
                touches = true, around += ExtentOf(other, across);
      return touches && around > NEARLY_ALL;
    };
    size_t turn = 0;
    while (turn < turns.size() && closesRing(atCorners[turn])) turn++;
    if (turn == turns.size()) turns.emplace_back(), atCorners.emplace_back();
    turns[turn].push_back(seam);
    for (const TopoDS_Face& face : own)
      for (const TopoDS_Vertex& corner : EachVertex(face)) {
        if (!atCorners[turn].IsBound(corner)) atCorners[turn].Bind(corner, {});
        atCorners[turn].ChangeFind(corner).push_back(face);
      }
  }
  return turns;
}

// Merging is not worth a failure: faces that do not merge soundly stay apart.
void Merge(KernelResult& result, const std::vector<TopoDS_Edge>& seams, bool redraws = false) {
  if (seams.empty()) return;
  const ToleranceGuard tolerances(result.shape);
  InputGuard guard(result.shape);
  try {
    // Faces beside the merged ones may have got other edges, too.
    const KernelResult merged = tolerances.Separated(guard.Separated(MergeAcross(result.shape, seams, redraws)));
    if (NewFacesAreSound(result.shape, merged.shape) &&
        std::ranges::all_of(FacesExchanged(result.shape, merged.shape).come, IsValid))
      result.Then(merged);
  } catch (const Standard_Failure&) {  // faults of the kernel's own merger among them
  }
}

// Edges that stand for a pole of their face where there is none: too short to be one, or all around the face, as the
// kernel bridges borders that it has read a turn apart. A border that a rough corner covers as a whole stays: without
// it the face would not be closed.
std::vector<TopoDS_Edge> FalsePolesOf(const TopoDS_Shape& shape) {
  constexpr double NO_WAY = 1e-8;  // in the parameters of the face
  std::vector<TopoDS_Edge> poles;
  for (const TopoDS_Face& face : EachFace(shape))
    for (const TopoDS_Edge& edge : EachEdge(face)) {
      if (!BRep_Tool::Degenerated(edge)) continue;
      const BRepAdaptor_Curve image(edge, face);
      const double first = image.FirstParameter(), last = image.LastParameter();
      const TopoDS_Vertex corner = TopExp::FirstVertex(edge);
      const double reach = std::min(1.01 * BRep_Tool::Tolerance(corner), CheckLimits::Gap);
      const auto isCovered = [&](double at) {
        return image.Value(at).Distance(BRep_Tool::Pnt(corner)) < std::max(LengthTolerance, reach);
      };
      if (last - first < NO_WAY || !isCovered(first) || !isCovered((first + last) / 2)) poles.push_back(edge);
    }
  return poles;
}

KernelResult WithoutFalsePoles(const TopoDS_Shape& shape) {
  KernelResult same{shape};
  const std::vector<TopoDS_Edge> poles = FalsePolesOf(shape);
  if (poles.empty()) return same;
  BRepTools_ReShape exchanged;
  for (const TopoDS_Edge& pole : poles) exchanged.Remove(pole);
  return StepOf(shape, exchanged);
}

// Edges without a length, which some systems write, and which are left where a surface is divided beside a corner; also
// those that one rough corner swallowed as a whole. Where rough neighbours were divided side by side, what lies between
// both places is swallowed by the corners there.
std::vector<TopoDS_Edge> SpecksOf(const TopoDS_Shape& shape, const TopoDS_Shape& undivided) {
  std::vector<TopoDS_Edge> specks = FalsePolesOf(shape);
  TopTools_IndexedMapOfShape edges, known;
  TopExp::MapShapes(shape, TopAbs_EDGE, edges);
  if (!undivided.IsNull()) TopExp::MapShapes(undivided, TopAbs_EDGE, known);
  for (int i = 1; i <= edges.Extent(); i++) {
    const TopoDS_Edge& edge = TopoDS::Edge(edges(i));
    const TopoDS_Vertex start = TopExp::FirstVertex(edge), end = TopExp::LastVertex(edge);
    if (BRep_Tool::Degenerated(edge) || start.IsNull() || end.IsNull()) continue;
    const bool isNew = !undivided.IsNull() && !known.Contains(edge);
    const double swallowed = isNew               ? BRep_Tool::Tolerance(start) + BRep_Tool::Tolerance(end)
                             : start.IsSame(end) ? BRep_Tool::Tolerance(start)
                                                 : 0;
    if (BRep_Tool::Pnt(start).Distance(BRep_Tool::Pnt(end)) > std::max(SPECK, swallowed)) continue;
    if (MeasureLength(edge).amount < std::max(2 * SPECK, swallowed)) specks.push_back(edge);
  }
  return specks;
}

// Faces whose whole border is shorter than what counts as a length, as sorting out rough faces leaves them.
std::vector<TopoDS_Shape> SpeckFacesOf(const TopoDS_Shape& shape) {
  const auto isSpeck = [](const TopoDS_Shape& face) {
    double around = 0;
    for (const TopoDS_Edge& edge : EachEdge(face)) {
      const TopoDS_Vertex start = TopExp::FirstVertex(edge), end = TopExp::LastVertex(edge);
      if (start.IsNull() || end.IsNull() || BRep_Tool::Degenerated(edge)) return false;
      if (BRep_Tool::Pnt(start).Distance(BRep_Tool::Pnt(end)) > LengthTolerance) return false;
      if ((around += MeasureLength(edge).amount) > LengthTolerance) return false;
    }
    return around > 0;
  };
  std::vector<TopoDS_Shape> specks;
  for (const TopoDS_Face& face : EachFace(shape))
    if (isSpeck(face)) specks.push_back(face);
  return specks;
}

void TakeSpecksOut(KernelResult& result, const TopoDS_Shape& undivided = {}) {
  std::vector<TopoDS_Edge> specks = SpecksOf(result.shape, undivided);
  const std::vector<TopoDS_Shape> faces = SpeckFacesOf(result.shape);
  for (const TopoDS_Shape& face : faces)
    for (const TopoDS_Edge& edge : EachEdge(face))
      if (!HasCell(specks, edge)) specks.push_back(edge);
  if (specks.empty()) return;
  const Handle(BRepTools_ReShape) changes = new BRepTools_ReShape;
  // Specks may hang together, even in a ring.
  const auto now = [&](TopoDS_Shape vertex) {
    for (TopoDS_Shape next = changes->Value(vertex); !next.IsSame(vertex); next = changes->Value(vertex)) vertex = next;
    return vertex;
  };
  for (const TopoDS_Edge& speck : specks) {
    const TopoDS_Shape start = now(TopExp::FirstVertex(speck)), end = now(TopExp::LastVertex(speck));
    const double apart = BRep_Tool::Pnt(TopoDS::Vertex(start)).Distance(BRep_Tool::Pnt(TopoDS::Vertex(end)));
    BRep_Builder().UpdateVertex(TopoDS::Vertex(start), 1.01 * apart + BRep_Tool::Tolerance(TopoDS::Vertex(end)));
    if (!start.IsSame(end)) changes->Replace(end.Oriented(TopAbs_FORWARD), start.Oriented(TopAbs_FORWARD));
    changes->Remove(speck);
  }
  for (const TopoDS_Shape& face : faces) changes->Remove(face);
  KernelResult without{changes->Apply(result.shape)};
  without.history = changes->History();
  result.Then(without);
}

// Whether the kernel sees less of a round face than its border encloses. Where a hole touches the border just where the
// face is divided, it takes the wrong side of the cut.
bool MissesSome(const TopoDS_Face& face) {
  if (const auto type = BRepAdaptor_Surface(face, false).GetType(); type == GeomAbs_Plane || type > GeomAbs_Torus)
    return false;
  GProp_GProps seen;
  BRepGProp::SurfaceProperties(face, seen);
  return seen.Mass() < 0.99 * MeasureArea(face).amount;
}

// Whether a solid lost its soundness or some of its volume on the way into normal form, or a skin, which encloses none,
// some of its area. One that was unsound before may
// stay so, but keeps its volume: one that the kernel damaged while it divided it looks as if it had been unsound, too.
bool IsDamaged(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const auto [gone, come] = FacesExchanged(before, after);
  const Gain gain = GainBetween(gone, come, gp_Pln());
  if (std::ranges::all_of(come, IsValid) && std::abs(gain.amount) <= 10 * gain.uncertain) return false;
  const auto measure = TopExp_Explorer(before, TopAbs_SOLID).More() ? MeasureVolume : MeasureArea;
  const double old = measure(before).amount;
  if (std::abs(measure(after).amount - old) > 1e-3 * std::abs(old)) return true;
  return BRepCheck_Analyzer(before).IsValid() && !BRepCheck_Analyzer(after).IsValid();
}

TopoDS_Shape WithSolids(const TopoDS_Shape& shape, TopoDS_Shape (*ordered)(const TopoDS_Shape&)) {
  if (shape.ShapeType() == TopAbs_SOLID) return ordered(shape);
  BRepTools_ReShape exchanged;
  for (const TopoDS_Shape& solid : EachSolid(shape))
    if (const TopoDS_Shape next = ordered(solid); !next.IsSame(solid)) exchanged.Replace(solid, next);
  return exchanged.Apply(shape);
}

TopoDS_Shape TheSolid(const TopoDS_Shape& shape) {
  const auto checked = [](const TopoDS_Shape& part) {
    if (const char* flaw = FindFlaw(part)) throw KernelFailure(flaw, {part});
    return part;
  };
  TopExp_Explorer solids(shape, TopAbs_SOLID);
  if (solids.More()) {
    TopoDS_Shape first = solids.Current();
    solids.Next();
    return WithSolids(checked(solids.More() ? shape : first), WithClosedShells);
  }
  TopExp_Explorer shells(shape, TopAbs_SHELL);
  const bool isOpen = IsOpen(checked(shape));
  if (isOpen && !shells.More()) throw KernelFailure("The shape holds no closed solid.");
  return WithClosedShells(isOpen ? shells.Current() : shape);  // other shells may be mere helpers
}

}  // namespace

void AdmitDeviation(const TopoDS_Edge& edge, double allowed) {
  if (BRep_Tool::Degenerated(edge)) return;
  const double deviation = 1.01 * DeviationOf(edge);  // measured at some points only
  if (deviation > std::max({LengthTolerance, allowed, 2 * BRep_Tool::Tolerance(edge)}))
    throw KernelFailure("An edge strays from its face.", {edge});
  BRep_Builder().UpdateEdge(edge, deviation);
  const BRepAdaptor_Curve curve(edge);
  for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(edge)) {
    const double off = curve.Value(BRep_Tool::Parameter(end, edge)).Distance(BRep_Tool::Pnt(end));
    BRep_Builder().UpdateVertex(end, std::max(deviation, 1.01 * off));
  }
}

// Three pieces of whatever is wider than one half.
class WideSurfaceSplitter : public ShapeUpgrade_SplitSurfaceAngle {
 public:
  WideSurfaceSplitter() : ShapeUpgrade_SplitSurfaceAngle(std::numbers::pi) {}
  void Compute(const Standard_Boolean segment) override {
    constexpr int Pieces = 3;
    const double range = myUSplitValues->Last() - myUSplitValues->First();
    const auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(mySurface);
    const bool isRound = (trimmed.IsNull() ? mySurface : trimmed->BasisSurface())->IsUPeriodic();
    const bool isWide = isRound && range > std::numbers::pi + Precision::Angular();
    SetMaxAngle(isWide ? range / Pieces + Precision::Angular() : 2 * std::numbers::pi);
    ShapeUpgrade_SplitSurfaceAngle::Compute(segment);
  }
};

KernelResult DivideWideFaces(const TopoDS_Shape& shape) {
  ShapeUpgrade_ShapeDivideAngle divider(std::numbers::pi, shape);
  const Handle(ShapeUpgrade_FaceDivide) tool = new ShapeUpgrade_FaceDivide;
  tool->SetSplitSurfaceTool(new WideSurfaceSplitter);
  divider.SetSplitFaceTool(tool);
  return DivideBy(divider, shape);
}

KernelResult ToNormalForm(const TopoDS_Shape& shape, const TopTools_MapOfShape& edgesToKeep) {
  KernelResult result = WithoutLooseEdges(shape);
  TakeSpecksOut(result);
  if (HasClosedFace(result.shape)) {
    const TopoDS_Shape whole = result.shape;
    result.Then(DivideFaces(whole));
    TakeSpecksOut(result, whole);
    result.Then(WithoutPinchedFaces(result.shape, whole));
  }
  const TopoDS_Shape divided = result.shape;
  KernelResult merged{divided};
  for (const std::vector<TopoDS_Edge>& turn : InTurns(divided, NeedlessSeams(divided, edgesToKeep)))
    Merge(merged, ImagesOf(turn, *merged.history));
  result.Then(merged);
  if (HasClosedEdge(result.shape)) result.Then(DivideEdges(result.shape));
  return result;
}

// The border of a face without slits: what these joined are borders of their own.
static TopoDS_Shape WithoutSlits(const TopoDS_Shape& face, const TopTools_MapOfShape& slits) {
  const BRep_Builder builder;
  TopoDS_Shape next = face.EmptyCopied().Oriented(TopAbs_FORWARD);
  for (const TopoDS_Shape& wire : EachPart(face.Oriented(TopAbs_FORWARD))) {
    std::vector<TopoDS_Shape> left;
    for (const TopoDS_Shape& edge : EachPart(wire))
      if (!slits.Contains(edge)) left.push_back(edge);
    while (!left.empty()) {
      TopoDS_Wire border;
      builder.MakeWire(border);
      TopTools_MapOfShape ends;
      TopExp::MapShapes(left.front(), ends);
      for (bool grows = true; grows;) {
        const auto leads = [&](const TopoDS_Shape& edge) {
          return std::ranges::any_of(EachPart(edge), [&](auto& end) { return ends.Contains(end); });
        };
        const auto next = std::ranges::find_if(left, leads);
        grows = next != left.end();
        if (!grows) continue;
        TopExp::MapShapes(*next, ends);
        builder.Add(border, *next);
        left.erase(next);
      }
      border.Closed(true);
      builder.Add(next, border);
    }
  }
  return next.Oriented(face.Orientation());
}

std::vector<TopoDS_Edge> FlatSeamsOf(const TopoDS_Shape& shape) {
  const FaceGraph graph(shape);
  std::vector<SurfaceForm> forms;
  for (int face = 0; face < graph.NbFaces(); ++face) forms.push_back(FormOf(graph.Face(face)));
  std::vector<TopoDS_Edge> seams;
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second >= 0 && link.first != link.second && forms[link.first].kind == SurfaceKind::Plane &&
        SameSurface(forms[link.first], forms[link.second]))
      seams.push_back(link.edge);
  return seams;
}

KernelResult JoinedAcross(const TopoDS_Shape& shape, const std::vector<TopoDS_Edge>& seams) {
  KernelResult result{shape};
  Merge(result, seams);
  return result;
}

KernelResult WithoutSeams(const TopoDS_Shape& shape, const std::vector<TopoDS_Edge>& seams, double farthest) {
  const FaceGraph graph(shape);
  std::vector<std::pair<int, double>> pieces;  // by face: which one it joined, and how far round that reaches
  for (int face = 0; face < graph.NbFaces(); face++) pieces.emplace_back(face, -1);
  const auto pieceOf = [&](int face) {
    while (pieces[face].first != face) face = pieces[face].first;
    if (pieces[face].second < 0) {
      const bool isRound = BRepAdaptor_Surface(graph.Face(face), false).IsUPeriodic();
      pieces[face].second = isRound ? ExtentOf(graph.Face(face), 0) : 0;
    }
    return face;
  };
  std::vector<std::pair<double, int>> around;
  for (const TopoDS_Edge& seam : seams)
    if (const int link = graph.FindLink(seam); link >= 0 && graph.Links()[link].second >= 0) {
      const TopoDS_Face& face = graph.Face(graph.Links()[link].first);
      const double turn = ParameterOn(face, seam, ParameterAt(seam, 0.5)).X() / (2 * std::numbers::pi);
      around.emplace_back(turn - std::floor(turn), link);
    }
  std::ranges::sort(around);
  std::vector<TopoDS_Edge> needless;
  TopTools_MapOfShape slits;
  std::set<int> slit;
  for (const auto& [turn, link] : around) {
    const FaceGraph::Link& seam = graph.Links()[link];
    const int first = pieceOf(seam.first), second = pieceOf(seam.second);
    if (seam.first == seam.second && pieces[first].second <= farthest) {
      slits.Add(seam.edge), slit.insert(seam.first);
      needless.push_back(seam.edge);
      continue;
    }
    const double together = pieces[first].second + pieces[second].second;
    const bool isRing = first == second && together > 0;        // flat pieces may meet along several edges
    if (isRing || together > farthest + NARROW_SLIT) continue;  // a ring stays in two halves
    pieces[second].first = first, pieces[first].second = together;
    needless.push_back(graph.Edge(link));
  }
  KernelResult result{shape};
  if (!slit.empty()) {
    BRepTools_ReShape exchanged;
    for (int face : slit) exchanged.Replace(graph.Face(face), WithoutSlits(graph.Face(face), slits));
    result = StepOf(shape, exchanged);
  }
  Merge(result, needless, true);
  return result;
}

TopoDS_Shape WithTurnedShells(const TopoDS_Shape& shape, const std::function<bool(const TopoDS_Shape&)>& isInsideOut) {
  if (shape.ShapeType() > TopAbs_SOLID) return shape;
  TopoDS_Shape turned = shape.EmptyCopied().Oriented(TopAbs_FORWARD);
  const bool isSolid = shape.ShapeType() == TopAbs_SOLID, turns = isSolid && isInsideOut && isInsideOut(shape);
  bool same = !turns && shape.Orientation() != TopAbs_REVERSED;
  for (const TopoDS_Shape& child : EachPart(shape)) {
    const TopoDS_Shape next = isSolid ? child : WithTurnedShells(child, isInsideOut);
    same = same && next.IsEqual(child);
    BRep_Builder().Add(turned, turns ? next.Reversed() : next);
  }
  return same ? shape : turned;
}

static bool LosesSight(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const auto [gone, come] = FacesExchanged(before, after);
  return std::ranges::any_of(come, MissesSome) && std::ranges::none_of(gone, MissesSome);
}

// Divided elsewhere, a round face may come out whole. What does not get better by that enters as it came.
static KernelResult DividedElsewhere(const TopoDS_Shape& shape, const KernelResult& otherwise) {
  return OrNone([&] {
           KernelResult result = DivideWideFaces(shape);
           result.Then(ToNormalForm(result.shape));
           const bool isBetter = !IsDamaged(shape, result.shape) && !LosesSight(shape, result.shape);
           return isBetter ? std::optional(result) : std::nullopt;
         })
      .value_or(otherwise);
}

KernelResult ToNormalFormSoundly(const TopoDS_Shape& shape) {
  KernelResult result = ToNormalForm(shape);
  if (!IsDamaged(shape, result.shape))
    return LosesSight(shape, result.shape) ? DividedElsewhere(shape, result) : result;
  result.Then(WithBordersMended(result.shape, FaultyFaces(result.shape)));
  if (IsDamaged(shape, result.shape)) result = DividedElsewhere(shape, result);
  if (IsDamaged(shape, result.shape)) throw KernelFailure("The solid cannot be brought into order soundly.", {shape});
  return result;
}

KernelResult ToSolid(const TopoDS_Shape& shape) {
  // The kernel's classifier is mistaken about some solids.
  const auto holdsTheOutside = [](const TopoDS_Shape& solid) {
    const double volume = MeasureVolume(solid).amount;
    RefuseThinSolid(solid, std::abs(volume));
    return volume < 0;
  };
  if (shape.IsNull()) throw KernelFailure("There is no shape.");
  KernelResult result = WithMissingCurves(shape);
  result.Then(WithoutLocations(TheSolid(result.shape)));
  result.Then(WithCornersInReach(result.shape));
  result.Then(WithoutFalsePoles(result.shape));
  result.Then(WithBordersRoundPoles(result.shape));
  result.Then(WithSeamsMet(result.shape));
  result.Then(WithoutNeedleFaces(result.shape));
  const std::vector<TopoDS_Shape> faulty = FaultyFaces(result.shape);
  result.Then(WithBordersMended(result.shape, faulty));
  result.shape = WithSolids(WithTurnedShells(result.shape, holdsTheOutside), WithHollowsTurned);
  for (const TopoDS_Shape& solid : EachSolid(result.shape)) RefuseShellsAstray(solid);
  result.Then(ToNormalFormSoundly(result.shape));  // which mends others: those of short edges, and of closed faces
  if (!faulty.empty())
    if (const std::vector<TopoDS_Shape> left = FaultyFaces(result.shape); !left.empty())
      throw KernelFailure("the border of a face crosses itself or strays from it", left);
  result.Then(WithExactForms(result.shape));
  result.Then(WithScrewsThatGoOn(result.shape));
  return result;
}

}  // namespace kernel
