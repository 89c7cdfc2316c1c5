#pragma once
#include "ZavCell.h"
#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavHoxFeatSpec.h"
#include "ZavMathPoint.h"
#include "ZavMathVector.h"

// A round hole of one diameter. Its faces can be set once; to read a list that is empty, to set one again, or to set no
// walls or supports throws "TopOpIntInvalidInput".
class ZavHoxFeatSpecHoleBasic : public ZavHoxFeatSpec {
 public:
  explicit ZavHoxFeatSpecHoleBasic(ZavBody* body) : ZavHoxFeatSpec(ZavRftFeatType_HoleBasic, body) {}

  double GetDiameter() const { return _Diameter; }
  void SetDiameter(double diameter) { _Diameter = diameter; }
  double GetDepth() const { return _Depth; }
  void SetDepth(double depth) { _Depth = depth; }
  void GetExtrDir(ZavMathVector& direction) const { direction = _Direction; }  // into the material
  void SetExtrDir(const ZavMathVector& direction) { _Direction = direction; }
  void GetPoint(ZavMathPoint& point) const { point = _Point; }  // where the axis meets the support
  void SetPoint(const ZavMathPoint& point) { _Point = point; }
  ZavDeclarativeType GetHoleType() const { return _HoleType; }
  void SetHoleType(ZavDeclarativeType type) { _HoleType = type; }
  using ClogType = ZavCellManifoldHoleNavigatorInterface::ZavHoleClogType;
  ClogType GetClogType() const { return _ClogType; }  // how it is closed
  void SetClogType(ClogType type) { _ClogType = type; }

  // Each replaces the list.
  void GetExtrusionFaces(ZavListPtrZavFace& faces) const { Read(_Walls, faces); }
  void SetExtrusionFaces(const ZavListPtrZavFace& faces) { Set(_Walls, faces, true); }
  void GetExtrusionSupps(ZavListPtrZavFace& faces) const { Read(_Supports, faces); }  // in which it begins
  void SetExtrusionSupps(const ZavListPtrZavFace& faces) { Set(_Supports, faces, true); }
  void GetExtrusionClogs(ZavListPtrZavFace& faces) const { Read(_Clogs, faces); }  // which close it
  void SetExtrusionClogs(const ZavListPtrZavFace& faces) { Set(_Clogs, faces, false); }
  void GetExtrusionExits(ZavListPtrZavFace& faces) const { Read(_Exits, faces); }  // through which it leaves
  void SetExtrusionExits(const ZavListPtrZavFace& faces) { Set(_Exits, faces, false); }

 private:
  static void Read(const ZavListPtrZavFace& stored, ZavListPtrZavFace& faces);
  static void Set(ZavListPtrZavFace& stored, const ZavListPtrZavFace& faces, bool needsSome);

  double _Diameter = 0, _Depth = 0;
  ZavMathVector _Direction{-77, -77, -77};  // never set
  ZavMathPoint _Point{0, 0, 0};
  ZavDeclarativeType _HoleType{};
  ClogType _ClogType{};
  ZavListPtrZavFace _Walls, _Supports, _Clogs, _Exits;
};
