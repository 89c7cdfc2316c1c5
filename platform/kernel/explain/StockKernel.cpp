/*
 * Proposes simple solids that a given solid may have been cut from: a block, a pad, a turned shaft
 * or a hull. BlockAround squares a block to the flat faces, StockOf weighs pads and shafts against
 * it by the area of the faces that lie on their surface, and OutlineStockOf takes the smallest
 * hull of a few views. Whether a candidate holds the solid is judged by the sample points of
 * PlacesOn. Those points start with one per face in the order of the graph, and StockOf relies on
 * that order to match points with areas.
 */
#include "StockKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <Bnd_Box.hxx>

#include "FaceRange.h"
#include "ProfilesKernel.h"
#include "RevolutionsKernel.h"
#include "ShapeBasics.h"
#include "SilhouetteKernel.h"
#include "SurfaceFormKernel.h"
#include "WallRingsKernel.h"
#include "WeighedDirections.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

// WallDirections puts the directions with the most wall area first, so the hulls tried are those
// along the most important walls.
constexpr int MostViews = 3;

struct Block {
  Prism prism;
  bool isTight;  // a flat face of the solid lies on every side
};

// The heaviest flat normal becomes the height of the block. Directions and planes come from the
// graph but the extent from the solid, so both must be in the same place. Without a flat face
// there is no block.
std::optional<Block> BlockAround(const TopoDS_Shape& solid, const FaceGraph& graph) {
  std::vector<WeighedDirection> normals;
  std::vector<gp_Ax3> planes;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    const SurfaceForm form = FormOf(graph.Face(face));
    if (form.kind != SurfaceKind::Plane) continue;
    planes.push_back(form.frame);
    Weigh(normals, form.frame.Direction(), MeasureArea(graph.Face(face)).amount);
  }
  if (normals.empty()) return {};
  std::ranges::stable_sort(
      normals, [](auto& a, auto& b) { return a.weight > b.weight * (1 + 1e-9); });  // the same for a turned solid
  const gp_Dir up = normals[0].direction;
  // The heaviest normal square to the height fixes the sides. If there is none, gp_Ax3 chooses the
  // X direction itself, and the sides follow no face.
  const auto beside = std::ranges::find_if(
      normals, [&](const gp_Dir& normal) { return normal.IsNormal(up, SmoothAngle); }, &WeighedDirection::direction);
  const gp_Ax3 frame = beside == normals.end() ? gp_Ax3(gp::Origin(), up) : gp_Ax3(gp::Origin(), up, beside->direction);

  gp_Trsf into;
  into.SetTransformation(frame);
  const Bnd_Box box = BoxOf(solid.Moved(into));
  // Three lower bounds come first, then three upper ones, so side % 3 is the axis: side 4 is the
  // upper bound along axes[1].
  std::array<double, 6> at;
  box.Get(at[0], at[1], at[2], at[3], at[4], at[5]);
  const std::array<gp_Dir, 3> axes{frame.XDirection(), frame.YDirection(), frame.Direction()};
  bool isTight = true;
  for (int side = 0; side < 6; ++side) {
    const auto holds = [&](const gp_Ax3& plane) {
      return plane.Direction().IsParallel(axes[side % 3], SmoothAngle) &&
             std::abs(Along(plane.Location(), axes[side % 3]) - at[side]) <= 2 * LengthTolerance;
    };
    const auto plane = std::ranges::find_if(planes, holds);
    // A side without a flat face keeps the bound of the box. Otherwise the place of the plane
    // replaces it, which is free of the slack that a bounding box may have.
    if (plane == planes.end())
      isTight = false;
    else
      at[side] = Along(plane->Location(), axes[side % 3]);
  }
  // The frame sits at the origin, so bounds along its axes add up to a point directly. corner(3,
  // 1) is the highest x with the lowest y, at the bottom.
  const auto corner = [&](int x, int y) {
    return gp_Pnt(axes[0].XYZ() * at[x] + axes[1].XYZ() * at[y] + axes[2].XYZ() * at[2]);
  };
  BRepBuilderAPI_MakePolygon base(corner(0, 1), corner(3, 1), corner(3, 4), corner(0, 4), true);
  return Block{{FlatFaceIn(base.Wire()), up, at[5] - at[2]}, isTight};
}

// Where a point lies: -1 within, 0 on the surface, 1 outside. Flat profiles tell it far sooner than solids.
auto LocateIn(const Prism& prism) {
  // The prism is held by reference and must outlive the returned function.
  return [&prism](const gp_Pnt& point) {
    return prism.Locate(point) != Prism::Apart ? 0 : prism.Holds(point) ? -1 : 1;
  };
}
}  // namespace

// Swings a point about the axis into the half plane of the profile and asks there. With the axis
// along z and the profile on the side of +x, the point (0, 3, 4) has its foot at (0, 0, 4) and is
// looked up at (3, 0, 4). The inner point of the profile must not lie on the axis, since it gives
// the outward direction.
std::function<int(const gp_Pnt&)> LocateInTurned(const TopoDS_Face& profile, const gp_Ax1& axis) {
  const gp_Pnt inner = InnerPoint(profile);
  const auto footOf = [axis](const gp_Pnt& point) {
    return axis.Location().Translated(gp_Vec(axis.Direction()) * HeightOver(axis, point));
  };
  const gp_Dir outwards(gp_Vec(footOf(inner), inner));
  return [=, region = std::make_shared<const FlatRegion>(profile)](const gp_Pnt& point) {
    const gp_Pnt foot = footOf(point);
    return region->Locate(foot.Translated(gp_Vec(outwards) * foot.Distance(point)));
  };
}

std::vector<gp_Pnt> PlacesOn(const FaceGraph& graph) {
  std::vector<TopoDS_Face> faces;
  for (int face = 0; face < graph.NbFaces(); ++face) faces.push_back(graph.Face(face));
  const WorkTask task = WorkTask("PlacesOn") << faces;  // several recognisers ask
  if (const auto known = std::static_pointer_cast<std::vector<gp_Pnt>>(task.Kept())) return *known;
  std::vector<gp_Pnt> places;
  for (int face = 0; face < graph.NbFaces(); ++face) places.push_back(InnerPoint(graph.Face(face)));
  for (const FaceGraph::Link& link : graph.Links())
    for (const double fraction : {0.1, 0.3, 0.5, 0.7, 0.9}) places.push_back(PointAt(link.edge, fraction));
  // A curved face may bulge beyond its border, so it gets places from a grid too; those that fall
  // outside its trimmed area are dropped.
  for (int face = 0; face < graph.NbFaces(); ++face) {
    if (FormOf(graph.Face(face)).kind == SurfaceKind::Plane) continue;
    for (const gp_Pnt2d& at : FaceRange(graph.Face(face)).Grid({0.2, 0.4, 0.6, 0.8}))
      if (const gp_Pnt place = PointAt(graph.Face(face), at); LocateInFace(graph.Face(face), place) < 0)
        places.push_back(place);
  }
  task.Keep(std::make_shared<std::vector<gp_Pnt>>(places));
  return places;
}

std::optional<Stock> StockOf(const TopoDS_Shape& solid, const FaceGraph& graph) {
  const std::optional<Block> block = BlockAround(solid, graph);
  if (!block) return {};
  const std::vector<gp_Pnt> points = PlacesOn(graph);
  std::vector<double> areas;  // of the faces, of which a stock has some already
  for (int face = 0; face < graph.NbFaces(); ++face) areas.push_back(MeasureArea(graph.Face(face)).amount);
  struct Offer {
    TopoDS_Shape solid;
    double area;
  };
  // The inner point speaks for the whole face: its area counts in full or not at all.
  const auto areaOn = [&](const auto& locate) {
    double area = 0;
    for (size_t face = 0; face < areas.size(); ++face)
      if (locate(points[face]) == 0) area += areas[face];
    return area;
  };
  // A pad or shaft must have about as much of the surface as the block has, or it is not offered.
  const double least = areaOn(LocateIn(block->prism)) * (1 - ExactVolume);
  std::vector<Offer> offers;
  // The solid is made last, once the cheaper tests on points have passed.
  const auto offer = [&](const auto& locate, const auto& makeSolid) {
    const double area = areaOn(locate);
    const auto isOutside = [&](const gp_Pnt& point) { return locate(point) > 0; };
    if (area >= least && std::ranges::none_of(points, isOutside)) offers.push_back({makeSolid(), area});
  };
  for (const WallDirection& along : WallDirections(graph)) {
    std::vector<Extrusion> pads = OuterPads(graph, along.direction);
    for (Extrusion& ring : WallRings(graph, along.direction))
      if (ring.adds) pads.push_back(std::move(ring));
    for (const Extrusion& pad : pads) {
      const Prism prism{FlatFaceIn(ProfileOf(pad)), pad.direction, pad.depth};
      if (prism.profile.IsNull()) continue;
      const bool isBlock = std::abs(prism.Volume() - block->prism.Volume()) <= ExactVolume * block->prism.Volume();
      // When the block is tight, a pad gets through only if its volume equals that of the block;
      // otherwise any pad may compete.
      if (isBlock || !block->isTight) offer(LocateIn(prism), [&] { return prism.Solid(); });
    }
  }
  if (!block->isTight)
    for (const Revolution& shaft : RecogniseRevolutions(graph)) {
      const TopoDS_Face profile = SoundFaceIn(ProfileOf(shaft));
      if (shaft.adds && !profile.IsNull())
        offer(LocateInTurned(profile, shaft.axis), [&] {
          // Turning widens tolerances of the profile, which may be edges of the solid.
          return BRepPrimAPI_MakeRevol(BRepBuilderAPI_Copy(profile).Shape(), shaft.axis).Shape();
        });
    }
  if (offers.empty()) return Stock{block->prism.Solid(), block->prism};
  // The last of the best ones.
  std::reverse(offers.begin(), offers.end());
  // Areas within ExactVolume of each other count as equal, and max_element keeps the first of
  // equals. After the reversal, that is the one found last. The prism stays empty here, which
  // tells this stock from a plain block.
  return Stock{std::ranges::max_element(
                   offers, [](const Offer& a, const Offer& b) { return a.area < b.area * (1 - ExactVolume); })
                   ->solid,
               {}};
}

std::optional<Stock> BlockStockOf(const TopoDS_Shape& part, const FaceGraph& graph) {
  const std::optional<Block> block = BlockAround(part, graph);
  if (!block) return {};
  return Stock{block->prism.Solid(), block->prism};
}

std::optional<Stock> OutlineStockOf(const TopoDS_Shape& solid, const FaceGraph& graph, double largest) {
  std::optional<Prism> smallest;
  int views = 0;
  for (const WallDirection& along : WallDirections(graph)) {
    // A direction that yields no hull uses up a view as well.
    if (++views > MostViews) break;
    const std::optional<Prism> hull = HullAlong(solid, along.direction);
    if (hull && (!smallest || hull->Volume() < smallest->Volume())) smallest = hull;
  }
  // The volume is compared before the places are tested. If the smallest hull fails either test,
  // no larger one is tried instead.
  if (!smallest || smallest->Volume() > largest) return {};
  const auto isOutside = [&](const gp_Pnt& place) { return !smallest->Holds(place); };
  if (std::ranges::any_of(PlacesOn(graph), isOutside)) return {};
  return Stock{smallest->Solid(), smallest};
}

}  // namespace kernel
