#include "CombineKernel.h"

#include <BOPTools_AlgoTools.hxx>
#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepAlgoAPI_BuilderAlgo.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <ShapeAnalysis_FreeBounds.hxx>
#include <TopTools_HSequenceOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <ranges>

#include "BallPolesKernel.h"
#include "BordersOnPlanes.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "CrossingSearchKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "GroupsKernel.h"
#include "GuardedKernel.h"
#include "InputGuard.h"
#include "MergeableFaces.h"
#include "NormalFormKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "PartKernel.h"
#include "Patience.h"
#include "PlaneSides.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SolidLocator.h"
#include "SurfaceFormKernel.h"
#include "SurfaceMerger.h"
#include "ToleranceGuard.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

// The kernel notes in a solid what lies inside it and does not divide it.
TopoDS_Shape WithoutInnerParts(const TopoDS_Shape& solid) {
  TopoDS_Shape bare = solid.EmptyCopied();
  int left = 0;
  for (const TopoDS_Shape& part : EachPart(solid)) {
    const TopExp_Explorer face(part, TopAbs_FACE);
    const bool isBorder = face.More() && face.Current().Orientation() != TopAbs_INTERNAL;
    isBorder ? BRep_Builder().Add(bare, part) : void(left++);
  }
  return left ? bare : solid;
}

std::vector<TopoDS_Shape> SkinsOf(const std::vector<TopoDS_Shape>& faces) {
  std::vector<TopoDS_Shape> skins;
  const FaceGraph graph(CompoundOf(faces));
  for (const std::vector<int>& piece : PiecesOf(graph)) skins.push_back(ShellOf(FacesOf(graph, piece)));
  return skins;
}

// Cells that were cut by each other, as bodies are made of them: the solids, beside them skins of the faces on none of
// these, then wires of the edges on no face, then points. What runs into a solid without dividing it is one of the
// latter. Cells that all belong together already come back as they are.
TopoDS_Shape ArrangeCells(const TopoDS_Shape& cells) {
  TopoDS_Compound all = CompoundOf({});
  TopTools_IndexedMapOfShape placed;
  const auto add = [&](const TopoDS_Shape& part) {
    BRep_Builder().Add(all, part);
    TopExp::MapShapes(part, placed);
  };
  const auto rest = [&](TopAbs_ShapeEnum kind) {
    TopTools_IndexedMapOfShape known = placed;
    std::vector<TopoDS_Shape> left;
    for (TopExp_Explorer cell(cells, kind); cell.More(); cell.Next())
      if (const int before = known.Extent(); known.Add(cell.Current()) > before) left.push_back(cell.Current());
    return left;
  };
  for (const TopoDS_Shape& solid : rest(TopAbs_SOLID)) add(WithoutInnerParts(solid));
  for (const TopoDS_Shape& skin : SkinsOf(rest(TopAbs_FACE))) add(skin);

  Handle(TopTools_HSequenceOfShape) edges = new TopTools_HSequenceOfShape, wires = new TopTools_HSequenceOfShape;
  for (const TopoDS_Shape& edge : rest(TopAbs_EDGE)) edges->Append(edge.Oriented(TopAbs_FORWARD));
  if (!edges->IsEmpty()) ShapeAnalysis_FreeBounds::ConnectEdgesToWires(edges, LengthTolerance, Standard_True, wires);
  for (const TopoDS_Shape& wire : *wires) add(wire);
  for (const TopoDS_Shape& point : rest(TopAbs_VERTEX)) add(point);
  return all;
}

// The input and its cell that a cell of the outcome comes from.
struct Origin {
  int input = -1;
  TopoDS_Shape cell;
};

using Origins = NCollection_DataMap<TopoDS_Shape, std::vector<Origin>, TopTools_ShapeMapHasher>;

Origins OriginsOf(const std::vector<TopoDS_Shape>& inputs, const KernelResult& result) {
  Origins origins;
  const auto add = [&](const TopoDS_Shape& image, const Origin& origin) {
    if (!origins.IsBound(image)) origins.Bind(image, {});
    origins.ChangeFind(image).push_back(origin);
  };
  for (int i = 0; i < int(inputs.size()); i++)
    for (const TopoDS_Face& face : EachFace(inputs[i]))
      for (const TopoDS_Shape& image : ImagesOf({face}, *result.history)) add(image, {i, face});
  return origins;
}

// An edge that parted two faces of one input before still has a reason to be there: halves of a hole stay halves.
bool PartsOneInput(const std::vector<Origin>& left, const std::vector<Origin>& right) {
  bool sameInput = false;
  for (const Origin& a : left)
    for (const Origin& b : right) {
      if (a.cell.IsSame(b.cell)) return false;
      sameInput |= a.input == b.input;
    }
  return sameInput;
}

// Two faces that an edge to keep parts cannot become one by way of a third, as where a side grows around the end of a
// strip that lies flush with it: the third one joins the face with which it shares the longest border.
void KeepBetweenParted(const FaceGraph& faces, TopTools_MapOfShape& kept) {
  std::vector<std::pair<double, const FaceGraph::Link*>> seams;
  std::vector<bool> hasSeam(faces.NbFaces());
  for (const FaceGraph::Link& link : faces.Links()) {
    if (kept.Contains(link.edge) || !PartsOneSurface(faces, link)) continue;
    seams.emplace_back(MeasureLength(link.edge).amount, &link);
    hasSeam[link.first] = hasSeam[link.second] = true;
  }
  std::vector<std::pair<int, int>> parted;
  for (const FaceGraph::Link& link : faces.Links())
    if (kept.Contains(link.edge) && link.second >= 0 && hasSeam[link.first] && hasSeam[link.second] &&
        PartsOneSurface(faces, link))
      parted.emplace_back(link.first, link.second);

  Groups joined(faces.NbFaces());
  std::ranges::stable_sort(seams, std::greater(), [](const auto& seam) { return seam.first; });
  for (const auto& [length, seam] : seams) {
    const int a = joined.Find(seam->first), b = joined.Find(seam->second);
    const bool arePart = std::ranges::any_of(parted, [&](const auto& pair) {
      const int one = joined.Find(pair.first), other = joined.Find(pair.second);
      return (one == a && other == b) || (one == b && other == a);
    });
    if (arePart)
      kept.Add(seam->edge);
    else
      joined.Join(a, b);
  }
}

// Merges faces and edges on common surfaces and curves. Nothing when the kernel cannot.
std::optional<KernelResult> MergedBut(TopTools_MapOfShape kept, const std::vector<TopoDS_Shape>& inputs,
                                      const TopoDS_Shape& shape) {
  InputGuard guard(shape);
  KernelResult merged = OnCommonSurfaces(shape, kept);
  if (KeepWhatMakesNoFace(merged.shape, kept, true)) throw KernelFailure("a body runs through itself", inputs);
  return OrNone([&] {  // as where pieces lie all around an axis
    SurfaceMerger unifier(merged.shape);
    unifier.SetAngularTolerance(NearlySameDirection);  // walls over rough edges
    unifier.KeepShapes(kept);
    unifier.Build();
    const Handle(BRepTools_History) history = unifier.History();
    // Faces beside the merged ones may have got other edges, too.
    merged.Then(guard.Separated(StepOf({merged.shape}, unifier.Shape(),
                                       {[&](const TopoDS_Shape& cell) { return history->Modified(cell); },
                                        [&](const TopoDS_Shape& cell) { return history->Generated(cell); }})));
    return std::optional(merged);
  });
}

// Merges what the operation left apart on common surfaces and curves, and nothing else.
void MergeSeams(const std::vector<TopoDS_Shape>& inputs, KernelResult& result) {
  const Origins origins = OriginsOf(inputs, result);
  TopTools_IndexedDataMapOfShapeListOfShape faces, edges;
  TopExp::MapShapesAndAncestors(result.shape, TopAbs_EDGE, TopAbs_FACE, faces);
  TopExp::MapShapesAndAncestors(result.shape, TopAbs_VERTEX, TopAbs_EDGE, edges);
  TopTools_MapOfShape kept;
  std::vector<TopTools_MapOfShape> old(inputs.size());
  for (size_t i = 0; i < inputs.size(); i++) TopExp::MapShapes(inputs[i], old[i]);
  for (int i = 1; i <= faces.Extent(); i++) {
    if (faces(i).Extent() != 2) continue;
    const auto* left = origins.Seek(faces(i).First());
    const auto* right = origins.Seek(faces(i).Last());
    if (left && right && PartsOneInput(*left, *right)) kept.Add(faces.FindKey(i));
  }
  for (int i = 1; i <= edges.Extent(); i++)
    if (std::ranges::any_of(old, [&](const TopTools_MapOfShape& input) {
          const auto known = [&](const TopoDS_Shape& edge) { return input.Contains(edge); };
          return input.Contains(edges.FindKey(i)) && std::all_of(edges(i).begin(), edges(i).end(), known);
        }))
      kept.Add(edges.FindKey(i));
  KeepBetweenParted(FaceGraph(result.shape), kept);
  for (int trials = 0; trials < 2; trials++) {
    const std::optional<KernelResult> merged = MergedBut(kept, inputs, result.shape);
    if (!merged) return;
    const FacesOfTwo exchanged = FacesExchanged(result.shape, merged->shape);
    if (NewFacesAreSound(exchanged)) return void(result.Then(*merged));
    for (const TopoDS_Face& face : exchanged.gone)  // better with its seams than broken; all others merge
      if (!NewFacesAreSound({exchanged.gone, ImagesOf(std::vector{face}, *merged->history)}))
        for (const TopoDS_Edge& edge : EachEdge(face)) kept.Add(edge);
  }
}

bool Has(const TopoDS_Shape& shape, TopAbs_ShapeEnum cell) {
  return TopExp_Explorer(shape, cell).More();
}

bool HasRepeated(const TopoDS_Shape& shape, TopAbs_ShapeEnum type) {
  return std::ranges::distance(CellRange<TopoDS_Shape, TopExp_Explorer>(shape, type)) > CellsIn(shape, type).Extent();
}

// What sheets or wires have in common the kernel leaves in each of them, and sheets that go on in others stay apart:
// everything once, in pieces that hang together, with faces that show the same side.
TopoDS_Shape WithPiecesJoined(const TopoDS_Shape& outcome) {
  if (Has(outcome, TopAbs_SOLID)) return outcome;
  const bool isSkin = Has(outcome, TopAbs_FACE);
  const auto isCrossing = [](const FaceGraph::Link& link) { return link.crowded; };
  if (!HasRepeated(outcome, isSkin ? TopAbs_FACE : TopAbs_EDGE) &&
      (!isSkin || SheetsOf(outcome).Extent() < 2 || std::ranges::any_of(FaceGraph(outcome).Links(), isCrossing)))
    return outcome;
  const TopoDS_Shape arranged = ArrangeCells(outcome);
  std::vector<TopoDS_Shape> pieces;
  for (const TopoDS_Shape& piece : EachPart(arranged)) {
    pieces.push_back(piece);
    if (Has(piece, TopAbs_FACE)) BOPTools_AlgoTools::OrientFacesOnShell(pieces.back());
  }
  return CompoundOf(pieces);
}

// Sheets that cross without parting each other share no edge any more in normal form: one skin can't hold both.
TopoDS_Shape WithSkinsParted(const TopoDS_Shape& outcome) {
  for (TopExp_Explorer skin(outcome, TopAbs_SHELL, TopAbs_SOLID); skin.More(); skin.Next())
    if (PiecesOf(FaceGraph(skin.Current())).size() > 1) return ArrangeCells(outcome);
  return outcome;
}

KernelResult Combined(BRepAlgoAPI_BuilderAlgo& algorithm, const std::vector<TopoDS_Shape>& inputs, bool mergeSeams,
                      bool onCopies = true) {
  algorithm.SetRunParallel(Standard_False);
  algorithm.SetNonDestructive(onCopies);
  {
    const BordersOnPlanes stored(inputs);
    BuildInTime(algorithm, ListOf(inputs));
  }
  if (algorithm.HasErrors()) throw KernelFailure("the bodies cannot be combined", inputs);
  KernelResult result = StepOf(inputs, WithPiecesJoined(algorithm.Shape()), ImagesOf(algorithm));
  if (mergeSeams) MergeSeams(inputs, result);
  result.Then(ToNormalForm(result.shape));
  result.shape = Unpacked(WithSkinsParted(result.shape));
  return result;
}

// Positive when the point lies on the side that the skin's normals point to.
double SideOf(const gp_Pnt& point, const TopoDS_Shape& skin) {
  BRepExtrema_DistShapeShape distance(BRepBuilderAPI_MakeVertex(point), skin);
  for (int i = 1; i <= distance.NbSolution(); i++) {
    if (distance.SupportTypeShape2(i) != BRepExtrema_IsInFace) continue;
    double u = 0, v = 0;
    distance.ParOnFaceS2(i, u, v);
    const TopoDS_Face face = TopoDS::Face(distance.SupportOnShape2(i));
    return gp_Vec(distance.PointOnShape2(i), point).Dot(OutwardNormal(face, {u, v}));
  }
  throw KernelFailure("a piece lies beyond the border of the skin", {skin});
}

// Whether a piece lies on the side that the skin points to: where they share a face, its two normals tell, as the
// piece's own normal points out of it. Nothing when they share none.
std::optional<bool> IsAbove(const TopoDS_Shape& piece, const TopoDS_Shape& skin, const KernelResult& result) {
  TopTools_MapOfShape parts;
  for (const TopoDS_Face& face : EachFace(skin))
    for (const TopoDS_Shape& image : ImagesOf({face}, *result.history)) parts.Add(image);
  for (const TopoDS_Face& face : EachFace(piece)) {
    if (!parts.Contains(face)) continue;
    const gp_Pnt2d at = InnerParameter(face);
    return SideOf(PointAt(face, at).Translated(gp_Vec(OutwardNormal(face, at)) * 1e-3), skin) < 0;
  }
  return {};
}

// Whether a union or difference cannot have changed nothing: the smaller solid has a face without, or within.
bool HasMissed(BooleanKind kind, const TopoDS_Shape& large, const TopoDS_Shape& small) {
  constexpr double GRAZING = 10 * LengthTolerance;
  SolidLocator locator(large);
  return std::ranges::any_of(EachFace(small), [&](const TopoDS_Face& face) {
    return locator.Locate(InnerPoint(face), GRAZING) == (kind == BooleanKind::Union ? 1 : -1);
  });
}

// Where a body runs through itself, the kernel may lose solids, count space twice or turn shells inwards, and says
// nothing. A union gains, and a difference loses, no more than the other body holds.
bool IsPossible(BooleanKind kind, const TopoDS_Shape& a, const TopoDS_Shape& b, const TopoDS_Shape& outcome) {
  if (!Has(a, TopAbs_SOLID) || !Has(b, TopAbs_SOLID)) return true;
  if (!BallsAreCombined(kind, a, b, outcome)) return false;
  for (TopExp_Explorer solid(outcome, TopAbs_SOLID); kind == BooleanKind::Intersection && solid.More(); solid.Next())
    if (MeasureVolume(solid.Current()).amount < 0) return false;
  if (kind == BooleanKind::Intersection) return true;
  const auto facesOf = [](const TopoDS_Shape& shape) {
    const TopTools_IndexedMapOfShape faces = CellsIn(shape, TopAbs_FACE);
    return faces.Extent();
  };
  const bool swapped = kind == BooleanKind::Union && facesOf(b) > facesOf(a);
  const TopoDS_Shape &large = swapped ? b : a, &small = swapped ? a : b;
  const double most = MeasureVolume(small).amount;
  const auto fits = [&](double gained, double uncertain) {
    const double more = kind == BooleanKind::Union ? gained : -gained;
    const double slack = 10 * uncertain + 0.01 * most + LengthTolerance * MeasureArea(small).amount;
    return more > -slack && more < most + slack;
  };
  const FacesOfTwo exchanged = FacesExchanged(large, outcome);
  const Gain gain = GainBetween(exchanged.gone, exchanged.come, gp_Pln(MeasureArea(small).centre, gp::DZ()));
  // What the new faces tell is known soon, but where edges are rough only the whole solids are to be trusted.
  constexpr double NOTHING = 3e-5;  // of the smaller one
  const auto gained = [&] { return MeasureVolume(outcome).amount - MeasureVolume(large).amount; };
  if (!fits(gain.amount, gain.uncertain) && !fits(gained(), 0)) return false;
  return std::abs(gain.amount) > NOTHING * most + gain.uncertain || std::abs(gained()) > NOTHING * most ||
         !HasMissed(kind, large, small);
}

// Faces that only share borders are not crossed with each other: there are many between a solid and what one of its
// faces has swept over.
class Crossings {
 protected:
  PlaneSides _Sides;
  CrossingSearch _Search{[this](const auto& a, const auto& b) { return _Sides.MeetInSharedCells(a, b); }};
};

class BooleanOfTwo : Crossings, public BRepAlgoAPI_BooleanOperation {
 public:
  BooleanOfTwo() : BRepAlgoAPI_BooleanOperation(_Search) {}

  void Build(const Message_ProgressRange& range) override {
    Message_ProgressScope steps(range, nullptr, 2);
    _Search.SetArguments(ListOf({Shape1(), Shape2()}));
    _Search.SetNonDestructive(NonDestructive());
    _Search.Perform(steps.Next());
    BRepAlgoAPI_BooleanOperation::Build(steps.Next());
  }
};

// The kernel's own search loses the curve where a ball's pole lies on a rod, and would leave one in the other.
struct ExactCrossings {
  ExactSearch search;
};
template <class Builder>
class Exact : ExactCrossings, public Builder {
 public:
  Exact() : Builder(search) {}

  void Build(const Message_ProgressRange& range) override {
    Message_ProgressScope steps(range, nullptr, 2);
    TopTools_ListOfShape all = this->Arguments();
    if constexpr (std::derived_from<Builder, BRepAlgoAPI_BooleanOperation>)
      for (const TopoDS_Shape& tool : this->Tools()) all.Append(tool);
    search.SetArguments(all);
    search.SetNonDestructive(this->NonDestructive());
    search.SetFuzzyValue(this->FuzzyValue());
    search.Perform(steps.Next());
    Builder::Build(steps.Next());
  }
};

KernelResult CombinedWhole(BooleanKind kind, const TopoDS_Shape& a, const TopoDS_Shape& b, bool mergeSeams) {
  return WithBallsTurned({a, b}, [&](const std::vector<TopoDS_Shape>& both) {
    BooleanOfTwo algorithm;
    algorithm.SetOperation(kind == BooleanKind::Union        ? BOPAlgo_FUSE
                           : kind == BooleanKind::Difference ? BOPAlgo_CUT
                                                             : BOPAlgo_COMMON);
    algorithm.SetArguments(ListOf({both[0]}));
    algorithm.SetTools(ListOf({both[1]}));
    const KernelResult result = Combined(algorithm, both, mergeSeams);
    if (!IsPossible(kind, both[0], both[1], result.shape)) throw KernelFailure("a body runs through itself", {a, b});
    return result;
  });
}

// Works only on what the smaller solid can reach of the larger one.
std::optional<KernelResult> CombinedNearby(BooleanKind kind, const TopoDS_Shape& a, const TopoDS_Shape& b,
                                           bool mergeSeams) {
  if (kind == BooleanKind::Intersection || a.ShapeType() != TopAbs_SOLID || b.ShapeType() != TopAbs_SOLID) return {};
  const FaceGraph graphA(a), graphB(b);
  const bool swapped = kind == BooleanKind::Union && graphB.NbFaces() > graphA.NbFaces();
  const TopoDS_Shape &large = swapped ? b : a, &small = swapped ? a : b;
  Bnd_Box region = BoxOf(small);
  region.Enlarge(LengthTolerance);
  return ChangeWithin(large, swapped ? graphB : graphA, region, [&](const SolidPart& part) {
    return OrNone([&] {
      return std::optional(CombinedWhole(kind, swapped ? small : part.solid, swapped ? part.solid : small, mergeSeams));
    });
  });
}

}  // namespace

KernelResult Boolean(BooleanKind kind, const TopoDS_Shape& a, const TopoDS_Shape& b, bool mergeSeams) {
  CheckGiven({a, b});
  return Guarded("the bodies cannot be combined", {a, b}, [&] {
    if (auto result = CombinedNearby(kind, a, b, mergeSeams)) return *result;
    return CombinedWhole(kind, a, b, mergeSeams);
  });
}

KernelResult Join(const std::vector<TopoDS_Shape>& solids, double apart) {
  CheckGiven(solids);
  if (solids.size() == 1) return ToNormalForm(solids.front());
  return Guarded("the bodies cannot be joined", solids, [&] {
    return WithBallsTurned(solids, [&](const std::vector<TopoDS_Shape>& all) {
      Exact<BRepAlgoAPI_Fuse> fuse;
      fuse.SetArguments(ListOf({all.front()}));
      fuse.SetTools(ListOf(std::views::drop(all, 1)));
      if (apart > 0) fuse.SetFuzzyValue(apart);
      const KernelResult result = Combined(fuse, all, true);
      if (all.size() == 2 && apart == 0 && !BallsAreCombined(BooleanKind::Union, all[0], all[1], result.shape))
        throw KernelFailure("a body runs through itself", solids);
      return result;
    });
  });
}

KernelResult GeneralFuse(const std::vector<TopoDS_Shape>& shapes, bool keepsCells) {
  CheckGiven(shapes);
  const auto fuse = [&](const std::vector<TopoDS_Shape>& shapes, bool onCopies) {
    Exact<BRepAlgoAPI_BuilderAlgo> algorithm;
    TopTools_ListOfShape parts;  // the kernel divides nothing along what lies beside others in a compound
    for (const TopoDS_Shape& shape : shapes)
      if (shape.ShapeType() == TopAbs_COMPOUND)
        for (const TopoDS_Shape& part : EachPart(shape)) parts.Append(part);
      else
        parts.Append(shape);
    algorithm.SetArguments(parts);
    KernelResult cells = Combined(algorithm, shapes, false, onCopies);
    cells.shape = Unpacked(ArrangeCells(cells.shape));
    return cells;
  };
  return Guarded("the bodies cannot be cut by each other", shapes, [&] {
    if (keepsCells) {
      const TopoDS_Shape all = CompoundOf(shapes);
      const ToleranceGuard tolerances(all);
      InputGuard guard(all);
      const KernelResult cells = fuse(shapes, false);
      if (!tolerances.HaveChanged()) return guard.Separated(cells);
    }
    if (shapes.size() != 2 || !Has(shapes[0], TopAbs_SOLID) || !Has(shapes[1], TopAbs_SOLID)) return fuse(shapes, true);
    return WithBallsTurned(shapes, [&](const std::vector<TopoDS_Shape>& both) {
      const KernelResult cells = fuse(both, true);
      if (!BallsPartCells(both, cells.shape)) throw KernelFailure("a body runs through itself", shapes);
      return cells;
    });
  });
}

KernelResult CutBySkin(const TopoDS_Shape& solids, const TopoDS_Shape& skin) {
  CheckGiven({solids, skin});
  return Guarded("the skin cannot cut the solid", {solids, skin}, [&] {
    const bool isSkin = Has(skin, TopAbs_FACE);
    const TopTools_ListOfShape tools = isSkin ? SheetsOf(skin)  // parts of a single one would not cut each other
                                              : ListOf({skin});
    const auto crossings = isSkin && tools.Extent() == 1 ? CrossingsOf(solids, tools.First()) : nullptr;
    const auto algorithm =
        crossings ? std::make_unique<BRepAlgoAPI_Splitter>(*crossings) : std::make_unique<BRepAlgoAPI_Splitter>();
    algorithm->SetArguments(ListOf({solids}));
    algorithm->SetTools(tools);
    const KernelResult pieces = Combined(*algorithm, {solids, skin}, false);
    for (const TopoDS_Shape& piece : EachSolid(pieces.shape))
      if (MeasureVolume(piece).amount < 0) throw KernelFailure("a body runs through itself", {solids});
    return pieces;
  });
}

KernelResult CutByWalls(const TopoDS_Shape& solids, const TopoDS_Shape& walls) {
  CheckGiven({solids, walls});
  const auto pieces = OrNone([&]() -> std::optional<KernelResult> {
    WallSplitter cut;
    cut.SetArguments(ListOf({solids}));
    cut.SetTools(ListOf({walls}));
    const KernelResult made = Combined(cut, {solids, walls}, false);
    return cut.DoAllPart() ? std::optional(made) : std::nullopt;
  });
  return pieces ? *pieces : CutBySkin(solids, walls);
}

SplitPieces SplitBySkin(const TopoDS_Shape& solids, const TopoDS_Shape& skin) {
  SplitPieces pieces;
  pieces.result = CutBySkin(solids, skin);
  return Guarded("the skin cannot cut the solid", {solids, skin}, [&] {
    const bool isOne = !OnlySolidOf(solids).IsNull();
    for (const TopoDS_Shape& piece : EachSolid(pieces.result.shape)) {
      std::optional<bool> isAbove = IsAbove(piece, skin, pieces.result);
      if (!isAbove && isOne) {
        const TopoDS_Face face = TopoDS::Face(TopExp_Explorer(piece, TopAbs_FACE).Current());
        isAbove = SideOf(InnerPoint(face), skin) > 0;
      }
      (!isAbove ? pieces.apart : *isAbove ? pieces.above : pieces.below).push_back(piece);
    }
    return pieces;
  });
}

namespace {

// Everything that a shape consists of once the other one has cut it.
TopTools_IndexedMapOfShape PartsOf(const TopoDS_Shape& shape, const KernelImages& images) {
  TopTools_IndexedMapOfShape cells, parts;
  TopExp::MapShapes(shape, cells);
  for (int i = 1; i <= cells.Extent(); i++) {
    if (!BRepTools_History::IsSupportedType(cells(i))) continue;
    const TopTools_ListOfShape modified = images.modified(cells(i));
    for (const TopoDS_Shape& image : modified) TopExp::MapShapes(image, parts);
    if (modified.IsEmpty()) TopExp::MapShapes(cells(i), parts);
  }
  return parts;
}

KernelResult Contact(const TopoDS_Shape& packed, const TopoDS_Shape& b) {
  const TopoDS_Shape a = Unpacked(packed);
  const TopTools_ListOfShape sheets = a.ShapeType() == TopAbs_SOLID ? SheetsOf(b) : TopTools_ListOfShape();
  const bool isCut = sheets.Extent() == 1 && !TopExp_Explorer(b, TopAbs_SOLID).More();
  const auto crossings = isCut ? CrossingsOf(a, sheets.First()) : nullptr;
  const auto maker =
      crossings ? std::make_unique<BRepAlgoAPI_BuilderAlgo>(*crossings) : std::make_unique<BRepAlgoAPI_BuilderAlgo>();
  BRepAlgoAPI_BuilderAlgo& fuse = *maker;
  fuse.SetArguments(ListOf({a, isCut ? sheets.First() : b}));
  fuse.SetNonDestructive(Standard_True);
  BuildInTime(fuse);
  if (fuse.HasErrors()) throw KernelFailure("the bodies cannot be compared", {a, b});
  const KernelImages images = ImagesOf(fuse);
  const TopTools_IndexedMapOfShape partsOfA = PartsOf(a, images), partsOfB = PartsOf(b, images);

  for (const TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX}) {
    std::vector<TopoDS_Shape> common;
    for (int i = 1; i <= partsOfA.Extent(); i++)
      if (partsOfA(i).ShapeType() == type && partsOfB.Contains(partsOfA(i))) common.push_back(partsOfA(i));
    if (!common.empty()) return OutcomeOf({a, b}, CompoundOf(common), images);
  }
  return {};
}

}  // namespace

KernelResult CommonPart(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  CheckGiven({a, b});
  Bnd_Box boxOfA = BoxOf(a), boxOfB = BoxOf(b);
  boxOfA.Enlarge(LengthTolerance);
  if (boxOfA.IsOut(boxOfB)) return {};
  const auto compare = [&]() -> KernelResult {
    if (!Lumps(a).empty() && !Lumps(b).empty() && Lumps(a).front().ShapeType() == TopAbs_SOLID &&
        Lumps(b).front().ShapeType() == TopAbs_SOLID) {
      KernelResult volumes = Boolean(BooleanKind::Intersection, a, b);
      if (volumes.shape.NbChildren() > 0) return volumes;
    }
    return Contact(a, b);
  };
  return (WorkTask("CommonPart") << a << b).Answer([&] {
    return Guarded("the bodies cannot be compared", {a, b}, compare);
  });
}

}  // namespace kernel
