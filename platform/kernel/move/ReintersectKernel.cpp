#include "ReintersectKernel.h"

#include <BRepPrimAPI_MakePrism.hxx>
#include <Geom_SphericalSurface.hxx>
#include <gp_QuaternionSLerp.hxx>
#include <numbers>

#include "Cells.h"
#include "ChangeStages.h"
#include "CollisionKernel.h"
#include "EditSearch.h"
#include "FacePatches.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "PartedSolidKernel.h"
#include "PinchedFacesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"
#include "SolidLocator.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"
#include "ZavRefusals.h"

inline namespace kernel {

namespace {

// A flat wall along the whole of one side of a flat face, perhaps behind a round.
struct Wall {
  gp_Pnt point;
  gp_Vec inwards;  // in the plane of the face, as long as it leans little
  gp_Vec normal;   // towards the face
  double away;     // from a point within that
  double cutOff;   // of the side, at one end
  double WidthAt(const gp_Pnt& place) const { return gp_Vec(point, place) * normal / inwards.Magnitude(); }
};

class RoomAhead {
 public:
  RoomAhead(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& move,
            const std::vector<BevelToKeep>& bevels)
      : _Graph(solid), _Move(move), _Moving(NumbersOf(_Graph, faces)), _Bevels(NumbersOf(_Graph, bevels)) {}
  bool EndsFor(const TopoDS_Face& face) const;

 private:
  std::vector<Wall> WallsOf(int face, const gp_Vec& ahead, const gp_Pnt& inside) const;
  int BehindRound(int link, int face) const;
  std::pair<double, double> ExtentOf(const std::vector<int>& links, const gp_Vec& along) const;
  bool IsFree(int face, const gp_Vec& way) const;

  const FaceGraph _Graph;
  const gp_Vec _Move;
  const std::set<int> _Moving, _Bevels;
};

// The flat face that a round leads to from the given one, else the neighbour itself. -1 where it just goes on.
int RoomAhead::BehindRound(int link, int face) const {
  const int next = _Graph.Across(link, face);
  if (next < 0 || KindOfEdge(_Graph, link) != EdgeKind::Smooth) return next;
  if (IsFlat(_Graph.Face(next))) return -1;
  for (const auto [border, other] : _Graph.Around(next))
    if (other >= 0 && other != face && IsFlat(_Graph.Face(other)) && KindOfEdge(_Graph, border) == EdgeKind::Smooth)
      return other;
  return -1;
}

std::pair<double, double> RoomAhead::ExtentOf(const std::vector<int>& links, const gp_Vec& along) const {
  std::pair<double, double> extent{RealLast(), RealFirst()};
  for (int link : links)
    for (int end : {_Graph.Links()[link].start, _Graph.Links()[link].end}) {
      const double at = gp_Vec(_Graph.PointOf(end).XYZ()) * along;
      extent = {std::min(extent.first, at), std::max(extent.second, at)};
    }
  return extent;
}

// Those that bound what the face leaves behind it: material when it comes out, a hollow when it sinks.
std::vector<Wall> RoomAhead::WallsOf(int face, const gp_Vec& ahead, const gp_Pnt& inside) const {
  const bool comesOut = OutwardNormal(_Graph.Face(face), inside).Dot(ahead) > 0;
  std::vector<Wall> walls;
  for (int link : _Graph.LinksOf(face)) {
    const int side = BehindRound(link, face);
    if (side < 0 || _Bevels.contains(side) || !IsFlat(_Graph.Face(side))) continue;
    Wall wall{PointAt(_Graph.Face(side), gp_Pnt2d()), {}, {}, 0, 0};  // any on its plane will do
    wall.normal = OutwardNormal(_Graph.Face(side), gp_Pnt2d());
    if ((gp_Vec(wall.point, inside) * wall.normal < 0) != comesOut) continue;
    if (comesOut) wall.normal.Reverse();
    wall.inwards = wall.normal - ahead * (wall.normal * ahead);
    if (wall.inwards.Magnitude() < Precision::Angular()) continue;
    const gp_Vec along = ahead.Crossed(wall.inwards).Normalized();
    const auto [from, to] = ExtentOf({link}, along);
    const auto [first, last] = ExtentOf(_Graph.LinksOf(face), along);
    wall.away = wall.WidthAt(inside);
    wall.cutOff = std::max(from - first, last - to);
    if (_Moving.contains(side)) wall.point.Translate(_Move);
    walls.push_back(wall);
  }
  return walls;
}

// Whether no part of a face looks against a direction; false in doubt.
bool LooksAlong(const TopoDS_Face& face, const gp_Dir& direction) {
  const BRepAdaptor_Surface surface(face, false);
  const auto isAround = [&](const gp_Ax1& axis) { return axis.Direction().IsParallel(direction, SameDirection); };
  const bool looksAlike = surface.GetType() == GeomAbs_Plane ||
                          (surface.GetType() == GeomAbs_Cylinder && isAround(surface.Cylinder().Axis())) ||
                          (surface.GetType() == GeomAbs_Cone && isAround(surface.Cone().Axis()));
  return looksAlike && OutwardNormal(face, InnerParameter(face)) * direction > -SameDirection;
}

// Whether a face lies beside a space, or looks along with the one that moves there: a boss that stands on that.
bool IsPassed(const TopoDS_Face& face, const TopoDS_Shape& space, const gp_Dir& outwards) {
  if (LooksAlong(face, outwards)) return true;
  FacePatches patches(face);
  for (const TopoDS_Face& face : EachFace(space))
    if (FacePatches border(face); !patches.IsApartFrom(border)) return false;
  return SolidLocator(space).Locate(InnerPoint(face)) > 0;
}

// Whether the face can neither join others on its way nor get out there. Those that touch it do not count.
bool RoomAhead::IsFree(int face, const gp_Vec& way) const {
  std::set<int> near{face};
  for (const TopoDS_Vertex& corner : EachVertex(_Graph.Face(face))) near.merge(_Graph.FacesAt(corner));
  const TopoDS_Shape space = BRepPrimAPI_MakePrism(_Graph.Face(face), way);
  const Bnd_Box box = BoxOf(space);
  const gp_Dir outwards = OutwardNormal(_Graph.Face(face), InnerParameter(_Graph.Face(face)));
  for (int other = 0; other < _Graph.NbFaces(); other++)
    if (!near.contains(other) && !box.IsOut(RoughBox(_Graph.Face(other))) &&
        !IsPassed(_Graph.Face(other), space, outwards))
      return false;
  return true;
}

bool RoomAhead::EndsFor(const TopoDS_Face& face) const {
  const int index = _Graph.FindFace(face);
  if (index < 0 || !IsFlat(face)) return false;
  const gp_Pnt inside = InnerPoint(face);
  const gp_Vec outwards(OutwardNormal(face, inside));
  const double way = outwards * _Move;
  if (std::abs(way) < LengthTolerance) return false;
  const gp_Vec ahead = way > 0 ? outwards : -outwards;
  const std::vector<Wall> walls = WallsOf(index, ahead, inside);
  const gp_Pnt arrived = inside.Translated(ahead * std::abs(way));
  for (size_t i = 0; i < walls.size(); i++)
    for (size_t j = 0; j < i; j++) {
      const Wall &one = walls[i], &other = walls[j];
      const double corner = one.away + other.away;  // as much of a side may be round or slanted
      if (!one.inwards.IsOpposite(other.inwards, SameDirection) || std::max(one.cutOff, other.cutOff) > corner)
        continue;
      const double left = one.WidthAt(arrived) + other.WidthAt(arrived);
      if (left < -LengthTolerance)  // what lies beyond their corner is out of its reach
        return IsFree(index, ahead * std::abs(way) * (corner / (corner - left)));
    }
  return false;
}

}  // namespace

bool HasNoRoomAhead(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion,
                    const std::vector<BevelToKeep>& bevels) {
  if (motion.Form() != gp_Translation || IsSkin(solid)) return false;
  const RoomAhead room(solid, faces, motion.TranslationPart(), bevels);
  return std::ranges::any_of(faces, [&](const TopoDS_Face& face) { return room.EndsFor(face); });
}

namespace {

// Whether a motion leaves the surface where it was: a plane moved along itself.
bool StaysInPlace(const TopoDS_Face& face, const Sheet& sheet, const gp_Trsf& motion) {
  if (sheet.Type() == GeomAbs_Plane && IsShift(motion)) {
    const gp_Pln plane = sheet.Adaptor().Plane();
    return plane.Distance(plane.Location().Transformed(motion)) <= SAME_PLACE;
  }
  return std::ranges::all_of(FaceRange(face).Spread(4), [&](const gp_Pnt2d& at) {
    const gp_Pnt moved = sheet.Surface()->Value(at.X(), at.Y()).Transformed(motion);
    return std::abs(sheet.FootOf(moved, at).distance) <= SAME_PLACE;
  });
}

// Patches of one surface that a motion leaves there, such as the top of a boss in several colours: the seams between
// them go along, unless something stays with which they are one.
std::set<int> PatchesThatGoAlong(Reintersection& work, const std::vector<TopoDS_Face>& moving, const gp_Trsf& motion) {
  std::set<int> all, staying;
  for (const TopoDS_Face& face : moving) {
    const int index = work.FaceOf(face);
    all.insert(index);
    if (StaysInPlace(face, work.changes.OldSheetOf(index), motion)) staying.insert(index);
  }
  const auto hasBeside = [&](int face, const auto& is) {
    return std::ranges::any_of(work.changes.graph.LinksOf(face), [&](int link) {
      return work.changes.IsSmooth(link) && is(work.changes.graph.Across(link, face));
    });
  };
  std::set<int> along = staying;
  const auto stays = [&](int face) { return !all.contains(face) || (staying.contains(face) && !along.contains(face)); };
  while (std::erase_if(along, [&](int face) { return hasBeside(face, stays); }) > 0) {
  }
  std::erase_if(along,
                [&](int face) { return !hasBeside(face, [&](int beside) { return staying.contains(beside); }); });
  return along;
}

bool IsRigid(const gp_Trsf& motion) {
  return std::abs(motion.ScaleFactor() - 1) < Precision::Angular();
}

gp_Trsf ShareOf(const gp_Trsf& motion, double share) {
  gp_Trsf part;
  part.SetTransformation(gp_QuaternionSLerp::Interpolate(gp_Quaternion(), motion.GetRotation(), share),
                         gp_Vec(motion.TranslationPart()) * share);
  if (motion.ScaleFactor() > 0 && !IsRigid(motion)) part.SetScaleFactor(1 + share * (motion.ScaleFactor() - 1));
  return share == 1 ? motion : part;
}

bool AreOnOnePlane(const std::vector<TopoDS_Face>& faces) {
  return !faces.empty() && FormOf(faces[0]).kind == SurfaceKind::Plane &&
         std::ranges::all_of(faces, [&](const TopoDS_Face& face) { return OnSameSurface(face, faces[0]); });
}

// Whether flat faces go through the whole solid, which is nowhere wider than they are.
bool LeavesNothing(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion) {
  if (motion.Form() != gp_Translation || IsSkin(solid) || !AreOnOnePlane(faces)) return false;
  const gp_Pnt start = InnerPoint(faces[0]);
  gp_Vec ahead(OutwardNormal(faces[0], start));
  if (gp_Vec(motion.TranslationPart()) * ahead < 0) ahead.Reverse();
  const auto depthOf = [&](const gp_Pnt& point) { return gp_Vec(start, point) * ahead; };
  const double way = gp_Vec(motion.TranslationPart()) * ahead + LengthTolerance;
  const auto isOnTheWay = [&](double depth) { return depth > -LengthTolerance && depth < way; };
  for (const TopoDS_Vertex& corner : EachVertex(solid))
    if (!isOnTheWay(depthOf(BRep_Tool::Pnt(corner)))) return false;
  const auto isSwept = [&](const gp_Pnt& point) {
    const gp_Pnt behind = point.Translated(ahead * -depthOf(point));
    return isOnTheWay(depthOf(point)) &&
           std::ranges::any_of(faces, [&](const TopoDS_Face& face) { return LocateInFace(face, behind) <= 0; });
  };
  for (const TopoDS_Edge& edge : EachEdge(solid))
    if (!BRep_Tool::Degenerated(edge) && !isSwept(MiddlePoint(edge))) return false;
  for (const TopoDS_Face& face : EachFace(solid))
    if (!isSwept(InnerPoint(face))) return false;
  gp_Trsf upright;
  upright.SetTransformation(gp_Ax3(start, ahead));
  const Bnd_Box whole = BoxOf(solid.Moved(upright));  // faces may bulge beyond their borders
  return isOnTheWay(whole.CornerMin().Z()) && isOnTheWay(whole.CornerMax().Z());
}

// How much farther flat faces on one plane go than they were told. Within the resolution of a parallel face beside the
// same wall they land on it: else a sliver of that wall would be left between them.
gp_Vec ToLanding(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& way) {
  if (!AreOnOnePlane(faces)) return {};
  const gp_Pln plane = PlaneNear(faces.front());
  const gp_Vec across(plane.Axis().Direction());
  if (std::abs(across * way) < 2 * LengthTolerance) return {};
  const FaceGraph graph(solid);
  double left = LengthTolerance;
  const auto look = [&](int wall) {
    for (int next : graph.NeighboursOf(wall)) {
      if (next < 0 || !IsFlat(graph.Face(next))) continue;
      const gp_Pln there = PlaneNear(graph.Face(next));
      const double further = across * (gp_Vec(plane.Location(), there.Location()) - way);
      if (there.Axis().IsParallel(plane.Axis(), SameDirection) && std::abs(further) < std::abs(left)) left = further;
    }
  };
  std::set<int> walls;
  for (const TopoDS_Face& face : faces)
    if (const int index = graph.FindFace(face); index >= 0)
      for (int wall : graph.NeighboursOf(index))
        if (wall >= 0 && walls.insert(wall).second) look(wall);
  return std::abs(left) < LengthTolerance ? across * left : gp_Vec();
}

// What scaling does to faces on one plane is a shift of that.
gp_Trsf AsShift(const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion) {
  if (IsRigid(motion) || !IsShift(motion) || !AreOnOnePlane(faces)) return motion;
  const gp_Ax1 axis = PlaneNear(faces.front()).Axis();
  const gp_Vec normal(axis.Direction());
  const gp_Trsf shift = ShiftBy(normal * (normal * gp_Vec(axis.Location(), axis.Location().Transformed(motion))));
  return shift;
}

// What shifts walls of one direction along themselves leaves them as they are, but would lead their borders astray.
gp_Trsf AcrossWalls(const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion) {
  if (motion.Form() != gp_Translation || faces.empty()) return motion;
  const gp_Dir along = FormOf(faces.front()).frame.Direction();
  const bool areWalls = std::ranges::all_of(faces, [&](const TopoDS_Face& face) {
    const SurfaceForm form = FormOf(face);
    return form.kind == SurfaceKind::Cylinder && form.frame.Direction().IsParallel(along, SameDirection);
  });
  const gp_Vec way(motion.TranslationPart());
  return areWalls ? ShiftBy(way - gp_Vec(along) * way.Dot(along)) : motion;
}

// The way of a flat face without what only slides it along itself.
gp_Trsf AcrossPlane(const TopoDS_Face& face, const gp_Trsf& motion) {
  const gp_Vec normal(OutwardNormal(face, InnerParameter(face)));
  const gp_Trsf across = ShiftBy(normal * (normal * gp_Vec(motion.TranslationPart())));
  return across;
}

bool Slides(const TopoDS_Face& face, const gp_Trsf& motion) {
  return gp_Pnt(motion.TranslationPart()).Distance(AcrossPlane(face, motion).TranslationPart()) >= LengthTolerance;
}

// The planes of flat faces that shift; nothing when these are too many, or others shift as well.
FaceGroups PlanesOf(const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion) {
  constexpr size_t FEW = 3;
  FaceGroups planes;
  for (const TopoDS_Face& face : faces) {
    if (motion.Form() != gp_Translation || FormOf(face).kind != SurfaceKind::Plane) return {};
    const auto known = std::ranges::find_if(planes, [&](const auto& plane) { return OnSameSurface(face, plane[0]); });
    known == planes.end() ? planes.push_back({face}) : known->push_back(face);
    if (planes.size() > FEW) return {};
  }
  return planes;
}

// Whether none of the planes takes anything along that others meet: then each goes its way as if it were alone.
bool AreApart(const TopoDS_Shape& solid, const FaceGroups& planes) {
  if (planes.size() < 2) return false;
  const FaceChanges changes(solid);
  std::map<int, size_t> takenBy;
  for (size_t i = 0; i < planes.size(); i++) {
    std::vector<int> taken;
    const auto take = [&](int face) {
      if (takenBy.try_emplace(face, i).second) taken.push_back(face);
      return takenBy[face] == i;
    };
    for (const TopoDS_Face& face : planes[i])
      if (const int index = changes.graph.FindFace(face); index < 0 || !take(index)) return false;
    for (size_t next = 0; next < taken.size(); next++)
      for (int link : changes.graph.LinksOf(taken[next]))
        if (changes.IsNearlySmooth(link) && !take(changes.graph.Across(link, taken[next]))) return false;
  }
  return std::ranges::none_of(takenBy, [&](const auto& each) {
    return std::ranges::any_of(changes.graph.NeighboursOf(each.first), [&](int face) {
      const auto beside = takenBy.find(face);
      return beside != takenBy.end() && beside->second != each.second;
    });
  });
}

// Some faces with the way that they are to go.
struct FacesOnTheirWay {
  const TopoDS_Shape& solid;
  const std::vector<TopoDS_Face>& faces;
  const gp_Trsf& motion;
  const bool onlyOrderly;
  const std::vector<BevelToKeep>& bevels;
  const FaceGroups planes;  // see PlanesOf
  const bool areApart;
  const Stage stage;
  std::optional<KernelFailure> refusal;  // of all faces together

  // Does the same to what became of the solid.
  KernelResult GoOn(KernelResult result, const gp_Trsf& way, const std::vector<TopoDS_Face>& those,
                    bool orderly) const {
    const BRepTools_History steps = *result.history;
    const std::vector<TopoDS_Face> now = ImagesOf(those, steps);
    if (std::ranges::any_of(now, [](const TopoDS_Face& face) { return !TopExp_Explorer(face, TopAbs_VERTEX).More(); }))
      throw KernelFailure("A face has lost its border.", {those.begin(), those.end()});
    result.Then(MoveFaces(result.shape, now, way, orderly, ImagesOf(bevels, steps)));
    return result;
  }
};

using Result = std::optional<KernelResult>;

Result OrderlyFirst(FacesOnTheirWay& move) {
  constexpr int Many = 100;  // to sort them all out at once would take seconds
  if (move.onlyOrderly || !(move.areApart || (move.planes.size() > 1 && FaceGraph(move.solid).NbFaces() > Many)))
    return {};
  return MoveFaces(move.solid, move.faces, move.motion, true, move.bevels);
}

Result Together(FacesOnTheirWay& move) {
  const auto slides = [&](const auto& plane) { return Slides(plane[0], move.motion); };
  const bool goesAcross = std::ranges::none_of(move.planes, slides);  // else that way is tried by itself
  try {
    return ChangeInStages(move.solid, {{move.faces}, move.bevels, {.mayCross = goesAcross}}, move.stage, 1,
                          move.onlyOrderly);
  } catch (const KernelFailure& refusal) {
    move.refusal = refusal;
    throw;
  }
}

// A plane is the same wherever it slides along itself: neighbours that cannot follow that way may follow what is left.
Result OneByOne(FacesOnTheirWay& move) {
  const bool isOne = move.planes.size() == 1;
  if (move.planes.empty() || (isOne && (IsSkin(move.solid) || !Slides(move.planes[0][0], move.motion)))) return {};
  KernelResult result{move.solid};
  for (const std::vector<TopoDS_Face>& plane : move.planes)  // the rest of the way is that of the others
    result = move.GoOn(result, AcrossPlane(plane[0], move.motion), plane, true);
  return result;
}

Result InPart(FacesOnTheirWay& move) {
  return move.areApart ? std::nullopt : MoveInPart(move.solid, move.faces, move.motion, move.bevels);
}

// A bore may have cut a flat side in two. Where a round runs along both pieces, it can only follow them together.
Result WithOtherPieces(FacesOnTheirWay& move) {
  if (move.areApart) return {};
  const FaceGraph graph(move.solid);
  std::vector<TopoDS_Face> all = move.faces;
  for (const int piece : PiecesBehindRounds(graph, NumbersOf(graph, move.faces))) all.push_back(graph.Face(piece));
  if (all.size() == move.faces.size()) return {};
  return MoveFaces(move.solid, all, move.motion, move.onlyOrderly, move.bevels);
}

// With the round faces that run on smoothly from them.
std::vector<TopoDS_Face> WithRoundsBeside(const TopoDS_Shape& solid, std::vector<TopoDS_Face> faces) {
  const FaceGraph graph(solid);
  std::set<int> known = NumbersOf(graph, faces);
  for (const int face : std::set(known)) {
    if (face < 0) continue;
    for (const int other : SmoothlyBeside(graph, face))
      if (known.insert(other).second) faces.push_back(graph.Face(other));
  }
  return faces;
}

// What the face or a round or bevel beside it touches in a corner, as the flat of a flange does the lens above it.
Result WithCornersParted(FacesOnTheirWay& move) {
  if (move.areApart) return {};
  std::vector<TopoDS_Face> beside = WithRoundsBeside(move.solid, move.faces);
  for (const BevelToKeep& bevel : move.bevels) std::ranges::copy(bevel.faces, std::back_inserter(beside));
  const KernelResult parted = WithTouchingCornersParted(move.solid, beside);
  if (parted.shape.IsSame(move.solid)) return {};
  return move.GoOn(parted, move.motion, move.faces, move.onlyOrderly);
}

// Flat sides that hardly bend against a flat face that moves across itself: their border slides many times as far.
std::vector<TopoDS_Face> ShallowSides(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                      const gp_Trsf& motion) {
  constexpr double LEAST = 1.5 * std::numbers::pi / 180, MOST = 8 * std::numbers::pi / 180;
  std::vector<TopoDS_Face> sides;
  if (motion.Form() != gp_Translation) return sides;
  const FaceGraph graph(solid);
  for (const TopoDS_Face& face : faces) {
    const int own = graph.FindFace(face);
    const gp_Vec across(AcrossPlane(face, motion).TranslationPart());
    if (own < 0 || !IsFlat(face) || across.Magnitude() < LengthTolerance) continue;
    for (const auto [link, side] : graph.Around(own))
      if (side >= 0 && IsFlat(graph.Face(side))) {
        const double bend = std::abs(BendAt(graph, link));
        if (bend > LEAST && bend < MOST) sides.push_back(graph.Face(side));
      }
  }
  return sides;
}

Result UpToFreeForms(FacesOnTheirWay& move) {
  if (move.areApart || move.onlyOrderly) return {};
  return MoveUpToFreeForms(move.solid, move.faces, move.motion, move.bevels);
}

constexpr Way<FacesOnTheirWay> WAYS[] = {
    {"orderly before sorting out", "several planes, or a large solid: first without what costs the whole body",
     OrderlyFirst},
    {"together", "all faces at once", Together},
    {"plane by plane", "one plane after the other, across itself only", OneByOne},
    {"in a part", "in a part of the solid where nothing holds the faces, as beside a groove", InPart},
    {"with other pieces", "with what a bore has cut off from the side", WithOtherPieces},
    {"corners parted", "what the faces touch in a corner stays where it is", WithCornersParted},
    {"up to free forms", "free forms that touch the side in a part of their border stay", UpToFreeForms},
};

KernelResult Move(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion,
                  bool onlyOrderly, const std::vector<BevelToKeep>& bevels) {
  if (LeavesNothing(solid, faces, motion)) throw KernelFailure(ZavRefusal::NothingIsLeft, {faces.begin(), faces.end()});
  const FaceGroups planes = PlanesOf(faces, motion);
  const Stage stage = [&](Reintersection& work, const FaceGroups& groups, double from, double to) {
    const std::vector<TopoDS_Face>& moving = groups.front();
    const gp_Trsf step = ShareOf(motion, to) * ShareOf(motion, from).Inverted();
    const auto together = IsRigid(step) ? std::make_shared<const gp_Trsf>(step) : nullptr;
    NewSurfaces moved;
    std::set<int> whole = work.WhollyMoved(moving);
    whole.merge(PatchesThatGoAlong(work, moving, step));
    for (const TopoDS_Face& face : moving) {
      const int index = work.FaceOf(face);
      if (!whole.contains(index) && StaysInPlace(face, work.changes.OldSheetOf(index), step)) continue;
      TopLoc_Location location;
      const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, location);
      Handle(Geom_Surface)& next = moved.For({surface, location});
      if (next.IsNull()) next = Handle(Geom_Surface)::DownCast(surface->Transformed(step * location.Transformation()));
      work.changes.Set(index, {{next, {}}, [step](const gp_Pnt& p) { return p.Transformed(step); }, true, together});
    }
    for (int face : whole)
      for (int link : work.changes.graph.LinksOf(face))
        if (work.changes.Link(link).second < 0) work.changes.TakeBorderAlong(link);
  };
  if (HasNoRoomAhead(solid, faces, motion, bevels))
    throw KernelFailure(ZavRefusal::NoRoomAhead, {faces.begin(), faces.end()});
  FacesOnTheirWay move{solid, faces, motion, onlyOrderly, bevels, planes, AreApart(solid, planes), stage, {}};
  if (const Result result = FirstOf(WAYS, move)) return *result;
  if (const std::vector<TopoDS_Face> sides = ShallowSides(solid, faces, motion); !move.areApart && !sides.empty())
    throw KernelFailure("The border with a side that hardly bends there would slide too far.",
                        {sides.begin(), sides.end()});
  throw move.refusal.value_or(KernelFailure("The faces cannot move.", {faces.begin(), faces.end()}));
}

}  // namespace

std::vector<BevelToKeep> ImagesOf(std::vector<BevelToKeep> bevels, const BRepTools_History& steps) {
  for (BevelToKeep& bevel : bevels)
    for (std::vector<TopoDS_Face>* part : {&bevel.faces, &bevel.sides[0], &bevel.sides[1]})
      *part = ImagesOf(*part, steps);
  return bevels;
}

std::set<int> NumbersOf(const FaceGraph& graph, const std::vector<BevelToKeep>& bevels) {
  std::set<int> numbers;
  for (const BevelToKeep& bevel : bevels) numbers.merge(NumbersOf(graph, bevel.faces));
  return numbers;
}

KernelResult MoveFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion,
                       bool onlyOrderly, const std::vector<BevelToKeep>& bevels) {
  gp_Trsf landing = AcrossWalls(faces, AsShift(faces, motion));
  if (const gp_Vec way = landing.TranslationPart(); landing.Form() == gp_Translation)
    landing.SetTranslationPart(way + ToLanding(solid, faces, way));
  return (WorkTask("MoveFaces") << solid << faces << landing << onlyOrderly << bevels).Answer([&] {
    return Move(solid, faces, landing, onlyOrderly, bevels);
  });
}

KernelResult OffsetFaces(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& given, bool mayFallApart,
                         bool onlyOrderly, const std::vector<BevelToKeep>& bevels) {
  std::vector<FacesToOffset> offsets = given;
  if (given.size() == 1 && AreOnOnePlane(given[0].faces)) {
    const FaceGraph graph(solid);  // the given face may be turned
    const int face = graph.FindFace(given[0].faces[0]);
    const gp_Vec outwards(PlaneNear(face < 0 ? given[0].faces[0] : graph.Face(face)).Axis().Direction());
    if (!mayFallApart && !IsSkin(solid)) {  // a move along its normal
      const gp_Trsf motion = ShiftBy(outwards * given[0].distance);
      return MoveFaces(solid, given[0].faces, motion, onlyOrderly, bevels);
    }
    offsets[0].distance += outwards * ToLanding(solid, given[0].faces, outwards * given[0].distance);
  }
  FaceGroups groups;
  for (const FacesToOffset& offset : offsets) groups.push_back(offset.faces);
  const Stage stage = [&](Reintersection& work, const FaceGroups& growing, double from, double to) {
    NewSurfaces grown;
    for (size_t i = 0; i < offsets.size(); i++)
      for (const TopoDS_Face& face : growing[i]) {
        const int index = work.FaceOf(face);
        const Sheet old = work.changes.OldSheetOf(index);
        // A single face may come forward, whatever side of it the material is on: the solid knows.
        const bool turned = work.changes.graph.Face(index).Orientation() == TopAbs_REVERSED;
        const double growth = (turned ? from - to : to - from) * offsets[i].distance;
        Handle(Geom_Surface)& next = grown.For(work.changes.SupportOf(index), growth);
        if (next.IsNull()) next = GrownSurface(old.Surface(), growth, FaceRange(face).At(0.5, 0.5));
        const auto carry = [old, growth](const gp_Pnt& p) {
          return p.Translated(gp_Vec(old.FootOf(p, {}).normal) * growth);
        };
        work.changes.Set(index, {{next, {}}, carry, true, {}});
      }
  };
  return ChangeInStages(solid, {groups, bevels, {.mayFallApart = mayFallApart}}, stage, 1, onlyOrderly);
}

KernelResult OffsetFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, double distance) {
  return OffsetFaces(solid, {{faces, distance}});
}

// Where points of a surface go on the one that takes its place: to the nearest ones. High above a bent one, neighbours
// may be nearest to places far apart; so those of a plane go straight up or down.
static std::function<gp_Pnt(const gp_Pnt&)> OntoSheet(const Sheet& old, const Sheet& next, const gp_Pnt2d& middle) {
  const auto nearest = [next, middle](const gp_Pnt& p) { return next.FootOf(p, middle).point; };
  if (old.Type() != GeomAbs_Plane || next.Type() == GeomAbs_Plane) return nearest;
  return [=, up = old.Adaptor().Plane().Axis().Direction()](const gp_Pnt& p) {
    const CurvePiece line{new Geom_Line(p, up), 0, 1};
    return MeetingPoint(p, {{&next, middle}}, {&line}).value_or(nearest(p));
  };
}

// A ball with its poles beside the face that it is to hold: no border may go around one.
static Sheet WithPolesAside(const Sheet& sheet, const TopoDS_Face& face) {
  if (sheet.Type() != GeomAbs_Sphere) return sheet;
  const gp_Sphere ball = sheet.Adaptor().Sphere();
  const gp_Vec out(ball.Location(), InnerPoint(face));
  const gp_Dir old = ball.Position().Direction();
  if (out.Magnitude() < LengthTolerance || std::abs(gp_Dir(out).Dot(old)) < std::numbers::sqrt2 / 2) return sheet;
  gp_Ax3 axes(ball.Location(), gp_Ax2(ball.Location(), out).XDirection(), out);
  if (!ball.Direct()) axes.YReverse();
  return Sheet(new Geom_SphericalSurface(axes, ball.Radius()));
}

KernelResult ReplaceSurfaces(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, bool closesGaps,
                             bool onlyOrderly, const std::vector<BevelToKeep>& bevels) {
  FaceGroups groups;
  for (const SurfaceChange& change : changes) groups.push_back({change.face});
  const Stage stage = [&](Reintersection& work, const FaceGroups& those, double, double) {
    std::map<const Geom_Surface*, Sheet> sheetOf;  // halves of one surface stay on one
    std::map<const Geom_Surface*, Handle(Geom_Surface)> turnedOf;
    for (size_t i = 0; i < changes.size(); i++)
      for (const TopoDS_Face& face : those[i]) {
        const int index = work.FaceOf(face);
        if (changes[i].surface.IsNull()) throw KernelFailure("There is no surface for the face.", {face});
        const gp_Pnt2d inside = InnerParameter(face);
        const auto asGiven = [&] { return Sheet(changes[i].surface); };
        const Sheet sheet = changes[i].keepsParameters
                                ? asGiven()
                                : sheetOf.try_emplace(changes[i].surface.get(), WithPolesAside(asGiven(), face))
                                      .first->second;
        if (changes[i].keepsParameters) {
          const auto carry = [old = work.changes.OldSheetOf(index), sheet, inside](const gp_Pnt& p) {
            const gp_Pnt2d at = old.FootOf(p, inside).parameter;
            return sheet.Surface()->Value(at.X(), at.Y());
          };
          work.changes.Set(index, {{sheet.Surface(), {}}, carry, false, {}});
          continue;
        }
        const Sheet::Foot foot = sheet.FootOf(PointAt(face, inside), {});
        const bool turned =
            (OutwardNormal(face, inside).Dot(foot.normal) < 0) != (face.Orientation() == TopAbs_REVERSED);
        Handle(Geom_Surface)& other = turnedOf[changes[i].surface.get()];
        if (turned && other.IsNull()) other = sheet.Surface()->UReversed();
        const Sheet next(turned ? other : sheet.Surface());
        gp_Pnt2d middle = foot.parameter;
        if (turned) middle.SetX(sheet.Surface()->UReversedParameter(middle.X()));
        const auto carry =
            changes[i].carry ? changes[i].carry : OntoSheet(work.changes.OldSheetOf(index), next, middle);
        work.changes.Set(index, {{next.Surface(), {}}, carry, false, {}});
      }
  };
  return ChangeInStages(solid, {groups, bevels, {.closesGaps = closesGaps}}, stage, SHORTEST_STAGE,
                        onlyOrderly);  // all at once
}

}  // namespace kernel
