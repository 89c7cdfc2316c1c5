#pragma once
#include "ZavManifold.h"
#include "ZavMathCircle.h"

// One button: a spherical cap that stands on a body or is sunk into it, with a round rim. A value.
class ZavRiloShapeButtonData {
 public:
  enum Side : int { Bump = 1, Dimple = 2 };
  ZavRiloShapeButtonData(const ZavListPtrZavCellManifold& top, const ZavListPtrZavCellManifold& supports, int side,
                         const ZavMathPoint& sphereCenter, double sphereRadius, const ZavMathCircle& rim)
      : _Top(top),
        _Supports(supports),
        _Side(side),
        _SphereCenter(sphereCenter),
        _SphereRadius(sphereRadius),
        _Rim(rim) {}

  int GetButtonType() const { return 0; }  // there is one type
  int GetButtonSide() const { return _Side; }
  double GetButtonHeight() const;  // of the cap above its rim
  const ZavMathPoint& GetSphereCenter() const { return _SphereCenter; }
  double GetSphereRadius() const { return _SphereRadius; }
  const ZavMathPoint& GetCircularEdgeCenter() const { return _Rim.GetCenter(); }
  double GetCircularEdgeRadius() const { return _Rim.GetRadius(); }
  const ZavMathPlane& GetCircularEdgePlane() const { return _Rim.GetPlane(); }

  // The fillets around its foot count with the supports.
  const ZavListPtrZavCellManifold& GetTopCellManifoldList() const { return _Top; }
  const ZavListPtrZavCellManifold& GetSupportCellManifoldList() const { return _Supports; }
  ZavListPtrZavCellManifold GetAllCellManifolds() const;
  bool Contains(const ZavCellManifold* manifold) const;
  bool Contains(ZavFace* face) const;
  // The same button on the same manifolds.
  bool IsEquivalentTo(const ZavRiloShapeButtonData& other, double tolerance = 1e-3) const;

 private:
  ZavListPtrZavCellManifold _Top, _Supports;
  int _Side;
  ZavMathPoint _SphereCenter;
  double _SphereRadius;
  ZavMathCircle _Rim;
};
