#include "SimpleFormsKernel.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <ElCLib.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <map>
#include <numbers>
#include <optional>
#include <set>

#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "PlainFormsKernel.h"
#include "ResurfaceKernel.h"
#include "SheetKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double EXACT = 1e-5;

bool IsFree(const TopoDS_Face& face) {
  Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  while (const auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface))
    surface = trimmed->BasisSurface();
  return !surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface));
}

// How far a face may lie beside what it is in truth: as far as its borders do.
double RoughnessOf(const TopoDS_Face& face) {
  double rough = EXACT;
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    rough = std::max(rough, BRep_Tool::Tolerance(TopoDS::Edge(edge.Current())));
  return std::min(rough, LengthTolerance);
}

bool HasPole(const TopoDS_Face& face) {
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) return true;
  return false;
}

// The faces, their neighbours, and what these run into.
std::set<int> Around(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces, int rings) {
  std::set<int> all;
  for (const TopoDS_Face& face : faces) all.insert(graph.FindFace(face));
  for (int ring = 0; ring < rings; ring++)
    for (const int face : std::set<int>(all))
      for (const int link : graph.LinksOf(face))
        if (const int other = graph.Across(link, face); other >= 0) all.insert(other);
  return all;
}

// What free forms among the faces are in truth. Halves of one surface stay on one.
std::map<int, Handle(Geom_Surface)> SimpleSurfacesOf(const FaceGraph& graph, const std::set<int>& faces) {
  std::vector<std::pair<SurfaceForm, Handle(Geom_Surface)>> forms;
  std::map<int, Handle(Geom_Surface)> surfaces;
  for (const int index : faces) {
    const TopoDS_Face& face = graph.Face(index);
    if (!IsFree(face) || HasPole(face)) continue;
    const double rough = RoughnessOf(face);
    const SurfaceForm form = FormOf(face, rough);
    if (form.kind == SurfaceKind::Free) continue;
    auto known = std::find_if(forms.begin(), forms.end(),
                              [&](const auto& each) { return SameSurface(each.first, form, rough); });
    if (known == forms.end()) known = forms.insert(forms.end(), {form, SurfaceOf(form, FrameBehind(form, face))});
    surfaces[index] = known->second;
  }
  return surfaces;
}

std::vector<SurfaceChange> ChangesOf(const FaceGraph& graph, const std::map<int, Handle(Geom_Surface)>& surfaces) {
  std::vector<SurfaceChange> changes;
  for (const auto& [index, surface] : surfaces) changes.push_back({graph.Face(index), surface});
  return changes;
}

KernelResult MakeSimple(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, int rings) {
  KernelResult same;
  same.shape = solid;
  bool anyFree = false;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More() && !anyFree; face.Next())
    anyFree = IsFree(TopoDS::Face(face.Current()));
  if (!anyFree) return same;

  const FaceGraph graph(solid);
  std::map<int, Handle(Geom_Surface)> surfaces = SimpleSurfacesOf(graph, Around(graph, faces, rings));
  if (surfaces.empty()) return same;
  for (const auto& [index, surface] : std::map<int, Handle(Geom_Surface)>(surfaces))
    for (const int link : graph.LinksOf(index)) {
      const int other = graph.Across(link, index);
      if (other < 0 || surfaces.contains(other) || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
      surfaces[other] = BRep_Tool::Surface(graph.Face(other));  // or it would follow
    }
  WorkTask task("MakeSimple");  // whichever faces and rings have led to these
  task << solid;
  for (const auto& [index, surface] : surfaces) task << index;
  return task.Answer([&] {
    try {
      const KernelResult simple = ReplaceSurfaces(solid, ChangesOf(graph, surfaces), false, true);
      MakeFormsPlain(simple.shape, solid);  // the lines between halves of round faces
      return ChangeIsSound(solid, simple.shape) ? simple : same;
    } catch (const KernelFailure&) {
      return same;
    }
  });
}

// An arc, from its start on, where a free curve is one; nothing for other curves.
std::optional<CurvePiece> ArcOf(const TopoDS_Edge& edge) {
  double first = 0, last = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
  if (Handle(Geom_BSplineCurve)::DownCast(curve).IsNull()) return {};
  const CurveForm form = FormOf(edge, EXACT);
  if (form.kind != CurveKind::Circle) return {};
  gp_Pnt start;
  gp_Vec along;
  curve->D1(first, start, along);
  const gp_Vec across(form.frame.Location(), start);
  const gp_Circ circle(gp_Ax2(form.frame.Location(), across.Crossed(along), across), form.radius);
  const double end = ElCLib::Parameter(circle, curve->Value(last));
  return CurvePiece{new Geom_Circle(circle), 0, end > Precision::Angular() ? end : 2 * std::numbers::pi};
}

// Gives the arcs of a solid circles. Works on the shape itself, which must be new.
void MakeArcsRound(const TopoDS_Shape& fresh) {
  TopTools_IndexedDataMapOfShapeListOfShape edges;
  TopExp::MapShapesAndAncestors(fresh, TopAbs_EDGE, TopAbs_FACE, edges);
  const BRep_Builder builder;
  for (int i = 1; i <= edges.Extent(); i++) {
    const TopoDS_Edge& edge = TopoDS::Edge(edges.FindKey(i));
    const std::optional<CurvePiece> arc = BRep_Tool::Degenerated(edge) ? std::nullopt : ArcOf(edge);
    if (!arc) continue;
    struct Image {
      TopoDS_Edge edge;  // as the face has it: halves of one surface may see it on either side of a seam
      Handle(Geom_Surface) surface;
      Handle(Geom2d_Curve) curve;
    };
    std::vector<Image> images;
    for (const TopoDS_Shape& face : edges(i))
      for (TopExp_Explorer own(face.Oriented(TopAbs_FORWARD), TopAbs_EDGE); own.More(); own.Next()) {
        if (!own.Current().IsSame(edge)) continue;
        const TopoDS_Edge& there = TopoDS::Edge(own.Current());
        const Handle(Geom_Surface) surface = BRep_Tool::Surface(TopoDS::Face(face));
        double first = 0, last = 0;
        const Handle(Geom2d_Curve) old =
            BRep_Tool::CurveOnSurface(there, TopoDS::Face(face.Oriented(TopAbs_FORWARD)), first, last);
        images.push_back({there, surface, ImageOn(Sheet(surface), *arc, old->Value((first + last) / 2))});
      }
    const double tolerance = std::max(EXACT, BRep_Tool::Tolerance(edge));
    for (const Image& image : images) builder.UpdateEdge(edge, Handle(Geom2d_Curve)(), image.surface, {}, tolerance);
    builder.UpdateEdge(edge, arc->curve, tolerance);
    for (const Image& image : images) AddImage(image.edge, image.curve, image.surface, {});
    builder.Range(edge, arc->first, arc->last);
  }
}

// With all edges where they are: where surfaces nearly touch, new borders between them would run elsewhere.
KernelResult SimpleBelowEdges(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  KernelResult same;
  same.shape = solid;
  const FaceGraph graph(solid);
  const std::vector<SurfaceChange> changes = ChangesOf(graph, SimpleSurfacesOf(graph, Around(graph, faces, 0)));
  if (changes.empty()) return same;
  try {
    const KernelResult simple = PutUnder(solid, changes, LengthTolerance);
    MakeFormsPlain(simple.shape, solid);
    MakeArcsRound(simple.shape);
    return ChangeIsSound(solid, simple.shape) ? simple : same;
  } catch (const KernelFailure&) {
    return same;
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    return same;
  }
}

}  // namespace

KernelResult WithSimpleForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, int rings) {
  return (WorkTask("WithSimpleForms") << solid << faces << rings).Answer([&] {
    return MakeSimple(solid, faces, rings);
  });
}

bool IsFlatSpline(const TopoDS_Face& face) {
  return IsFree(face) && FormOf(face).kind == SurfaceKind::Plane;
}

KernelResult WithoutFlatSplines(const TopoDS_Shape& solid) {
  std::vector<TopoDS_Face> faces;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next())
    faces.push_back(TopoDS::Face(face.Current()));
  KernelResult result;
  result.shape = solid;
  const bool isSolid = !solid.IsNull() && solid.ShapeType() == TopAbs_SOLID;
  if (!isSolid || std::ranges::none_of(faces, IsFlatSpline)) return result;
  result = WithSimpleForms(solid, faces, 0);
  return result.shape.IsSame(solid) ? SimpleBelowEdges(solid, faces) : result;
}

}  // namespace kernel
