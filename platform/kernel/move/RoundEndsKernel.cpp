/*
 * Finds out how a moving flat face goes on where it ends at a cylinder or a leaning wall, and fits
 * the region that it sweeps over to that. RoundEndsOf tries each edge of the face for a round end,
 * drops flats that leave their shaft on one side only, and looks for leaning walls only if a round
 * end is left. FitRegion then widens the region by each end's aside and cuts it back at the walls.
 * The face must have a translation in the changes, as its motion is read without a test.
 */
#include "RoundEndsKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <Geom_Line.hxx>

#include "CombineKernel.h"
#include "KernelBasics.h"
#include "PartedSolidKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Whether the borders of a face beside one of its edges go on straight in a direction.
bool BordersLead(FaceChanges& changes, int link, int face, const gp_Vec& way) {
  // Looks at the other borders of the face at both corners of the edge. Either sense of the
  // direction will do, but a curved border never does, as the face could not simply be made longer
  // along it.
  for (const TopoDS_Vertex& corner : changes.EndsOf(link))
    for (int next : changes.graph.LinksAt(corner)) {
      if (next == link || !changes.Bounds(next, face)) continue;
      const gp_Vec border(changes.OldPoint(next, 0), changes.OldPoint(next, 1));
      if (!changes.OldCurve(next).curve->IsKind(STANDARD_TYPE(Geom_Line)) || !border.IsParallel(way, SmoothAngle))
        return false;
    }
  return true;
}

// How far a face reaches from a point in a direction.
double ReachOf(const TopoDS_Face& face, const gp_Pnt& from, const gp_Vec& direction) {
  // Measured at the corners; it starts at 0, so a face that lies wholly behind the point has no
  // reach.
  double reach = 0;
  for (TopExp_Explorer it(face, TopAbs_VERTEX); it.More(); it.Next())
    reach = std::max(reach, gp_Vec(from, BRep_Tool::Pnt(TopoDS::Vertex(it.Current()))).Dot(direction));
  return reach;
}

// Whether it reaches no farther along an edge than that is long.
bool IsAsLongAs(const TopoDS_Face& face, const gp_Pnt& from, const gp_Pnt& to) {
  const gp_Vec along = gp_Vec(from, to).Normalized();
  return ReachOf(face, to, along) < LengthTolerance && ReachOf(face, from, -along) < LengthTolerance;
}

// Whether what ends on the other side of a hole moves, too: then the hole gets closed between both.
bool MovesOnBothSides(FaceChanges& changes, int link, int face) {
  // The moving face itself counts, too, if another of its edges lies on the same hole.
  const TopoDS_Face& hole = changes.graph.Face(changes.graph.Across(link, face));
  return std::ranges::any_of(changes.All(), [&](const auto& moved) {
    return std::ranges::any_of(changes.graph.LinksOf(moved.first), [&](int next) {
      const int beside = changes.graph.Across(next, moved.first);
      return next != link && beside >= 0 && OnSameSurface(changes.graph.Face(beside), hole);
    });
  });
}

std::optional<RoundEnd> RoundEndAt(FaceChanges& changes, int link, int face, SolidLocator& solid) {
  const int neighbour = changes.graph.Across(link, face);
  if (neighbour < 0 || changes.Of(neighbour) || changes.IsSmooth(link)) return {};
  const Sheet& sheet = changes.OldSheetOf(neighbour);
  const gp_Vec way = changes.Of(face)->motion->TranslationPart();
  const gp_Pnt place = changes.OldPoint(link, 0.5);
  const gp_Vec outwards = OutwardNormal(changes.graph.Face(face), place);
  if (sheet.Type() != GeomAbs_Cylinder || !way.IsParallel(outwards, SmoothAngle)) return {};
  const gp_Cylinder round = sheet.Adaptor().Cylinder();
  // For a cylinder of radius 5 around the Y axis and a flat at z = 3 that ends at x = 4, toAxis is
  // (-4, 0, -3) and toContact, its part in the plane of the face, is (-4, 0, 0).
  const gp_Vec axis = round.Axis().Direction(), off(place, round.Location()), toAxis = off - axis * off.Dot(axis),
               toContact = toAxis - outwards * toAxis.Dot(outwards);
  // Without a toContact the edge is already level with the axis, and there is no way left to run
  // on.
  if (!axis.IsNormal(outwards, SmoothAngle) || toContact.Magnitude() < LengthTolerance ||
      !BordersLead(changes, link, face, toContact))
    return {};

  const bool grows = way.Dot(outwards) > 0, isConvex = BendAt(changes.graph, link) > 0,
             isHollow = toAxis.Dot(OutwardNormal(changes.graph.Face(neighbour), place)) > 0;
  // Goes from the edge to the axis and from there to a place on the cylinder, to see whether the
  // solid really has its skin there. The outer samples keep off the ends of the edge, where other
  // faces meet it.
  const auto isOnWall = [&](const gp_Vec& fromAxis) {
    return std::ranges::all_of(std::array{0.02, 0.5, 0.98}, [&](double share) {
      return solid.Locate(changes.OldPoint(link, share).Translated(toAxis + fromAxis)) == 0;
    });
  };
  RoundEnd end{changes.OldPoint(link, 0), changes.OldPoint(link, 1), toAxis, toContact, RoundEnd::Wall::Passed, {}};
  if (isConvex && !isHollow) {
    // The flat of a shaft is widest level with the axis. In the example above, widest is (5, 0, 0)
    // and aside is (1, 0, 0), from x = 4 to x = 5. The face may be no longer than the edge,
    // because FitRegion intersects the region with a cylinder of just that length.
    const gp_Vec widest = toContact.Normalized() * -round.Radius();
    end.wall = RoundEnd::Wall::Limits;
    end.aside = widest + toContact;
    const bool isThere = grows || isOnWall(widest);
    return isThere && IsAsLongAs(changes.graph.Face(face), end.from, end.to) ? std::optional(end) : std::nullopt;
  }
  if (isConvex && grows) {
    end.wall = RoundEnd::Wall::Closes;
    // With one side moving, the region gets no wider and the hole only cuts into it; with both,
    // each side runs on to below or above the axis.
    if (!MovesOnBothSides(changes, link, face)) end.aside = {};
    return end;
  }
  const bool isPassed = isConvex || (grows && !isHollow);
  // The place of the cylinder that the face touches last: with radius 5, 5 outwards from the axis
  // when it grows, 5 inwards when it sinks. If the wall is missing there, the face has nothing to
  // run along.
  const gp_Vec last = outwards * (grows ? round.Radius() : -round.Radius());
  return isPassed && isOnWall(last) ? std::optional(end) : std::nullopt;
}

// A flat wall that leans against the way: the border runs on along it.
std::optional<RoundEnd> LeaningEndAt(FaceChanges& changes, int link, int face) {
  const int neighbour = changes.graph.Across(link, face);
  const gp_Vec way = changes.Of(face)->motion->TranslationPart();
  if (neighbour < 0 || changes.Of(neighbour) || changes.OldSheetOf(neighbour).Type() != GeomAbs_Plane ||
      RunsAlong(changes.OldSheetOf(neighbour), *changes.Of(face)->motion))
    return {};
  const gp_Pnt from = changes.OldPoint(link, 0), to = changes.OldPoint(link, 1);
  const gp_Vec outwards = OutwardNormal(changes.graph.Face(face), from),
               beside = OutwardNormal(changes.graph.Face(neighbour), from);
  const bool grows = way.Dot(outwards) > 0, isConvex = BendAt(changes.graph, link) > 0;
  gp_Vec across = gp_Vec(from, to).Crossed(outwards).Normalized();  // out of the face
  if (std::abs(across.Dot(beside)) < SmoothAngle) return {};        // it is parallel to the face
  // The normal of the wall points away from the face at a convex edge and back over it at a
  // concave one, which tells the side that is out of the face.
  if ((across.Dot(beside) > 0) != isConvex) across.Reverse();
  // Solves (way + wider * across) * beside = 0, so that the moved edge stays on the wall. With way
  // (0, 0, 2), across (1, 0, 0) and beside (0.8, 0, -0.6), wider is 1.2 / 0.8 = 1.5. A negative
  // value means that the face gets narrower, and aside becomes zero.
  const double wider = -way.Dot(beside) / across.Dot(beside);
  if (ReachOf(changes.graph.Face(face), from, across) > LengthTolerance ||
      (wider > 0 && !BordersLead(changes, link, face, across)))
    return {};
  RoundEnd end{from, to, {}, across * std::max(wider, 0.), RoundEnd::Wall::Flat, {}};
  // Added material must not stand out in front of the wall, and a cut must not reach in behind it;
  // so the normal of the limit points to the side that gets cut off.
  if (grows == isConvex) end.limit = gp_Pln(from, grows ? beside : -beside);
  return end;
}

// Where two ends beside each other get wider, the corner between them is not told.
bool ShareWideCorner(const RoundEnd& one, const RoundEnd& other) {
  const auto areSame = [](const gp_Pnt& a, const gp_Pnt& b) { return a.Distance(b) < LengthTolerance; };
  const bool touch = areSame(one.from, other.from) || areSame(one.from, other.to) || areSame(one.to, other.from) ||
                     areSame(one.to, other.to);
  return touch && std::min(one.aside.Magnitude(), other.aside.Magnitude()) > LengthTolerance;
}

// A prism swept against the normal of its face comes out inside out, with a negative volume, and
// would spoil the union.
TopoDS_Shape Outwards(const TopoDS_Shape& solid) {
  return MeasureVolume(solid).amount < 0 ? solid.Reversed() : solid;
}

}  // namespace

bool LeavesRound(FaceChanges& changes, int link, int face) {
  const int neighbour = changes.graph.Across(link, face);
  if (neighbour < 0 || changes.OldSheetOf(neighbour).Type() != GeomAbs_Cylinder ||
      changes.SheetOf(face).Type() != GeomAbs_Plane)
    return false;
  const gp_Cylinder round = changes.OldSheetOf(neighbour).Adaptor().Cylinder();
  const gp_Pln plane = changes.SheetOf(face).Adaptor().Plane();
  const gp_Vec outwards = OutwardNormal(changes.graph.Face(face), changes.OldPoint(link, 0.5));
  // The axis is parallel to the plane, so any point of each gives the same distance. With radius
  // 5, a flat that moves from 3 to 6 away from the axis has left it.
  return round.Axis().Direction().IsNormal(plane.Axis().Direction(), SameDirection) &&
         gp_Vec(round.Location(), plane.Location()).Dot(outwards) > round.Radius() + LengthTolerance;
}

std::map<int, RoundEnd> RoundEndsOf(FaceChanges& changes, int face, const TopoDS_Shape& solid) {
  std::map<int, RoundEnd> ends;
  SolidLocator locator(solid);
  for (int link : changes.graph.LinksOf(face))
    if (const std::optional<RoundEnd> end = RoundEndAt(changes, link, face, locator)) ends.emplace(link, *end);
  // A flat vanishes when it leaves the shaft that it was cut off, on both of its sides. Others stand out.
  std::erase_if(ends, [&](const auto& one) {
    const auto isOnSame = [&](int link) {
      return LeavesRound(changes, link, face) &&
             OnSameSurface(changes.graph.Face(changes.graph.Across(link, face)),
                           changes.graph.Face(changes.graph.Across(one.first, face)));
    };
    // The count includes the edge itself, so 2 means that another edge on the same cylinder gets
    // past it as well.
    return one.second.wall == RoundEnd::Wall::Limits && LeavesRound(changes, one.first, face) &&
           std::ranges::count_if(changes.graph.LinksOf(face), isOnSame) < 2;
  });
  if (ends.empty()) return ends;
  for (int link : changes.graph.LinksOf(face))
    if (const std::optional<RoundEnd> end = LeaningEndAt(changes, link, face)) ends.emplace(link, *end);
  // A single unclear corner gives up all ends of the face, not just the two that meet there.
  for (const auto& [link, one] : ends)
    for (const auto& [next, other] : ends)
      if (link < next && ShareWideCorner(one, other)) return {};
  return ends;
}

void FitRegion(KernelResult& region, const std::map<int, RoundEnd>& ends, const gp_Vec& way) {
  // All widening comes before any cutting; otherwise a strip added for a later end could stick out
  // past a wall that was already cut along.
  for (const auto& [link, end] : ends) {
    if (end.aside.Magnitude() < LengthTolerance) continue;
    BRepBuilderAPI_MakePolygon outline(end.from, end.to, end.to.Translated(end.aside), end.from.Translated(end.aside),
                                       true);
    const TopoDS_Face beside = BRepBuilderAPI_MakeFace(outline.Wire());
    region.Then(Boolean(BooleanKind::Union, region.shape, Outwards(BRepPrimAPI_MakePrism(beside, way).Shape())));
  }
  for (const auto& [link, end] : ends) {
    if (end.limit) region.Then(Boolean(BooleanKind::Difference, region.shape, SpaceAbove(*end.limit, region.shape)));
    if (end.wall == RoundEnd::Wall::Passed || end.wall == RoundEnd::Wall::Flat) continue;
    const gp_Vec along(end.from, end.to);
    // The edge lies on the cylinder, so its distance from the axis is the radius.
    BRepPrimAPI_MakeCylinder round(gp_Ax2(end.from.Translated(end.toAxis), along), end.toAxis.Magnitude(),
                                   along.Magnitude());
    const BooleanKind kind = end.wall == RoundEnd::Wall::Limits ? BooleanKind::Intersection : BooleanKind::Difference;
    region.Then(Boolean(kind, region.shape, round.Solid()));
  }
}

}  // namespace kernel
