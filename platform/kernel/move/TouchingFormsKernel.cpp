#include "TouchingFormsKernel.h"

#include <BRepPrimAPI_MakePrism.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "CombineKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "PartedSolidKernel.h"
#include "ShapeQueriesKernel.h"
#include "SoundKernel.h"

inline namespace kernel {

namespace {

gp_Pln PlaneOf(const TopoDS_Face& face) {  // its direction leaves the material
  const gp_Pnt2d inside = InnerParameter(face);
  return gp_Pln(PointAt(face, inside), OutwardNormal(face, inside));
}

// Whether something that stands on a face turns back along it.
bool IsTouched(const FaceGraph& graph, int face) {
  constexpr double TURNED = 0.97 * std::numbers::pi;
  return std::ranges::any_of(graph.LinksOf(face), [&](int link) {
    return graph.Links()[link].second >= 0 && std::abs(BendAt(graph, link)) > TURNED;
  });
}

// What stands above the plane, with all of the solid that it needs to reach it again when that goes its way.
KernelResult WithFeet(KernelResult forms, const TopoDS_Shape& solid, const gp_Pln& plane, const gp_Vec& way) {
  std::vector<TopoDS_Face> soles;
  for (TopExp_Explorer it(forms.shape, TopAbs_FACE); it.More(); it.Next())
    if (const TopoDS_Face& face = TopoDS::Face(it.Current()); IsFlat(face)) {
      const gp_Pln sole = PlaneOf(face);
      if (plane.Distance(sole.Location()) < Precision::Confusion() &&
          sole.Axis().IsOpposite(plane.Axis(), Precision::Confusion()))
        soles.push_back(face);
    }
  for (const TopoDS_Face& sole : soles) {  // a part of it may reach out over nothing
    const TopoDS_Shape foot = Boolean(BooleanKind::Intersection, BRepPrimAPI_MakePrism(sole, way).Shape(), solid).shape;
    forms.Then(Boolean(BooleanKind::Union, forms.shape, foot));
  }
  return forms;
}

// Whether others would go along: below the forms, all faces on one plane may have become one.
bool AreOneWithOthers(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces, const BRepTools_History& steps) {
  TopTools_MapOfShape own, moving;
  for (const TopoDS_Face& face : faces) own.Add(face);
  for (const TopoDS_Face& image : ImagesOf(faces, steps)) moving.Add(image);
  for (int other = 0; other < graph.NbFaces(); other++) {
    if (own.Contains(graph.Face(other))) continue;
    const auto images = ImagesOf(std::vector<TopoDS_Face>{graph.Face(other)}, steps);
    if (std::ranges::any_of(images, [&](const TopoDS_Face& image) { return moving.Contains(image); })) return true;
  }
  return false;
}

}  // namespace

std::optional<KernelResult> MoveBelowForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                           const gp_Trsf& motion, const std::vector<BevelToKeep>& bevels) {
  if (motion.Form() != gp_Translation || faces.empty() || !std::ranges::all_of(faces, IsFlat)) return {};
  const FaceGraph graph(solid);
  const auto isKnown = [&](const TopoDS_Face& face) { return graph.FindFace(face) >= 0; };
  const auto isTouched = [&](const TopoDS_Face& face) { return IsTouched(graph, graph.FindFace(face)); };
  if (!std::ranges::all_of(faces, isKnown)) return {};
  const gp_Pln plane = PlaneOf(graph.Face(graph.FindFace(faces.front())));  // the given face may be turned
  const gp_Vec way = motion.TranslationPart();
  if (way.Dot(plane.Axis().Direction()) >= 0 || std::ranges::none_of(faces, isTouched)) return {};
  try {
    const TopoDS_Shape above = SpaceAbove(plane, solid);
    const KernelResult standing = Boolean(BooleanKind::Intersection, solid, above);
    if (!TopExp_Explorer(standing.shape, TopAbs_SOLID).More()) return {};  // what touches the face lies below it
    KernelResult rest = Boolean(BooleanKind::Difference, solid, above);
    const BRepTools_History steps = *rest.history;
    if (AreOneWithOthers(graph, faces, steps)) return {};
    rest.Then(MoveFaces(rest.shape, ImagesOf(faces, steps), motion, true, ImagesOf(bevels, steps)));
    KernelResult forms = WithFeet(standing, solid, plane, way);
    const KernelResult both = Boolean(BooleanKind::Union, rest.shape, forms.shape);
    rest.Then(both), forms.Then(both);
    rest.history = HistoryOfBoth(solid, rest, forms);
    if (ChangeIsSound(solid, rest.shape)) return rest;
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  return {};
}

}  // namespace kernel
