#include "RoomAheadKernel.h"

#include <BRepPrimAPI_MakePrism.hxx>

#include "Cells.h"
#include "CollisionKernel.h"
#include "FacePatches.h"
#include "GainKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"
#include "SolidLocator.h"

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
  for (const int border : _Graph.LinksOf(next))
    if (const int other = _Graph.Across(border, next);
        other >= 0 && other != face && IsFlat(_Graph.Face(other)) && KindOfEdge(_Graph, border) == EdgeKind::Smooth)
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

}  // namespace kernel
