/*
 * Shoots one ray for each chosen face, from a point inside it against its outward normal, and
 * keeps the nearest face that the ray hits. Run fills the map that both getters read, so they find
 * nothing before it.
 */
#include "ZavWallFacesSelector.h"

#include <IntCurvesFace_ShapeIntersector.hxx>
#include <algorithm>

#include "TolerancesKernel.h"
#include "ZavBodyKernel.h"

int ZavWallFacesSelector::Run() {
  _Opposite.clear();
  IntCurvesFace_ShapeIntersector ray;
  ray.Load(ZavShapeOf(_Body), LengthTolerance);
  for (const ZavFace* face : _Faces) {
    const ZavSurParam at = face->GetInnerParam();
    ZavMathVector out;
    // A face without an outward normal, or without a hit further down, gets no entry and does not
    // make Run fail.
    if (!_Body.GetOutwardNormal(face, at, out)) continue;
    const ZavMathPoint from = face->GetSurface()->EvalPoint(at);
    const gp_Dir inwards(-out.GetX(), -out.GetY(), -out.GetZ());
    // Starts a little way in, or the ray would hit the face that it leaves. The cap replaces the
    // infinite default by a finite length.
    ray.Perform(gp_Lin(gp_Pnt(from.GetX(), from.GetY(), from.GetZ()), inwards), 2 * LengthTolerance,
                std::min(_MaxThickness, 1e6));
    if (!ray.IsDone() || ray.NbPnt() == 0) continue;
    int nearest = 1;
    for (int i = 2; i <= ray.NbPnt(); ++i)
      if (ray.WParameter(i) < ray.WParameter(nearest)) nearest = i;
    if (ZavCell* cell = ZavCellOf(*_Body.GetFactory(), ray.Face(nearest))) _Opposite[face] = cell->GetAsFace();
  }
  return 0;
}

void ZavWallFacesSelector::GetFacesOnOtherWallSide(ZavListPtrZavFace& faces) const {
  for (const ZavFace* face : _Faces)
    if (ZavFace* opposite = GetFaceOnOtherWallSide(face)) faces.AppendIfAbsent(opposite);
}

ZavFace* ZavWallFacesSelector::GetFaceOnOtherWallSide(const ZavFace* face) const {
  const auto found = _Opposite.find(face);
  return found == _Opposite.end() ? nullptr : found->second;
}
