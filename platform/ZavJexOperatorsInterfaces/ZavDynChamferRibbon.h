#pragma once
#include "ZavDynFilletRibbon.h"

// What the two values of a chamfer mean: lengths along the supports, or angles in degrees.
enum ZavDynTypeChamfer : int {
  ZavDynChamfer_TwoLengths = 0,
  ZavDynChamfer_TwoAngles = 1,  // tell no size: refused
  ZavDynChamfer_LengthAngle = 2,
  ZavDynChamfer_AngleLength = 4,
  // 3, 5, 6, 7 are further ways to tell a length and an angle, 9 an angle and a length, 8 two angles.
};
enum ZavLiveTypeChamfer : int { ZavLiveChamfer_TwoLengths = 0 };  // the same values up to 7

// A chamfer on edges, measured on the given support faces.
class ZavDynChamferRibbon : public ZavDynFilletRibbon {
 public:
  ZavDynChamferRibbon() = default;
  ZavDynChamferRibbon(const ZavListPtrZavEdge& edges, const ZavListPtrZavFace& supports, ZavDynTypeChamfer type,
                      double left, double right, int propagation = 1)
      : _Edges(edges), _Supports(supports), _Type(type), _Left(left), _Right(right), _Propagation(propagation) {}
  short GetType() const override { return Chamfer; }
  const ZavListPtrZavEdge& GetInputEdges() const override { return _Edges; }

  const ZavListPtrZavEdge& GetEdge() const { return _Edges; }
  const ZavListPtrZavFace& GetSupport() const { return _Supports; }
  ZavDynTypeChamfer GetTypeChamfer() const { return _Type; }
  double GetLeftValue() const { return _Left; }
  double GetRightValue() const { return _Right; }
  int GetPropagationType() const { return _Propagation; }  // 0 none, 1 over tangent edges
  static bool IsLeftLength(ZavDynTypeChamfer type);
  static bool IsRightLength(ZavDynTypeChamfer type);

  void Dump(ZavHoxOutput& output) const override;
  void Stream(const ZavGeoFactory* factory, ZavMathStream& stream, int level) const override;
  void UnStream(const ZavGeoFactory& factory, ZavMathStream& stream, int level, double scale = 1) override;

 private:
  ZavListPtrZavEdge _Edges;
  ZavListPtrZavFace _Supports;
  ZavDynTypeChamfer _Type = ZavDynChamfer_LengthAngle;
  double _Left = 0, _Right = 0;
  int _Propagation = 1;
};
