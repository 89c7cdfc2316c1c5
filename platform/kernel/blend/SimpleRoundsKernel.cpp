/*
 * Replaces free-form rounds that a fillet left by simple surfaces. WithSimpleRounds gathers the
 * new free faces and the constant radii, and RingsOf looks for those that are nearly a torus
 * between two sides about one axis. Rolled then moves such a ring until its ball touches both
 * sides, and the face gets that exact surface. Where no ring is found, WithSimpleForms is tried on
 * the same faces.
 */
#include "SimpleRoundsKernel.h"

#include <Geom_SurfaceOfRevolution.hxx>

#include "CrossingKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "OneSurface.h"
#include "Same.h"
#include "SheetKernel.h"
#include "SimpleFormsKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Of an outline that was turned, just the axis; nothing for other free forms.
std::optional<SurfaceForm> FormOfSide(const TopoDS_Face& side) {
  SurfaceForm form = FormOf(side, Precision::Confusion());
  if (form.kind != SurfaceKind::Free) return form;
  const auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(WholeSurfaceOf(side));
  if (turned.IsNull()) return {};
  // The kind stays Free; only the frame is set, which is all that TurnsAbout needs.
  form.frame = gp_Ax3(turned->Axis().Location(), turned->Axis().Direction());
  return form;
}

// The sides that a round runs into, each surface once.
std::vector<TopoDS_Face> SidesOf(const FaceGraph& graph, const TopoDS_Face& round) {
  std::vector<TopoDS_Face> sides;
  const int index = graph.FindFace(round);
  for (const auto [link, other] : graph.Around(index)) {
    if (other < 0 || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
    const TopoDS_Face& side = graph.Face(other);
    if (FormOfSide(side) && !HasSurfaceOf(sides, side)) sides.push_back(side);
  }
  return sides;
}

// Whether a side turns about an axis, or lies square to it.
bool TurnsAbout(const gp_Ax3& axis, const SurfaceForm& side, double angle) {
  if (!side.frame.Direction().IsParallel(axis.Direction(), angle)) return false;
  const gp_Vec off(axis.Location(), side.frame.Location());
  return side.kind == SurfaceKind::Plane || off.Crossed(axis.Direction()).Magnitude() < LengthTolerance;
}

// From the nearest place of a side to a point. An outline that was turned may reach across its axis: it is asked on the
// side of the face.
gp_Vec WayFrom(const TopoDS_Face& side, const gp_Pnt& point) {
  const Sheet sheet(WholeSurfaceOf(side));
  gp_Pnt2d hint;
  if (const auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(sheet.Surface()); !turned.IsNull()) {
    const gp_Vec along(turned->Axis().Direction());
    const auto across = [&](const gp_Pnt& to) { return along.Crossed(gp_Vec(turned->Axis().Location(), to)); };
    const gp_Pnt2d inside = FaceRange(side).At(0.5, 0.5);
    // The first parameter of a turned surface is the angle about its axis. Turning the middle of
    // the face by the angle to the point gives a start for the search in the right half plane, on
    // the face's own side of the axis.
    const double turn = across(turned->Value(inside.X(), inside.Y())).AngleWithRef(across(point), along);
    hint.SetCoord(inside.X() + turn, inside.Y());
  }
  return {sheet.FootOf(point, hint).point, point};
}

// The ring of a ball that touches both sides, from one that nearly does. `axis` is that of a side.
std::optional<SurfaceForm> Rolled(SurfaceForm ring, const std::vector<TopoDS_Face>& sides, const gp_Ax3& axis) {
  constexpr int Steps = 8;
  const gp_Dir along = axis.Direction(), across = gp_Ax2(axis.Location(), along, ring.frame.XDirection()).XDirection();
  const double height = gp_Vec(axis.Location(), ring.frame.Location()).Dot(along);
  gp_Pnt middle = axis.Location().Translated(gp_Vec(along) * height);
  for (int step = 0; step < Steps; step++) {
    const gp_Pnt ball = middle.Translated(gp_Vec(across) * ring.radius);
    double rows[2][3];
    for (const int side : {0, 1}) {
      const gp_Vec off = WayFrom(sides[side], ball);
      // A ball centre this near to a side is far from touching it, and the direction away from it
      // would mean little.
      if (off.Magnitude() < ring.minorRadius / 2) return {};
      const gp_Dir away(off);
      rows[side][0] = away.Dot(across), rows[side][1] = away.Dot(along);
      rows[side][2] = ring.minorRadius - off.Magnitude();
    }
    // Two linear equations say how far the centre has to move for both distances to equal the
    // ball's radius. With a radius of 2, a plane below at 2.0003 and a cylinder inside at 1.9998,
    // the ring grows by 0.0002 and sinks by 0.0003. When both directions are nearly parallel there
    // is no single answer.
    const double whole = rows[0][0] * rows[1][1] - rows[0][1] * rows[1][0];
    if (std::abs(whole) < SameDirection) return {};
    const double outwards = (rows[0][2] * rows[1][1] - rows[0][1] * rows[1][2]) / whole;
    const double upwards = (rows[0][0] * rows[1][2] - rows[0][2] * rows[1][0]) / whole;
    ring.radius += outwards;
    middle.Translate(gp_Vec(along) * upwards);
    // A large step means that the face was not close to such a ring, so it keeps its form.
    if (std::hypot(outwards, upwards) > LengthTolerance) return {};
    if (std::hypot(outwards, upwards) > Precision::Confusion() / 100) continue;
    ring.frame = gp_Ax3(middle, along, across);
    return ring;
  }
  return {};
}

std::vector<SurfaceChange> RingsOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& rounds,
                                   const std::vector<double>& radii) {
  std::vector<SurfaceChange> changes;
  std::vector<std::pair<SurfaceForm, Handle(Geom_Surface)>> rings;  // halves lie on one
  const FaceGraph graph(solid);
  for (const TopoDS_Face& round : rounds) {
    SurfaceForm form = FormOf(round);
    const auto radius =
        std::ranges::find_if(radii, [&](double each) { return std::abs(each - form.minorRadius) < LengthTolerance; });
    if (form.kind != SurfaceKind::Torus || radius == radii.end()) continue;
    // The measured radius is only near the one asked for; from here on the exact one counts.
    form.minorRadius = *radius;
    constexpr double Roughly = 1e-3;  // radians
    const std::vector<TopoDS_Face> sides = SidesOf(graph, round);
    std::vector<SurfaceForm> forms;
    for (const TopoDS_Face& side : sides) forms.push_back(*FormOfSide(side));
    const auto turned = std::ranges::find_if(forms, [](const SurfaceForm& side) {
      return side.kind != SurfaceKind::Plane && side.kind != SurfaceKind::Sphere;
    });
    // The round itself is only roughly a torus, so its axis may be off by a thousandth, while the
    // sides have to agree closely. Two planes or spheres alone give no axis to start from.
    if (sides.size() != 2 || turned == forms.end() || !TurnsAbout(form.frame, *turned, Roughly) ||
        !std::ranges::all_of(forms, [&](auto& side) { return TurnsAbout(turned->frame, side, NearlySameDirection); }))
      continue;
    const std::optional<SurfaceForm> ring = Rolled(form, sides, turned->frame);
    if (!ring) continue;
    // Halves of one ring get the same surface object, so that they still count as one surface
    // later.
    auto known = std::ranges::find_if(rings, [&](const auto& each) { return SameSurface(each.first, *ring); });
    if (known == rings.end()) known = rings.insert(known, {*ring, SurfaceOf(*ring, FrameBeside(*ring, round))});
    changes.push_back({round, known->second});
  }
  return changes;
}

}  // namespace

KernelResult WithSimpleRounds(const TopoDS_Shape& before, KernelResult result,
                              const std::vector<FilletRibbon>& ribbons) {
  std::vector<TopoDS_Face> free;
  // The surface types are ordered with plane, cylinder, cone, sphere and torus first, so this
  // picks everything from Bezier surfaces on.
  for (const TopoDS_Face& face : FacesExchanged(before, result.shape).come)
    if (BRepAdaptor_Surface(face, false).GetType() >= GeomAbs_BezierSurface) free.push_back(face);
  if (free.empty()) return result;
  std::vector<double> radii;
  // Ribbons with a list of radii change along their way and leave no ring.
  for (const FilletRibbon& ribbon : ribbons)
    if (ribbon.radii.empty()) radii.push_back(ribbon.radius);
  const std::vector<SurfaceChange> rings = RingsOf(result.shape, free, radii);
  result.Then(rings.empty() ? WithSimpleForms(result.shape, free, 0) : WithSurfaces(result.shape, rings));
  return result;
}

}  // namespace kernel
