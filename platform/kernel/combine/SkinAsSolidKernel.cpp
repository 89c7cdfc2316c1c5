/*
 * Lets an algorithm for solids work on an open skin: fillings close the skin, the algorithm runs
 * on the solid, and the faces that come from fillings are left out of the result. The histories of
 * both steps tell the skin's own faces from fillings and are chained into one. At the end, cells
 * that closing had replaced by copies are put back where the algorithm did not touch them, so that
 * unchanged parts of the skin stay the same objects.
 */
#include "SkinAsSolidKernel.h"

#include <BRepTools_ReShape.hxx>
#include <TopTools_MapOfOrientedShape.hxx>
#include <TopTools_MapOfShape.hxx>

#include "Cells.h"
#include "CompoundKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

bool IsSkin(const TopoDS_Shape& shape) {
  return !shape.IsNull() && !TopExp_Explorer(shape, TopAbs_SOLID).More() && TopExp_Explorer(shape, TopAbs_FACE).More();
}

TopoDS_Shape AsShell(const TopoDS_Shape& skin) {
  return ShellOf(EachFace(skin));
}

KernelResult CloseFlatBorders(const TopoDS_Shape& skin) {
  KernelResult closed = CloseShell(skin);
  TopTools_MapOfShape own;
  // Closing may replace the skin's faces, so they are known by their images; any other face is a
  // lid.
  for (const TopoDS_Face& face : EachFace(skin)) own.Add(ImageOf(face, *closed.history));
  for (const TopoDS_Face& face : EachFace(closed.shape))
    if (!own.Contains(face) && FormOf(face).kind != SurfaceKind::Plane)
      throw KernelFailure("the border of the skin is not flat", {skin});
  return closed;
}

TopoDS_Shape ImageOf(const TopoDS_Shape& cell, const BRepTools_History& steps) {
  const TopTools_ListOfShape& images = steps.Modified(cell);
  // The first image stands for a cell that was split. Null means that the cell is gone, and a cell
  // without any record stands for itself.
  return !images.IsEmpty() ? images.First() : steps.IsRemoved(cell) ? TopoDS_Shape() : cell;
}

namespace {

// Whether an edge can take the place of its copy in all faces around that: they lie on surfaces that it runs on.
bool RunsOnFacesOf(const TopoDS_Edge& edge, const TopoDS_Edge& copy,
                   const TopTools_IndexedDataMapOfShapeListOfShape& around) {
  // The index is 0 for a copy that is no longer an edge of the result.
  const int place = around.FindIndex(copy);
  if (!place) return false;
  for (const TopoDS_Shape& face : around(place)) {
    double first = 0, last = 0;
    // For a plane the kernel can compute this curve; on other surfaces the edge has to carry one
    // already.
    if (BRep_Tool::CurveOnSurface(edge, TopoDS::Face(face), first, last).IsNull()) return false;
  }
  return true;
}

bool RunsBackwards(const TopoDS_Edge& edge, const TopoDS_Edge& copy) {
  const auto pointAt = [](const TopoDS_Edge& each, double fraction) {
    const TopoDS_Edge forward = TopoDS::Edge(each.Oriented(TopAbs_FORWARD));
    return PointAt(forward, fraction);
  };
  // Compared near an end, since the middle is the same in both directions and the ends of a closed
  // edge coincide.
  return pointAt(edge, 0.1).Distance(pointAt(copy, 0.1)) > pointAt(edge, 0.1).Distance(pointAt(copy, 0.9));
}

// Closing a skin replaces cells around its borders. Those that were left alone afterwards come back.
void BringBack(const TopoDS_Shape& skin, const BRepTools_History& closing, const BRepTools_History& done,
               KernelResult& result) {
  TopTools_IndexedDataMapOfShapeListOfShape around;
  TopExp::MapShapesAndAncestors(result.shape, TopAbs_EDGE, TopAbs_FACE, around);
  BRepTools_ReShape back;
  TopTools_MapOfShape returned;
  for (const TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX}) {
    for (const TopoDS_Shape& each : CellListOf(skin, type)) {
      const TopTools_ListOfShape& copies = closing.Modified(each);
      // Cells that were split, or that closing left alone, have no single copy to exchange.
      if (copies.Extent() != 1 || closing.Modified(each).First().IsSame(each)) continue;
      const TopoDS_Shape copy = copies.First().Oriented(TopAbs_FORWARD);
      if (done.IsRemoved(copy) || !done.Modified(copy).IsEmpty()) continue;
      TopoDS_Shape cell = each.Oriented(TopAbs_FORWARD);
      if (type == TopAbs_EDGE) {
        if (!RunsOnFacesOf(TopoDS::Edge(cell), TopoDS::Edge(copy), around)) continue;
        // The cell takes over the orientation in which its copy is used, so one that runs the
        // other way is reversed first, or the borders of the faces would break.
        if (RunsBackwards(TopoDS::Edge(cell), TopoDS::Edge(copy))) cell.Reverse();
      }
      // Closing may have joined two cells in one copy; only the first of them can take its place.
      if (!returned.Add(copy)) continue;
      back.Replace(copy, cell);
    }
  }
  if (returned.IsEmpty()) return;
  KernelResult next{back.Apply(result.shape)};
  next.history = back.History();
  result.Then(next);
  // What has come back has no history.
  Handle(BRepTools_History) history = new BRepTools_History;
  for (const TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX}) {
    for (const TopoDS_Shape& cell : CellListOf(skin, type)) {
      if (result.history->IsRemoved(cell)) history->Remove(cell);
      // The chain leads from a returned cell to its copy and back to itself. Such entries are
      // dropped, or the cell would count as modified.
      for (const TopoDS_Shape& image : result.history->Modified(cell))
        if (!image.IsSame(cell)) history->AddModified(cell, image);
      for (const TopoDS_Shape& image : result.history->Generated(cell)) history->AddGenerated(cell, image);
    }
  }
  result.history = history;
}

}  // namespace

KernelResult WorkAsSolid(
    const TopoDS_Shape& skin,
    const std::function<KernelResult(const TopoDS_Shape& solid, const BRepTools_History& way)>& algorithm,
    const std::function<KernelResult(const TopoDS_Shape& skin)>& fill) {
  const KernelResult filled = fill(skin);
  TopTools_MapOfShape own, fillings;
  for (const TopoDS_Face& face : EachFace(skin)) own.Add(ImageOf(face, *filled.history));
  const TopoDS_Shape closed = filled.shape;
  bool turned = false;  // the skin's normals point into the solid
  // This map tells orientations apart, so a face is found below only if the solid uses it the
  // other way round than the skin does.
  TopTools_MapOfOrientedShape used;
  for (const TopoDS_Face& face : EachFace(skin)) used.Add(face);
  for (const TopoDS_Face& face : EachFace(closed)) turned = turned || used.Contains(face.Reversed());
  const KernelResult done = algorithm(closed, *filled.history);
  // The algorithm may have changed the fillings too, so they are followed through its history
  // before they are left out.
  for (const TopoDS_Face& face : EachFace(closed))
    if (!own.Contains(face)) fillings.Add(ImageOf(face, *done.history));

  std::vector<TopoDS_Shape> faces;
  // Turns the faces back, so that the normals of the result point to the same side as those of the
  // given skin.
  for (const TopoDS_Shape& face : EachFace(done.shape))
    if (!fillings.Contains(face)) faces.push_back(turned ? face.Reversed() : face);
  KernelResult steps;
  steps.Then(filled);
  steps.Then(done);
  // Set after both steps are chained, since the history leads to the solid's faces, of which the
  // shell takes only the skin's.
  steps.shape = ShellOf(faces);
  // Gets both histories apart: closing tells which cells have a copy, the algorithm's tells which
  // copies it left alone.
  BringBack(skin, *filled.history, *done.history, steps);
  return steps;
}

}  // namespace kernel
