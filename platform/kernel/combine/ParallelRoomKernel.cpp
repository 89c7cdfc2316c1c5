#include "ParallelRoomKernel.h"

#include <BOPAlgo_MakerVolume.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <TopTools_MapOfShape.hxx>

#include "BordersOnPlanes.h"
#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrossingSearchKernel.h"
#include "EditEffort.h"
#include "FaceRange.h"
#include "FileFaultsKernel.h"
#include "GuardedKernel.h"
#include "OrNoneKernel.h"
#include "ParallelFaces.h"
#include "Patience.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SolidLocator.h"
#include "SurfaceFormKernel.h"
#include "SwallowedParallels.h"
#include "UprightKernel.h"

inline namespace kernel {

namespace {

constexpr double EXACT = LengthTolerance / 100;
constexpr double BEHIND = 0.02;  // of the depth: right behind a parallel

const std::string NotClosed = "The surfaces around the change cannot be intersected.";

// The cells that parallels divide a solid into.
class Cells {
 public:
  Cells(const TopoDS_Shape& solid, const ParallelFaces& parallels, double depth);

  // Those that lie as deep as the parallels, with the faces beside each wall.
  KernelResult Deep();

 private:
  std::vector<TopoDS_Face> PiecesOf(int wall) const;
  bool IsDeep(const TopoDS_Shape& cell);
  bool IsDeepAllOver(const TopoDS_Face& piece);
  bool HasRoomBehind(const TopoDS_Face& piece) const;

  const ParallelFaces& _Parallels;
  const double _Depth;
  const DepthGauge _Walls;
  SolidLocator _Solid;
  BOPAlgo_MakerVolume _Maker;
  std::vector<std::vector<TopoDS_Face>> _Pieces;  // by wall
  TopTools_MapOfShape _Swallowed, _ParallelPieces;
};

Cells::Cells(const TopoDS_Shape& solid, const ParallelFaces& parallels, double depth)
    : _Parallels(parallels), _Depth(depth), _Walls(parallels.Walls()), _Solid(solid) {
  constexpr double SECONDS = 6;
  constexpr double SINGLE = 0.25;  // a step with single faces, unless they are free forms, as part of one with bodies
  constexpr int MANY = 40;         // faces; fewer are soon cut
  std::optional<SwallowedParallels> swallowed;
  if (parallels.Solid().NbFaces() > MANY) swallowed.emplace(solid, parallels, depth);
  for (const TopoDS_Shape& each : parallels.All())
    if (swallowed && parallels.IsBehindWall(each) && swallowed->Contain(TopoDS::Face(each)))
      _Swallowed.Add(each);
    else
      _Maker.AddArgument(each);
  _Maker.SetIntersect(true);
  _Maker.SetAvoidInternalShapes(true);
  _Maker.SetNonDestructive(true);
  CrossingSearch crossings([&](const TopoDS_Shape& a, const TopoDS_Shape& b) { return parallels.RunOn(a, b); });
  crossings.SetArguments(_Maker.Arguments());
  crossings.SetNonDestructive(true);
  crossings.SetFuzzyValue(EXACT);
  const BordersOnPlanes stored({_Maker.Arguments().begin(), _Maker.Arguments().end()});
  const auto isFree = [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Free; };
  const double share = std::ranges::any_of(parallels.Walls(), isFree) ? 1 : SINGLE;
  const Handle(Patience) patience = new Patience(SECONDS, share * CostOfStep(_Maker.Arguments()));
  Message_ProgressScope steps(patience->Start(), nullptr, 2);
  crossings.Perform(steps.Next());
  if (!crossings.HasErrors()) _Maker.PerformWithFiller(crossings, steps.Next());
  if (crossings.HasErrors() || _Maker.HasErrors()) {
    EditEffort::RefuseWhenSpent();
    throw KernelFailure(NotClosed);
  }
  for (int wall = 0; wall < parallels.Solid().NbFaces(); wall++) {
    _Pieces.push_back(PiecesOf(wall));
    if (parallels.IsOpen(wall)) continue;
    for (const TopoDS_Face& piece : _Pieces.back()) _ParallelPieces.Add(piece);
  }
}

std::vector<TopoDS_Face> Cells::PiecesOf(int wall) const {
  std::vector<TopoDS_Face> pieces;
  for (const TopoDS_Shape& parallel : _Parallels.Of(wall)) {
    if (_Swallowed.Contains(parallel)) continue;
    const TopTools_ListOfShape* cut = _Maker.Images().Seek(parallel);
    if (!cut) pieces.push_back(TopoDS::Face(parallel));
    for (const TopoDS_Shape& piece : cut ? *cut : TopTools_ListOfShape()) {
      const TopoDS_Shape* same = _Maker.ShapesSD().Seek(piece);
      const TopoDS_Face& face = TopoDS::Face(same ? *same : piece);
      const bool isSliver = !OrNone([&] { return std::optional(InnerParameter(face)); });
      if (!isSliver) pieces.push_back(face);
    }
  }
  return pieces;
}

// What lies behind its parallels is deeper than these. At narrow pieces another one may come first.
bool Cells::IsDeep(const TopoDS_Shape& cell) {
  double deep = 0, shallow = 0, most = 0;
  gp_Pnt deepest;
  for (const TopoDS_Face& face : EachFace(cell)) {
    if (!_ParallelPieces.Contains(face)) continue;
    const gp_Pnt2d inside = InnerParameter(face);
    const gp_Vec inwards = -gp_Vec(OutwardNormal(face, inside));
    const gp_Pnt place = PointAt(face, inside).Translated(inwards * (BEHIND * _Depth));
    const double area = MeasureArea(face).amount;
    const bool isDeep = _Walls.At(place, _Depth) >= _Depth;
    (isDeep ? deep : shallow) += area;
    if (!isDeep || area <= most) continue;
    most = area;
    deepest = place;
  }
  return deep > shallow && _Solid.Locate(deepest) < 0;
}

// Free forms that cross flatly can seem not to: a room then goes on where the solid is thinner than two walls.
bool Cells::IsDeepAllOver(const TopoDS_Face& piece) {
  constexpr int STEPS = 12;
  constexpr double LEAST = 0.98;  // of the depth
  if (FormOf(piece).kind != SurfaceKind::Free) return true;
  return std::ranges::none_of(FaceRange(piece).Spread(STEPS), [&](const gp_Pnt2d& at) {
    const gp_Pnt place = PointAt(piece, at);
    return _Walls.At(place, _Depth) < LEAST * _Depth && LocateInFace(piece, place) < 0;
  });
}

// Parallels that go on into a room divide it, and cells that touch are no sound solid: they become one.
std::vector<TopoDS_Shape> Joined(const std::vector<TopoDS_Shape>& cells) {
  TopTools_MapOfShape outside;
  bool doTouch = false;
  for (const TopoDS_Shape& cell : cells)
    for (const TopoDS_Face& face : EachFace(cell))
      if (!outside.Add(face)) doTouch = outside.Remove(face);
  if (!doTouch) return cells;
  BOPAlgo_MakerVolume maker;
  for (const TopoDS_Shape& cell : cells)
    for (const TopoDS_Face& face : EachFace(cell))
      if (outside.Contains(face)) maker.AddArgument(face);
  maker.SetIntersect(false);
  maker.SetAvoidInternalShapes(true);
  maker.Perform();
  std::vector<TopoDS_Shape> rooms;
  for (const TopoDS_Shape& room : EachSolid(maker.Shape())) rooms.push_back(room);
  return rooms;
}

// Whether a piece of a parallel, of which no other wall is nearer, has room behind it. In the middle of a wall just
// twice as thick it meets another one.
bool Cells::HasRoomBehind(const TopoDS_Face& piece) const {
  constexpr double SAME = 1e-3;  // of the depth
  const gp_Pnt2d inside = InnerParameter(piece);
  const gp_Pnt place = PointAt(piece, inside);
  const gp_Vec inwards = -gp_Vec(OutwardNormal(piece, inside));
  return std::abs(_Walls.At(place, 2 * _Depth) / _Depth - 1) < SAME &&
         _Walls.At(place.Translated(inwards * (BEHIND * _Depth)), 2 * _Depth) > _Depth;
}

KernelResult Cells::Deep() {
  constexpr double MOST_OPEN = 1e-2;  // of the area: a narrow corner may stay full
  std::vector<TopoDS_Shape> rooms;
  for (const TopoDS_Shape& cell : EachSolid(_Maker.Shape()))
    if (IsDeep(cell)) rooms.push_back(cell);
  KernelResult deep{CompoundOf(Joined(rooms))};
  const TopTools_IndexedMapOfShape borders = CellsIn(deep.shape, TopAbs_FACE);
  double closed = 0, open = 0;
  for (int wall = 0; wall < int(_Pieces.size()); wall++) {
    const TopoDS_Face& face = _Parallels.Solid().Face(wall);
    bool isLeft = false;
    for (const TopoDS_Face& piece : _Pieces[wall]) {
      const bool isOpen = _Parallels.IsOpen(wall);
      const double area = isOpen ? 0 : MeasureArea(piece).amount;
      if (borders.Contains(piece)) {
        if (!isOpen && !IsDeepAllOver(piece)) throw KernelFailure(NotClosed);
        deep.history->AddModified(face, piece);
        closed += area;
        isLeft = true;
      } else if (const gp_Pnt place = InnerPoint(piece);
                 !isOpen && HasRoomBehind(piece) && _Solid.Locate(place) < 0 && LocateInSolid(deep.shape, place) >= 0) {
        open += area;
      }
    }
    if (!isLeft) deep.history->Remove(face);
  }
  if (open > MOST_OPEN * closed) throw KernelFailure(NotClosed);
  deep.Then(WithoutLooseEdges(deep.shape));
  return deep;
}

// A box around a solid, without the solid: both have the same walls. No corner of what grows so far leaves the box.
TopoDS_Solid SpaceAround(const TopoDS_Shape& solid, const TopoDS_Shape& box) {
  TopoDS_Solid around;
  BRep_Builder().MakeSolid(around);
  for (const TopoDS_Shape& shell : EachShell(box)) BRep_Builder().Add(around, shell);
  for (const TopoDS_Shape& shell : EachShell(solid)) BRep_Builder().Add(around, shell.Reversed());
  return around;
}

KernelResult RoomWithin(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth,
                        const std::vector<TopoDS_Face>& swallowed) {
  const ParallelFaces parallels(solid, openings, depth, swallowed);
  return Cells(solid, parallels, depth).Deep();
}

}  // namespace

KernelResult RoomBetweenParallels(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth,
                                  const std::vector<TopoDS_Face>& swallowed) {
  const KernelFailure refusal("The walls run into each other.", {solid});
  return Guarded(refusal.reason, refusal.culprits, [&] {
    KernelResult room = WorkUpright(solid, [&](const KernelResult& upright) {
      const auto there = [&](const std::vector<TopoDS_Face>& faces) { return ImagesOf(faces, *upright.history); };
      return RoomWithin(upright.shape, there(openings), depth, there(swallowed));
    });
    if (!TopExp_Explorer(room.shape, TopAbs_SOLID).More()) throw refusal;
    return room;
  });
}

KernelResult GrownBetweenParallels(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings,
                                   double distance) {
  constexpr double REACH = 20;  // of the distance: sharp corners go far
  Bnd_Box bounds = BoxOf(solid);
  bounds.Enlarge(REACH * distance);
  const TopoDS_Shape box = BRepPrimAPI_MakeBox(bounds.CornerMin(), bounds.CornerMax()).Solid();
  std::vector<TopoDS_Face> open = FacesIn(box);
  open.insert(open.end(), openings.begin(), openings.end());
  KernelResult grown = RoomBetweenParallels(SpaceAround(solid, box), open, distance);
  grown.Then(Boolean(BooleanKind::Difference, box, grown.shape, false));
  return grown;
}

}  // namespace kernel
