/*
 * Builds, combines, applies and recognises transformations that send a point p to _Linear * p +
 * _Translation. The constructors first find the matrix and then the translation that keeps or
 * places the right point. The tests go the other way: they read the kind of transformation, its
 * centre, axis or angle back from the coefficients, within a tolerance.
 */
#include "ZavMathTransformation.h"

#include <algorithm>

namespace {

// The matrix works on vectors, so points pass through it as their vectors from here.
const ZavMathPoint Origin;

// Of the coefficients of two matrices; a NaN counts as a difference.
bool AreEqual(const ZavMath3x3Matrix& a, const ZavMath3x3Matrix& b, double tolerance) {
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column)
      if (!(std::abs(a(row, column) - b(row, column)) <= tolerance)) return false;
  return true;
}

// Turns each unit vector by Rodrigues' formula; the images are the columns of the matrix. The axis
// must have length 1, which its type ensures. A quarter turn about z sends (1, 0, 0) to (0, 1, 0).
ZavMath3x3Matrix Turn(const ZavMathDirection& axis, double angle) {
  const double cosine = std::cos(angle), sine = std::sin(angle);
  const auto image = [&](const ZavMathVector& v) {
    return v * cosine + axis.Cross(v) * sine + axis * (axis.Dot(v) * (1 - cosine));
  };
  return {image({1, 0, 0}), image({0, 1, 0}), image({0, 0, 1})};
}

ZavMath3x3Matrix Columns(const ZavMathAxis& axis) {
  return {axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection()};
}

ZavMath3x3Matrix Stretch(double ratio) {
  return {{ratio, 0, 0}, {0, ratio, 0}, {0, 0, ratio}};
}

}  // namespace

// The translation keeps the centre in place: with centre x = 10 and ratio 3 it is -20, so 10 stays
// 10 and 11 becomes 13.
ZavMathTransformation::ZavMathTransformation(const ZavMathPoint& centre, double ratio)
    : _Linear(Stretch(ratio)), _Translation((centre - Origin) * (1 - ratio)) {}

ZavMathTransformation::ZavMathTransformation(const ZavMathLine& axis, double angle)
    : _Linear(Turn(axis.GetDirection(), angle)) {
  const ZavMathVector centre = axis.GetOrigin() - Origin;
  _Translation = centre - _Linear * centre;
}

ZavMathTransformation::ZavMathTransformation(const ZavMathPlane& mirror) {
  const ZavMathVector normal = mirror.GetNormal();
  const auto image = [&](const ZavMathVector& v) { return v - normal * (2 * normal.Dot(v)); };
  _Linear = {image({1, 0, 0}), image({0, 1, 0}), image({0, 0, 1})};
  // For the mirror z = 5 with its normal upwards, the origin lies at -5 and the translation is 10
  // along z, so z = 2 goes to 8.
  _Translation = normal * (-2 * mirror.SignedDistanceTo(Origin));
}

ZavMathTransformation::ZavMathTransformation(const ZavMathAxis& from, const ZavMathAxis& to) {
  ZavMath3x3Matrix back;
  // Leads from the first frame to coordinates in it, and from these to the second frame. If the
  // directions of `from` have no inverse, the matrix keeps its initial value; the origin still
  // goes to the origin of `to`.
  if (Columns(from).GetInverse(back)) _Linear = Columns(to) * back;
  _Translation = (to.GetOrigin() - Origin) - _Linear * (from.GetOrigin() - Origin);
}

HRESULT ZavMathTransformation::GetCoefficients(int count, double* coefficients) const {
  if (count != 12 || !coefficients) return E_INVALIDARG;
  // The matrix goes row by row, so index 5 is row 1, column 2, both from 0; the translation
  // follows in the last three places.
  for (int i = 0; i < 9; ++i) coefficients[i] = _Linear(i / 3, i % 3);
  for (int i = 0; i < 3; ++i) coefficients[9 + i] = _Translation[i];
  return S_OK;
}

HRESULT ZavMathTransformation::SetCoefficients(int count, const double* coefficients) {
  if (count != 12 || !coefficients) return E_INVALIDARG;
  // All values are checked before the first is written, so a refused call changes nothing.
  if (!std::all_of(coefficients, coefficients + 12, [](double value) { return std::isfinite(value); }))
    return E_INVALIDARG;
  for (int i = 0; i < 9; ++i) _Linear(i / 3, i % 3) = coefficients[i];
  _Translation.SetCoord(coefficients[9], coefficients[10], coefficients[11]);
  return S_OK;
}

// The right operand acts first. Doubling * a shift by 3 has the translation 6: 1 goes to 4 and
// then to 8, which is 2 * 1 + 6.
ZavMathTransformation ZavMathTransformation::operator*(const ZavMathTransformation& first) const {
  return {_Linear * first._Linear, _Linear * first._Translation + _Translation};
}

HRESULT ZavMathTransformation::GetInverse(ZavMathTransformation& inverse) const {
  ZavMath3x3Matrix linear;
  if (!_Linear.GetInverse(linear)) return E_FAIL;
  // Solves q = L * p + t for p. The result is complete before it is assigned, so `inverse` may be
  // this object.
  inverse = ZavMathTransformation(linear, -(linear * _Translation));
  return S_OK;
}

ZavMathPoint ZavMathTransformation::operator*(const ZavMathPoint& point) const {
  return Origin + _Linear * (point - Origin) + _Translation;
}

ZavMathPlane ZavMathTransformation::operator*(const ZavMathPlane& plane) const {
  ZavMathPlane image(*this * plane.GetOrigin(), _Linear * plane.GetFirstDirection(),
                     _Linear * plane.GetSecondDirection());
  // The cross product of mirrored directions points against the mirrored normal. Reversing
  // corrects that, at the price of swapping the first and second directions.
  if (IsMirroring()) image.ReverseNormal();
  return image;
}

ZavMathAxis ZavMathTransformation::operator*(const ZavMathAxis& axis) const {
  const ZavMathVector first = _Linear * axis.GetFirstDirection(), third = _Linear * axis.GetThirdDirection();
  // The second direction is not transformed but made from the other two, so that the image keeps
  // the handedness of the axis, even in a mirror.
  return {*this * axis.GetOrigin(), first, axis.IsDirect() ? third.Cross(first) : first.Cross(third), third};
}

bool ZavMathTransformation::IsIdentity(double tolerance) const {
  return IsTranslation(tolerance) && _Translation.Norm() <= tolerance;
}

bool ZavMathTransformation::IsTranslation(double tolerance) const {
  return AreEqual(_Linear, ZavMath3x3Matrix(), tolerance);
}

bool ZavMathTransformation::IsIsometry(double tolerance) const {
  // A matrix times its transpose is the identity when lengths and angles are kept, so mirrorings
  // pass too.
  return AreEqual(_Linear * _Linear.GetTransposed(), ZavMath3x3Matrix(), tolerance);
}

bool ZavMathTransformation::IsScaling() const {
  ZavMathPoint centre;
  double ratio;
  return IsScaling(centre, ratio);
}

bool ZavMathTransformation::IsScaling(ZavMathPoint& centre, double& ratio) const {
  const double found = _Linear(0, 0);
  // A ratio of 1 has no single centre, and the division below would fail. The tolerance grows with
  // ratios above 1, as their rounding errors do.
  if (std::abs(found - 1) < 1e-9 || !AreEqual(_Linear, Stretch(found), 1e-9 * std::max(1.0, std::abs(found))))
    return false;
  ratio = found;
  centre = Origin + _Translation / (1 - found);
  return true;
}

bool ZavMathTransformation::IsRotation(double tolerance, ZavMathLine& axis) const {
  double angle;
  return IsRotation(tolerance, angle, axis);
}

bool ZavMathTransformation::IsRotation(double tolerance, double& angle, ZavMathLine& axis) const {
  const double slack = std::max(tolerance, 1e-9);  // products of transformations are never exact
  // Without any turning there is no axis to find, so the identity and plain shifts are refused.
  if (IsMirroring() || !IsIsometry(slack) || IsTranslation(slack)) return false;

  // The antisymmetric part points along the axis with twice the sine; near half a turn it fades, and the symmetric
  // part, of which each column is a multiple of the axis, takes over.
  const ZavMathVector twice(_Linear(2, 1) - _Linear(1, 2), _Linear(0, 2) - _Linear(2, 0),
                            _Linear(1, 0) - _Linear(0, 1));
  // The trace of a rotation matrix is 1 + 2 * cosine.
  const double cosine = (_Linear(0, 0) + _Linear(1, 1) + _Linear(2, 2) - 1) / 2;
  ZavMathVector along = twice;
  if (cosine < -0.5) {
    int longest = 0;
    // The largest diagonal entry belongs to the largest component of the axis, whose column is the
    // longest and least affected by rounding.
    for (int i = 1; i < 3; ++i)
      if (_Linear(i, i) > _Linear(longest, longest) + 1e-9) longest = i;
    const auto entry = [&](int row) {
      return (_Linear(row, longest) + _Linear(longest, row)) / 2 - (row == longest ? cosine : 0);
    };
    along = {entry(0), entry(1), entry(2)};
    // The column gives the axis only up to its sign; the sine decides it, except at exactly half a
    // turn, where both signs are right.
    if (along.Dot(twice) < 0) along = -along;
  }
  const ZavMathDirection direction = along;
  // The direction follows the sine, so the angle lies between 0 and pi: a turn by -90 degrees
  // about z is reported as 90 about -z.
  const double found = std::atan2(twice.Dot(direction) / 2, cosine);
  if (std::abs(_Translation.Dot(direction)) > std::max(tolerance, 1e-6)) return false;  // a screw

  // The point that stays, nearest to the origin: half the shift, and half of it sideways over tan(angle / 2).
  const ZavMathVector centre = _Translation * 0.5 + direction.Cross(_Translation) * (0.5 / std::tan(found / 2));
  // A quarter turn about z through (1, 0, 0) has the translation (1, -1, 0), and the centre is
  // (0.5, -0.5, 0) + (0.5, 0.5, 0) = (1, 0, 0). The results are written only here, after the last
  // test.
  angle = found;
  axis = ZavMathLine(Origin + centre, direction);
  return true;
}

bool ZavMathTransformation::IsSameAs(const ZavMathTransformation& other, double tolerance) const {
  // One tolerance serves both for each coefficient and for the length of the difference in
  // translation.
  return AreEqual(_Linear, other._Linear, tolerance) && (_Translation - other._Translation).Norm() <= tolerance;
}
