#pragma once
#include <limits>

#include "ZavListVal.h"
#include "ZavMathPoint.h"

// A box along the main axes. Empty until something is added; an empty box has no extents and lies in every box.
class ZavMathBox {
 public:
  ZavMathBox() = default;
  ZavMathBox(const ZavMathPoint& a, const ZavMathPoint& b) { AddInside(a), AddInside(b); }

  bool IsEmpty() const { return _Low.GetX() > _High.GetX(); }
  void AddInside(const ZavMathPoint& point);
  void AddInside(const ZavMathBox& box);
  void SetToUnion(const ZavMathBox& a, const ZavMathBox& b);
  void SetEmpty() { *this = ZavMathBox(); }
  void Inflate(double distance);   // on all sides; a shrinking box may become empty
  void LocalScale(double factor);  // about its centre

  const ZavMathPoint& GetLowLimit() const { return _Low; }
  const ZavMathPoint& GetHighLimit() const { return _High; }
  void GetLimits(double& xMin, double& yMin, double& zMin, double& xMax, double& yMax, double& zMax) const {
    _Low.GetCoord(xMin, yMin, zMin), _High.GetCoord(xMax, yMax, zMax);
  }
  ZavMathPoint GetBoxCenter() const { return IsEmpty() ? ZavMathPoint() : _Low.GetMiddle(_High); }
  ZavMathVector GetExtents() const { return IsEmpty() ? ZavMathVector() : _High - _Low; }
  double GetDiagonal() const { return GetExtents().Norm(); }
  double Volume() const {
    const ZavMathVector extents = GetExtents();
    return extents.GetX() * extents.GetY() * extents.GetZ();
  }
  void GetCorners(ZavListValZavMathPoint& corners) const;  // eight, none for an empty box

  bool IsContaining(const ZavMathPoint& point) const;
  bool IsContaining(const ZavMathBox& box) const;
  bool IsIntersecting(const ZavMathBox& box) const;  // touching counts

 private:
  static constexpr double Huge = std::numeric_limits<double>::infinity();
  ZavMathPoint _Low{Huge, Huge, Huge}, _High{-Huge, -Huge, -Huge};
};
