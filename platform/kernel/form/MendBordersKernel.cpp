/*
 * Finds faces that fail the kernel's check, mends their borders on a copy, and separately shrinks
 * corners whose tolerance is far larger than their edges need. Mending first widens corners, which
 * changes no geometry, and turns to the kernel's repair where that is not enough. A mended shape
 * is accepted only if it has as many faces and edges as before and all its faces pass; otherwise
 * the given shape is returned.
 */
#include "MendBordersKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Face.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <functional>
#include <optional>
#include <vector>

#include "CheckLimits.h"
#include "EditEffort.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "TolerancesKernel.h"
#include "WorkCosts.h"

inline namespace kernel {

static TopTools_IndexedMapOfShape PartsOf(const TopoDS_Shape& shape, TopAbs_ShapeEnum kind) {
  TopTools_IndexedMapOfShape parts;
  TopExp::MapShapes(shape, kind, parts);
  return parts;
}

// A face with more than `ManyBorders` wires counts as valid without being looked at, so it is
// neither reported as faulty nor a reason to reject a mended shape.
static bool IsValidFace(const TopoDS_Shape& face) {
  EditEffort::Spend(CostOfCheck(face));
  return face.NbChildren() > CheckLimits::ManyBorders || BRepCheck_Analyzer(face).IsValid();
}

// Rough edges may cross just beyond the corner where they meet: then its tolerance is only a little too small. Arcs
// that nearly touch there cross farther on.
static void WidenCorners(const TopoDS_Shape& face, int times) {
  const TopTools_IndexedMapOfShape corners = PartsOf(face, TopAbs_VERTEX);
  // The face is checked before each round, so widening stops as soon as it passes. Four rounds
  // make a tolerance up to 16 times as large, within `LengthTolerance`. One that is larger already
  // stays, because the kernel does not lower it by this call.
  for (int i = 0; i < times && !IsValidFace(face); i++)
    std::for_each(corners.cbegin(), corners.cend(), [](const TopoDS_Shape& corner) {
      const TopoDS_Vertex& vertex = TopoDS::Vertex(corner);
      BRep_Builder().UpdateVertex(vertex, std::min(2 * BRep_Tool::Tolerance(vertex), LengthTolerance));
    });
}

static std::optional<KernelResult> Mended(const TopoDS_Shape& shape, const std::vector<TopoDS_Shape>& wrong,
                                          int widenings) {
  BRepBuilderAPI_Copy copy(shape);  // the given edges keep their tolerances
  const Handle(ShapeBuild_ReShape) exchanged = new ShapeBuild_ReShape;
  for (const TopoDS_Shape& face : wrong) {
    const TopoDS_Face own = TopoDS::Face(copy.ModifiedShape(face));
    WidenCorners(own, widenings);
    if (IsValidFace(own)) continue;
    const Handle(ShapeFix_Face) repair = new ShapeFix_Face(own);
    // All repairs share one record, so that an edge replaced in one face is also replaced in the
    // face beside it.
    repair->SetContext(exchanged);
    repair->SetPrecision(LengthTolerance / 100);
    repair->SetMaxTolerance(LengthTolerance);
    repair->Perform();
  }
  // The history has to lead from the given cells, so the step to the copy comes first and the
  // repair is joined to it.
  KernelResult result = StepOf({shape}, copy.Shape(), ImagesOf(copy));
  result.Then(StepOf(result.shape, *exchanged));
  // The repair may drop or split edges; such a result is thrown away.
  for (const TopAbs_ShapeEnum kind : {TopAbs_FACE, TopAbs_EDGE})
    if (PartsOf(result.shape, kind).Extent() != PartsOf(shape, kind).Extent()) return {};
  const TopTools_IndexedMapOfShape mended = PartsOf(result.shape, TopAbs_FACE);
  // All faces are checked, not just the repaired ones: they share corners and edges with their
  // neighbours, which may have suffered.
  return std::all_of(mended.cbegin(), mended.cend(), IsValidFace) ? std::optional(result) : std::nullopt;
}

// How far the edges and their images on the faces end beside a corner.
static double NeededReach(const TopoDS_Vertex& corner, const TopTools_IndexedDataMapOfShapeListOfShape& edgesOf,
                          const TopTools_IndexedDataMapOfShapeListOfShape& facesOf) {
  const gp_Pnt place = BRep_Tool::Pnt(corner);
  // Starting from the kernel's smallest distance keeps the new tolerance above zero, even where
  // all edges end exactly at the corner.
  double reach = Precision::Confusion();
  for (const TopoDS_Shape& each : edgesOf.FindFromKey(corner)) {
    const TopoDS_Edge& edge = TopoDS::Edge(each);
    reach = std::max(reach, BRep_Tool::Tolerance(edge));
    const double at = BRep_Tool::Parameter(corner, edge);
    double first = 0, last = 0;
    // An edge shrunk to a point, as at a pole, has no curve in space and counts through its images
    // on the faces.
    if (const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last); !curve.IsNull())
      reach = std::max(reach, curve->Value(at).Distance(place));
    for (const TopoDS_Shape& face : facesOf.FindFromKey(edge))
      reach = std::max(reach, PointAt(TopoDS::Face(face), ParameterOn(TopoDS::Face(face), edge, at)).Distance(place));
  }
  return reach;
}

KernelResult WithCornersInReach(const TopoDS_Shape& shape) {
  constexpr double Needless = 10;  // times what is needed
  KernelResult result;
  result.shape = shape;
  std::vector<TopoDS_Vertex> far;
  const TopTools_IndexedMapOfShape corners = PartsOf(shape, TopAbs_VERTEX);
  for (int i = 1; i <= corners.Extent(); i++)
    if (const TopoDS_Vertex& corner = TopoDS::Vertex(corners(i)); BRep_Tool::Tolerance(corner) > CheckLimits::Gap)
      far.push_back(corner);
  if (far.empty()) return result;
  TopTools_IndexedDataMapOfShapeListOfShape edgesOf, facesOf;
  TopExp::MapShapesAndAncestors(shape, TopAbs_VERTEX, TopAbs_EDGE, edgesOf);
  TopExp::MapShapesAndAncestors(shape, TopAbs_EDGE, TopAbs_FACE, facesOf);
  BRepTools_ReShape exchanged;
  for (const TopoDS_Vertex& corner : far) {
    const double needed = NeededReach(corner, edgesOf, facesOf);
    // Where 0.001 is needed, a corner that reaches 0.009 stays, and one that reaches 0.02 is
    // replaced by one of 0.00101. The extra hundredth keeps ends that lie right at the rim inside.
    if (BRep_Tool::Tolerance(corner) < Needless * needed) continue;
    TopoDS_Vertex next;
    // A new corner is made because the kernel's update can only raise a tolerance, and the given
    // shape is to stay as it is.
    BRep_Builder().MakeVertex(next, BRep_Tool::Pnt(corner), 1.01 * needed);
    exchanged.Replace(corner.Oriented(TopAbs_FORWARD), next);
  }
  return StepOf(shape, exchanged);
}

std::vector<TopoDS_Shape> FaultyFaces(const TopoDS_Shape& shape) {
  constexpr int MostFaces = 1000;  // a fifth of a millisecond each
  const TopTools_IndexedMapOfShape faces = PartsOf(shape, TopAbs_FACE);
  std::vector<TopoDS_Shape> faulty;
  // Beyond the limit the list is empty, just as for a shape without faults.
  if (faces.Extent() <= MostFaces)
    std::copy_if(faces.cbegin(), faces.cend(), std::back_inserter(faulty), std::not_fn(IsValidFace));
  return faulty;
}

KernelResult WithBordersMended(const TopoDS_Shape& shape, const std::vector<TopoDS_Shape>& faulty) {
  constexpr int Little = 1, Much = 4;
  // The gentler try comes first. Each one starts from a fresh copy of the given shape, so the
  // second does not build on what the first has widened.
  for (const int widenings : {Little, Much})
    if (const auto mended = faulty.empty() ? std::nullopt : Mended(shape, faulty, widenings)) return *mended;
  KernelResult same;
  same.shape = shape;
  return same;
}

}  // namespace kernel
