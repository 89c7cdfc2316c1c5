#include "WallsSpaceKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRep_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <gp_Quaternion.hxx>
#include <numbers>

#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// With room on all sides.
struct Layer {
  gp_Ax2 place;  // on its ground
  double reach, height;

  TopoDS_Shape Solid() const {
    const gp_Vec aside = (gp_Vec(place.XDirection()) + gp_Vec(place.YDirection())) * -reach;
    return BRepPrimAPI_MakeBox(place.Translated(aside), 2 * reach, 2 * reach, height).Solid();
  }
  bool HasOnSide(const gp_Pnt& point) const {
    const gp_Vec off(place.Location(), point);
    return std::max(std::abs(off.Dot(place.XDirection())), std::abs(off.Dot(place.YDirection()))) >
           reach - LengthTolerance;
  }
  // Places on those faces of a cell that lie at a height.
  std::vector<std::pair<TopoDS_Face, gp_Pnt>> LevelsOf(const TopoDS_Shape& cell, double at) const {
    std::vector<std::pair<TopoDS_Face, gp_Pnt>> levels;
    for (TopExp_Explorer it(cell, TopAbs_FACE); it.More(); it.Next()) {
      const TopoDS_Face& face = TopoDS::Face(it.Current());
      const gp_Pnt inside = PointAt(face, InnerParameter(face));
      if (std::abs(gp_Vec(place.Location(), inside).Dot(place.Direction()) - at) < Precision::Confusion())
        levels.emplace_back(face, inside);
    }
    return levels;
  }
};

// All of a neighbour's surface within the layer; null for those that end somewhere.
TopoDS_Face WholeWall(const Sheet& wall, const Layer& layer) {
  const double far = 1.5 * layer.reach + layer.height;
  const Sheet::Foot middle = wall.FootOf(layer.place.Location(), {});
  if (wall.Type() == GeomAbs_Plane)
    return BRepBuilderAPI_MakeFace(gp_Pln(middle.point, middle.normal), -far, far, -far, far);
  if (wall.Type() != GeomAbs_Cylinder) return {};
  const double along = middle.parameter.Y();
  return BRepBuilderAPI_MakeFace(wall.Surface(), 0, 2 * std::numbers::pi, along - far, along + far,
                                 Precision::Confusion());
}

struct Surrounded {
  std::vector<int> pieces;  // of the face
  std::vector<int> walls;   // one on each surface
};

// Whether the surface beside a link touches the plane of a face there, as that of a round does that runs on from it or
// turns back over it: it does not bound the layer.
bool Touches(FaceChanges& changes, int link) {
  return changes.IsSmooth(link) || std::abs(BendAt(changes.graph, link)) > std::numbers::pi - SmoothAngle;
}

// Nothing where something else moves beside them, or a surface touches them.
std::optional<Surrounded> SurroundingsOf(FaceChanges& changes, int face) {
  Surrounded found{{face}, {}};
  const auto faceOf = [&](int index) { return changes.graph.Face(index); };
  for (size_t i = 0; i < found.pieces.size(); i++)
    for (int link : changes.graph.LinksOf(found.pieces[i])) {
      const int beside = changes.graph.Across(link, found.pieces[i]);
      if (beside < 0) return {};
      const bool moves = changes.Of(beside) != nullptr;
      if (moves ? !OnSameSurface(faceOf(beside), faceOf(face)) : Touches(changes, link)) return {};
      std::vector<int>& all = moves ? found.pieces : found.walls;
      const auto isKnown = [&](int other) {
        return moves ? other == beside : OnSameSurface(faceOf(other), faceOf(beside));
      };
      if (std::ranges::none_of(all, isKnown)) all.push_back(beside);
    }
  return found;
}

}  // namespace

std::optional<SweptPrism> SpaceBetweenWalls(FaceChanges& changes, int index) {
  constexpr size_t MOST = 20;  // walls: all of them are cut by each other
  const TopoDS_Face& face = changes.graph.Face(index);
  const gp_Trsf& motion = *changes.Of(index)->motion;
  const gp_Pnt inside = PointAt(face, InnerParameter(face));
  const gp_Dir outwards = OutwardNormal(face, inside);
  const double way = gp_Vec(motion.TranslationPart()).Dot(outwards), height = std::abs(way);
  const std::optional<Surrounded> around = SurroundingsOf(changes, index);
  if (!motion.GetRotation().IsEqual(gp_Quaternion()) || height < LengthTolerance || !around ||
      around->walls.size() > MOST)
    return {};

  Bnd_Box box;
  for (int piece : around->pieces) box.Add(BoxOf(changes.graph.Face(piece)));
  const Layer layer{gp_Ax2(inside, way > 0 ? outwards : outwards.Reversed()),
                    std::sqrt(box.SquareExtent()) + 4 * height, height};
  std::vector<TopoDS_Shape> parts = {layer.Solid()};
  for (int wall : around->walls) {
    parts.push_back(WholeWall(changes.OldSheetOf(wall), layer));
    if (parts.back().IsNull()) return {};
  }
  const auto liesOnFace = [&](const auto& level) {
    return std::ranges::any_of(around->pieces,
                               [&](int piece) { return LocateInFace(changes.graph.Face(piece), level.second) < 0; });
  };
  std::vector<TopoDS_Shape> cells;
  for (TopExp_Explorer it(GeneralFuse(parts).shape, TopAbs_SOLID); it.More(); it.Next()) {
    if (std::ranges::none_of(layer.LevelsOf(it.Current(), 0), liesOnFace)) continue;
    for (TopExp_Explorer corner(it.Current(), TopAbs_VERTEX); corner.More(); corner.Next())
      if (layer.HasOnSide(BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())))) return {};
    cells.push_back(it.Current());
  }
  if (cells.empty()) return {};
  SweptPrism swept{{Join(cells).shape, way > 0 ? BooleanKind::Union : BooleanKind::Difference}, {}, {}};
  for (const auto& [end, point] : layer.LevelsOf(swept.space.region, height)) swept.next.Bind(face, end);
  return swept;
}

}  // namespace kernel
