#include "ZavMoveChecker.h"

#include "CapGainKernel.h"
#include "ShapeQueriesKernel.h"
#include "SweepCheckKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

std::string ZavMoveChecker::FindFault() const {
  if (!_Before.IsVolumic() || !_After.IsVolumic()) return {};
  std::vector<Replacement> replacements;
  for (const Replaced& each : _Replacements) {
    Replacement& next = replacements.emplace_back();
    for (const ZavFace* face : each.faces) next.faces.push_back(ZavFaceOf(*face));
    next.skin = ZavShapeOf(*each.skin);
  }
  if (!replacements.empty() && _Moves.empty())
    return FaultOfReplacement(ZavShapeOf(_Before), ZavShapeOf(_After), replacements);
  std::vector<Sweep> sweeps;
  for (const Move& move : _Moves)
    for (const ZavFace* face : move.faces) sweeps.push_back({ZavFaceOf(*face), KernelTransformation(move.way)});
  if (std::string fault = FaultOfMove(ZavShapeOf(_Before), ZavShapeOf(_After), sweeps); !fault.empty()) return fault;
  if (FoldsBack(ZavShapeOf(_Before), ZavShapeOf(_After))) return "A face would fold back onto its neighbour.";
  return {};
}

// Only where one cap is free to go: then all that is gained or lost is known.
bool ZavMoveChecker::GainIsExact() const {
  if (_Moves.size() != 1 || !_Before.IsVolumic() || !_After.IsVolumic()) return true;
  double wanted = 0, scale = 0;
  for (const Move& move : _Moves) {
    std::vector<TopoDS_Face> cap;
    for (const ZavFace* face : move.cap) cap.push_back(ZavFaceOf(*face));
    const gp_Trsf way = KernelTransformation(move.way);
    const std::optional<double> gain =
        way.Form() == gp_Translation ? GainOfCap(ZavShapeOf(_Before), cap, way.TranslationPart()) : std::nullopt;
    if (!gain) return true;
    wanted += *gain;
    for (const TopoDS_Face& face : cap) scale += MeasureArea(face).amount * gp_Vec(way.TranslationPart()).Magnitude();
  }
  const FacesOfTwo exchanged = FacesExchanged(ZavShapeOf(_Before), ZavShapeOf(_After));
  const TopoDS_Face first = ZavFaceOf(*_Moves.front().cap[1]);
  const gp_Pnt2d inside = InnerParameter(first);
  const Gain gain =
      GainBetween(exchanged.gone, exchanged.come, gp_Pln(PointAt(first, inside), OutwardNormal(first, inside)));
  constexpr double Exact = 1e-3;
  return std::abs(gain.amount - wanted) <= gain.uncertain + Exact * scale;
}
