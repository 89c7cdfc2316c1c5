/*
 * Settles the surface that a rebuilt face is to lie on: the seed's own where it can stay,
 * otherwise a new plane, sphere, cylinder or torus from the target's geometry. BuildSpcGeo makes
 * the choice and notes whether the surface was made here, which the destructor needs in order to
 * remove no other.
 */
#include "ZavBldRmbFac.h"

#include <cmath>

#include "ZavGeoFactory.h"
#include "ZavRmbContainer.h"
#include "ZavSurface.h"
#include "ZavTopRibVtx.h"
#include "ZavTopRmbEdg.h"
#include "ZavTopRmbFac.h"

ZavBldRmbFac::ZavBldRmbFac(ZavRmbContainer* container, ZavSpcRmbFac* target)
    : ZavRmbObj(container, ZavRmbContainer::FaceRebuild), _Target(target), _Factory(container->GetFactory()) {}

// What the result lies on stays.
ZavBldRmbFac::~ZavBldRmbFac() {
  if (_IsSurfaceMade) _Factory->Remove(_Surface);
}

void ZavBldRmbFac::BuildSpcGeo() {
  _Surface = _Target->GetSeed()->GetSurface();
  const bool isFreeForm = _Surface->GetType() != _Surface->GetCanonicalType();
  const bool isRound = _Target->IsCylinder() || _Target->IsSphere() || _Target->IsTorus();
  // A round face keeps the seed's surface only if it is canonical already, in one piece and not
  // switched. A plane is made anew only when it is free-form, even if it has several pieces.
  const bool isMoved = isRound && (_Target->IsMultiFace() || _Target->IsSwitched());
  _IsSurfaceMade = isMoved || (isFreeForm && (isRound || _Target->IsPlane()));
  if (_IsSurfaceMade) _Surface = CreateSurface(_Target->GetGeometry());
}

// The poles belong outside the face: one in a corner, as balls between fillets have it, would not go with the corner.
ZavMathAxis ZavBldRmbFac::GetAxisOfBall(const ZavMathPoint& centre) const {
  ZavMathAxis axis;
  if (!_Target->GetSeed()->GetSurface()->GetAxisSystem(axis)) ThrowInvalidInput();
  axis.SetOrigin(centre);
  const ZavMathDirection outwards = _Target->GetSeed()->GetInnerPoint() - centre, pole = axis.GetThirdDirection();
  // As angles, a corner within about 8 degrees of a pole counts as lying on it, and one more than
  // about 78 degrees from the middle makes the face wide.
  constexpr double Beside = 0.99, Wide = 0.2;  // cosines
  bool hasPole = false, isWide = false;
  for (const ZavTopRmbFac* piece : _Target->GetFaces())
    for (const ZavTopRmbEdg* edge : piece->GetEdges(0))
      for (const ZavTopRibVtx* end : {edge->GetStVertex(), edge->GetEnVertex()}) {
        const ZavMathDirection corner = end->GetCell()->GetPoint() - centre;
        hasPole = hasPole || std::abs(corner.Dot(pole)) > Beside;
        isWide = isWide || corner.Dot(outwards) < Wide;
      }
  if (!hasPole || isWide) return axis;
  const ZavMathDirection across = outwards.Cross(pole);
  // The new poles lie square to the direction of the face, and the first axis points away from it.
  return {centre, -outwards, across.Cross(-outwards), across};
}

ZavSurface* ZavBldRmbFac::CreateSurface(const ZavSpcRmbFac::Geometry& geometry) const {
  if (_Target->IsPlane()) return _Factory->CreatePlane(_Target->GetPlane());
  if (_Target->IsSphere()) return _Factory->CreateSphere(GetAxisOfBall(geometry.origin), geometry.radius);
  // Surfaces begin on the far side of the axis, so that the face does not run over their beginning.
  const ZavMathDirection& along = geometry.direction;
  const ZavMathPoint inside = _Target->GetSeed()->GetInnerPoint();
  // With the axis along z through the origin and the inner point at (5, 0, 0), this points along
  // -x.
  const ZavMathDirection away = ZavMathLine(geometry.origin, along).Project(inside) - inside;
  const ZavMathAxis axis(geometry.origin, away, along.Cross(away), along);
  return _Target->IsTorus() ? _Factory->CreateTorus(axis, geometry.radius, geometry.minorRadius)
                            : _Factory->CreateCylinder(axis, geometry.radius);
}
