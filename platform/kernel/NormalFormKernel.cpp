#include "NormalFormKernel.h"

#include <BRepTools_ReShape.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeUpgrade_ShapeDivideClosed.hxx>
#include <ShapeUpgrade_ShapeDivideClosedEdges.hxx>

namespace {

template <class Divider>
void Divide(KernelResult& steps) {
  Divider divider(steps.shape);
  divider.SetNbSplitPoints(1);
  if (!divider.Perform()) return;
  KernelResult step;
  step.shape = divider.Result();
  step.history = divider.GetContext()->History();
  steps.Then(step);
}

}  // namespace

KernelResult ToNormalForm(const TopoDS_Shape& shape) {
  KernelResult steps;
  steps.shape = shape;
  Divide<ShapeUpgrade_ShapeDivideClosed>(steps);
  Divide<ShapeUpgrade_ShapeDivideClosedEdges>(steps);
  return steps;
}
