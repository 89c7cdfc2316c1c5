#include "ZavBodyChecker.h"

#include <BRepCheck_Analyzer.hxx>

#include "OutcomeKernel.h"
#include "SelfIntersectionKernel.h"
#include "ZavBodyKernel.h"

bool ZavBodyChecker::IsValid(const ZavBody* body, const ZavBody* previous) {
  if (!body || body->GetNbDomains() == 0) return false;
  const TopoDS_Shape& shape = ZavShapeOf(*body);
  const TopoDS_Shape before = previous ? ZavShapeOf(*previous) : TopoDS_Shape();
  const bool cellsAreSound =
      previous && body->IsVolumic() ? ChangeIsSound(before, shape) : BRepCheck_Analyzer(shape).IsValid();
  return cellsAreSound && !HasVoidOutside(OnlySolidOf(shape)) && !IntersectsItself(shape, before);
}
