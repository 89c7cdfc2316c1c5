#include "FoldsKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <numbers>

#include "CompoundKernel.h"
#include "DriftKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "OneSurface.h"
#include "PartedSolidKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

struct Fold {
  TopoDS_Edge edge;
  TopoDS_Face faces[2];
};

// Edges between two of the faces along which these lie back on each other, or open by a little; without those between
// borders that are as before on both.
std::vector<Fold> FoldsOf(const std::vector<TopoDS_Face>& faces, const TopTools_MapOfShape& oldBorders = {},
                          double open = 1e-3) {
  TopTools_IndexedDataMapOfShapeListOfShape around;
  const auto add = [&](bool areOld) {
    for (const TopoDS_Face& face : faces)
      for (const TopoDS_Shape& wire : EachPart(face)) {
        if (oldBorders.Contains(wire) != areOld) continue;
        for (const TopoDS_Shape& edge : EachPart(wire))
          if (const int place = areOld ? around.FindIndex(edge) : around.Add(edge, {})) around(place).Append(face);
      }
  };
  add(false);
  bool hasBoth = true;
  for (int i = 1; i <= around.Extent() && hasBoth; i++) hasBoth = around(i).Extent() > 1;
  if (!hasBoth) add(true);
  std::vector<Fold> folds;
  for (int i = 1; i <= around.Extent(); i++) {
    const TopoDS_Edge& edge = TopoDS::Edge(around.FindKey(i));
    if (around(i).Extent() != 2 || BRep_Tool::Degenerated(edge)) continue;
    const TopoDS_Face &first = TopoDS::Face(around(i).First()), &second = TopoDS::Face(around(i).Last());
    if (std::abs(BendAt(edge, first, second, ParameterAt(edge, 0.5))) > std::numbers::pi - open)
      folds.push_back({edge, {first, second}});
  }
  return folds;
}

// The planes that a round led into before, but for the one that the wall lies on. As they look out of the solid.
std::vector<gp_Pln> OtherSidesOf(const FaceGraph& before, const TopoDS_Face& round, const TopoDS_Face& wall) {
  std::vector<gp_Pln> sides;
  for (int face = 0; face < before.NbFaces(); face++) {
    if (!OnSameSurface(before.Face(face), round)) continue;
    for (const auto [link, other] : before.Around(face)) {
      if (other < 0 || KindOfEdge(before, link) != EdgeKind::Smooth) continue;
      const TopoDS_Face& side = before.Face(other);
      if (!IsFlat(side) || OnSameSurface(side, wall)) continue;
      const gp_Pnt inside = InnerPoint(side);
      sides.emplace_back(inside, OutwardNormal(side, inside));
    }
  }
  return sides;
}

double RadiusOf(const TopoDS_Face& round) {
  const SurfaceForm form = FormOf(round);
  return form.kind == SurfaceKind::Torus ? form.minorRadius : form.radius;
}

// The layer beside a wall, in front of it or behind it. Nothing beside others than flat and cylindrical ones.
TopoDS_Shape LayerBeside(const TopoDS_Face& wall, double width) {
  const gp_Pnt inside = InnerPoint(wall);
  const gp_Dir out = OutwardNormal(wall, inside);
  const BRepAdaptor_Surface surface(wall, false);
  if (surface.GetType() == GeomAbs_Plane) return BRepPrimAPI_MakePrism(wall, gp_Vec(out) * width).Shape();
  if (surface.GetType() != GeomAbs_Cylinder) return {};
  const FaceRange range(wall);
  const gp_Cylinder cylinder = surface.Cylinder();
  const gp_Pnt foot = surface.Value(range.u1, range.v1), head = surface.Value(range.u1, range.v2);
  const bool isPin = AwayFrom(cylinder.Axis(), inside).Dot(out) > 0;
  const gp_Vec across =
      AwayFrom(cylinder.Axis(), foot) * std::max(isPin ? width : -width, LengthTolerance - cylinder.Radius());
  const TopoDS_Wire section =
      BRepBuilderAPI_MakePolygon(foot, foot.Translated(across), head.Translated(across), head, true);
  const gp_Ax1 axis = cylinder.Direct() ? cylinder.Axis() : cylinder.Axis().Reversed();
  return BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(section).Face(), axis, range.u2 - range.u1).Shape();
}

// The part of such a layer that lies between the sides and, behind the wall, in the solid; in front of it, outside.
TopoDS_Shape LayerWithin(const TopoDS_Face& wall, double width, std::vector<gp_Pln> sides, const TopoDS_Shape& after) {
  const bool isInFront = width > 0;
  TopoDS_Shape space = LayerBeside(wall, width);
  const auto isEmpty = [&] { return space.IsNull() || !TopExp_Explorer(space, TopAbs_SOLID).More(); };
  for (gp_Pln& side : sides) {
    if (!isInFront) side.SetAxis(side.Axis().Reversed());
    if (!isEmpty()) space = Boolean(BooleanKind::Difference, space, SpaceAbove(side, after)).shape;
  }
  if (isEmpty()) return CompoundOf({});
  // Last, as it takes longest: little of a large wall is left by now.
  return Boolean(isInFront ? BooleanKind::Difference : BooleanKind::Intersection, space, after).shape;
}

// By wall and width: many rounds may end at one wall.
using KnownLayers = std::map<std::pair<Handle(Standard_Transient), double>, TopoDS_Shape>;

// What lies between a wall of the space and the round that it touches.
std::vector<TopoDS_Shape> SpaceBeside(const FaceGraph& before, const TopoDS_Shape& after, const Fold& fold, bool fills,
                                      KnownLayers& known) {
  std::vector<TopoDS_Shape> pieces;
  for (const int first : {0, 1}) {
    const TopoDS_Face &wall = fold.faces[first], &round = fold.faces[1 - first];
    const double radius = RadiusOf(round);
    if (IsFlat(round) || radius <= 0 || !pieces.empty()) continue;
    const std::vector<gp_Pln> sides = OtherSidesOf(before, round, wall);
    TopoDS_Shape ofOne;
    TopoDS_Shape& space = sides.empty() ? known[{wall.TShape(), radius}] : ofOne;
    if (space.IsNull()) space = LayerWithin(wall, fills ? radius : -radius, sides, after);
    for (const TopoDS_Shape& piece : EachSolid(space))
      if (BRepExtrema_DistShapeShape(piece, fold.edge).Value() < LengthTolerance) pieces.push_back(piece);
  }
  return pieces;
}

// As the ledge around the tip of a drilled hole, that gets longer with the change: it is meant.
bool HadFold(const FaceGraph& before, const Fold& fold, double open) {
  for (int link = 0; link < int(before.Links().size()); link++) {
    const FaceGraph::Link& edge = before.Links()[link];
    if (edge.second < 0) continue;
    const TopoDS_Face &one = before.Face(edge.first), &other = before.Face(edge.second);
    const bool isSame = (OnSameSurface(one, fold.faces[0]) && OnSameSurface(other, fold.faces[1])) ||
                        (OnSameSurface(one, fold.faces[1]) && OnSameSurface(other, fold.faces[0]));
    if (isSame && std::abs(BendAt(before, link)) > std::numbers::pi - open) return true;
  }
  return false;
}

}  // namespace

bool FoldsBack(const SolidChange& change) {
  const auto& [gone, come] = change.exchanged;
  if (FoldsOf(come, change.oldBorders).empty()) return false;
  return FoldsOf(come).size() > FoldsOf(gone).size();  // slits without width may move along
}

KernelResult WithoutFoldsBesideRounds(const TopoDS_Shape& before, const TopoDS_Shape& after, BooleanKind kind) {
  constexpr double Narrow = 0.6;  // radians: where the face began below or above the widest place of a round
  KernelResult result{after};
  const SolidChange change(before, after);
  std::vector<Fold> folds = FoldsOf(change.exchanged.come, change.oldBorders, Narrow);
  if (folds.empty()) return result;
  const FaceGraph graph(before);
  std::erase_if(folds, [&](const Fold& fold) { return HadFold(graph, fold, Narrow); });
  std::vector<TopoDS_Shape> spaces;
  KnownLayers known;
  for (const Fold& fold : folds)
    for (const TopoDS_Shape& space : SpaceBeside(graph, after, fold, kind == BooleanKind::Union, known))
      spaces.push_back(space);
  if (spaces.empty()) return result;
  const KernelResult filled = Boolean(kind, after, Join(spaces).shape);  // they may overlap
  const auto [gone, come] = FacesExchanged(after, filled.shape);
  const auto goesOn = [&](const TopoDS_Face& face) { return HasSurfaceOf(gone, face); };
  if (std::ranges::all_of(come, goesOn)) result.Then(filled);  // beside slanted walls a part stays open
  return result;
}

}  // namespace kernel
