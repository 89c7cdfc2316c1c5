#include "ZavfynDftrExtrusionRecognizer.h"

#include "ZavDefeatureRunOptions.h"
#include "ZavError.h"
#include "ZavTolerance.h"

using Context = ZavfynDefeatureContext;

void ZavfynDftrExtrusionRecognizer::Recognize() {
  Context& context = GetDefeatureContext();
  context.CheckInterruption(22307001);
  const auto navigator =
      ZavPJexCreateDRepNavigatorInterface(context.GetSoftwareConfiguration(), GetWorkBody().GetBody());
  if (!navigator) ZAV_THROW(InvalidInternalData);
  for (const auto& group : navigator->GetGroupNavigators()) {
    if (IsRejected(*group)) continue;
    Faces faces;
    ZavListPtrZavCell cells;
    group->GetCells(cells);
    for (ZavCell* cell : cells)
      if (ZavFace* face = cell->GetAsFace()) faces.Append(face);
    faces.RemoveDuplicates();
    if (!IsFrozen(faces) && (IsSelectAll() || IsPicked(faces))) Record(faces);
  }
}

// --- Holes ------------------------------------------------------------------------------------------------------

bool ZavfynDftrHoleRecognizer::IsSelectAll() const {
  return GetRunOptions().SelectAllFacesFromHoles;
}

bool ZavfynDftrHoleRecognizer::IsRejected(const ZavCellManifoldGroupNavigator& group) const {
  const ZavHoleNavigator* hole = group.GetAsHoleNavigatorInterface();
  if (!hole) return true;
  const double least = hole->GetDiameter() / 2, greatest = hole->GetSecondDiameter() / 2;
  const ZavTolerance tolerance(Context::LengthTolerance);
  if (const auto* limits = GetDefeatureContext().GetBehaviourManager().GetIndustryLimits())
    if (tolerance.IsGreater(limits->leastHoleRadius, least) ||
        tolerance.IsGreater(greatest, limits->greatestHoleRadius))
      return true;
  return !PassesFilters<ZavDefeatureHoleSelectionFilter>([&](const ZavDefeatureHoleSelectionFilter& filter) {
    return filter.radius.Holds(least, greatest, Context::LengthTolerance) &&
           filter.depth.Holds(hole->GetDepth(), hole->GetDepth(), Context::LengthTolerance);
  });
}
