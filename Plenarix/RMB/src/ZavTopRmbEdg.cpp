/*
 * Measures how two faces meet along an edge and keeps the marks that the renovation puts on it.
 * The gap and the range of angles are sampled on first request and then cached, so later changes
 * of geometry do not show in them. The mark and the target are write-once, and a conflicting
 * second value throws. The face getters only narrow the type of the base class.
 */
#include "ZavTopRmbEdg.h"

#include <algorithm>

#include "ZavBody.h"
#include "ZavTopRmbFac.h"

ZavTopRmbFac* ZavTopRmbEdg::GetFace(int i) const {
  return static_cast<ZavTopRmbFac*>(ZavTopRibEdg::GetFace(i));
}
ZavTopRmbFac* ZavTopRmbEdg::GetOtherFace(const ZavTopRibFac* face) const {
  return static_cast<ZavTopRmbFac*>(ZavTopRibEdg::GetOtherFace(face));
}

bool ZavTopRmbEdg::IsNonManifold() const {
  ZavListPtrZavCell faces;
  // Counted in the input body, so faces outside of it do not matter.
  return GetCell()->GetBoundedCells(GetInputBody(), faces) > 2;
}

double ZavTopRmbEdg::GetMaxGap() {
  if (_MaxGap) return *_MaxGap;
  constexpr int NbSteps = 20;
  _MaxGap = 0;
  // With fewer than two faces there is nothing to compare, and the gap stays 0.
  if (GetNbFaces() < 2) return 0;
  const ZavCrvLimits limits = GetCell()->GetLimits();
  for (int i = 0; i <= NbSteps; ++i) {
    const double at = limits.GetLow() + i * (limits.GetHigh() - limits.GetLow()) / NbSteps;
    ZavMathPoint on[2];
    // Both sides are evaluated at the same edge parameter through their own parameter curves, at
    // 21 places with the ends included.
    for (const int side : {1, 2}) {
      ZavSurParam image;
      if (!GetPCurve(side).Eval(at, image)) ThrowBadTopology();
      on[side - 1] = GetFace(side)->GetSurface()->EvalPoint(image);
    }
    _MaxGap = std::max(*_MaxGap, on[0].DistanceTo(on[1]));
  }
  return *_MaxGap;
}

const std::pair<double, double>& ZavTopRmbEdg::GetAngles() {
  if (_Angles) return *_Angles;
  constexpr int NbSteps = 10;
  constexpr double BesideEnd = 0.001;  // at its end a face may have no normal
  const double middle = GetFacesAngle();
  _Angles = {middle, middle};
  const bool isConstant = GetNbFaces() < 2 || (GetFace(1)->IsPlane() && GetFace(2)->IsPlane());
  for (int i = 0; i <= NbSteps && !isConstant; ++i) {
    // Samples lie at 0.001, 0.1, 0.2 and so on up to 0.9 and 0.999.
    const double angle = GetFacesAngleAt(std::clamp(static_cast<double>(i) / NbSteps, BesideEnd, 1 - BesideEnd));
    _Angles = {std::min(_Angles->first, angle), std::max(_Angles->second, angle)};
  }
  return *_Angles;
}

void ZavTopRmbEdg::SetFltMark(FltMark mark) {
  // Repeating the same mark is allowed, but changing or clearing it is not.
  if (_FltMark != NoMark && _FltMark != mark) ThrowInvalidInput();
  _FltMark = mark;
}
void ZavTopRmbEdg::SetTargetEdge(ZavSpcRmbEdg* target) {
  if (_Target) ThrowInvalidInput();
  _Target = target;
}
