#include "SweptPrismsKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <Geom_Line.hxx>
#include <numbers>

#include "BoxKernel.h"
#include "DriftKernel.h"
#include "EndConesKernel.h"
#include "GainKernel.h"
#include "PartedSolidKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// ---- Round walls across the way

// Flat faces that end at a round wall across their way may get past it, as the side of a lever does at its eye: up to
// where they touch it last they run on along it, and straight from there.
struct RoundEnd {
  gp_Pnt from, to;  // the edge between them
  gp_Vec toAxis;
  gp_Vec aside;  // how far the face may get wider there on its way
  enum class Wall {
    Passed,  // what the face gets past is there already
    Closes,  // the wall of a hole, which stays free
    Limits,  // the face stays within it, as the flat of a shaft does
    Flat     // a leaning wall at the other end of such a face
  } wall;
  std::optional<gp_Pln> limit;  // of a flat one: the face stays below
};

// Whether the borders of a face beside one of its edges go on straight in a direction.
bool BordersLead(FaceChanges& changes, int link, int face, const gp_Vec& way) {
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
  return CornerReach(face, direction).second - gp_Vec(from.XYZ()).Dot(direction);
}

// Whether it reaches no farther along an edge than that is long.
bool IsAsLongAs(const TopoDS_Face& face, const gp_Pnt& from, const gp_Pnt& to) {
  const gp_Vec along = gp_Vec(from, to).Normalized();
  return ReachOf(face, to, along) < LengthTolerance && ReachOf(face, from, -along) < LengthTolerance;
}

// Whether what ends on the other side of a hole moves, too: then the hole gets closed between both.
bool MovesOnBothSides(FaceChanges& changes, int link, int face) {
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
  const gp_Vec axis = round.Axis().Direction(), off(place, round.Location()), toAxis = off - axis * off.Dot(axis),
               toContact = toAxis - outwards * toAxis.Dot(outwards);
  if (!axis.IsNormal(outwards, SmoothAngle) || toContact.Magnitude() < LengthTolerance ||
      !BordersLead(changes, link, face, toContact))
    return {};

  const bool grows = way.Dot(outwards) > 0, isConvex = BendAt(changes.graph, link) > 0,
             isHollow = toAxis.Dot(OutwardNormal(changes.graph.Face(neighbour), place)) > 0;
  const auto isOnWall = [&](const gp_Vec& fromAxis) {
    return std::ranges::all_of(std::array{0.02, 0.5, 0.98}, [&](double share) {
      return solid.Locate(changes.OldPoint(link, share).Translated(toAxis + fromAxis)) == 0;
    });
  };
  RoundEnd end{changes.OldPoint(link, 0), changes.OldPoint(link, 1), toAxis, toContact, RoundEnd::Wall::Passed, {}};
  if (isConvex && !isHollow) {
    const gp_Vec widest = toContact.Normalized() * -round.Radius();
    end.wall = RoundEnd::Wall::Limits;
    end.aside = widest + toContact;
    const bool isThere = grows || isOnWall(widest);
    return isThere && IsAsLongAs(changes.graph.Face(face), end.from, end.to) ? std::optional(end) : std::nullopt;
  }
  if (isConvex && grows) {
    end.wall = RoundEnd::Wall::Closes;
    if (MovesOnBothSides(changes, link, face)) return end;
    if (toAxis.Dot(outwards) < -LengthTolerance) return {};  // it gets wider along the wall, which ends on the way
    end.aside = {};
    return end;
  }
  const bool isPassed = isConvex || (grows && !isHollow);
  const gp_Vec last = outwards * (grows ? round.Radius() : -round.Radius());
  return isPassed && isOnWall(last) ? std::optional(end) : std::nullopt;
}

// A flat wall that leans against the way: the border runs on along it.
std::optional<RoundEnd> LeaningEndAt(FaceChanges& changes, int link, int face) {
  const int neighbour = changes.graph.Across(link, face);
  const gp_Vec way = changes.Of(face)->motion->TranslationPart();
  if (neighbour < 0 || changes.Of(neighbour) || !changes.IsFlat(neighbour) ||
      RunsAlong(changes.OldSheetOf(neighbour), *changes.Of(face)->motion))
    return {};
  const gp_Pnt from = changes.OldPoint(link, 0), to = changes.OldPoint(link, 1);
  const gp_Vec outwards = OutwardNormal(changes.graph.Face(face), from),
               beside = OutwardNormal(changes.graph.Face(neighbour), from);
  const bool grows = way.Dot(outwards) > 0, isConvex = BendAt(changes.graph, link) > 0;
  gp_Vec across = gp_Vec(from, to).Crossed(outwards).Normalized();  // out of the face
  if (std::abs(across.Dot(beside)) < SmoothAngle) return {};        // it is parallel to the face
  if ((across.Dot(beside) > 0) != isConvex) across.Reverse();
  const double wider = -way.Dot(beside) / across.Dot(beside);
  if (ReachOf(changes.graph.Face(face), from, across) > LengthTolerance ||
      (wider > 0 && !BordersLead(changes, link, face, across)))
    return {};
  RoundEnd end{from, to, {}, across * std::max(wider, 0.), RoundEnd::Wall::Flat, {}};
  if (grows == isConvex) end.limit = gp_Pln(from, grows ? beside : -beside);
  return end;
}

// A face that is wider elsewhere, as below the floor of the hole that it ends at, gets as wide as it is there.
void KeepWithin(const TopoDS_Face& face, RoundEnd& end) {
  const double wider = end.aside.Magnitude();
  if (wider < LengthTolerance) return;
  const double reach = ReachOf(face, end.from, end.aside / wider);
  if (reach > LengthTolerance && reach < wider) end.aside *= reach / wider;
}

// Where two ends beside each other get wider, the corner between them is not told.
bool ShareWideCorner(const RoundEnd& one, const RoundEnd& other) {
  const auto areSame = [](const gp_Pnt& a, const gp_Pnt& b) { return a.Distance(b) < LengthTolerance; };
  const bool touch = areSame(one.from, other.from) || areSame(one.from, other.to) || areSame(one.to, other.from) ||
                     areSame(one.to, other.to);
  return touch && std::min(one.aside.Magnitude(), other.aside.Magnitude()) > LengthTolerance;
}

TopoDS_Shape Outwards(const TopoDS_Shape& solid) {
  return MeasureVolume(solid).amount < 0 ? solid.Reversed() : solid;
}

// Whether a face that moves outwards gets farther than the round wall beside it reaches.
bool LeavesRound(FaceChanges& changes, int link, int face) {
  const int neighbour = changes.graph.Across(link, face);
  if (neighbour < 0 || changes.OldSheetOf(neighbour).Type() != GeomAbs_Cylinder ||
      changes.SheetOf(face).Type() != GeomAbs_Plane)
    return false;
  const gp_Cylinder round = changes.OldSheetOf(neighbour).Adaptor().Cylinder();
  const gp_Pln plane = changes.SheetOf(face).Adaptor().Plane();
  const gp_Vec outwards = OutwardNormal(changes.graph.Face(face), changes.OldPoint(link, 0.5));
  return round.Axis().Direction().IsNormal(plane.Axis().Direction(), SameDirection) &&
         gp_Vec(round.Location(), plane.Location()).Dot(outwards) > round.Radius() + LengthTolerance;
}

// Those of a face that moves, by its edges; none where it has no round one.
std::map<int, RoundEnd> RoundEndsOf(FaceChanges& changes, int face, const TopoDS_Shape& solid) {
  std::map<int, RoundEnd> ends;
  SolidLocator locator(solid);
  for (int link : changes.graph.LinksOf(face))
    if (std::optional<RoundEnd> end = RoundEndAt(changes, link, face, locator)) {
      KeepWithin(changes.graph.Face(face), *end);
      ends.emplace(link, *end);
    }
  // A flat vanishes when it leaves the shaft that it was cut off, on both of its sides. Others stand out.
  std::erase_if(ends, [&](const auto& one) {
    const auto isOnSame = [&](int link) {
      return LeavesRound(changes, link, face) &&
             OnSameSurface(changes.graph.Face(changes.graph.Across(link, face)),
                           changes.graph.Face(changes.graph.Across(one.first, face)));
    };
    return one.second.wall == RoundEnd::Wall::Limits && LeavesRound(changes, one.first, face) &&
           std::ranges::count_if(changes.graph.LinksOf(face), isOnSame) < 2;
  });
  if (ends.empty()) return ends;
  for (int link : changes.graph.LinksOf(face))
    if (const std::optional<RoundEnd> end = LeaningEndAt(changes, link, face)) ends.emplace(link, *end);
  for (const auto& [link, one] : ends)
    for (const auto& [next, other] : ends)
      if (link < next && ShareWideCorner(one, other)) return {};
  return ends;
}

// Fits the region that the face alone sweeps over to these walls.
void FitRegion(KernelResult& region, const std::map<int, RoundEnd>& ends, const gp_Vec& way) {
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
    BRepPrimAPI_MakeCylinder round(gp_Ax2(end.from.Translated(end.toAxis), along), end.toAxis.Magnitude(),
                                   along.Magnitude());
    const BooleanKind kind = end.wall == RoundEnd::Wall::Limits ? BooleanKind::Intersection : BooleanKind::Difference;
    region.Then(Boolean(kind, region.shape, round.Solid()));
  }
}

// ---- Prisms

// A free-form face that runs on smoothly from a part of its edge only can neither follow nor be made longer, and a
// round end does not reach as far as a flat face that leaves it: a step is left. Hollow walls would lose what they lead
// to, but for a bore that the face only touches.
bool MayStandBack(FaceChanges& changes, int link, int face) {
  const int neighbour = changes.graph.Across(link, face);
  return (LeavesRound(changes, link, face) && (BulgesOut(changes.graph.Face(neighbour)) || changes.IsFolded(link))) ||
         (changes.IsFreeForm(neighbour) && !changes.IsSmooth(link) && changes.IsNearlySmooth(link));
}

// The face without the holes in which something leaning stands. Null when it leans beside the outline or opens there.
TopoDS_Face FilledFace(FaceChanges& changes, int index, const std::map<int, RoundEnd>& ends) {
  const TopoDS_Face& face = changes.graph.Face(index);
  const TopoDS_Wire outline = BRepTools::OuterWire(face);
  TopoDS_Shape filled = face.EmptyCopied();
  for (const TopoDS_Shape& wire : EachPart(face)) {
    bool runsAlong = true, isFoot = !wire.IsSame(outline);
    for (const TopoDS_Shape& edge : EachPart(wire)) {
      const int link = changes.graph.FindLink(edge), other = changes.graph.Across(link, index);
      if (other < 0) return {};
      const FaceChange *own = changes.Of(index), *beside = changes.Of(other);
      if (beside && beside->motion == own->motion) continue;
      if (beside) return {};
      runsAlong = runsAlong && (RunsAlong(changes.OldSheetOf(other), *own->motion) || ends.contains(link) ||
                                MayStandBack(changes, link, index));
      isFoot = isFoot && BendAt(changes.graph, link) < 0;
    }
    if (!runsAlong && !isFoot) return {};
    if (runsAlong) BRep_Builder().Add(filled, wire);
  }
  return TopoDS::Face(filled);
}

// Whether a corner of a face only divides its border with one neighbour, or with pieces of one surface.
bool LiesOnOneWall(const FaceGraph& graph, int face, const TopoDS_Vertex& corner) {
  std::set<int> beside;
  for (int link : graph.LinksAt(corner))
    if (graph.Links()[link].first == face || graph.Links()[link].second == face)
      beside.insert(graph.Across(link, face));
  return std::ranges::all_of(beside,
                             [&](int other) { return OnSameSurface(graph.Face(other), graph.Face(*beside.begin())); });
}

// Whether a bore may end, or open into something, before its mouth has gone all of the way.
bool IsBoreThatMayEndWithin(const FaceGraph& graph, int face, const TopoDS_Shape& mouth, const gp_Vec& way) {
  const gp_Dir along(way);
  bool endsWithin = false;
  for (const TopoDS_Shape& edge : EachPart(mouth)) {
    const int link = graph.FindLink(edge), wall = graph.Across(link, face);
    if (wall < 0 || BendAt(graph, link) < 0 || FormOf(graph.Face(wall)).kind != SurfaceKind::Cylinder) return false;
    const gp_Pnt start = BRep_Tool::Pnt(TopExp::FirstVertex(TopoDS::Edge(edge)));
    for (const TopoDS_Vertex& corner : EachVertex(graph.Face(wall))) {
      const double depth = gp_Vec(start, BRep_Tool::Pnt(corner)).Dot(along);
      endsWithin = endsWithin || (depth > LengthTolerance && depth < way.Magnitude() - LengthTolerance);
    }
  }
  return endsWithin;
}

// Whether the face is a ring that stands on one ground: what looks like a bore in it has that as its floor.
bool IsRingOnGround(const FaceGraph& graph, int face, const TopoDS_Shape& mouth, const TopoDS_Shape& outline) {
  const auto endsOn = [&](const TopoDS_Shape& edge, int ground) {
    const int wall = graph.Across(graph.FindLink(edge), face);
    return wall >= 0 && std::ranges::any_of(graph.NeighboursOf(wall), [&](int end) {
             return end != wall && OnSameSurface(graph.Face(end), graph.Face(ground));
           });
  };
  const int inside = graph.Across(graph.FindLink(*EachPart(mouth).begin()), face);
  return std::ranges::any_of(graph.NeighboursOf(inside), [&](int floor) {
    return IsFlat(graph.Face(floor)) && !OnSameSurface(graph.Face(floor), graph.Face(face)) &&
           std::ranges::all_of(EachPart(outline), [&](const TopoDS_Shape& edge) { return endsOn(edge, floor); });
  });
}

// What lies below the bores in a face that moves in past their ends: it would turn them into pins, where the floor of a
// pocket stays. What stands in them as high as the face stays, too.
std::vector<TopoDS_Shape> PassedBelowBores(const FaceGraph& graph, const TopoDS_Face& face, const gp_Vec& way,
                                           const TopoDS_Shape& solid) {
  std::vector<TopoDS_Shape> passed;
  const TopoDS_Wire outline = BRepTools::OuterWire(face);
  const gp_Pln plane = PlaneNear(face);
  for (const TopoDS_Shape& mouth : EachPart(face)) {
    if (mouth.IsSame(outline) || !IsBoreThatMayEndWithin(graph, graph.FindFace(face), mouth, way) ||
        IsRingOnGround(graph, graph.FindFace(face), mouth, outline))
      continue;
    const TopoDS_Face cover = BRepBuilderAPI_MakeFace(plane, TopoDS::Wire(mouth));
    const TopoDS_Shape column = Outwards(BRepPrimAPI_MakePrism(cover, way).Shape());
    for (const TopoDS_Shape& piece : EachSolid(Boolean(BooleanKind::Intersection, column, solid).shape))
      if (std::ranges::none_of(EachVertex(piece), [&](const TopoDS_Vertex& corner) {
            return plane.Distance(BRep_Tool::Pnt(corner)) < LengthTolerance;
          }))
        passed.push_back(piece);
  }
  return passed;
}

SweptPrism PrismOver(const FaceGraph& graph, const TopoDS_Face& face, const TopoDS_Face& filled,
                     const std::map<int, RoundEnd>& ends, const gp_Vec& way, const TopoDS_Shape& solid) {
  const bool grows = way.Dot(OutwardNormal(face, InnerParameter(face))) > 0,
             isWhole = face.NbChildren() == filled.NbChildren();
  if (!grows && !isWhole) throw KernelFailure("There is no simple region.", {face});
  BRepPrimAPI_MakePrism prism(filled, way);
  KernelResult region{Outwards(prism.Shape())};
  FitRegion(region, ends, way);
  if (!grows)
    for (const TopoDS_Shape& piece : PassedBelowBores(graph, face, way, solid))
      region.Then(Boolean(BooleanKind::Union, region.shape, piece));
  SweptPrism swept{{region.shape, grows ? BooleanKind::Union : BooleanKind::Difference}, {}, {}};
  const auto note = [&](const TopoDS_Shape& cell, const TopoDS_Shape& last) {
    const std::vector<TopoDS_Shape> images = ImagesOf(std::vector<TopoDS_Shape>{last}, *region.history);
    if (images.size() == 1) swept.next.Bind(cell, images.front());
  };
  note(face, prism.LastShape(filled));
  for (const TopoDS_Edge& edge : EachEdge(filled)) note(edge, prism.LastShape(edge));
  for (const TopoDS_Vertex& corner : EachVertex(filled))
    if (LiesOnOneWall(graph, graph.FindFace(face), corner))
      for (const TopoDS_Edge& seam :
           ImagesOf(std::vector<TopoDS_Edge>{TopoDS::Edge(prism.Generated(corner).First())}, *region.history))
        swept.seams.push_back(seam);
  return swept;
}

bool HasNothingAbove(const TopoDS_Shape& solid, const gp_Pln& plane) {
  const TopoDS_Shape above = SpaceAbove(plane.Translated(gp_Vec(plane.Axis().Direction()) * LengthTolerance), solid);
  return !TopExp_Explorer(Boolean(BooleanKind::Intersection, solid, above).shape, TopAbs_SOLID).More();
}

// What rises above the end of a nut is its crown: the side gets in under that.
TopoDS_Shape WithoutCrowns(TopoDS_Shape space, const FaceGraph& graph, int side, const TopoDS_Shape& solid) {
  const auto isBeside = [&](const TopoDS_Face& face) {
    return std::ranges::count(graph.NeighboursOf(side), graph.FindFace(face)) > 0;
  };
  for (const EndCone& cone : RecogniseEndCones(graph)) {
    if (std::ranges::none_of(cone.faces, isBeside)) continue;
    const gp_Pnt inside = InnerPoint(cone.end);
    space = Boolean(BooleanKind::Difference, space, SpaceAbove({inside, OutwardNormal(cone.end, inside)}, solid)).shape;
  }
  return space;
}

// An outermost side that moves inwards takes away all that lies before it, whatever its neighbours are and however it
// gets past them: cones and rounds at the ends of a nut.
std::optional<SweptPrism> CutFromOutside(FaceChanges& changes, int index, const TopoDS_Shape& solid) {
  const TopoDS_Face& face = changes.graph.Face(index);
  const gp_Trsf& motion = *changes.Of(index)->motion;
  const gp_Pln plane = PlaneNear(face);
  if (!IsShift(motion) || gp_Vec(motion.TranslationPart()).Dot(plane.Axis().Direction()) >= 0) return {};
  for (int link : changes.graph.LinksOf(index))
    if (changes.IsSmooth(link)) return {};
  const gp_Pln aim = plane.Transformed(motion);
  const gp_Vec up(plane.Axis().Direction());
  const auto isAbove = [&](const gp_Pnt& point) { return gp_Vec(aim.Location(), point).Dot(up) > LengthTolerance; };
  const auto isBeside = [&](int other) { return std::ranges::count(changes.graph.NeighboursOf(index), other) > 0; };
  const auto isGround = [&](int other) {  // of a boss that sinks into it: it stays where it is
    constexpr double Steep = 0.9;
    if (isBeside(other)) return false;
    const TopoDS_Face& ground = changes.graph.Face(other);
    const auto isFoot = [&](int link) {  // of a side of the boss, on a ground that is not flat
      return BendAt(changes.graph, link) < -SmoothAngle && isBeside(changes.graph.Across(link, other)) &&
             isAbove(changes.OldPoint(link, 0.5)) &&
             up.Dot(OutwardNormal(ground, changes.OldParameter(link, other, 0.5))) > Steep;
    };
    if (FormOf(ground).kind != SurfaceKind::Plane) return std::ranges::any_of(changes.graph.LinksOf(other), isFoot);
    if (up.Dot(OutwardNormal(ground, InnerParameter(ground))) < Steep) return false;
    return CornerReach(ground, up).second - gp_Vec(aim.Location().XYZ()).Dot(up) > LengthTolerance;
  };
  for (int other = 0; other < changes.graph.NbFaces(); other++)
    if (!changes.Of(other) && (OnSameSurface(changes.graph.Face(other), face) || isGround(other))) return {};
  if (!HasNothingAbove(solid, plane)) return {};
  SweptPrism cut{{WithoutCrowns(SpaceAbove(aim, solid), changes.graph, index, solid), BooleanKind::Difference}, {}, {}};
  const gp_Pnt inside = InnerPoint(face), arrived = inside.Translated(up * gp_Vec(inside, aim.Location()).Dot(up));
  for (const TopoDS_Face& each : EachFace(cut.space.region))  // others lie on its plane far outside, beyond the crowns
    if (aim.Distance(InnerPoint(each)) < LengthTolerance && LocateInFace(each, arrived) <= 0) cut.next.Bind(face, each);
  return cut;
}

// Whether all that reaches above where a side gets to is flat, runs along its way or is the wall of a hole: then it
// goes with the side, whatever holes lie open in that.
bool HasOnlyHolesAbove(const FaceChanges& changes, int side, const gp_Vec& way) {
  const gp_Vec outwards = -way.Normalized();
  const double aim = CornerReach(changes.graph.Face(side), outwards).second - way.Magnitude();
  for (int index = 0; index < changes.graph.NbFaces(); ++index) {
    const TopoDS_Face& face = changes.graph.Face(index);
    if (IsFlat(face) || CornerReach(face, outwards).second < aim + LengthTolerance) continue;
    const SurfaceForm form = FormOf(face);
    if (form.kind != SurfaceKind::Cylinder ||
        (!form.frame.Direction().IsParallel(outwards, SameDirection) && BulgesOut(face)))
      return false;
  }
  return true;
}

// ---- Layers between walls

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
    for (const TopoDS_Face& face : EachFace(cell)) {
      const gp_Pnt inside = InnerPoint(face);
      if (std::abs(HeightOver(place, inside) - at) < Precision::Confusion()) levels.emplace_back(face, inside);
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
  if (wall.Type() == GeomAbs_Sphere) return BRepBuilderAPI_MakeFace(wall.Surface(), Precision::Confusion());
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
    for (const auto [link, beside] : changes.Around(found.pieces[i])) {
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

// Whether a hollow round beside the face ends on its way with nothing behind: there the face would run out into the
// air.
bool RunsOutPastRound(FaceChanges& changes, int face, const Layer& layer, SolidLocator& solid) {
  constexpr double Beyond = 1e-3;
  const gp_Vec ahead = layer.place.Direction();
  return std::ranges::any_of(changes.Around(face), [&](const auto& around) {
    const auto [link, beside] = around;
    const Sheet& wall = changes.OldSheetOf(beside);
    if (wall.Type() != GeomAbs_Cylinder || BulgesOut(changes.graph.Face(beside))) return false;
    const gp_Cylinder round = wall.Adaptor().Cylinder();
    if (!round.Axis().Direction().IsNormal(layer.place.Direction(), SmoothAngle)) return false;
    const gp_Pnt place = changes.OldPoint(link, 0.5);
    const gp_Vec axis = round.Axis().Direction(), off(place, round.Location());
    const gp_Pnt end = place.Translated(off - axis * off.Dot(axis) + ahead * (round.Radius() + Beyond));
    return HeightOver(layer.place, end) < layer.height && solid.Locate(end) > 0;
  });
}

// The layer between the old and the new plane of a face and its continuations, as far as the surfaces of their
// neighbours go on to bound it. It gets wider and narrower with these and needs none of them to be there at its other
// end, as where a face gets past a small step. Nothing where a neighbour has no such surface, or the layer no end.
std::optional<SweptPrism> SpaceBetweenWalls(FaceChanges& changes, int index, const TopoDS_Shape& solid) {
  constexpr size_t MOST = 20;  // walls: all of them are cut by each other
  const TopoDS_Face& face = changes.graph.Face(index);
  const gp_Trsf& motion = *changes.Of(index)->motion;
  const gp_Pnt inside = InnerPoint(face);
  const gp_Dir outwards = OutwardNormal(face, inside);
  const double way = gp_Vec(motion.TranslationPart()).Dot(outwards), height = std::abs(way);
  const std::optional<Surrounded> around = SurroundingsOf(changes, index);
  if (!IsShift(motion) || height < LengthTolerance || !around || around->walls.size() > MOST) return {};

  Bnd_Box box;
  for (int piece : around->pieces) box.Add(BoxOf(changes.graph.Face(piece)));
  const Layer layer{gp_Ax2(inside, way > 0 ? outwards : outwards.Reversed()),
                    std::sqrt(box.SquareExtent()) + 4 * height, height};
  SolidLocator locator(solid);
  if (std::ranges::any_of(around->pieces, [&](int piece) { return RunsOutPastRound(changes, piece, layer, locator); }))
    return {};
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
  for (const TopoDS_Shape& solid : EachSolid(GeneralFuse(parts).shape)) {
    if (std::ranges::none_of(layer.LevelsOf(solid, 0), liesOnFace)) continue;
    for (const TopoDS_Vertex& corner : EachVertex(solid))
      if (layer.HasOnSide(BRep_Tool::Pnt(corner))) return {};
    cells.push_back(solid);
  }
  if (cells.empty()) return {};
  SweptPrism swept{{Join(cells).shape, way > 0 ? BooleanKind::Union : BooleanKind::Difference}, {}, {}};
  for (const auto& [end, point] : layer.LevelsOf(swept.space.region, height)) swept.next.Bind(face, end);
  return swept;
}

}  // namespace

std::vector<SweptPrism> SweptPrisms(FaceChanges& changes, const TopoDS_Shape& solid) {
  std::vector<std::pair<double, SweptPrism>> prisms;  // by how far ahead the face is
  for (const auto& [index, change] : changes.All()) {
    if (!change.motion) return {};
    if (!changes.IsFlat(index)) {
      if (!RunsAlong(changes.OldSheetOf(index), *change.motion)) return {};
      continue;  // a hole in the way of its own wall only gets longer or shorter
    }
    const std::map<int, RoundEnd> ends = RoundEndsOf(changes, index, solid);
    const TopoDS_Face filled = FilledFace(changes, index, ends);
    const TopoDS_Face& face = changes.graph.Face(index);
    const gp_Vec way = change.motion->TranslationPart();
    std::optional<SweptPrism> prism;
    if (filled.IsNull() || (!ends.empty() && HasOnlyHolesAbove(changes, index, way)))
      prism = CutFromOutside(changes, index, solid);
    if (!prism && !filled.IsNull()) prism = PrismOver(changes.graph, face, filled, ends, way, solid);
    if (!prism) prism = SpaceBetweenWalls(changes, index, solid);
    if (!prism) return {};
    prisms.emplace_back(way.Dot(gp_Vec(MeasureArea(face).centre.XYZ())), *prism);
  }
  std::ranges::stable_sort(prisms, [](const auto& a, const auto& b) { return a.first > b.first; });
  std::vector<SweptPrism> sorted;
  for (auto& [ahead, prism] : prisms) sorted.push_back(std::move(prism));
  return sorted;
}

void SparePassed(std::vector<SweptPrism>& prisms, const TopoDS_Shape& solid) {
  const auto isEmpty = [](const TopoDS_Shape& shape) { return !TopExp_Explorer(shape, TopAbs_SOLID).More(); };
  const std::vector<SweptPrism> whole = prisms;
  for (size_t i = 1; i < prisms.size(); i++)
    for (size_t before = 0; before < i; before++) {
      SweptPrism& prism = prisms[i];
      const BooleanKind kind = prism.space.kind;
      if (whole[before].space.kind == kind) continue;
      const TopoDS_Shape both =
          Boolean(BooleanKind::Intersection, whole[i].space.region, whole[before].space.region).shape;
      if (isEmpty(both)) continue;
      const bool fills = kind == BooleanKind::Union;
      const TopoDS_Shape passed =
          Boolean(fills ? BooleanKind::Difference : BooleanKind::Intersection, both, solid).shape;
      if (isEmpty(passed)) continue;
      const KernelResult rest = Boolean(BooleanKind::Difference, prism.space.region, passed);
      prism.space.region = rest.shape;
      TopTools_DataMapOfShapeShape next;
      for (TopTools_DataMapOfShapeShape::Iterator it(prism.next); it.More(); it.Next())
        if (const auto images = ImagesOf(std::vector<TopoDS_Shape>{it.Value()}, *rest.history); images.size() == 1)
          next.Bind(it.Key(), images.front());
      prism.next = next;
    }
}

}  // namespace kernel
