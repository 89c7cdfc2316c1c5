/*
 * Shifts flat faces in only one part of a solid: planes cut the solid, the faces move in the piece
 * below them, and the piece beyond is joined on again. MoveInPart and MoveUpToFreeForms look for
 * the planes and hand them to MoveBefore, which cuts, moves, joins and checks. A plane's axis
 * points to the part that stays, and the searches keep only planes that have all moving faces
 * below them. Without a plane, or when a test on the way fails, the result is empty. The histories
 * of the steps are chained, so that the given faces and bevels can be found again in the pieces.
 */
#include "PartedSolidKernel.h"

#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <Bnd_Box.hxx>
#include <numbers>

#include "BoxKernel.h"
#include "Cells.h"
#include "CombineKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "OrNoneKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

// A finite box stands for the half-space. With a solid whose box has a diagonal of 10 and its
// lowest corner 3 from the plane's location, reach is 2 * 10 + 3 = 23. The space is then 46 by 46
// wide around the location and 23 high, while no point of the solid is more than 13 away.
TopoDS_Shape SpaceAbove(const gp_Pln& plane, const TopoDS_Shape& solid) {
  Bnd_Box box = BoxOf(solid);
  const double reach = 2 * std::sqrt(box.SquareExtent()) + plane.Location().Distance(box.CornerMin());
  gp_Ax2 place = plane.Position().Ax2();
  // Ax2 is right-handed, so for a plane with a left-handed position its main direction is opposite
  // to the axis, and the box would grow to the wrong side.
  place.SetDirection(plane.Axis().Direction());
  place.Translate((gp_Vec(place.XDirection()) + gp_Vec(place.YDirection())) * -reach);
  return BRepPrimAPI_MakeBox(place, 2 * reach, 2 * reach, reach).Solid();
}

std::set<int> SmoothlyBeside(const FaceGraph& graph, int face) {
  std::set<int> beside;
  for (const auto [link, other] : graph.Around(face))
    if (other >= 0 && KindOfEdge(graph, link) == EdgeKind::Smooth) beside.insert(other);
  return beside;
}

// Goes two smooth steps from each flat side, onto a neighbour and on to that one's neighbours, and
// keeps what lies on the surface of the side it began with. Negative numbers and sides that are
// not flat contribute nothing.
std::set<int> PiecesBehindRounds(const FaceGraph& graph, const std::set<int>& sides) {
  std::set<int> pieces;
  for (const int side : sides)
    for (const int round : side < 0 || !IsFlat(graph.Face(side)) ? std::set<int>() : SmoothlyBeside(graph, side))
      for (const int piece : SmoothlyBeside(graph, round))
        if (!sides.contains(piece) && OnSameSurface(graph.Face(piece), graph.Face(side))) pieces.insert(piece);
  return pieces;
}

namespace {
// Whether something that stands on a face turns back along it.
bool IsTouched(const FaceGraph& graph, int face) {
  // This is 174.6 degrees: a bend of 175 counts as turned back, one of 170 does not.
  constexpr double TURNED = 0.97 * std::numbers::pi;
  return std::ranges::any_of(graph.LinksOf(face), [&](int link) {
    return graph.Links()[link].second >= 0 && std::abs(BendAt(graph, link)) > TURNED;
  });
}

// Whether all corners of a face lie on one side of a plane: 1 above, -1 below.
bool LiesBeside(const TopoDS_Face& face, const gp_Pln& plane, int side) {
  // Corners and plane are compared by their distance from the origin along the plane's axis. At
  // level 10, corners from 4 to 10 lie below and corners from 4 to 12 on neither side. Because of
  // the tolerance, a face within the plane lies on both.
  const auto [low, high] = CornerReach(face, plane.Axis().Direction());
  const double level = gp_Vec(plane.Location().XYZ()).Dot(plane.Axis().Direction());
  return side > 0 ? low > level - LengthTolerance : high < level + LengthTolerance;
}

// The walls of grooves beside the moving faces, beyond which these and their rounds go on.
std::vector<gp_Pln> WallsBefore(const FaceGraph& graph, const std::set<int>& moving) {
  const std::set<int> others = PiecesBehindRounds(graph, moving);
  std::vector<gp_Pln> walls;
  for (const int face : moving)
    for (const int beside : graph.NeighboursOf(face)) {
      if (beside < 0 || moving.contains(beside) || !IsFlat(graph.Face(beside))) continue;
      const gp_Pln wall = PlaneNear(graph.Face(beside));
      const auto isBefore = [&](int each) { return LiesBeside(graph.Face(each), wall, -1); };
      const auto isBeyond = [&](int each) { return LiesBeside(graph.Face(each), wall, 1); };
      // The wall's own axis must lead from the moving faces to a piece behind a round; the
      // reversed plane is not tried here. Without such a piece no wall counts.
      if (std::ranges::all_of(moving, isBefore) && std::ranges::any_of(others, isBeyond)) walls.push_back(wall);
    }
  return walls;
}

// The steps that flat faces get past on their way: beyond them parallel ones lie so little higher or lower that the
// step turns over.
std::vector<gp_Pln> StepsPassed(const FaceGraph& graph, const std::set<int>& moving, const gp_Vec& way) {
  std::vector<gp_Pln> steps;
  for (const int face : moving) {
    const gp_Pln plane = PlaneNear(graph.Face(face));
    const gp_Vec out(plane.Axis().Direction());
    const auto isPassed = [&](int other) {
      if (other < 0 || moving.contains(other) || !IsFlat(graph.Face(other))) return false;
      const gp_Pln level = PlaneNear(graph.Face(other));
      // The part of the way after which the face reaches the other level. For a way of 5 outwards,
      // a level 2 higher gives 0.4 and is passed, one 5 higher gives 1 and is not. If the way runs
      // along the face, the division by 0 gives infinity or no number, and the comparisons fail.
      const double share = gp_Vec(plane.Location(), level.Location()) * out / (way * out);
      return level.Axis().Direction().IsEqual(plane.Axis().Direction(), SameDirection) && share > 0 && share < 1;
    };
    for (const int wall : graph.NeighboursOf(face)) {
      if (wall < 0 || moving.contains(wall) || !IsFlat(graph.Face(wall))) continue;
      const gp_Pln step = PlaneNear(graph.Face(wall));
      // The step has to run along the way, and one of its neighbours must be a level that gets
      // passed.
      if (!step.Axis().Direction().IsNormal(gp_Dir(way), SameDirection) ||
          std::ranges::none_of(graph.NeighboursOf(wall), isPassed))
        continue;
      // The step's normal may point to either side, but SpaceAbove takes what lies above, so the
      // moving faces must be below. At most one of the two directions is entered.
      for (const gp_Pln& border : {step, gp_Pln(step.Location(), step.Axis().Direction().Reversed())})
        if (std::ranges::all_of(moving, [&](int each) { return LiesBeside(graph.Face(each), border, -1); })) {
          steps.push_back(border);
          break;
        }
    }
  }
  return steps;
}

// Where free forms run on from flat faces, smoothly at most for a part of the border: planes across the faces there.
std::vector<gp_Pln> BordersToFreeForms(const FaceGraph& graph, const std::set<int>& moving) {
  constexpr double Smooth = 5 * std::numbers::pi / 180;
  std::vector<gp_Pln> borders;
  for (const int face : moving)
    for (const auto [link, beside] : graph.Around(face)) {
      if (beside < 0 || moving.contains(beside) || FormOf(graph.Face(beside)).kind != SurfaceKind::Free) continue;
      const auto isSmooth = [&](double at) { return std::abs(BendAt(graph, link, at)) < Smooth; };
      const FaceGraph::Link& border = graph.Links()[link];
      const gp_Vec along(graph.PointOf(border.start), graph.PointOf(border.end));
      // One bend below 5 degrees at the start, middle or end is enough. The border must be
      // straight, as a single plane is laid along it.
      if (BRepAdaptor_Curve(border.edge).GetType() != GeomAbs_Line || (!isSmooth(0) && !isSmooth(0.5) && !isSmooth(1)))
        continue;
      const gp_Pln plane = PlaneNear(graph.Face(face));
      // The product lies in the face and square to the border, but its sign depends on how the
      // link runs. The way from a point inside the face to the border tells which direction leads
      // out.
      gp_Vec away = along.Crossed(gp_Vec(plane.Axis().Direction()));
      if (away * gp_Vec(InnerPoint(graph.Face(face)), graph.PointOf(border.start)) < 0) away.Reverse();
      const gp_Pln across(graph.PointOf(border.start), away);
      if (std::ranges::all_of(moving, [&](int each) { return LiesBeside(graph.Face(each), across, -1); }))
        borders.push_back(across);
    }
  return borders;
}

// What stands above the plane, with all of the solid that it needs to reach it again when that goes its way.
void AddFeet(KernelResult& forms, const TopoDS_Shape& solid, const gp_Pln& plane, const gp_Vec& way) {
  // Collected before the first union, since the loop below changes the shape that is searched
  // here.
  std::vector<TopoDS_Face> soles;
  for (const TopoDS_Face& face : EachFace(forms.shape))
    if (IsFlat(face)) {
      const gp_Pln sole = PlaneNear(face);
      if (plane.Distance(sole.Location()) < Precision::Confusion() &&
          sole.Axis().IsOpposite(plane.Axis(), Precision::Confusion()))
        soles.push_back(face);
    }
  for (const TopoDS_Face& sole : soles) {  // a part of it may reach out over nothing
    // The sole is swept along the way and cut down to what the solid filled, so a shift by 3 gives
    // a foot at most 3 deep.
    const TopoDS_Shape foot = Boolean(BooleanKind::Intersection, BRepPrimAPI_MakePrism(sole, way).Shape(), solid).shape;
    forms.Then(Boolean(BooleanKind::Union, forms.shape, foot));
  }
}

// What became of the cells of a solid on two ways that end in one shape.
Handle(BRepTools_History) HistoryOfBoth(const TopoDS_Shape& solid, const KernelResult& one, const KernelResult& other) {
  Handle(BRepTools_History) history = new BRepTools_History;
  TopTools_IndexedMapOfShape cells, left;
  TopExp::MapShapes(solid, cells);
  TopExp::MapShapes(one.shape, left);
  for (const TopoDS_Shape& cell : std::vector<TopoDS_Shape>(cells.cbegin(), cells.cend())) {
    // A cell that is itself in the final shape needs no entry: a history without one means
    // unchanged.
    if (!BRepTools_History::IsSupportedType(cell) || left.Contains(cell)) continue;
    bool isThere = false;
    // Both ways must already end in the same shape, as images are looked up in that of the first
    // alone. A face that the cut divides can have images on both ways and then gets them all.
    for (const KernelResult* way : {&one, &other})
      for (const TopoDS_Shape& image : ImagesOf(std::vector{cell}, *way->history))
        if (left.Contains(image) && image.ShapeType() == cell.ShapeType())
          history->AddModified(cell, image), isThere = true;
    if (!isThere) history->Remove(cell);
  }
  return history;
}

}  // namespace

// Must be asked after the cut and before the move: if a moving face shares an image with another
// face, that one would be moved along.
bool AreOneWithOthers(const FaceGraph& graph, const std::set<int>& moving, const BRepTools_History& steps) {
  TopTools_MapOfShape images;
  for (const int face : moving)
    for (const TopoDS_Face& image : ImagesOf(std::vector{graph.Face(face)}, steps)) images.Add(image);
  for (int other = 0; other < graph.NbFaces(); other++)
    if (!moving.contains(other))
      for (const TopoDS_Face& image : ImagesOf(std::vector{graph.Face(other)}, steps))
        if (images.Contains(image)) return true;
  return false;
}

static std::optional<KernelResult> MoveBefore(const std::vector<gp_Pln>& borders, const TopoDS_Shape& solid,
                                              const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion,
                                              const std::vector<BevelToKeep>& bevels, const gp_Pln* soles = nullptr) {
  if (borders.empty()) return {};
  const FaceGraph graph(solid);
  const std::set<int> moving = NumbersOf(graph, faces);
  return OrNone([&]() -> std::optional<KernelResult> {
    std::vector<TopoDS_Shape> spaces;
    for (const gp_Pln& border : borders) spaces.push_back(SpaceAbove(border, solid));
    const TopoDS_Shape beyond = Join(spaces).shape;
    KernelResult stays = Boolean(BooleanKind::Intersection, solid, beyond);
    if (!TopExp_Explorer(stays.shape, TopAbs_SOLID).More()) return {};  // what touches the face lies below it
    KernelResult result = Boolean(BooleanKind::Difference, solid, beyond);
    // A copy of the cut's history alone, because it has to lead from the given solid to the cut
    // one, while the result's history goes on with the move.
    const BRepTools_History steps = *result.history;
    if (AreOneWithOthers(graph, moving, steps)) return {};
    result.Then(MoveFaces(result.shape, ImagesOf(faces, steps), motion, true, ImagesOf(bevels, steps)));
    // The feet are cut from the untouched solid and added before the union, as the lowered piece
    // no longer reaches up to the plane.
    if (soles) AddFeet(stays, solid, *soles, motion.TranslationPart());
    const KernelResult both = Boolean(BooleanKind::Union, result.shape, stays.shape);
    // Each chain knows only its own side of the cut. Taking the same union into both makes them
    // end in one shape, which HistoryOfBoth relies on.
    result.Then(both), stays.Then(both);
    result.history = HistoryOfBoth(solid, result, stays);
    return ChangeIsSound(solid, result.shape) ? std::optional(result) : std::nullopt;
  });
}

// The faces, when they are flat and shift.
static std::set<int> FlatOnesOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion) {
  // All or nothing: one face that is not flat or that the graph does not find, or a motion other
  // than a pure shift, leaves the set empty, and the callers then return nothing.
  std::set<int> moving;
  if (motion.Form() == gp_Translation && std::ranges::all_of(faces, IsFlat))
    for (const TopoDS_Face& face : faces) moving.insert(graph.FindFace(face));
  return moving.contains(-1) ? std::set<int>() : moving;
}

std::optional<KernelResult> MoveInPart(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                       const gp_Trsf& motion, const std::vector<BevelToKeep>& bevels) {
  const FaceGraph graph(solid);
  const std::set<int> moving = FlatOnesOf(graph, faces, motion);
  if (moving.empty()) return {};
  const gp_Pln plane = PlaneNear(graph.Face(*moving.begin()));  // the given face may be turned
  const auto isTouched = [&](int face) { return IsTouched(graph, face); };
  // With the normal (0, 0, 1) and a shift of (0, 0, -3) the product is -3, so the face sinks into
  // the solid. What stands on it is then cut off at its plane and gets feet; walls and steps are
  // not tried afterwards.
  if (gp_Vec(motion.TranslationPart()).Dot(plane.Axis().Direction()) < 0 && std::ranges::any_of(moving, isTouched))
    return MoveBefore({plane}, solid, faces, motion, bevels, &plane);
  // Steps are searched only when the walls gave no sound result.
  if (auto result = MoveBefore(WallsBefore(graph, moving), solid, faces, motion, bevels)) return result;
  return MoveBefore(StepsPassed(graph, moving, motion.TranslationPart()), solid, faces, motion, bevels);
}

std::optional<KernelResult> MoveUpToFreeForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                              const gp_Trsf& motion, const std::vector<BevelToKeep>& bevels) {
  const FaceGraph graph(solid);
  // Faces that do not qualify give an empty set, hence no borders, and MoveBefore returns at once.
  return MoveBefore(BordersToFreeForms(graph, FlatOnesOf(graph, faces, motion)), solid, faces, motion, bevels);
}

}  // namespace kernel
