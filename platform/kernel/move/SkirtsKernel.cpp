/*
 * Stretches free-form faces whose surface ends at an edge shared with a shifted face. For each
 * face that is purely translated, its unchanged neighbours are looked at: when the common edge
 * runs along an end of the neighbour's surface, a stretched copy of that surface is made. The same
 * share between the two ends drives both the poles of the new surface and the rule that carries
 * points, so that the two agree. The new changes are entered only after the search.
 */
#include "SkirtsKernel.h"

#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BoundedSurface.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <gp_Quaternion.hxx>

#include "KernelBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// One of the four ends of a bounded surface.
struct End {
  bool ofU, isLast;
  double from, to;  // the parameter across, from the opposite end to this one

  // The share is 0 at the opposite end and 1 at this one, and clamped beyond. With from 10 and to
  // 0, a parameter of 2.5 gives (2.5 - 10) / (0 - 10) = 0.75.
  double ShareAt(const gp_Pnt2d& at) const {
    return std::clamp(((ofU ? at.X() : at.Y()) - from) / (to - from), 0., 1.);
  }
};

// Whether a free form is something simple in truth, such as a plane: that has a direction to keep, and no end.
bool GoesOn(const TopoDS_Face& face) {
  return FormOf(face).kind != SurfaceKind::Free;
}

// Tests the edge at five places against each of the four ends. All five must lie on the same end,
// as an edge that only touches it or leaves it again would be torn by an even stretch.
std::optional<End> EndAlong(FaceChanges& changes, int link, int face) {
  const Handle(Geom_Surface)& surface = changes.OldSheetOf(face).Surface();
  if (!surface->IsKind(STANDARD_TYPE(Geom_BoundedSurface))) return {};
  double u1, u2, v1, v2;
  surface->Bounds(u1, u2, v1, v2);
  for (const End& end :
       {End{true, false, u2, u1}, {true, true, u1, u2}, {false, false, v2, v1}, {false, true, v1, v2}}) {
    // A closed direction has no end: its first and last parameters are the same line.
    if (end.ofU ? surface->IsUPeriodic() : surface->IsVPeriodic()) continue;
    const auto runsThere = [&](double fraction) {
      return end.ShareAt(changes.OldParameter(link, face, fraction)) > 1 - 1e-6;
    };
    if (std::ranges::all_of(std::array{0., 0.25, 0.5, 0.75, 1.}, runsThere)) return end;
  }
  return {};
}

// The old surface is copied first, since points are still measured on it after the new one is
// made.
Handle(Geom_Surface) Stretched(const Handle(Geom_Surface) & old, const End& end, const gp_Vec& way) {
  const Handle(Geom_BSplineSurface) next =
      GeomConvert::SurfaceToBSplineSurface(Handle(Geom_Surface)::DownCast(old->Copy()));
  const int degree = end.ofU ? next->UDegree() : next->VDegree();
  const int rows = end.ofU ? next->NbUPoles() : next->NbVPoles();
  TColStd_Array1OfReal knots(1, rows + degree + 1);
  end.ofU ? next->UKnotSequence(knots) : next->VKnotSequence(knots);
  for (int i = 1; i <= next->NbUPoles(); i++)
    for (int j = 1; j <= next->NbVPoles(); j++) {
      double at = 0;  // where the pole pulls most
      // The mean of the knots that govern a pole. Poles moved in proportion to it shift a surface
      // without weights exactly in proportion to its parameter. With degree 3 and knots 0 0 0 0 1
      // 1 1 1, the four poles get shares of 0, 1/3, 2/3 and 1.
      for (int k = 1; k <= degree; k++) at += knots((end.ofU ? i : j) + k) / degree;
      next->SetPole(i, j, next->Pole(i, j).Translated(way * end.ShareAt({at, at})));
    }
  return Handle(Geom_Surface)(next);
}

}  // namespace

bool StretchSkirts(FaceChanges& changes, const std::vector<BevelToKeep>& bevels) {
  std::map<int, FaceChange> skirts;
  std::set<int> bevelled;
  for (const BevelToKeep& bevel : bevels)
    for (const TopoDS_Face& face : bevel.faces) bevelled.insert(changes.graph.FindFace(face));
  for (const auto& [face, change] : changes.All()) {
    // A turn has no single way by which the poles could be shifted.
    if (!change.motion || !change.motion->GetRotation().IsEqual(gp_Quaternion())) continue;
    const gp_Vec way(change.motion->TranslationPart());
    for (int link : changes.graph.LinksOf(face)) {
      const int other = changes.graph.Across(link, face);
      // Faces with a change of their own keep it, and a skirt between two shifted faces follows
      // the first one found.
      if (other < 0 || changes.Of(other) || skirts.contains(other) || changes.IsSmooth(link)) continue;
      if (bevelled.contains(other)) continue;
      const Sheet& old = changes.OldSheetOf(other);
      const std::optional<End> end = EndAlong(changes, link, other);
      if (!end) continue;
      // A plane or cylinder in disguise may only be stretched along itself, or it would lose its
      // form.
      if (GoesOn(changes.graph.Face(other)) && !RunsAlong(old, *change.motion)) continue;
      const gp_Pnt2d hint = changes.OldParameter(link, other, 0.5);
      const auto carry = [old, end, way, hint](const gp_Pnt& point) {
        return point.Translated(way * end->ShareAt(old.FootOf(point, hint).parameter));
      };
      skirts[other] = {{Stretched(old.Surface(), *end, way), {}}, carry, true, {}};
    }
  }
  // Entered only now, since the loop above walks through the changes and takes a face that has one
  // for a face that is already settled.
  for (auto& [face, change] : skirts) changes.Set(face, std::move(change));
  return !skirts.empty();
}

}  // namespace kernel
