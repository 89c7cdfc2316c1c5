#include "UntangleKernel.h"

#include <BOPAlgo_BuilderSolid.hxx>
#include <BOPAlgo_MakerVolume.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <TopTools_MapOfShape.hxx>
#include <deque>

#include "BordersKernel.h"
#include "BordersOnPlanes.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "CrossingSearchKernel.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "FileFaultsKernel.h"
#include "GuardedKernel.h"
#include "InputGuard.h"
#include "MergeableFaces.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "Patience.h"
#include "PlaneSides.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"
#include "SurfaceMerger.h"
#include "SurfaceReachKernel.h"
#include "SweepCheckKernel.h"
#include "ZavRefusals.h"

inline namespace kernel {

namespace {

constexpr double SECONDS = 1;  // for an intersection that usually takes some hundredths of one

constexpr double NEAR = 0.05, FAR = 1;  // shares of a face's own extent

struct Sheetlike {
  TopoDS_Face face;             // as given
  TopoDS_Face patch;            // what is intersected: the face itself, or more of its surface
  std::vector<Border> borders;  // of a crossed face
  bool givesWay = false;        // it bounds nothing that was not there before
};

// How far a patch may go on beyond one side of its face. No result is larger than the faces themselves, and what a
// patch has outside of their `room` would just be cut by others that reach there.
double RoomBeyond(const Handle(Geom_Surface) & surface, const Bnd_Box& room, double side, double wanted, double from,
                  double to, bool alongU) {
  constexpr int STEPS = 16, POINTS = 16;
  const auto reachesInto = [&](double at) {
    gp_Pnt last;
    for (int i = 0; i <= POINTS; i++) {
      const double across = from + (to - from) * i / POINTS;
      const gp_Pnt point = alongU ? surface->Value(at, across) : surface->Value(across, at);
      Bnd_Box piece;
      piece.Add(point);
      if (i > 0) piece.Add(last);
      last = point;
      if (!piece.IsOut(room)) return true;
    }
    return false;
  };
  for (int step = 1; step < STEPS; step++)
    if (!reachesInto(side + wanted * step / STEPS)) return wanted * step / STEPS;
  return wanted;
}

// How much more of its surface stands in for a face, and where that may be needed.
struct Margin {
  double shareU, shareV;  // of the face's own extent
  Bnd_Box room;
};

struct Patch : SurfacePiece {
  void Widen(const Margin& margin, const Patch& face);
};

// On all sides of the face where the margin has room for it.
void Patch::Widen(const Margin& margin, const Patch& face) {
  const double width = face.right - face.left, height = face.above - face.below;
  double wider = margin.shareU * width + 1e-3, higher = margin.shareV * height + 1e-3;
  if (surface->IsUPeriodic()) wider = std::min(wider, 0.49 * (surface->UPeriod() - width));
  if (surface->IsVPeriodic()) higher = std::min(higher, 0.49 * (surface->VPeriod() - height));
  if (wider <= 0 || higher <= 0) throw KernelFailure("The face would run into itself.");
  // Free forms soon go astray beyond their own ends.
  double ends[4];
  surface->Bounds(ends[0], ends[1], ends[2], ends[3]);
  const double slackU = surface->IsUPeriodic() ? wider : NEAR * width + 1e-3,
               slackV = surface->IsVPeriodic() ? higher : NEAR * height + 1e-3;
  const auto most = [](double wanted, double left, double slack) {
    return std::min(wanted, std::max(0., left) + slack);
  };
  const auto beyondU = [&](double side, double wanted) {
    return side + RoomBeyond(surface, margin.room, side, wanted, below, above, true);
  };
  const auto beyondV = [&](double side, double wanted) {
    return side + RoomBeyond(surface, margin.room, side, wanted, left, right, false);
  };
  const auto widenU = [&] {
    left = std::min(left, beyondU(face.left, -most(wider, face.left - ends[0], slackU)));
    right = std::max(right, beyondU(face.right, most(wider, ends[1] - face.right, slackU)));
  };
  widenU();
  below = std::min(below, beyondV(face.below, -most(higher, face.below - ends[2], slackV)));
  above = std::max(above, beyondV(face.above, most(higher, ends[3] - face.above, slackV)));
  widenU();  // there may be more room beside what was added
}

// With more of the face's surface.
Sheetlike PatchOver(const TopoDS_Face& face, const std::vector<Margin>& margins) {
  Patch own{{BRep_Tool::Surface(face), 0, 0, 0, 0}};
  BRepTools::UVBounds(face, own.left, own.right, own.below, own.above);
  Patch patch = own;
  for (const Margin& margin : margins) patch.Widen(margin, own);
  patch.surface = SurfaceThatReaches(patch);
  return {
      face,
      BRepBuilderAPI_MakeFace(patch.surface, patch.left, patch.right, patch.below, patch.above, Precision::Confusion()),
      BordersOf(face)};
}

class Cells {
 public:
  // `areKnown`: cells of a sound solid, which meet along common edges alone.
  Cells(const std::vector<Sheetlike>& sheets, const CrossingSearch::Pair& areKnown)
      : _Crossings([this, areKnown](const TopoDS_Shape& a, const TopoDS_Shape& b) {
          return areKnown(a, b) || _Sides.MeetInSharedCells(a, b);
        }) {
    for (const Sheetlike& sheet : sheets) _Maker.AddArgument(sheet.patch);
    _Maker.SetIntersect(true);
    _Maker.SetAvoidInternalShapes(true);
    _Crossings.SetArguments(_Maker.Arguments());
    _Crossings.SetNonDestructive(true);
    const BordersOnPlanes stored({_Maker.Arguments().begin(), _Maker.Arguments().end()});
    const Handle(Patience) patience = new Patience(SECONDS, _Maker.Arguments());
    Message_ProgressScope steps(patience->Start(), nullptr, 2);
    _Crossings.Perform(steps.Next());
    if (!_Crossings.HasErrors()) _Maker.PerformWithFiller(_Crossings, steps.Next());
    const bool hasFailed = _Crossings.HasErrors() || _Maker.HasErrors();
    if (hasFailed) EditEffort::RefuseWhenSpent();
    if (hasFailed && patience->IsOver()) throw EndlessCrossing(ZavRefusal::CrossingHasNoEnd);
    if (hasFailed) throw KernelFailure("The faces around the change cannot be intersected.");
    for (const TopoDS_Shape& solid : EachSolid(_Maker.Shape())) _Cells.push_back(solid);
    for (size_t i = 0; i < _Cells.size(); i++)
      for (const TopoDS_Face& face : EachFace(_Cells[i])) {
        _Walls.resize(std::max<size_t>(_Walls.size(), _Faces.Add(face)));
        _Walls[_Faces.FindIndex(face) - 1].sides.push_back({int(i), face});
      }
    for (const Sheetlike& sheet : sheets)
      for (const TopoDS_Shape& image : ImagesOf(sheet.patch))
        if (const int wall = _Faces.FindIndex(image)) Weigh(_Walls[wall - 1], sheet);
  }

  TopTools_ListOfShape ImagesOf(const TopoDS_Shape& shape) {
    if (_Maker.IsDeleted(shape)) return {};
    TopTools_ListOfShape images = _Maker.Modified(shape);
    if (images.IsEmpty()) images.Append(shape);
    return images;
  }

  // Where others have cut a sheet that goes on in one face.
  std::vector<TopoDS_Edge> SeamsWithin(const std::vector<Sheetlike>& sheets, const TopoDS_Shape& solids);

  // The faces between what is enclosed and what is not.
  TopTools_ListOfShape Boundary(bool allGiveWay);
  // The same for cells that are run around more often from inside (1) or from outside (-1).
  TopTools_ListOfShape BoundaryOf(int side) const { return BoundaryOf(Enclosed(side)); }

 private:
  struct Side {
    int cell;
    TopoDS_Face face;  // as the cell has it
  };
  struct Wall {
    std::vector<Side> sides;          // one or two
    int depth = 0;                    // how much deeper in the material the first side's cell lies than the other
    bool facing[2] = {false, false};  // whether a given face looks out of the cell on that side
    bool givesWay = true;             // whether all given faces do
    int DepthOf(size_t side) const { return side ? -depth : depth; }
    double Area() const {
      if (!area) area = MeasureArea(sides[0].face).amount;
      return *area;
    }

   private:
    mutable std::optional<double> area;  // asked for again and again, but not of all
  };
  void Weigh(Wall& wall, const Sheetlike& sheet) const;
  std::vector<bool> Enclosed(int side = 1) const;
  TopTools_ListOfShape BoundaryOf(const std::vector<bool>& material) const;
  void TurnOver(std::vector<bool>& material) const;
  bool IsInsideOut(const Wall& wall, const std::vector<bool>& material) const;
  bool StaysInsideOut(const std::vector<bool>& material) const;

  PlaneSides _Sides;
  CrossingSearch _Crossings;
  BOPAlgo_MakerVolume _Maker;
  std::vector<TopoDS_Shape> _Cells;
  TopTools_IndexedMapOfShape _Faces;
  std::vector<Wall> _Walls;  // by face
};

void Cells::Weigh(Wall& wall, const Sheetlike& sheet) const {
  const TopoDS_Face& face = wall.sides.front().face;
  const gp_Pnt2d inside = InnerParameter(face);
  const SurfaceFoot foot = ProjectOnSurface(sheet.face, PointAt(face, inside));
  int turns = sheet.borders.empty() ? 1 : 0;
  for (const Border& border : sheet.borders)
    turns += border.TurnsAround(Sheet(BRep_Tool::Surface(sheet.face)).Near(foot.parameter, border.Start()));
  const bool outwards = OutwardNormal(sheet.face, foot.parameter).Dot(OutwardNormal(face, inside)) > 0;
  wall.depth += outwards ? turns : -turns;
  wall.facing[outwards ? 0 : 1] = true;
  wall.givesWay = wall.givesWay && sheet.givesWay;
}

// The cells that the given faces run around more often from inside than from outside.
std::vector<bool> Cells::Enclosed(int side) const {
  std::vector<std::vector<std::pair<const Wall*, size_t>>> around(_Cells.size());
  std::vector<std::optional<int>> depths(_Cells.size());
  std::deque<int> reached;
  const auto reach = [&](const Wall& wall, size_t side, int outside) {
    std::optional<int>& depth = depths[wall.sides[side].cell];
    if (depth) return;
    depth = outside + wall.DepthOf(side);
    reached.push_back(wall.sides[side].cell);
  };
  for (const Wall& wall : _Walls) {
    for (size_t side = 0; side < wall.sides.size(); side++) around[wall.sides[side].cell].emplace_back(&wall, side);
    if (wall.sides.size() == 1) reach(wall, 0, 0);
  }
  while (!reached.empty()) {
    const int cell = reached.front();
    reached.pop_front();
    for (const auto& [wall, side] : around[cell])
      if (wall->sides.size() == 2) reach(*wall, 1 - side, *depths[cell]);
  }
  std::vector<bool> enclosed;
  for (const std::optional<int>& depth : depths) enclosed.push_back(side * depth.value_or(0) > 0);
  return enclosed;
}

// Whether the material lies on the outer side of all faces that the wall comes from, and these are to give way then.
bool Cells::IsInsideOut(const Wall& wall, const std::vector<bool>& material) const {
  const bool first = material[wall.sides[0].cell], second = wall.sides.size() == 2 && material[wall.sides[1].cell];
  return first != second && wall.givesWay && !wall.facing[first ? 0 : 1];
}

// A round that was overrun would leave its negative behind: a sliver where its sides meet now. Such a region goes over
// to the other side.
void Cells::TurnOver(std::vector<bool>& material) const {
  if (std::ranges::none_of(_Walls, [&](const Wall& wall) { return IsInsideOut(wall, material); })) return;
  std::vector<std::vector<const Wall*>> around(_Cells.size());
  for (const Wall& wall : _Walls)
    for (const Side& side : wall.sides) around[side.cell].push_back(&wall);
  // Areas of a region's walls towards the other side: those that face the wrong way, and the others.
  const auto wallsOf = [&](int cell) {
    std::pair<double, double> areas;
    for (const Wall* wall : around[cell]) {
      const bool first = material[wall->sides[0].cell];
      if (first == (wall->sides.size() == 2 && material[wall->sides[1].cell])) continue;
      (IsInsideOut(*wall, material) ? areas.first : areas.second) += wall->Area();
    }
    return areas;
  };
  // On either side of such a face lies a region; the smaller one is at fault, and never the body itself.
  std::vector<std::pair<double, int>> bySize;
  for (size_t cell = 0; cell < _Cells.size(); cell++) bySize.emplace_back(MeasureVolume(_Cells[cell]).amount, cell);
  std::ranges::sort(bySize);
  if (!bySize.empty()) bySize.pop_back();
  for (bool changed = true; changed;) {
    changed = false;
    for (const auto& [size, cell] : bySize) {
      const auto [before, sound] = wallsOf(cell);
      if (before <= sound / 2) continue;  // a boss that hangs over has an underside, too
      material[cell] = !material[cell];
      if (wallsOf(cell).first < before * (1 - 1e-6))
        changed = true;
      else
        material[cell] = !material[cell];
    }
  }
}

// Whether more than traces of overrun faces would bound the solid, with the material on their wrong side.
bool Cells::StaysInsideOut(const std::vector<bool>& material) const {
  constexpr double TRACES = 1e-3;  // of the whole boundary
  double all = 0, turned = 0;
  if (std::ranges::none_of(_Walls, [&](const Wall& wall) { return IsInsideOut(wall, material); })) return false;
  for (const Wall& wall : _Walls) {
    if (material[wall.sides[0].cell] == (wall.sides.size() == 2 && material[wall.sides[1].cell])) continue;
    const double area = wall.Area();
    all += area;
    if (IsInsideOut(wall, material)) turned += area;
  }
  return turned > TRACES * all;
}

std::vector<TopoDS_Edge> Cells::SeamsWithin(const std::vector<Sheetlike>& sheets, const TopoDS_Shape& solids) {
  std::vector<std::set<size_t>> sheetsAt(_Faces.Extent());
  for (size_t i = 0; i < sheets.size(); i++)
    for (const TopoDS_Shape& image : ImagesOf(sheets[i].patch))
      if (const int wall = _Faces.FindIndex(image)) sheetsAt[wall - 1].insert(i);
  const auto sheetsOf = [&](const TopoDS_Shape& face) { return sheetsAt[_Faces.FindIndex(face) - 1]; };
  TopTools_IndexedDataMapOfShapeListOfShape around;
  TopExp::MapShapesAndAncestors(solids, TopAbs_EDGE, TopAbs_FACE, around);
  std::vector<TopoDS_Edge> seams;
  for (int i = 1; i <= around.Extent(); i++) {
    const std::set<size_t> first = sheetsOf(around(i).First()), last = sheetsOf(around(i).Last());
    if (around(i).Extent() == 2 && std::ranges::any_of(first, [&](size_t sheet) { return last.contains(sheet); }))
      seams.push_back(TopoDS::Edge(around.FindKey(i)));
  }
  return seams;
}

TopTools_ListOfShape Cells::Boundary(bool allGiveWay) {
  std::vector<bool> material = Enclosed();
  TurnOver(material);
  if (!allGiveWay && StaysInsideOut(material)) throw TurnedFaces(ZavRefusal::OnTheWrongSide);
  return BoundaryOf(material);
}

TopTools_ListOfShape Cells::BoundaryOf(const std::vector<bool>& material) const {
  TopTools_ListOfShape boundary;
  for (const Wall& wall : _Walls) {
    const bool first = material[wall.sides[0].cell], second = wall.sides.size() == 2 && material[wall.sides[1].cell];
    if (first != second) boundary.Append(wall.sides[first ? 0 : 1].face);
  }
  return boundary;
}

// Whether each edge is run through as often in one direction as in the other.
bool IsClosed(const TopTools_ListOfShape& boundary) {
  NCollection_DataMap<TopoDS_Shape, int, TopTools_ShapeMapHasher> surplus;
  for (const TopoDS_Shape& face : boundary)
    for (const TopoDS_Edge& edge : EachEdge(face)) {
      if (BRep_Tool::Degenerated(edge)) continue;
      if (!surplus.IsBound(edge)) surplus.Bind(edge, 0);
      if (edge.Orientation() == TopAbs_FORWARD) surplus(edge)++;
      if (edge.Orientation() == TopAbs_REVERSED) surplus(edge)--;
    }
  for (NCollection_DataMap<TopoDS_Shape, int, TopTools_ShapeMapHasher>::Iterator it(surplus); it.More(); it.Next())
    if (it.Value() != 0) return false;
  return true;
}

TopoDS_Shape SolidsWithin(const TopTools_ListOfShape& boundary) {
  if (!IsClosed(boundary)) throw KernelFailure("The faces around the change cannot be sorted out.");
  BOPAlgo_BuilderSolid builder;
  builder.SetShapes(boundary);
  builder.SetAvoidInternalShapes(true);
  builder.Perform();
  if (builder.HasErrors()) throw KernelFailure("The faces around the change cannot be sorted out.");
  if (builder.Areas().IsEmpty()) throw KernelFailure("The faces around the change enclose nothing.");
  if (builder.Areas().Extent() == 1) return builder.Areas().First();
  return CompoundOf(builder.Areas());
}

// Whether the borders run the wrong way round some part of the face.
bool IsPartlyTurned(const std::vector<Border>& borders) {
  for (const Border& border : borders)
    for (const Border::Piece& piece : border.Pieces()) {
      const gp_Pnt2d &from = piece.line[piece.line.size() / 2 - 1], &to = piece.line[piece.line.size() / 2];
      const gp_Vec2d along(from, to);
      const gp_Pnt2d right = from.Translated(along / 2 + gp_Vec2d(along.Y(), -along.X()) * 1e-4);
      int turns = 0;
      for (const Border& other : borders) turns += other.TurnsAround(right);
      if (turns < 0) return true;
    }
  return false;
}

// Whether a face is a round, or one that ends in rounds: those that follow it can overrun it, too.
bool IsRound(const FaceGraph& graph, int face) {
  return std::ranges::any_of(graph.LinksOf(face), [&](int link) {
    const int other = graph.Across(link, face);
    return other >= 0 && KindOfEdge(graph, link) == EdgeKind::Smooth &&
           !OnSameSurface(graph.Face(face), graph.Face(other));
  });
}

// Where the faces beside an overrun one can meet instead: the sides of a round do so as far from it as it is wide.
Bnd_Box PlaceOf(const TopoDS_Face& overrun) {
  double u1, u2, v1, v2;
  BRepTools::UVBounds(overrun, u1, u2, v1, v2);
  gp_Pnt middle;
  gp_Vec alongU, alongV;
  BRepAdaptor_Surface(overrun, false).D1((u1 + u2) / 2, (v1 + v2) / 2, middle, alongU, alongV);
  Bnd_Box place = BoxOf(overrun);
  place.Enlarge(std::min(alongU.Magnitude() * (u2 - u1), alongV.Magnitude() * (v2 - v1)));
  return place;
}

// How far a face beside an overrun one goes on there. A round does so along its edge: on its sides it is at its end.
Margin MarginOf(const FaceGraph& graph, int face, const Bnd_Box& place) {
  const GeomAbs_SurfaceType type = BRepAdaptor_Surface(graph.Face(face), false).GetType();
  if (type < GeomAbs_Cylinder || !IsRound(graph, face)) return {FAR, FAR, place};
  return {type == GeomAbs_Torus ? FAR : NEAR, type == GeomAbs_Cylinder || type == GeomAbs_Cone ? FAR : NEAR, place};
}

// What has to be intersected. Crossed faces stand in with more of their surface, and so do those beside a round that
// was overrun: they take its place.
std::vector<Sheetlike> SheetsOf(const std::vector<TopoDS_Face>& faces, const std::vector<CrossedFace>& crossed,
                                bool allGiveWay) {
  Bnd_Box room;
  for (const TopoDS_Face& face : faces) room.Add(WideBoxOf(face));
  room.Enlarge(0.01 * std::sqrt(room.SquareExtent()));  // no patch ends on a face
  const FaceGraph graph(CompoundOf(faces));
  NCollection_DataMap<TopoDS_Shape, std::vector<Margin>, TopTools_ShapeMapHasher> margins;
  const auto marginsOf = [&](const TopoDS_Face& face) -> std::vector<Margin>& {
    if (!margins.IsBound(face)) margins.Bind(face, {{NEAR, NEAR, room}});
    return margins.ChangeFind(face);
  };
  TopTools_MapOfShape overrun;
  for (const auto& [face, isPassed] : crossed) {
    marginsOf(face);
    const int index = graph.FindFace(face);
    if (index < 0 || !(allGiveWay || (!isPassed && IsRound(graph, index))) || !IsPartlyTurned(BordersOf(face)))
      continue;
    overrun.Add(face);
    const Bnd_Box place = PlaceOf(face);
    for (int beside : graph.NeighboursOf(index))  // free forms go astray there, and cost most to intersect
      if (beside >= 0 && beside != index && !IsFree(graph.Face(beside)))
        marginsOf(graph.Face(beside)).push_back(MarginOf(graph, beside, place));
  }
  std::vector<Sheetlike> sheets;
  for (const TopoDS_Face& face : faces) {
    if (!TopExp_Explorer(face, TopAbs_EDGE).More()) continue;  // shrunk to nothing
    const std::vector<Margin>* margin = margins.Seek(face);
    sheets.push_back(margin ? PatchOver(face, *margin) : Sheetlike{face, face, {}});
    sheets.back().givesWay = allGiveWay || overrun.Contains(face);
  }
  return sheets;
}

using Images = std::function<TopTools_ListOfShape(const TopoDS_Shape&)>;

// Where two given faces met, they still do, and where one has come to lie beside another. The border of one may also
// run on into a further piece of its surface, where it parts nothing.
TopTools_MapOfShape BordersToKeep(const std::vector<TopoDS_Face>& faces, const TopoDS_Shape& solid,
                                  const TopoDS_Shape& before, const Images& imagesOf) {
  const auto surfaceOf = [](const TopoDS_Shape& face) {
    TopLoc_Location place;
    return BRep_Tool::Surface(TopoDS::Face(face), place).get();
  };
  const auto add = [&](const TopoDS_Shape& cell, TopTools_MapOfShape& images) {
    for (const TopoDS_Shape& image : imagesOf(cell)) images.Add(image);
  };
  std::map<const Geom_Surface*, int> more;  // faces than before
  for (const TopoDS_Face& face : faces) more[surfaceOf(face)]++;
  for (const TopoDS_Face& face : EachFace(before)) more[surfaceOf(face)]--;
  TopTools_MapOfShape moved, kept;
  for (const TopoDS_Face& face : faces)
    if (more[surfaceOf(face)] > 0) add(face, moved);

  const FaceGraph given(CompoundOf(faces)), now(solid);
  const auto partsNothing = [&](const TopoDS_Shape& border, const TopTools_MapOfShape& beside) {
    const int link = now.FindLink(border);
    if (link < 0 || now.Links()[link].second < 0 || now.Links()[link].crowded) return false;
    const TopoDS_Face &one = now.Face(now.Links()[link].first), &other = now.Face(now.Links()[link].second);
    return !moved.Contains(one) && !moved.Contains(other) && !(beside.Contains(one) && beside.Contains(other)) &&
           OnSameSurface(one, other);
  };
  for (const FaceGraph::Link& link : given.Links()) {
    TopTools_MapOfShape beside;
    for (const int face : {link.first, link.second})
      if (face >= 0) add(given.Face(face), beside);
    for (const TopoDS_Shape& image : imagesOf(link.edge))
      if (!partsNothing(image, beside)) kept.Add(image);
  }
  return kept;
}

// Patches have left their traces on other faces.
void MergeTraces(KernelResult& result, TopTools_MapOfShape kept) {
  InputGuard guard(result.shape);
  KernelResult merged = OnCommonSurfaces(result.shape, kept);
  KeepWhatMakesNoFace(merged.shape, kept, true);
  SurfaceMerger unify(merged.shape);
  unify.KeepShapes(kept);
  try {
    unify.Build();
    KernelResult unified{unify.Shape()};
    unified.history = unify.History();
    merged.Then(guard.Separated(unified));
    result.Then(merged);
  } catch (const Standard_Failure& failure) {  // then they stay
    Heed(failure);
  }
}

}  // namespace

KernelResult Untangle(const std::vector<TopoDS_Face>& faces, const std::vector<CrossedFace>& crossed,
                      const TopoDS_Shape& before, bool allGiveWay) {
  const std::vector<Sheetlike> sheets = SheetsOf(faces, crossed, allGiveWay);
  TopTools_DataMapOfShapeShape patches;
  for (const Sheetlike& sheet : sheets) patches.Bind(sheet.face, sheet.patch);
  TopTools_MapOfShape old;
  TopExp::MapShapes(before, old);
  Cells cells(sheets, [&](const auto& a, const auto& b) { return old.Contains(a) && old.Contains(b); });
  const TopTools_ListOfShape boundary = cells.Boundary(allGiveWay);
  if (boundary.IsEmpty()) throw KernelFailure("The faces around the change enclose nothing.");
  const TopoDS_Shape solid = SolidsWithin(boundary);
  const auto modified = [&](const TopoDS_Shape& cell) {
    const TopoDS_Shape* patch = patches.Seek(cell);
    return cells.ImagesOf(patch ? *patch : cell);
  };
  KernelResult result =
      StepOf({CompoundOf(faces)}, solid, {modified, [](const TopoDS_Shape&) { return TopTools_ListOfShape(); }});

  if (!ChangeIsSound(CompoundOf(faces), solid))
    throw KernelFailure("The faces around the change cannot be sorted out.");

  MergeTraces(result, BordersToKeep(faces, solid, before, modified));
  result.Then(WithoutLooseEdges(result.shape));  // patches end within other faces
  return result;
}

SpaceBetween CellsBetween(const FacesOfTwo& exchanged, const std::vector<TopoDS_Face>& crossed) {
  Bnd_Box room;
  for (const std::vector<TopoDS_Face>& faces : {exchanged.gone, exchanged.come})
    for (const TopoDS_Face& face : faces) room.Add(WideBoxOf(face));
  std::vector<Sheetlike> sheets;
  TopTools_MapOfShape gone;
  for (const TopoDS_Face& face : exchanged.gone)
    sheets.push_back({TopoDS::Face(face.Reversed()), face, {}}), TopExp::MapShapes(face, gone);
  for (const TopoDS_Face& face : exchanged.come) {
    const bool isCrossed = HasCell(crossed, face);
    sheets.push_back(isCrossed ? PatchOver(face, {{NEAR, NEAR, room}}) : Sheetlike{face, face, {}});
  }
  Cells cells(sheets, [&](const auto& a, const auto& b) { return gone.Contains(a) && gone.Contains(b); });
  SpaceBetween space;
  const auto solidsOf = [&](int side) -> TopoDS_Shape {
    const TopTools_ListOfShape boundary = cells.BoundaryOf(side);
    return boundary.IsEmpty() ? TopoDS_Shape() : SolidsWithin(boundary);
  };
  space.gained = solidsOf(1), space.lost = solidsOf(-1);
  const auto note = [&](const TopoDS_Shape& cell, const TopoDS_Shape& patch) {
    for (const TopoDS_Shape& image : cells.ImagesOf(patch))
      if (!image.IsSame(cell)) space.history->AddModified(cell, image);
  };
  for (const Sheetlike& sheet : sheets) {
    if (gone.Contains(sheet.face)) continue;
    note(sheet.face, sheet.patch);
    for (const TopoDS_Edge& edge : EachEdge(sheet.face))
      if (!gone.Contains(edge)) note(edge, edge);
  }
  for (TopoDS_Shape* region : {&space.gained, &space.lost}) {
    if (region->IsNull()) continue;
    const KernelResult whole = WithoutSeams(*region, cells.SeamsWithin(sheets, *region));
    *region = whole.shape;
    space.history->Merge(whole.history);
  }
  return space;
}

TopoDS_Shape LostSpace(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const FacesOfTwo exchanged = FacesExchanged(before, after);
  const TopoDS_Shape lost = exchanged.gone.empty() ? TopoDS_Shape() : CellsBetween(exchanged, {}).lost;
  return lost.IsNull() ? TopoDS_Shape(CompoundOf({})) : lost;
}

}  // namespace kernel
