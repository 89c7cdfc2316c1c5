#include "ZavBldRmbFac.h"

#include "ZavGeoFactory.h"
#include "ZavRmbContainer.h"
#include "ZavSurface.h"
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
  const bool isMoved = isRound && (_Target->IsMultiFace() || _Target->IsSwitched());
  _IsSurfaceMade = isMoved || (isFreeForm && (isRound || _Target->IsPlane()));
  if (_IsSurfaceMade) _Surface = CreateSurface(_Target->GetGeometry());
}

ZavSurface* ZavBldRmbFac::CreateSurface(const ZavSpcRmbFac::Geometry& geometry) const {
  if (_Target->IsPlane()) return _Factory->CreatePlane(_Target->GetPlane());
  if (_Target->IsSphere()) {  // poles stay outside the face
    ZavMathAxis axis;
    if (!_Target->GetSeed()->GetSurface()->GetAxisSystem(axis)) ThrowInvalidInput();
    axis.SetOrigin(geometry.origin);
    return _Factory->CreateSphere(axis, geometry.radius);
  }
  // Surfaces begin on the far side of the axis, so that the face does not run over their beginning.
  const ZavMathDirection& along = geometry.direction;
  const ZavMathPoint inside = _Target->GetSeed()->GetInnerPoint();
  const ZavMathDirection away = ZavMathLine(geometry.origin, along).Project(inside) - inside;
  const ZavMathAxis axis(geometry.origin, away, along.Cross(away), along);
  return _Target->IsTorus() ? _Factory->CreateTorus(axis, geometry.radius, geometry.minorRadius)
                            : _Factory->CreateCylinder(axis, geometry.radius);
}
