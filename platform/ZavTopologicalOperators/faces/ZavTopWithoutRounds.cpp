/*
 * Takes the fillets off a body by way of LiftedFillets and records the radius, places and faces of
 * each, in the same run that yields the bare shape.
 */
#include "ZavTopWithoutRounds.h"

#include "OperatorKernel.h"
#include "OrNoneKernel.h"
#include "RefilletKernel.h"
#include "ZavMathKernel.h"

ZavBody* ZavTopWithoutRounds::Compute() {
  // Cleared before the run, so a body without fillets leaves no rounds of an earlier run behind.
  _Rounds.clear();
  const auto takeOff = [&] {
    const LiftedFillets lifted(ZavShapeOf(*_Body));
    if (lifted.IsEmpty()) return KernelResult();
    for (const LiftedRound& lift : lifted.Rounds()) {
      Round& round = _Rounds.emplace_back(Round{lift.radius, {}, {}});
      for (const auto& edge : lift.places) {
        round.places.emplace_back();
        for (const gp_Pnt& place : edge) round.places.back().push_back(FromKernel(place));
      }
      for (const TopoDS_Face& face : lift.faces)
        round.faces.AppendIfAbsent(ZavCellOf(*_Body->GetFactory(), face)->GetAsFace());
    }
    return lifted.Bare();
  };
  return ZavRunAlgorithm(*this, {_Body}, "WithoutRounds", "TopOpIntBadTopology", [&] { return OrNone(takeOff); });
}
