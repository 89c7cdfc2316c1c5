/*
 * Cuts a bevel and its two sides across near a point, carries that section over to other sides and
 * makes a plane or cone through the result. SectionOf measures a bevel, SectionBetween fits its
 * widths or angle to new sides, and PlaneOfBevel and ConeOfBevel build the surface from the old
 * section and the new one. Sides must come in the same order for both sections, since index 0 and
 * 1 tie ends, normals and widths together.
 */
#include "BevelSurfaceKernel.h"

#include <Geom_ConicalSurface.hxx>
#include <Geom_Plane.hxx>
#include <gp_Quaternion.hxx>

#include "AxialPlaces.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

constexpr double EXACT = 1e-12;

bool FindRidge(BevelSection& section, const SheetNear (&sides)[2], const gp_Pnt& near) {
  const std::optional<gp_Pnt> at = MeetingPoint(near, {sides[0], sides[1]}, {});
  if (!at) return false;
  section.ridge = *at;
  for (int side : {0, 1}) section.normals[side] = sides[side].sheet->FootOf(*at, sides[side].hint).normal;
  const gp_Vec along = gp_Vec(section.normals[0]).Crossed(section.normals[1]);
  // Both normals have length one, so this is the sine of the angle between the sides. Where they
  // are nearly tangent the ridge has no reliable direction.
  if (along.Magnitude() < 1e-3) return false;
  section.along = along;
  return true;
}

// From the ridge, on a side; which of the two ways, the end of the bevel tells.
gp_Vec Aside(const BevelSection& section, int side) {
  return gp_Vec(section.along).Crossed(section.normals[side]);
}

// The place on a side at a straight distance from the ridge.
gp_Pnt PlaceOn(const SheetNear& side, const gp_Pnt& ridge, gp_Vec away, double width) {
  // Each step tilts the direction towards the foot on the side, so that the result keeps its
  // distance from the ridge while it closes in on a curved side. A foot too near the ridge would
  // give no usable direction.
  for (int step = 0; step < 50; step++) {
    const gp_Pnt start = ridge.Translated(away.Normalized() * width);
    const gp_Pnt foot = side.sheet->FootOf(start, side.hint).point;
    if (foot.Distance(start) < EXACT || foot.Distance(ridge) < width / 10) return start;
    away = gp_Vec(ridge, foot);
  }
  return ridge.Translated(away.Normalized() * width);
}

}  // namespace

std::optional<BevelSection> SectionOf(const SheetNear& bevel, const SheetNear (&sides)[2], const gp_Pnt& near) {
  BevelSection section;
  if (!FindRidge(section, sides, near)) return {};
  // The plane square to the ridge makes each end a single point, where side, bevel and plane meet.
  const Sheet cut(new Geom_Plane(section.ridge, section.along));
  for (int side : {0, 1}) {
    const auto end = MeetingPoint(section.ridge, {sides[side], bevel, {&cut, {}}}, {});
    if (!end || end->Distance(section.ridge) < 1e-6) return {};
    section.ends[side] = *end;
  }
  return section;
}

std::optional<std::array<double, 2>> WidthsBetween(const TopoDS_Face& bevel, const TopoDS_Face& side,
                                                   const TopoDS_Face& other) {
  const Sheet sheets[3] = {Sheet(BRep_Tool::Surface(bevel)), Sheet(BRep_Tool::Surface(side)),
                           Sheet(BRep_Tool::Surface(other))};
  const SheetNear sides[2] = {{&sheets[1], {}}, {&sheets[2], {}}};
  const auto section = SectionOf({&sheets[0], {}}, sides, InnerPoint(bevel));
  if (!section) return {};
  return std::array{section->ridge.Distance(section->ends[0]), section->ridge.Distance(section->ends[1])};
}

std::optional<BevelSection> SectionBetween(const SheetNear (&sides)[2], const gp_Pnt& near, const BevelSection& like,
                                           bool keepsAngle) {
  BevelSection section;
  if (!FindRidge(section, sides, near)) return {};
  gp_Vec away[2], wasAway[2];
  for (int side : {0, 1}) {
    const gp_Vec width(like.ridge, like.ends[side]);
    // The cross product may point away from the bevel. The old section tells the sign, which holds
    // for the new one as its normals are crossed in the same order.
    const double way = width.Dot(Aside(like, side)) < 0 ? -1 : 1;
    wasAway[side] = Aside(like, side) * way, away[side] = Aside(section, side) * way;
    section.ends[side] = PlaceOn(sides[side], section.ridge, away[side], width.Magnitude());
  }
  // The old way from end to end is split into its parts along the first side and along its normal,
  // and put together again at the new first side. The second end then gives the slope, and need
  // not lie on the second side.
  if (keepsAngle) {
    const gp_Vec across(like.ends[0], like.ends[1]);
    section.ends[1] = section.ends[0].Translated(away[0] * across.Dot(wasAway[0]) +
                                                 gp_Vec(section.normals[0]) * across.Dot(like.normals[0]));
  }
  return section;
}

// The rotation is about the origin of coordinates, so it also moves the location of a frame. Both
// builders below correct that afterwards.
gp_Trsf TurnOf(const gp_Dir& from, const gp_Dir& to) {
  gp_Trsf turn;
  if (!from.IsEqual(to, EXACT)) turn.SetRotation(gp_Quaternion(gp_Vec(from), gp_Vec(to)));
  return turn;
}

Handle(Geom_Surface) PlaneOfBevel(const Sheet& old, const BevelSection& before, const BevelSection& now) {
  const Sheet::Foot foot = old.FootOf(before.ends[0], {});
  const gp_Ax3 frame =  // other systems write planes as free forms
      old.Type() == GeomAbs_Plane ? old.Adaptor().Plane().Position() : gp_Ax3(foot.point, foot.normal);
  const auto normalOf = [](const BevelSection& section) {
    return gp_Vec(section.along).Crossed(gp_Vec(section.ends[0], section.ends[1]));
  };
  // The new normal has to point to the same side of the bevel as the old one, or the plane would
  // turn over.
  const bool isTurned = normalOf(before).Dot(frame.Direction()) < 0;
  gp_Ax3 next = frame.Transformed(TurnOf(frame.Direction(), normalOf(now) * (isTurned ? -1 : 1)));
  // Only across: along itself a plane goes nowhere.
  const gp_Vec out(next.Direction());
  next.Translate(out * gp_Vec(next.Location(), now.ends[0]).Dot(out));
  return new Geom_Plane(next);
}

Handle(Geom_Surface)
    ConeOfBevel(const Sheet& old, const BevelSection& before, const BevelSection& now, const SheetNear (&sides)[2]) {
  std::optional<gp_Lin> axis = AxisOf(*sides[0].sheet);
  if (!axis) axis = AxisOf(*sides[1].sheet);
  if (!axis || old.Type() != GeomAbs_Cone) return {};
  const gp_Cone cone = old.Adaptor().Cone();
  const gp_Dir was = cone.Axis().Direction();
  const gp_Dir direction = axis->Direction().Dot(was) < 0 ? axis->Direction().Reversed() : axis->Direction();
  const auto height = [&](const gp_Pnt& point) { return gp_Vec(axis->Location(), point).Dot(direction); };
  const double rise = height(now.ends[1]) - height(now.ends[0]),
               growth = axis->Distance(now.ends[1]) - axis->Distance(now.ends[0]);
  // Ends at one height would need a flat ring, and ends equally far from the axis a cylinder.
  if (std::abs(rise) < 1e-9 || std::abs(growth) < 1e-6 * std::abs(rise)) return {};
  // Negative where the bevel narrows along the axis. A rise of 2 with a growth of 1 gives about
  // 26.6 degrees.
  const double angle = std::atan(growth / rise);
  // Points keep their parameters, as far as the radius allows.
  const double along = gp_Vec(cone.Location(), before.ends[0]).Dot(was) / std::cos(cone.SemiAngle());
  // With the first end 5 from the axis, 2 along the slope and an angle of 30 degrees, the radius
  // is 4 and the frame starts 1.73 below that end. A radius cannot be negative, so at zero the
  // frame starts at the apex and the parameters shift.
  const double radius = std::max(0., axis->Distance(now.ends[0]) - along * std::sin(angle));
  const double start = height(now.ends[0]) - (axis->Distance(now.ends[0]) - radius) / std::tan(angle);
  gp_Ax3 frame = cone.Position().Transformed(TurnOf(was, direction));
  frame.SetLocation(axis->Location().Translated(gp_Vec(direction) * start));
  return new Geom_ConicalSurface(frame, angle, radius);
}

}  // namespace kernel
