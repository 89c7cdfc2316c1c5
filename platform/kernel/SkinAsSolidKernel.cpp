/*
 * Lets an algorithm that needs a solid work on an open skin. The skin is closed by fill, the
 * algorithm runs on the closed shape, and the faces that stem from the filling are then left out
 * of the shell that is returned. The histories of both steps tell which face came from where, so
 * both callbacks have to set one.
 */
#include "SkinAsSolidKernel.h"

#include <BRep_Builder.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_MapOfOrientedShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Shell.hxx>

bool IsSkin(const TopoDS_Shape& shape) {
  return !shape.IsNull() && !TopExp_Explorer(shape, TopAbs_SOLID).More() && TopExp_Explorer(shape, TopAbs_FACE).More();
}

TopoDS_Shape ImageOf(const TopoDS_Shape& cell, const BRepTools_History& steps) {
  const TopTools_ListOfShape& images = steps.Modified(cell);
  // Without a recorded change the cell is either gone, which gives a null shape, or still itself.
  return !images.IsEmpty() ? images.First() : steps.IsRemoved(cell) ? TopoDS_Shape() : cell;
}

KernelResult WorkAsSolid(
    const TopoDS_Shape& skin,
    const std::function<KernelResult(const TopoDS_Shape& solid, const BRepTools_History& way)>& algorithm,
    const std::function<KernelResult(const TopoDS_Shape& skin)>& fill) {
  KernelResult steps = fill(skin);
  TopTools_MapOfShape own, fillings;
  for (TopExp_Explorer face(skin, TopAbs_FACE); face.More(); face.Next())
    own.Add(ImageOf(face.Current(), *steps.history));
  const TopoDS_Shape closed = steps.shape;
  bool turned = false;  // the skin's normals point into the solid
  // This map tells a face from its reverse, so a skin face found reversed in the closed shape
  // shows that the filling turned the skin around.
  TopTools_MapOfOrientedShape used;
  for (TopExp_Explorer face(skin, TopAbs_FACE); face.More(); face.Next()) used.Add(face.Current());
  for (TopExp_Explorer face(closed, TopAbs_FACE); face.More(); face.Next())
    turned = turned || used.Contains(face.Current().Reversed());
  const KernelResult done = algorithm(closed, *steps.history);
  for (TopExp_Explorer face(closed, TopAbs_FACE); face.More(); face.Next())
    if (!own.Contains(face.Current())) fillings.Add(ImageOf(face.Current(), *done.history));

  TopoDS_Shell shell;
  BRep_Builder().MakeShell(shell);
  for (TopExp_Explorer face(done.shape, TopAbs_FACE); face.More(); face.Next())
    if (!fillings.Contains(face.Current()))
      BRep_Builder().Add(shell, turned ? face.Current().Reversed() : face.Current());
  steps.Then(done);
  steps.shape = shell;
  return steps;
}
