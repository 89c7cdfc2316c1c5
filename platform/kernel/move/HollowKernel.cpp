/*
 * Turns a solid into a shell whose walls lie between two depths below its faces, open where the
 * given faces were. The walls first move in to the depth `from`, and the openings are traced
 * through that step. Then the kernel's own hollowing is tried, and cutting out an offset copy if
 * that fails or leaves no proper hollow. Radii are checked before anything is built, so that a
 * refusal can name faces of the solid that was passed in.
 */
#include "HollowKernel.h"

#include <BRep_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <functional>
#include <optional>

#include "CombineKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

namespace {

std::vector<TopoDS_Face> AllBut(const std::vector<TopoDS_Face>& openings, const TopoDS_Shape& solid) {
  // The map compares without regard to orientation, so an opening is found whichever way it is
  // turned.
  TopTools_MapOfShape open;
  for (const TopoDS_Face& face : openings) open.Add(face);
  std::vector<TopoDS_Face> others;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next())
    if (!open.Contains(face.Current())) others.push_back(TopoDS::Face(face.Current()));
  return others;
}

void CheckRadii(const std::vector<TopoDS_Face>& faces, double inwards) {
  KernelFailure refusal("The wall is thicker than the radius.");
  for (const TopoDS_Face& face : faces) {
    // On a reversed face the surface normal points into the material, so inwards counts as plus
    // there and as minus elsewhere.
    const bool turned = face.Orientation() == TopAbs_REVERSED;
    try {
      GrownSurface(BRep_Tool::Surface(face), turned ? inwards : -inwards);
    } catch (const KernelFailure&) {
      refusal.culprits.push_back(face);
    }
  }
  if (!refusal.culprits.empty()) throw refusal;
}

// Takes away what the inside of the wall encloses. The openings are pushed out first, so that it ends beyond them.
KernelResult CutOut(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double thickness) {
  const TopoDS_Shape inside = OffsetFaces(solid, {{AllBut(openings, solid), -thickness}, {openings, thickness}}).shape;
  return Boolean(BooleanKind::Difference, solid, inside);
}

// Whether there is a hollow, with material behind every wall: the kernel's own hollowing can forget that of a hole that
// reaches into it.
bool IsHollow(const TopoDS_Shape& outcome, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls,
              double thickness) {
  const double lost = MeasureVolume(solid).amount - MeasureVolume(outcome).amount;
  return lost > 0 && std::all_of(walls.begin(), walls.end(), [&](const TopoDS_Face& wall) {
           const gp_Pnt2d at = InnerParameter(wall);
           const gp_Pnt within = PointAt(wall, at).Translated(gp_Vec(OutwardNormal(wall, at)) * (-thickness / 2));
           return LocateInSolid(outcome, within) < 0;
         });
}

}  // namespace

KernelResult HollowBetween(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double from,
                           double to) {
  const std::vector<TopoDS_Face> walls = AllBut(openings, solid);
  CheckRadii(walls, from);
  CheckRadii(walls, to);
  KernelResult steps;
  steps.shape = solid;
  if (from != 0) steps.Then(OffsetFaces(solid, walls, -from));
  std::vector<TopoDS_Face> open;
  for (const TopoDS_Face& face : openings) {
    // Moving the walls can also change the openings that they border. The images must be used from
    // here on: `AllBut` would not find the old faces in the new solid and would count its openings
    // as walls.
    if (steps.history->Modified(face).IsEmpty()) open.push_back(face);
    for (const TopoDS_Shape& image : steps.history->Modified(face)) open.push_back(TopoDS::Face(image));
  }
  // From 1 to 3, say, the walls have already come in by 1, so 2 remain, and `IsHollow` looks for
  // material 1 below each of them.
  const double thickness = to - from;
  const std::vector<TopoDS_Face> outer = AllBut(open, steps.shape);
  const std::function<KernelResult()> ways[] = {[&] { return Hollow(steps.shape, open, thickness); },
                                                [&] { return CutOut(steps.shape, open, thickness); }};
  std::optional<KernelFailure> refusal;
  for (const auto& way : ways) {
    try {
      const KernelResult hollow = way();
      if (!IsHollow(hollow.shape, steps.shape, outer, thickness)) continue;
      steps.Then(hollow);
      return steps;
    } catch (const KernelFailure& failure) {
      // The first way's reason wins over the second's. A result that is no hollow leaves no
      // reason, so the general message below appears only where neither way threw.
      if (!refusal) refusal = failure;
    }
  }
  throw refusal.value_or(KernelFailure("The walls run into each other.", {solid}));
}
