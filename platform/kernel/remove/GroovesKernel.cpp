/*
 * Repairs what bevels leave when the shape around them changes: fills slots that opened behind a
 * wall, and cuts off wedges that stand out in front of one. The filling functions share one path:
 * they gather the walls beside the old bevels from a graph of the solid, follow the bevels into
 * the result through its history, and hand both to FillBehind, which removes new faces that look
 * the opposite way from such a wall. Repairs are appended with Then, so the next step can look up
 * its faces in the history of the result so far.
 */
#include "GroovesKernel.h"

#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <gp_Lin.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "DriftKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "GroupsKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "VolumeKernel.h"

inline namespace kernel {

// Others than those around the end of something that was turned, which leave nothing behind.
static bool AreAnyStraight(const std::vector<BevelToKeep>& bevels) {
  return std::ranges::any_of(bevels, [](const BevelToKeep& bevel) { return !bevel.isTurned; });
}

// Whether a face lies on the surface of a wall, with the material on its other side.
static bool IsBackOf(const TopoDS_Face& face, const TopoDS_Face& wall) {
  // IsSame ignores orientation, so a turned copy of the wall does not pass for its own back.
  if (face.IsSame(wall) || !OnSameSurface(face, wall)) return false;
  // A plane has the same normal everywhere, so any point of it will do. On a curved surface, the
  // normals have to be compared at a point of the face.
  const gp_Pnt at = IsFlat(face) ? PlaneNear(face).Location() : InnerPoint(face);
  return OutwardNormal(face, at).IsOpposite(OutwardNormal(wall, at), 1e-6);
}

// Faces that the graph does not know add nothing. A neighbour of two of the faces is listed twice,
// and one of `faces` is listed itself when it lies beside another, so callers must not count on
// distinct entries.
static std::vector<TopoDS_Face> FacesBeside(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  std::vector<TopoDS_Face> beside;
  for (const TopoDS_Face& each : faces)
    if (const int face = graph.FindFace(each); face >= 0)
      for (const int other : graph.NeighboursOf(face))
        if (other >= 0) beside.push_back(graph.Face(other));
  return beside;
}

// Takes the back away and lets the faces around it close the gap. The outcome counts only if that
// adds volume, since a groove that is filled cannot leave less material than before.
static std::optional<KernelResult> Filled(const TopoDS_Shape& solid, const TopoDS_Face& back) {
  const auto filled = OrNone([&] { return std::optional(RemoveFaces(solid, {back})); });
  const bool isMore = filled && VolumeGained(FacesExchanged(solid, filled->shape)) > 0;
  return isMore ? filled : std::nullopt;
}

static bool IsBackOfAny(const TopoDS_Face& face, const std::vector<TopoDS_Face>& walls) {
  return std::ranges::any_of(walls, [&](const TopoDS_Face& wall) { return IsBackOf(face, wall); });
}

// What has closed behind `bevels` of the result, on the planes of walls that stood there before. `meant`: as grooves.
static void FillBehind(const std::vector<TopoDS_Face>& walls, const std::vector<TopoDS_Face>& bevels,
                       const FaceGraph& before, KernelResult& result, const std::vector<TopoDS_Face>& meant = {}) {
  const auto isMeant = [&](const TopoDS_Face& face) { return HasCell(meant, face); };
  // The faces are gathered once, before the first fill, so those that a fill creates are not
  // looked at. A back that the solid already had is found in `before` and left alone.
  for (const TopoDS_Face& face : FacesBeside(FaceGraph(result.shape), bevels))
    if (before.FindFace(face) < 0 && !isMeant(face) && IsBackOfAny(face, walls))
      if (const auto filled = Filled(result.shape, face)) result.Then(*filled);
}

KernelResult WithGroovesFilled(const TopoDS_Shape& solid, const KernelResult& moved,
                               const std::vector<BevelToKeep>& bevels) {
  if (!AreAnyStraight(bevels)) return moved;
  const FaceGraph graph(solid), now(moved.shape);
  const auto hasStayed = [&](const TopoDS_Face& face) { return now.FindFace(face) >= 0; };
  KernelResult result = moved;
  std::vector<TopoDS_Face> meant;
  for (const BevelToKeep& bevel : bevels) {
    if (bevel.isTurned) continue;
    std::vector<TopoDS_Face> walls = FacesBeside(graph, bevel.faces);
    for (const TopoDS_Face& back : walls)  // of a groove that was meant to be there
      if (IsBackOfAny(back, walls))
        std::ranges::copy(ImagesOf(std::vector{back}, *moved.history), std::back_inserter(meant));
    // A wall that is still found in the moved shape has not changed, so nothing is looked for
    // behind it. This has to come after the search for meant grooves, which needs all walls.
    std::erase_if(walls, hasStayed);
    // The bevels are looked up in the history of `result`, not of `moved`, because filling behind
    // an earlier bevel may have replaced them.
    if (!walls.empty()) FillBehind(walls, ImagesOf(bevel.faces, *result.history), graph, result, meant);
  }
  return result;
}

KernelResult WithGroovesFilled(const TopoDS_Shape& solid, const KernelResult& bevelled,
                               const std::vector<TopoDS_Edge>& edges) {
  const FaceGraph graph(solid);
  KernelResult result = bevelled;
  for (const TopoDS_Edge& edge : edges) {
    std::vector<TopoDS_Face> walls, bevels;
    // An edge that the graph does not know yields no walls, and without walls no face counts as a
    // back.
    if (const int link = graph.FindLink(edge); link >= 0)
      for (const int side : {graph.Links()[link].first, graph.Links()[link].second})
        if (side >= 0) walls.push_back(graph.Face(side));
    for (const TopoDS_Shape& bevel : result.history->Generated(edge))
      if (bevel.ShapeType() == TopAbs_FACE) bevels.push_back(TopoDS::Face(bevel));
    FillBehind(walls, bevels, graph, result);
  }
  return result;
}

KernelResult WithGroovesFilled(const TopoDS_Shape& solid, const KernelResult& moved,
                               const std::vector<TopoDS_Face>& strips, const std::vector<TopoDS_Face>& now) {
  KernelResult result = moved;
  const FaceGraph graph(solid);
  const std::vector<TopoDS_Face> walls = FacesBeside(graph, strips);
  const auto isMeant = [&](const TopoDS_Face& back) { return IsBackOfAny(back, walls); };
  // A groove that was there between these walls stops all filling here, while the version for
  // bevels only spares the faces of that groove.
  if (std::ranges::any_of(walls, isMeant)) return result;
  // The edge of an opening where the round ends may get to where its side was.
  const auto wasThere = [&](const TopoDS_Face& face) {
    // Only directions are compared, not positions: a flat face is spared wherever it lies, if its
    // plane looks the same way as that of an old wall.
    return IsFlat(face) && std::ranges::any_of(walls, [&](const TopoDS_Face& wall) {
             return IsFlat(wall) &&
                    PlaneNear(wall).Axis().Direction().IsEqual(PlaneNear(face).Axis().Direction(), SmoothAngle);
           });
  };
  const std::vector<TopoDS_Face> strip = ImagesOf(now, *result.history);
  std::vector<TopoDS_Face> ends = FacesBeside(FaceGraph(result.shape), strip);
  std::erase_if(ends, [&](const TopoDS_Face& face) { return !wasThere(face); });
  FillBehind(walls, strip, graph, result, ends);
  return result;
}

std::vector<TopoDS_Face> AroundGrooves(const TopoDS_Shape& solid, const std::vector<BevelToKeep>& bevels,
                                       const std::vector<TopoDS_Face>& given) {
  if (!AreAnyStraight(bevels)) return {};
  const FaceGraph graph(solid);
  std::vector<TopoDS_Face> walls;  // as they lie in the solid: others may be turned, and pass for their own backs
  for (const TopoDS_Face& wall : given)
    if (const int face = graph.FindFace(wall); face >= 0) walls.push_back(graph.Face(face));
  const auto isWall = [&](const TopoDS_Face& face) {  // others far off may lie on its plane
    return HasCell(walls, face);
  };
  std::vector<TopoDS_Face> around;
  for (const BevelToKeep& bevel : bevels) {
    const std::vector<TopoDS_Face> beside =
        bevel.isTurned ? std::vector<TopoDS_Face>() : FacesBeside(graph, bevel.faces);
    // Both must lie beside the same bevel: one of the given walls, and a face that is the back of
    // one. The walls pass the surface test below as well, and are taken out at the end.
    if (std::ranges::any_of(beside, isWall) &&
        std::ranges::any_of(beside, [&](const TopoDS_Face& face) { return IsBackOfAny(face, walls); }))
      for (const TopoDS_Face& face : beside)
        if (HasSurfaceOf(walls, face)) AddOnce(around, face);
  }
  std::erase_if(around, isWall);
  return around;
}

// Whether all corners of a face lie on an upright wall or behind it.
static bool LiesBehind(const TopoDS_Face& face, const TopoDS_Face& wall) {
  const gp_Pnt on = InnerPoint(wall);
  const gp_Vec out(OutwardNormal(wall, on));
  const SurfaceForm form = FormOf(wall);
  const bool isFlat = IsFlat(wall), bulges = !isFlat && BulgesOut(wall);  // the side of a disc, not of a bore
  return std::ranges::all_of(EachVertex(face), [&](const TopoDS_Vertex& corner) {
    const gp_Pnt point = BRep_Tool::Pnt(corner);
    // Corners up to LengthTolerance in front of the wall still count as behind it, so a bevel that
    // ends right on the wall does too.
    if (isFlat) return gp_Vec(on, point).Dot(out) < LengthTolerance;
    // Positive outside the cylinder. With a radius of 5, a corner 4 away from the axis gives -1:
    // that is behind the side of a disc, but in front of a bore, where the sign is turned.
    const double beyond = gp_Lin(form.frame.Axis()).Distance(point) - form.radius;
    return (bulges ? beyond : -beyond) < LengthTolerance;
  });
}

// What a face has swept over in front of a wall.
static TopoDS_Shape SweptBefore(const TopoDS_Face& wall, const TopoDS_Face& face, const gp_Vec& way) {
  const TopoDS_Shape swept = BRepPrimAPI_MakePrism(face, way).Shape();
  // Four diagonals of the swept body. Centred on a point of the face, the cylinder or box then
  // reaches two diagonals to either side, past all that was swept.
  const double wide = 4 * std::sqrt(BoxOf(swept).SquareExtent());
  const gp_Pnt from = InnerPoint(face);
  if (!IsFlat(wall)) {
    const SurfaceForm form = FormOf(wall);
    const gp_Vec axis(form.frame.Direction());
    const gp_Pnt foot = form.frame.Location().Translated(axis * (HeightOver(form.frame, from) - wide / 2));
    const TopoDS_Shape round = BRepPrimAPI_MakeCylinder(gp_Ax2(foot, axis), form.radius, wide).Solid();
    // The material is within a disc but around a bore, so the space in front is outside the
    // cylinder for the one and inside it for the other.
    return Boolean(BulgesOut(wall) ? BooleanKind::Difference : BooleanKind::Intersection, swept, round).shape;
  }
  gp_Ax2 frame(from, OutwardNormal(wall, InnerParameter(wall)));
  const gp_Vec out(frame.Direction());
  // The way along the normal from the face to the plane of the wall. The box starts on that plane
  // and extends outwards; as it is built from a corner, it is also shifted back by half its width
  // in both directions along the plane.
  const gp_Vec onto = out * gp_Vec(from, InnerPoint(wall)).Dot(out);
  frame.Translate(onto - (gp_Vec(frame.XDirection()) + gp_Vec(frame.YDirection())) * (wide / 2));
  return Boolean(BooleanKind::Intersection, swept, BRepPrimAPI_MakeBox(frame, wide, wide, wide).Solid()).shape;
}

// Where a top moves away from the lower ends of its bevels, as a rib does that sinks, or stays behind, as a rib beside
// a block that gets higher.
struct LeftBelow {
  TopoDS_Face top, bevel;
  // Tells WithRampsCut to spare what the solid already had in the swept space.
  bool stays;
};

static std::vector<LeftBelow> TopsLeftBelow(const FaceGraph& graph, const std::vector<BevelToKeep>& bevels,
                                            const std::vector<TopoDS_Face>& moved, const gp_Vec& way) {
  const auto isMoved = [&](const TopoDS_Face& face) { return HasCell(moved, face); };
  const auto riseOf = [&](const TopoDS_Face& face) {
    // With a way of 10 upwards, a level top gives 10, an underside -10 and an upright side 0.
    // Faces that are not flat count as 0.
    return IsFlat(face) ? gp_Vec(OutwardNormal(face, InnerParameter(face))).Dot(way) : 0;
  };
  // Only faces that look straight along the way get past this; the small allowance is for
  // rounding.
  const double full = way.Magnitude() - LengthTolerance / 100;
  std::vector<LeftBelow> tops;
  for (const BevelToKeep& each : bevels)
    for (const TopoDS_Face& bevel : each.faces) {
      if (each.isTurned) continue;
      const std::vector<TopoDS_Face> beside = FacesBeside(graph, {bevel});
      const bool rises =
          std::ranges::any_of(beside, [&](const TopoDS_Face& face) { return isMoved(face) && riseOf(face) > full; });
      // A moved face is taken when it goes against its own normal, into the material. One that
      // stayed is taken only if it looks along the way and a moved face beside the same bevel has
      // risen by all of it.
      for (const TopoDS_Face& face : beside)
        if (isMoved(face) ? riseOf(face) < -LengthTolerance : rises && riseOf(face) > full)
          tops.push_back({face, bevel, !isMoved(face)});
    }
  return tops;
}

KernelResult WithRampsCut(const TopoDS_Shape& solid, const KernelResult& moved, const std::vector<BevelToKeep>& bevels,
                          const std::vector<TopoDS_Face>& faces, const gp_Vec& way) {
  if (!AreAnyStraight(bevels)) return moved;
  const FaceGraph graph(solid);
  KernelResult result = moved;
  // The wall must run along the way and still lie on its old surface, as that surface bounds the
  // cut. The bevel must have been behind it entirely, and some part of it must now stand out in
  // front.
  const auto hasRamp = [&](const TopoDS_Face& bevel, const TopoDS_Face& wall) {
    const auto isOnWall = [&](const TopoDS_Face& now) { return OnSameSurface(now, wall); };
    const std::vector<TopoDS_Face> wallNow = ImagesOf(std::vector{wall}, *result.history);
    return IsUpright(wall, way, SmoothAngle / 100) && LiesBehind(bevel, wall) && !wallNow.empty() &&
           std::ranges::all_of(wallNow, isOnWall) &&
           std::ranges::any_of(ImagesOf(std::vector{bevel}, *result.history),
                               [&](const TopoDS_Face& now) { return !LiesBehind(now, wall); });
  };
  for (const auto& [top, bevel, stays] : TopsLeftBelow(graph, bevels, faces, way)) {
    const std::vector<TopoDS_Face> walls = FacesBeside(graph, {bevel});
    const auto wall = std::ranges::find_if(walls, [&](const TopoDS_Face& other) { return hasRamp(bevel, other); });
    if (wall == walls.end()) continue;
    TopoDS_Shape ramp = SweptBefore(*wall, top, way);
    // Above a top that stayed, the swept space may contain parts that the solid had before. They
    // are no ramp and must not be cut away.
    if (stays) ramp = Boolean(BooleanKind::Difference, ramp, solid).shape;
    result.Then(Boolean(BooleanKind::Difference, result.shape, ramp));
  }
  return result;
}

}  // namespace kernel
