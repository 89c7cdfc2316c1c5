#include "HollowKernel.h"

#include <BRep_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>

#include "CombineKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

namespace {

std::vector<TopoDS_Face> AllBut(const std::vector<TopoDS_Face>& openings, const TopoDS_Shape& solid) {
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
    if (steps.history->Modified(face).IsEmpty()) open.push_back(face);
    for (const TopoDS_Shape& image : steps.history->Modified(face)) open.push_back(TopoDS::Face(image));
  }
  try {
    steps.Then(Hollow(steps.shape, open, to - from));
  } catch (const KernelFailure&) {
    if (openings.empty()) throw;
    steps.Then(CutOut(steps.shape, open, to - from));
  }
  return steps;
}
