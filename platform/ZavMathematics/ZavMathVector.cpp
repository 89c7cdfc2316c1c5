#include "ZavMathVector.h"

#include "ZavMathConstants.h"

void ZavMathVector::Normalize() {
  const double norm = std::hypot(_X, _Y, _Z);  // also for tiny and huge vectors, whose square is lost
  if (norm > 0 && std::isfinite(norm)) {
    SetCoord(_X / norm, _Y / norm, _Z / norm);
  } else {
    SetCoord(1, 0, 0);
  }
}

double ZavMathVector::GetAngleTo(const ZavMathVector& v) const {
  // Exact near 0 and pi, where acos is not. The product of a null vector can be -0, which stands for pi.
  return std::atan2(Cross(v).Norm(), Dot(v) + 0.);
}

double ZavMathVector::GetAngleTo(const ZavMathVector& v, const ZavMathVector& normal) const {
  const double angle = GetAngleTo(v);
  return Cross(v).Dot(normal) < 0 ? ZavMath2PI - angle : angle;
}

bool ZavMathVector::IsParallel(const ZavMathVector& v, double angle) const {
  return Cross(v).Norm() <= std::sin(angle) * Norm() * v.Norm();
}

bool ZavMathVector::IsOrthogonal(const ZavMathVector& v, double angle) const {
  return std::abs(Dot(v)) <= std::sin(angle) * Norm() * v.Norm();
}
