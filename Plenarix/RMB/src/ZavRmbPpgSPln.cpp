/*
 * Finds a common direction for the tori that run smoothly into a plane. Run collects the tori and
 * cylinders along the smooth edges of the plane, weighs their directions together with its normal
 * and snaps the result if it can. ApplyToSpecs then offers it to the tori alone.
 */
#include "ZavRmbPpgSPln.h"

#include "ZavCell.h"
#include "ZavHoxOutput.h"
#include "ZavMathConstants.h"
#include "ZavRmbContainer.h"
#include "ZavSpcRmbEdg.h"
#include "ZavSpcRmbFac.h"
#include "ZavTopRmbFac.h"

ZavRmbPpgSPln::ZavRmbPpgSPln(ZavRmbContainer* container, ZavSpcRmbFac* plane)
    : ZavRmbObj(container, ZavRmbContainer::PlanePropagation), _Plane(plane) {}

void ZavRmbPpgSPln::Run() {
  if (_Done || _Plane->IsExcluded()) ThrowInvalidInput();
  _Done = true;
  for (const ZavSpcRmbEdg* edge : _Plane->GetEdgeSpecs()) {
    ZavSpcRmbFac* other = edge->GetOtherFaceSpec(_Plane);
    if (!other || other->IsExcluded() || !edge->IsSmooth()) continue;
    // One face can touch the plane along several edges but must count once.
    if (other->IsCylinder()) _Cylinders.AppendIfAbsent(other);
    if (other->IsTorus()) _Tori.AppendIfAbsent(other);
  }

  constexpr double Square = 15 * ZavDegreeToRadian;  // axes that differ less tell nothing about the plane
  const auto* container = static_cast<const ZavRmbContainer*>(GetContainer());
  const double tolerance = container->GetSettings().angularTolerance * ZavDegreeToRadian;
  const ZavMathDirection normal = _Plane->GetPlane().GetNormal();
  ZavMathVector sum = normal * _Plane->GetArea();
  _Area = _Plane->GetArea();
  const auto add = [&](const ZavMathDirection& direction, double area) {
    // A direction too far from the normal adds nothing to the sum and is noted as an anomaly,
    // though its area still counts in the total.
    if (direction.IsParallel(normal, tolerance))
      sum += (direction.Dot(normal) < 0 ? -direction : direction) * area;
    else
      AddAnomaly();
  };
  for (ZavSpcRmbFac* torus : _Tori) _Area += torus->GetArea(), add(torus->GetAxisDirection(), torus->GetArea());
  for (int i = 1; i <= _Cylinders.Size(); ++i) {
    ZavSpcRmbFac* first = _Cylinders[i];
    _Area += first->GetArea();
    for (int k = i + 1; k <= _Cylinders.Size(); ++k) {
      ZavSpcRmbFac* second = _Cylinders[k];
      // Two cylinders along x and y with areas of 10 and 6 vote for z with a weight of 8. A
      // cylinder votes in each pair that it forms, but its area enters the total once.
      if (!first->GetAxisDirection().IsParallel(second->GetAxisDirection(), Square))
        add(first->GetAxisDirection().Cross(second->GetAxisDirection()), (first->GetArea() + second->GetArea()) / 2);
    }
  }
  _Direction = sum;
  if (container->GetSettings().traceLevel != 0)
    ZavHoxOutput::GetOut() << "\n\nZavRmbPpgSPln_" << _Plane->GetSeed()->GetCell()->GetTag() << "  AxisArea = " << _Area
                           << "  AxisDir = " << _Direction << "\n              "
                           << "  AreaPln  = " << _Plane->GetArea() << "  VDirPln = " << normal
                           << "  Ag avec _AxisDir = " << normal.GetAngleTo(_Direction);
  // Snapping comes after the trace, which therefore shows the direction as computed.
  container->SnapToCanonicalDirection(_Direction);
}

void ZavRmbPpgSPln::ApplyToSpecs() {
  if (!_Done) ThrowInvalidInput();
  for (ZavSpcRmbFac* torus : _Tori) torus->AddDirectionCandidate(_Area, _Direction);
}
