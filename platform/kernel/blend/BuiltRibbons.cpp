#include "BuiltRibbons.h"

#include <BRepBuilderAPI_MakeShape.hxx>
#include <BRepLib.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_TVertex.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Ellipse.hxx>
#include <TopTools_MapOfShape.hxx>

#include "BoxKernel.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "CrashGuard.h"
#include "CrossingKernel.h"
#include "DivideClosedKernel.h"
#include "EditEffort.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "FacePatches.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "PinchedFacesKernel.h"
#include "SelfIntersectionKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"
#include "ToleranceGuard.h"
#include "TolerancesKernel.h"
#include "WorkCosts.h"

inline namespace kernel {

namespace {

double TurnOf(const Handle(Geom_Surface) & surface) {
  return surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface)) && surface->IsUPeriodic() ? surface->UPeriod() : 0;
}

// Whether an edge and its image on a face part right beside one of their ends.
bool PartAtEnd(const TopoDS_Edge& edge, const Handle(Geom_Surface) & surface, const ImagePiece& image) {
  const BRepAdaptor_Curve curve(edge);
  return std::ranges::any_of(std::array{0.01, 0.99}, [&](double share) {
    const gp_Pnt2d at = image.curve->Value(std::lerp(image.first, image.last, share));
    const gp_Pnt there = curve.Value(std::lerp(curve.FirstParameter(), curve.LastParameter(), share));
    return surface->Value(at.X(), at.Y()).Distance(there) > LengthTolerance;
  });
}

// Where the border beside an edge has a vertex, in the parameters of the face.
std::optional<gp_Pnt2d> PlaceBeside(const TopoDS_Face& face, const TopoDS_Edge& edge, const TopoDS_Vertex& vertex) {
  for (const TopoDS_Edge& other : EachEdge(face))
    for (const int end : {0, 1})
      if (!other.IsSame(edge) && (end == 0 ? TopExp::FirstVertex(other) : TopExp::LastVertex(other)).IsSame(vertex)) {
        const auto [image, first, last] = ImageOn(face, other);
        return image->Value(end == 0 ? first : last);
      }
  return {};
}

// Where an edge ends just where a round surface begins, the builder may take the other end of the turn for that place:
// the image goes back by a turn at its very end, and the border does not close.
void MendTurns(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const TopTools_IndexedMapOfShape known = CellsIn(before);
  for (const TopoDS_Face& each : EachFace(after)) {
    if (known.Contains(each)) continue;
    TopLoc_Location place;
    const TopoDS_Face face = TopoDS::Face(each.Oriented(TopAbs_FORWARD));
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
    const double turn = TurnOf(surface);
    if (turn == 0 || !place.IsIdentity()) continue;
    for (const TopoDS_Edge& edge : EachEdge(face)) {
      if (known.Contains(edge) || BRep_Tool::Degenerated(edge) || BRep_Tool::IsClosed(edge, face)) continue;
      const ImagePiece image = ImageOn(face, edge);
      if (!PartAtEnd(edge, surface, image)) continue;
      const auto start = PlaceBeside(face, edge, TopExp::FirstVertex(edge));
      if (!start) continue;
      const Handle(Geom2d_Curve) mended = ImageOn(Sheet(surface), PieceOf(edge), image.Middle());
      mended->Translate({turn * std::round((start->X() - mended->Value(image.first).X()) / turn), 0});
      BRep_Builder().UpdateEdge(edge, mended, surface, place, Precision::Confusion());
      Handle(BRep_TEdge)::DownCast(edge.TShape())->Tolerance(Precision::Confusion());
      BRep_Builder().UpdateEdge(edge, 1.01 * DeviationOf(edge));
    }
  }
}

// Whether an edge runs elsewhere than its images on the faces, and not just beside them: rounds that meet in a corner
// of leaning sides miss each other by a hair.
bool IsAstray(const TopoDS_Edge& edge) {
  constexpr double Hair = 1e-2;  // of the length
  const double tolerance = BRep_Tool::Tolerance(edge);
  return tolerance >= LengthTolerance && tolerance > Hair * MeasureLength(edge).amount &&
         DeviationOf(edge) >= LengthTolerance;
}

// In a corner, two rounds of one size meet in an arc of an ellipse. It begins where both touch the ground, and there
// the builder may lose its way, and run to and fro, or past the corner by a hair, so that the borders there cross.
// Nothing where the curve is good, or other forms meet.
std::optional<CurvePiece> ArcInCorner(const TopoDS_Edge& edge, const TopTools_ListOfShape& faces) {
  constexpr double Good = 1e-6;
  if (faces.Extent() != 2 || BRep_Tool::Tolerance(edge) < Good || !IsFree(WholeCurveOf(edge))) return {};
  const auto one = Handle(Geom_CylindricalSurface)::DownCast(WholeSurfaceOf(TopoDS::Face(faces.First())));
  const auto other = Handle(Geom_CylindricalSurface)::DownCast(WholeSurfaceOf(TopoDS::Face(faces.Last())));
  if (one.IsNull() || other.IsNull() || std::abs(one->Radius() - other->Radius()) > VertexSize) return {};
  for (const Handle(Geom_Curve) & curve : CrossingsOf(one, other, WideBoxOf(edge))) {
    if (!curve->IsKind(STANDARD_TYPE(Geom_Ellipse))) continue;
    const auto from = ParameterOn(curve, PointAt(edge, 0.), LengthTolerance),
               to = ParameterOn(curve, PointAt(edge, 1.), LengthTolerance);
    if (!from || !to) continue;
    const double middle = *from + std::remainder(*to - *from, 2 * M_PI) / 2;
    return PieceOf(curve, curve->Value(*from), curve->Value(middle), curve->Value(*to));
  }
  return {};
}

// Where two rounds end on a bevel, the builder may lead the arc between them the wrong way round its ellipse and call
// the difference a tolerance. The images of the arc on the faces are right.
void MendArcs(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const TopTools_IndexedMapOfShape known = CellsIn(before);
  const std::vector<TopoDS_Shape> edges = CellListOf(after, TopAbs_EDGE);
  TopTools_IndexedDataMapOfShapeListOfShape faces;
  TopExp::MapShapesAndAncestors(after, TopAbs_EDGE, TopAbs_FACE, faces);
  TopTools_MapOfShape ends;
  const auto setTolerance = [](const TopoDS_Vertex& vertex, const TopoDS_Edge& edge) {
    const BRepAdaptor_Curve curve(edge);
    const gp_Pnt at = BRep_Tool::Pnt(vertex);
    const double off =
        std::min(curve.Value(curve.FirstParameter()).Distance(at), curve.Value(curve.LastParameter()).Distance(at));
    BRep_Builder().UpdateVertex(vertex, 1.01 * std::max(off, BRep_Tool::Tolerance(edge)));
  };
  for (const TopoDS_Shape& each : edges) {
    const TopoDS_Edge& edge = TopoDS::Edge(each);
    // Others have an image only, as if they were the pole of a sphere.
    const bool isMissing = BRep_Tool::Degenerated(edge) && !TopExp::FirstVertex(edge).IsSame(TopExp::LastVertex(edge));
    if (known.Contains(edge) || (!isMissing && BRep_Tool::Degenerated(edge))) continue;
    const auto forget = [&] { Handle(BRep_TEdge)::DownCast(edge.TShape())->Tolerance(Precision::Confusion()); };
    const auto arc = isMissing ? std::nullopt : ArcInCorner(edge, faces.FindFromKey(edge));
    if (arc && LeadAlong(*arc, edge, faces.FindFromKey(edge))) {
      forget();
    } else if (isMissing || IsAstray(edge)) {
      BRep_Builder().Degenerated(edge, false);
      BRep_Builder().UpdateEdge(edge, Handle(Geom_Curve)(), Precision::Confusion());
      forget();
      BRepLib::BuildCurve3d(edge);
    } else {
      continue;
    }
    BRep_Builder().UpdateEdge(edge, 1.01 * DeviationOf(edge));
    for (const TopoDS_Shape& end : EachPart(edge))
      if (!known.Contains(end) && ends.Add(end))
        Handle(BRep_TVertex)::DownCast(end.TShape())->Tolerance(Precision::Confusion());
  }
  for (const TopoDS_Shape& edge : edges)
    for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(edge))
      if (ends.Contains(end)) setTolerance(end, TopoDS::Edge(edge));
}

// What the builder leaves of a border keeps its tolerance, though the images of the shorter one can lie a hair farther
// off: the kernel's check calls such an edge broken.
void CoverHairs(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  constexpr double Hair = 1.2;     // times the tolerance
  constexpr double Unseen = 1e-6;  // beside a free form, those of exact edges double
  const TopTools_IndexedMapOfShape known = CellsIn(before, TopAbs_EDGE);
  for (const TopoDS_Shape& each : CellListOf(after, TopAbs_EDGE)) {
    const TopoDS_Edge& edge = TopoDS::Edge(each);
    if (known.Contains(edge) || BRep_Tool::Degenerated(edge)) continue;
    const double tolerance = BRep_Tool::Tolerance(edge), off = DeviationOf(edge);
    if (off <= tolerance || off > std::max(Hair * tolerance, Unseen)) continue;
    BRep_Builder().UpdateEdge(edge, 1.01 * off);
    for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(edge)) BRep_Builder().UpdateVertex(end, 1.01 * off);
  }
}

// How far an edge and its images on faces end from a vertex; endless where the builder left one out.
double GapAt(const TopoDS_Vertex& vertex, const TopoDS_Edge& edge, const TopTools_ListOfShape& faces) {
  const gp_Pnt at = BRep_Tool::Pnt(vertex);
  double gap = BRep_Tool::Tolerance(edge);
  for (const int end : {0, 1}) {
    if (!(end == 0 ? TopExp::FirstVertex(edge) : TopExp::LastVertex(edge)).IsSame(vertex)) continue;
    if (!BRep_Tool::Degenerated(edge))
      gap = std::max(gap, BRepAdaptor_Curve(edge).Value(ParameterAt(edge, end)).Distance(at));
    for (const TopoDS_Shape& face : faces) {
      const auto [image, first, last] = ImageOn(TopoDS::Face(face), edge);
      if (image.IsNull()) return Precision::Infinite();
      gap = std::max(gap, PointAt(TopoDS::Face(face), image->Value(end == 0 ? first : last)).Distance(at));
    }
  }
  return gap;
}

// Where rounds of leaning sides meet, the builder may leave a corner that reaches over a short edge next to it, though
// all that ends there comes close: the faces would pass for open.
void TightenCorners(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const TopTools_IndexedMapOfShape known = CellsIn(before, TopAbs_VERTEX);
  TopTools_IndexedDataMapOfShapeListOfShape edges, faces;
  for (const TopoDS_Shape& each : CellListOf(after, TopAbs_VERTEX)) {
    const TopoDS_Vertex& corner = TopoDS::Vertex(each);
    if (known.Contains(corner) || BRep_Tool::Tolerance(corner) < LengthTolerance) continue;
    if (edges.IsEmpty()) {
      TopExp::MapShapesAndAncestors(after, TopAbs_VERTEX, TopAbs_EDGE, edges);
      TopExp::MapShapesAndAncestors(after, TopAbs_EDGE, TopAbs_FACE, faces);
    }
    double needed = Precision::Confusion();
    for (const TopoDS_Shape& edge : edges.FindFromKey(corner))
      needed = std::max(needed, 1.01 * GapAt(corner, TopoDS::Edge(edge), faces.FindFromKey(edge)));
    if (needed < BRep_Tool::Tolerance(corner)) Handle(BRep_TVertex)::DownCast(corner.TShape())->Tolerance(needed);
  }
}

bool Cross(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  return IntersectsItself(CompoundOf({a, b}));
}

// Whether a face crossed what a ribbon was built on, as the filling of a flat skin does.
bool CrossedBefore(const TopoDS_Shape& before, const BRepTools_History& history, const TopoDS_Shape& ribbon,
                   const TopoDS_Shape& other) {
  TopTools_IndexedDataMapOfShapeListOfShape around;
  TopExp::MapShapesAndAncestors(before, TopAbs_EDGE, TopAbs_FACE, around);
  TopoDS_Shape origin = other;
  for (const TopoDS_Face& face : EachFace(before))
    if (HasCell(history.Modified(face), other)) origin = face;
  for (int i = 1; i <= around.Extent(); i++)
    if (HasCell(history.Generated(around.FindKey(i)), ribbon))
      for (const TopoDS_Shape& support : around(i))
        if (!support.IsSame(origin) && Cross(support, origin)) return true;
  return false;
}

// The builder heeds only the faces beside the edges: a ribbon may have run through a thin wall into what lies behind.
bool RunsThroughOthers(const TopoDS_Shape& before, const KernelResult& result) {
  const auto isSimple = [](const TopoDS_Shape& face) {
    return BRepAdaptor_Surface(TopoDS::Face(face), false).GetType() <= GeomAbs_Torus;
  };
  if (CellsIn(before, TopAbs_SHELL).Extent() != CellsIn(result.shape, TopAbs_SHELL).Extent())
    return true;  // a cavity is gone
  const TopTools_MapOfShape old = OldCells(before, TopAbs_FACE, *result.history);
  const TopTools_IndexedMapOfShape faces = CellsIn(result.shape, TopAbs_FACE);
  std::vector<Bnd_Box> boxes;
  for (int i = 1; i <= faces.Extent(); i++) boxes.push_back(WideBoxOf(faces(i)));
  std::vector<std::unique_ptr<FacePatches>> patches(boxes.size());
  for (int i = 1; i <= faces.Extent(); i++) {
    if (old.Contains(faces(i))) continue;
    const TopTools_IndexedMapOfShape corners = CellsIn(faces(i), TopAbs_VERTEX);
    const auto isCorner = [&](const TopoDS_Vertex& vertex) { return corners.Contains(vertex); };
    for (int k = 1; k <= faces.Extent(); k++) {
      const bool isCompared = k <= i && !old.Contains(faces(k));
      if (isCompared || boxes[k - 1].IsOut(boxes[i - 1]) || std::ranges::any_of(EachVertex(faces(k)), isCorner))
        continue;
      for (const int face : {i, k})
        if (!patches[face - 1]) patches[face - 1] = std::make_unique<FacePatches>(TopoDS::Face(faces(face)));
      const int few = isSimple(faces(i)) && isSimple(faces(k)) ? 500 : 2000;  // faster than to search for a crossing
      if (patches[i - 1]->IsApartFrom(*patches[k - 1], few)) continue;
      if (Cross(faces(i), faces(k)) && !CrossedBefore(before, *result.history, faces(i), faces(k))) return true;
    }
  }
  return false;
}

// Whether a face that is gone stood on a flat side of a ribbon, as a rib does, or was the wall of a hole in it. Where
// that side ends earlier now, it should go on to the ribbon.
bool StoodOnSide(const FaceGraph& graph, int gone, const std::set<int>& sides, EdgeKind foot) {
  return std::ranges::any_of(graph.LinksOf(gone), [&](int link) {
    const int side = graph.Across(link, gone);
    if (!sides.contains(side) || KindOfEdge(graph, link) != foot) return false;
    const gp_Ax1 up = PlaneNear(graph.Face(side)).Axis();
    const auto [low, high] = CornerReach(graph.Face(gone), up.Direction());
    const double level = Along(up.Location(), up.Direction());
    return (foot == EdgeKind::Concave ? high - level : level - low) > LengthTolerance;
  });
}

// The builder heeds only where a ribbon meets its two sides: what is cut into the strip between them, or stands there,
// may be gone. Ribbons of outer edges only take material away, though, and those of inner ones only add some.
bool SwallowsOthers(const TopoDS_Shape& before, const KernelResult& result) {
  if (IsSkin(before)) return false;
  std::vector<TopoDS_Face> gone;
  for (const TopoDS_Face& face : FacesExchanged(before, result.shape).gone)
    if (result.history->Modified(face).IsEmpty()) gone.push_back(face);
  if (gone.empty()) return false;
  const FaceGraph graph(before);
  bool areOuter = true, areInner = true;
  std::set<int> flatSides;
  for (size_t link = 0; link < graph.Links().size(); link++) {
    if (result.history->Generated(graph.Edge(link)).IsEmpty()) continue;
    const EdgeKind kind = KindOfEdge(graph, static_cast<int>(link));
    areOuter = areOuter && kind == EdgeKind::Convex;
    areInner = areInner && kind == EdgeKind::Concave;
    for (const int side : {graph.Links()[link].first, graph.Links()[link].second})
      if (side >= 0 && IsFlat(graph.Face(side))) flatSides.insert(side);
  }
  if (areOuter == areInner) return false;
  const EdgeKind foot = areOuter ? EdgeKind::Concave : EdgeKind::Convex;
  if (std::ranges::any_of(
          gone, [&](const TopoDS_Face& face) { return StoodOnSide(graph, graph.FindFace(face), flatSides, foot); }))
    return true;
  TopTools_IndexedMapOfShape corners;
  for (const TopoDS_Face& face : gone) TopExp::MapShapes(face, TopAbs_VERTEX, corners);
  return std::any_of(corners.cbegin(), corners.cend(), [&](const TopoDS_Shape& corner) {
    const int place = LocateInSolid(result.shape, BRep_Tool::Pnt(TopoDS::Vertex(corner)));
    return areOuter ? place < 0 : place > 0;
  });
}

std::optional<KernelResult> SoundResult(BRepBuilderAPI_MakeShape& maker, const TopoDS_Shape& body) {
  const TopTools_IndexedMapOfShape edges = CellsIn(body, TopAbs_EDGE);
  const double patience = 2 + 0.01 * edges.Extent();  // seconds; far more than it takes
  KernelResult result;
  const auto build = [&] {
    EditEffort::Spend(CostOfRibbons(body));
    maker.Build();
    if (!maker.IsDone()) return;
    const TopoDS_Shape shape = IsSkin(body) ? maker.Shape() : OnlySolidOf(maker.Shape());
    if (shape.IsNull()) return;
    MendTurns(body, shape);
    MendArcs(body, shape);
    CoverHairs(body, shape);
    TightenCorners(body, shape);
    result = StepOf({body}, shape, ImagesOf(maker));
    result.Then(WithTouchingBordersParted(shape, body));
  };
  const auto isSound = [&] {
    if (!maker.IsDone()) return false;
    if (result.shape.IsNull() || !ChangeIsSound(body, result.shape)) throw WrongWork("the ribbons are not sound");
    if (RunsThroughOthers(body, result)) throw HopelessWork("a ribbon would run through other faces");
    if (SwallowsOthers(body, result)) throw HopelessWork("a ribbon would swallow what lies in its strip");
    return true;
  };
  if (!SurvivesCrash(build, patience, isSound) || result.shape.IsNull()) return {};
  // Where faces met before, they still do.
  result.Then(ToNormalForm(result.shape, OldCells(body, TopAbs_EDGE, *result.history)));
  return result;
}

}  // namespace

std::recursive_mutex& BlendBuilders() {
  static std::recursive_mutex builders, ofCopy;
  return RehearsedStage::IsCopy() ? ofCopy : builders;
}

std::optional<KernelResult> Built(BRepBuilderAPI_MakeShape& maker, const TopoDS_Shape& body, bool* runsThroughOthers,
                                  bool* isWrong) {
  const ToleranceGuard tolerances(body);
  try {
    const auto result = SoundResult(maker, body);
    return result ? std::optional(tolerances.Separated(*result)) : std::nullopt;
  } catch (const HopelessWork&) {
    if (runsThroughOthers) *runsThroughOthers = true;
    return {};
  } catch (const WrongWork&) {
    if (isWrong) *isWrong = true;
    return {};
  }
}

}  // namespace kernel
