#include "CombineKernel.h"

#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepAlgoAPI_BuilderAlgo.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeSolid.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRepLib.hxx>
#include <BRepLib_FindSurface.hxx>
#include <BRepOffsetAPI_MakeFilling.hxx>
#include <BRepOffsetAPI_MakeThickSolid.hxx>
#include <BRepOffset_MakeOffset.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GeomConvert.hxx>
#include <GeomFill_BSplineCurves.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <ShapeAnalysis_FreeBounds.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Edge.hxx>
#include <ShapeFix_Shape.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <algorithm>
#include <optional>
#include <unordered_map>

#include "CellsKernel.h"
#include "CrashGuard.h"
#include "GainKernel.h"
#include "InputGuard.h"
#include "MergeableFaces.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "PartKernel.h"
#include "Patience.h"
#include "ShapeQueriesKernel.h"
#include "SimpleFillingsKernel.h"
#include "WallKernel.h"

inline namespace kernel {

namespace {

constexpr double OFFSET_TOLERANCE = 1e-3;
constexpr double OFFSET_PATIENCE = 60;  // seconds

// Runs a kernel algorithm; whatever it raises becomes our refusal.
template <class Work>
auto Guarded(const std::string& cause, const std::vector<TopoDS_Shape>& culprits, const Work& work) {
  try {
    OCC_CATCH_SIGNALS
    return work();
  } catch (const Standard_Failure&) {
    throw KernelFailure(cause, culprits);
  }
}

void CheckGiven(const std::vector<TopoDS_Shape>& shapes) {
  if (shapes.empty() || std::any_of(shapes.begin(), shapes.end(), [](auto& s) { return s.IsNull(); }))
    throw KernelFailure("a body is missing");
}

TopTools_ListOfShape ListOf(const std::vector<TopoDS_Shape>& shapes, size_t from = 0) {
  TopTools_ListOfShape list;
  for (size_t i = from; i < shapes.size(); i++) list.Append(shapes[i]);
  return list;
}

// A compound of one shape is that shape.
TopoDS_Shape Unpacked(TopoDS_Shape shape) {
  while (!shape.IsNull() && shape.ShapeType() == TopAbs_COMPOUND && shape.NbChildren() == 1)
    shape = TopoDS_Iterator(shape).Value();
  return shape;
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
    for (TopExp_Explorer face(inputs[i], TopAbs_FACE); face.More(); face.Next())
      for (const TopoDS_Shape& image : ImagesOf({face.Current()}, *result.history)) add(image, {i, face.Current()});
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
  if (KeepWhatMakesNoFace(result.shape, kept)) throw KernelFailure("a body runs through itself", inputs);
  InputGuard guard(result.shape);
  ShapeUpgrade_UnifySameDomain unifier(result.shape, Standard_True, Standard_True, Standard_False);
  unifier.KeepShapes(kept);
  unifier.Build();
  if (!NewFacesAreSound(result.shape, unifier.Shape())) return;  // better with its seams than broken
  const Handle(BRepTools_History) history = unifier.History();
  result.Then(guard.Separated(StepOf({result.shape}, unifier.Shape(),
                                     {[&](const TopoDS_Shape& cell) { return history->Modified(cell); },
                                      [&](const TopoDS_Shape& cell) { return history->Generated(cell); }})));
}

KernelResult Combined(BRepAlgoAPI_BuilderAlgo& algorithm, const std::vector<TopoDS_Shape>& inputs, bool mergeSeams) {
  algorithm.SetRunParallel(Standard_False);
  algorithm.SetNonDestructive(Standard_True);
  BuildInTime(algorithm);
  if (algorithm.HasErrors()) throw KernelFailure("the bodies cannot be combined", inputs);
  KernelResult result = StepOf(inputs, algorithm.Shape(), ImagesOf(algorithm));
  if (mergeSeams) MergeSeams(inputs, result);
  result.Then(ToNormalForm(result.shape));
  result.shape = Unpacked(result.shape);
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
  for (TopExp_Explorer face(skin, TopAbs_FACE); face.More(); face.Next())
    for (const TopoDS_Shape& image : ImagesOf({face.Current()}, *result.history)) parts.Add(image);
  for (TopExp_Explorer it(piece, TopAbs_FACE); it.More(); it.Next()) {
    if (!parts.Contains(it.Current())) continue;
    const TopoDS_Face face = TopoDS::Face(it.Current());
    const gp_Pnt2d at = InnerParameter(face);
    return SideOf(PointAt(face, at).Translated(gp_Vec(OutwardNormal(face, at)) * 1e-3), skin) < 0;
  }
  return {};
}

// A closed shell becomes a solid that holds its inside.
TopoDS_Shape SolidIfClosed(const TopoDS_Shape& shape) {
  if (shape.ShapeType() != TopAbs_SHELL || !BRep_Tool::IsClosed(shape)) return shape;
  TopoDS_Solid solid = BRepBuilderAPI_MakeSolid(TopoDS::Shell(shape));
  BRepLib::OrientClosedSolid(solid);
  return solid;
}

TopoDS_Face PlanarFace(const TopoDS_Wire& wire) {
  const BRepLib_FindSurface finder(wire, -1, Standard_True);
  if (!finder.Found()) return {};
  BRepBuilderAPI_MakeFace maker(wire, Standard_True);
  return maker.IsDone() ? maker.Face() : TopoDS_Face();
}

bool HasSolid(const TopoDS_Shape& shape) {
  return TopExp_Explorer(shape, TopAbs_SOLID).More();
}

// Where a body runs through itself, the kernel may lose solids, count space twice or turn shells inwards, and says
// nothing. A union gains, and a difference loses, no more than the other body holds.
bool IsPossible(BooleanKind kind, const TopoDS_Shape& a, const TopoDS_Shape& b, const TopoDS_Shape& outcome) {
  if (!HasSolid(a) || !HasSolid(b)) return true;
  for (TopExp_Explorer solid(outcome, TopAbs_SOLID); kind == BooleanKind::Intersection && solid.More(); solid.Next())
    if (MeasureVolume(solid.Current()).amount < 0) return false;
  if (kind == BooleanKind::Intersection) return true;
  const auto facesOf = [](const TopoDS_Shape& shape) {
    TopTools_IndexedMapOfShape faces;
    TopExp::MapShapes(shape, TopAbs_FACE, faces);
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
  return fits(gain.amount, gain.uncertain) || fits(MeasureVolume(outcome).amount - MeasureVolume(large).amount, 0);
}

KernelResult CombinedWhole(BooleanKind kind, const TopoDS_Shape& a, const TopoDS_Shape& b, bool mergeSeams) {
  BRepAlgoAPI_BooleanOperation algorithm;
  algorithm.SetOperation(kind == BooleanKind::Union        ? BOPAlgo_FUSE
                         : kind == BooleanKind::Difference ? BOPAlgo_CUT
                                                           : BOPAlgo_COMMON);
  algorithm.SetArguments(ListOf({a}));
  algorithm.SetTools(ListOf({b}));
  const KernelResult result = Combined(algorithm, {a, b}, mergeSeams);
  if (!IsPossible(kind, a, b, result.shape)) throw KernelFailure("a body runs through itself", {a, b});
  return result;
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
  return ChangeWithin(
      large, swapped ? graphB : graphA, region, [&](const SolidPart& part) -> std::optional<KernelResult> {
        try {
          OCC_CATCH_SIGNALS
          return CombinedWhole(kind, swapped ? small : part.solid, swapped ? part.solid : small, mergeSeams);
        } catch (const KernelFailure&) {
        } catch (const Standard_Failure&) {
        }
        return {};
      });
}

// A skin at a distance along the normals, or the solid between the two. Faces that meet at an edge do so there too.
KernelResult Offset(const TopoDS_Shape& skin, double distance, bool thick) {
  BRepOffset_MakeOffset offset;
  offset.Initialize(skin, distance, OFFSET_TOLERANCE, BRepOffset_Skin, Standard_False, Standard_False,
                    GeomAbs_Intersection, thick);
  const Handle(Patience) patience = new Patience(OFFSET_PATIENCE);
  if (!SurvivesCrash([&] { offset.MakeOffsetShape(patience->Start()); }) || !offset.IsDone() ||
      offset.Shape().IsNull() || (thick && OnlySolidOf(offset.Shape()).IsNull()))
    throw KernelFailure("the skin cannot be offset that far", {skin});
  return StepOf({skin}, offset.Shape(),
                {[&](const TopoDS_Shape& cell) { return offset.Modified(cell); },
                 [&](const TopoDS_Shape& cell) { return offset.Generated(cell); }});
}

// The material between the skins of two solids, one of which holds the other.
TopoDS_Shape Between(const TopoDS_Shape& solid, const TopoDS_Shape& offset, bool inwards) {
  TopoDS_Solid other = TopoDS::Solid(offset);
  BRepLib::OrientClosedSolid(other);
  const TopoDS_Shape &outer = inwards ? solid : other, &inner = inwards ? other : solid;
  TopoDS_Shape hollow = outer.EmptyCopied();
  for (TopoDS_Iterator shell(outer); shell.More(); shell.Next()) BRep_Builder().Add(hollow, shell.Value());
  for (TopoDS_Iterator shell(inner); shell.More(); shell.Next()) BRep_Builder().Add(hollow, shell.Value().Reversed());
  return hollow;
}

}  // namespace

KernelResult Boolean(BooleanKind kind, const TopoDS_Shape& a, const TopoDS_Shape& b, bool mergeSeams) {
  CheckGiven({a, b});
  return Guarded("the bodies cannot be combined", {a, b}, [&] {
    if (auto result = CombinedNearby(kind, a, b, mergeSeams)) return *result;
    return CombinedWhole(kind, a, b, mergeSeams);
  });
}

KernelResult Join(const std::vector<TopoDS_Shape>& solids) {
  CheckGiven(solids);
  if (solids.size() == 1) return ToNormalForm(solids.front());
  return Guarded("the bodies cannot be joined", solids, [&] {
    BRepAlgoAPI_Fuse fuse;
    fuse.SetArguments(ListOf({solids.front()}));
    fuse.SetTools(ListOf(solids, 1));
    return Combined(fuse, solids, true);
  });
}

KernelResult GeneralFuse(const std::vector<TopoDS_Shape>& shapes) {
  CheckGiven(shapes);
  return Guarded("the bodies cannot be cut by each other", shapes, [&] {
    BRepAlgoAPI_BuilderAlgo algorithm;
    algorithm.SetArguments(ListOf(shapes));
    KernelResult cells = Combined(algorithm, shapes, false);
    cells.shape = Unpacked(ArrangeCells(cells.shape));
    return cells;
  });
}

KernelResult CutBySkin(const TopoDS_Shape& solids, const TopoDS_Shape& skin) {
  CheckGiven({solids, skin});
  return Guarded("the skin cannot cut the solid", {solids, skin}, [&] {
    BRepAlgoAPI_Splitter algorithm;
    algorithm.SetArguments(ListOf({solids}));
    algorithm.SetTools(ListOf({skin}));
    const KernelResult pieces = Combined(algorithm, {solids, skin}, false);
    for (TopExp_Explorer piece(pieces.shape, TopAbs_SOLID); piece.More(); piece.Next())
      if (MeasureVolume(piece.Current()).amount < 0) throw KernelFailure("a body runs through itself", {solids});
    return pieces;
  });
}

SplitPieces SplitBySkin(const TopoDS_Shape& solids, const TopoDS_Shape& skin) {
  SplitPieces pieces;
  pieces.result = CutBySkin(solids, skin);
  return Guarded("the skin cannot cut the solid", {solids, skin}, [&] {
    const bool isOne = !OnlySolidOf(solids).IsNull();
    for (TopExp_Explorer it(pieces.result.shape, TopAbs_SOLID); it.More(); it.Next()) {
      const TopoDS_Shape& piece = it.Current();
      std::optional<bool> isAbove = IsAbove(piece, skin, pieces.result);
      if (!isAbove && isOne) {
        const TopoDS_Face face = TopoDS::Face(TopExp_Explorer(piece, TopAbs_FACE).Current());
        isAbove = SideOf(PointAt(face, InnerParameter(face)), skin) > 0;
      }
      (!isAbove ? pieces.apart : *isAbove ? pieces.above : pieces.below).push_back(piece);
    }
    return pieces;
  });
}

KernelResult Sew(const std::vector<TopoDS_Shape>& skins, double tolerance) {
  CheckGiven(skins);
  return Guarded("the skins cannot be joined", skins, [&] {
    BRepBuilderAPI_Sewing sewing(tolerance);
    for (const TopoDS_Shape& skin : skins) sewing.Add(skin);
    sewing.Perform();
    const TopoDS_Shape sewn = Unpacked(sewing.SewedShape());
    if (sewn.IsNull()) throw KernelFailure("the skins cannot be joined", skins);
    const auto modified = [&](const TopoDS_Shape& cell) {
      TopTools_ListOfShape images;
      if (sewing.IsModifiedSubShape(cell)) images.Append(sewing.ModifiedSubShape(cell));
      return images;
    };
    return OutcomeOf(skins, SolidIfClosed(sewn), {modified, [](auto&) { return TopTools_ListOfShape(); }});
  });
}

// Every edge lies between two faces that run along it in opposite senses.
static bool Closes(const TopoDS_Shape& shell) {
  std::unordered_map<const TopoDS_TShape*, std::pair<int, int>> uses;  // forward and reversed
  for (TopExp_Explorer edge(shell, TopAbs_EDGE); edge.More(); edge.Next()) {
    if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) continue;
    auto& [forward, reversed] = uses[edge.Current().TShape().get()];
    ++(edge.Current().Orientation() == TopAbs_REVERSED ? reversed : forward);
  }
  return std::all_of(uses.begin(), uses.end(), [](const auto& use) { return use.second == std::pair(1, 1); });
}

KernelResult JoinNeighbours(const std::vector<std::vector<TopoDS_Shape>>& shells, bool solid) {
  KernelResult result;
  if (shells.empty()) return result;
  TopoDS_Solid whole;
  TopoDS_Compound skins;
  if (solid)
    BRep_Builder().MakeSolid(whole), result.shape = whole;
  else
    BRep_Builder().MakeCompound(skins), result.shape = skins;
  int outer = 0;
  for (const std::vector<TopoDS_Shape>& faces : shells) {
    TopoDS_Shell shell;
    BRep_Builder().MakeShell(shell);
    for (const TopoDS_Shape& face : faces) BRep_Builder().Add(shell, face);
    if (solid && !Closes(shell)) throw KernelFailure("the faces do not close a solid", {faces.front()});
    shell.Closed(solid || BRep_Tool::IsClosed(shell));
    if (solid && shells.size() > 1) outer += MeasureVolume(shell).amount > 0;
    BRep_Builder().Add(result.shape, shell);
  }
  if (solid && shells.size() > 1 && outer != 1) throw KernelFailure("the faces close more than one solid");
  return result;
}

// The skin with lids that end on its own edges. Null where they do not: these have to be sewn on, which replaces the
// cells around them.
static TopoDS_Shape WithLids(const TopoDS_Shape& skin, const std::vector<TopoDS_Shape>& lids) {
  if (skin.ShapeType() != TopAbs_SHELL) return {};
  std::unordered_map<const TopoDS_TShape*, TopAbs_Orientation> sides;
  TopoDS_Shell closed;
  BRep_Builder().MakeShell(closed);
  for (TopExp_Explorer face(skin, TopAbs_FACE); face.More(); face.Next()) {
    BRep_Builder().Add(closed, face.Current());
    for (TopExp_Explorer edge(face.Current(), TopAbs_EDGE); edge.More(); edge.Next())
      sides[edge.Current().TShape().get()] = edge.Current().Orientation();
  }
  for (const TopoDS_Shape& lid : lids) {
    TopExp_Explorer edge(lid, TopAbs_EDGE);
    while (edge.More() && !sides.contains(edge.Current().TShape().get())) edge.Next();  // others are between lids
    if (!edge.More()) return {};
    const auto side = sides.find(edge.Current().TShape().get());
    BRep_Builder().Add(closed, side->second == edge.Current().Orientation() ? lid.Reversed() : lid);
  }
  return Closes(closed) && PiecesOf(FaceGraph(closed)).size() == 1 ? closed : TopoDS_Shape();
}

// Borders within others in one plane become holes of the face that fills those: islands and holes of a missing face.
static void LeaveHoles(std::vector<TopoDS_Shape>& lids) {
  const auto areaOf = [](const TopoDS_Shape& face) { return MeasureArea(face).amount; };
  std::sort(lids.begin(), lids.end(), [&](auto& a, auto& b) { return areaOf(a) > areaOf(b); });
  for (size_t i = 0; i < lids.size(); i++)
    for (size_t j = i + 1; j < lids.size(); j++) {
      const TopoDS_Face &outer = TopoDS::Face(lids[i]), &inner = TopoDS::Face(lids[j]);
      if (FormOf(outer).kind != SurfaceKind::Plane || !OnSameSurface(outer, inner) ||
          LocateInFace(outer, PointAt(inner, InnerParameter(inner))) >= 0)
        continue;
      for (const TopAbs_Orientation side : {TopAbs_FORWARD, TopAbs_REVERSED}) {
        BRepBuilderAPI_MakeFace maker(outer);
        maker.Add(TopoDS::Wire(BRepTools::OuterWire(inner).Oriented(side)));
        if (!maker.IsDone() || !BRepCheck_Analyzer(maker.Face()).IsValid() || areaOf(maker.Face()) > areaOf(outer))
          continue;
        lids[i] = maker.Face();
        lids.erase(lids.begin() + j--);
        break;
      }
    }
}

KernelResult CloseShell(const TopoDS_Shape& skin) {
  CheckGiven({skin});
  const ShapeAnalysis_FreeBounds borders(skin);
  std::vector<TopoDS_Shape> skins = {skin}, lids;
  for (TopExp_Explorer open(borders.GetOpenWires(), TopAbs_WIRE); open.More(); open.Next())
    throw KernelFailure("a free border does not close", {open.Current()});
  const FaceGraph graph(skin);
  for (TopExp_Explorer it(borders.GetClosedWires(), TopAbs_WIRE); it.More(); it.Next()) {
    const TopoDS_Wire& wire = TopoDS::Wire(it.Current());
    const TopoDS_Face flat = PlanarFace(wire);
    const std::vector<TopoDS_Face> faces = flat.IsNull() ? MissingFaces(graph, wire) : std::vector{flat};
    lids.insert(lids.end(), faces.begin(), faces.end());
    if (faces.empty()) lids.push_back(FillWire(wire).shape);
  }
  LeaveHoles(lids);
  if (const TopoDS_Shape closed = WithLids(skin, lids); !closed.IsNull())
    return OutcomeOf({skin}, SolidIfClosed(closed),
                     {[](auto&) { return TopTools_ListOfShape(); }, [](auto&) { return TopTools_ListOfShape(); }});
  skins.insert(skins.end(), lids.begin(), lids.end());
  KernelResult result = Sew(skins);
  if (result.shape.ShapeType() != TopAbs_SOLID) throw KernelFailure("the skin cannot be closed", {skin});
  return result;
}

// A free form that has lost its way leaves its border far behind.
static bool LeavesBehind(const TopoDS_Face& face, const TopoDS_Wire& border) {
  Bnd_Box around = BoxOf(border);
  around.Enlarge(std::sqrt(around.SquareExtent()) / 2);
  const Bnd_Box box = BoxOf(face);
  return around.IsOut(box.CornerMin()) || around.IsOut(box.CornerMax());
}

// A plain blend between four edges, which get images on it. Null for other wires, and where it is not sound.
static TopoDS_Face BlendBetween(const TopoDS_Wire& wire) {
  std::vector<Handle(Geom_BSplineCurve)> sides;
  for (TopExp_Explorer it(wire, TopAbs_EDGE); it.More(); it.Next()) {
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(TopoDS::Edge(it.Current()), first, last);
    if (curve.IsNull()) return {};
    sides.push_back(GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(curve, first, last)));
  }
  if (sides.size() != 4) return {};
  try {
    OCC_CATCH_SIGNALS
    GeomFill_BSplineCurves blend;
    blend.Init(sides[0], sides[1], sides[2], sides[3], GeomFill_StretchStyle);
    for (const TopoDS_Shape& border : {TopoDS_Shape(wire), wire.Reversed()}) {
      TopoDS_Face face;
      BRep_Builder().MakeFace(face, blend.Surface(), LengthTolerance);
      BRep_Builder().Add(face, border);
      for (TopExp_Explorer it(wire, TopAbs_EDGE); it.More(); it.Next()) {
        ShapeFix_Edge().FixAddPCurve(TopoDS::Edge(it.Current()), face, false);
        BRepLib::SameParameter(TopoDS::Edge(it.Current()), 1e-5);
      }
      if (MeasureArea(face).amount > 0 && IsSound(face, [](auto&) { return false; })) return face;
    }
    return {};
  } catch (const Standard_Failure&) {  // the ends of the edges are not exactly at one place
    return {};
  }
}

// Where a filling would have to bend far out of the wire's own plane, the kernel gives a sharp one instead.
static bool RunsOnSmoothly(const TopoDS_Face& filling, const FillingContact& contact) {
  constexpr double MostBend = 0.05;
  const gp_Pnt middle = MiddlePoint(contact.edge);
  return OutwardNormal(filling, middle).IsParallel(OutwardNormal(contact.face, middle), MostBend);
}

static bool IsSmooth(const FillingContact& contact) {
  return contact.continuity > 0 && !contact.face.IsNull();
}

static KernelResult FillFreely(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts,
                               const std::vector<FillingContact>& through) {
  return Guarded("the wire cannot be filled", {wire}, [&] {
    const bool isFree = through.empty() && std::none_of(contacts.begin(), contacts.end(), IsSmooth);
    BRepBuilderAPI_Copy own(wire);
    const TopoDS_Face blend = isFree ? BlendBetween(TopoDS::Wire(own.Shape())) : TopoDS_Face();
    BRepOffsetAPI_MakeFilling filling;
    const auto add = [&](const FillingContact& contact, bool isBorder) {
      if (!IsSmooth(contact))
        filling.Add(contact.edge, GeomAbs_C0, isBorder);
      else
        filling.Add(contact.edge, contact.face, contact.continuity > 1 ? GeomAbs_G2 : GeomAbs_G1, isBorder);
    };
    for (TopExp_Explorer it(wire, TopAbs_EDGE); it.More(); it.Next()) {
      const TopoDS_Edge edge = TopoDS::Edge(it.Current());
      const auto found = std::find_if(contacts.begin(), contacts.end(), [&](auto& c) { return c.edge.IsSame(edge); });
      add(found == contacts.end() ? FillingContact{edge} : *found, true);
    }
    for (const FillingContact& each : through) add(each, false);
    filling.Build();
    // Between edges that bend much the kernel's fillings can lose their way.
    if (!blend.IsNull() &&
        (!filling.IsDone() || MeasureArea(filling.Shape()).amount > 1.02 * MeasureArea(blend).amount))
      return OutcomeOf({wire}, blend, ImagesOf(own));
    if (!filling.IsDone()) throw KernelFailure("the wire cannot be filled", {wire});
    KernelResult result = OutcomeOf({wire}, filling);
    const auto faceOf = [](const TopoDS_Shape& shape) {
      return TopoDS::Face(TopExp_Explorer(shape, TopAbs_FACE).Current());
    };
    if (LeavesBehind(faceOf(result.shape), wire)) throw KernelFailure("the wire cannot be filled", {wire});
    if (!IsSound(faceOf(result.shape), [](auto&) { return false; })) {
      ShapeFix_Shape repair(result.shape);
      repair.Perform();
      const Handle(ShapeBuild_ReShape) changes = repair.Context();
      result.Then(StepOf({result.shape}, repair.Shape(),
                         {[&](const TopoDS_Shape& cell) {
                            TopTools_ListOfShape images;
                            images.Append(changes->Apply(cell));
                            return images;
                          },
                          [](auto&) { return TopTools_ListOfShape(); }}));
    }
    for (const FillingContact& contact : contacts)
      if (IsSmooth(contact) && !RunsOnSmoothly(faceOf(result.shape), contact))
        throw KernelFailure("no face fills the wire that smoothly", {contact.edge});
    return result;
  });
}

KernelResult FillWire(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts,
                      const std::vector<FillingContact>& through, bool exact) {
  CheckGiven({wire});
  if (!BRep_Tool::IsClosed(wire)) throw KernelFailure("the wire is not closed", {wire});
  const auto simple = [&](const TopoDS_Shape& filling) {
    return OutcomeOf({wire}, filling,
                     {[](auto&) { return TopTools_ListOfShape(); }, [](auto&) { return TopTools_ListOfShape(); }});
  };
  if (!through.empty()) return FillFreely(wire, contacts, through);
  if (std::ranges::none_of(contacts, IsSmooth))
    if (const TopoDS_Face face = PlanarFace(wire); !face.IsNull()) return simple(face);
  if (exact)
    if (const TopoDS_Shape face = FillOnCommonSurface(wire, contacts); !face.IsNull()) return simple(face);
  try {
    return FillFreely(wire, contacts, {});
  } catch (const KernelFailure&) {
    if (const TopoDS_Shape dome = DomeOver(wire, contacts); !dome.IsNull()) return simple(dome);
    throw;
  }
}

// A round face that is moved past its axis or centre would come out on the other side, turned inside out.
static bool PassesItsAxis(const TopoDS_Face& face, double distance) {
  const SurfaceForm form = FormOf(face);
  if (form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Sphere) return false;
  const gp_Pnt point = PointAt(face, InnerParameter(face));
  gp_Vec outwards(form.frame.Location(), point);
  if (form.kind == SurfaceKind::Cylinder)
    outwards -= gp_Vec(form.frame.Direction()) * outwards.Dot(form.frame.Direction());
  const bool widens = outwards.Dot(OutwardNormal(face, point)) * distance > 0;
  return !widens && std::abs(distance) > form.radius - LengthTolerance;
}

// Between faces that it cannot bring together the kernel leaves endless ones, or some turned inside out.
static bool LiesBeside(const TopoDS_Shape& offset, const TopoDS_Shape& skin, double distance) {
  Bnd_Box region = BoxOf(skin);
  region.Enlarge(10 * std::abs(distance));
  const Bnd_Box box = BoxOf(offset);
  if (region.IsOut(box.CornerMin()) || region.IsOut(box.CornerMax())) return false;
  for (TopExp_Explorer it(offset, TopAbs_FACE); it.More(); it.Next()) {
    const TopoDS_Face& face = TopoDS::Face(it.Current());
    if (!(MeasureArea(face).amount > 0) || !IsSound(face, [](auto&) { return false; })) return false;
  }
  return true;
}

KernelResult OffsetSkin(const TopoDS_Shape& skin, double distance) {
  CheckGiven({skin});
  if (std::abs(distance) < LengthTolerance) throw KernelFailure("the distance is zero", {skin});
  for (TopExp_Explorer face(skin, TopAbs_FACE); face.More(); face.Next())
    if (PassesItsAxis(TopoDS::Face(face.Current()), distance))
      throw KernelFailure("a round face is narrower than that", {face.Current()});
  return Guarded("the skin cannot be offset that far", {skin}, [&] {
    KernelResult steps = Offset(skin, distance, false);
    steps.Then(ToNormalForm(steps.shape));
    if (!LiesBeside(steps.shape, skin, distance)) throw KernelFailure("the skin cannot be offset that far", {skin});
    return steps;
  });
}

// Edges between faces that did not come of a face of the skin, where these continue each other.
static std::vector<TopoDS_Shape> SeamsOfRims(const TopoDS_Shape& skin, const KernelResult& thick) {
  TopTools_MapOfShape skins;
  for (TopExp_Explorer face(skin, TopAbs_FACE); face.More(); face.Next()) {
    skins.Add(face.Current());
    for (const TopoDS_Shape& image : thick.history->Modified(face.Current())) skins.Add(image);
    for (const TopoDS_Shape& image : thick.history->Generated(face.Current())) skins.Add(image);
  }
  std::vector<TopoDS_Shape> seams;
  const FaceGraph graph(thick.shape);
  for (const FaceGraph::Link& link : graph.Links()) {
    const TopoDS_Face &one = graph.Face(link.first), &other = graph.Face(link.second);
    if (!skins.Contains(one) && !skins.Contains(other) && OnSameSurface(one, other)) seams.push_back(link.edge);
  }
  return seams;
}

KernelResult Thicken(const TopoDS_Shape& skin, double from, double to) {
  CheckGiven({skin});
  if (std::abs(to - from) < LengthTolerance) throw KernelFailure("the thickness is zero", {skin});
  return Guarded("the skin cannot be thickened", {skin}, [&] {
    KernelResult steps;
    steps.shape = skin;
    if (from != 0) steps.Then(Offset(skin, from, false));
    steps.Then(Offset(steps.shape, to - from, true));
    TopoDS_Solid solid = TopoDS::Solid(OnlySolidOf(steps.shape));
    BRepLib::OrientClosedSolid(solid);
    steps.shape = solid;
    steps.Then(ToNormalForm(solid));
    // The skin's halves have given the rims between the two skins halves, too.
    if (const std::vector<TopoDS_Shape> seams = SeamsOfRims(skin, steps); !seams.empty())
      steps.Then(Simplify(steps.shape, 1e-5, seams));
    return steps;
  });
}

KernelResult Hollow(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double thickness) {
  CheckGiven({solid});
  const KernelFailure refusal("the solid cannot be hollowed with this thickness", {solid});
  const std::vector<TopoDS_Shape> faces(openings.begin(), openings.end());
  return Guarded(refusal.what(), refusal.culprits, [&] {
    InputGuard guard(solid);
    BRepOffsetAPI_MakeThickSolid thick;
    const Handle(Patience) patience = new Patience(OFFSET_PATIENCE);
    const auto build = [&] {
      thick.MakeThickSolidByJoin(solid, ListOf(faces), -thickness, OFFSET_TOLERANCE, BRepOffset_Skin, Standard_False,
                                 Standard_False, GeomAbs_Intersection, Standard_False, patience->Start());
    };
    const auto isClosed = [&] { return thick.IsDone() && !OnlySolidOf(thick.Shape()).IsNull(); };
    if (!SurvivesCrash(build, OFFSET_PATIENCE, isClosed) || !isClosed()) throw refusal;
    TopoDS_Shape hollow = OnlySolidOf(thick.Shape());
    if (openings.empty()) hollow = Between(solid, hollow, thickness > 0);
    if (!ChangeIsSound(solid, hollow) || !(MeasureVolume(hollow).amount > 0)) throw refusal;
    return guard.Separated(OutcomeOf({solid}, hollow, ImagesOf(thick)));
  });
}

static Handle(ShapeUpgrade_UnifySameDomain)
    Merged(const TopoDS_Shape& shape, double tolerance, const std::vector<TopoDS_Shape>& across) {
  const Handle(ShapeUpgrade_UnifySameDomain) unifier =
      new ShapeUpgrade_UnifySameDomain(shape, Standard_True, Standard_True, Standard_False);
  unifier->SetLinearTolerance(tolerance);
  TopTools_IndexedMapOfShape going;
  for (const TopoDS_Shape& cell : across) TopExp::MapShapes(cell, going);
  TopTools_MapOfShape kept;
  for (const TopAbs_ShapeEnum type : {TopAbs_EDGE, TopAbs_VERTEX})
    for (TopExp_Explorer cell(shape, type); cell.More() && !across.empty(); cell.Next())
      if (!going.Contains(cell.Current())) kept.Add(cell.Current());
  unifier->KeepShapes(kept);
  unifier->Build();
  return unifier;
}

// Halves of a round face that merge with those of another one can come out inside out, and the kernel's merger damages
// the old faces on the way: it shows on a copy.
static bool MergesSoundly(const TopoDS_Shape& shape, double tolerance, const std::vector<TopoDS_Shape>& across) {
  const FaceGraph graph(shape);
  const bool allFlat = std::all_of(across.begin(), across.end(), [&](const TopoDS_Shape& edge) {
    const int link = graph.FindLink(edge);
    return link < 0 || FormOf(graph.Face(graph.Links()[link].first)).kind == SurfaceKind::Plane;
  });
  if (allFlat) return true;
  BRepBuilderAPI_Copy copy(shape, Standard_False);
  std::vector<TopoDS_Shape> same;
  for (const TopoDS_Shape& cell : across) same.push_back(copy.ModifiedShape(cell));
  return NewFacesAreSound(copy.Shape(), Merged(copy.Shape(), tolerance, same)->Shape());
}

KernelResult Simplify(const TopoDS_Shape& shape, double tolerance, const std::vector<TopoDS_Shape>& across) {
  CheckGiven({shape});
  return Guarded("the body cannot be simplified", {shape}, [&] {
    if (!MergesSoundly(shape, tolerance, across)) throw KernelFailure("the faces do not merge", across);
    InputGuard guard(shape);
    const Handle(ShapeUpgrade_UnifySameDomain) unifier = Merged(shape, tolerance, across);
    const Handle(BRepTools_History) history = unifier->History();
    return guard.Separated(OutcomeOf({shape}, unifier->Shape(),
                                     {[&](const TopoDS_Shape& cell) { return history->Modified(cell); },
                                      [&](const TopoDS_Shape& cell) { return history->Generated(cell); }}));
  });
}

}  // namespace kernel
