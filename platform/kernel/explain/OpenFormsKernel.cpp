#include "OpenFormsKernel.h"

#include <BRepPrimAPI_MakeBox.hxx>
#include <Bnd_Box.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Solid.hxx>

#include "AttachedPadsKernel.h"
#include "BordersOnPlanes.h"
#include "ColumnsKernel.h"
#include "CombineKernel.h"
#include "DraftedFormsKernel.h"
#include "EdgeStepsKernel.h"
#include "EditEffort.h"
#include "EqualPiecesKernel.h"
#include "GroupsKernel.h"
#include "LostPieceKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "ProfilesKernel.h"
#include "RevolutionsKernel.h"
#include "ShapeBasics.h"
#include "SimplifyKernel.h"
#include "StepsTowardsKernel.h"
#include "StockKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr std::size_t MostViews = 3;
constexpr double MostSeconds = 0.8;  // of work: what was found until then is kept

// Where a cut begins, comes out again, and runs out of the body.
void AddBorders(Extrusion& cut, double start, const FaceGraph& graph) {
  std::vector<int> own;
  for (const auto* faces : {&cut.walls, &cut.ends})
    for (const TopoDS_Face& face : *faces) own.push_back(graph.FindFace(face));
  std::ranges::sort(own);
  for (int face : own)
    for (const auto [link, other] : graph.Around(face)) {
      if (other < 0 || std::ranges::binary_search(own, other)) continue;
      const gp_Pnt border = MiddlePoint(graph.Edge(link));
      const double height = Along(border, cut.direction) - start;
      const bool across = FormOf(graph.Face(other)).kind == SurfaceKind::Plane &&
                          OutwardNormal(graph.Face(other), border).IsParallel(cut.direction, SmoothAngle);
      if (across && std::abs(height) <= LengthTolerance) {
        cut.contour.push_back(graph.Edge(link));
        AddOnce(cut.supports, graph.Face(other));
      } else if (across && std::abs(height - cut.depth) <= LengthTolerance) {
        AddOnce(cut.exits, graph.Face(other));
      } else {
        AddOnce(cut.sides, graph.Face(other));
      }
    }
}

// Knows what explains each face of the solid, and tells what the solid has of a prism that was cut away.
class Cutter {
 public:
  Cutter(const FaceGraph& graph, const std::vector<FormFeature>& forms)
      : _Graph(graph), _IsOutside(graph.NbFaces()), _IsRib(graph.NbFaces()), _Turned(RecogniseRevolutions(graph)) {
    for (int face = 0; face < graph.NbFaces(); ++face) _Inner.push_back(InnerPoint(graph.Face(face)));
    for (const FormFeature& form : forms)
      if (IsExplained(form)) Close({&form.faces});
    for (const Extrusion& leg : StraightLegs(graph)) Close({&leg.walls, &leg.ends});
    for (const Revolution& bend : _Turned)
      if (bend.isPart) Close({&bend.faces, &bend.caps, &bend.ends});
    for (const TopoDS_Face& strip : FacesOfEdgeSteps(graph)) _Closed.push_back({graph.FindFace(strip)});
    for (const Extrusion& rib : Ribs(graph, RibKind::Sharp))
      for (const auto* faces : {&rib.walls, &rib.ends})
        for (const TopoDS_Face& face : *faces) _IsRib[graph.FindFace(face)] = true;
  }

  // Whether one pad or shaft makes every face that no hole, pocket, bent rod or rib has. Elsewhere what looks like a
  // rib may be what cuts have left.
  bool NeedsNoCuts() const {
    if (IsRest({})) return true;
    for (const WallDirection& along : WallDirections(_Graph))
      for (const Extrusion& pad : OuterPads(_Graph, along.direction))
        if (IsRest({&pad.walls, &pad.supports, &pad.exits})) return true;
    return std::ranges::any_of(_Turned, [&](const Revolution& shaft) {
      return IsRest({&shaft.faces, &shaft.caps}) && !SoundFaceIn(ProfileOf(shaft)).IsNull();
    });
  }
  void SetStock(const Stock& stock) {
    for (int face = 0; face < _Graph.NbFaces(); ++face) _IsOutside[face] = stock.IsOnSurface(_Inner[face]);
  }

  // The faces of the solid but those of pads; null without pads.
  TopoDS_Compound WithoutPads() const {
    TopoDS_Compound rest;
    if (_Pads.empty()) return rest;
    BRep_Builder().MakeCompound(rest);
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (std::ranges::none_of(_Pads, [&](const Prism& pad) { return pad.Holds(_Inner[face]); }))
        BRep_Builder().Add(rest, _Graph.Face(face));
    return rest;
  }
  CutSolid Surroundings(const TopoDS_Shape& solid, const Stock& stock) const {
    std::vector<gp_Dir> directions;
    for (const WallDirection& along : WallDirections(_Graph)) directions.push_back(along.direction);
    if (directions.size() > MostViews) directions.resize(MostViews);
    CutSolid cut(solid, stock, std::move(directions));
    cut.pads = _Pads;
    std::vector<gp_Pnt> points = _Inner;
    for (const FaceGraph::Link& link : _Graph.Links()) points.push_back(MiddlePoint(link.edge));
    for (const gp_Pnt& point : points)
      if (std::ranges::none_of(_Pads, [&](const Prism& pad) { return pad.Holds(point); })) cut.core.push_back(point);
    return cut;
  }
  // Points inside the faces that nothing explains yet: all of them, or those at a piece that was cut away.
  std::vector<gp_Pnt> OpenSides() const {
    std::vector<gp_Pnt> sides;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (IsOpen(face)) sides.push_back(_Inner[face]);
    return sides;
  }
  std::vector<gp_Pnt> OpenSides(const TopoDS_Shape& piece, BRepTools_History& history) const {
    TopTools_MapOfShape parts;
    TopExp::MapShapes(piece, parts);
    std::vector<gp_Pnt> sides;
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (!IsOpen(face)) continue;
      const TopTools_ListOfShape& images = history.Modified(_Graph.Face(face));
      const auto isPart = [&](const TopoDS_Shape& image) { return parts.Contains(image); };
      if (images.IsEmpty() ? isPart(_Graph.Face(face)) : std::any_of(images.begin(), images.end(), isPart))
        sides.push_back(_Inner[face]);
    }
    return sides;
  }

  // With every face that the prism touches: prisms that cross may share some. Nothing for one that is a hole or pocket.
  std::optional<Extrusion> Cut(const Prism& prism) {
    Extrusion cut = Swept(prism);
    std::vector<int> own;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (!_IsOutside[face] && prism.Locate(_Inner[face]) != Prism::Apart) own.push_back(face);
    const auto isPart = [&](const std::vector<int>& form) {
      return std::includes(form.begin(), form.end(), own.begin(), own.end());
    };
    if (own.empty() || std::ranges::any_of(_Closed, isPart)) return {};
    for (int face : own)
      (prism.Locate(_Inner[face]) == Prism::Wall ? cut.walls : cut.ends).push_back(_Graph.Face(face));
    AddBorders(cut, prism.Start(), _Graph);
    return cut;
  }

 private:
  void Close(const std::initializer_list<const std::vector<TopoDS_Face>*>& lists) {
    std::vector<int> own;
    for (const auto* faces : lists)
      for (const TopoDS_Face& face : *faces) own.push_back(_Graph.FindFace(face));
    std::ranges::sort(own);
    _Closed.push_back(std::move(own));
  }
  bool IsRest(const std::initializer_list<const std::vector<TopoDS_Face>*>& lists) const {
    std::vector<bool> isMade = _IsRib;
    for (const auto* faces : lists)
      for (const TopoDS_Face& face : *faces) isMade[_Graph.FindFace(face)] = true;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (!isMade[face] && IsOpen(face)) return false;
    return true;
  }
  bool IsOpen(int face) const {
    const auto holds = [&](const std::vector<int>& form) { return std::binary_search(form.begin(), form.end(), face); };
    return !_IsOutside[face] && std::ranges::none_of(_Closed, holds);
  }
  // A pocket with steps is more than one prism. Rounded edges do not count.
  bool IsExplained(const FormFeature& form) {
    if (form.kind == FormKind::Hole || !DraftedFormOf(form).empty()) return true;
    const std::optional<Extrusion> extrusion = ExtrusionOf(form);
    if (!extrusion) return false;
    const Prism prism{FlatFaceIn(ProfileOf(*extrusion)), extrusion->direction, extrusion->depth};
    if (prism.profile.IsNull()) return false;
    const auto lies = [&](const std::vector<TopoDS_Face>& faces, Prism::Place place) {
      return std::ranges::all_of(
          faces, [&](const TopoDS_Face& face) { return prism.Locate(_Inner[_Graph.FindFace(face)]) == place; });
    };
    if (!lies(extrusion->walls, Prism::Wall) || !lies(extrusion->ends, Prism::End)) return false;
    if (extrusion->adds) _Pads.push_back(prism);
    return true;
  }
  static Extrusion Swept(const Prism& prism) {
    Extrusion swept;
    swept.direction = prism.direction, swept.depth = prism.depth;
    swept.profile = BRepTools::OuterWire(prism.profile);
    return swept;
  }

  const FaceGraph& _Graph;
  std::vector<gp_Pnt> _Inner;    // of each face
  std::vector<bool> _IsOutside;  // on the stock itself
  std::vector<bool> _IsRib;
  std::vector<Revolution> _Turned;
  std::vector<std::vector<int>> _Closed;  // faces of holes, pockets and parts of rods that are found as such
  std::vector<Prism> _Pads;               // raised ones among them
};

}  // namespace

namespace {

struct Cuts {
  OpenForms forms;
  double left = 0;         // volume that they leave beside the solid
  bool areEnough = false;  // it is no more than rounded edges may leave
};

// Where stock and solid were flush, flat faces are in pieces. Halves of round ones stay apart: the kernel may search
// without end for the border of both together.
TopoDS_Shape WithWholeFlatFaces(const TopoDS_Shape& piece) {
  const std::vector<TopoDS_Edge> seams = FlatSeamsOf(piece);
  return seams.empty() ? piece : Simplify(piece, SameSurfaceGap, {seams.begin(), seams.end()}).shape;
}

Cuts CutsFrom(const Stock& stock, const TopoDS_Shape& solid, const FaceGraph& graph, Cutter& cutter) {
  Cuts found;
  cutter.SetStock(stock);
  if (stock.block) found.forms.stock.push_back(ExtrusionOf(*stock.block, true, graph));
  const CutSolid around = cutter.Surroundings(solid, stock);
  if (!cutter.OpenSides().empty()) {
    SpendForLongEdges(solid);
    const KernelResult rest = OrNone([&] { return Boolean(BooleanKind::Difference, stock.solid, solid, false); });
    if (rest.shape.IsNull()) return found;
    const double least = ExactVolume * MeasureVolume(stock.solid).amount;
    for (const TopoDS_Shape& solid : EachSolid(rest.shape)) {
      const std::vector<gp_Pnt> sides = cutter.OpenSides(solid, *rest.history);
      const double volume = MeasureVolume(solid).amount;
      if (sides.empty() || volume <= least) continue;
      found.left += volume;
      OrNone([&] {
        const CutPrisms cuts = PrismsOf(WithWholeFlatFaces(solid), sides, around);
        for (const Prism& prism : cuts.prisms)
          if (std::optional<Extrusion> cut = cutter.Cut(prism)) found.forms.cuts.push_back(std::move(*cut));
        found.left += cuts.left - volume;
      });
    }
  }
  found.areEnough = found.left <= around.Enough();
  return found;
}

}  // namespace

// A groove or step has an inner corner; what only bounds an outline, as the sides of an octagon, has none.
static bool HasInnerCorner(const Extrusion& cut, const FaceGraph& graph) {
  std::vector<int> own;
  for (const auto* faces : {&cut.walls, &cut.ends})
    for (const TopoDS_Face& face : *faces) own.push_back(graph.FindFace(face));
  return std::ranges::any_of(own, [&](int face) {
    return std::ranges::any_of(graph.Around(face), [&](const auto& beside) {
      const auto [link, other] = beside;
      return std::ranges::find(own, other) != own.end() && KindOfEdge(graph, link) == EdgeKind::Concave;
    });
  });
}

OpenForms RecogniseOpenForms(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<FormFeature>& forms,
                             bool countsOutline) {
  const EditEffort effort(MostSeconds);
  const BordersOnPlanes stored({solid});
  Cuts found;
  OrNone([&] {
    Cutter cutter(graph, forms);
    const bool isPad = cutter.NeedsNoCuts();
    if (isPad && !countsOutline) return;
    const TopoDS_Compound ground = countsOutline ? cutter.WithoutPads() : TopoDS_Compound();
    const std::optional<Stock> stock = ground.IsNull() ? StockOf(solid, graph) : BlockStockOf(ground, graph);
    if (!stock) return;
    found = CutsFrom(*stock, solid, graph, cutter);
    if (isPad) std::erase_if(found.forms.cuts, [&](const Extrusion& cut) { return !HasInnerCorner(cut, graph); });
    if (isPad || found.areEnough) return;
    // What no cut explains may never have been there: the outline of the solid leaves less to cut than a block.
    OrNone([&] {
      const std::optional<Stock> outline = OutlineStockOf(solid, graph, 0.7 * MeasureVolume(stock->solid).amount);
      if (!outline) return;
      Cuts other = CutsFrom(*outline, solid, graph, cutter);
      if (other.left < found.left) found = std::move(other);
    });
  });
  return std::move(found.forms);
}

Extrusion WithinItsWalls(Extrusion cut, const FaceGraph& graph) {
  if (cut.walls.empty() || cut.profile.IsNull()) return cut;
  const gp_Dir along = cut.direction;
  double low = std::numeric_limits<double>::max(), high = -low;
  for (const TopoDS_Face& wall : cut.walls) {
    const auto [from, to] = ReachAlong(wall, along);
    low = std::min(low, from), high = std::max(high, to);
  }
  const double start = Along(MiddlePoint(*EachEdge(cut.profile).begin()), along);
  const bool hasFloorFirst = std::ranges::any_of(cut.ends, [&](const TopoDS_Face& end) {
    return std::abs(Along(InnerPoint(end), along) - low) <= LengthTolerance;
  });
  const bool isWhole = low <= start + LengthTolerance && high >= start + cut.depth - LengthTolerance;
  if (isWhole && !hasFloorFirst) return cut;
  gp_Trsf shift;
  shift.SetTranslation(gp_Vec(along) * ((hasFloorFirst ? high : low) - start));
  cut.profile = TopoDS::Wire(cut.profile.Moved(shift));
  cut.depth = high - low;
  if (hasFloorFirst) cut.direction.Reverse();
  for (auto* faces : {&cut.supports, &cut.exits, &cut.sides}) faces->clear();
  cut.contour.clear();
  AddBorders(cut, hasFloorFirst ? -high : low, graph);
  return cut;
}

// What is left of a room around solids that do not reach its sides.
static TopoDS_Shape RoomAround(const TopoDS_Shape& solids, const TopoDS_Shape& room) {
  TopoDS_Solid rest;
  BRep_Builder().MakeSolid(rest);
  BRep_Builder().Add(rest, TopExp_Explorer(room, TopAbs_SHELL).Current());
  for (const TopoDS_Shape& solid : EachSolid(solids)) {
    if (solid.NbChildren() > 1) return Minus(room, solids);  // there is also room within
    BRep_Builder().Add(rest, TopExp_Explorer(solid, TopAbs_SHELL).Current().Reversed());
  }
  return rest;
}

struct ExplainedPiece {
  TopoDS_Shape piece;
  std::vector<Prism> prisms;
  std::vector<Column> columns = {};  // in place of prisms
};

// As one of the others that is alike, where the same prisms fit.
static std::optional<ExplainedPiece> AsOneOf(const std::vector<ExplainedPiece>& others, const TopoDS_Shape& piece,
                                             bool adds, const TopoDS_Shape& solid) {
  for (const ExplainedPiece& other : others) {
    const std::optional<gp_Trsf> move = MoveOnto(other.piece, piece);
    if (!move || other.prisms.empty()) continue;
    ExplainedPiece same{piece, other.prisms};
    for (Prism& prism : same.prisms) prism = Moved(prism, *move);
    const auto fits = [&](const Prism& prism) {
      constexpr double Rough = 0.01;
      const double within = RoughVolumeWithin(prism.Solid(), solid), all = prism.Volume();
      return (adds ? all - within : within) <= Rough * all;
    };
    if (std::ranges::all_of(same.prisms, fits)) return same;
  }
  return {};
}

static Bnd_Box WideBoxAround(const TopoDS_Shape& piece) {
  Bnd_Box box = BoxOf(piece);
  box.Enlarge(std::sqrt(box.SquareExtent()));
  return box;
}

constexpr double Noise = 1e-5;  // part of a piece

// As turned, or else as prisms. A turn may have nearly the whole piece, and prisms all of it.
static ExplainedPiece Explain(const TopoDS_Shape& piece, bool adds, const Stock& stock, const TopoDS_Shape& solid,
                              const FaceGraph& graph, Differences& found) {
  std::optional<TurnedPiece> turned = TurnedPieceOf(piece, adds, solid, graph);
  if (!turned || turned->left > Noise * MeasureVolume(piece).amount) {
    const TopoDS_Shape whole = WithWholeFlatFaces(piece);
    if (const std::optional<Prism> prism = WholePrismOf(whole, stock)) return {piece, {*prism}};
    // Of the solid only what is near the piece counts: all of it would take many times as long.
    const Bnd_Box near = WideBoxAround(piece);
    const TopoDS_Shape there = BRepPrimAPI_MakeBox(near.CornerMin(), near.CornerMax()).Shape();
    const TopoDS_Shape left = adds ? Minus(there, solid) : Overlap(there, solid);
    if (const std::optional<Prism> prism = OrNone([&] { return PrismAround(whole, left); })) return {piece, {*prism}};
    if (const std::vector<Column> columns = OrNone([&] { return ColumnsOf(whole); }); !columns.empty())
      return {piece, {}, columns};
    CutSolid from(left, stock, {});
    for (int face = 0; face < graph.NbFaces(); ++face)
      if (const gp_Pnt inner = InnerPoint(graph.Face(face)); !near.IsOut(inner)) from.core.push_back(inner);
    const CutPrisms straight = PrismsOf(whole, {}, from);
    if (!turned || straight.left < turned->left) return {piece, straight.prisms};
  }
  found.turned.push_back(std::move(turned->turn));
  return {piece, {}};
}

struct OpenPiece {
  TopoDS_Shape piece;
  bool adds;
};
static std::vector<OpenPiece> SimplestFirst(const TopoDS_Shape& missing, const TopoDS_Shape& excess) {
  std::vector<OpenPiece> all;
  for (const bool adds : {false, true})
    for (const TopoDS_Shape& piece : EachSolid(adds ? missing : excess)) all.push_back({piece, adds});
  std::ranges::stable_sort(all, {}, [](const OpenPiece& one) { return FacesIn(one.piece).size(); });
  return all;
}

// Where faces nearly coincide, the kernel may tie corners together that lie far apart: lines through such a piece tell
// nothing, and take long.
static bool IsTorn(const TopoDS_Shape& piece) {
  constexpr double Far = 0.1;  // mm
  const auto isLoose = [](const TopoDS_Vertex& corner) { return BRep_Tool::Tolerance(corner) > Far; };
  return std::ranges::any_of(EachVertex(piece), isLoose);
}

// Free forms that close up around a point, as a rod has them that is bent about its own side: to draw lines on them
// takes the kernel a minute each.
static bool ClosesAroundPoint(const TopoDS_Face& face) {
  const BRepAdaptor_Surface surface(face, false);
  return surface.GetType() > GeomAbs_Torus && (surface.IsUClosed() || surface.IsVClosed()) &&
         std::ranges::any_of(EachEdge(face), [](const TopoDS_Edge& edge) { return BRep_Tool::Degenerated(edge); });
}

Differences DifferencesBetween(const TopoDS_Shape& made, const TopoDS_Shape& solid, const FaceGraph& graph) {
  const TopoDS_Shape other = WithWholeFlatFaces(made);  // the kernel loses its way where many pieces coincide
  constexpr double Seen = 1e-8;  // part of the volume: what makes one plain solid differ from another
  const double least = Seen * MeasureVolume(solid).amount;
  Bnd_Box box = BoxOf(solid);
  box.Add(BoxOf(other));
  box.Enlarge(1);
  const TopoDS_Shape room = BRepPrimAPI_MakeBox(box.CornerMin(), box.CornerMax()).Shape();
  Differences found;
  const auto [missing, excess] = OrNone([&] { return BothDifferences(solid, other); });
  if (missing.IsNull()) return found;
  constexpr double Most = 3, LeastForOne = 1.2;  // seconds of work: hard ones leave some for the others
  const std::vector<OpenPiece> pieces = SimplestFirst(missing, excess);
  std::size_t open = pieces.size();
  std::vector<ExplainedPiece> explained[2];
  std::optional<Stock> stocks[2];
  for (const auto& [piece, adds] : pieces) {
    const EditEffort effort(std::max(LeastForOne, EditEffort::Left(Most) / double(open--)));
    if (MeasureVolume(piece).amount <= least || IsTorn(piece) || std::ranges::any_of(FacesIn(piece), ClosesAroundPoint))
      continue;
    OrNone([&] {  // others bring it nearer, too
      std::optional<ExplainedPiece> known = AsOneOf(explained[adds], piece, adds, solid);
      if (!known) {
        if (!stocks[adds]) stocks[adds] = {adds ? RoomAround(other, room) : other, {}};  // lost what has to be put on
        known = Explain(piece, adds, *stocks[adds], solid, graph, found);
        explained[adds].push_back(*known);
      }
      for (const Column& column : known->columns) found.straight.push_back(ExtrusionOf(column, adds, graph));
      for (const Prism& prism : known->prisms) found.straight.push_back(SmallExtrusionOf(prism, adds, graph));
    });
  }
  std::ranges::stable_partition(found.straight, std::logical_not(), &Extrusion::adds);  // cuts may reach farther
  return found;
}

}  // namespace kernel
