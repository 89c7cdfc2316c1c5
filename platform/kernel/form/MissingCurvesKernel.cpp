/*
 * Fills in what edges of a shape lack: a curve in space is worked out from an image on a face, and
 * an image from the curve in space. Nothing is done unless something is missing and no edge with a
 * length lacks both. The work goes on in a copy, curves first, as the images are drawn from them.
 */
#include "MissingCurvesKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepLib.hxx>
#include <BRep_Tool.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <ShapeFix_Wire.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>

#include "GuardedKernel.h"
#include "OutcomeKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

bool LacksCurve(const TopoDS_Edge& edge) {
  double first = 0, last = 0;
  return !BRep_Tool::Degenerated(edge) && BRep_Tool::Curve(edge, first, last).IsNull();
}
// Without a curve and without an image on any surface, there is nothing to derive the other from.
// Poles pass, as LacksCurve lets them.
bool LacksAll(const TopoDS_Edge& edge) {
  TopLoc_Location place;
  double first = 0, last = 0;
  Handle(Geom2d_Curve) image;
  Handle(Geom_Surface) surface;
  BRep_Tool::CurveOnSurface(edge, image, surface, place, first, last);
  return image.IsNull() && LacksCurve(edge);
}

// Planes need none.
bool LacksImages(const TopoDS_Face& face) {
  TopLoc_Location place;
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
  if (surface.IsNull() || surface->IsKind(STANDARD_TYPE(Geom_Plane))) return false;
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
    double first = 0, last = 0;
    if (BRep_Tool::CurveOnSurface(TopoDS::Edge(edge.Current()), surface, place, first, last).IsNull()) return true;
  }
  return false;
}

// The repaired wire is not read back: the images are written into the edges themselves, so the
// face must belong to the copy.
void AddImages(const TopoDS_Face& face) {
  for (TopoDS_Iterator wire(face.Oriented(TopAbs_FORWARD)); wire.More(); wire.Next()) {
    if (wire.Value().ShapeType() != TopAbs_WIRE) continue;
    ShapeFix_Wire repair(TopoDS::Wire(wire.Value()), TopoDS::Face(face.Oriented(TopAbs_FORWARD)), LengthTolerance);
    repair.FixEdgeCurves();
  }
}

}  // namespace

KernelResult WithMissingCurves(const TopoDS_Shape& shape) {
  KernelResult same;
  same.shape = shape;
  const auto anyLacks = [](const TopoDS_Shape& whole, TopAbs_ShapeEnum kind, const auto& lacks) {
    TopExp_Explorer part(whole, kind);
    while (part.More() && !lacks(part.Current())) part.Next();
    return part.More();
  };
  const auto lacksCurve = [](const TopoDS_Shape& edge) { return LacksCurve(TopoDS::Edge(edge)); };
  const auto lacksAll = [](const TopoDS_Shape& edge) { return LacksAll(TopoDS::Edge(edge)); };
  const auto lacksImages = [](const TopoDS_Shape& face) { return LacksImages(TopoDS::Face(face)); };
  if (!anyLacks(shape, TopAbs_EDGE, lacksCurve) && !anyLacks(shape, TopAbs_FACE, lacksImages)) return same;
  if (anyLacks(shape, TopAbs_EDGE, lacksAll)) return same;
  try {
    BRepBuilderAPI_Copy copy(shape, false);  // the given edges stay as they are
    // An edge between two faces may have an image on one only and no curve in space: this loop
    // builds the curve from that image, the next one the other image from the curve. Edges come up
    // once for each face, so each is asked again.
    for (TopExp_Explorer edge(copy.Shape(), TopAbs_EDGE); edge.More(); edge.Next())
      if (lacksCurve(edge.Current())) BRepLib::BuildCurve3d(TopoDS::Edge(edge.Current()));
    for (TopExp_Explorer face(copy.Shape(), TopAbs_FACE); face.More(); face.Next())
      if (lacksImages(face.Current())) AddImages(TopoDS::Face(face.Current()));
    return StepOf({shape}, copy.Shape(), ImagesOf(copy));
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    return same;
  }
}

}  // namespace kernel
