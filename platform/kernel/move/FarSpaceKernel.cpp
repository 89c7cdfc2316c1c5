#include "FarSpaceKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <ranges>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SolidLocator.h"
#include "SurfaceFormKernel.h"
#include "UntangleKernel.h"

inline namespace kernel {

namespace {

enum class Way { Inwards, Outwards };

constexpr double LEAST = 1e-6;  // of the solid: what less of it is gained or lost does not count

bool Moves(FaceChanges& changes, int index, Way way) {
  const FaceChange& change = *changes.Of(index);
  if (!change.IsShift() || !changes.IsFlat(index)) return false;
  const TopoDS_Face& face = changes.graph.Face(index);
  const double rise = gp_Vec(change.motion->TranslationPart()).Dot(OutwardNormal(face, InnerParameter(face)));
  return way == Way::Inwards ? rise < 0 : rise > 0;
}

// Whether a neighbour leans, so that the face gets wider or narrower on its way. Else it runs into all that it takes
// or fills.
bool ChangesWidth(FaceChanges& changes, int index) {
  return std::ranges::any_of(changes.graph.NeighboursOf(index), [&](int other) {
    return other >= 0 && !changes.Of(other) && !RunsAlong(changes.OldSheetOf(other), *changes.Of(index)->motion);
  });
}

// Whether the straight way from a face to where it is now was filled, or else free all along: what was lost or gained
// there surely hangs on it.
bool HasStayedNearby(SolidLocator& solid, const TopoDS_Face& old, const TopoDS_Face& next, Way way) {
  constexpr int STEPS = 8;
  constexpr double NEAREST = 1e-3;  // of the way
  const gp_Pnt from = InnerPoint(old), to = InnerPoint(next);
  const auto isParted = [&](double share) {
    const int place = solid.Locate(from.Translated(gp_Vec(from, to) * share));
    return way == Way::Inwards ? place > 0 : place < 0;
  };
  for (int i = 1; i < STEPS; i++)
    if (isParted(double(i) / STEPS)) return false;
  // What parts a splinter from the rest may be thin, but lies right before it.
  for (double left = 0.5 / STEPS; left > NEAREST; left /= 2)
    if (isParted(1 - left)) return false;
  return true;
}

bool HangsOn(const TopoDS_Shape& piece, const TopoDS_Face& face) {
  for (const TopoDS_Face& side : EachFace(piece)) {
    if (OnSameSurface(side, face) && LocateInFace(face, InnerPoint(side)) < 0) return true;
  }
  return false;
}

// What of a piece lies right before a face; null when nothing does.
TopoDS_Shape Before(const TopoDS_Face& face, const gp_Vec& way, const TopoDS_Shape& piece) {
  const TopoDS_Shape prism = BRepPrimAPI_MakePrism(face, way).Shape();
  const TopoDS_Shape common = Boolean(BooleanKind::Intersection, prism, piece).shape;
  return TopExp_Explorer(common, TopAbs_SOLID).More() ? common : TopoDS_Shape();
}

// Whether a face enters a piece at once.
bool BeginsIn(const TopoDS_Shape& piece, const TopoDS_Face& face, const gp_Vec& way) {
  const gp_Pnt from = InnerPoint(face);
  return SolidLocator(piece).Locate(from.Translated(way.Normalized() * (10 * LengthTolerance))) <= 0;
}

// Which way all faces move, if they move one way.
std::optional<Way> CommonWay(FaceChanges& changes) {
  for (const Way way : {Way::Inwards, Way::Outwards})
    if (std::ranges::all_of(changes.All(), [&](const auto& each) { return Moves(changes, each.first, way); }))
      return way;
  return {};
}

bool HaveStayedNearby(FaceChanges& changes, const TopoDS_Shape& solid, const KernelResult& after, Way way) {
  SolidLocator before(solid);
  return std::ranges::all_of(changes.All(), [&](const auto& each) {
    const TopoDS_Face& face = changes.graph.Face(each.first);
    const std::vector<TopoDS_Face> images = ImagesOf(std::vector{face}, *after.history);
    return !images.empty() &&
           std::ranges::all_of(images, [&](const auto& next) { return HasStayedNearby(before, face, next, way); });
  });
}

// What of a lost or gained piece belongs to the change: all that hangs on a face, and what lies right before one.
std::vector<TopoDS_Shape> Nearby(FaceChanges& changes, const TopoDS_Shape& piece, Way way) {
  std::vector<TopoDS_Shape> parts;
  for (const auto& [index, change] : changes.All()) {
    const TopoDS_Face& face = changes.graph.Face(index);
    const gp_Vec by = change.motion->TranslationPart();
    if (way == Way::Inwards ? HangsOn(piece, face) : BeginsIn(piece, face, by)) return {piece};
    const TopoDS_Shape part = Before(face, by, piece);
    if (!part.IsNull()) parts.push_back(part);
  }
  return way == Way::Inwards && !parts.empty() ? std::vector{piece} : parts;
}

// How all faces sink into the solid, square to themselves; none when they part.
std::optional<gp_Vec> CommonDepth(FaceChanges& changes) {
  std::optional<gp_Vec> common;
  for (const auto& [index, change] : changes.All()) {
    const gp_Vec normal(PlaneNear(changes.graph.Face(index)).Axis().Direction());
    const gp_Vec depth = normal * normal.Dot(change.motion->TranslationPart());
    if (common && (depth - *common).Magnitude() > LengthTolerance) return {};
    common = depth;
  }
  return common;
}

// Whether not all of the space that was taken away held material.
bool HadGaps(const TopoDS_Shape& swept, const TopoDS_Shape& solid, const TopoDS_Shape& after) {
  const double whole = MeasureVolume(solid).amount, lost = whole - MeasureVolume(after).amount;
  return MeasureVolume(swept).amount - lost > LEAST * whole;
}

// Whether a place lies right behind one of the faces, as in a pocket that they pass: all of that goes.
bool IsBehindFaces(FaceChanges& changes, const gp_Pnt& place, const gp_Vec& depth) {
  return std::ranges::any_of(changes.All(), [&](const auto& each) {
    const TopoDS_Face& face = changes.graph.Face(each.first);
    const double way = gp_Vec(PlaneNear(face).Location(), place).Dot(depth) / depth.SquareMagnitude();
    return LocateInFace(face, place.Translated(depth * -way)) <= 0;
  });
}

// Whether a face belongs to a wall at which one of the moved ones ends, as that of a hole half open at its side.
bool IsOnNeighbour(FaceChanges& changes, const TopoDS_Face& wall) {
  return std::ranges::any_of(changes.All(), [&](const auto& each) {
    return std::ranges::any_of(changes.graph.NeighboursOf(each.first),
                               [&](int other) { return other >= 0 && OnSameSurface(changes.graph.Face(other), wall); });
  });
}

// Where leaning neighbours end, the space between them goes on. What faces it from behind that gap, as the leads beside
// a housing do, is ground of its own and stays where it is: all that lies below.
std::vector<TopoDS_Shape> BehindGaps(FaceChanges& changes, const TopoDS_Shape& swept, const TopoDS_Shape& solid,
                                     const gp_Vec& depth) {
  constexpr double FACING = 0.9;
  const Bnd_Box reach = BoxOf(swept);
  const auto mayBeGround = [&](int index) {
    const TopoDS_Face& face = changes.graph.Face(index);
    return !changes.Of(index) && OutwardNormal(face, InnerParameter(face)).Dot(-depth.Normalized()) > FACING &&
           !BoxOf(face).IsOut(reach);
  };
  if (std::ranges::none_of(std::views::iota(0, changes.graph.NbFaces()), mayBeGround)) return {};
  std::vector<TopoDS_Shape> hidden;
  SolidLocator space(swept);
  const TopoDS_Shape gaps = Boolean(BooleanKind::Difference, swept, solid).shape;
  for (const TopoDS_Face& ground : EachFace(gaps)) {
    const gp_Pnt2d inside = InnerParameter(ground);
    const gp_Vec down = OutwardNormal(ground, inside);  // square to the ground: its sides need not lean with the face
    const double facing = down.Dot(depth.Normalized());
    if (facing > FACING && space.Locate(PointAt(ground, inside)) < 0 &&
        !IsBehindFaces(changes, PointAt(ground, inside), depth) && !IsOnNeighbour(changes, ground))
      hidden.push_back(BRepPrimAPI_MakePrism(ground, down * (depth.Magnitude() / facing)).Shape());
  }
  return hidden;
}

}  // namespace

std::optional<SweptPrism> SpaceNearby(FaceChanges& changes, const TopoDS_Shape& solid, const KernelResult& after,
                                      const TopoDS_Shape& swept) {
  const auto& all = changes.All();
  const std::optional<Way> way = CommonWay(changes);
  if (!way || std::ranges::none_of(all, [&](const auto& each) { return ChangesWidth(changes, each.first); })) return {};
  const bool isLoss = way == Way::Inwards;
  const std::optional<gp_Vec> depth = CommonDepth(changes);
  std::vector<TopoDS_Shape> hidden;
  if (isLoss && depth && !swept.IsNull() && HadGaps(swept, solid, after.shape))
    hidden = BehindGaps(changes, swept, solid, *depth);
  if (hidden.empty() && HaveStayedNearby(changes, solid, after, *way)) return {};
  const TopoDS_Shape &larger = isLoss ? solid : after.shape, &smaller = isLoss ? after.shape : solid;
  TopoDS_Shape exchanged = LostSpace(larger, smaller);
  if (!TopExp_Explorer(exchanged, TopAbs_SOLID).More())  // the cells between the faces did not close
    exchanged = Boolean(BooleanKind::Difference, larger, smaller).shape;
  double far = MeasureVolume(exchanged).amount;
  for (const TopoDS_Shape& each : hidden) exchanged = Boolean(BooleanKind::Difference, exchanged, each).shape;
  std::vector<TopoDS_Shape> pieces;
  bool leavesOut = false;  // a whole piece, however small
  for (const TopoDS_Shape& piece : EachSolid(exchanged)) {
    const std::vector<TopoDS_Shape> parts = Nearby(changes, piece, *way);
    leavesOut = leavesOut || parts.empty();
    for (const TopoDS_Shape& part : parts) {
      pieces.push_back(part);
      far -= MeasureVolume(part).amount;
    }
  }
  if ((!leavesOut && far < LEAST * MeasureVolume(solid).amount) || pieces.empty()) return {};

  SweptPrism nearby{{CompoundOf(pieces), isLoss ? BooleanKind::Difference : BooleanKind::Union}, {}, {}};
  for (const auto& [index, change] : all)
    for (const TopoDS_Face& side : EachFace(nearby.space.region)) {
      if (std::abs(changes.SheetOf(index).FootOf(InnerPoint(side), {}).distance) < LengthTolerance)
        nearby.next.Bind(changes.graph.Face(index), side);
    }
  return nearby;
}

bool IsWayOut(const TopoDS_Shape& column, const TopoDS_Shape& solid) {
  return !TopExp_Explorer(Boolean(BooleanKind::Intersection, column, solid).shape, TopAbs_SOLID).More();
}

namespace {

// Whether the solid is hollow beyond a border inside a flat face.
bool IsMouth(const FaceGraph& graph, int face, const TopoDS_Shape& border, const gp_Dir& up) {
  const gp_Pnt level = InnerPoint(graph.Face(face));
  for (const TopoDS_Shape& edge : EachPart(border)) {
    const int wall = graph.Across(graph.FindLink(edge), face);
    if (wall < 0) return false;
    const gp_Pnt beyond = InnerPoint(graph.Face(wall));
    if (gp_Vec(level, beyond) * gp_Vec(up) > -LengthTolerance) return false;
  }
  return true;
}

// Whether the space begins right on a face, somewhere along an edge of that.
bool CoversSome(SolidLocator& space, const TopoDS_Edge& edge, const TopoDS_Face& face) {
  constexpr double Above = 10 * LengthTolerance;
  constexpr int Places = 32;
  for (int i = 1; i < Places; i++) {
    const gp_Pnt at = PointAt(edge, double(i) / Places);
    if (space.Locate(at.Translated(gp_Vec(OutwardNormal(face, at)) * Above)) < 0) return true;
  }
  return false;
}

// A round hole that leaves the solid anywhere but square through a flat face: there its border has no plane to rise
// from. It goes on along its axis.
struct SlantedMouth {
  gp_Ax1 out;                   // from the middle of the hole: a column that begins just at the border is not cut there
  double radius = 0, free = 0;  // how far out the border ends
  std::vector<int> border;
};

// The mouth at one end of a hole; none where a floor or another hole ends it.
std::optional<SlantedMouth> MouthAt(const FaceGraph& graph, const std::vector<int>& wall, const gp_Ax1& out) {
  SlantedMouth mouth{out, 0, 0, {}};
  const TopoDS_Face& face = graph.Face(wall[0]);
  const double middle = gp_Vec(out.Location(), InnerPoint(face)) * gp_Vec(out.Direction());
  double farthest = -RealLast();
  bool isSquare = true;
  for (const int index : wall)
    for (const auto [link, next] : graph.Around(index)) {
      if (next < 0 || std::ranges::find(wall, next) != wall.end()) continue;
      const auto heightAt = [&](double share) {
        return gp_Vec(out.Location(), PointAt(graph.Edge(link), share)) * gp_Vec(out.Direction());
      };
      if (heightAt(0.5) < middle) continue;
      if (KindOfEdge(graph, link) != EdgeKind::Convex) return {};
      for (const double share : {0., 0.25, 0.5, 0.75, 1.}) farthest = std::max(farthest, heightAt(share));
      const SurfaceForm form = FormOf(graph.Face(next));
      isSquare = isSquare && form.kind == SurfaceKind::Plane &&
                 form.frame.Direction().IsParallel(out.Direction(), SmoothAngle);
      mouth.border.push_back(link);
    }
  if (mouth.border.empty() || isSquare) return {};
  mouth.out.Translate(gp_Vec(out.Direction()) * middle);
  mouth.free = farthest - middle;
  mouth.radius = FormOf(face).radius;
  return mouth;
}

std::vector<SlantedMouth> SlantedMouths(const FaceGraph& graph, const Bnd_Box& room) {
  std::vector<SlantedMouth> mouths;
  TopTools_MapOfShape known;
  for (int index = 0; index < graph.NbFaces(); index++) {
    const TopoDS_Face& face = graph.Face(index);
    const SurfaceForm form = FormOf(face);
    if (form.kind != SurfaceKind::Cylinder || known.Contains(face) || BoxOf(face).IsOut(room)) continue;
    const gp_Pnt inside = InnerPoint(face);
    const gp_Vec away(form.frame.Location(), inside);
    const gp_Vec along(form.frame.Direction());
    if ((away - along * (away * along)) * gp_Vec(OutwardNormal(face, inside)) > 0) continue;  // a shaft
    std::vector<int> wall{index};
    for (size_t i = 0; i < wall.size(); i++)
      for (const int next : graph.NeighboursOf(wall[i]))
        if (next >= 0 && std::ranges::find(wall, next) == wall.end() && OnSameSurface(graph.Face(next), face))
          wall.push_back(next);
    double turn = 0;
    for (const int each : wall) {
      known.Add(graph.Face(each));
      double from = 0, to = 0, low = 0, high = 0;
      BRepTools::UVBounds(graph.Face(each), from, to, low, high);
      turn += to - from;
    }
    constexpr double NEARLY_ROUND = 1.99 * M_PI;
    if (turn < NEARLY_ROUND) continue;  // a notch is open at its side
    for (const gp_Dir& way : {form.frame.Direction(), form.frame.Direction().Reversed()})
      if (const auto mouth = MouthAt(graph, wall, gp_Ax1(form.frame.Location(), way))) mouths.push_back(*mouth);
  }
  return mouths;
}

}  // namespace

KernelResult WithMouthsOpen(const TopoDS_Shape& space, const TopoDS_Shape& solid, const FaceChanges* changes) {
  const FaceGraph graph(solid);
  const Bnd_Box room = BoxOf(space);
  const double height = std::sqrt(BoxOf(solid).SquareExtent() + room.SquareExtent());
  SolidLocator inSpace(space);
  KernelResult open{space};
  const auto moves = [&](int index) {
    const int known = changes ? changes->graph.FindFace(graph.Face(index)) : -1;
    return known >= 0 && changes->Of(known);
  };
  const auto leaveOpen = [&](const TopoDS_Shape& column, const TopoDS_Shape& beyond) {
    if (IsWayOut(beyond, solid)) open.Then(Boolean(BooleanKind::Difference, open.shape, column));
  };
  TopTools_MapOfShape slanted;
  for (const SlantedMouth& mouth : SlantedMouths(graph, room)) {
    for (const int link : mouth.border) slanted.Add(graph.Edge(link));
    const auto isCovered = [&](int link) {
      const FaceGraph::Link& edge = graph.Links()[link];
      return std::ranges::any_of(std::array{edge.first, edge.second}, [&](int side) {
        return !moves(side) && CoversSome(inSpace, edge.edge, graph.Face(side));
      });
    };
    if (std::ranges::none_of(mouth.border, isCovered)) continue;
    const auto columnFrom = [&](double start) {
      const gp_Pnt foot = mouth.out.Location().Translated(gp_Vec(mouth.out.Direction()) * start);
      return BRepPrimAPI_MakeCylinder(gp_Ax2(foot, mouth.out.Direction()), mouth.radius, height).Shape();
    };
    leaveOpen(columnFrom(0), columnFrom(mouth.free));
  }
  const auto isSlanted = [&](const TopoDS_Shape& border) {
    return std::ranges::any_of(EachPart(border), [&](const TopoDS_Shape& edge) { return slanted.Contains(edge); });
  };
  for (int index = 0; index < graph.NbFaces(); ++index) {
    const TopoDS_Face& face = graph.Face(index);
    if (face.NbChildren() < 2 || moves(index) || FormOf(face).kind != SurfaceKind::Plane || BoxOf(face).IsOut(room))
      continue;
    const gp_Dir up = OutwardNormal(face, InnerParameter(face));
    const TopoDS_Wire outline = BRepTools::OuterWire(face);
    for (const TopoDS_Wire& border : EachPart<TopoDS_Wire>(face)) {
      const auto isCovered = [&](const TopoDS_Edge& edge) { return CoversSome(inSpace, edge, face); };
      if (border.IsSame(outline) || BoxOf(border).IsOut(room) || !IsMouth(graph, index, border, up) ||
          std::ranges::none_of(EachPart<TopoDS_Edge>(border), isCovered) || isSlanted(border))
        continue;
      const TopoDS_Face mouth = BRepBuilderAPI_MakeFace(FormOf(face).frame, border, true);
      const TopoDS_Shape column = BRepPrimAPI_MakePrism(mouth, gp_Vec(up) * height).Shape();
      leaveOpen(column, column);
    }
  }
  return open;
}

}  // namespace kernel
