/*
 * Judges a ChangeReport by the moves and replacements that were appended beforehand, which it
 * turns into kernel sweeps and skins. Bodies that are not both volumic pass all three questions
 * without a look. The report and the skins are not copied and must outlive the checker.
 */
#include "ZavMoveChecker.h"

#include "CapGainKernel.h"
#include "ChangeReportKernel.h"
#include "SoundKernel.h"
#include "SweepCheckKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

bool ZavMoveChecker::IsOfSolids() const {
  return _Change.GetBefore().IsVolumic() && _Change.GetAfter().IsVolumic();
}

static std::vector<Sweep> SweepsOf(const auto& moves) {
  std::vector<Sweep> sweeps;
  for (const auto& move : moves)
    for (const ZavFace* face : move.faces) sweeps.push_back({ZavFaceOf(*face), KernelTransformation(move.way)});
  return sweeps;
}

bool ZavMoveChecker::HaveArrived() const {
  return !IsOfSolids() || ::HaveArrived(_Change.GetKernel(), SweepsOf(_Moves));
}

std::string ZavMoveChecker::FindFault() const {
  if (!IsOfSolids()) return {};
  std::vector<Replacement> replacements;
  for (const Replaced& each : _Replacements) {
    Replacement& next = replacements.emplace_back();
    for (const ZavFace* face : each.faces) next.faces.push_back(ZavFaceOf(*face));
    next.skin = ZavShapeOf(*each.skin);
  }
  const SolidChange& change = _Change.GetKernel();
  // Skins are judged by themselves only when there are no moves. One move beside them is enough to
  // take the path below, where just the moves are compared.
  if (!replacements.empty() && _Moves.empty()) return FaultOfReplacement(change, replacements);
  if (std::string fault = FaultOfMove(change, SweepsOf(_Moves)); !fault.empty()) return fault;
  if (IsInsideOut(change)) return "Nothing of the solid is left.";
  if (FoldsBack(change)) return "A face would fold back onto its neighbour.";
  return {};
}

// Only where one cap is free to go: then all that is gained or lost is known.
bool ZavMoveChecker::GainIsExact() const {
  // No move or several count as exact, because the gain is compared for a single cap only.
  if (_Moves.size() != 1 || !IsOfSolids()) return true;
  const gp_Trsf way = KernelTransformation(_Moves.front().way);
  std::vector<TopoDS_Face> cap;
  for (const ZavFace* face : _Moves.front().cap) cap.push_back(ZavFaceOf(*face));
  // A way that turns has another form and counts as exact too, as the sweep is compared along one
  // straight vector.
  return way.Form() != gp_Translation || GainsWhatCapSweeps(_Change.GetKernel(), cap, way.TranslationPart());
}
